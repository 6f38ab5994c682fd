#pragma once

#include <QLineEdit>

// A value that reads as plain text and becomes a field under the mouse and for the keyboard.
class CValueEdit : public QLineEdit {
    Q_OBJECT
public:
    explicit CValueEdit(QWidget* parent = nullptr);
    void ShowValue(const QString& text); // what somebody types meanwhile stays

signals:
    // Somebody has typed something and pressed Enter, or has just left the field. The value from before stands there
    // again, until another is shown.
    void Typed(const QString& text, bool entered);

protected:
    bool event(QEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Finish(bool entered);
    void ShowField();
    QString m_shown;
};
