#pragma once

#include "measure/document/selection.h"

#include <QFont>
#include <QObject>
#include <QSet>

class ShapePainter;

enum class MeasureChangeKind {
    Loaded,  // the whole content was replaced or cleared
    Scale,   // calibration, units or number format: all values in units
    Layers,  // one was added, removed, renamed, shown or hidden
    Current, // another layer is the current one
    Order,   // the drawing order
    Added,   // objects
    Removed, // objects
    Values,  // of the objects
    Looks,   // the appearance of the objects; their values are as before
    Selection,
};

// Describes a change to the measurements of an image. Panes need to listen to nothing else.
struct MeasureChange {
    MeasureChangeKind kind;
    int layer = -1;
    std::vector<const Mobj*> objects{}; // empty: any of them
};

// The measurements of one image: layers of objects, which of them are selected, and the scale that turns pixels into
// units. Every change goes through here. Belongs to the window's thread; knows no window.
class CMeasureDoc : public QObject {
    Q_OBJECT
public:
    explicit CMeasureDoc(const MeasureSettings& settings, QObject* parent = nullptr);
    ~CMeasureDoc() override;

    const ObjectScene& Scene() const { return m_scene; }
    void SetImageRect(const QRect& image) { m_scene.image = image; }
    void SetView(double zoom, const QFont& labelFont); // as the screen shows it
    const QFont& LabelFont() const { return m_labelFont; }
    void AttachImage(const PackedDib& image); // whose brightness is measured
    // The same for each new frame of a live picture or video. Only objects whose intensity is shown are refreshed.
    void AttachFrame(QSize size, std::function<PackedDib()> currentFrame);
    void SetCalibrationScale(double pixelsPerMetre, const QString& name);
    // Moves the objects when the image is cropped or turned. Those that end up outside are removed until that is
    // undone.
    void OffsetObjects(const QTransform& moved);
    void OnSettingsChanged(); // units, the way numbers are written, automatic names, own measures

    const std::vector<std::unique_ptr<CLayer>>& Layers() const { return m_layers; }
    CLayer* CurrentLayer() const;
    int CurrentIndex() const { return m_current; }         // -1: none
    void SetCurrentLayer(int index, bool modified = true); // shows it, too
    CLayer& EnsureCurrentLayer(); // creates one if there is none, which doesn't count as a modification
    CLayer& AddLayer(const QString& name = {}, bool modified = true); // which becomes the current one
    void RemoveLayer(int index);                                      // throws a Failure for the current one
    void RenameLayer(int index, const QString& name);
    void ToggleLayerVisible(int index); // the current one is always shown
    void ClearLayers();
    void ClearObjects();
    int GetObjectCount() const;
    bool HasCropped() const;           // outside the image, until more of it is shown again
    bool IsWithin(const QRectF& part); // whether a picture of this part of the image has all objects

    // Whether a table, a report or a picture has all objects as they are now. Of use where no image keeps them.
    bool IsExported() const { return m_exported == m_revision; }
    void MarkExported() { m_exported = HasCropped() ? -1 : m_revision; }
    int Revision() const { return m_revision; } // another one after each modification

    bool Contains(const Mobj& object) const; // for pointers to objects that may have been deleted
    QSet<uint64_t> ObjectIds() const;

    CMeasureSelection& Selection() { return m_selection; }
    const std::vector<Mobj*>& Selected() const { return m_selection.m_objects; }
    ShapeInfo GetSelectedShape() const; // of the first selected object; its kind is None when nothing is selected

    // On top of the others. One that is being drawn may be a member of a custom object, which begins as a copy of the
    // prototype. Unless FinishObject is called for all its members, all of it is removed: when it is abandoned, when
    // one of them is deleted, and when another layer becomes the current one.
    Mobj& AddObjectToCurrentLayer(std::unique_ptr<Mobj> object, bool finished = true,
                                  const MeasureGroup* customObject = nullptr);
    void FinishObject(Mobj& object); // that was being drawn
    void AbandonCustomObject();
    bool HasUnfinishedObject() const;                      // a custom object, or the object that a tool draws
    void DeleteObjects(const std::vector<Mobj*>& objects); // of the current layer

    // The object that a tool draws or drags; null if it was deleted. When another layer becomes the current one, or an
    // object is deleted, the tool is made to let go of its object; an unfinished one is removed.
    Mobj* ToolObject() const { return m_toolObject; }
    Mobj* DrawnObject() const;                           // the same; null if it is finished
    void SetToolObject(Mobj& object, bool edits = true); // edits: the selection changes, and not only a label
    void ForgetToolObject();

    // The order in which they are drawn. A group moves as one.
    enum class Move { BringSelectedToTop, SendSelectedToBottom, MoveSelectedUp, MoveSelectedDown };
    bool CanReorderSelection() const;
    void ReorderSelection(Move move);
    bool CanCombine() const;
    bool CanUncombineSelection() const;
    void CombineSelection(bool combine); // false: uncombines

    // Call this after changing an object by its own operations. While it is being dragged, its values are updated at
    // each move of the mouse.
    void NotifyChanged(const Mobj& object, MeasureChangeKind kind = MeasureChangeKind::Values);

    // Whether the mouse is changing the object. The others stay as they are meanwhile, so that their picture can be
    // cached.
    bool IsBeingEdited(const Mobj& object) const { return object.isBeingEdited || &object == m_toolObject; }
    std::vector<const Mobj*> Moving() const;

    // Into a saved picture it uses the painter's font.
    enum class Part { All, Static, Moving };
    void Draw(ShapePainter& painter, const QRectF& visible, Part part = Part::All, bool withHidden = false) const;

signals:
    void Changed(const MeasureChange& change);
    void Modified(); // there is something new to save. Not emitted before a drawing is finished

private:
    friend class CMeasureSelection;
    friend class MeasureBlob;
    void NotifyMeasurePanes(MeasureChange change, bool modified = true);
    bool CropLayer(CLayer& layer); // true: objects were removed

    ObjectScene m_scene;
    std::vector<std::unique_ptr<CLayer>> m_layers;
    int m_current = -1;
    int m_reserved = 0; // of the file
    CMeasureSelection m_selection{*this};
    Mobj* m_toolObject = nullptr;
    int m_revision = 0;
    int m_exported = 0; // the revision
    QFont m_labelFont;
};
