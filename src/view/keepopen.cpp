/*
 * Holds a window open for the lifetime of an object: a layer that paints nothing answers MayClose
 * with false until the destructor removes it.
 */
#include "view/keepopen.h"

#include "view/scopeview.h"

namespace {
class KeepOpenLayer : public ViewLayer {
public:
    KeepOpenLayer() : ViewLayer(LayerOrder::Grid) {}
    void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}
    bool MayClose() override { return false; }
};
} // namespace

KeepOpen::KeepOpen(CScopeView& view) : m_view(view), m_layer(view.AddLayer<KeepOpenLayer>()) {}

KeepOpen::~KeepOpen()
{
    m_view.RemoveLayer(m_layer);
}
