#pragma once

#include "app/screens.h"
#include "model/scan_stage.h"

#include <optional>
#include <span>

enum class Text : int;

/// A kind of file that the browser lists, and the screen that opens it.
struct FileType {
    const char* Extension; ///< lower case, without the dot
    Text TextId;
    bool ProductName;                 ///< the product's name stands before the description
    ScreenId Screen = ScreenId::None; ///< None for a kind that Pelvista does not read
    ScreenCode Code = {};             ///< of the screen as a step of the navigation
    ScanStage Scan = ScanStage::None; ///< that is current then
    CScanKind Kind = CScanKind::None;
    bool DefectList = false;

    QString Description() const;
};

std::span<const FileType> FileTypes();
/// By the text behind the last dot of the path; null for a file that isn't ours.
const FileType* FindFileType(const QString& path);
