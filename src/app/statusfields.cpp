#include "app/statusfields.h"

#include "base/failure.h"

#include <QPainter>
#include <QStatusBar>

void CStatusLabel::SetPercent(int percent)
{
    if (std::exchange(m_percent, percent) != percent) update();
}

void CStatusLabel::paintEvent(QPaintEvent* event)
{
    if (m_percent > 0) {
        QColor color = palette().color(QPalette::Highlight);
        color.setAlphaF(0.35); // the text stays readable
        QPainter(this).fillRect(0, 0, width() * m_percent / 100, height(), color);
    }
    QLabel::paintEvent(event);
}

StatusFields::StatusFields(QStatusBar& bar, const CommandTable& table, Shell& shell)
{
    for (const StatusField& row : table.StatusFields()) {
        auto* label = new CStatusLabel(&bar);
        label->setMinimumWidth(
            label->fontMetrics().horizontalAdvance(QLatin1String(row.sampleText) + QLatin1String("  ")));
        label->hide();
        if (row.doubleClick)
            QObject::connect(label, &CStatusLabel::DoubleClicked,
                             [&row, &shell] { Guarded([&] { row.doubleClick(shell); }); });
        if (row.isPrompt) {
            label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a long one never widens the window
            bar.addWidget(label, 1);
        } else {
            bar.addPermanentWidget(label);
        }
        m_fields.push_back({&row, label});
    }
}

void StatusFields::Update(const Target& target)
{
    const WindowKind kind = target.window ? target.window->Kind() : WindowKind::None;
    for (const Field& field : m_fields) {
        const bool shown = field.row->windows.Has(kind);
        if (shown && field.row->text) field.label->setText(field.row->text(target));
        field.label->setVisible(shown);
    }
}

void StatusFields::SetText(int id, const QString& text, int percent)
{
    for (const Field& field : m_fields)
        if (field.row->id == id) {
            field.label->setText(text);
            field.label->SetPercent(percent);
            field.label->setToolTip(text); // in a narrow window there is no room for all of it
        }
}
