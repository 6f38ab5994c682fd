#pragma once

#include "view/viewlayer.h"

#include <QTimer>

class LiveCamera;

// Shows the state of the camera's autofocus over the live picture and, for three seconds, the cell of its focus grid
// that was clicked. The other layers and the view get the click, too.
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

QString FocusValueText(const LiveCamera& camera); // empty when there is none

// The index of the cell at a point, row by row; -1 without a grid. Where the picture can't be divided evenly, the last
// column and row are larger.
int LiveGridCellFromPoint(QPoint point, QSize picture, QSize grid);
