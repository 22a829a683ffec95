#pragma once

#include "app/screens.h"

#include <optional>
#include <span>

/// A kind of file that the browser lists, and the screen that opens it.
struct FileType {
    const char* Extension; ///< lower case, without the dot
    int TextId;
    bool ProductName; ///< the product's name stands before the description
    ScreenId Screen;
    int Code;     ///< of the screen as a step of the navigation
    int ScanKind; ///< the kind of inspection that is current then
    int Kind = 0; ///< of a C-scan
    bool DefectList = false;

    QString Description() const;
};

std::span<const FileType> FileTypes();
/// By the text behind the last dot of the path; null for a file that isn't ours.
const FileType* FindFileType(const QString& path);

/// Captions of file dialogs and message boxes.
QString MakeProductCaption(const QString& text);
