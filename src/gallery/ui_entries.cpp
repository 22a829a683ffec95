#include "foundation/current.h"
#include "foundation/language.h"
#include "gallery/gallery.h"
#include "model/pulrec.h"
#include "ui/brightness.h"
#include "ui/buttons.h"
#include "ui/page_menu.h"
#include "ui/param_control.h"
#include "ui/pictures.h"
#include "ui/single_param_dialog.h"
#include "ui/splitter.h"
#include "ui/theme.h"

#include <QDir>
#include <QFile>
#include <QLabel>
#include <QPainter>
#include <QTemporaryDir>

namespace {

/// A dialog with every face that the buttons have.
class ButtonsSample : public CDialogNC {
public:
    ButtonsSample() : CDialogNC({.Size = {350, 215}, .SizeButtons = true}) {
        setWindowTitle(QStringLiteral("Buttons"));
        const char* texts[] = {"Save", "Cancel", "Calibration Method",
                               "Peak Amplitude"};
        for (int column = 0; column < 4; ++column) {
            for (int row = 0; row < 4; ++row) {
                auto* button = new CSmallButton(QString::fromUtf8(texts[column]));
                button->SetFontSize(row == 3 ? 8 : 12);
                button->SetPressed(row == 1);
                button->setEnabled(row != 2);
                button->SetCornerSize(row == 3 ? 8 : 0);
                if (row == 3)
                    button->SetIcon(PictureIcon(column % 2 ? 4005 : 151), 16, 16);
                AddControl(button, -1);
                button->setGeometry(15 + column * 125, 15 + row * 48, 115, 40);
            }
        }
        for (int column = 0; column < 3; ++column) {
            auto* button = new CLargeButton(column == 1 ? LangText(8) : LangText(7));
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

/// Every drawing with its numbers.
class PicturesSample : public QWidget {
public:
    PicturesSample() { resize(760, 560); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), ThemeColor(ThemeBackground));
        painter.setPen(ThemeColor(ThemeText));
        painter.setFont(UiFont(7, QFont::Normal));
        QFile table(QStringLiteral(":/icons/pictures.tsv"));
        if (!table.open(QIODevice::ReadOnly))
            return;
        int place = 0;
        for (const QByteArray& line : table.readAll().split('\n')) {
            const QList<QByteArray> fields = line.split('\t');
            if (fields.size() < 3)
                continue;
            const QRect cell(place % 8 * 95, place / 8 * 75, 95, 75);
            const QIcon icon = NamedIcon(QString::fromUtf8(fields[2]));
            icon.paint(&painter, cell.x() + 8, cell.y() + 10, 16, 16);
            icon.paint(&painter, cell.x() + 30, cell.y() + 6, 32, 32);
            icon.paint(&painter, cell.x() + 68, cell.y() + 10, 16, 16, Qt::AlignCenter,
                       QIcon::Disabled);
            painter.drawText(cell.adjusted(0, 42, 0, 0), Qt::AlignHCenter | Qt::AlignTop,
                             QString::fromUtf8(fields[1] + "\n" + fields[2]));
            ++place;
        }
    }
};

class OffsetSample : public CDLGT_SingleParam {
public:
    OffsetSample() { setWindowTitle(QStringLiteral("Offset")); }

protected:
    CPulrecParamDesc GetParamSpec() override {
        CPulrecParamDesc spec;
        spec.LabelTextId = 571;
        spec.UnitTextId = 19;
        spec.Min = -100;
        spec.Max = 100;
        spec.Value = 12.5f;
        spec.Steps = {0.1f, 1, 10};
        spec.Decimals = 1;
        return spec;
    }
};

/// The parameters of a channel, as the pulser/receiver screen shows them.
class ChannelSample : public QWidget {
public:
    ChannelSample() {
        resize(800, 560);
        setWindowTitle(QStringLiteral("Channel"));
        m_pages.setParent(this);
        m_pages.setGeometry(0, 0, width(), 40);
        m_pages.SetChannel(&m_channel);
        for (int slot = 0; slot < 5; ++slot) {
            CParamControl& control = m_controls[size_t(slot)];
            control.setParent(this);
            control.setGeometry(0, 50 + slot * 50, 300, 44);
            control.SetChannel(&m_channel);
            control.SetKeyIndex(slot);
            connect(&control, &CParamControl::Clicked, this, [this, slot] {
                for (int i = 0; i < 5; ++i)
                    m_controls[size_t(i)].SetSelected(i == slot);
            });
            m_channel.BindControlSlot(&control, slot);
        }
        m_controls[1].SetSelected(true);
        m_pages.SelectPage(0);
    }

private:
    CPulrec m_channel;
    CMenuControl m_pages;
    std::array<CParamControl, 5> m_controls;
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

static const GalleryTable table{
    {"brightness",
     [] {
         static BrightnessSample display;
         return display.Open();
     }},
    {"brightness-not-available", [] { return new CDLG_BrightnessAdjuster; }},
    {"buttons", [] { return new ButtonsSample; }},
    {"channel", [] { return new ChannelSample; }},
    {"pictures", [] { return new PicturesSample; }},
    {"single-parameter", [] { return new OffsetSample; }},
    {"splitter", [] { return new SplitterSample; }},
};
