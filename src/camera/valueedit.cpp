#include "camera/valueedit.h"

#include <QKeyEvent>

CValueEdit::CValueEdit(QWidget* parent) : QLineEdit(parent)
{
    setFrame(false);
    setAlignment(Qt::AlignRight);
    ShowField();
}

void CValueEdit::ShowValue(const QString& text)
{
    m_shown = text;
    if (!hasFocus() || !isModified()) setText(text);
}

bool CValueEdit::event(QEvent* event)
{
    const bool done = QLineEdit::event(event);
    switch (event->type()) {
    case QEvent::FocusIn:
    case QEvent::FocusOut:
    case QEvent::Enter:
    case QEvent::Leave:
    case QEvent::ReadOnlyChange:
        ShowField();
        break;
    default:
        break;
    }
    return done;
}

void CValueEdit::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    if (event->reason() != Qt::PopupFocusReason) Finish(false); // the context menu belongs to typing
}

void CValueEdit::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isModified() || !(isEnter || event->key() == Qt::Key_Escape)) return QLineEdit::keyPressEvent(event);
    if (isEnter)
        Finish(true);
    else
        setText(m_shown);
    selectAll();
}

void CValueEdit::Finish(bool entered)
{
    if (!isModified()) return;
    const QString typed = text();
    setText(m_shown);
    emit Typed(typed, entered);
}

void CValueEdit::ShowField()
{
    QPalette colors;
    const bool isField = !isReadOnly() && (hasFocus() || underMouse());
    if (!isField) colors.setBrush(QPalette::Base, Qt::transparent);
    setPalette(colors);
}
