#pragma once

#include <QObject>

class QCheckBox;
class QFormLayout;
class CNumEdit;
struct IntSetting;
struct RecordSettings;

// The rows of a dialog for the limits of each recording: its time and its number of frames.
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
