#include "devtools/gallery/gallery.h"
#include "foundation/exceptions.h"
#include "foundation/language.h"
#include "foundation/result_info.h"
#include "platform/station.h"
#include "ui/buttons.h"
#include "ui/dyn_menu.h"
#include "ui/file_dialog.h"
#include "ui/gray_cover.h"
#include "ui/meas_dialog.h"
#include "ui/menu_bar.h"
#include "ui/message_box.h"
#include "ui/name_dialog.h"
#include "ui/num_pad.h"
#include "ui/progress.h"
#include "ui/selection_dialog.h"
#include "ui/sub_menu.h"
#include "ui/theme.h"

#include <QDir>
#include <QFile>
#include <QLabel>
#include <QPainter>
#include <QScreen>
#include <QTemporaryDir>

namespace {

QWidget* MessageBox(const MessageBoxContent& content) {
    auto* box = new CDLG_MessageBox;
    box->SetContent(content);
    return box;
}

/// A view's menu; its opened lists are painted below it, where pictures show them too.
class MenuSample : public QWidget {
public:
    MenuSample() {
        resize(800, 260);
        m_bar.SetMenu({
            {Text::File,
             1,
             {{Text::Open, 10},
              {Text::Save, 11},
              {},
              {Text::Print, 12},
              {Text::ExportToExcel, 13},
              {},
              {Text::ExitItem, 14}}},
            {Text::View,
             2,
             {{Text::Instrument, 20}, {Text::Gps, 21}, {Text::Pxvu, 22}, {Text::DefectsItem, 23}}},
            {Text::Settings,
             3,
             {{Text::ChangeSettings,
               30,
               {{Text::ChangeMapSettings, 31}, {Text::ChangeMapSegmentSettings, 32}}},
              {},
              {Text::FlipHorizontal, 33}}},
            {Text::Measurements,
             4,
             {{Text::Length, 40, {{Text::On, 41}, {Text::Off, 42}}},
              {Text::ThicknessItem, 43, {{Text::On, 44}, {Text::Off, 45}}}}},
            {Text::AScanRecovery, 5, {{Text::On, 50}, {Text::Off, 51}}},
        });
        m_bar.resize(width(), m_bar.sizeHint().height());
        m_bar.EnableItem(5, false);
        m_bar.EnableItem(12, false);
        m_bar.CheckItem(21, true);
        m_bar.CheckItem(33, true);
        connect(&m_bar, &CMyMenuBar::Command, this,
                [this](int id) { m_bar.CheckItem(id, !m_bar.IsItemChecked(id)); });
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), ThemeColor(ThemeImageBackground));
        int left = 10;
        for (CSubMenu* list : m_bar.findChildren<CSubMenu*>(Qt::FindDirectChildrenOnly)) {
            if (!list->isVisible())
                list->resize(list->sizeHint());
            painter.drawPixmap(left, 50, list->grab());
            left += list->width() + 10;
        }
    }

private:
    CMyMenuBar m_bar{this};
};

class StripsSample : public QWidget {
public:
    StripsSample() {
        resize(420, 130);
        m_views.setGeometry(10, 10, 200, 30);
        m_views.SetItems({LangText(Text::AScan), LangText(Text::EndView)});
        m_channels.setGeometry(10, 60, 400, 40);
        m_channels.SetItems({LangText(Text::Length), LangText(Text::ThicknessItem),
                             LangText(Text::Depth), LangText(Text::AngleValue)});
        m_channels.SetSelected(2);
        m_channels.SetFontSize(16);
    }

private:
    CDynMenu m_views{this}, m_channels{this};
};

QWidget* SaveDialog() {
    static QTemporaryDir results;
    const QDir folder(results.path());
    folder.mkdir(QStringLiteral("Tank 7"));
    for (int i = 1; i < 12; ++i) {
        QFile file(folder.filePath(QStringLiteral("BS%1.lbsi").arg(i, 6, 10, QLatin1Char('0'))));
        file.open(QIODevice::WriteOnly);
    }
    return new CFileDialogEx(nullptr,
                             {.Folder = folder.path(),
                              .Kinds = {{LangText(Text::BScanInspection), QStringLiteral("lbsi")}},
                              .Prefix = QStringLiteral("BS")});
}

QWidget* Progress(bool cancel) {
    auto* display = new CProgressDlg(nullptr, ProgressText(ProgressKind::Processing));
    if (cancel)
        display->AllowCancel([] {});
    display->SetPart(0.4);
    return display;
}

QWidget* Selection() {
    auto* dialog = new CDLG_DynamicSelection;
    dialog->SetTitle(LangText(Text::CalibrationMethod));
    dialog->SetupButtons({{LangText(Text::MoveEncoder), 1},
                          {LangText(Text::EnterValue), 2},
                          {LangText(Text::Cancel), 3}});
    return dialog;
}

QWidget* Measurement() {
    CurrentStation().LocalPrinters = 1;
    auto* popup = new CMeasDlg;
    popup->Target = popup->screen()->availableGeometry();
    popup->Lines = {LangText(Text::Measurement) + QStringLiteral(" 1"),
                    QStringLiteral("L = 124.5 mm"), QStringLiteral("H = 12.25 mm"),
                    QStringLiteral("D = 8.40 mm")};
    return popup;
}

CDLG_NumPad* NumPad() {
    auto* pad = new CDLG_NumPad;
    pad->SetTitle(LangText(Text::Gain));
    pad->SetDecimals(2);
    pad->Value = 12.5;
    return pad;
}

/// Buttons that open what runs modally over its window, and the answer of the last one.
class ModalSample : public CDialogNC {
public:
    ModalSample() : CDialogNC({.Size = {400, 200}}) {
        setWindowTitle(QStringLiteral("Modal dialogs"));
        m_answer.setGeometry(20, 240, 560, 60);
        m_answer.setWordWrap(true);
        const FileDialogOptions files = {
            .Folder = QDir::homePath(),
            .Kinds = {{LangText(Text::BScanInspection), QStringLiteral("lbsi")}},
            .Prefix = QStringLiteral("BS")};
        Add("Save", [=, this] { return ShowSaveFileDialog(this, files).value_or(QString()); });
        Add("Open", [=, this] { return ShowOpenFileDialog(this, files).value_or(QString()); });
        Add("Warning", [this] {
            return QString::number(ModalMessageBox(this, LangText(Text::ProbeSignalLost)));
        });
        Add("Question", [this] {
            return QString::number(ModalMessageBox(this, LangText(Text::StopCameraAndSaveQuestion),
                                                   MessageIcon::Question,
                                                   MessageButtons::YesNoCancel));
        });
        Add("Keypad over a grey cover", [this] {
            const std::unique_ptr<CDLG_NumPad> pad(NumPad());
            DoModalOverGrayCover(this, *pad);
            return QString::number(pad->Value);
        });
        Add("Long work", [this] {
            const auto work = [](JobContext& job) {
                for (int i = 0; i < 300; ++i) {
                    job.ThrowIfStopped();
                    job.SetProgress(i / 300.0);
                    std::this_thread::sleep_for(std::chrono::milliseconds(15));
                }
            };
            m_job.Start(this, {.MayCancel = true}, work, [this](std::future<void>& result) {
                const ResultCode code = GuardFileOperation([&] {
                    result.get();
                    return ResultCode::Ok;
                });
                m_answer.setText(GetResultText(code));
            });
            return QString();
        });
    }

private:
    void Add(const char* text, std::function<QString()> run) {
        auto* button = new CSmallButton(QString::fromLatin1(text));
        button->SetFontSize(10);
        AddControl(button, -1);
        button->setGeometry(20 + m_count % 3 * 190, 20 + m_count / 3 * 60, 180, 50);
        connect(button, &CHoldButton::Command, this, [this, run] { m_answer.setText(run()); });
        ++m_count;
    }

    QLabel m_answer{Client()};
    ProgressJob m_job;
    int m_count = 0;
};

} // namespace

static const GalleryTable uiDialogEntries{
    {"failure",
     [] {
         return new CNoticeBox(nullptr,
                               {.Text = LangText(Text::FileNotSaved),
                                .Path = "/media/stick/Tank farm north/Tank 12/Shell/Second course, "
                                        "seen from the stairs/BS000012.lbsi",
                                .Reason = FormatSystemError(ENOSPC),
                                .Icon = MessageIcon::Error,
                                .Buttons = {{IDOK, LangText(Text::Ok)}}});
     }},
    {"menu-bar", [] { return new MenuSample; }},
    {"message-box",
     [] {
         return MessageBox({.Caption = LangText(Text::MotorConnection),
                            .Text = LangText(Text::MotorNotConnected),
                            .Button1 = LangText(Text::Close),
                            .Button1Keys = {InstrumentKey::Enter, InstrumentKey::Escape}});
     }},
    {"message-box-question",
     [] {
         return MessageBox({.Caption = LangText(Text::File),
                            .Text = LangText(Text::FileIsImperial) + QStringLiteral("\n\n") +
                                    LangText(Text::StopCameraAndSaveQuestion),
                            .Button1 = LangText(Text::Add),
                            .Button2 = LangText(Text::Replace),
                            .Cancel = true});
     }},
    {"modal-dialogs", [] { return new ModalSample; }},
    {"name-dialog", [] { return new CEncNameDlg; }},
    {"numeric-keypad", NumPad},
    {"progress", [] { return Progress(false); }},
    {"progress-with-cancel", [] { return Progress(true); }},
    {"save-dialog-of-the-instrument", SaveDialog},
    {"selection", Selection},
    {"measurement", Measurement},
    {"selector-strips", [] { return new StripsSample; }},
};
