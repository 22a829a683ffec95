#pragma once

#include "devtools/samples/tofd_samples.h"
#include "model/preferences.h"
#include "report/printer.h"
#include "report/texts.h"
#include "support/dialog_script.h"
#include "support/operated_screen.h"
#include "support/readable_tofd.h"
#include "views/tofd/screen/items.h"
#include "views/tofd/screen/recorded_tofd.h"
#include "views/tofd/screen/tofd_menu.h"

#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

/// The TOFD screen with an operator in front of it.
class OperatedTofdScreen : public Operated<CTOFDPPDlg> {
public:
    explicit OperatedTofdScreen(const QString& path) {
        show();
        Open(path);
    }
    TofdData& Data() const { return *Scan().Data(); }
    void Key(InstrumentKey key) { PressKeys(*this, {key}); }

    /// Clicks at columns and rows.
    void Pick(std::initializer_list<QPoint> places) {
        for (const QPoint place : places)
            QTest::mouseClick(&Scan(), Qt::LeftButton, {}, Scan().Sight().At(place));
    }
    void MoveMouse(QPoint point, Qt::MouseButtons held = {}) {
        QMouseEvent move(QEvent::MouseMove, point, Scan().mapToGlobal(point), {}, held, {});
        QApplication::sendEvent(&Scan(), &move);
    }
    void PointAt(QPoint place) { MoveMouse(Scan().Sight().At(place)); }
    void Drag(QPoint from, QPoint to) {
        const TofdSight sight = Scan().Sight();
        QTest::mousePress(&Scan(), Qt::LeftButton, {}, sight.At(from));
        MoveMouse(sight.At(to), Qt::LeftButton);
        QTest::mouseRelease(&Scan(), Qt::LeftButton, {}, sight.At(to));
    }
    void OpenPopup(size_t index) {
        const QRect label = PlaceMeasurementLabels(Data(), Scan().Sight()).at(index);
        QTest::mouseDClick(&Scan(), Qt::LeftButton, {}, label.center());
    }

    /// As far as they are shown, parted by "|".
    std::string Readouts() const {
        QStringList texts;
        if (const auto* panel = findChild<ReadoutPanel*>(); panel->isVisible())
            for (const QStringList& row : panel->Rows())
                texts += row;
        texts.removeAll(QString());
        return texts.join(u'|').toStdString();
    }
    const CCTL_AScanZ8M1& AScan() const { return m_ascan; }
    bool IsEnabled(int id) const {
        for (const QAction* item : m_menu.findChildren<QAction*>())
            if (item->data().toInt() == id)
                return item->isEnabled();
        return false;
    }
    using CTOFDPPDlg::ReportParts;
};

/// Its sample is a weld of 300 mm in 551 columns. The lateral wave lies in row 61; a crack from 110
/// to 150 mm and from 12 to 18 mm deep in columns 202 to 275 and rows 75 to 92.
class TofdScreenFixture : public testing::Test {
protected:
    QString Write(const TofdSample& sample = {}) const {
        return WriteTofdSample(sample, folder.path());
    }
    Texts texts;
    QTemporaryDir folder;
    SettingsStore store;
    Provide<SettingsStore> provideStore{store};
};

/// All that a report says, parted by "|".
inline std::string TextsOf(const CPrinter& printer) {
    QStringList texts;
    for (const ReportPage& page : printer.Layout())
        for (const PageText& text : page.Texts)
            texts << text.Text;
    return texts.join(u'|').toStdString();
}
