/*
 * Carries out the user's layer commands: each function asks for a name or a confirmation and then
 * calls the document, or returns without touching it. New and renamed layers share one name
 * prompt, which also deals with names already in use.
 */
#include "measure/panes/layers.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"

using namespace Qt::StringLiterals;

namespace {

// A name may stand twice, but hardly anybody wants that.
std::optional<QString> AskLayerName(QWidget* parent, const CMeasureDoc& doc, const QString& present)
{
    const std::optional<QString> name = AskName(parent, {.title = glossan_string("ids_layer"),
                                                         .label = u"&Name:"_s,
                                                         .text = present,
                                                         .maxLength = CLayer::kMaxNameLength,
                                                         .required = false});
    // An unchanged name counts as a cancel. For a new layer the present name is empty, so an empty
    // answer would end here as well.
    if (!name || *name == present) return std::nullopt;
    // The image's own name counts as taken too, though no layer holds it.
    const bool isKnown = *name == BackgroundLayerName() ||
                         std::ranges::any_of(doc.Layers(), [&](const auto& layer) { return layer->Name() == *name; });
    // An empty name is accepted without a question, however many layers have none.
    const bool isWanted = name->isEmpty() || !isKnown || AskYesNo(parent, glossan_string("ids_layersamename", {*name}));
    return isWanted ? name : std::nullopt;
}

} // namespace

QString BackgroundLayerName()
{
    return glossan_string("ids_layerbackground");
}

void PromptNewLayer(QWidget* parent, CMeasureDoc& doc)
{
    if (const auto name = AskLayerName(parent, doc, {})) doc.AddLayer(*name);
}

void PromptRenameLayer(QWidget* parent, CMeasureDoc& doc, int layer)
{
    // The stored name is offered, not the display name. at() throws for an index out of range,
    // such as -1 for the image.
    if (const auto name = AskLayerName(parent, doc, doc.Layers().at(size_t(layer))->Name()))
        doc.RenameLayer(layer, *name);
}

void PromptRemoveLayer(QWidget* parent, CMeasureDoc& doc, int layer)
{
    const QString name = doc.Layers().at(size_t(layer))->GetDisplayName();
    // For the current layer the question is skipped and RemoveLayer decides at once.
    if (layer == doc.CurrentIndex() || AskYesNo(parent, glossan_string("ids_removelayer", {name})))
        doc.RemoveLayer(layer);
}

void PromptClearLayers(QWidget* parent, CMeasureDoc& doc)
{
    if (AskYesNo(parent, glossan_string("ids_layerclear"))) doc.ClearLayers();
}

void PromptClearObjects(QWidget* parent, CMeasureDoc& doc)
{
    if (AskYesNo(parent, glossan_string("ids_layerclearobj"))) doc.ClearObjects();
}
