#pragma once

#include "view/viewlayer.h"

#include <QLineF>

// How the ends of the line are marked: by small boxes, or by lines across the image that make an H of it.
enum class EndPointStyle { Normal, H };

// The line by which an image is calibrated. The mouse drags its ends. It begins across the middle of what is visible.
class CalibrationLayer : public ViewLayer {
    Q_OBJECT
public:
    explicit CalibrationLayer(const CScopeView& view);

    const QLineF& Line() const { return m_line; } // in image pixels
    void SetLabel(const QString& label);          // stands above the line
    void SetStyle(EndPointStyle style);

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override;
    bool MouseMove(const LayerMouse& mouse) override;
    bool MouseRelease(const LayerMouse& mouse) override;
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    void OnSourceChanged(SourceChange change) override;
    void Abort() override;

signals:
    void LineChanged();
    void Placed(); // an end has been dragged

private:
    enum End { None, First, Second };
    End EndAt(QPointF client) const;
    void SetLine(const QLineF& line);
    void PlaceLine();
    void PaintEnds(QPainter& painter, const QLineF& line) const;

    const CScopeView& m_view;
    QLineF m_line, m_before; // m_before: where it was before the drag
    End m_dragged = None;
    QString m_label;
    EndPointStyle m_style = EndPointStyle::Normal;
};
