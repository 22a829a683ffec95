#include "devtools/gallery/channel_sample.h"
#include "devtools/gallery/gallery.h"
#include "foundation/current.h"
#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "ui/brightness.h"
#include "ui/buttons.h"
#include "ui/param_control.h"
#include "ui/pictures.h"
#include "ui/ruler.h"
#include "ui/scroll_bar.h"
#include "ui/single_param_dialog.h"
#include "ui/splitter.h"
#include "ui/theme.h"
#include "ui/zoom_label.h"

#include <QDir>
#include <QFile>
#include <QLabel>
#include <QPainter>
#include <QScrollArea>
#include <QTemporaryDir>

namespace {

/// A dialog with every face that the buttons have.
class ButtonsSample : public CDialogNC {
public:
    ButtonsSample() : CDialogNC({.Size = {350, 215}, .SizeButtons = true}) {
        setWindowTitle(QStringLiteral("Buttons"));
        const Text texts[] = {Text::Save, Text::Cancel, Text::CalibrationMethod,
                              Text::PeakAmplitude}; // short and long ones
        for (int column = 0; column < 4; ++column) {
            for (int row = 0; row < 4; ++row) {
                auto* button = new CSmallButton(LangText(texts[column]));
                button->setToolTip(button->text());
                button->SetFontSize(row == 3 ? 8 : 12);
                button->SetPressed(row == 1);
                button->setEnabled(row != 2);
                button->SetCornerSize(row == 3 ? 8 : 0);
                if (row == 3)
                    button->SetIcon(PictureIcon(column % 2 ? PictureId::Accept : PictureId::Save),
                                    16, 16);
                AddControl(button, -1);
                button->setGeometry(15 + column * 125, 15 + row * 48, 115, 40);
            }
        }
        for (int column = 0; column < 3; ++column) {
            auto* button =
                new CLargeButton(column == 1 ? LangText(Text::Settings) : LangText(Text::Operate));
            button->SetBadge(column == 0 ? 0 : column);
            button->setEnabled(column != 2);
            AddControl(button, -1);
            button->setGeometry(15 + column * 167, 215, 157, 60);
        }
        const Qt::ArrowType arrows[] = {Qt::LeftArrow, Qt::RightArrow, Qt::UpArrow, Qt::DownArrow};
        for (int i = 0; i < 8; ++i) {
            auto* button = new CScrollButton(arrows[i % 4]);
            button->setEnabled(i < 4);
            AddControl(button, -1);
            button->move(15 + i * 20, 300);
        }
    }
};

/// Every drawing with its name.
class PicturesSample : public QWidget {
public:
    PicturesSample() { resize(776, 14 * 64); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), ThemeColor(ThemeBackground));
        painter.setPen(ThemeColor(ThemeText));
        painter.setFont(UiFont(7, QFont::Normal));
        for (int place = 0; place + 1 < int(std::size(DrawingNames)); ++place) {
            const QRect cell(place % 8 * 97, place / 8 * 64, 97, 64);
            const QIcon icon = PictureIcon(PictureId(place + 1));
            icon.paint(&painter, cell.x() + 8, cell.y() + 10, 16, 16);
            icon.paint(&painter, cell.x() + 30, cell.y() + 6, 32, 32);
            icon.paint(&painter, cell.x() + 68, cell.y() + 10, 16, 16, Qt::AlignCenter,
                       QIcon::Disabled);
            painter.drawText(cell.adjusted(0, 42, 0, 0), Qt::AlignHCenter | Qt::AlignTop,
                             QLatin1String(DrawingNames[place + 1]));
        }
    }
};

QWidget* ShowPictures() {
    auto* area = new QScrollArea;
    area->setWidget(new PicturesSample);
    area->resize(800, 600);
    return area;
}

class OffsetSample : public CDLGT_SingleParam {
public:
    OffsetSample() { setWindowTitle(QStringLiteral("Offset")); }

protected:
    CPulrecParamDesc GetParamSpec() override {
        CPulrecParamDesc spec;
        spec.LabelTextId = Text::Offset;
        spec.UnitTextId = Text::Millimetre;
        spec.Min = -100;
        spec.Max = 100;
        spec.Value = 12.5f;
        spec.Steps = {0.1f, 1, 10};
        spec.Decimals = 1;
        return spec;
    }
};

/// The parameter control with and without its buttons, alone and selected.
class ParametersSample : public QWidget {
public:
    ParametersSample() {
        resize(430, 110);
        int place = 0;
        for (const bool buttons : {true, false}) {
            for (const bool selected : {false, true}) {
                auto* control = new CParamControl(this);
                control->setGeometry(10 + place / 2 * 210, 10 + place % 2 * 50, 200, 40);
                if (!buttons)
                    control->RemoveButtons();
                control->SetTopLine(true);
                control->SetSelected(selected);
                control->SetChannel(&m_channel);
                control->Bind(m_channel.At(selected ? Param::Gain : Param::Range));
                ++place;
            }
        }
    }

private:
    CPulrec m_channel;
};

/// Rulers on two sides of a view, scrolled by a bar.
class RulersSample : public QWidget {
public:
    RulersSample() {
        resize(640, 320);
        for (CCTL_LengthRuler* ruler : {&m_across, &m_down, &m_back})
            ruler->SetSampleText(QStringLiteral("1000"));
        m_across.setGeometry(40, 0, 576, 30);
        m_across.Marker = 133;
        m_across.SetScale({.MajorStep = 20, .Subdivisions = 5, .Length = 300});
        m_down.SetSampleText(QStringLiteral("100"));
        m_down.setGeometry(0, 34, 40, 220);
        m_down.SetScale(
            {.MajorStep = 20, .Subdivisions = 5, .Length = 110, .Direction = Qt::Vertical});
        m_back.setGeometry(40, 258, 576, 30);
        m_back.SetScale({.MajorStep = 50, .Subdivisions = 5, .Length = 300, .Reversed = true});
        m_bar.setGeometry(40, 292, 576, 24);
        m_bar.SetScrollInfo({.Min = 0, .Max = 1000, .Page = 300});
        m_small.setGeometry(616, 34, 24, 220);
        m_small.SetScrollInfo({.Min = -30, .Max = 39, .Page = 10});
        for (CCScrollBar* bar : {&m_bar, &m_small})
            QObject::connect(bar, &CCScrollBar::Scroll, this, [this, bar](ScrollCode code) {
                bar->SetScrollPos(bar->PositionFor(code));
                m_across.Start = m_back.Start = float(m_bar.Pos());
                m_across.Redraw();
                m_back.Redraw();
            });
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), ThemeColor(ThemeBackground));
        painter.fillRect(QRect(40, 34, 576, 220), Qt::white);
    }

private:
    CCTL_LengthRuler m_across{this}, m_down{this}, m_back{this};
    CCScrollBar m_bar{Qt::Horizontal, this}, m_small{Qt::Vertical, this};
};

/// The zoom label for every choice of gates.
class ZoomLabelsSample : public QWidget {
public:
    ZoomLabelsSample() {
        resize(790, 270);
        static constexpr CZoomLabel::Gates gates[] = {{},
                                                      {.A = true},
                                                      {.A = true, .B = true},
                                                      {.B = true, .WithAngle = true},
                                                      {.A = true, .B = true, .WithAngle = true}};
        int left = 10;
        for (const CZoomLabel::Gates& shown : gates) {
            auto* label = new CZoomLabel(this);
            label->SetGates(shown);
            label->HeadlineText = QStringLiteral("42.5 dB");
            label->ValueText = QStringLiteral("123.45 mm");
            label->SetTitle(m_channel.At(Param::MeasValue).Items().value(left / 50));
            label->SetReadouts({QStringLiteral("78.4 %"), QStringLiteral("42.31 mm"),
                                QStringLiteral("29.92 mm"), QStringLiteral("29.91 mm"),
                                QStringLiteral("31.0 %"), QStringLiteral("84.62 mm"),
                                QStringLiteral("20.16 mm"), QStringLiteral("59.84 mm")});
            label->move(left, 10);
            left += 155;
        }
    }

private:
    CPulrec m_channel;
};

/// The brightness dialog on a machine with a backlight, played by two files.
class BrightnessSample : public QTemporaryDir {
public:
    BrightnessSample() {
        QDir(path()).mkdir(QStringLiteral("display"));
        Write("max_brightness", "255");
        Write("brightness", "180");
    }
    QWidget* Open() {
        Backlight backlight(path());
        const Provide<Backlight> provide(backlight);
        return new CDLG_BrightnessAdjuster;
    }

private:
    void Write(const char* name, const char* value) const {
        QFile file(filePath(QStringLiteral("display/") + QLatin1String(name)));
        if (file.open(QIODevice::WriteOnly))
            file.write(value);
    }
};

class SplitterSample : public QWidget {
public:
    SplitterSample() : m_bar(this) {
        resize(600, 300);
        for (auto& pane : m_panes) {
            pane = new QLabel(QStringLiteral("Pane"), this);
            pane->setStyleSheet(QStringLiteral("background: white"));
        }
        m_panes[0]->setGeometry(10, 10, 200, 280);
        m_panes[1]->setGeometry(216, 10, 374, 280);
        m_bar.SetPanes(m_panes[0], m_panes[1]);
    }

private:
    std::array<QWidget*, 2> m_panes;
    CSplitter m_bar;
};

} // namespace

static const GalleryTable uiEntries{
    {"brightness",
     [] {
         static BrightnessSample display;
         return display.Open();
     }},
    {"brightness-not-available", [] { return new CDLG_BrightnessAdjuster; }},
    {"buttons", [] { return new ButtonsSample; }},
    {"channel", [] { return new ChannelSample; }, GalleryEntry::WholeScreen},
    {"parameters", [] { return new ParametersSample; }},
    {"pictures", ShowPictures},
    {"rulers", [] { return new RulersSample; }},
    {"single-parameter", [] { return new OffsetSample; }},
    {"splitter", [] { return new SplitterSample; }},
    {"zoom-label", [] { return new ZoomLabelsSample; }},
};
