/*
 * Asks the user before layers are added, renamed, removed or cleared, and then calls the document.
 * A single layer is given by its index, which LayerAt checks against the present list.
 */
#include "measure/panes/layercommands.h"

#include "measure/panes/layerdlgs.h"
#include "platform/glossan/glossan.h"
#include "widgets/messages.h"

static const CLayer* LayerAt(const CMeasureDoc& doc, int index)
{
    return index >= 0 && index < int(doc.Layers().size()) ? doc.Layers()[size_t(index)].get() : nullptr;
}

void PromptNewLayer(QWidget* parent, CMeasureDoc& doc)
{
    CLayerNameDlg dialog(parent, doc);
    if (dialog.exec() == QDialog::Accepted) doc.AddLayer(dialog.Name());
}

void PromptRenameLayer(QWidget* parent, CMeasureDoc& doc, int layer)
{
    if (!LayerAt(doc, layer)) return;
    CLayerNameDlg dialog(parent, doc, LayerAt(doc, layer)->Name());
    // Looked up again, as the layers may have changed while the dialog was open.
    if (dialog.exec() == QDialog::Accepted && LayerAt(doc, layer)) doc.RenameLayer(layer, dialog.Name());
}

void PromptRemoveLayer(QWidget* parent, CMeasureDoc& doc, int layer)
{
    // For the current layer or an index out of range no question is asked, and RemoveLayer is
    // called directly.
    const CLayer* removable = layer == doc.CurrentIndex() ? nullptr : LayerAt(doc, layer); // else it is refused
    if (!removable || AskYesNo(parent, glossan_string("ids_removelayer", {removable->GetDisplayName()})))
        doc.RemoveLayer(layer);
}

void ClearMeasureDocument(QWidget* parent, CMeasureDoc& doc, bool objectsOnly)
{
    if (!AskYesNo(parent, glossan_string(objectsOnly ? "ids_layerclearobj" : "ids_layerclear"))) return;
    objectsOnly ? doc.ClearObjects() : doc.ClearLayers();
}
