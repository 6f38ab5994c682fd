#pragma once

#include <QDateTime>
#include <QLineEdit>

// A date, or a date and time, written by hand or chosen in a calendar. What is typed is only read when the user is done
// with it: then it is the date that stands there, or none. It never turns into another one on the way.
class TimeField : public QLineEdit {
    Q_OBJECT
public:
    // pattern: as Qt has them, with leading zeros, such as "yyyy-MM-dd HH:mm".
    TimeField(const QString& pattern, const QDateTime& time, QWidget* parent = nullptr);
    void SetTime(const QDateTime& time);
    QDateTime Time() const { return m_time; } // the last one that was set or read
    // What is typed; false, and it stays, if that is no date. Without a time of day, that of the time set counts.
    bool Read();
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

signals:
    void TimeChanged(); // not before the user is done

protected:
    void focusInEvent(QFocusEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Show(const QDateTime& time);
    void Choose(const QDateTime& time);
    void Step(int steps);
    void OpenCalendar();

    const QString m_pattern;
    QDateTime m_time;
    QTime m_timeOfDay;
    bool m_isFirstClick = false;
};
