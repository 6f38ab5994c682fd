#pragma once

#include "base/failure.h"
#include "platform/sarnix/cameraoptions.h"

#include <QDialog>

class CNumEdit;
class QHBoxLayout;

// The dialogs in which an exposure time or a gain is typed exactly. All times are in microseconds.

struct EntryLimits {
    OptionValue minimum, maximum, current;
    bool zeroAllowed = false; // 0 is valid even outside the range, and means "not set"
};

Failure ExposureRangeError(OptionValue minimum, OptionValue maximum);

// The sum of three fields, in whatever range; an empty one counts as 0. One that holds no number gets the focus, and a
// Failure is thrown.
double TypedExposureTime(CNumEdit* seconds, CNumEdit* milliseconds, CNumEdit* microseconds);

// Fields above a line that shows the range. If OK refuses a value, it stays as it was typed.
class CValueEntryDlg : public QDialog {
public:
    OptionValue Result() const { return m_result; }
    void accept() override;

protected:
    CValueEntryDlg(const EntryLimits& limits, QWidget* parent);
    CNumEdit* AddField(CNumEdit* field, const QString& unit);
    void Finish(const char* name, const QString& title, const QString& range);
    virtual OptionValue Parse() = 0; // throws a Failure

    bool Accepts(double value) const;
    OptionValue CheckedTime(double time, CNumEdit* field) const; // the field, if any, gets the focus for a refusal

    const EntryLimits m_limits;

private:
    QHBoxLayout* m_fields;
    OptionValue m_result;
};

// In milliseconds with three decimals.
class CExposureTimeDlg : public CValueEntryDlg {
public:
    CExposureTimeDlg(const EntryLimits& limits, QWidget* parent);

private:
    OptionValue Parse() override;
    CNumEdit* m_time;
};

// In seconds, milliseconds and microseconds, which are added up.
class CExposureTimeSecDlg : public CValueEntryDlg {
public:
    CExposureTimeSecDlg(const EntryLimits& limits, QWidget* parent);

private:
    OptionValue Parse() override;
    CNumEdit *m_seconds, *m_milliseconds, *m_microseconds;
};

// In whole milliseconds.
class CExposureTimeFbsHisDlg : public CValueEntryDlg {
public:
    CExposureTimeFbsHisDlg(const EntryLimits& limits, QWidget* parent);

private:
    OptionValue Parse() override;
    CNumEdit* m_time;
};

// In milliseconds with the decimals that count.
class CExposureTimeSamDlg : public CValueEntryDlg {
public:
    CExposureTimeSamDlg(const EntryLimits& limits, QWidget* parent);

private:
    OptionValue Parse() override;
    CNumEdit* m_time;
};

class CGainDlg : public CValueEntryDlg {
public:
    CGainDlg(const EntryLimits& limits, QWidget* parent);

private:
    OptionValue Parse() override;
    CNumEdit* m_gain;
};
