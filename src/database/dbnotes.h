#pragma once

#include "base/failure.h"
#include "database/core/query.h"

#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QFrame>
#include <QTimer>
#include <deque>

class QLabel;

// What the user is told while he works in the database's window: it comes unasked, so it waits over the last records,
// or the first, until he has time for it. It never takes the keys or the mouse from what he does.
class DbNotes : public QFrame {
    Q_OBJECT
public:
    explicit DbNotes(QWidget& list); // over which they stand

    struct Note {
        Failure failure;
        std::function<void(bool)> answer{}; // true for Yes; null: it is no question
        std::optional<DbCell> cell{};       // that it is about, and with which it goes
        QString entry{};                    // what the user has entered there
    };
    void Add(Note note);
    void Keep(const std::function<bool(const DbCell&)>& isTrue); // of those about a cell
    void Place(bool isNew = false);                              // after the keys have gone to another field
    auto CountOthers() const
    {
        return std::ranges::count_if(m_notes, [](auto& note) { return !note.cell; });
    }
    const Failure* Shown() const { return m_notes.empty() ? nullptr : &m_notes.front().failure; }

    void BeginWaiting(); // for the server: tells after a while, with Cancel
    void EndWaiting();

signals:
    void WaitingCancelled();

protected:
    bool eventFilter(QObject* button, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void ShowFirst(bool hasAnswered = false);
    void SetButtons(QDialogButtonBox::StandardButtons buttons);
    void ShowOrHide();
    void ReturnKeys();
    void Answer(bool agrees);

    QWidget& m_list;
    std::deque<Note> m_notes; // the first is shown
    QWidget *m_message, *m_waiting;
    QLabel* m_text;
    QDialogButtonBox* m_buttons;
    QTimer m_delay;
    QElapsedTimer m_shown; // since it last changed
    bool m_isAtTop = false;
};
