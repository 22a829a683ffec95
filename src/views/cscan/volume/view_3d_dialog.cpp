#include "views/cscan/volume/view_3d_dialog.h"

#include "foundation/file_writer.h"
#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/registry.h"
#include "report/print_report.h"
#include "report/printer.h"
#include "ui/buttons.h"
#include "ui/display_loss.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/pictures.h"
#include "ui/progress.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QBuffer>
#include <QCheckBox>
#include <QGroupBox>
#include <QRadioButton>

namespace view_3d {
using enum CDLG_3DView::Id;
constexpr float PanStep = 0.05F;
constexpr int TurnStep = 5;

/// A button that moves the camera while it is held.
struct Step {
    int Id;
    Text Group, Name;
    QRect Place;
    PictureId Icon;
    float Zoom = 0, Right = 0, Up = 0;
    int Azimuth = 0, Polar = 0;

    VolumeCamera From(const VolumeCamera& camera) const {
        return camera.Zoomed(Zoom).Panned(Right, Up).Turned(Azimuth, Polar);
    }
};
constexpr Step Steps[] = {
    {.Id = ZoomIn,
     .Group = Text::Zoom,
     .Name = Text::StepUp,
     .Place = {10, 28, 60, 35},
     .Icon = PictureId::ZoomIn,
     .Zoom = -CCTL_3DViewer::ZoomStep},
    {.Id = ZoomOut,
     .Group = Text::Zoom,
     .Name = Text::StepDown,
     .Place = {10, 65, 60, 35},
     .Icon = PictureId::ZoomOut,
     .Zoom = CCTL_3DViewer::ZoomStep},
    {.Id = PanLeft,
     .Group = Text::Navigate,
     .Name = Text::ToTheLeft,
     .Place = {85, 46, 35, 35},
     .Icon = PictureId::ArrowLeft,
     .Right = -PanStep},
    {.Id = PanUp,
     .Group = Text::Navigate,
     .Name = Text::Upwards,
     .Place = {122, 28, 35, 35},
     .Icon = PictureId::ArrowUp,
     .Up = PanStep},
    {.Id = PanDown,
     .Group = Text::Navigate,
     .Name = Text::Downwards,
     .Place = {122, 65, 35, 35},
     .Icon = PictureId::ArrowDown,
     .Up = -PanStep},
    {.Id = PanRight,
     .Group = Text::Navigate,
     .Name = Text::ToTheRight,
     .Place = {159, 46, 35, 35},
     .Icon = PictureId::ArrowRight,
     .Right = PanStep},
    {.Id = TurnLeft,
     .Group = Text::Rotate,
     .Name = Text::ToTheLeft,
     .Place = {210, 46, 35, 35},
     .Icon = PictureId::RotateLeft,
     .Azimuth = TurnStep},
    {.Id = TurnUp,
     .Group = Text::Rotate,
     .Name = Text::Upwards,
     .Place = {247, 28, 35, 35},
     .Icon = PictureId::RotateUp,
     .Polar = TurnStep},
    {.Id = TurnDown,
     .Group = Text::Rotate,
     .Name = Text::Downwards,
     .Place = {247, 65, 35, 35},
     .Icon = PictureId::RotateDown,
     .Polar = -TurnStep},
    {.Id = TurnRight,
     .Group = Text::Rotate,
     .Name = Text::ToTheRight,
     .Place = {284, 46, 35, 35},
     .Icon = PictureId::RotateRight,
     .Azimuth = -TurnStep},
};

/// These keep to the right edge, from which they are measured.
constexpr struct {
    int Id;
    QRect Place;
    PictureId Icon;
    Text Label;
} Commands[] = {
    {Save, {-225, 5, 70, 45}, PictureId::Save, Text::Save},
    {Print, {-150, 5, 70, 45}, PictureId::Print, Text::Print},
    {IDOK, {-75, 5, 70, 45}, PictureId::Close, Text::Close},
    {Reset, {-225, 55, 145, 45}, PictureId::Reset, Text::Reset},
};

constexpr std::pair<Text, QRect> Groups[] = {{Text::Zoom, {5, 3, 70, 102}},
                                             {Text::Navigate, {80, 3, 119, 102}},
                                             {Text::Rotate, {205, 3, 119, 102}},
                                             {Text::Mapping, {330, 3, 215, 56}}};

/// The check boxes, by their names in the settings store.
constexpr std::pair<int, const char*> Remembered[] = {{ShowGrid, "ShowGrid"},
                                                      {ShowDimensions, "ShowLabel"}};
CRegistry Key() {
    return CRegistry(QStringLiteral("KAVORNZ8xx\\3DViewParams"));
}
} // namespace view_3d

CDLG_3DView::CDLG_3DView(VolumeScene scene, const QString& folder, QWidget* parent)
    : CDialogNC({.CaptionId = Text::View3D, .SizeButtons = true}, parent),
      m_viewer(new CCTL_3DViewer(std::move(scene))), m_folder(folder) {
    SetGrowth(Growth::WithWindow);
    SetSizeLimits({800, 600});
    resize(parent ? parent->window()->size() : minimumSize());
    AddControls();
    Control<QRadioButton>(m_viewer->Scene().DistanceMapping ? Distance : Amplitude)
        .setChecked(true);
    for (const auto& [id, name] : view_3d::Remembered) {
        int32_t on = 1;
        view_3d::Key().ReadInt(QLatin1String(name), on);
        Control<QCheckBox>(id).setChecked(on != 0);
    }
    ApplyChoices();
    connect(m_viewer, &CCTL_3DViewer::CameraMoved, this, &CDLG_3DView::UpdateButtonStates);
    TakeKeys();
}

void CDLG_3DView::AddControls() {
    const auto add = [this](QWidget* control, int id, const QRect& place) {
        AddControl(control, id);
        control->setGeometry(place);
        control->setFont(UiFont(9));
    };
    for (const auto& [title, place] : view_3d::Groups)
        add(new QGroupBox(LangText(title)), -1, place);
    for (const view_3d::Step& step : view_3d::Steps) {
        auto* button = new CSmallButton;
        button->SetIcon(PictureIcon(step.Icon), 18, 18);
        button->setAccessibleName(LangText(step.Group) + u' ' + LangText(step.Name));
        button->SetAutoRepeat(100);
        add(button, step.Id, step.Place);
    }
    add(new QRadioButton(LangText(Text::AmplitudeValue)), Amplitude, {338, 29, 100, 24});
    add(new QRadioButton(LangText(Text::Distance)), Distance, {440, 29, 100, 24});
    add(new QCheckBox(LangText(Text::ShowGrid)), ShowGrid, {338, 62, 207, 22});
    add(new QCheckBox(LangText(Text::ShowDimensions)), ShowDimensions, {338, 84, 207, 22});
    for (const auto& command : view_3d::Commands) {
        auto* button = new CSmallButton(LangText(command.Label));
        button->SetIcon(PictureIcon(command.Icon), 16, 16);
        AddControl(button, command.Id);
    }
    AddControl(m_viewer, Viewer);
}

void CDLG_3DView::OnSize(const QSize& size) {
    ZoomControls(*Client(), ZoomOf(*Client())); // most of them stay where they are
    for (const auto& command : view_3d::Commands)
        PlaceControl(command.Id, command.Place.translated(size.width(), 0));
    PlaceControl(Viewer, ClientRect().adjusted(5, 110, -5, -5));
}

void CDLG_3DView::UpdateButtonStates() {
    for (const view_3d::Step& step : view_3d::Steps)
        EnableControl(step.Id, step.From(m_viewer->Camera()) != m_viewer->Camera());
}

void CDLG_3DView::ApplyChoices() {
    m_viewer->SetDistanceMapping(Control<QRadioButton>(Distance).isChecked());
    m_viewer->ShowGrid(Control<QCheckBox>(ShowGrid).isChecked());
    m_viewer->ShowLabels(Control<QCheckBox>(ShowDimensions).isChecked());
}

void CDLG_3DView::OnCommand(int id) {
    for (const view_3d::Step& step : view_3d::Steps) {
        if (step.Id == id)
            return m_viewer->SetCamera(step.From(m_viewer->Camera()));
    }
    if (id == Reset)
        m_viewer->SetCamera({});
    else if (id == Save)
        OnSave();
    else if (id == Print)
        OnPrint();
    else if (id == IDOK || id == IDCANCEL)
        CDialogNC::OnCommand(id);
    else
        ApplyChoices();
}

void CDLG_3DView::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Enter || key == InstrumentKey::Escape)
        OnOK();
}

void CDLG_3DView::setVisible(bool visible) {
    const OpenGlStart start;
    CDialogNC::setVisible(visible);
}

void CDLG_3DView::done(int result) {
    CRegistry key = view_3d::Key();
    key.Create();
    for (const auto& [id, name] : view_3d::Remembered)
        key.WriteInt(QLatin1String(name), Control<QCheckBox>(id).isChecked());
    CDialogNC::done(result);
}

// --- The picture

void CDLG_3DView::OnSave() {
    const std::optional<QString> path =
        ShowSaveFileDialog(this, {.Folder = m_folder,
                                  .Kinds = {{QStringLiteral("JPEG"), QStringLiteral("jpg")}},
                                  .Prefix = QStringLiteral("IMG")});
    if (!path)
        return;
    m_folder = SplitFilePath(*path).folder;
    QBuffer jpeg;
    if (!m_viewer->CreateSnapshot().save(&jpeg, "JPEG", 92))
        return TellFailure(this, LangText(Text::FileNotSaved), *path, LangText(Text::NoOpenGl));
    FileWriter file;
    file.WriteBytes(jpeg.data());
    TellFailure(this, LangText(Text::FileNotSaved), *path, SaverOf(this)(file, *path));
}

void CDLG_3DView::OnPrint() {
    const QImage snapshot = m_viewer->CreateSnapshot();
    if (snapshot.isNull())
        ModalMessageBox(this, LangText(Text::NoOpenGl));
    else
        PrintReport(this, [&snapshot](CPrinter& printer) { WriteVolumeReport(snapshot, printer); });
}

void WriteVolumeReport(const QImage& snapshot, CPrinter& printer) {
    constexpr double TitleHeight = 24;
    printer.SetPageSetup({.Landscape = true, .Margins = {25, 20, 25, 20}});
    printer.BeginTitle();
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(22);
    printer.SetFontStyle(BoldFont);
    printer.AddText(QStringLiteral("Pelvista"));
    printer.NewLine();
    printer.NewLine();
    printer.EndTitle();
    const QSizeF room = printer.GetPageSetup().TextArea(true) - QSizeF(0, TitleHeight);
    printer.AddPicture(snapshot, QSizeF(snapshot.size()).scaled(room, Qt::KeepAspectRatio),
                       ReportAlign::Centre);
}
