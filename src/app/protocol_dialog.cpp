#include "app/protocol_dialog.h"

#include "app/menu_screen.h"
#include "foundation/language.h"
#include "link/instrument_link.h"
#include "ui/buttons.h"
#include "ui/message_box.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

namespace {

/// The bits of InstrumentInfo::Protocol.
enum ProtocolFlag {
    HasTurbo = 1,
    TellsProtocol = 2,
    InTurbo = 4,
    StartsInTurbo = 8,
    Unknown = 128
};

bool Reports(ProtocolFlag flag) {
    return CurrentInstrument().Protocol & flag;
}
bool IsTurboAvailable() {
    return Reports(HasTurbo) && !Reports(Unknown);
}

constexpr ControlLayout ProtocolControls[] = {
    {CDLG_ProtocolSelect::GroupId, Make<QGroupBox>},
    {CDLG_ProtocolSelect::NormalId, Make<QRadioButton>, {}, Text::Off},
    {CDLG_ProtocolSelect::TurboId, Make<QRadioButton>, {}, Text::On},
    {CDLG_ProtocolSelect::NoteId, Make<QLabel>, {}, Text::TurboModeNotAvailable},
    {IDOK, Make<CSmallButton>, {}, Text::Ok},
    {IDCANCEL, Make<CSmallButton>, {}, Text::Cancel},
};

} // namespace

CDLG_ProtocolSelect::CDLG_ProtocolSelect(QWidget* parent)
    : CDialogNC({.Controls = ProtocolControls, .CaptionId = Text::TurboMode}, parent) {}

void CDLG_ProtocolSelect::OnInitDialog() {
    const bool available = IsTurboAvailable();
    const bool turbo = available && Reports(Reports(TellsProtocol) ? InTurbo : StartsInTurbo);
    Control<QRadioButton>(turbo ? TurboId : NormalId).setChecked(true);
    EnableControl(TurboId, available);
    Control<QLabel>(NoteId).setWordWrap(true);
    FindControl(NoteId)->setVisible(!available);
    for (const int id : {NormalId, TurboId, NoteId})
        FindControl(id)->setFont(UiFont(10));
    ResizeClient({320, available ? 160 : 200});
    SetResizable(false);
    CentreWindow();
    TakeKeys({.ArrowCapture = true});
}

void CDLG_ProtocolSelect::OnSize(const QSize& size) {
    const int middle = size.width() / 2;
    PlaceControl(GroupId, {middle - 105, 15, 210, 75});
    PlaceControl(NormalId, {middle - 85, 24, 170, 28});
    PlaceControl(TurboId, {middle - 85, 54, 170, 28});
    PlaceControl(NoteId, {55, 98, size.width() - 70, 40});
    PlaceControl(IDOK, {middle - 105, size.height() - 55, 100, 40});
    PlaceControl(IDCANCEL, {middle + 5, size.height() - 55, 100, 40});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 12);
}

void CDLG_ProtocolSelect::OnPaint(QPainter& painter) {
    if (!IsTurboAvailable())
        PictureIcon(PictureId::Warning).paint(&painter, {15, 102, 32, 32});
}

void CDLG_ProtocolSelect::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Up || key == InstrumentKey::F1)
        Control<QRadioButton>(NormalId).click();
    else if (key == InstrumentKey::Down || key == InstrumentKey::F2)
        Control<QRadioButton>(TurboId).click();
    else
        CDialogNC::OnKey(key);
}

void CDLG_ProtocolSelect::OnOK() {
    const bool turbo = Control<QRadioButton>(TurboId).isChecked();
    const bool unchanged = Reports(TellsProtocol) && turbo == Reports(InTurbo);
    if (unchanged || ModalMessageBox(this, LangText(Text::ChangeProtocolQuestion),
                                     MessageIcon::Question, MessageButtons::OkCancel) != IDOK)
        return EndDialog(IDOK);
    if (InstrumentLink().IsConnected()) {
        InstrumentLink().SendTransferProtocol(turbo);
        // The instrument tells its protocol only to a search.
        uint8_t& flags = CurrentInstrument().Protocol;
        constexpr int turboFlags = InTurbo | StartsInTurbo;
        flags = uint8_t(turbo ? flags | turboFlags : flags & ~turboFlags);
    } else {
        TellNotConnected(this);
    }
    EndDialog(IDOK);
}
