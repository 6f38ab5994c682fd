#pragma once

#include "measure/units/units.h"

#include <QComboBox>

// A choice among the units that have a length, such as "Micrometer (µm)".
class CUnitCombo : public QComboBox {
    Q_OBJECT
public:
    explicit CUnitCombo(const UnitTable& table, QWidget* parent = nullptr);
    void Select(const QString& abbreviation);        // nothing is selected when no unit has it
    int Index() const { return currentIndex() + 1; } // in the table; 0 when nothing is selected
    const LengthUnit* Unit() const;

private:
    std::vector<LengthUnit> m_units;
};

// A box to type or choose the name of a magnification, such as "10X".
QComboBox* MakeMagnificationCombo(const QString& text);
