#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "model/channel/channel_list.h"
#include "setup/multi_ascan/view_package.h"
#include "setup/param_selection.h"
#include "ui/param_control.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>

/// One view of the multi-A-scan on the screen: its window of the wide A-scan, its readout and the
/// controls of its channel. It keeps that window inside the wide one, and owns neither channel.
class CCTL_MASinglePRAScan : public QWidget, public MessageTarget {
    Q_OBJECT
public:
    enum Id {
        IdSettings = 12820,
        IdAScan = 12822,
        IdCaption = 12823,
        IdMeasurements = 12824,
        IdScanType = 12831,
        IdFirstParam = 12832,
    };

    CCTL_MASinglePRAScan(QWidget* parent, CChannelSettingsEntry& view, const CPulrec& wideChannel);
    ~CCTL_MASinglePRAScan() override;

    CPulrec& Channel() const { return *m_view.Settings; }
    PaneChoices Choices() const { return {m_measurements.isChecked(), m_view.WantedStrip()}; }
    /// A scan type that the channel does not allow becomes the map.
    void SetChoices(const PaneChoices& choices);

    /// The channel's current A-scan with its readouts.
    void ShowAScan();
    /// Everything anew from the channel.
    void Refresh();
    CCTL_AScanZ8M1& AScan() { return m_ascan; }

    /// The pane that has the keys shows a selected control.
    void SetActive(bool on);
    void OnKey(InstrumentKey key);
    void OnArrowReleased();

    /// The A-scan lies above the controls, not beside them.
    void SetTall(bool on);
    /// The A-scan fills this widget, with large readouts; null brings it back.
    void ZoomInto(QWidget* area);
    bool IsZoomed() const { return m_ascan.parentWidget() != this; }

    /// Changes of its channel.
    intptr_t OnMessage(const Message& message) override;

signals:
    /// The operator has touched it.
    void Activated();
    void ZoomAsked();
    /// A setting of its channel.
    void Changed();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent*) override { Layout(); }
    void mousePressEvent(QMouseEvent* event) override;

private:
    void CreateChildren();
    void Layout();
    void SetMenuMode(bool measurements);
    void FillScanTypeCombo();
    void FollowWindow();

    CChannelSettingsEntry& m_view;
    const CPulrec& m_wideChannel;
    DisplayWindow m_cut; ///< the window that the channel's A-scan shows
    bool m_tall = false;
    bool m_refreshing = false;

    CCTL_AScanZ8M1 m_ascan{this};
    QLabel m_caption{this}, m_name{this};
    std::array<CParamControl, 5> m_controls;
    CSmallButton m_settings{this};
    QComboBox m_scanType{this};
    QCheckBox m_measurements{this};
    ParamSelection m_selection;
};
