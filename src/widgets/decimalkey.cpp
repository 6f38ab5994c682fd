/*
 * Makes the decimal key type the separator of the user's language. A filter on the field swallows
 * the key press and sends a new one with the right text in its place.
 */
#include "widgets/decimalkey.h"

#include "base/text.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {
bool IsDecimalKey(const QKeyEvent& key)
{
    const bool isPointOrComma = key.key() == Qt::Key_Period || key.key() == Qt::Key_Comma;
    const bool hasOwnKey = DecimalSeparator() == "."_L1 || DecimalSeparator() == ","_L1; // not so in Arabic
    // With a comma as separator, the point on the keypad types a comma while that of the main keys
    // stays a point. With another separator, the main keys are converted too.
    return isPointOrComma && (key.modifiers().testFlag(Qt::KeypadModifier) || !hasOwnKey);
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
        // The new event passes through this filter again; it gets through because its text now
        // equals the separator, which ends the recursion.
        QCoreApplication::sendEvent(field, &localized);
        return true;
    }
};
} // namespace

void LocalizeDecimalKey(QWidget* field)
{
    // The field is the filter's parent and deletes it.
    field->installEventFilter(new DecimalKeyFilter(field));
}
