#include "setup/devices/gps_dialog.h"

#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "foundation/language.h"
#include "link/devices/gps_receiver.h"
#include "link/devices/nmea.h"
#include "ui/buttons.h"
#include "ui/gray_cover.h"
#include "ui/message_box.h"
#include "ui/theme.h"

#include <QCheckBox>
#include <QDesktopServices>
#include <QLabel>

static constexpr ControlLayout GpsControls[] = {
    {CDLG_GPSDataDisp::DecimalTitle, Make<QLabel>, {}, Text::DecimalDegrees},
    {CDLG_GPSDataDisp::DecimalLatitude, Make<QLabel>},
    {CDLG_GPSDataDisp::DecimalLongitude, Make<QLabel>},
    {CDLG_GPSDataDisp::DmsTitle, Make<QLabel>, {}, Text::DegreesMinutesSeconds},
    {CDLG_GPSDataDisp::DmsLatitude, Make<QLabel>},
    {CDLG_GPSDataDisp::DmsLongitude, Make<QLabel>},
    {CDLG_GPSDataDisp::ShowOnMap, Make<CSmallButton>, {}, Text::ShowOnMap},
    {CDLG_GPSDataDisp::SaveToFile, Make<QCheckBox>, {}, Text::SaveToFile},
    {IDOK, Make<CSmallButton>, {}, Text::Close},
};

CDLG_GPSDataDisp::CDLG_GPSDataDisp(const GpsPosition& position, Source source, QWidget* parent)
    : CDialogNC({.Controls = GpsControls}, parent) {
    resize(500, 300);
    const int width = ClientRect().width(), middle = width / 2;
    for (const auto& [title, top] : {std::pair{DecimalTitle, 15}, {DmsTitle, 75}}) {
        PlaceControl(title, {5, top, width - 10, 20});
        PlaceControl(title + 1, {5, top + 23, middle - 5, 20});
        PlaceControl(title + 2, {middle, top + 23, middle - 5, 20});
        for (const int id : {int(title), title + 1, title + 2}) {
            Control<QLabel>(id).setAlignment(Qt::AlignCenter);
            Control<QLabel>(id).setFont(UiFont(10, id == title ? QFont::Bold : QFont::Normal));
        }
    }
    PlaceControl(ShowOnMap, {middle - 80, 135, 160, 40});
    PlaceControl(IDOK, {middle - 50, ClientRect().height() - 50, 100, 40});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(ShowOnMap), &Control<CSmallButton>(IDOK)}, 11);

    auto& save = Control<QCheckBox>(SaveToFile);
    save.setFont(UiFont(10));
    save.setGeometry(middle - save.sizeHint().width() / 2, 185, save.sizeHint().width(), 24);
    save.setVisible(source == Live);
    save.setChecked(SavesGpsPosition());
    Refresh(position);
}

void CDLG_GPSDataDisp::OnInitDialog() {
    CentreWindow();
    SetResizable(false);
    TakeKeys();
}

static QString GpsDecimal(double degrees) {
    return QString::number(degrees, 'f', 6);
}

void CDLG_GPSDataDisp::Refresh(const GpsPosition& position) {
    m_position = position;
    const auto show = [this](int id, Text label, const QString& value) {
        SetText(id, LangText(label) + QLatin1String(" : ") + value);
    };
    show(DecimalLatitude, Text::Latitude, GpsDecimal(position.Latitude));
    show(DecimalLongitude, Text::Longitude, GpsDecimal(position.Longitude));
    show(DmsLatitude, Text::Latitude, DegToDMS(position.Latitude, "NS"));
    show(DmsLongitude, Text::Longitude, DegToDMS(position.Longitude, "EW"));
    setWindowTitle(LangText(position.FixQuality ? Text::GpsPosition : Text::GpsPositionNoFix));
    EnableControl(ShowOnMap, position.FixQuality != 0);
}

void CDLG_GPSDataDisp::OnCommand(int id) {
    if (id == SaveToFile) {
        SetSavesGpsPosition(Control<QCheckBox>(SaveToFile).isChecked());
    } else if (id == ShowOnMap) {
        const QUrl address = MapAddress(m_position);
        if (!QDesktopServices::openUrl(address))
            ModalMessageBox(this, LangText(Text::MapNotOpened) + u'\n' + address.toString());
    } else {
        CDialogNC::OnCommand(id);
    }
}

QUrl MapAddress(const GpsPosition& position) {
    const CZ8M1Settings* settings = Provide<CZ8M1Settings>::Current();
    QString address = settings ? settings->mapAddress : CZ8M1Settings(QString()).mapAddress;
    const auto put = [&](const char* name, const QString& value) {
        address.replace(QLatin1String(name), QString::fromLatin1(QUrl::toPercentEncoding(value)));
    };
    put("{lat}", GpsDecimal(position.Latitude));
    put("{lon}", GpsDecimal(position.Longitude));
    put("{dms}", DegToDMS(position.Latitude, "NS") + QLatin1String(" , ") +
                     DegToDMS(position.Longitude, "EW"));
    return QUrl(address);
}

void ShowStoredGPSPosition(QWidget* window, const GpsPosition& position) {
    CDLG_GPSDataDisp display(position, CDLG_GPSDataDisp::Stored, window);
    DoModalOverGrayCover(window, display);
}
