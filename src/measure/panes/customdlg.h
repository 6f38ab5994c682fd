#pragma once

#include "measure/panes/measuring.h"

#include <QDialog>

class CMeasureDoc;
class CMeasuresPage;
class QTabWidget;
class Shell;

// Where users define what the program doesn't measure by itself: own measures, and the kinds of objects, columns and
// rows that they are for. Works on a copy; OK stores it whole.
class CLuamanDlg : public QDialog {
    Q_OBJECT
public:
    // document: of the image in front, whose objects the scripts are tried on; null: none.
    CLuamanDlg(QWidget* parent, Measuring& measuring, const CMeasureDoc* document);
    void accept() override;

private:
    Measuring& m_measuring;
    DefinitionSet m_definitions;
    QTabWidget* m_tabs;
    CMeasuresPage* m_measures;
};

// Opens it for the image in front. False: nothing was changed.
bool EditOwnMeasures(QWidget* parent, Shell& shell, Measuring& measuring);
