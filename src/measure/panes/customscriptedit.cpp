/*
 * Edits a script and tries it as the user types. Each change of the text is reported at once by
 * Changed and restarts a short timer; when that runs out, the script is run and its value or error
 * appears below the text. Edit takes a copy of the calculation, so the owner gets the new text
 * only through Changed and Code. The tree beside the text shows the names for scripts, and a click
 * inserts one. It has to be filled before a result is shown, as the remark on the objects looks
 * into it.
 */
#include "measure/panes/customscriptedit.h"

#include "measure/custom/luabridge.h"
#include "measure/document/measuredoc.h"
#include "measure/panes/customscript.h"
#include "platform/glossan/glossan.h"

#include <QFontDatabase>
#include <QHeaderView>
#include <QLabel>
#include <QPlainTextEdit>
#include <QSignalBlocker>
#include <QSplitter>
#include <QTextBlock>
#include <QTreeWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr int kWholeName = Qt::UserRole; // as a script writes it

void AddNames(QTreeWidget& tree, const QString& table, const QString& hint, const std::vector<const Mobj*>& objects)
{
    auto* top = new QTreeWidgetItem(&tree, {table, hint});
    top->setData(0, kWholeName, table);
    // The tree shows the short name, while a click needs the whole one: "pi" below "math" is kept
    // as "math.pi".
    for (const ScriptName& each : NamesIn(table, objects)) {
        auto* item = new QTreeWidgetItem(top, {each.name, each.value});
        item->setData(0, kWholeName, u"%1.%2"_s.arg(table, each.name));
        item->setToolTip(1, each.value);
    }
}

QString NameOf(const Mobj& object)
{
    const QString name = object.GetDisplayName();
    return name.isEmpty() ? MeasureModeName(object.GetMeasureMode()) : name;
}

} // namespace

CScriptEdit::CScriptEdit(const Measuring& measuring, const DefinitionSet& definitions, const CMeasureDoc* document)
    : m_measuring(measuring), m_definitions(definitions), m_document(document), m_edit(new QPlainTextEdit),
      m_names(new QTreeWidget), m_result(new QLabel), m_triedOn(new QLabel)
{
    constexpr int kIndent = 4, kPause = 300; // characters, ms
    m_edit->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    m_edit->setTabStopDistance(m_edit->fontMetrics().horizontalAdvance(u' ') * kIndent);
    m_edit->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_names->setHeaderLabels({glossan_string("ids_scriptnames"), glossan_string("ids_scriptvalue")});
    m_names->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    m_names->setToolTip(glossan_string("ids_scriptinsert"));
    // Results and messages come from the user's script, and a "<" in them must not be taken for
    // markup.
    m_result->setTextFormat(Qt::PlainText);
    m_result->setWordWrap(true);
    QFont bold = m_result->font();
    bold.setBold(true);
    m_result->setFont(bold);
    m_triedOn->setTextFormat(Qt::PlainText);
    m_triedOn->setWordWrap(true);

    auto* split = new QSplitter;
    split->addWidget(m_edit);
    split->addWidget(m_names);
    split->setStretchFactor(0, 3);
    split->setStretchFactor(1, 2);
    split->setChildrenCollapsible(false);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(split, 1);
    layout->addWidget(m_result);
    layout->addWidget(m_triedOn);

    // Starting a running timer begins its time anew, so the script runs once, 300 ms after the
    // last change, and not for each key.
    m_pause.setSingleShot(true);
    m_pause.setInterval(kPause);
    connect(&m_pause, &QTimer::timeout, this, &CScriptEdit::ShowResult);
    connect(m_edit, &QPlainTextEdit::textChanged, this, [this] {
        m_pause.start();
        emit Changed();
    });
    connect(m_names, &QTreeWidget::itemClicked, this,
            [this](const QTreeWidgetItem* item) { Insert(item->data(0, kWholeName).toString()); });
}

QByteArray CScriptEdit::Code() const
{
    return m_edit->toPlainText().toUtf8();
}

void CScriptEdit::SetCode(const QString& code)
{
    if (code == m_edit->toPlainText()) return; // the cursor stays
    // Loading a text is no change by the user: without the blocker, Changed would be emitted and
    // the timer started. Edit therefore shows the result itself.
    const QSignalBlocker blocker(m_edit);
    m_edit->setPlainText(code);
}

void CScriptEdit::Edit(const LuaCodeObject& calculation)
{
    m_calculation = calculation;
    SetCode(QString::fromUtf8(calculation.code));
    ShowNames();
    // After ShowNames, since AboutObjects reads the first entry of the tree.
    ShowResult();
}

void CScriptEdit::Start(MeasureMode target)
{
    const auto [code, marked] = StartOfScript(target);
    // Signals are not blocked here, unlike in SetCode, so the owner receives this text by Changed.
    m_edit->setPlainText(QString::fromUtf8(code));
    QTextCursor cursor = m_edit->textCursor();
    // Counts bytes, which are equal to the cursor's characters as long as the code is plain ASCII.
    // In the script for a single object, the "0" is at 41, after 30 characters of the first line
    // and 11 of the second, and is selected from 41 to 42.
    cursor.setPosition(int(code.lastIndexOf(marked)));
    cursor.movePosition(QTextCursor::Right, QTextCursor::KeepAnchor, int(marked.size()));
    m_edit->setTextCursor(cursor);
    m_edit->setFocus();
}

void CScriptEdit::Insert(const QString& name)
{
    // Up to the start of the selection, because the insertion replaces what is selected, such as
    // the part that Start has marked.
    const QString before = m_edit->toPlainText().left(m_edit->textCursor().selectionStart());
    if (!before.endsWith(name)) m_edit->insertPlainText(name); // a double click is one
    m_edit->setFocus();
}

void CScriptEdit::ShowNames()
{
    m_names->clear();
    const ScriptObjects objects(m_measuring, m_definitions, m_calculation, m_document);
    const bool isRow = m_calculation.target == MeasureMode::None; // whose scripts go through all objects alike
    // One entry is enough for a row. Otherwise there is one for each object, numbered from 1 as in
    // Lua.
    const size_t count = isRow ? 1 : objects.Get().size();
    for (size_t i = 0; i < count; ++i)
        AddNames(*m_names, u"objects[%1]"_s.arg(i + 1), NameOf(*objects.Get()[i]), objects.Get());
    // Before the general tables are added, so that these stay closed and the objects are in view.
    m_names->expandAll();
    for (const QString& table : {u"units"_s, u"math"_s})
        AddNames(*m_names, table, {}, objects.Get());
}

void CScriptEdit::ShowResult()
{
    // Only the copy in this editor is altered, so the guid of the owner's calculation is not
    // affected by the next step.
    m_calculation.code = Code();
    m_calculation.guid = m_calculation.code; // values are kept by it, and each text has its own
    const ScriptObjects objects(m_measuring, m_definitions, m_calculation, m_document);
    const QString result = m_measuring.OwnValues().Text(m_calculation, objects.Get());
    const std::optional<ScriptError> error = FindScriptError(result);
    const int line = error ? error->line : 0;
    MarkLine(line);
    m_result->setText(!error     ? glossan_string("ids_scriptresult", {result})
                      : line > 0 ? glossan_string("ids_scripterrorline", {QString::number(line), error->text})
                                 : error->text);
    m_triedOn->setText(AboutObjects(objects));
}

QString CScriptEdit::AboutObjects(const ScriptObjects& objects) const
{
    constexpr int kMostNames = 4;
    QStringList names;
    // Lets in a fifth entry, which is the dots: 6 objects give four names and one "...".
    for (const Mobj* object : objects.Get())
        if (names.size() <= kMostNames) names << (names.size() < kMostNames ? NameOf(*object) : u"..."_s);
    const bool isKnown = m_names->topLevelItem(0)->childCount() > 0; // scripts see nothing of some kinds
    const QString about = !isKnown                ? glossan_string("ids_scriptnotfor")
                          : objects.AreExamples() ? glossan_string("ids_scriptexample")
                                                  : glossan_string("ids_scripttriedon", {names.join(u", "_s)});
    const bool isOwn = m_calculation.target == MeasureMode::CustomObject;
    return isOwn ? about + u' ' + glossan_string("ids_scriptdrawown") : about;
}

void CScriptEdit::MarkLine(int line)
{
    QList<QTextEdit::ExtraSelection> marks;
    if (line > 0) {
        QTextEdit::ExtraSelection mark;
        mark.cursor = QTextCursor(m_edit->document()->findBlockByNumber(line - 1));
        mark.format.setBackground(QColor(220, 50, 50, 70));
        // Colours the whole line although the cursor selects nothing in it.
        mark.format.setProperty(QTextFormat::FullWidthSelection, true);
        marks << mark;
    }
    // Replaces all earlier marks, so an empty list clears them. The text itself is not changed,
    // and the timer doesn't start again.
    m_edit->setExtraSelections(marks);
}
