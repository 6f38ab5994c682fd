#pragma once

class CMeasureDoc;
class QWidget;

// What the user does with layers, in the pane and in the menu. Each asks first, and does nothing when cancelled.
void PromptNewLayer(QWidget* parent, CMeasureDoc& doc);
void PromptRenameLayer(QWidget* parent, CMeasureDoc& doc, int layer);
void PromptRemoveLayer(QWidget* parent, CMeasureDoc& doc, int layer); // throws a Failure for the current one
void ClearMeasureDocument(QWidget* parent, CMeasureDoc& doc, bool objectsOnly);
