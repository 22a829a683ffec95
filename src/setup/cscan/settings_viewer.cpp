#include "setup/cscan/settings_viewer.h"

#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "model/cscan_store.h"
#include "report/printer.h"
#include "ui/buttons.h"

namespace {

QString SetupRow(Text label, const QString& value) {
    return LangText(label) + QStringLiteral(" = ") + value;
}

QString YesOrNo(bool yes) {
    return LangText(yes ? Text::YesValue : Text::NoValue);
}

/// Nothing for a number that is neither.
QString OneOf(auto choice, Text first, Text second) {
    return LangText(int(choice) == 0 ? first : int(choice) == 1 ? second : Text::NoText);
}

QString AngleText(int degrees) {
    return QString::number(degrees) + LangText(Text::Degree);
}

QString FloorMapTitle() {
    return LangText(Text::FloorMapCScan).replace(u'?', u'τ');
}

struct SetupReport {
    Text Heading;
    int HeadingStyle;
    std::array<QStringList, 3> Columns;
};

/// The words for each kind of record.
struct SetupWords {
    LengthUnit Unit;

    /// Inches need two decimals for the finest index.
    int Decimals() const { return Unit == LengthUnit::Inches ? 2 : 1; }
    QString Length(Text label, double value, int decimals = 2) const {
        return SetupRow(label, QString::number(value, 'f', decimals) +
                                   LengthUnitText(Unit == LengthUnit::Inches));
    }
    /// As the set-up page has them.
    QString Speed(const CMotorXYScanSettings& s) const {
        const bool inches = Unit == LengthUnit::Inches;
        return SetupRow(Text::ScanSpeed,
                        QString::number(s.ScanSpeed / UnitFactor(Unit), 'f', inches ? 1 : 0) +
                            u' ' +
                            LangText(inches ? Text::InchesPerSecond : Text::MillimetresPerSecond));
    }
    static QString Pattern(Text label, ScanPattern pattern) {
        static constexpr Text Names[] = {Text::Width, Text::Length, Text::Spiral};
        const auto index = size_t(pattern);
        return SetupRow(label, LangText(index < std::size(Names) ? Names[index] : Text::NoText));
    }
    QString Curvature(const CXYScanSettings& s) const {
        return s.IsCurvatureDiameterOn ? Length(Text::CurvatureDiameter, s.CurvatureDiameter)
                                       : SetupRow(Text::CurvatureDiameter, OnOrOff(false));
    }
    /// A record that was never saved in inches has its default in inches per millisecond.
    QString AirVelocity(const CXYScanSettings& s, const QString& number) const {
        const bool inches = Unit == LengthUnit::Inches &&
                            s.USVelocity * UnitFactor(Unit) <= CPositionCalc::MostVelocity;
        return SetupRow(Text::SoundVelocityInAir,
                        number + u' ' +
                            LangText(inches ? Text::InchesPerMs : Text::MetresPerSecond));
    }
    static QString Technique(InspectionTechnique technique) {
        return SetupRow(Text::InspectionTechnique,
                        OneOf(technique, Text::PulseEcho, Text::Attenuation));
    }
    static QString Placing(AreaPlacing placing) {
        return SetupRow(Text::ScanAreaPositioning,
                        OneOf(placing, Text::StartPosition, Text::TwoPointsRectangle));
    }

    SectionTable::Section Summary(const CXYScanSettings& s) const {
        return {LangText(Text::XyCScan),
                {Length(Text::ScanIndex, double(s.ScanIdx), Decimals()),
                 Length(Text::RegionWidth, s.RegionWidth, Decimals()),
                 Length(Text::Base, double(s.BaseWidth)), Curvature(s),
                 Technique(InspectionTechnique(s.ScanMethod != InspectionTechnique::PulseEcho)),
                 SetupRow(Text::NormalizeToDacMode, OnOrOff(s.NormalizeToDAC)),
                 AirVelocity(s, QString::number(s.USVelocity, 'f', 2))}};
    }

    SetupReport Report(const CXYScanSettings& s) const {
        return {
            Text::InspectionData,
            BoldFont | UnderlinedFont,
            {{{Length(Text::ScanIndex, double(s.ScanIdx)), Length(Text::Base, double(s.BaseWidth)),
               Length(Text::RegionWidth, s.RegionWidth)},
              {Curvature(s), SetupRow(Text::NormalizeToDacMode, OnOrOff(s.NormalizeToDAC))},
              {Technique(s.ScanMethod), AirVelocity(s, QString::number(s.USVelocity, 'f', 0))}}}};
    }

    SectionTable::Section Summary(const CMotorXYScanSettings& s) const {
        return {LangText(Text::MotorizedXyScanSettings),
                {Length(Text::ScanIndex, double(s.ScanIdx), Decimals()),
                 Length(Text::RegionWidth, s.RegionWidth, Decimals()),
                 Length(Text::RegionLength, double(s.RegionLength), Decimals()),
                 Technique(InspectionTechnique(s.ScanMethod != InspectionTechnique::PulseEcho)),
                 Placing(AreaPlacing(s.ScanAreaPos != AreaPlacing::StartPosition)),
                 SetupRow(Text::NormalizeToDacMode, OnOrOff(s.NormalizeToDAC)), Speed(s),
                 Length(Text::ScanPitch, s.ScanPitch, 2),
                 Pattern(Text::ScanStrategy, s.ScanStrategy),
                 Length(Text::XOffset, s.OffsetX / UnitFactor(Unit), Decimals()),
                 Length(Text::YOffset, s.OffsetY / UnitFactor(Unit), Decimals()),
                 SetupRow(Text::UseEncoder, LangText(s.UsingEncoder ? Text::Yes : Text::No))}};
    }

    SetupReport Report(const CMotorXYScanSettings& s) const {
        QStringList last{Technique(s.ScanMethod), Placing(s.ScanAreaPos)};
        if (!s.UsingEncoder)
            last << LangText(Text::WithoutEncoder);
        else if (s.SingleEncoder)
            last << LangText(Text::EncoderLabel) + u' ' + s.SingleEncoderName;
        else
            last << LangText(Text::XAxisEncoder) + u' ' + s.XAxisEncoderName
                 << LangText(Text::YAxisEncoder) + u' ' + s.YAxisEncoderName;
        return {
            Text::XyCScan,
            BoldFont,
            {{{Length(Text::ScanIndex, double(s.ScanIdx)), Length(Text::RegionWidth, s.RegionWidth),
               Length(Text::RegionLength, double(s.RegionLength)), Speed(s),
               Length(Text::ScanPitch, s.ScanPitch),
               Pattern(Text::ScanningStrategy, s.ScanStrategy),
               Length(Text::XOffset, s.OffsetX / UnitFactor(Unit)),
               Length(Text::YOffset, s.OffsetY / UnitFactor(Unit))},
              {SetupRow(Text::NormalizeToDacMode, OnOrOff(s.NormalizeToDAC))},
              last}}};
    }

    SectionTable::Section Summary(const CFloorMapSettings& s) const {
        return {FloorMapTitle(),
                {Length(Text::Range, double(s.Range)),
                 SetupRow(Text::NormalizeToDacMode, OnOrOff(s.NormalizeToDAC)),
                 SetupRow(Text::MinAngle, AngleText(s.minAngle)),
                 SetupRow(Text::MicrophonesPosition,
                          OneOf(s.microphonePos, Text::OnTheShell, Text::Behind)),
                 Length(Text::Base, double(s.base)),
                 SetupRow(Text::SwivelingAngle, OnOrOff(s.ProbeSwiveling)),
                 SetupRow(Text::MaxAngle, AngleText(s.maxAngle))}};
    }

    SetupReport Report(const CFloorMapSettings& s) const {
        const bool behind = s.microphonePos == MicrophonePlace::Behind;
        return {Text::InspectionData,
                BoldFont | UnderlinedFont,
                {{{Length(Text::Base, double(s.base)), Length(Text::Range, double(s.Range)),
                   LangText(Text::NormalizeToDacMode) + ": " + YesOrNo(s.NormalizeToDAC)},
                  {LangText(Text::MinAngle) + "= " + AngleText(s.minAngle),
                   LangText(Text::MaxAngle) + "= " + AngleText(s.maxAngle)},
                  {LangText(Text::ProbeSwiveling) + u'=' + YesOrNo(s.ProbeSwiveling),
                   LangText(Text::MicrophonesPosition) + u'=' +
                       LangText(behind ? Text::Behind : Text::OnTheShell)}}}};
    }
};

} // namespace

SectionTable::Section DescribeSettings(const CXYEncoderSettings& settings, LengthUnit unit) {
    return std::visit([=](const auto& s) { return SetupWords{unit}.Summary(s); }, settings);
}

void WriteReport(const CXYEncoderSettings& settings, CPrinter& printer, LengthUnit unit) {
    const SetupReport report =
        std::visit([=](const auto& s) { return SetupWords{unit}.Report(s); }, settings);
    // Cells don't grow, and each line of the last column may wrap.
    constexpr double HeadingHeight = 5, LineHeight = 4; // mm
    const auto lines = std::max(report.Columns[0].size(), 2 * report.Columns[2].size());
    const PageSetup& page = printer.GetPageSetup();
    const double width = std::min(page.TextArea(page.Landscape).width() / 3, 55.0);
    printer.BeginTable({{width, width, width}, {HeadingHeight + LineHeight * double(lines)}});
    for (int column = 0; const QStringList& rows : report.Columns) {
        printer.SelectCell(0, column);
        printer.SetAlignment(ReportAlign::Left);
        printer.SetFontSize(10);
        printer.SetFontStyle(report.HeadingStyle);
        if (column++ == 0)
            printer.AddText(LangText(report.Heading));
        else
            printer.NewLine(); // only the second one leaves a line blank
        printer.NewLine();
        printer.SetFontStyle(PlainFont);
        printer.SetFontSize(9);
        for (const QString& row : rows) {
            printer.AddText(row);
            printer.NewLine();
        }
    }
    printer.EndTable();
    if (std::holds_alternative<CFloorMapSettings>(settings))
        printer.NewLine();
}

static constexpr ControlLayout SettingsViewerControls[] = {
    {.Id = CDLG_SettingsViewer::Table, .Factory = Make<SectionTable>},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Ok},
};

CDLG_SettingsViewer::CDLG_SettingsViewer(QWidget* parent, const CXYEncoderSettings& settings,
                                         LengthUnit unit)
    : CDialogNC({.Controls = SettingsViewerControls}, parent) {
    auto& table = Control<SectionTable>(Table);
    table.SetSections({DescribeSettings(settings, unit)});
    table.setGeometry({QPoint(5, 5), table.sizeHint()});
    setWindowTitle(table.Sections().front().Title);
    const QSize client = table.size() + QSize(10, 60);
    ResizeClient(client);
    PlaceControl(IDOK, {(client.width() - 70) / 2, client.height() - 45, 70, 40});
    Control<CSmallButton>(IDOK).SetFontSize(12);
}

void CDLG_SettingsViewer::OnInitDialog() {
    CentreWindow();
    TakeKeys();
}
