#pragma once

#include "setup/param_dialog.h"
#include "ui/changed_dialog.h"

/// The test piece of an angle beam: flat or a tube, endless or of a thickness. Every change goes to
/// the channel at once; Cancel takes them all back.
class CCurveDlg : public CParamDialog {
    Q_OBJECT
public:
    enum ControlIds { Apply = 1046, Flat = 1051, Curved = 1052, Endless = 1053, Walled = 1054 };

    CCurveDlg(QWidget* parent, CPulrec& channel);

    void reject() override { CancelOrAsk(*this, TestPiece() != m_before, Apply); }
    void done(int result) override;

protected:
    void OnCommand(int id) override;
    void OnPaint(QPainter& painter) override;

private:
    void AddChoice(int id, const QRect& place, Text text = {});
    bool Uses(Param param) const;
    void ShowChoices(int selected);

    struct Piece {
        bool UseDiameter, UseThickness;
        float Diameter, Thickness;
        bool operator==(const Piece&) const = default;
    };
    Piece TestPiece() const;

    const Piece m_before;
};
