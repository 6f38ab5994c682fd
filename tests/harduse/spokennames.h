#pragma once

#include <QStringList>
#include <QWidget>

// The visible controls that a screen reader couldn't tell apart, as they have no name or no role.
QStringList NamelessControls(const QWidget& window);
