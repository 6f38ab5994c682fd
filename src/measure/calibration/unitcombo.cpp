#include "measure/calibration/unitcombo.h"

#include "widgets/decimalkey.h"

using namespace Qt::StringLiterals;

CUnitCombo::CUnitCombo(const UnitTable& table, QWidget* parent)
    : QComboBox(parent), m_units(table.units.begin() + 1, table.units.end())
{
    for (const LengthUnit& unit : m_units)
        addItem(u"%1 (%2)"_s.arg(unit.name, unit.abbreviation));
}

void CUnitCombo::Select(const QString& abbreviation)
{
    int found = -1;
    for (size_t i = 0; i < m_units.size(); ++i)
        if (m_units[i].abbreviation == abbreviation) found = int(i);
    setCurrentIndex(found);
}

const LengthUnit* CUnitCombo::Unit() const
{
    return currentIndex() < 0 ? nullptr : &m_units[size_t(currentIndex())];
}

QComboBox* MakeMagnificationCombo(const QString& text)
{
    auto* combo = new QComboBox;
    combo->setEditable(true);
    combo->setInsertPolicy(QComboBox::NoInsert);
    combo->setCompleter(nullptr);
    LocalizeDecimalKey(combo);
    combo->addItems({u"4X"_s, u"10X"_s, u"20X"_s, u"40X"_s, u"100X"_s});
    combo->setEditText(text);
    return combo;
}
