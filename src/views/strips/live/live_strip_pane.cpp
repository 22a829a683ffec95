#include "views/strips/live/live_strip_pane.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "ui/zoom.h"

LiveStripPane::LiveStripPane(CPulrec& settings, QWidget* parent) : QWidget(parent) {
    AScan.ExtendOnDoubleClick = AScan.StateShown = false;
    AScan.EmptyText = Text::NoAScanHere;
    AScan.AttachPulrec(&settings);
    AScan.DisableIEGateDrag();
    StandardLevel.setText(LangText(Text::StandardLevelItem));
    StandardLevel.setChecked(settings.HasStandardLevel());
    m_caption.setAlignment(Qt::AlignCenter);
    m_caption.hide();
}

void LiveStripPane::SetCaption(const QString& text) {
    m_caption.setText(text);
    m_caption.show();
}

void LiveStripPane::ShowLive(const CAScan& scan, float interfaceEcho) {
    CPulrec& settings = *AScan.Channel();
    if (!scan.HasSamples())
        return AScan.ClearTrace();
    m_latest.CopyFrom(scan);
    m_latest.ClearProcParams(); // it was formed with other settings
    m_latest.Invalidate();
    m_latest.IETime = interfaceEcho;
    settings.SetCurrentAScan(m_latest);
    AScan.Presenter.UpdateGates(); // they follow the interface echo
    AScan.RefreshFromPulrec();
}

void LiveStripPane::resizeEvent(QResizeEvent*) {
    const double zoom = ZoomOf(*this);
    const int footer = RoundToInt(Footer * zoom);
    const int paneHeight = std::max(std::min(height() - footer, width() * 3 / 4), 0);
    const int paneWidth = std::min(width(), paneHeight * 2);
    AScan.setGeometry((width() - paneWidth) / 2, 0, paneWidth, paneHeight);
    const int caption = m_caption.isHidden()       ? 0
                        : StandardLevel.isHidden() ? paneWidth
                                                   : paneWidth / 3;
    m_caption.setGeometry(AScan.x(), paneHeight, caption, footer);
    StandardLevel.setGeometry(AScan.x() + caption, paneHeight, paneWidth - caption, footer);
}
