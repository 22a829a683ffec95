#include "careful/pages_walk.h"

#include "app/screens.h"
#include "app/settings_menu.h"
#include "setup/cscan/floor_map_page.h"
#include "setup/cscan/map_page.h"
#include "setup/cscan/motor_settings_page.h"
#include "setup/cscan/motor_strategy_page.h"
#include "setup/cscan/xy_settings_page.h"
#include "support/dialog_script.h"
#include "views/cscan/live/live_cscan.h"

#include <QCheckBox>
#include <QRadioButton>

namespace {

struct CScanRoad {
    int Choice;
    ScreenCode Channel;
};
constexpr CScanRoad CScanRoads[] = {{CScanMenuResult::XY, ScreenCode::XYChannel},
                                    {CScanMenuResult::MotorXY, ScreenCode::MotorXYChannel},
                                    {CScanMenuResult::FloorMap, ScreenCode::FloorMapChannel}};

CBaseDialog& Screen() {
    return *NavigationScreen();
}

/// Those of the page that can be changed now, in the order of their numbers.
template <class Control>
std::vector<Control*> Usable() {
    std::vector<Control*> usable;
    const auto isReadout = [](const QWidget* control) { // which has room for any length
        const auto* param = dynamic_cast<const CParamControl*>(control);
        return param && param->GetParam()->Min() < 0;
    };
    for (auto* control : Screen().findChildren<Control*>())
        if (control->isVisible() && control->isEnabled() && ControlId(control) > 0 &&
            !isReadout(control))
            usable.push_back(control);
    std::ranges::sort(usable, {}, [](const Control* control) { return ControlId(control); });
    return usable;
}

} // namespace

std::span<const Habit> PagesWalk::Habits() {
    static const Habit habits[] = {
        {"road", 8, {0, 1, 1, 2}},
        {"next", 40, {}},
        {"back", 16, {}},
        {"unit", 3, {0, 1}},
        // On a page: its numbers and choices, whatever they are there.
        {"value", 20, {0.1, 1.3, 2.1, 3.4, 0.45, 1.02, 2.2, 0.02}},
        {"choice", 12, {0, 1, 2, 3, 4, 5, 6}},
        {"mark", 8, {0, 1, 2, 3, 4}},
    };
    return habits;
}

PagesWalk::PagesWalk(const LiveCase& live)
    : m_case(live), m_instrument({.Generation = live.Generation}) {
    if (live.Imperial)
        ChangeUnit(LengthUnit::Inches);
    m_instrument.Simulator.Order(QStringLiteral("hurry on"));
    m_instrument.Simulator.Order(QStringLiteral("probe 50 300"));
    m_answers.Own = [](QDialog& dialog) {
        if (auto* height = dynamic_cast<CDLG_MessageBox*>(&dialog)) { // the motor may keep it
            height->Control<QAbstractButton>(1175).click();
            return true;
        }
        // What the probe met on its way isn't worth a file.
        auto* box = dynamic_cast<CNoticeBox*>(&dialog);
        if (!box || box->Content().Text != LangText(Text::SaveScanQuestion))
            return false;
        box->Control<QAbstractButton>(IDNO).click();
        return true;
    };
    EnterRoad(0);
}

PagesWalk::~PagesWalk() {
    m_navigation.CloseAllScreens();
}

PagesWalk::Page PagesWalk::Here() const {
    const auto* screen = dynamic_cast<const IScreen*>(NavigationScreen());
    return {GetAppPreferences().MeasUnit == LengthUnit::Inches,
            screen ? screen->Setup().Code : ScreenCode()};
}

PagesWalk::Sheet PagesWalk::Read() const {
    Sheet sheet;
    if (!dynamic_cast<CSetupPage*>(NavigationScreen()))
        return sheet;
    for (const auto* control : Usable<CParamControl>())
        sheet[ControlId(control)] = QString::number(control->GetParam()->GetValue());
    for (const auto* button : Usable<QAbstractButton>())
        if (button->isCheckable())
            sheet[ControlId(button)] = QString::number(button->isChecked());
    if (Here().Code == ScreenCode::MotorXYSettings)
        for (const int corner :
             {CDLG_MotorXYSettings::FirstCorner, CDLG_MotorXYSettings::SecondCorner})
            sheet[corner] = Screen().Control<QLabel>(corner).text();
    return sheet;
}

bool PagesWalk::Go(QWidget* screen, ScreenCode from, int result) {
    const QPointer before(screen);
    m_navigation.Navigate(screen, from, result);
    WaitUntil([&] { return !before || !before->isVisible(); }, 500);
    PulserOperator::Settle();
    return true;
}

/// Screen by screen, as he would go.
bool PagesWalk::GoToMenu() {
    if (!NavigationScreen()) // at the beginning
        return Go(nullptr, ScreenCode::OperateMenu, OperateResult::CScans) &&
               WaitUntil([&] { return Here().Code == ScreenCode::CScanMenu; });
    for (int left = 0; left < 8 && Here().Code != ScreenCode::CScanMenu; ++left)
        if (!StepBack())
            return false;
    return Here().Code == ScreenCode::CScanMenu;
}

bool PagesWalk::StepBack() {
    const Page here = Here();
    if (dynamic_cast<CSetupPage*>(NavigationScreen()))
        Press(CSetupPage::Back);
    else if (dynamic_cast<CPulrecDlg*>(NavigationScreen()))
        Press(int(PulserButton::Close));
    for (int press = 0; press < 3; ++press) { // a scan that is shown may be about to begin
        if (Here() == here && dynamic_cast<CDLGT_CScan*>(NavigationScreen()))
            PressKeys(Screen(), {InstrumentKey::Escape});
        if (WaitUntil([&] { return NavigationScreen() && Here() != here; }, 1500))
            return true;
    }
    return false;
}

bool PagesWalk::EnterRoad(int road) {
    if (!GoToMenu())
        return false;
    Go(NavigationScreen(), ScreenCode::CScanMenu, CScanRoads[road].Choice);
    if (!WaitUntil([&] {
            return NavigationScreen() && Here().Code == CScanRoads[road].Channel &&
                   Screen().isEnabled();
        }))
        return false;
    if (m_setUp.insert(Here()).second) {
        const double unit = Here().Inches ? 25.4 : 1;
        for (const auto& [param, value] : {std::pair{Param::USVelocity, 5920.0},
                                           {Param::Range, 50},
                                           {Param::DisplayDelay, 0},
                                           {Param::aSwitch, 1},
                                           {Param::aStart, 3},
                                           {Param::aWidth, 12}})
            GetActivePulrec().ChangeParamValue(
                param,
                float(param == Param::DisplayDelay || param == Param::aSwitch ? value
                                                                              : value / unit));
    }
    return true;
}

bool PagesWalk::Press(int id) {
    const QPointer before(NavigationScreen());
    QWidget* button = before->FindControl(id);
    if (!button || !WaitUntil([&] { return button->isEnabled(); }, 2000))
        return false;
    static_cast<QAbstractButton*>(button)->click();
    WaitUntil([&] { return !before || !before->isVisible(); }, 300);
    PulserOperator::Settle();
    return true;
}

// --- The region of a motorised scan

bool PagesWalk::TakesRegionFromCorner() const {
    return Here().Code == ScreenCode::MotorXYSettings &&
           Screen().Control<QRadioButton>(CDLG_MotorXYSettings::RelativePosition).isChecked();
}

std::optional<Fault> PagesWalk::CompareRegion() {
    if (!TakesRegionFromCorner())
        return {};
    auto& [corner, size] = m_regions[Here().Inches];
    const double unit = Here().Inches ? 25.4 : 1;
    const auto shown = [&](int id) {
        return double(Screen().Control<CParamControl>(id).GetParam()->GetValue()) * unit;
    };
    const MotorPlace is{shown(CDLG_MotorXYSettings::RegionWidth),
                        shown(CDLG_MotorXYSettings::RegionLength)};
    if (!size)
        size = is;
    constexpr double Least = 50, Width = 520, Length = 540; // of the scanner's travel
    const MotorPlace right{std::min(size->X, std::max(Width - corner.X, Least)),
                           std::min(size->Y, std::max(Length - corner.Y, Least))};
    ++m_compared;
    if (std::abs(is.X - right.X) < 0.01 && std::abs(is.Y - right.Y) < 0.01)
        return {};
    size = is;
    return Fault{"the region of a motorised scan", QString("it is %1 x %2, and %3 x %4 is right")
                                                       .arg(is.X)
                                                       .arg(is.Y)
                                                       .arg(right.X)
                                                       .arg(right.Y)};
}

bool PagesWalk::Do(const Step& step) {
    const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
    auto* page = dynamic_cast<CSetupPage*>(NavigationScreen());
    const bool isChannel = dynamic_cast<CPulrecDlg*>(NavigationScreen());
    const Page here = Here();
    if (page && (is("road") || is("next") || is("back") || is("unit")))
        m_left[here] = Read();
    // The speed of a motorised scan stands on two pages.
    constexpr std::pair<ScreenCode, int> Speeds[] = {
        {ScreenCode::MotorXYSettings, int(CDLG_MotorXYSettings::ScanSpeed)},
        {ScreenCode::MotorStrategy, int(CDLG_MotorXyScanningStrategy::ScanSpeed)}};
    for (const int i : {0, 1})
        if (const auto other = m_left.find({here.Inches, Speeds[1 - i].first});
            here.Code == Speeds[i].first && m_left.contains(here) && other != m_left.end())
            other->second[Speeds[1 - i].second] = m_left[here][Speeds[i].second];
    // What a map shows is chosen for both units.
    if (const auto other = m_left.find({!here.Inches, here.Code}); other != m_left.end())
        for (const int id : {CMapPage::Amplitude, CMapPage::Distance})
            if (const auto left = m_left[here].find(id); left != m_left[here].end())
                other->second[id] = left->second;
    if (is("road"))
        return EnterRoad(int(step.Value));
    if (is("unit")) {
        if (!GoToMenu())
            return false;
        ChangeUnit(LengthUnit(int(step.Value)));
        return EnterRoad(0);
    }
    if (is("next"))
        return (page || isChannel) && Press(page ? int(CSetupPage::Next) : int(PulserButton::Next));
    if (is("back"))
        return !isChannel && StepBack();
    if (!page)
        return false;
    if (is("value")) {
        const auto numbers = Usable<CParamControl>();
        const auto number = size_t(step.Value);
        if (number >= numbers.size())
            return false;
        const CPulrecParam& param = *numbers[number]->GetParam();
        const double part = step.Value - double(number);
        numbers[number]->ChangeValue(
            param.RoundTyped(float(param.Min() + part * (param.Max() - param.Min()))));
        if (auto& size = m_regions[here.Inches].Size; size && TakesRegionFromCorner()) {
            const int id = ControlId(numbers[number]);
            const double value = double(param.GetValue()) * (here.Inches ? 25.4 : 1);
            if (id == CDLG_MotorXYSettings::RegionWidth)
                size->X = value;
            else if (id == CDLG_MotorXYSettings::RegionLength)
                size->Y = value;
        }
        return true;
    }
    if (is("choice")) {
        std::vector<QAbstractButton*> choices;
        for (auto* button : Usable<QAbstractButton>())
            if (button->isCheckable())
                choices.push_back(button);
        return size_t(step.Value) < choices.size() && (choices[size_t(step.Value)]->click(), true);
    }
    if (is("mark") && here.Code == ScreenCode::MotorXYSettings) {
        constexpr MotorPlace Places[] = {{10, 20}, {120, 90}, {300, 400}, {60, 70}, {420, 300}};
        const MotorPlace& place = Places[int(step.Value)];
        m_instrument.Simulator.Order(QString("probe %1 %2").arg(place.X).arg(place.Y));
        WaitUntil([] { return false; }, 60);
        const bool isFirst = step.Value < 2 || step.Value == 4;
        if (!Press(isFirst ? CDLG_MotorXYSettings::MarkTopLeft
                           : CDLG_MotorXYSettings::MarkBottomRight))
            return false;
        if (TakesRegionFromCorner())
            m_regions[here.Inches].Corner = place;
        return true;
    }
    return false;
}

std::optional<Fault> PagesWalk::Take(const Step& step) {
    const Page before = Here();
    m_answers.TakeTold();
    const bool done = Do(step);
    if (qEnvironmentVariableIsSet("CAREFUL_TALK"))
        std::printf("   %s, at %d\n", done ? "done" : "not possible", int(Here().Code));
    if (!done)
        return {};
    ++m_taken;
    for (const QString& told : m_answers.TakeTold())
        if (told.startsWith(LangText(Text::RegionReduced))) {
            m_regions[before.Inches].Size.reset();
            for (const int id :
                 {int(CDLG_MotorXYSettings::RegionWidth), int(CDLG_MotorXYSettings::RegionLength),
                  int(CDLG_MotorXYSettings::FirstCorner), int(CDLG_MotorXYSettings::SecondCorner)})
                m_left[before].erase(id);
        }
    WaitUntil([] { return false; }, 5);
    if (!NavigationScreen())
        return Fault{"no screen after " + step.What, {}};
    if (auto fault = CompareRegion())
        return fault;
    const Page here = Here();
    if (here == before)
        return {};
    if (const auto left = m_left.find(here); left != m_left.end()) {
        ++m_compared;
        const Sheet shown = Read();
        for (const auto& [id, value] : left->second)
            if (const auto now = shown.find(id); now != shown.end() && now->second != value) {
                const Fault fault{QString("control %1 of page %2").arg(id).arg(int(here.Code)),
                                  QString("it was %1, and is %2").arg(value, now->second)};
                m_left[here] = shown;
                return fault;
            }
    }
    return CompareScan();
}

/// The set-up of the scan against the pages.
std::optional<Fault> PagesWalk::CompareScan() const {
    const auto* scan = dynamic_cast<const CDLGT_CScan*>(NavigationScreen());
    if (!scan || !scan->Plan().Data())
        return {};
    const CXYEncoderSettings& setup = scan->Plan().Data()->Setup();
    /// The scan may be larger by so much.
    const auto compare = [this](ScreenCode page, const std::map<int, double>& values,
                                double growth = 0) {
        std::optional<Fault> fault;
        const auto left = m_left.find({Here().Inches, page});
        if (left == m_left.end())
            return fault;
        for (const auto& [id, value] : values)
            if (const auto shown = left->second.find(id);
                shown != left->second.end() && (value < shown->second.toDouble() - 0.011 ||
                                                value > shown->second.toDouble() + 0.011 + growth))
                fault = Fault{QString("control %1 of page %2 in the scan").arg(id).arg(int(page)),
                              QString("it was %1, and is %2").arg(shown->second).arg(value)};
        return fault;
    };
    if (const auto* xy = std::get_if<CXYScanSettings>(&setup))
        return compare(ScreenCode::XYSettings,
                       {{CDLG_XYSettings::ScanIdx, double(xy->ScanIdx)},
                        {CDLG_XYSettings::RegionWidth, xy->RegionWidth},
                        {CDLG_XYSettings::BaseWidth, double(xy->BaseWidth)},
                        {CDLG_XYSettings::CurvatureDiameter, xy->CurvatureDiameter}});
    if (const auto* floor = std::get_if<CFloorMapSettings>(&setup))
        return compare(ScreenCode::FloorMapSettings,
                       {{CDLG_FloorMapSettings::Base, double(floor->base)},
                        {CDLG_FloorMapSettings::Range, double(floor->Range)},
                        {CDLG_FloorMapSettings::MinAngle, floor->minAngle},
                        {CDLG_FloorMapSettings::MaxAngle, floor->maxAngle}});
    const auto& motor = std::get<CMotorXYScanSettings>(setup);
    if (auto fault = compare(ScreenCode::MotorXYSettings,
                             {{CDLG_MotorXYSettings::ScanIdx, double(motor.ScanIdx)}}))
        return fault;
    if (auto fault = compare(ScreenCode::MotorXYSettings,
                             {{CDLG_MotorXYSettings::RegionWidth, motor.RegionWidth},
                              {CDLG_MotorXYSettings::RegionLength, double(motor.RegionLength)}},
                             double(motor.ScanIdx))) // it has whole cells
        return fault;
    return compare(ScreenCode::MotorStrategy,
                   {{CDLG_MotorXyScanningStrategy::ScanPitch, motor.ScanPitch}});
}
