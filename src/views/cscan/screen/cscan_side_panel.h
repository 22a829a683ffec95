#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "ui/buttons.h"
#include "ui/dyn_menu.h"
#include "views/cscan/control/end_view.h"
#include "views/cscan/cscan_view.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>

class CScanData;

/// The column beside a recorded C-scan: A-scan or end view, the readouts of the tools, the palette.
/// It only shows; the screen listens to its controls.
class CScanSidePanel : public QWidget {
    Q_OBJECT
public:
    enum Page { AScanPage, EndViewPage };

    /// To be placed with the same top and height as `plan`.
    CScanSidePanel(CCTLT_CScan& plan, QWidget* parent);

    /// Which parts there are and how they are called: after a change of the scan or the language.
    void ShowParts();
    void ShowReadouts();
    /// Both pass over what the scan doesn't have.
    void Select(Page page);
    void Select(CScanMeasure measure);

    CCTL_AScanZ8M1 AScan{this};
    CCTL_EndView EndView;
    QCheckBox Normalized{this};
    CSmallButton Back{this};
    QComboBox Coloring{this}; ///< the palettes by their numbers, then the editor

protected:
    void resizeEvent(QResizeEvent*) override { Arrange(); }

private:
    /// A title over a text.
    struct Field {
        explicit Field(QWidget* parent);
        QLabel Title, Value;
    };
    void Arrange();

    CCTLT_CScan& m_plan;
    bool m_sections = false, m_floorMap = false, m_dac = false;
    CDynMenu m_pages{this}, m_measures{this};
    Field m_line{this}, m_measured{this}, m_filter{this}, m_profile{this};
    QLabel m_coloringTitle{this};
};
