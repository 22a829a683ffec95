#include "app/settings_menu.h"

#include "app/screens.h"
#include "foundation/current.h"
#include "foundation/language.h"
#include "foundation/registry.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"
#include "model/waiting_setups.h"
#include "setup/two_channels/channel_pair.h"
#include "ui/buttons.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QApplication>
#include <QLabel>
#include <QListWidget>
#include <QPainter>
#include <QRadioButton>
#include <QStyledItemDelegate>

// --- The menu

namespace {

struct MenuButton {
    int Id;
    Text TextId;
};
enum MenuIds {
    LanguageId = 1051,
    UnitId = 1013,
    PrinterId = 1200,
    StripsId = 1165,
    CloseId = 1021
};
constexpr int VersionId = 1527;
constexpr MenuButton MenuButtons[] = {
    {LanguageId, Text::Language},     {UnitId, Text::MeasurementUnit},
    {PrinterId, Text::SelectPrinter}, {StripsId, Text::StripsOrientation},
    {CloseId, Text::Close},
};
constexpr ControlLayout MenuControls[] = {
    {VersionId, Make<QLabel>},      {LanguageId, Make<CLargeButton>},
    {UnitId, Make<CLargeButton>},   {PrinterId, Make<CLargeButton>},
    {StripsId, Make<CLargeButton>}, {CloseId, Make<CLargeButton>},
};

} // namespace

QString BuildVersionText() {
    return LangText(Text::Version) + QLatin1String(": ") + QApplication::applicationVersion();
}

CDLG_PPSettings::CDLG_PPSettings(QWidget* parent)
    : CDialogNC({.Controls = MenuControls, .CaptionId = Text::Settings}, parent) {}

void CDLG_PPSettings::OnInitDialog() {
    ResizeClient({400, 350});
    SetResizable(false);
    CentreWindow();
    FindControl(VersionId)->setFont(UiFont(11, QFont::Normal));
    SetTexts();
    TakeKeys();
}

void CDLG_PPSettings::SetTexts() {
    setWindowTitle(LangText(Text::Settings));
    SetText(VersionId, BuildVersionText());
    for (const MenuButton& button : MenuButtons)
        SetText(button.Id, LangText(button.TextId));
}

void CDLG_PPSettings::changeEvent(QEvent* event) {
    CDialogNC::changeEvent(event);
    if (event->type() == QEvent::LanguageChange)
        SetTexts();
}

void CDLG_PPSettings::OnSize(const QSize& size) {
    constexpr int width = 300, height = 45;
    PlaceControl(VersionId, {5, 5, size.width() - 10, 20});
    const int gap = (size.height() - 250) / 6;
    int top = gap + 25;
    for (const MenuButton& button : MenuButtons) {
        PlaceControl(button.Id, {(size.width() - width) / 2, top, width, height});
        top += gap + height;
    }
}

void CDLG_PPSettings::OnCommand(int id) {
    switch (id) {
    case LanguageId:
        CLangDlg(this).DoModal();
        break;
    case UnitId:
        CMUDialog(this).DoModal();
        break;
    case PrinterId:
        RunMenuDialog(Screens(), ScreenId::PrinterChoice, this);
        break;
    case StripsId:
        RunMenuDialog(Screens(), ScreenId::StripsOrientation, this);
        break;
    case CloseId:
        EndDialog(IDCANCEL);
        break;
    default:
        CDialogNC::OnCommand(id);
    }
}

void CDLG_PPSettings::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Escape)
        EndDialog(IDCANCEL);
}

// --- Language

namespace {

/// A language in its own name, with its flag.
class LanguageItem : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex&) const override {
        return QSize(100, 40) * ZoomOf(*option.widget);
    }
    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        // Also after a touch beside the languages, which selects none.
        const bool selected = index.row() == Provide<CLDBReader>::Current()->CurrentLanguage();
        const double zoom = ZoomOf(*option.widget);
        const QRect box({}, option.rect.size() / zoom);
        painter->save();
        painter->translate(option.rect.topLeft());
        painter->scale(zoom, zoom);
        painter->fillRect(box, ThemeGradient(selected ? ThemeListItemSelected : ThemeListItem, 2,
                                             box.topLeft(), QPointF(box.left(), box.bottom() + 1)));
        index.data(Qt::DecorationRole)
            .value<QIcon>()
            .paint(painter, QRect(box.left() + 6, box.top() + 4, 32, 32));
        painter->setFont(UiFont(14));
        painter->setPen(ThemeColor(selected ? ThemeListTextSelected : ThemeListText));
        painter->drawText(box.adjusted(50, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter,
                          index.data().toString());
        painter->restore();
    }
};

constexpr int LanguageListId = 1015;
constexpr ControlLayout LanguageControls[] = {
    {LanguageListId, Make<QListWidget>},
    {IDOK, Make<CSmallButton>, {}, Text::Ok},
};

} // namespace

CLangDlg::CLangDlg(QWidget* parent)
    : CDialogNC({.Controls = LanguageControls, .CaptionId = Text::SelectLanguage}, parent) {}

void CLangDlg::OnInitDialog() {
    ResizeClient({300, 250});
    SetResizable(false);
    CentreWindow();
    TakeKeys();
    Control<CSmallButton>(IDOK).SetFontSize(12);
    auto& list = Control<QListWidget>(LanguageListId);
    list.setItemDelegate(new LanguageItem(&list));
    const CLDBReader& texts = *Provide<CLDBReader>::Current();
    for (int i = 0; i < texts.LanguageCount(); ++i) {
        const QIcon flag(QPixmap::fromImage(QImage::fromData(texts.GetLanguageIcon(i))));
        list.addItem(new QListWidgetItem(flag, texts.GetLanguageName(i)));
    }
    list.setCurrentRow(texts.CurrentLanguage());
    list.setFocus();
    connect(&list, &QListWidget::currentRowChanged, this, &CLangDlg::OnLanguageSelected);
}

void CLangDlg::OnSize(const QSize& size) {
    constexpr int gap = 10, buttonHeight = 36;
    const int listBottom = size.height() - buttonHeight - 2 * gap;
    PlaceControl(LanguageListId, {gap, gap, size.width() - 2 * gap, listBottom - gap});
    PlaceControl(IDOK, {(size.width() - 100) / 2, listBottom + gap, 100, buttonHeight});
}

void CLangDlg::OnLanguageSelected(int index) {
    CLDBReader& texts = *Provide<CLDBReader>::Current();
    texts.SelectLanguage(texts.GetLanguageName(index));
    texts.SaveLanguageChoice();
    setWindowTitle(LangText(Text::SelectLanguage));
    SetText(IDOK, LangText(Text::Ok));
    ShowLanguageEverywhere();
}

void CLangDlg::OnKey(InstrumentKey key) {
    auto& list = Control<QListWidget>(LanguageListId);
    if (key == InstrumentKey::Escape || key == InstrumentKey::Enter)
        EndDialog(IDOK);
    else if (key == InstrumentKey::Up || key == InstrumentKey::Down)
        list.setCurrentRow(std::clamp(list.currentRow() + (key == InstrumentKey::Up ? -1 : 1), 0,
                                      list.count() - 1));
}

// --- Unit

namespace {

enum UnitIds { QuestionId = 1013, MetricId = 1050, ImperialId = 1051, SaveId = 1023 };
constexpr ControlLayout UnitControls[] = {
    {QuestionId, Make<QLabel>, {}, Text::SelectMeasurementUnit},
    {MetricId, Make<QRadioButton>, {}, Text::Metric},
    {ImperialId, Make<QRadioButton>, {}, Text::Imperial},
    {SaveId, Make<CSmallButton>, {}, Text::Save},
    {IDCANCEL, Make<CSmallButton>, {}, Text::Cancel},
};

} // namespace

CMUDialog::CMUDialog(QWidget* parent)
    : CDialogNC({.Controls = UnitControls, .CaptionId = Text::MeasurementUnit}, parent) {}

void CMUDialog::OnInitDialog() {
    ResizeClient({266, 180});
    SetResizable(false);
    CentreWindow();
    TakeKeys();
    for (const int id : {QuestionId, MetricId, ImperialId})
        FindControl(id)->setFont(UiFont(10));
    for (const int id : {int(SaveId), IDCANCEL})
        Control<CSmallButton>(id).SetFontSize(12);
    const bool imperial = GetAppPreferences().InInches();
    Control<QRadioButton>(imperial ? ImperialId : MetricId).setChecked(true);
}

void CMUDialog::OnSize(const QSize& size) {
    const int right = size.width() - 20;
    PlaceControl(QuestionId, {20, 15, right - 20, 24});
    PlaceControl(MetricId, {40, 50, right - 40, 26});
    PlaceControl(ImperialId, {40, 82, right - 40, 26});
    PlaceControl(SaveId, {20, size.height() - 50, 105, 36});
    PlaceControl(IDCANCEL, {right - 105, size.height() - 50, 105, 36});
}

void CMUDialog::OnCommand(int id) {
    if (id == SaveId)
        OnSave();
    else
        CDialogNC::OnCommand(id);
}

void CMUDialog::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F1 || key == InstrumentKey::Up)
        Control<QRadioButton>(MetricId).setChecked(true);
    else if (key == InstrumentKey::F2 || key == InstrumentKey::Down)
        Control<QRadioButton>(ImperialId).setChecked(true);
    else if (key == InstrumentKey::F12 || key == InstrumentKey::Enter)
        OnSave();
    else if (key == InstrumentKey::Escape)
        EndDialog(IDCANCEL);
}

void CMUDialog::OnSave() {
    const LengthUnit unit =
        Control<QRadioButton>(MetricId).isChecked() ? LengthUnit::Millimetres : LengthUnit::Inches;
    if (unit != GetAppPreferences().MeasUnit)
        ChangeUnit(unit);
    EndDialog(IDOK);
}

/// What is stored by kind of inspection has lengths in it, with few exceptions. Moves it to another
/// key; false when nothing is left.
static bool MoveLengths(const QString& from, const QString& to) {
    static const QStringList withoutUnit = {
        QStringLiteral("PPBrowser"),         QStringLiteral("Theme Color"),
        QStringLiteral("Coloring"),          QStringLiteral("PositionCalc"),
        QStringLiteral("Motor Params"),      QStringLiteral("cscan state"),
        QStringLiteral("cscan Motor state"), QStringLiteral("Motor XY Strategy")};
    if (withoutUnit.contains(from.section(u'\\', -1), Qt::CaseInsensitive))
        return true;
    CRegistry key(from), target(to);
    for (const SettingsStore::ValueInfo& value : key.EnumValues()) {
        target.Write(value);
        key.DeleteValue(value.name);
    }
    bool anyLeft = false;
    for (const SettingsStore::KeyInfo& below : key.EnumSubKeys())
        anyLeft |= MoveLengths(from + u'\\' + below.name, to + u'\\' + below.name);
    if (!anyLeft)
        key.DeleteKeyTree();
    return anyLeft;
}

static void ExchangeSetups(LengthUnit former, LengthUnit now) {
    const QString current = QStringLiteral("KAVORN\\PELVISTA");
    const auto move = [](const QString& from, const QString& to) {
        for (const SettingsStore::KeyInfo& kind : CRegistry(from).EnumSubKeys())
            MoveLengths(from + u'\\' + kind.name, to + u'\\' + kind.name);
    };
    move(current, WaitingSetups(former));
    move(WaitingSetups(now), current);
}

void ChangeUnit(LengthUnit unit) {
    CAppPreferences& preferences = GetAppPreferences();
    ExchangeSetups(std::exchange(preferences.MeasUnit, unit), unit);
    preferences.Save();

    if (ChannelsSettingsManager* channels = ChannelList()) {
        for (int n = 1; n <= channels->Count(); ++n)
            channels->GetChannelSettings(n)->ApplyAppSettings();
        channels->SetupFile = {}; // it and the probes' offsets are in the former unit
        RecallChannelList(*channels);
        channels->DeactivateAll();
    }
    ShowUnitEverywhere();
}
