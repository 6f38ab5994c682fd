#pragma once

#include <QObject>

// While it exists, labels, message boxes and tips show their texts as they are, also those that Qt makes itself. Qt
// would take a name such as "<img src=file:...>.png" for markup, and open and read what it points at.
class PlainTexts : public QObject {
public:
    PlainTexts();
    bool eventFilter(QObject* watched, QEvent* event) override;
};

// A tip is as wide as its longest line: breaks a text that may be long.
QString WrapTip(const QString& text);
