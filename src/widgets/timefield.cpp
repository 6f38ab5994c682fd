#include "widgets/timefield.h"

#include "base/text.h"
#include "widgets/icons.h"

#include <QCalendarWidget>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QScreen>
#include <QTimeZone>

using namespace Qt::StringLiterals;

namespace {

struct Written {
    QString date, time; // one of them may be missing
};

Written Split(const QString& text, const QString& pattern)
{
    static const QRegularExpression signs(u"[^a-zA-Z]"_s), digits(u"^\\d+$"_s);
    if (!pattern.contains(u' ')) return {text, {}};
    const QString letters = QString(pattern).remove(signs);
    if (text.size() == letters.size() && text.contains(digits))
        return {text.left(letters.indexOf(u'H')), text.mid(letters.indexOf(u'H'))};
    const qsizetype gap = text.lastIndexOf(u' ');
    if (gap < 0) return text.contains(u':') ? Written{{}, text} : Written{text, {}};
    return {text.left(gap), text.mid(gap + 1)};
}

// With any sign between its parts, or none at all. A whole year in front tells their order; else it is the pattern's.
QDate ReadDate(QString text, const QString& pattern, int yearBefore)
{
    static const QRegularExpression signs(u"[-/.,]"_s); // the number pad has a comma in some countries
    text.replace(signs, u"-"_s);
    const bool isMonthFirst = pattern.startsWith(u'M');
    QStringList forms{u"yyyy-M-d"_s, u"yyyyMMdd"_s};
    if (isMonthFirst) forms << u"M-d-yyyy"_s << u"MMddyyyy"_s;
    const auto read = [&] {
        for (const QString& form : forms)
            if (const QDate date = QDate::fromString(text, form); date.year() >= 100)
                return date; // Qt takes -2026, too
        return QDate();
    };
    QDate date = read();
    if (date.isValid() || pattern.startsWith("yyyy"_L1)) return date;
    text.insert(isMonthFirst ? text.size() - 2 : 0, u"20"_s); // two digits are a year where they can't be a day
    date = read();
    const bool isYearBefore = (date.year() - yearBefore) % 100 == 0; // 24 stays 1924
    return {isYearBefore ? yearBefore : FullYear(date.year() % 100), date.month(), date.day()};
}

// The number pad has no colon. hiddenSeconds: where the field doesn't show them.
QTime ReadTime(QString text, int hiddenSeconds)
{
    text.replace(u'.', u':').replace(u',', u':');
    for (const auto& [form, seconds] :
         {std::pair(u"H:m:s"_s, 0), {u"HHmmss"_s, 0}, {u"H:m"_s, hiddenSeconds}, {u"HHmm"_s, hiddenSeconds}})
        if (const QTime time = QTime::fromString(text, form); time.isValid()) return time.addSecs(seconds);
    return {};
}
} // namespace

bool MovesInWindow(const QFocusEvent& event)
{
    const Qt::FocusReason reason = event.reason();
    return reason != Qt::PopupFocusReason && reason != Qt::ActiveWindowFocusReason && reason != Qt::MenuBarFocusReason;
}

TimeField::TimeField(const QString& pattern, const QDateTime& time, QWidget* parent)
    : QLineEdit(parent), m_pattern(pattern)
{
    SetTime(time);
    connect(addAction(ProgramIcon("view-calendar"), TrailingPosition), &QAction::triggered, this,
            &TimeField::OpenCalendar);
    connect(this, &QLineEdit::returnPressed, this, &TimeField::Finish);
    setAcceptDrops(false);
}

void TimeField::SetTime(const QDateTime& time)
{
    m_timeOfDay = time.time();
    Show(time.date(), time.time());
}

QDateTime TimeField::LocalTime() const
{
    const QDateTime time(m_time.date(), m_time.time());
    return time.isValid() ? time : QDateTime(m_time.date().addDays(-1), m_time.time()).addDays(1);
}

void TimeField::Show(const QDate& date, const QTime& time)
{
    const QDateTime shown(date, time, QTimeZone::utc());
    const bool isOther = std::exchange(m_time, shown) != shown;
    m_dayOfMonth = date.day();
    setText(shown.toString(m_pattern));
    if (isOther) emit TimeChanged();
}

bool TimeField::Read()
{
    if (text() == m_time.toString(m_pattern)) return true;
    const QString typed = text().simplified(); // a cell of a spreadsheet ends in a line break
    const auto [datePart, timePart] = Split(typed, m_pattern);
    const int hiddenSeconds = m_pattern.endsWith(u's') ? 0 : m_timeOfDay.second();
    const QTime time = timePart.isEmpty() ? m_timeOfDay : ReadTime(timePart, hiddenSeconds);
    const bool hasDate = !datePart.isEmpty() || timePart.isEmpty();
    const QDate date = hasDate ? ReadDate(datePart, m_pattern, m_time.date().year()) : m_time.date();
    const bool isTime = date.isValid() && time.isValid();
    isTime ? Show(date, time) : selectAll(); // what is typed next replaces it
    return isTime;
}

QSize TimeField::sizeHint() const
{
    static const QRegularExpression letters(u"[a-zA-Z]"_s);
    const QString digits = QString(m_pattern).replace(letters, u"0"_s);
    const int height = QLineEdit::sizeHint().height();
    return {fontMetrics().horizontalAdvance(digits) + height * 3 / 2, height}; // the button and the margins
}

// What is typed first replaces everything. Only the next click puts the cursor into it.
void TimeField::focusInEvent(QFocusEvent* event)
{
    QLineEdit::focusInEvent(event);
    if (MovesInWindow(*event)) selectAll();
    m_isFirstClick = event->reason() == Qt::MouseFocusReason;
}

void TimeField::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    if (MovesInWindow(*event)) Finish();
}

void TimeField::Finish()
{
    if (!Read()) emit Refused();
}

void TimeField::mouseReleaseEvent(QMouseEvent* event)
{
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(m_isFirstClick, false) && event->button() == Qt::LeftButton && !hasSelectedText()) selectAll();
}

// It selects the day, the month or the year. Who begins with a double click means all.
void TimeField::mouseDoubleClickEvent(QMouseEvent* event)
{
    const bool isAll = selectedText() == text();
    QLineEdit::mouseDoubleClickEvent(event); // it may become a triple one
    if (isAll) return selectAll();
    const QString digits = text();
    const auto isDigit = [&](int place) { return place >= 0 && place < digits.size() && digits[place].isDigit(); };
    int begin = cursorPositionAt(event->position().toPoint()), end = begin;
    while (isDigit(begin - 1))
        --begin;
    while (isDigit(end))
        ++end;
    setSelection(begin, end - begin);
}

void TimeField::keyPressEvent(QKeyEvent* event)
{
    const bool isDown = event->key() == Qt::Key_Down;
    if (isDown && event->modifiers() & Qt::AltModifier) return OpenCalendar();
    if (isDown || event->key() == Qt::Key_Up) return Step(isDown ? -1 : 1);
    QLineEdit::keyPressEvent(event);
}

void TimeField::Choose(const QDateTime& time)
{
    if (time.date().year() < 1 || time.date().year() > 9999) return; // no database has it
    SetTime(time);
    setModified(true);
}

// The 31st is the 31st again after a shorter month.
void TimeField::AddMonths(int months)
{
    const int day = m_dayOfMonth;
    const QDateTime last = m_time.addDays(1 - m_time.date().day()).addMonths(months + 1).addDays(-1);
    Choose(last.addDays(std::min(0, day - last.date().day())));
    m_dayOfMonth = day;
}

// Of the part at the cursor: the text and the pattern have the same length.
void TimeField::Step(int steps)
{
    const int cursor = std::min(cursorPosition(), int(m_pattern.size())); // behind blanks
    if (!Read()) return;
    const auto isPart = [this](int place) { return place >= 0 && m_pattern[place].isLetter(); };
    switch (m_pattern[isPart(cursor - 1) ? cursor - 1 : cursor].unicode()) {
    case u'y':
        AddMonths(12 * steps);
        break;
    case u'M':
        AddMonths(steps);
        break;
    case u'd':
        Choose(m_time.addDays(steps));
        break;
    case u'H':
        Choose(m_time.addSecs(steps * 3600));
        break;
    case u'm':
        Choose(m_time.addSecs(steps * 60));
        break;
    default:
        Choose(m_time.addSecs(steps));
    }
    setCursorPosition(cursor);
}

void TimeField::OpenCalendar()
{
    Read();
    auto* calendar = new QCalendarWidget(this);
    calendar->setWindowFlags(Qt::Popup);
    calendar->setAttribute(Qt::WA_DeleteOnClose);
    calendar->setDateEditEnabled(false); // a day that is typed there would get today's month
    calendar->setSelectedDate(m_time.date());
    const auto choose = [this, calendar](QDate day) {
        calendar->close();
        Choose(m_time.addDays(m_time.date().daysTo(day)));
    };
    connect(calendar, &QCalendarWidget::clicked, this, choose);
    connect(calendar, &QCalendarWidget::activated, this, choose);

    const QRect available = screen()->availableGeometry();
    QRect place(mapToGlobal(rect().bottomLeft()), calendar->sizeHint());
    if (place.bottom() > available.bottom()) place.moveBottom(mapToGlobal(rect().topLeft()).y());
    place.moveRight(std::min(place.right(), available.right()));
    calendar->move(place.topLeft());
    calendar->show();
    calendar->setFocus(Qt::PopupFocusReason); // the user isn't done with the field
}
