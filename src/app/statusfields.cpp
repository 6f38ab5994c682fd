#include "app/statusfields.h"

#include <QStatusBar>

StatusFields::StatusFields(QStatusBar& bar, const CommandTable& table)
{
    for (const StatusField& row : table.StatusFields()) {
        auto* label = new QLabel(&bar);
        label->setMinimumWidth(label->fontMetrics().horizontalAdvance(QLatin1String(row.widest) + QLatin1String("  ")));
        label->hide();
        bar.addPermanentWidget(label);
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

void StatusFields::SetText(int id, const QString& text)
{
    for (const Field& field : m_fields)
        if (field.row->id == id) {
            field.label->setText(text);
            field.label->setToolTip(text); // in a narrow window there is no room for all of it
        }
}
