#pragma once

#include "view/commands.h"

#include <QLabel>

// A text in the status bar; behind it, where something is under way, how far that is. One that has no room is elided,
// and whole in the tooltip.
class CStatusLabel : public QLabel {
    Q_OBJECT
public:
    using QLabel::QLabel;
    void SetPercent(int percent); // 0: no bar
    void SetLamp(const QColor& color);
    int WidthFor(const QString& text) const;
    bool IsElided() const { return WidthFor(text()) > width(); }

signals:
    void DoubleClicked();

protected:
    void mouseDoubleClickEvent(QMouseEvent*) override { emit DoubleClicked(); }
    void paintEvent(QPaintEvent* event) override;

private:
    int Padding() const { return fontMetrics().height() / 2; } // on each side
    int LampWidth() const { return m_lamp.isValid() ? fontMetrics().height() : 0; }

    int m_percent = 0;
    QColor m_lamp;
};

// The fields of the status bar, made from the command table. Each is there while one of its kinds of window is in
// front. They share the width that there is and never widen the window: first they give up the room reserved for their
// sample texts, then those that yield are elided, then the longest.
class StatusFields : public QWidget {
public:
    StatusFields(const CommandTable& table, Shell& shell);
    void Update(const Target& target);
    void SetText(int id, const QString& text, int percent = 0);
    QSize minimumSizeHint() const override { return {0, fontMetrics().height()}; }

protected:
    void resizeEvent(QResizeEvent*) override { Arrange(); }

private:
    struct Field {
        const StatusField* row;
        CStatusLabel* label;
    };
    void Arrange();

    std::vector<Field> m_fields; // from left to right
};
