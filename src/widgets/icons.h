#pragma once

#include <QIcon>
#include <QPalette>

class QWidget;

bool IsDark(const QPalette& palette = {}); // else that of the program's windows

// An icon by name: one of the program's own, from resources/icons, or one of the icon theme. It fits the light or dark
// colours of the windows.
QIcon ProgramIcon(const char* name);

// A patch of colour with a frame that suits the widget.
QIcon ColorSwatch(const QColor& color, const QWidget& widget, QSize size);
