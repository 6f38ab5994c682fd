#pragma once

#include <QString>

// A number with a fixed count of decimals, 0 to 6.
class FixedDecimal {
public:
    FixedDecimal(double value, int decimals);                                // halves round away from zero
    void operator-=(const FixedDecimal& other) { m_value -= other.m_value; } // of the same decimals
    double ToDouble() const { return double(m_value) / double(m_unit); }
    QString ToText() const; // with ".", whatever the locale

private:
    int m_decimals;
    int64_t m_unit, m_value;
};

// Shares that add up to exactly the whole at the decimals shown: what rounding leaves over is in the remainder.
class PercentShares {
public:
    PercentShares(double whole, int decimals) : m_decimals(decimals), m_remainder(whole, decimals) {}
    FixedDecimal Take(double share);
    const FixedDecimal& Remainder() const { return m_remainder; }

private:
    int m_decimals;
    FixedDecimal m_remainder;
};
