#include "capture/record/recordlimits.h"

#include "files/formats/naming.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QSpinBox>

using namespace Qt::StringLiterals;

RecordLimitRows::RecordLimitRows(QFormLayout* form, const RecordSettings& settings) : QObject(form->parentWidget())
{
    m_time = AddRow(form, u"&Time limit of each recording:"_s, kRecordTimeLimit.min, kRecordTimeLimit.max,
                    settings.limitTimeOn, settings.limitTime);
    m_time.limit->setSuffix(u" s"_s);
    m_frames = AddRow(form, u"F&rame limit of each recording:"_s, kRecordFrameLimit.min, kRecordFrameLimit.max,
                      settings.limitFrameOn, settings.limitFrame);
}

RecordLimitRows::Row RecordLimitRows::AddRow(QFormLayout* form, const QString& label, int min, int max, bool on,
                                             int limit)
{
    const Row row{new QCheckBox(label), new QSpinBox};
    row.limit->setRange(min, max);
    row.limit->setValue(limit);
    row.limit->setEnabled(on);
    row.on->setChecked(on);
    form->addRow(row.on, row.limit);
    connect(row.on, &QCheckBox::toggled, row.limit, &QWidget::setEnabled);
    connect(row.on, &QCheckBox::toggled, this, &RecordLimitRows::Changed);
    connect(row.limit, &QSpinBox::valueChanged, this, &RecordLimitRows::Changed);
    return row;
}

void RecordLimitRows::Store(RecordSettings& settings) const
{
    settings.limitTimeOn = m_time.on->isChecked();
    settings.limitTime = m_time.limit->value();
    settings.limitFrameOn = m_frames.on->isChecked();
    settings.limitFrame = m_frames.limit->value();
}
