#pragma once

#include "views/scan/defect_record.h"

#include <vector>

enum class Text : int;

/// Which results a kind of scan measures over its defects. The numbers stand in defect lists.
enum class DefectTableKind : uint16_t {
    Plain = 0,
    Thickness = 1,
    Echo = 2, ///< levels relative to gate A
    EchoOverDac = 3,
    AngledEcho = 4, ///< with places on the surface
    AngledEchoOverDac = 5,
};

/// One column of a table of defects, wherever it is shown: screen, sheet, text file and report.
struct DefectColumn {
    enum Content { Id, Length, Depth, Percent, Decibel, Factor, Status };

    Content Holds = Id;
    float CDefectRecord::*Field = nullptr;
    Text Title = {};
    const char16_t* Symbol = u""; ///< behind the title, the same in every language
    bool Imperial = false;

    QString Heading() const;
    /// Without the unit.
    QString Value(const CDefectRecord& defect) const;
    /// "Start (mm)", above values without a unit.
    QString HeadingWithUnit() const;
    QString ValueWithUnit(const CDefectRecord& defect) const;

private:
    bool IsUnmeasured(const CDefectRecord& defect) const;
    QString Unit() const;
    int Decimals() const;
};
using DefectColumns = std::vector<DefectColumn>;

/// The number comes first and the status last. `imperial`: the scan's lengths are inches.
DefectColumns ColumnsOf(DefectTableKind kind, bool imperial);
