#pragma once

#include "measure/panes/measuring.h"

#include <QPointer>
#include <QTimer>
#include <QWidget>

class CMeasureDoc;
class QLabel;
class QPlainTextEdit;
class QTreeWidget;
class ScriptObjects;

// Edits the script of an own measure. Beside it stand the names that it can use, to be put in by a click, and below it
// what it gives for the selected object, while the user types.
class CScriptEdit : public QWidget {
    Q_OBJECT
public:
    // definitions: of the dialog, which may change them.
    CScriptEdit(const Measuring& measuring, const DefinitionSet& definitions, const CMeasureDoc* document);

    void Edit(const LuaCodeObject& calculation); // also after its target or its type has changed
    void Start(MeasureMode target);              // with a new script
    QByteArray Code() const;

signals:
    void Changed(); // by the user

private:
    void SetCode(const QString& code);
    void Insert(const QString& name);
    void ShowNames();
    void ShowResult();
    QString AboutObjects(const ScriptObjects& objects) const; // on which the result was calculated
    void MarkLine(int line);                                  // 0: none

    const Measuring& m_measuring;
    const DefinitionSet& m_definitions;
    const QPointer<const CMeasureDoc> m_document;
    LuaCodeObject m_calculation;
    QPlainTextEdit* m_edit;
    QTreeWidget* m_names;
    QLabel *m_result, *m_triedOn;
    QTimer m_pause; // of typing
};
