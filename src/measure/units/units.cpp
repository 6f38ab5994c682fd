/*
 * Holds the built-in units and turns lengths, points and angles into text. The format methods make
 * the number; the append methods put a unit behind a finished text. The labels rely on the pixel
 * standing first in the table, and the arrays for angles on the order of AngleUnit.
 */
#include "measure/units/units.h"

#include "base/text.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/sizetext.h"

#include <numbers>

using namespace Qt::StringLiterals;

namespace {

constexpr double kEpsilon = std::numeric_limits<double>::epsilon(); // lengths below it count as none

constexpr struct {
    const char* name;
    const char* abbreviation;
    double factor;
} kBuiltIn[] = {
    {"ids_pixel", "ids_abbrpx", -1},
    {"ids_m", "ids_abbrm", 1},
    {"ids_cm", "ids_abbrcm", 100},
    {"ids_mm", "ids_abbrmm", 1000},
    {"ids_um", "ids_abbrum", 1e6},
    {"ids_nm", "ids_abbrnm", 1e9},
    {"ids_pm", "ids_abbrpm", 1e12},
    {"ids_in", "ids_abbrin", 39.37007874015748},
    {"ids_mil", "ids_abbrmil", 39370.07874015748},
    {"ids_ang", "ids_abbrang", 1e10},
};

// Finds how many decimals are left without the zeros and formats the value anew with those. So
// 2.50 becomes 2.5 and 10.00 becomes 10: the loop ends when no decimals are left, before it
// reaches the zeros of the whole part.
QString TrimTrailingZeros(double value, int decimals)
{
    const QString digits = QString::number(value, 'f', decimals);
    qsizetype end = digits.size();
    while (decimals > 0 && digits[end - 1] == u'0')
        --end, --decimals;
    return NumberToText(value, decimals);
}

} // namespace

UnitTable::UnitTable()
{
    for (const auto& row : kBuiltIn)
        units.push_back({true, row.factor, glossan_string(row.name), glossan_string(row.abbreviation)});
}

double UnitTable::AngleFactor() const
{
    constexpr double kFactors[] = {1, 180 / std::numbers::pi, std::numbers::inv_pi};
    return kFactors[int(angleUnit)];
}

QString UnitTable::FormatNumber(double value) const
{
    return NumberToText(value, decimals);
}

QString UnitTable::FormatPoint(double x, double y) const
{
    // Each number by itself, too: the digits of Arabic would pull the second one before the first.
    return LeftToRight(u'(' + JoinNumbers({LeftToRight(FormatNumber(x)), LeftToRight(FormatNumber(y))}) + u')');
}

QString UnitTable::FormatUnitValue(double metres, int unit) const
{
    const double factor = units[size_t(unit < 0 ? currentUnit : unit)].factor;
    // Written as negations so that NaN gives an empty text, too.
    if (!(factor > kEpsilon) || !(metres > kEpsilon)) return {};
    const double value = metres * factor;
    // Below 1, the decimals count from the first digit that isn't 0.
    int places = std::max(2, decimals);
    // For 2.34e-6 m in mm with 2 decimals, the value is 0.00234: three rounds raise places from 2
    // to 5 and power to 1000, which shows 0.00234 instead of 0.00.
    double power = 1;
    for (; value * power + kEpsilon < 1; power *= 10)
        ++places;
    // The addition lifts a value that binary storage left just below a rounding edge; it shrinks
    // with power to stay unseen in small values.
    return TrimTrailingZeros(value + kEpsilon / power, places);
}

QString UnitTable::AppendUnitLabel(const QString& text, bool calibrated) const
{
    if (!showUnit) return text;
    const LengthUnit& unit = calibrated ? Current() : units.front();
    return text + (unitSpacing ? u" "_s : QString()) + (unit.abbreviation.isEmpty() ? unit.name : unit.abbreviation);
}

QString UnitTable::AppendAreaUnitLabel(const QString& text, bool calibrated) const
{
    // AppendUnitLabel gives the bare text while showUnit is off, so the square has to be held back
    // here as well.
    return showUnit ? AppendUnitLabel(text, calibrated) + glossan_string("ids_square") : text;
}

QString UnitTable::AppendAngleUnitSymbol(const QString& text) const
{
    constexpr const char* kSymbols[] = {"ids_anglesym0", "ids_anglesym1", "ids_anglesym2"};
    return showUnit ? text + glossan_string(kSymbols[int(angleUnit)]) : text;
}
