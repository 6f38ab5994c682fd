#include "widgets/decimalkey.h"

#include "base/text.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QWidget>

namespace {
bool IsDecimalKey(const QKeyEvent& key)
{
    return key.modifiers().testFlag(Qt::KeypadModifier) && (key.key() == Qt::Key_Period || key.key() == Qt::Key_Comma);
}

class DecimalKeyFilter : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* field, QEvent* event) override
    {
        if (event->type() != QEvent::KeyPress) return false;
        const auto& key = static_cast<const QKeyEvent&>(*event);
        if (!IsDecimalKey(key) || key.text() == DecimalSeparator()) return false;
        QKeyEvent localized(key.type(), key.key(), key.modifiers(), DecimalSeparator(), key.isAutoRepeat());
        QCoreApplication::sendEvent(field, &localized);
        return true;
    }
};
} // namespace

void LocalizeDecimalKey(QWidget* field)
{
    field->installEventFilter(new DecimalKeyFilter(field));
}
