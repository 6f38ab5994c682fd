#pragma once

#include "measure/document/blob.h"
#include "measure/panes/measuring.h"
#include "measure/panes/toolactionview.h"
#include "view/save/exportoptionsdlg.h"

class Shell;
enum class CapturedMeasurements;

// The measurements on an image window. It shows them, keeps them with the image and its copies, and gives mouse and
// keys to the tool that the user has chosen.
class MeasureLayer : public LabelledLayer, public MeasureHost {
    Q_OBJECT
public:
    MeasureLayer(Shell& shell, CScopeView& view, Measuring& measuring);
    ~MeasureLayer() override;

    CMeasureDoc& Document() { return m_doc; }
    void Measure(MeasureMode mode);             // selects the tool that the mouse uses from now on
    void MeasureCustom(const QByteArray& type); // the same with one of the user's own kinds of objects
    void Import(const QByteArray& blob);        // replaces the measurements; throws a Failure

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool HasSavedMarks() const override;
    bool HasMeasurements() const override { return m_doc.GetObjectCount() > 0; }
    void AddInfo(ImageInfo& info, const QTransform& toPicture, QSize picture) const override;
    QString CalibrationName() const override { return m_doc.Scene().calibration; }

    bool MousePress(const LayerMouse& mouse) override;
    bool MouseMove(const LayerMouse& mouse) override;
    bool MouseRelease(const LayerMouse& mouse) override;
    bool MouseDoubleClick(const LayerMouse& mouse) override;
    bool KeyPress(QKeyEvent* event) override;
    void KeyRelease(QKeyEvent* event) override { FollowModifiers(*event); }
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    bool TakesEdit(EditAction action) const override;
    QString PasteHint() const override;
    void Edit(EditAction action) override;

    void OnSourceChanged(SourceChange change) override;
    void OnImageMoved(const QTransform& moved) override { m_doc.OffsetObjects(moved); }
    void OnViewChanged() override;
    void Abort() override;
    bool MayClose() override;

private:
    void OnDocumentChanged(const MeasureChange& change);
    void DrawStatic(QPainter& painter, const ViewMap& map);
    void Repaint() override { emit ViewLayer::Repaint(); }
    void Beep() override;
    bool Ask(const char* question) override;
    bool MayDelete(bool asks) override;
    QCursor DrawingCursor() override;
    void Edit(Mobj& object) override;

    bool IsOn() const;
    bool IsImageCurrent() const;
    bool KeepsAs(CapturedMeasurements way) const;
    void MakeTool();
    void AfterToolEvent();
    void UpdateToolActionView();
    bool FollowModifiers(const QKeyEvent& event); // false: another key
    void OnEscape();                              // goes back by one step: the tool, the selection, measuring
    void LoadAttached();
    void AttachPixels();
    void ShareScale();
    void DiscardObjects();
    void WriteLog();
    QString CalibrationName(double scale) const;
    QByteArray MakeMeasurementBlob(const QTransform& toPicture, QSize picture, BlobContent content) const;

    Shell& m_shell;
    CScopeView& m_view;
    Measuring& m_measuring;
    CMeasureDoc m_doc;
    std::unique_ptr<CTool> m_tool;
    ToolActionView m_actionView;
    ToolMouse m_mouse;           // as last seen
    bool m_isPressed = false;    // its left button, on this image
    bool m_isLogged = false;     // at its end
    bool m_isUnreadable = false; // the stored measurements, which are kept until something is drawn

    // With thousands of objects, drawing them all takes longer than the mouse needs for its next step: while it moves
    // some of them, or a rubber band, the picture of the others is kept.
    QImage m_staticPicture;
    std::vector<const Mobj*> m_moving; // the objects that aren't in that picture
};

CMeasureDoc* CurrentMeasureDoc(Shell& shell); // of the image in front, which the panes show; null: there is none
