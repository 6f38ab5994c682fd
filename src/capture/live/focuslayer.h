#pragma once

#include "view/viewlayer.h"

#include <QTimer>

class LiveCamera;

// What a camera that focuses by itself shows over the live picture: how far it is with that, and for three seconds the
// cell of its focus grid that was clicked. The click is left to the other layers and the view as well.
class FocusLayer : public ViewLayer {
public:
    FocusLayer(const CScopeView& view, LiveCamera& camera);
    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override;

private:
    void DrawSelectedGridCell(QPainter& painter, const ViewMap& map) const;
    void DrawFocusValue(QPainter& painter) const;

    const CScopeView& m_view;
    LiveCamera& m_camera;
    int m_gridCell = -1;
    QTimer m_highlight;
};

QString FocusValueText(const LiveCamera& camera); // empty: there is nothing to tell

// Cells count row by row; what is left over at the right and the bottom belongs to the last ones. -1: there is no grid.
int LiveGridCellFromPoint(QPoint point, QSize picture, QSize grid);
