#include "views/scan/defects/defect_columns.h"

#include "foundation/value_texts.h"

DefectColumns ColumnsOf(DefectTableKind kind, bool imperial) {
    using C = DefectColumn;
    using R = CDefectRecord;
    constexpr C Id{C::Id, nullptr, Text::Id};
    constexpr C Start{C::Length, &R::Start, Text::DefectStart};
    constexpr C End{C::Length, &R::End, Text::DefectEnd};
    constexpr C SurfaceStart{C::Length, &R::SurfaceStart, Text::DefectStart};
    constexpr C SurfaceEnd{C::Length, &R::SurfaceEnd, Text::DefectEnd};
    constexpr C Thinnest{C::Depth, &R::Depth, Text::MinThickness};
    constexpr C Depth{C::Depth, &R::Depth, Text::DefectDepth};
    constexpr C Peak{C::Percent, &R::PeakAmplitude, Text::PeakAmplitude};
    constexpr C Mean{C::Percent, &R::MeanAmplitude, Text::AverageAmplitude};
    constexpr C PeakVA{C::Decibel, &R::PeakVA, Text::NoText, u"V(A)"};
    constexpr C MeanVA{C::Decibel, &R::MeanVA, Text::Average, u"V(A)"};
    constexpr C PeakVC{C::Decibel, &R::PeakDeltaVC, Text::NoText, u"ΔVC"};
    constexpr C MeanVC{C::Decibel, &R::MeanDeltaVC, Text::Average, u"ΔVC"};
    constexpr C Factor{C::Factor, &R::Factor, Text::Factor};
    constexpr C Status{C::Status, nullptr, Text::Status};

    using enum DefectTableKind;
    static const std::map<DefectTableKind, DefectColumns> Kinds = {
        {Plain, {Id, Start, End, Status}},
        {Thickness, {Id, Start, End, Thinnest, Status}},
        {Echo, {Id, Start, End, Peak, Mean, PeakVA, MeanVA, Depth, Status}},
        {EchoOverDac, {Id, Start, End, Peak, Mean, PeakVC, MeanVC, Depth, Status}},
        {AngledEcho,
         {Id, SurfaceStart, SurfaceEnd, Peak, Mean, PeakVA, MeanVA, Depth, Factor, Status}},
        {AngledEchoOverDac,
         {Id, SurfaceStart, SurfaceEnd, Peak, Mean, PeakVC, MeanVC, Depth, Factor, Status}},
    };
    DefectColumns columns = Kinds.at(kind);
    for (DefectColumn& column : columns)
        column.Imperial = imperial;
    return columns;
}

QString DefectColumn::Heading() const {
    return (LangText(Title) + u' ' + QString::fromUtf16(Symbol)).trimmed();
}

int DefectColumn::Decimals() const {
    switch (Holds) {
    case Depth: // a hundredth of an inch would round a wall that is too thin to a sound one
        return Imperial ? 3 : 2;
    case Length:
    case Percent:
        return 2;
    default:
        return 1;
    }
}

bool DefectColumn::IsUnmeasured(const CDefectRecord& defect) const {
    return Holds == Depth && defect.*Field == CDefectRecord::Unmeasured;
}

QString DefectColumn::Value(const CDefectRecord& defect) const {
    if (Holds == Id)
        return QString::number(defect.Id);
    if (Holds == Status)
        return StatusText(defect.Status);
    if (IsUnmeasured(defect))
        return QStringLiteral("---");
    return QString::number(double(defect.*Field), 'f', Decimals());
}

QString DefectColumn::Unit() const {
    switch (Holds) {
    case Length:
    case Depth:
        return LengthUnitText(Imperial);
    case Percent:
        return LangText(Text::Percent);
    case Decibel:
        return LangText(Text::Decibel);
    default:
        return {};
    }
}

QString DefectColumn::HeadingWithUnit() const {
    const QString unit = Unit();
    return unit.isEmpty() ? Heading() : QStringLiteral("%1 (%2)").arg(Heading(), unit);
}

QString DefectColumn::ValueWithUnit(const CDefectRecord& defect) const {
    const QString unit = IsUnmeasured(defect) ? QString() : Unit();
    return unit.isEmpty() ? Value(defect) : Value(defect) + u' ' + unit;
}
