#pragma once

#include "count/manualclass.h"
#include "view/viewlayer.h"

// The classes and marks of one image. They are shown, and clicks place or erase them, only while the dialog is
// attached.
class ManualCountLayer : public ViewLayer {
    Q_OBJECT
public:
    // What a click does. It belongs to the dialog, and goes with it from image to image.
    struct Tool {
        int currentClass = -1; // none
        bool erase = false;
        bool showSequence = false;
    };

    explicit ManualCountLayer(CScopeView& view);

    CScopeView& View() const { return m_view; }
    bool IsAttached() const { return m_tool.has_value(); }
    void SetTool(std::optional<Tool> tool); // none: detached

    CountManualClasses classes;
    bool isExported = true; // as the marks are now; they aren't saved with the image
    // Of those outside the region of a live picture nothing is exported, and they come back.
    void MarkExported();
    bool MayLoseMarks(const CountManualClass& markClass) const;

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override;
    bool MouseDoubleClick(const LayerMouse& mouse) override { return MousePress(mouse); }
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    void OnImageMoved(const QTransform& moved) override;
    bool MayEdit() const override { return !IsAttached(); }
    QString LossBy(ViewEnd end, const QList<CScopeView*>&) const override;

signals:
    void MarksChanged();

private:
    bool TakesClicks() const { return m_tool && (m_tool->erase || size_t(m_tool->currentClass) < classes.size()); }
    void AddMark(QPointF image);
    void EraseMark(QPointF client);

    CScopeView& m_view;
    std::optional<Tool> m_tool;
};
