#pragma once

#include <QObject>

class QWidget;

// The view in which an object is being drawn. While it is set, mouse and keys reach no other window, so that the object
// is finished or cancelled where it was begun.
class ToolActionView : public QObject {
    Q_OBJECT
public:
    void Set(QWidget* view); // null: input is free again

signals:
    void Interrupted(); // a dialog or a menu has opened and needs the input

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;

    QWidget* m_view = nullptr;
};
