/*
 * Builds two rows, each a check box that enables a number, and copies them back into
 * RecordSettings on Store. Any change in either row comes out as the one signal Changed.
 */
#include "capture/pages/recordlimits.h"

#include "files/formats/naming.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

// The form must already sit on a widget, which becomes the parent and deletes this object.
RecordLimitRows::RecordLimitRows(QFormLayout* form, const RecordSettings& settings) : QObject(form->parentWidget())
{
    m_time = AddRow(form, u"&Time Limit (Second(s)):"_s, kRecordTimeLimit, settings.limitTimeOn, settings.limitTime);
    m_frames = AddRow(form, u"F&rame Limit:"_s, kRecordFrameLimit, settings.limitFrameOn, settings.limitFrame);
}

RecordLimitRows::Row RecordLimitRows::AddRow(QFormLayout* form, const QString& label, const IntSetting& setting,
                                             bool on, int limit)
{
    const Row row{new QCheckBox(label), new CNumEdit(setting.min, setting.max, CNumEdit::Policy::Refuse)};
    row.limit->setObjectName(QLatin1String(setting.name));
    row.on->setObjectName(row.limit->objectName() + u"On"_s);
    row.limit->SetFailureKeys("ids_outofrange", "ids_integerinvalid");
    // Values and states are set before the connections, so filling the rows emits no Changed.
    row.limit->SetValue(limit);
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
    // A limit that is switched off keeps its number. With 60 stored and the box cleared,
    // limitTimeOn becomes false but limitTime stays 60 and is offered again next time.
    if (settings.limitTimeOn) settings.limitTime = m_time.limit->GetInt();
    settings.limitFrameOn = m_frames.on->isChecked();
    if (settings.limitFrameOn) settings.limitFrame = m_frames.limit->GetInt();
}
