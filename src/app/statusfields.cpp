#include "app/statusfields.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"

#include <QPainter>
#include <QStyle>
#include <numeric>

namespace {
int Sum(std::span<const int> widths)
{
    return std::accumulate(widths.begin(), widths.end(), 0);
}

// Widths that fit into the room, as the needed ones do. reserved: no less than those.
std::vector<int> ShareWidth(std::span<const int> needed, std::span<const int> reserved, int room)
{
    const int reserve = std::max(Sum(reserved) - Sum(needed), 1);
    const int spare = std::min(room - Sum(needed), reserve);
    std::vector<int> widths;
    for (size_t i = 0; i < needed.size(); ++i)
        widths.push_back(needed[i] + (reserved[i] - needed[i]) * spare / reserve);
    return widths;
}

QString SampleOf(const StatusField& row)
{
    return glossan_has(row.sampleText) ? glossan_string(row.sampleText) : QString::fromUtf8(row.sampleText);
}
} // namespace

void CStatusLabel::SetPercent(int percent)
{
    if (std::exchange(m_percent, percent) != percent) update();
}

void CStatusLabel::SetLamp(const QColor& color)
{
    if (std::exchange(m_lamp, color) != color) update();
}

int CStatusLabel::WidthFor(const QString& text) const
{
    return text.isEmpty() ? 0 : fontMetrics().horizontalAdvance(text) + LampWidth() + 2 * Padding();
}

void CStatusLabel::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    if (m_percent > 0) {
        QColor color = palette().color(QPalette::Highlight);
        color.setAlphaF(0.35); // the text stays readable
        painter.fillRect(0, 0, width() * m_percent / 100, height(), color);
    }
    if (m_lamp.isValid()) {
        const double radius = LampWidth() / 3.0;
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setBrush(m_lamp);
        painter.drawEllipse(QPointF(Padding() + radius, height() / 2.0), radius, radius);
    }
    const QRect inner = rect().adjusted(Padding() + LampWidth(), 0, -Padding(), 0);
    painter.drawText(inner, Qt::AlignVCenter | Qt::AlignLeading | Qt::TextDontClip,
                     IsElided() ? fontMetrics().elidedText(text(), Qt::ElideRight, inner.width()) : text());
}

StatusFields::StatusFields(const CommandTable& table, Shell& shell)
{
    for (const StatusField& row : table.StatusFields()) {
        auto* label = new CStatusLabel(this);
        label->setObjectName(QStringLiteral("field%1").arg(row.id));
        label->hide();
        if (row.doubleClick)
            connect(label, &CStatusLabel::DoubleClicked, [&row, &shell] { Guarded([&] { row.doubleClick(shell); }); });
        m_fields.push_back({&row, label});
    }
    std::ranges::stable_partition(m_fields, [](const Field& field) { return field.row->isPrompt; });
    m_lines = {0, m_fields.size()};
}

void StatusFields::Update(const Target& target)
{
    const WindowKind kind = target.window ? target.window->Kind() : WindowKind::None;
    for (const Field& field : m_fields) {
        const bool shown = field.row->windows.Has(kind);
        if (shown && field.row->text) field.label->setText(field.row->text(target));
        if (shown && field.row->lamp) field.label->SetLamp(field.row->lamp(target));
        field.label->setVisible(shown);
    }
    Arrange(std::exchange(m_kind, kind) != kind);
}

void StatusFields::SetText(int id, const QString& text, int percent)
{
    for (const Field& field : m_fields)
        if (field.row->id == id) {
            field.label->SetPercent(percent);
            if (text == field.label->text()) continue;
            field.label->setText(text);
            Arrange();
        }
}

void StatusFields::resizeEvent(QResizeEvent* event)
{
    Arrange(event->oldSize().width() != width());
}

void StatusFields::Arrange(bool anew)
{
    std::vector<int> needed, reserved;
    for (const auto& [row, label] : m_fields) {
        const bool shown = !label->isHidden();
        needed.push_back(shown ? label->WidthFor(label->text()) : 0);
        reserved.push_back(shown ? label->WidthFor(SampleOf(*row)) : 0);
    }
    if (anew) {
        m_lines = BreakLines(reserved);
        const size_t room = Lines();
        if (std::exchange(m_room, room) != room) updateGeometry();
    }
    // Fields stay in their line while all lines have room, so that they don't jump when texts change.
    for (int longest = width(); !HasRoom(needed); --longest) {
        for (int& width : needed)
            width = std::min(width, longest);
        if (const auto lines = BreakLines(needed); lines.size() - 1 <= m_room) m_lines = lines;
    }
    for (size_t i = 0; i < needed.size(); ++i)
        reserved[i] = std::max(reserved[i], needed[i]);
    for (size_t line = 0; line < Lines(); ++line)
        ArrangeLine(line, FieldsOf(line, needed), FieldsOf(line, reserved));
}

std::span<const int> StatusFields::FieldsOf(size_t line, std::span<const int> widths) const
{
    return widths.subspan(m_lines[line], m_lines[line + 1] - m_lines[line]);
}

bool StatusFields::HasRoom(std::span<const int> widths) const
{
    for (size_t line = 0; line < Lines(); ++line)
        if (Sum(FieldsOf(line, widths)) > width()) return false;
    return true;
}

std::vector<size_t> StatusFields::BreakLines(std::span<const int> widths) const
{
    std::vector<size_t> lines{0};
    int used = 0;
    for (size_t i = 0; i < widths.size(); ++i) {
        if (used > 0 && widths[i] > 0 && used + widths[i] > width()) {
            lines.push_back(i);
            used = 0;
        }
        used += widths[i];
    }
    lines.push_back(widths.size());
    return lines;
}

// Prompts stand at the left, the others at the right.
void StatusFields::ArrangeLine(size_t line, std::span<const int> needed, std::span<const int> reserved)
{
    const std::vector<int> widths = ShareWidth(needed, reserved, width());
    const int height = this->height() / int(m_room), top = int(line) * height;
    int x = 0, gap = width() - Sum(widths);
    for (size_t i = 0; i < widths.size(); ++i) {
        const auto& [row, label] = m_fields[m_lines[line] + i];
        if (!row->isPrompt) x += std::exchange(gap, 0);
        label->setGeometry(QStyle::visualRect(layoutDirection(), rect(), {x, top, widths[i], height}));
        label->setToolTip(label->IsElided() ? label->text() : QString());
        x += widths[i];
    }
}
