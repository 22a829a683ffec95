#pragma once

#include "ui/base_dialog.h"
#include "ui/file_list.h"
#include "ui/folder_tree.h"
#include "ui/screen.h"

#include <QDeadlineTimer>

/// The first screen: the folders of this machine and the inspections in them. A file opens in a
/// window of its own, and the browser stays.
class CPPBrowser : public CBaseDialog, public IScreen {
    Q_OBJECT
public:
    static constexpr int InstrumentId = 1006;

    explicit CPPBrowser(QWidget* parent = nullptr);
    /// Remembers the folder and the window's place.
    ~CPPBrowser() override;

    void OnLanguageChanged() override;

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnCancel() override { LeaveScreen(this, BrowserResult::Exit); }
    void keyPressEvent(QKeyEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void OnOpen();
    void OnSettings();
    void Open(const QString& path);
    bool IsEscMeant();
    void LoadWindowPosition();
    void SaveWindowPosition() const;

    CFSTree& m_tree;
    CFileListCtrl& m_files;
    QDeadlineTimer m_quiet; ///< until then Esc was meant for the window before
    double m_treeShare = 0.3;
};
