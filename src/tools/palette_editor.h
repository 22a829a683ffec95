#pragma once

#include "tools/palette_bar.h"
#include "ui/base_dialog.h"
#include "ui/changed_dialog.h"

struct PaletteEditorInput {
    ColorMode Mode = ColorMode::Linear; ///< which half of the representation is edited
    QString ViewKey = {};               ///< Apply stores the values under it, unless it is empty
    std::optional<DistanceScale> Distances = {};
    bool Cap100 = false; ///< the amplitudes end at the screen's height, which is 0 dB
};

/// Lets the operator spread a palette over the amplitudes, and keep that in a file. The caller's
/// representation changes only with IDOK; a file may bring another palette number with it.
class CDLG_CustomColor : public CDialogNC {
    Q_OBJECT
public:
    enum Id {
        Save = 1023,
        Open = 1034,
        RaiseUpper = 1052,
        LowerUpper,
        RaiseLower,
        LowerLower,
        MoreColors = 1134,
        FewerColors,
        OriginUp = 1137,
        OriginDown,
        IntervalUp = 1140,
        IntervalDown,
        Slider,
        Default = 1153,
        Preview = 1200,
    };

    CDLG_CustomColor(CColorRepresentation& colors, const PaletteEditorInput& input,
                     QWidget* parent = nullptr);

    void reject() override { CancelOrAsk(*this, m_edited != m_kept); }

protected:
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnOK() override;

private:
    void PlaceControls();
    /// What a step button would make of the values; the same where it has come to its end.
    CColorRepresentation Stepped(int id) const;
    CColorRepresentation Defaults() const;
    /// `fileName` goes into the caption.
    void Show(const CColorRepresentation& colors, const QString& fileName = {});
    bool MayLoseChanges();
    void OpenPalette();
    void SavePalette();

    CColorRepresentation& m_target;
    CColorRepresentation m_edited;
    CColorRepresentation m_kept; ///< by the picture or a file
    const PaletteEditorInput m_input;
    QString m_folder;
};

/// Asks which half of a colour representation is to be edited.
class CDLG_ColorPaletteSelection : public CDialogNC {
    Q_OBJECT
public:
    enum Id { DbToDac = 1529, Linear = 1530 }; ///< also its results

    explicit CDLG_ColorPaletteSelection(QWidget* parent = nullptr);

protected:
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override { EndDialog(id == IDOK ? Linear : id); }
};

/// Nothing when the operator closes the question.
std::optional<ColorMode> AskColorMode(QWidget* parent);
