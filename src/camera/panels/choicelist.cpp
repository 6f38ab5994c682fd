/*
 * Pairs a label with a combo box whose entries carry int values, and reports the value of an entry
 * that the user picks.
 */
#include "camera/panels/choicelist.h"

#include "base/failure.h"
#include "camera/equalcolumns.h"

#include <QComboBox>
#include <QLabel>

CChoiceList::CChoiceList(const QString& name, const Items& items, std::function<void(int)> chosen)
    : m_list(new QComboBox)
{
    auto* layout = new EqualColumns(this); // so that the lists of a panel line up
    layout->addWidget(new QLabel(name));
    layout->addWidget(m_list);
    SetItems(items);
    // activated isn't sent when code sets the row, so SetItems and ShowValue don't call chosen.
    connect(m_list, &QComboBox::activated, this,
            [this, chosen = std::move(chosen)] { Guarded([&] { chosen(Value()); }); });
}

void CChoiceList::SetItems(const Items& items)
{
    m_list->clear();
    for (const auto& [value, text] : items)
        m_list->addItem(text, value);
}

void CChoiceList::ShowValue(OptionValue value)
{
    m_list->setCurrentIndex(std::max(0, m_list->findData(int(value))));
}

int CChoiceList::Value() const
{
    // An empty list gives 0.
    return m_list->currentData().toInt();
}
