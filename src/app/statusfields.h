#pragma once

#include "view/commands.h"

#include <QLabel>

class QStatusBar;

// A text in the status bar; behind it, where something is under way, how far that is.
class CStatusLabel : public QLabel {
    Q_OBJECT
public:
    using QLabel::QLabel;
    void SetPercent(int percent); // 0: no bar

signals:
    void DoubleClicked();

protected:
    void mouseDoubleClickEvent(QMouseEvent*) override { emit DoubleClicked(); }
    void paintEvent(QPaintEvent* event) override;

private:
    int m_percent = 0;
};

// The fields of the status bar, made from the command table. Each is there while one of its kinds of window is in
// front.
class StatusFields {
public:
    StatusFields(QStatusBar& bar, const CommandTable& table, Shell& shell);
    void Update(const Target& target);
    void SetText(int id, const QString& text, int percent = 0);

private:
    struct Field {
        const StatusField* row;
        CStatusLabel* label;
    };
    std::vector<Field> m_fields;
};
