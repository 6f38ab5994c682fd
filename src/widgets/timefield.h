#pragma once

#include <QDateTime>
#include <QLineEdit>

bool MovesInWindow(const QFocusEvent& event); // not to or from another window, or a menu

// A date, or a date and time, written by hand or chosen in a calendar. What is typed is only read when the user is done
// with it: then it is the date that stands there, or none. It never turns into another one on the way.
class TimeField : public QLineEdit {
    Q_OBJECT
public:
    // pattern: as Qt has them, with leading zeros, such as "yyyy-MM-dd HH:mm".
    TimeField(const QString& pattern, const QDateTime& time, QWidget* parent = nullptr);
    void SetTime(const QDateTime& time); // as the clock of its zone shows it
    // The last one that was set or read, as a clock shows it: in UTC, which leaves out no hour.
    QDateTime Time() const { return m_time; }
    QDateTime LocalTime() const; // when the clock here shows that, or beside an hour that is left out in spring
    // What is typed; false, and it stays, if that is no date. Without a time of day, that of the time set counts.
    bool Read();
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

signals:
    void TimeChanged(); // not before the user is done
    void Refused();     // he is done, and it is no date

protected:
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Show(const QDate& date, const QTime& time);
    void Finish();
    void Choose(const QDateTime& time);
    void AddMonths(int months);
    void Step(int steps);
    void OpenCalendar();

    const QString m_pattern;
    QDateTime m_time;
    QTime m_timeOfDay;
    int m_dayOfMonth = 1; // that the steps by months began with
    bool m_isFirstClick = false;
};
