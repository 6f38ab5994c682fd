#pragma once

#include "camera/panecamera.h"

#include <QComboBox>
#include <QPushButton>

class Panels : public PaneFixture {
protected:
    using Settings = std::map<CameraOptionCode, OptionCamera::Setting>;

    // As a camera of this type, with this group open. It has the values also where a new panel resets them.
    void Reopen(CameraDeviceType type, const char* group, const Settings& settings)
    {
        live.Close();
        camera->model.type = type;
        camera->settings = settings;
        Open();
        for (const auto& [option, setting] : settings)
            live.Put(option, setting.value);
        if (!Find<QAbstractButton>(group)->isChecked()) Click(group);
    }

    // The value beside a label.
    QString Shown(const char* label)
    {
        const QObject* row = Beside<QSlider>(label).parent();
        const auto* button = row->findChild<QPushButton*>();
        return button ? button->text() : row->findChild<QLabel*>(QLatin1String(label))->text();
    }

    static QString Entries(const QComboBox& list)
    {
        QStringList entries;
        for (int i = 0; i < list.count(); ++i)
            entries << list.itemText(i);
        return entries.join(u'|');
    }
};
