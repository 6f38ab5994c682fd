#pragma once

#include "measure/custom/definitions.h"

#include <QDialog>

class QLineEdit;
class QListWidget;
class QPushButton;

// Defines an own kind of object: a name, and the objects that it consists of in the order in which they are drawn.
class CAddMeatypeDlg : public QDialog {
    Q_OBJECT
public:
    // It is added to the definitions. members: with which the dialog begins.
    CAddMeatypeDlg(QWidget* parent, DefinitionSet& definitions, const std::vector<MeasureMode>& members = {});
    void accept() override;

private:
    void Add(MeasureMode mode);
    void Remove(int row);
    void Update();

    DefinitionSet& m_definitions;
    std::vector<MeasureMode> m_chosen;
    QLineEdit* m_name;
    QListWidget *m_modes, *m_members;
    QPushButton *m_add, *m_remove, *m_ok;
};
