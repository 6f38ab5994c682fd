#pragma once

#include "measure/panes/definitionlistdlg.h"

class CPathEdit;
class QComboBox;

// The manager of the custom calculations.
class CLuamanDlg : public CDefinitionsDlg {
    Q_OBJECT
public:
    CLuamanDlg(QWidget* parent, CustomDefinitions& definitions);

private:
    std::vector<QStringList> Rows() const override;
    void OnAdd() override;
    void OnDelete(size_t row) override;
    void FillList() override;
};

// A new calculation: its column, its target, the kind of its value and the file with its script. OK checks the script
// and adds the calculation to the definitions.
class CLuaDlg : public QDialog {
    Q_OBJECT
public:
    CLuaDlg(QWidget* parent, DefinitionSet& definitions);
    void accept() override;

private:
    struct Target {
        MeasureMode mode;
        QByteArray guid{};
    };
    void FillColumns();
    void FillTargets();
    void OnColumnChosen(int index);
    void EnableOk();
    void AddCalculation();

    DefinitionSet& m_definitions;
    std::vector<ListColumn> m_columns; // as in their box
    std::vector<Target> m_targets;     // likewise
    QComboBox *m_column, *m_target, *m_kind;
    CPathEdit* m_file;
    QPushButton* m_ok;
};
