#pragma once

#include "measure/objects/geometry.h"
#include "measure/objects/intensity.h"
#include "measure/objects/scene.h"
#include "measure/objects/values.h"

#include <QByteArray>
#include <QTransform>
#include <atomic>
#include <memory>

class ByteReader;
class ByteWriter;
class ShapePainter;

// A handle of a selected object.
struct ObjectHandle {
    QPointF place;
    int xOf = -1, yOf = -1; // the points whose x and y the handle moves; both -1: it moves its whole part
    int part = 0;
    Qt::CursorShape cursor = Qt::SizeAllCursor;
};

// A text beside an object.
struct LabelSpot {
    enum Place { Below = 1, Above = 4, Beside = 7 }; // of the anchor, always to its right

    QPointF anchor; // image pixels, before the offset by which the user has moved it
    Place place = Above;
    int offset = 0;       // which of the object's labelOffsets moves it
    LabelItems items = 0; // the items that this text can show
    QString text;         // a text instead of the values
};

// The geometry of an object, for commands that work on the image beneath it. Image pixels.
struct ShapeInfo {
    ShapeKind shapeKind = ShapeKind::None; // it has no shape to offer
    QString name;
    std::vector<QPoint> points, innerPoints; // innerPoints: the inner ring of a shape with two
    std::vector<QPointF> centers;            // of a circle, an annulus or two circles
    double radius = 0;                       // of the second circle, where there are two
};

// Moves the offsets of labels when the image is resized or turned. Offsets are whole pixels: each is computed from the
// original one, so that undoing a resize restores them exactly.
class OffsetMoves {
public:
    void Apply(std::span<QPoint> offsets, const QTransform& moved);

private:
    std::vector<QPoint> m_first, m_result;
    QTransform m_all;
};

// An object that is drawn on an image to measure or to annotate something. All its coordinates are image pixels. It
// knows its points and its appearance; the layer that owns it, the selection and the tools are outside.
//
// A new kind of object is a row in MobjKinds, a class with what differs, and what its label can show.
class Mobj {
public:
    static constexpr int kMaxCoordinate = 1 << 27; // beyond any image; nobody has to fear an overflow

    Mobj(const ObjectScene& scene, MeasureMode mode); // with the look of its type
    virtual ~Mobj() = default;
    Mobj(const Mobj&) = delete;

    const ObjectScene& Scene() const { return m_scene; }
    const MobjKind& Kind() const { return *m_kind; }
    MeasureMode GetMeasureMode() const { return m_kind->mode; }
    ShapeKind GetShapeKind() const { return m_kind->shapeKind; }

    // While it is drawn: the last point follows the mouse until a click fixes it. AddPoint says whether more are
    // needed. Shift and Ctrl keep lines straight.
    virtual void Begin(QPoint at);
    virtual void TrackPoint(QPoint to, Qt::KeyboardModifiers keys);
    virtual bool AddPoint(QPoint at, Qt::KeyboardModifiers keys);
    // The user wants no more points: the one that follows the mouse goes.
    enum class DrawingEnd { Finished, GoesOn, TooFew };
    virtual DrawingEnd RemoveLastPoint() { return DrawingEnd::TooFew; }
    virtual bool IsComplete() const; // has all points that its values need

    // Its handles: one for every point, unless it says otherwise.
    virtual std::vector<ObjectHandle> GetHandles() const;
    virtual QRectF GetHandleRect(const ObjectHandle& handle) const; // in which it can be caught
    int GetHandleAt(QPointF at) const;                              // -1: none

    // Changes of a finished object. They stay inside the image, unless it lies outside already. True: something moved.
    void StoreReferenceLine(); // remembers the points for drags that change more than one
    virtual bool DragHandle(int handle, QPoint to, Qt::KeyboardModifiers keys);
    QPoint ClampMoveOffset(QPoint offset, int part = -1) const; // limits a move to the image; -1: of all parts
    bool MoveBy(QPoint offset);
    virtual bool MovePart(int part, QPoint offset);
    virtual void Transform(const QTransform& moved); // without a limit, as when the image is cropped or turned
    bool SetPointFromSheet(int point, QPoint to);    // one coordinate was typed; point: its index in the sheet

    // Hit tests. part: what a drag with Ctrl moves alone, -1 for none.
    virtual bool HitTest(QPointF at) const = 0;
    virtual int HitTestPart(QPointF) const { return -1; }
    virtual bool MovesAlone(int /*part*/) const { return false; } // without Ctrl too
    virtual bool IsInsideRect(const QRectF& rect) const;          // all its points
    virtual QRectF Extent() const;                                // what it may cover, without its labels

    virtual void Draw(ShapePainter& painter) const = 0;
    virtual std::vector<LabelSpot> GetLabels() const { return {}; }

    virtual ShapeInfo FillShapeInfo() const;
    MeasuredValues GetValues() const;                                        // in the current unit
    const std::optional<IntensityStats>& GetIntensityStats() const;          // kept until Refresh
    bool HasMeasuredIntensity() const { return m_intensity && GetRegion(); } // since the last Refresh
    void Refresh();                                                          // after a change: drops the cached values
    void InvalidateIntensity() { m_intensity.reset(); }                      // the pixels beneath it changed
    void MarkChanged();                                                      // its tool has finished it
    uint64_t Revision() const { return m_revision; } // of its values; no other object has the same

    void SaveRecord(ByteWriter& blob, QPoint origin = {}) const; // with its places counted from there

    const std::vector<QPoint>& Points() const { return m_points; }
    QString GetDisplayName() const; // its own, or the automatic one; empty: none

    const uint64_t id = ++s_last; // no other object ever has the same
    ObjectLook look;
    QString name; // at most 63 characters; empty: none
    QRgb labelColor;
    std::array<QPoint, 3> labelOffsets{}; // by which the user has moved its labels
    std::vector<QByteArray> labelKeys;    // own measures that its label shows

    // Kept by the layer and the tools.
    int number = 0;        // among those with the same prefix
    int listRow = -1;      // of the measurement list, that stands for it
    bool finished = false; // the user has finished drawing it
    bool selected = false;
    bool isBeingEdited = false; // drawn or dragged right now

protected:
    virtual void Measure(MeasuredValues& values) const = 0; // in pixels
    virtual std::optional<ObjectRegion> GetRegion() const { return std::nullopt; }
    virtual int PartOf(int /*point*/) const { return 0; }
    virtual bool IsInPart(int point, int part) const { return PartOf(point) == part; } // parts may overlap

    // Called after points changed, to update what depends on them: parallels, perpendiculars, fitted curves. moved: the
    // point that was dragged, -1 for all together.
    virtual void ApplyConstraints(int /*moved*/, Qt::KeyboardModifiers) {}

    virtual void SetTypedPoint(int point, QPoint to); // the point may be one that is derived, behind the others

    // Write and read the part of the record that is special to this class; record.h has helpers. Load throws a Failure
    // for invalid data.
    virtual void Save(ByteWriter& record, QPoint origin) const = 0;
    virtual void Load(ByteReader& record, int version, size_t size) = 0;

    // The two corners in the shared part. Some kinds have their points there and nowhere else: they take them from
    // m_corners when they load.
    virtual std::array<QPoint, 2> Corners() const { return m_corners; }
    std::array<QPoint, 2> m_corners;

    void SetKind(ObjectClass objectClass, int subtype); // of a record; throws a Failure when there is none
    void SetKind(MeasureMode mode);                     // where the subtype alone doesn't tell it
    QPoint ClampToImage(QPoint point) const;            // brought into the image

    // Constrains the last point: with Shift, its side becomes vertical or perpendicular to the side before; with Ctrl,
    // horizontal or a continuation of that.
    QPoint ConstrainPoint(QPoint to, Qt::KeyboardModifiers keys) const;
    HitMargins Margins() const { return {look.pen.width / 2, m_scene.HitTolerance()}; }

    std::vector<QPoint> m_points;
    std::vector<QPoint> m_dragStart; // the points when a drag began

private:
    friend std::unique_ptr<Mobj> CreateMobjFromRecord(ByteReader& blob, int version, const ObjectScene& scene);
    void LoadBase(ByteReader& record, int version);
    bool MovesFreely() const;
    bool Translate(QPoint offset, int part); // -1: all
    const ObjectScene& m_scene;
    const MobjKind* m_kind;
    mutable std::optional<std::optional<IntensityStats>> m_intensity;
    inline static std::atomic<uint64_t> s_last = 0; // id or revision of any object
    uint64_t m_revision;

    // How the image has moved since the points were last edited. Points are whole pixels: each is computed from the
    // original one, so that undoing a resize restores them exactly.
    struct Moves {
        MeasureMode mode{};
        std::vector<QPoint> points{}, result{};
        QTransform all{};
    } m_moves;
    OffsetMoves m_labelMoves;
};

std::unique_ptr<Mobj> MakeMobj(const ObjectScene& scene, MeasureMode mode);

// Reads an object and the frame of its record. Throws a Failure for an incomplete or damaged one.
std::unique_ptr<Mobj> CreateMobjFromRecord(ByteReader& blob, int version, const ObjectScene& scene);
