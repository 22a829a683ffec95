#pragma once

#include "ui/key_target.h"

#include <QDialog>

#include <memory>
#include <optional>
#include <span>
#include <unordered_map>

class DialogFrame;
enum class Text : int;

/// Results of dialogs, and the ids of the buttons that give them.
inline constexpr int IDOK = 1;
inline constexpr int IDCANCEL = 2;
inline constexpr int IDYES = 6;
inline constexpr int IDNO = 7;

/// One control of a dialog.
struct ControlLayout {
    int Id = -1;
    QWidget* (*Factory)(QWidget* parent) = nullptr; ///< Make<CSmallButton>, Make<QLabel> ...
    QRect Place = {}; ///< in dialog units; most screens place their controls anew in OnSize
    Text TextId = {};
    bool Enabled = true;
    bool Visible = true;
};
template <class T>
QWidget* Make(QWidget* parent) {
    return new T(parent);
}

/// The size of a dialog and what is in it: a constant table beside the dialog's class.
struct DialogLayout {
    enum FrameKind {
        SystemFrame, ///< drawn by the desktop
        OwnFrame,    ///< drawn by the toolkit; what CDialogNC has
        NoFrame,     ///< a bare window
        ChildWindow, ///< an area inside its parent
    };
    QSize Size = {}; ///< of the client area, in dialog units
    std::span<const ControlLayout> Controls = {};
    Text CaptionId = {};
    FrameKind Frame = SystemFrame;
    bool CloseButton = true; ///< in the caption of an own frame
    bool SizeButtons = false;
};

/// Dialog units to pixels: 1.5 across, 1.625 down.
QRect DialogUnits(const QRect& units);
QSize DialogUnits(const QSize& units);

/// The id that a layout gave the control, or SetControlId; -1 for none.
int ControlId(const QWidget* control);
void SetControlId(QWidget* control, int id);
/// The text of a label, button or edit, or the title of a group box.
void SetControlText(QWidget* control, const QString& text);
/// What a window can have of its display.
QSize RoomFor(const QWidget& window);

/// Base of every dialog and screen: makes the controls of its layout, runs the hooks in which a
/// subclass sets itself up, and keeps the limits of its size.
///
/// The controls exist once it is constructed. OnInitDialog runs once, just before the dialog is
/// first shown. Controls lie in Client(), the area inside the frame.
///
/// Everything is laid out and painted for a display of 800 x 600, and grows on larger ones (see
/// ui/zoom.h): a dialog as much as the window that it belongs to, a screen with its own window.
/// The sizes and places that a subclass gives and gets are those of the design. No window is
/// larger than its display: what would be shrinks.
class CBaseDialog : public QDialog, public MessageTarget {
    Q_OBJECT
public:
    explicit CBaseDialog(const DialogLayout& layout, QWidget* parent = nullptr);

    /// Shows the dialog, blocks its parent's window (not the other windows of the program), and
    /// returns what EndDialog was given. See RunModal.
    int DoModal();
    /// Shows it and returns at once; finished() tells its end. Its owner deletes it.
    void Create() { show(); }
    void EndDialog(int result) { done(result); }

    QWidget* Client() const { return m_client; }
    QRect ClientRect() const;
    void ResizeClient(const QSize& size);
    /// Grows as on a display of this size; before the dialog is shown. Without it, and without an
    /// owner, the display decides.
    void GrowFor(const QSize& display);

    /// The control with this id, or null.
    QWidget* FindControl(int id) const;
    /// The control with this id, where the layout leaves no doubt that there is one.
    template <class T>
    T& Control(int id) const {
        T* control = dynamic_cast<T*>(FindControl(id));
        Q_ASSERT(control);
        return *control;
    }
    /// Adds a control that the layout doesn't have; the dialog owns it. A button's presses come
    /// to OnCommand.
    void AddControl(QWidget* control, int id);
    /// These three pass over a missing control.
    void PlaceControl(int id, const QRect& place);
    void SetText(int id, const QString& text);
    void EnableControl(int id, bool on);

    /// Limits of the window's size, for the operator and the program. The largest wins over the
    /// smallest. They grow with a dialog, not with a screen.
    void SetSizeLimits(const QSize& smallest,
                       const QSize& largest = {QWIDGETSIZE_MAX, QWIDGETSIZE_MAX});
    /// A dialog that isn't resizable neither moves nor changes its size.
    void SetResizable(bool on);
    bool IsResizable() const { return m_resizable; }
    /// Places the window, frame included, where it is resizable.
    void MoveWindow(const QRect& window);
    /// Centres the window over its parent's, or on the screen without one.
    void CentreWindow();
    /// Its owner may reach over the edge of the desktop; the window then stays on it.
    void MoveOntoDesktop(const QPoint& corner);

    /// Brings the instrument keys to OnKey while the dialog is shown; then they go back to whoever
    /// had them.
    void TakeKeys(const KeyOptions& options = {});

    /// Passes instrument keys to OnKey; 0 for everything else.
    intptr_t OnMessage(const Message& message) override;

    void setVisible(bool visible) override;
    void done(int result) override;
    void reject() override { OnCommand(IDCANCEL); }

protected:
    virtual void OnBeforeInitDialog() {}
    virtual void OnInitDialog() {}
    virtual void OnAfterInitDialog() {}
    /// A button with this id was pressed, or a menu entry chosen. The base handles IDOK and
    /// IDCANCEL.
    virtual void OnCommand(int id);
    virtual void OnOK() { EndDialog(IDOK); }
    virtual void OnCancel() { EndDialog(IDCANCEL); }
    /// F12 and Enter are OK, Esc is Cancel.
    virtual void OnKey(InstrumentKey key);
    /// The client area has a new size; also called once after OnInitDialog.
    virtual void OnSize(const QSize&) {}
    /// Draws on the client area, below the controls.
    virtual void OnPaint(QPainter&) {}
    bool IsInitialised() const { return m_initialised; }

    /// For the constructor of a screen.
    enum class Growth {
        WithOwner,  ///< its window grows, too
        WithWindow, ///< OnSize places every control
        Own,        ///< the same, and OnSize calls ZoomControls
    };
    void SetGrowth(Growth growth) { m_growth = growth; }
    /// Once more, for a dialog that stays open while its owner gets another size.
    void GrowWithOwner();

    /// deleteLater waits for the end of the dialogs that run over this one.
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    /// What an own frame takes on each side, in the design.
    QMargins FrameMargins() const;
    /// What the frame takes in the window as it is.
    QMargins GrownFrame() const;

private:
    friend class ClientArea;
    void Initialise();
    void OnScaleChanged();
    void PlaceClient();
    /// What it takes of its window: all, or the middle where it isn't resizable but its window is.
    QRect FrameRect() const;
    QSize Grown(const QSize& window) const;
    double ZoomOfWindow() const;

    DialogFrame* m_frame = nullptr; ///< an own frame
    QWidget* m_client = nullptr;
    std::unordered_map<int, QPointer<QWidget>> m_controls;
    std::optional<KeyOptions> m_wantedKeys;
    std::unique_ptr<KeyTargetScope> m_keys;
    QSize m_toldSize; ///< of the last OnSize
    QSize m_smallest = {0, 0}, m_largest = {QWIDGETSIZE_MAX, QWIDGETSIZE_MAX}; ///< in the design
    QSize m_display; ///< that it was told to grow for
    Growth m_growth = Growth::WithOwner;
    double m_zoom = 1; ///< 1 where the subclass sees to it
    bool m_initialised = false;
    bool m_ended = false;
    bool m_resizable = true;
};

/// A dialog with the toolkit's own frame.
class CDialogNC : public CBaseDialog {
    Q_OBJECT
public:
    explicit CDialogNC(const DialogLayout& layout, QWidget* parent = nullptr);
};
