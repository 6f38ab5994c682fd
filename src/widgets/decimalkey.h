#pragma once

class QWidget;

// Has the decimal key of the number pad type the decimal sign of the user's language into this field. By most keyboard
// layouts it is a point, which is refused as a thousands separator where the sign is a comma. The other point and comma
// type it where no key has it.
void LocalizeDecimalKey(QWidget* field);
