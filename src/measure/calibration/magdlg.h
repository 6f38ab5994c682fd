#pragma once

#include "measure/units/calibration.h"

#include <QDialog>

class CListCtrlCy;
class CUnitCombo;
class QComboBox;
class CNumEdit;
class QPushButton;

// Edits, deletes and orders the calibrations, imports and exports them. Works on a copy of the table.
class CMagDlg : public QDialog {
    Q_OBJECT
public:
    CMagDlg(QWidget* parent, const Calibration& calibration, const QString& exportName);
    const MagnificationTable& Table() const { return m_table; }

private:
    QPushButton* AddButton(const QString& text, void (CMagDlg::*pressed)());
    void FillList(int selected = -1);
    void UpdateButtons();
    void OnUp() { Move(-1); }
    void OnDown() { Move(1); }
    void Move(int step);
    void OnEdit();
    void OnDelete();
    void OnClearAll();
    void OnExport();
    void OnImport();

    const UnitTable m_units;
    MagnificationTable m_table;
    const QString m_exportName;
    CListCtrlCy* m_list;
    QPushButton *m_up, *m_down, *m_edit, *m_delete, *m_clear, *m_export;
};

// Changes one calibration of a table: its name, its resolution and the unit that it was made in.
class CMagEditDlg : public QDialog {
    Q_OBJECT
public:
    CMagEditDlg(QWidget* parent, const UnitTable& units, MagnificationTable& table, int index);
    void accept() override;

private:
    // Throws a Failure for invalid input, with the focus on its field. Nothing while no unit is chosen.
    std::optional<MagnificationEntry> Edited() const;

    MagnificationTable& m_table;
    const int m_index;
    const QString m_shownResolution; // rounded; unchanged, the exact one stays
    QComboBox* m_name;
    CNumEdit* m_resolution;
    CUnitCombo* m_unit;
};
