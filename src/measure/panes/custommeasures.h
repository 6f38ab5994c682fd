#pragma once

#include "measure/panes/measuring.h"

#include <QWidget>

class CListCtrlCy;
class CScriptEdit;
class QComboBox;
class QPushButton;
class QStackedWidget;

// The user's own measures: a list, and the selected one to edit. Each fills a column of the measurement list for one
// kind of object, or for one of the user's rows.
class CMeasuresPage : public QWidget {
    Q_OBJECT
public:
    CMeasuresPage(Measuring& measuring, DefinitionSet& definitions, const class CMeasureDoc* document);
    void CheckScripts(); // throws a Failure for the first with an error, which is shown then

protected:
    void showEvent(QShowEvent* event) override;

private:
    QPushButton* Bind(QPushButton* button, void (CMeasuresPage::*pressed)());
    QWidget* MakeList();
    QWidget* MakeSettings();
    QWidget* MakeHint();

    void Fill(int selected);
    void ShowSelected();
    void UseSettings(); // of the selected one
    void Change(const LuaCodeObject& changed);
    LuaCodeObject* Selected();

    void OnAdd();
    void OnDelete();
    void OnNewKind();
    void OnOpenScript();

    Measuring& m_measuring;
    DefinitionSet& m_definitions;
    const std::vector<MeasureMode> m_drawn; // the kinds of the objects that are selected on the image
    CListCtrlCy* m_list;
    QStackedWidget* m_editor; // of the selected one, or how to begin
    QComboBox *m_column, *m_target, *m_type;
    CScriptEdit* m_script;
    QPushButton* m_delete;
};
