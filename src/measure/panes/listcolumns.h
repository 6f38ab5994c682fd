#pragma once

#include "base/presets.h"

class CPreferencePage;
class CustomDefinitions;
class Measuring;
class QMenu;
class QWidget;
class Shell;

// What the measurement list shows: its page of the measurement options, and the layouts that the user has saved.
inline constexpr const char* kMeasureListPage = "ids_measurelist"; // its title
CPreferencePage* MakeMeasureListPage(Shell& shell, Measuring& measuring);

class ColumnPresets {
public:
    explicit ColumnPresets(CustomDefinitions& definitions);
    void Fill(QMenu& menu, QWidget* parent); // works as long as this lives

private:
    CustomDefinitions& m_definitions;
    PresetStore m_store;
};
