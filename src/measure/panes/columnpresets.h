#pragma once

#include "base/presets.h"

class CustomDefinitions;
class QMenu;
class QWidget;

// The layouts of the measurement list that the user has saved under a name.
class ColumnPresets {
public:
    explicit ColumnPresets(CustomDefinitions& definitions);
    void FillMenu(QMenu& menu, QWidget* parent); // its items work as long as this lives

private:
    CustomDefinitions& m_definitions;
    PresetStore m_store;
};
