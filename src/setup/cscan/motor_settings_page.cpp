#include "setup/cscan/motor_settings_page.h"

#include "ascan/ctl_ascan_z8m1.h"
#include "foundation/inch.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "link/instrument_link.h"
#include "model/scan_memory.h"
#include "setup/cscan/page_params.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QLabel>

static constexpr double SmallestRegion = 50;
static constexpr double RegionTolerance = 0.001; ///< mm; sizes pass through inches

static PageParam MotorRegionParam(int id, Text label, double most) {
    return {id,
            label,
            {float(SmallestRegion), float(most), 1, {0.1F, 0.5F, 1, 2, 10, 50}},
            {float(SmallestRegion / MillimetresPerInch),
             float(most / MillimetresPerInch),
             2,
             {0.1F, 0.2F, 0.5F, 1, 2, 10}},
            2};
}

CDLG_MotorXYSettings::CDLG_MotorXYSettings()
    : CMapPage(LangText(Text::MotorXySettings), {590, 540}, MapOf::MotorXY) {
    auto* view = new CCTL_AScanZ8M1;
    AddControl(view, AScan);
    view->setGeometry(5, 5, 285, 160);
    view->GateDrag = view->ExtendOnDoubleClick = false;
    view->EmptyText = Text::NoAScanHere;
    view->Presenter.Overrides.Fixed = PP_NO_STANDARD_LEVEL;
    view->AttachPulrec(&m_channel);
    m_nextPicture.setSingleShot(true);
    m_nextPicture.callOnTimeout([view] {
        view->UpdateGates(); // they follow the interface echo
        view->RefreshFromPulrec();
    });

    m_functionKeys = 3;
    const auto row = [](int index) { return QRect(295, 5 + RowHeight * index, 290, RowHeight); };
    AddParam(MotorStepParam(ScanIdx, Text::ScanIndex, 1), row(0), double(m_settings.ScanIdx));
    AddParam(MotorRegionParam(RegionWidth, Text::RegionWidth, MotorTravel.X), row(1), 0);
    AddParam(MotorRegionParam(RegionLength, Text::RegionLength, MotorTravel.Y), row(2), 0);
    AddParam(ScanSpeedParam(ScanSpeed), row(3), ShownScanSpeed(m_settings.ScanSpeed, m_factor));
    AddAreaControls();
    AddMapGroups({5, 365, 190, 120}, m_settings.ScanMethod, m_settings.NormalizeToDAC);
    AddGroup(1551, Text::ZPosition, {395, 365, 190, 120});
    AddButton(MarkZPosition, Text::MarkZPosition, {405, 392, 170, RowHeight});
    AddButton(GoToZPosition, Text::GoToZPosition, {405, 437, 170, RowHeight});
    AddBackAndNext();
    LoadCorners();

    connect(&MotorClient(), &CMotorClient::Ended, this, &CDLG_MotorXYSettings::Refresh);
}

void CDLG_MotorXYSettings::AddAreaControls() {
    AddGroup(1521, Text::ScanAreaPositioning, {5, 170, 285, 190});
    AddChoices(
        {{RelativePosition, Text::StartPosition}, {TwoPointsRectangle, Text::TwoPointsRectangle}},
        {15, 198, 270, 24}, HasTwoPoints());
    AddLabel(ScannedSize, {}, {10, 246, 275, 16}).setFont(UiFont(8));
    AddButton(ShowArea, Text::ShowArea, {15, 262, 265, RowHeight});
    AddButton(GotoPos1, Text::GotoPos1, {15, 310, 130, RowHeight});
    AddButton(GotoPos2, Text::GotoPos2, {150, 310, 130, RowHeight});

    AddGroup(1539, Text::MarkPoints, {295, 170, 290, 190});
    AddLabel(1534, LangText(Text::CurrentLocation), {305, 196, 270, 20});
    AddReadout(CurrentLocation, {305, 218, 270, 34}, 11)
        .setText(QStringLiteral("0,0(%1)").arg(UnitText()));
    AddButton(MarkTopLeft, Text::MarkTopLeftPoint, {305, 262, 170, RowHeight})
        .SetIcon(PictureIcon(PictureId::MarkTopLeft), 16, 16);
    AddButton(MarkBottomRight, Text::MarkBottomRightPoint, {305, 310, 170, RowHeight})
        .SetIcon(PictureIcon(PictureId::MarkBottomRight), 16, 16);
    AddLabel(FirstCorner, {}, {478, 262, 104, RowHeight});
    AddLabel(SecondCorner, {}, {478, 310, 104, RowHeight});
}

CDLG_MotorXYSettings::~CDLG_MotorXYSettings() {
    MotorClient().EndMove();
    StoreCorners();
    m_settings.SaveToRegistry();
}

void CDLG_MotorXYSettings::OnInitDialog() {
    CInstrumentLink& link = InstrumentLink();
    link.SendCommand4133(1);
    link.Send(Command::Command4135);
    MotorClient().SendMotorCode(MotorCode::Code7);
    link.RequestNextPacket();
}

void CDLG_MotorXYSettings::ShowState() {
    m_settings.ScanIdx = float(ValueOf(ScanIdx));
    const MotorPlace scanned = SizeOfScan();
    m_settings.RegionWidth = scanned.X / m_factor;
    m_settings.RegionLength = float(scanned.Y / m_factor);
    m_settings.ScanSpeed = WholeScanSpeed(ValueOf(ScanSpeed) * m_factor);
    m_settings.ScanMethod = ChosenTechnique();
    m_settings.NormalizeToDAC = Normalizes(NormalizeToDAC, m_settings.NormalizeToDAC);

    SetText(ScannedSize, ScannedSizeText());
    SetText(FirstCorner, u'(' + PlaceText(AsScanned(m_first)) + u')');
    SetText(SecondCorner, u'(' + PlaceText(AsScanned(m_second)) + u')');
    EnableParam(RegionWidth, !HasTwoPoints());
    EnableParam(RegionLength, !HasTwoPoints());
    const bool standing = !MotorClient().IsMoving();
    const bool canMark = standing && m_current && HearsInstrument();
    EnableControl(MarkTopLeft, canMark);
    EnableControl(MarkBottomRight, canMark && HasTwoPoints());
    EnableControl(ShowArea, standing && m_warnings.isEmpty());
    EnableControl(GotoPos1, standing);
    EnableControl(GotoPos2, standing);
    EnableControl(MarkZPosition, !m_awaitingZ);
    EnableControl(GoToZPosition, !m_awaitingZ);
    ShowNextIcon(!m_warnings.isEmpty());
}

// --- The area

MotorPlace CDLG_MotorXYSettings::Size() const {
    return {ValueOf(RegionWidth) * m_factor, ValueOf(RegionLength) * m_factor};
}

MotorPlace CDLG_MotorXYSettings::Origin() const {
    return {std::min(m_first.X, m_second.X), std::min(m_first.Y, m_second.Y)};
}

MotorPlace CDLG_MotorXYSettings::SizeOfScan() const {
    const double index = ValueOf(ScanIdx) * m_factor;
    MotorPlace size = Size();
    for (const auto axis : {&MotorPlace::X, &MotorPlace::Y}) {
        double& length = size.*axis;
        length = SnapToIndex(length, index, MotorTravel.*axis - Origin().*axis);
        if (length < SmallestRegion - RegionTolerance)
            length += index;
    }
    return size;
}

QString CDLG_MotorXYSettings::ScannedSizeText() const {
    const MotorPlace set = Size(), scanned = SizeOfScan();
    const auto shown = [this](double length) {
        return QString::number(length / m_factor, 'f', InInches() ? 2 : 1) + u' ' + UnitText();
    };
    QStringList sides;
    for (const auto& [label, axis] :
         {std::pair{Text::ScanWidth, &MotorPlace::X}, {Text::ScanLength, &MotorPlace::Y}})
        if (const QString length = shown(scanned.*axis); length != shown(set.*axis))
            sides << LangText(label) + u' ' + length;
    return sides.join(QStringLiteral(", "));
}

MotorPlace CDLG_MotorXYSettings::FarCorner() const {
    const MotorPlace origin = Origin(), size = SizeOfScan();
    return {std::max({m_first.X, m_second.X, origin.X + size.X}),
            std::max({m_first.Y, m_second.Y, origin.Y + size.Y})};
}

MotorPlace CDLG_MotorXYSettings::AsScanned(MotorPlace corner) const {
    const MotorPlace origin = Origin(), far = FarCorner();
    return {corner.X > origin.X ? far.X : corner.X, corner.Y > origin.Y ? far.Y : corner.Y};
}

QString CDLG_MotorXYSettings::PlaceText(MotorPlace place) const {
    return QString::asprintf("%.1f , %.1f", place.X / m_factor, place.Y / m_factor);
}

void CDLG_MotorXYSettings::LoadCorners() {
    m_first = HasTwoPoints() ? m_settings.TwoPointsPoint1 : m_settings.RelativePoint1;
    m_second = HasTwoPoints() ? m_settings.TwoPointsPoint2 : m_settings.RelativePoint2;
    BringCornersBack();
    m_ownSize = {std::abs(m_first.X - m_second.X), std::abs(m_first.Y - m_second.Y)};
    LimitSize();
    if (HasTwoPoints())
        return TakeSizeFromCorners();
    m_warnings.clear();
    FitCornersToSize();
}

/// Into the scanner's travel, from where another scanner or version had left them. A corner from
/// which the area starts leaves room for the smallest one.
void CDLG_MotorXYSettings::BringCornersBack() {
    const double room = HasTwoPoints() ? 0 : SmallestRegion;
    const auto bring = [room](MotorPlace& corner) {
        const MotorPlace inside{std::clamp(corner.X, 0.0, MotorTravel.X - room),
                                std::clamp(corner.Y, 0.0, MotorTravel.Y - room)};
        return std::exchange(corner, inside) != inside;
    };
    const MotorPlace size{m_second.X - m_first.X, m_second.Y - m_first.Y};
    bool moved = bring(m_first);
    if (HasTwoPoints())
        moved |= bring(m_second);
    else // it only tells the size
        m_second = {m_first.X + size.X, m_first.Y + size.Y};
    if (moved) // the page may not be there yet
        QTimer::singleShot(0, this,
                           [this] { ShowPopup(Text::MotorXySettings, Text::CornerOutsideTravel); });
}

void CDLG_MotorXYSettings::StoreCorners() {
    (HasTwoPoints() ? m_settings.TwoPointsPoint1 : m_settings.RelativePoint1) = m_first;
    if (HasTwoPoints())
        m_settings.TwoPointsPoint2 = m_second;
    else // it only tells the size
        m_settings.RelativePoint2 = {m_first.X + m_ownSize.X, m_first.Y + m_ownSize.Y};
}

/// To what is left of the travel. Where no whole cells fit in there, Next says so.
bool CDLG_MotorXYSettings::LimitSize() {
    const MotorPlace start = HasTwoPoints() ? MotorPlace() : m_first;
    bool cut = false;
    for (const auto& [id, axis] :
         {std::pair{RegionWidth, &MotorPlace::X}, {RegionLength, &MotorPlace::Y}}) {
        const double travel = MotorTravel.*axis;
        const double most = std::clamp(travel - start.*axis, SmallestRegion, travel);
        SetMax(id, most / m_factor);
        if (HasTwoPoints())
            continue;
        ShowValue(id, std::min(m_ownSize.*axis, most) / m_factor);
        cut |= m_ownSize.*axis > most + RegionTolerance;
    }
    return cut;
}

void CDLG_MotorXYSettings::TakeSizeFromCorners() {
    const double width = std::abs(m_first.X - m_second.X);
    const double length = std::abs(m_first.Y - m_second.Y);
    m_warnings.clear();
    const auto warn = [this](bool x, bool y, Text both, Text onlyX, Text onlyY) {
        if (x || y)
            m_warnings << LangText(x && y ? both : x ? onlyX : onlyY);
    };
    warn(width >= MotorTravel.X, length >= MotorTravel.Y, Text::AreaTooWideAndLong,
         Text::AreaTooWide, Text::AreaTooLong);
    warn(width <= SmallestRegion, length <= SmallestRegion, Text::AreaTooNarrowAndShort,
         Text::AreaTooNarrow, Text::AreaTooShort);
    ShowValue(RegionWidth, width / m_factor);
    ShowValue(RegionLength, length / m_factor);
}

void CDLG_MotorXYSettings::FitCornersToSize() {
    for (const auto axis : {&MotorPlace::X, &MotorPlace::Y}) {
        if (HasTwoPoints() && m_second.*axis < m_first.*axis)
            m_first.*axis = m_second.*axis + Size().*axis;
        else
            m_second.*axis = m_first.*axis + Size().*axis;
    }
}

void CDLG_MotorXYSettings::OnParamChanged(int id) {
    if (id != RegionWidth && id != RegionLength)
        return;
    (id == RegionWidth ? m_ownSize.X : m_ownSize.Y) = ValueOf(id) * m_factor;
    FitCornersToSize();
}

static bool LeavesRoom(MotorPlace start) {
    return !CheckMotorPath(
        std::array{MOTOR_POINT{start.X + SmallestRegion, start.Y + SmallestRegion}});
}

void CDLG_MotorXYSettings::OnButton(int id) {
    switch (id) {
    case RelativePosition:
    case TwoPointsRectangle:
        StoreCorners();
        m_settings.ScanAreaPos =
            id == RelativePosition ? AreaPlacing::StartPosition : AreaPlacing::TwoPoints;
        return LoadCorners();
    case MarkTopLeft:
    case MarkBottomRight:
        if (!HasTwoPoints() && !LeavesRoom(*m_current))
            return ShowPopup(Text::MotorXySettings, Text::OutsideMotorTravel);
        (id == MarkTopLeft ? m_first : m_second) = *m_current;
        if (LimitSize())
            ShowPopup(Text::MotorXySettings, Text::CornerOutsideTravel);
        return HasTwoPoints() ? TakeSizeFromCorners() : FitCornersToSize();
    case ShowArea:
        if (std::min(std::abs(m_first.X - m_second.X), std::abs(m_first.Y - m_second.Y)) >=
            SmallestRegion - RegionTolerance)
            Tell(MotorClient().Move(
                OutlineOf(Origin(), FarCorner().X - Origin().X, FarCorner().Y - Origin().Y)));
        return;
    case GotoPos1:
    case GotoPos2: {
        const MotorPlace corner = AsScanned(id == GotoPos1 ? m_first : m_second);
        return Tell(MotorClient().Move(std::array{MOTOR_POINT{corner.X, corner.Y}}));
    }
    case MarkZPosition:
        m_awaitingZ = true;
        return InstrumentLink().Send(Command::MarkZ);
    case GoToZPosition:
        return Tell(MotorClient().SendMotorZPosition(CurrentInstrument().MotorZ));
    }
}

// --- The motor

void CDLG_MotorXYSettings::Tell(MotorRefusal refusal) {
    if (refusal)
        ModalMessageBox(this, LangText(*refusal));
}

intptr_t CDLG_MotorXYSettings::OnMessage(const Message& message) {
    if (message.id == MessageId::MotorScanDone) {
        MotorClient().SendMotorCode(MotorCode::Stop);
    } else if (message.id == MessageId::MotorZPosition) {
        if (std::exchange(m_awaitingZ, false))
            SaveMotorZPosition(CurrentInstrument().MotorZ);
    } else {
        return CMapPage::OnMessage(message);
    }
    Refresh();
    return 0;
}

void CDLG_MotorXYSettings::OnDataPacket(const CLinkDataRecord& record) {
    if (m_motor.Take(record.motorStatus == 1))
        ShowPopup(Text::MotorConnection,
                  m_motor.Present ? Text::MotorConnected : Text::MotorNotConnected);
    const bool knewPlace = std::exchange(m_current, {}).has_value();
    if (m_motor.Present && std::isfinite(record.motorX + record.motorY)) {
        const auto cut = [](double place) { return std::trunc(place * 100 + 1e-6) / 100; };
        m_current = {cut(record.motorX), cut(record.motorY)};
        SetText(CurrentLocation, PlaceText(*m_current) + u'(' + UnitText() + u')');
        if (m_data.Take(record) && !m_nextPicture.isActive())
            m_nextPicture.start(20);
    }
    if (!m_motor.Present && MotorClient().IsMoving()) {
        MotorClient().EndMove(); // it won't report the end, and must not go on when it is back
        Refresh();
    }
    if (m_current.has_value() == knewPlace)
        return;
    if (!m_current) { // nor are there any more A-scans
        SetText(CurrentLocation, QStringLiteral("---"));
        m_data.ForgetAScan();
        m_nextPicture.start(0);
    }
    Refresh();
}

// --- Leaving

void CDLG_MotorXYSettings::OnNext() {
    if (!m_warnings.isEmpty()) {
        ModalMessageBox(this, std::exchange(m_warnings, {}).join(u'\n'));
        return;
    }
    if (!CheckMemory() || !FitSizeToTravel())
        return;
    m_settings.OffsetX = Origin().X;
    m_settings.OffsetY = Origin().Y;
    Leave(PageResult::Next);
}

bool CDLG_MotorXYSettings::CheckMemory() {
    const double index = ValueOf(ScanIdx);
    const auto cells = [&](int id) { return std::ceil(ValueOf(id) / index - 1e-6); };
    const int samples = RoundToInt(
        double(m_channel.GetParamFloat(Param::aWidth) / m_channel.GetParamFloat(Param::Range)) *
        m_channel.ShownSamples());
    // Only a trial: the scan will reserve its share itself.
    if (ScanMemory().Reserve({cells(RegionWidth) * cells(RegionLength), double(samples)}))
        return true;
    ModalMessageBox(this, LangText(Text::ScanNeedsMoreMemory), MessageIcon::Error);
    return false;
}

bool CDLG_MotorXYSettings::FitSizeToTravel() {
    const MotorPlace size = Size(), scanned = SizeOfScan();
    if (const MotorRefusal refusal = CheckMotorPath(OutlineOf(Origin(), scanned.X, scanned.Y))) {
        Tell(refusal);
        return false;
    }
    QStringList reduced;
    for (const auto& [id, axis] :
         {std::pair{RegionWidth, &MotorPlace::X}, {RegionLength, &MotorPlace::Y}})
        if (scanned.*axis < size.*axis - RegionTolerance) {
            ShowValue(id, scanned.*axis / m_factor);
            m_ownSize.*axis = scanned.*axis;
            reduced << LangText(Text::RegionReduced) +
                           QString::asprintf(" %.2f", scanned.*axis / m_factor);
        }
    if (!reduced.isEmpty())
        FitCornersToSize();
    Refresh();
    for (const QString& text : reduced)
        ModalMessageBox(this, text, MessageIcon::Information);
    return true;
}
