/*
 * Turns the text of an angle into signed degrees. ReadDegrees tries the decimal form first and
 * degrees, minutes and seconds only when that fails. Both readers return number and letter apart,
 * and ApplyHemisphereSign then joins them. ParseLatLong adds the check of the range and writes its
 * output only on success.
 */
#include "files/formats/latlong.h"

#include <QRegularExpression>

namespace {
struct Angle {
    double degrees;
    QString letter; // of the hemisphere, may be empty
};

// "12.5S"; what follows the letter doesn't count. A trailing E is the east, not an exponent.
std::optional<Angle> ReadDecimal(const QString& text)
{
    bool isNumber = false;
    if (const double number = text.toDouble(&isNumber); isNumber) return Angle{number, {}};
    // An exponent needs digits after its E, so "1E1S" is 10 with the letter S.
    static const QRegularExpression form(QStringLiteral(R"(^([+-]?(?:\d+\.?\d*|\.\d+)(?:E[+-]?\d+)?)([NSEW]))"),
                                         QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(text);
    if (!match.hasMatch()) return std::nullopt;
    return Angle{match.captured(1).toDouble(), match.captured(2)};
}

// Degrees, minutes and seconds in whole numbers. The sign is that of all three together.
std::optional<Angle> ReadSexagesimal(const QString& text)
{
    // The branch reset (?| numbers the groups alike in all three spellings, so the letter behind
    // is group 6 whichever matched.
    static const QRegularExpression form(
        QStringLiteral(R"x(^([NSEW]?)([+-]?)(\d+)(?|\.(\d+)\.(\d+)|[º°](\d+)'(\d+)"|[º°](\d+)\.(\d+)')([NSEW]?)$)x"),
        QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(text);
    if (!match.hasMatch()) return std::nullopt;
    const QString before = match.captured(1), behind = match.captured(6);
    // A letter may stand on one side only: "N12.30.00S" is refused.
    if (!before.isEmpty() && !behind.isEmpty()) return std::nullopt;
    const double sum =
        match.captured(3).toDouble() + match.captured(4).toDouble() / 60 + match.captured(5).toDouble() / 3600;
    // "-12.30.00" gives -12.5; with the sign on the degrees alone it would be -11.5.
    return Angle{match.captured(2) == u'-' ? -sum : sum, before + behind};
}
} // namespace

std::optional<double> ReadDegrees(const QString& text, bool latitude)
{
    std::optional<Angle> angle = ReadDecimal(text);
    if (!angle) angle = ReadSexagesimal(text);
    if (!angle) return std::nullopt;
    if (!angle->letter.isEmpty() && !ApplyHemisphereSign(angle->degrees, angle->letter.front(), latitude))
        return std::nullopt;
    return angle->degrees;
}

bool ParseLatLong(const QString& text, double* degrees, bool latitude)
{
    const auto read = ReadDegrees(text, latitude);
    if (!read || !(std::abs(*read) <= MaxDegrees(latitude))) return false;
    *degrees = *read;
    return true;
}

bool ApplyHemisphereSign(double& degrees, QChar letter, bool latitude)
{
    const QChar upper = letter.toUpper();
    if (upper == (latitude ? u'S' : u'W')) {
        // "12.5S" and "-12.5S" both give -12.5.
        degrees = -std::abs(degrees);
        return true;
    }
    return upper == (latitude ? u'N' : u'E');
}
