#pragma once

#include <QDateTime>
#include <QString>
#include <QStringList>
#include <cstdint>
#include <span>

// Replaces the placeholders %1 ... %9 of a text by arguments. Placeholders inside an argument stay as they are. An
// argument without a placeholder is appended on a line of its own, so that a message can name its file or do without.
QString FillPlaces(const QString& text, const QStringList& arguments);

// Numbers as the user writes them, by the language of the system: what is shown, typed or exported as CSV.
QString NumberToText(double value, int decimals);
bool TextToNumber(const QString& text, double* value); // false, and the value as before, when it is no number
QString DecimalSeparator();
QString JoinNumbers(const QStringList& numbers); // "1.5, 2", and "1,5; 2" where the decimal sign is a comma
QString BytesToText(int64_t bytes);              // "12.4 MB"

// a x b / c without overflow, halves rounded away from zero; -1 when c is 0 or the result doesn't fit.
int MulDiv(int a, int b, int c);

int FullYear(int twoDigits); // 26 is 2026, and 65 is 1965

// The time stamps of file names. 0 yymmddHHMMSS, 1 yyyymmddHHMMSS, 2 and 3 the same with "-" between the fields,
// 4 as 1 with milliseconds, others as 3 with "-" and milliseconds.
QString FormatTimestamp(int pattern, const QDateTime& time = QDateTime::currentDateTime());

// A text from before Unicode, as old files have it: Windows-1252, up to its first zero.
QString FromWindows1252(std::span<const uint8_t> bytes);
