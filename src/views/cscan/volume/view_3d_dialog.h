#pragma once

#include "ui/base_dialog.h"
#include "views/cscan/volume/viewer_3d.h"

class CPrinter;

/// The window around the 3D viewer: buttons that move the camera, what is shown, and its picture on
/// paper or in a file. Only for a computer on which the viewer IsAvailable.
class CDLG_3DView : public CDialogNC {
    Q_OBJECT
public:
    enum Id {
        Reset = 1000,
        Save = 1023,
        Print = 1035,
        Viewer = 1065,
        ShowDimensions = 1241,
        ZoomIn = 1243,
        ZoomOut,
        TurnLeft = 1246,
        TurnDown,
        TurnRight,
        TurnUp,
        PanLeft,
        PanDown,
        PanRight = 1253,
        PanUp,
        ShowGrid = 1256,
        Amplitude = 1476,
        Distance = 1516,
    };

    /// Pictures are offered in `folder`.
    CDLG_3DView(VolumeScene scene, const QString& folder, QWidget* parent = nullptr);

    void setVisible(bool visible) override;
    void done(int result) override;

protected:
    void OnInitDialog() override { CentreWindow(); }
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override { OnOK(); }

private:
    void AddControls();
    void UpdateButtonStates();
    void ApplyChoices();
    void OnSave();
    void OnPrint();

    CCTL_3DViewer* m_viewer;
    QString m_folder;
};

void WriteVolumeReport(const QImage& snapshot, CPrinter& printer);
