#include "database/dbnotes.h"

#include "platform/glossan/glossan.h"
#include "widgets/messages.h"

#include <QAccessible>
#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {
QWidget* MakeRow(QLabel* text, QDialogButtonBox* buttons)
{
    auto* row = new QWidget;
    text->setWordWrap(true); // servers say much
    text->setForegroundRole(QPalette::ToolTipText);
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->addWidget(text, 1);
    layout->addWidget(buttons, 0, Qt::AlignBottom);
    return row;
}
} // namespace

DbNotes::DbNotes(QWidget& list) : m_list(list), m_text(new QLabel), m_buttons(new QDialogButtonBox)
{
    setFrameStyle(Box | Plain);
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::ToolTipBase);
    setForegroundRole(QPalette::ToolTipText);
    auto* rows = new QVBoxLayout(this);
    auto* cancel = new QDialogButtonBox(QDialogButtonBox::Cancel);
    m_buttons->setObjectName("answers");
    rows->addWidget(m_waiting = MakeRow(new QLabel(glossan_string("ids_dbwaiting")), cancel));
    rows->addWidget(m_message = MakeRow(m_text, m_buttons));
    for (QWidget* part : std::initializer_list<QWidget*>{this, m_message, m_waiting})
        part->hide();
    connect(m_buttons, &QDialogButtonBox::accepted, this, [this] { Answer(true); });
    connect(m_buttons, &QDialogButtonBox::rejected, this, [this] { Answer(false); });
    connect(cancel, &QDialogButtonBox::rejected, this, &DbNotes::WaitingCancelled);
    cancel->button(QDialogButtonBox::Cancel)->setFocusPolicy(Qt::TabFocus);
    m_delay.setSingleShot(true);
    m_delay.callOnTimeout(this, [this] {
        m_waiting->show();
        ShowOrHide();
    });
}

void DbNotes::Add(Note note)
{
    if (note.cell) std::erase_if(m_notes, [&](const Note& each) { return each.cell == note.cell; });
    m_notes.push_back(std::move(note));
    ShowFirst();
}

void DbNotes::Keep(const std::function<bool(const DbCell&)>& isTrue)
{
    std::erase_if(m_notes, [&](const Note& note) { return note.cell && !isTrue(*note.cell); });
    ShowFirst();
}

void DbNotes::ShowFirst(bool hasAnswered)
{
    const Note* note = m_notes.empty() ? nullptr : &m_notes.front();
    const QString text = note ? (note->entry + u'\n' + FailureText(note->failure)).trimmed() : QString();
    if (text == m_text->text()) return;
    ReturnKeys();
    if (!hasAnswered) hide(); // comes anew
    m_text->setText(text);
    m_message->setVisible(note);
    if (note) {
        SetButtons(note->answer ? QDialogButtonBox::Yes | QDialogButtonBox::No : QDialogButtonBox::Ok);
        QAccessibleEvent alert(m_text, QAccessible::Alert);
        QAccessible::updateAccessibility(&alert);
    }
    ShowOrHide();
}

void DbNotes::SetButtons(QDialogButtonBox::StandardButtons buttons)
{
    if (m_buttons->standardButtons() == buttons) return; // new ones would take a click with them
    m_buttons->setStandardButtons(buttons);
    QWidget* before = &m_list;
    for (QAbstractButton* button : m_buttons->buttons()) {
        button->setFocusPolicy(Qt::TabFocus); // a click leaves the keys in the cell
        button->installEventFilter(this);
        static_cast<QPushButton*>(button)->setAutoDefault(true); // Return presses it
        setTabOrder(std::exchange(before, button), button);
    }
}

// A click that was under way to a record, or the second one of a double click, isn't for what has just come there.
bool DbNotes::eventFilter(QObject*, QEvent* event)
{
    const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    return isPress && !m_shown.hasExpired(800);
}

void DbNotes::keyPressEvent(QKeyEvent* event)
{
    event->matches(QKeySequence::Cancel) ? ReturnKeys() : QFrame::keyPressEvent(event);
}

// Before a part is hidden: Qt would give them to the next button.
void DbNotes::ReturnKeys()
{
    if (isAncestorOf(window()->focusWidget())) m_list.setFocus();
}

// What is said of several cells is read once.
void DbNotes::Answer(bool agrees)
{
    if (m_notes.empty()) return; // it has gone below the click
    const Note note = std::move(m_notes.front());
    m_notes.pop_front();
    if (!note.answer)
        std::erase_if(m_notes, [text = FailureText(note.failure)](const Note& each) {
            return FailureText(each.failure) == text;
        });
    ShowFirst(true);
    if (note.answer) Guarded([&] { note.answer(agrees); });
}

void DbNotes::BeginWaiting()
{
    if (!m_waiting->isVisibleTo(this) && !m_delay.isActive()) m_delay.start(2s);
}

void DbNotes::EndWaiting()
{
    m_delay.stop();
    if (m_waiting->isAncestorOf(window()->focusWidget())) ReturnKeys();
    m_waiting->hide();
    ShowOrHide();
}

void DbNotes::ShowOrHide()
{
    const bool isNew = isHidden();
    setVisible(!m_notes.empty() || m_waiting->isVisibleTo(this));
    Place(isNew);
    m_shown.start();
}

// Not where somebody types. What comes anew keeps out of the mouse's way, too, and then stays for him to reach it.
void DbNotes::Place(bool isNew)
{
    const QWidget* field = window()->focusWidget();
    const bool isCell = field && field != &m_list && m_list.isAncestorOf(field);
    const QRect typed = isCell ? QRect(field->mapTo(parentWidget(), QPoint()), field->size()) : QRect();
    const QPoint mouse = parentWidget()->mapFromGlobal(QCursor::pos());
    const auto harm = [&](bool isAtTop) {
        QRect place(m_list.x(), m_list.y(), m_list.width(), sizeHint().height()); // its width follows when it is shown
        if (!isAtTop) place.moveBottom(m_list.geometry().bottom());
        return 2 * place.intersects(typed) + (isNew && place.contains(mouse));
    };
    if (isNew) m_isAtTop = false;
    if (harm(m_isAtTop) > harm(!m_isAtTop)) {
        m_isAtTop = !m_isAtTop;
        m_shown.start();
    }
    parentWidget()->layout()->setAlignment(this, Qt::AlignLeft | (m_isAtTop ? Qt::AlignTop : Qt::AlignBottom));
    // When the user doesn't wait any more, the buttons of the message stay where they are.
    static_cast<QBoxLayout*>(layout())->setDirection(m_isAtTop ? QBoxLayout::BottomToTop : QBoxLayout::TopToBottom);
}
