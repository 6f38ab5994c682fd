#pragma once

#include "view/commands.h"

#include <QLabel>
#include <span>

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
// front. They share the width that there is and never widen the window. The bar has as many lines as their sample texts
// need: one that came with a longer text would move the picture, in the middle of a measurement. Instead, the longest
// texts are elided.
class StatusFields : public QWidget {
public:
    StatusFields(const CommandTable& table, Shell& shell);
    void Update(const Target& target);
    void SetText(int id, const QString& text, int percent = 0);
    QSize minimumSizeHint() const override { return {0, int(m_room) * (fontMetrics().height() + 2)}; }

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    struct Field {
        const StatusField* row;
        CStatusLabel* label;
    };
    size_t Lines() const { return m_lines.size() - 1; }
    void Arrange(bool anew = false); // anew: also the number of lines
    std::vector<size_t> BreakLines(std::span<const int> widths) const;
    bool HasRoom(std::span<const int> widths) const;
    std::span<const int> FieldsOf(size_t line, std::span<const int> widths) const;
    void ArrangeLine(size_t line, std::span<const int> needed, std::span<const int> reserved);

    std::vector<Field> m_fields; // from left to right
    std::vector<size_t> m_lines; // the field that each begins with, and the end
    size_t m_room = 1;           // for so many lines
    WindowKind m_kind = WindowKind::None;
};
