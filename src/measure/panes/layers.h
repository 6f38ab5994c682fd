#pragma once

#include "measure/document/measuredoc.h"

class QWidget;

// What the user does with layers, in the pane and in the menu. Each asks what it has to know, and does nothing when he
// thinks better of it.
QString BackgroundLayerName(); // of the image itself
void PromptNewLayer(QWidget* parent, CMeasureDoc& doc);
void PromptRenameLayer(QWidget* parent, CMeasureDoc& doc, int layer);
void PromptRemoveLayer(QWidget* parent, CMeasureDoc& doc, int layer);
void PromptClearLayers(QWidget* parent, CMeasureDoc& doc);
void PromptClearObjects(QWidget* parent, CMeasureDoc& doc);
