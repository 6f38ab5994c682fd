#include "widgets/timefield.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {
constexpr int kDateDigits = 8;
const QDate kAnyDateFits(1904, 1, 1); // part by part: a long month of a leap year

const QRegularExpression& Signs()
{
    static const QRegularExpression signs(u"[-/.]"_s);
    return signs;
}

struct WrittenDate {
    QDate date; // invalid if there is no such day, or in another country's order
    qsizetype start = 0;
};

QString DigitsOf(QString text)
{
    static const QRegularExpression others(u"\\D"_s);
    return text.remove(others);
}

QString DateOf(const QString& text)
{
    return text.section(u' ', 0, 0);
}

// The date that a text ends with. Only a whole year is told from a time by any sign.
std::optional<WrittenDate> ReadDate(QString text, const QString& format)
{
    const QChar sign = format[format.indexOf(Signs())];
    const bool hasWholeYear = format.contains("yyyy"_L1);
    if (hasWholeYear) text.replace(Signs(), sign);
    const QString shorter = QString(format).replace("MM"_L1, "M"_L1).replace("dd"_L1, "d"_L1);
    for (qsizetype start = std::max<qsizetype>(text.size() - format.size(), 0); start < text.size(); ++start) {
        const bool isWhole = text.size() - start == format.size() || format.startsWith("yyyy"_L1) || start == 0 ||
                             !text[start - 1].isDigit();
        const QDate date = isWhole ? QDate::fromString(text.mid(start), shorter) : QDate();
        if (date.isValid()) return WrittenDate{date, start};
    }
    const QString any = hasWholeYear ? u"(\\d{4}%1\\d\\d?%1(\\d\\d|[1-9])|(?<!\\d)\\d\\d?%1\\d\\d?%1\\d{4})$"_s
                                     : u"(?<!\\d)\\d\\d?%1\\d\\d?%1\\d\\d$"_s;
    const auto match = QRegularExpression(any.arg(QRegularExpression::escape(sign))).match(text);
    return match.hasMatch() ? std::optional(WrittenDate{{}, match.capturedStart()}) : std::nullopt;
}
} // namespace

bool TimeField::TakeNoSuchDate()
{
    return std::exchange(m_kept, {}) == DateOf(text());
}

void TimeField::TakeChosenDate()
{
    m_isEntered = true;
    m_kept.clear();
}

// Else a part has been begun.
bool TimeField::IsFull() const
{
    return text().size() == displayFormat().size();
}

std::tuple<QString, int, bool> TimeField::Place() const
{
    return {text(), lineEdit()->cursorPosition(), lineEdit()->hasSelectedText()};
}

void TimeField::Type(QKeyEvent* event)
{
    const QChar key = event->text()[0];
    const bool isFull = IsFull();
    if (isFull && key.isDigit())
        setSelectedSection(lineEdit()->selectedText() == text() ? sectionAt(0) : currentSection());
    if (!isFull || !key.isPrint() || key.isLetterOrNumber()) QDateTimeEdit::keyPressEvent(event);
}

void TimeField::TakeDate()
{
    const QString format = DateOf(displayFormat());
    std::optional<WrittenDate> written = ReadDate(m_typed, format);
    // Digits alone, unless they have been read from a part on: month, day, hour and minute, say.
    if (m_typed.size() == kDateDigits && DigitsOf(text()).indexOf(m_typed, 1) < 0) {
        const QDate date = QDate::fromString(m_typed, QString(format).remove(Signs()));
        if (date.isValid()) written = {date, 0};
    }
    if (!written) return;
    const bool isDate = written->date.isValid() && written->date >= minimumDate();
    const QString before = m_before[written->start], dateBefore = DateOf(before);
    m_isEntered = isDate;
    m_kept = isDate ? QString() : dateBefore;
    const QString date = isDate ? locale().toString(written->date, format) : dateBefore;
    const QString time = before.mid(dateBefore.size());
    if (text() == date + time || text() == m_typed.mid(written->start) + time) return; // Qt has read it

    // As though it had been typed from the first part on: Qt tells it when the typing ends.
    QSignalBlocker blocker(this);
    lineEdit()->setText(locale().toString(kAnyDateFits, format) + time);
    setSelectedSection(sectionAt(0));
    blocker.unblock();
    for (const QChar digit : DigitsOf(date)) {
        QKeyEvent press(QEvent::KeyPress, digit.unicode(), Qt::NoModifier, digit);
        Type(&press);
    }
}

void TimeField::keyPressEvent(QKeyEvent* event)
{
    const bool isBack = event->key() == Qt::Key_Backspace;
    const bool isTyped = !event->text().isEmpty() && event->text()[0].isPrint();
    if (!isTyped && !isBack) return QDateTimeEdit::keyPressEvent(event);

    if (Place() != m_left) {
        m_typed.clear();
        m_before.clear();
    }
    if (m_before.size() == m_typed.size()) m_before << (IsFull() ? text() : textFromDateTime(dateTime()));
    if (isBack)
        m_typed.chop(1);
    else
        m_typed += event->text()[0];
    Type(event);
    TakeDate();
    m_left = Place();
}

void TimeField::focusInEvent(QFocusEvent* event)
{
    m_left = {};
    QDateTimeEdit::focusInEvent(event);
}
