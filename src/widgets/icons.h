#pragma once

#include <QIcon>

// An icon by name: one of the program's own, from resources/icons, or one of the icon theme. It fits the light or dark
// colours of the windows.
QIcon ProgramIcon(const char* name);
