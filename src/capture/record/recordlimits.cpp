/*
 * Puts two rows into a form, for the time and the frame limit of a recording: a checkbox each,
 * with a number box that it enables. Edits lead to the Changed signal, and Store reads the rows
 * back into settings.
 */
#include "capture/record/recordlimits.h"

#include "files/formats/naming.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

// The widget that holds the form becomes the parent and deletes this object, so the form must be
// set on it before.
RecordLimitRows::RecordLimitRows(QFormLayout* form, const RecordSettings& settings) : QObject(form->parentWidget())
{
    m_time =
        AddRow(form, u"&Time limit of each recording:"_s, kRecordTimeLimit, settings.limitTimeOn, settings.limitTime);
    m_time.limit->SetSuffix(u"s"_s);
    m_frames = AddRow(form, u"F&rame limit of each recording:"_s, kRecordFrameLimit, settings.limitFrameOn,
                      settings.limitFrame);
}

RecordLimitRows::Row RecordLimitRows::AddRow(QFormLayout* form, const QString& label, const IntSetting& setting,
                                             bool on, int limit)
{
    const Row row{new QCheckBox(label), new CNumEdit(setting.min, setting.max, CNumEdit::Policy::Refuse)};
    row.limit->setObjectName(QLatin1String(setting.name));
    row.on->setObjectName(row.limit->objectName() + u"On"_s);
    row.limit->SetValue(limit);
    // Set by hand, as toggled is connected further down and a checkbox that stays off wouldn't
    // send it.
    row.limit->setEnabled(on);
    row.on->setChecked(on);
    form->addRow(row.on, row.limit);
    connect(row.on, &QCheckBox::toggled, row.limit, &QWidget::setEnabled);
    connect(row.on, &QCheckBox::toggled, this, &RecordLimitRows::Changed);
    connect(row.limit, &CNumEdit::ValueChanged, this, &RecordLimitRows::Changed);
    connect(row.limit, &CNumEdit::TextEdited, this, &RecordLimitRows::Changed);
    return row;
}

void RecordLimitRows::Store(RecordSettings& settings) const
{
    settings.limitTimeOn = m_time.on->isChecked();
    // The number is stored even when its limit is off, so that it is there when the limit is
    // switched on again.
    settings.limitTime = m_time.limit->GetInt();
    settings.limitFrameOn = m_frames.on->isChecked();
    settings.limitFrame = m_frames.limit->GetInt();
}
