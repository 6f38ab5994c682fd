#pragma once

#include "multi/composite/dyetable.h"

#include <QDialog>

class CNumEdit;
class ColorReadout;
class QComboBox;
class QSlider;

// Edits the user's table of dyes. Every change that is confirmed is written at once.
class CDialogDyeList : public QDialog {
public:
    CDialogDyeList(QWidget* parent, DyeFiles files);

private:
    QLayout* MakeFields();
    QLayout* MakeButtons();
    void LoadDyeTable();
    void ShowTable(int dye);
    void ShowDye(int dye); // as it is stored; -1: none, and the values stay
    void ShowValues(const DyeRecord& dye);
    void UpdateDyeDisplay();
    void SetModified();
    void ChooseColor();

    // Writes the table, which counts only then. Throws a Failure.
    void SaveDyeTable(DyeTable table);
    void StoreShown();
    void AskToStore(const char* question);

    void OnDyeChosen(int dye);
    void OnNew();
    void OnDelete();
    void OnReloadAll();

    const DyeFiles m_files;
    DyeTable m_table; // its dyes as the list has them
    int m_shown = -1;
    QRgb m_color = 0;
    bool m_modified = false;

    QComboBox* m_names;
    CNumEdit *m_excitation, *m_emission;
    QSlider* m_hue;
    ColorReadout* m_readout;
    QPushButton *m_save, *m_reset;
};
