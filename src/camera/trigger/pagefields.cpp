#include "camera/trigger/pagefields.h"

#include "platform/glossan/glossan.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QLineEdit>

QComboBox* MakeKeyList(const char* name, std::initializer_list<const char*> keys)
{
    auto* list = new QComboBox;
    list->setObjectName(name);
    for (const char* key : keys)
        list->addItem(glossan_string(key));
    return list;
}

CNumEdit* MakeWholeField(const char* name, int minimum, int maximum, int maxLength, const QString& whenEmpty)
{
    auto* field = new CNumEdit(minimum, maximum, CNumEdit::Policy::Refuse);
    field->setObjectName(name);
    field->SetFailureKeys("ids_outofrange", "ids_inputv");
    AllowEmpty(field, maxLength, whenEmpty);
    return field;
}

void AllowEmpty(CNumEdit* field, int maxLength, const QString& whenEmpty)
{
    auto* line = field->findChild<QLineEdit*>();
    line->setMaxLength(maxLength);
    line->setPlaceholderText(whenEmpty);
    field->SetText({});
}

std::optional<double> CommitUnlessEmpty(CNumEdit* field)
{
    return field->IsEmpty() ? std::nullopt : std::optional(field->Commit());
}
