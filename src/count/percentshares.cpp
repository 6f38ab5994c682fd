/*
 * Does the rounding of shares in whole units of the last decimal, so that subtracting them leaves
 * no floating-point residue.
 */
#include "count/percentshares.h"

#include <cmath>

// The whole part and the fraction are scaled separately: 2.75 at one decimal gives 2 * 10 +
// llround(7.5) = 28, shown as "2.8".
FixedDecimal::FixedDecimal(double value, int decimals)
    : m_decimals(decimals), m_unit(std::llround(std::pow(10, decimals))),
      m_value(int64_t(value) * m_unit + std::llround((value - std::trunc(value)) * double(m_unit)))
{
}

QString FixedDecimal::ToText() const
{
    // Padding guarantees a digit before the point: 5 units at two decimals become "005" and then
    // "0.05".
    QString text = QString::number(std::abs(m_value)).rightJustified(m_decimals + 1, u'0');
    if (m_decimals > 0) text.insert(text.size() - m_decimals, u'.');
    return m_value < 0 ? u'-' + text : text;
}

FixedDecimal PercentShares::Take(double share)
{
    const FixedDecimal rounded(share, m_decimals);
    m_remainder -= rounded;
    return rounded;
}
