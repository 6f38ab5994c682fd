#pragma once

#include <QObject>

class QCheckBox;
class QFormLayout;
class CNumEdit;
struct IntSetting;
struct RecordSettings;

// Rows of a dialog: after how long, and after how many frames, each recording ends by itself.
class RecordLimitRows : public QObject {
    Q_OBJECT
public:
    RecordLimitRows(QFormLayout* form, const RecordSettings& settings); // belongs to the dialog
    void Store(RecordSettings& settings) const;

signals:
    void Changed();

private:
    struct Row {
        QCheckBox* on;
        CNumEdit* limit;
    };
    Row AddRow(QFormLayout* form, const QString& label, const IntSetting& setting, bool on, int limit);

    Row m_time;
    Row m_frames;
};
