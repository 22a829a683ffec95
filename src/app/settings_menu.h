#pragma once

#include "model/length_unit.h"
#include "ui/base_dialog.h"

/// The line at the head of the settings menus.
QString BuildVersionText();

/// The settings that matter for recorded inspections, one large button each.
class CDLG_PPSettings : public CDialogNC {
    Q_OBJECT
public:
    explicit CDLG_PPSettings(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void changeEvent(QEvent* event) override;

private:
    void SetTexts();
};

/// Chooses the language of the user interface; every open window shows it at once.
class CLangDlg : public CDialogNC {
    Q_OBJECT
public:
    explicit CLangDlg(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override { EndDialog(IDOK); } // the choice holds already

private:
    void OnLanguageSelected(int index);
};

/// Chooses between millimetres and inches for the whole program.
class CMUDialog : public CDialogNC {
    Q_OBJECT
public:
    explicit CMUDialog(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;

private:
    void OnSave();
};

/// Makes this the program's unit. Settings are kept in their unit: the stored ones are put aside,
/// those that were put aside before come back, and the live channels start at their defaults.
void ChangeUnit(LengthUnit unit);
