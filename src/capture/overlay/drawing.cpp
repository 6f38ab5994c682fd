/*
 * Turns the bytes of a DXF file into coloured paths and fills. The file is split into records and
 * rid of what is hidden, and the records are then read twice by one DxfReader: first by dxflib
 * through its callbacks, then by AddRecord for hatches, long texts, solids and dimensions. Both
 * passes collect shapes by block, in the coordinates of that block. Finish then places the
 * nameless block and, through its inserts, the others, resolving colours on the way. Input that is
 * broken or grows too large ends in a Failure.
 */
#include "capture/overlay/drawing.h"

#include "base/failure.h"
#include "capture/overlay/dxfcurves.h"
#include "capture/overlay/dxfrecord.h"

#include <QTransform>
#include <cmath>
#include <dl_creationadapter.h>
#include <dl_dxf.h>
#include <numbers>
#include <set>
#include <sstream>

namespace {

constexpr int kByLayer = 256, kWhite = 7;
constexpr int64_t kMaxElements = 2'000'000; // blocks in blocks multiply
constexpr double kDegrees = 180 / std::numbers::pi;

// A block may leave its colours to whoever inserts it. No real colour is transparent.
constexpr QRgb kOfInsert = 0, kOfInsertLayer = 1;

// A true colour wins over the index and is negative when there is none: 0xFF8000 gives 255, 128,
// 0. An index outside 1 to 255 falls back to white.
QRgb DxfColor(int index, int trueColor)
{
    if (trueColor >= 0) return qRgb(trueColor >> 16, trueColor >> 8 & 0xff, trueColor & 0xff);
    const double* color = dxfColors[index > 0 && index < kByLayer ? index : kWhite];
    return qRgb(qRound(color[0] * 255), qRound(color[1] * 255), qRound(color[2] * 255));
}

// What the drawing itself doesn't show: layers that are off or frozen, invisible entities, and the sheet for printing.
void RemoveHidden(std::vector<DxfRecord>& records)
{
    constexpr int kInvisible = 60, kOnSheet = 67, kFrozen = 1;
    std::set<QByteArray> hiddenLayers;
    // The layers are gathered in a pass of their own, so that an entity is hidden wherever its
    // layer stands in the file. A negative colour marks a layer that is off, and bit 1 of the
    // flags one that is frozen.
    for (const DxfRecord& record : records)
        if (record.type == "LAYER" && (record.Integer(62) < 0 || record.Integer(70) & kFrozen))
            hiddenLayers.insert(record.Text(2));
    // Kept outside the lambda and captured by reference, because the state has to pass from one
    // record to the next: vertices and the end of a sequence go with their polyline.
    bool hidden = false;
    std::erase_if(records, [&](const DxfRecord& record) {
        if (record.type == "VERTEX" || record.type == "SEQEND") return hidden; // as the polyline before
        hidden =
            record.type != "BLOCK" && record.type != "ENDBLK" &&
            (record.Integer(kInvisible) == 1 || record.Integer(kOnSheet) == 1 || hiddenLayers.contains(record.Text(8)));
        return hidden;
    });
}

// The records that dxflib reads. It allocates whatever a count asks for, and never gets past a line that is longer than
// its buffer: it sees neither.
std::string CheckedGroups(const std::vector<DxfRecord>& records)
{
    static const QByteArrayList kRead{"SECTION", "ENDSEC", "LAYER",      "BLOCK",   "ENDBLK", "INSERT",
                                      "LINE",    "ARC",    "CIRCLE",     "ELLIPSE", "SPLINE", "TEXT",
                                      "VERTEX",  "SEQEND", "LWPOLYLINE", "POLYLINE"};
    std::string groups;
    for (const auto& [type, values] : records) {
        if (!kRead.contains(type)) continue;
        groups += "0\n" + type.toStdString() + '\n';
        for (const auto& [code, value] : values) {
            // These groups announce how many points or knots follow. A true count can't exceed the
            // number of values in the record, so a spline of 40 values that announces 5000 knots
            // is refused, and so is a negative number or a word.
            if ((type == "LWPOLYLINE" && code == 90) || (type == "SPLINE" && code >= 72 && code <= 74)) {
                bool isCount = false;
                if (value.toUInt(&isCount) > values.size() || !isCount) throw Failure("ids_erropenfile");
            }
            // Values are cut to 500 bytes, which shortens a very long text but leaves numbers
            // whole.
            groups += std::to_string(code) + '\n' + value.trimmed().left(500).toStdString() + '\n';
        }
    }
    return groups + "0\nEOF\n";
}

// Gathers shapes by block in both passes. m_block names the block that is open, and an empty name
// stands for the drawing itself. Vertices, fit points and the spline are held until endEntity
// turns them into a path, so each has to be emptied there before the next entity begins.
class DxfReader : public DL_CreationAdapter {
public:
    void AddRecord(const DxfRecord& record); // each in its turn, once dxflib has read the layers
    Drawing Finish();

    using DL_CreationAdapter::setVariableInt;
    void setVariableInt(const std::string& name, int value, int) override;
    void addLayer(const DL_LayerData& layer) override
    {
        // Kept by name for ColorOf, which looks here for entities that take the colour of their
        // layer.
        m_layerColors[layer.name] = DxfColor(getAttributes().getColor(), getAttributes().getColor24());
    }
    void addBlock(const DL_BlockData& block) override;
    void endBlock() override { m_block.clear(); }
    void addInsert(const DL_InsertData& insert) override;
    void addLine(const DL_LineData& line) override;
    void addArc(const DL_ArcData& arc) override;
    // A circle is an arc from 0 to 360 degrees and gets its mirroring there.
    void addCircle(const DL_CircleData& c) override { addArc({c.cx, c.cy, c.cz, c.radius, 0, 360}); }
    void addEllipse(const DL_EllipseData& ellipse) override;
    void addText(const DL_TextData& text) override;
    void addPolyline(const DL_PolylineData& polyline) override;
    void addVertex(const DL_VertexData& vertex) override { m_vertices.push_back(vertex); }
    // Starts afresh with the degree; control points and knots follow in calls of their own.
    void addSpline(const DL_SplineData& spline) override { m_spline = {spline.degree, {}, {}}; }
    void addControlPoint(const DL_ControlPointData& point) override
    {
        m_spline.points.push_back({point.x, point.y, point.w});
    }
    void addFitPoint(const DL_FitPointData& point) override { m_fitPoints.emplace_back(point.x, point.y); }
    void addKnot(const DL_KnotData& knot) override { m_spline.knots.push_back(knot.k); }
    void endEntity() override;
    // An old polyline ends with its sequence, and is then drawn like the others.
    void endSequence() override { endEntity(); }

private:
    struct Insert {
        std::string block;
        QTransform place;
        QRgb color, layerColor;
    };
    struct Block {
        QPointF base;
        std::map<QRgb, QPainterPath> paths;
        std::vector<Drawing::Fill> fills;
        std::vector<Insert> inserts;
    };
    QRgb ColorOf(int index, int trueColor, const std::string& layer) const;
    QRgb Color()
    {
        return ColorOf(getAttributes().getColor(), getAttributes().getColor24(), getAttributes().getLayer());
    }
    QTransform Plane(); // mirrored entities have their own axes
    // Takes the colour from the attributes of the entity being read, so it suits just shapes that
    // are complete at that moment.
    void Add(const QPainterPath& path) { m_blocks[m_block].paths[Color()].addPath(path); }
    void Place(const Insert& insert, int depth);

    Drawing m_drawing;
    std::map<std::string, QRgb> m_layerColors;
    std::map<std::string, Block> m_blocks; // the one without a name is the drawing itself
    std::string m_block;
    std::vector<DL_VertexData> m_vertices;
    bool m_closed = false;
    QRgb m_polylineColor = 0;
    QTransform m_polylinePlane;
    Spline m_spline;
    std::vector<QPointF> m_fitPoints;   // of a spline: all that some programs write
    int64_t m_read = 0, m_elements = 0; // of the shapes of records; of all that is placed
};

void DxfReader::setVariableInt(const std::string& name, int value, int)
{
    static const std::map<int, double> kMetres{{1, 0.0254},  {2, 0.3048},  {4, 1e-3},   {5, 1e-2},  {6, 1},
                                               {8, 2.54e-8}, {9, 2.54e-5}, {11, 1e-10}, {12, 1e-9}, {13, 1e-6}};
    // A unit that isn't in the table leaves metresPerUnit as it was.
    if (name == "$INSUNITS" && kMetres.contains(value)) m_drawing.metresPerUnit = kMetres.at(value);
}

// The order of the cases matters. Index 0 without a true colour is left to the insert, and a true
// colour or another index is final. What remains goes by layer: within a block, layer "0" stands
// for the layer of the insert, while an unknown layer gives white.
QRgb DxfReader::ColorOf(int index, int trueColor, const std::string& layer) const
{
    if (trueColor < 0 && index == 0) return kOfInsert;
    if (trueColor >= 0 || index != kByLayer) return DxfColor(index, trueColor);
    if (!m_block.empty() && layer == "0") return kOfInsertLayer;
    const auto known = m_layerColors.find(layer);
    return known == m_layerColors.end() ? DxfColor(kWhite, -1) : known->second;
}

QTransform DxfReader::Plane()
{
    // An extrusion that points down flips the x axis, so a point at x = 5 is drawn at -5.
    return QTransform::fromScale(getExtrusion()->getDirection()[2] < 0 ? -1 : 1, 1);
}

void DxfReader::addBlock(const DL_BlockData& block)
{
    m_block = block.name;
    // From here on shapes go into this block, until endBlock empties the name.
    m_blocks[m_block].base = {block.bpx, block.bpy};
}

void DxfReader::addInsert(const DL_InsertData& insert)
{
    // Each call on the transform acts before those already in it: contents are scaled, then turned
    // by degrees, then moved, and mirrored last. The second colour is that of the layer of the
    // insert, for contents on layer "0".
    m_blocks[m_block].inserts.push_back(
        {insert.name, Plane().translate(insert.ipx, insert.ipy).rotate(insert.angle).scale(insert.sx, insert.sy),
         Color(), ColorOf(kByLayer, -1, getAttributes().getLayer())});
}

void DxfReader::addLine(const DL_LineData& line)
{
    QPainterPath path({line.x1, line.y1});
    path.lineTo(line.x2, line.y2);
    Add(path);
}

void DxfReader::addArc(const DL_ArcData& arc)
{
    // A unit arc is scaled by the radius and moved to the centre, before the mirroring.
    Add(Plane().translate(arc.cx, arc.cy).scale(arc.radius, arc.radius).map(UnitArc(arc.angle1, arc.angle2)));
}

void DxfReader::addEllipse(const DL_EllipseData& ellipse)
{
    // Mirroring reverses just the direction of the short axis; centre and long axis are used as
    // given.
    const double ratio = ellipse.ratio * Plane().m11();
    // Maps (1, 0) to the end of the long axis and (0, 1) to that of the short one, which is the
    // long one turned by 90 degrees and scaled. A long axis of (4, 0) with ratio 0.5 gives (0, 2).
    const QTransform axes(ellipse.mx, ellipse.my, -ellipse.my * ratio, ellipse.mx * ratio, ellipse.cx, ellipse.cy);
    // The angles come in radians, but UnitArc is given degrees, as for arcs.
    Add(axes.map(UnitArc(ellipse.angle1 * kDegrees, ellipse.angle2 * kDegrees)));
}

void DxfReader::addText(const DL_TextData& text)
{
    // By the codes of its alignment, the place in the text that lies on its second point.
    constexpr int kFitted = 3, kMiddle = 4;
    // Shares of the width and of the letter height, by the codes as index. Text of width 6 with
    // code 1 across moves left by 3. The middle code takes entry 2 of the heights, whatever the
    // vertical code says.
    constexpr double kAcross[] = {0, 0.5, 1, 0, 0.5}, kUp[] = {0, 0, 0.5, 1};
    const int across = text.hJustification, up = across == kMiddle ? 2 : text.vJustification;
    QPointF at(text.ipx, text.ipy);
    QPainterPath letters = DxfLetters(DxfCharacters(QByteArray::fromStdString(text.text)));
    // The ranges are checked before the codes serve as indices. Both codes at 0 mean plain text,
    // which starts at its first point, as does fitted text.
    const bool isAligned =
        across >= 0 && across <= kMiddle && across != kFitted && up >= 0 && up <= 3 && across + up > 0;
    // The second point may be missing, and a sum that isn't finite shows that; the first point
    // then stays.
    if (isAligned && std::isfinite(text.apx + text.apy)) {
        at = {text.apx, text.apy};
        letters.translate(-letters.boundingRect().right() * kAcross[across], -kUp[up]);
    }
    // The letters are one unit high until the height scales them here. The angle is in radians,
    // unlike that of an insert.
    const QTransform place =
        Plane().translate(at.x(), at.y()).rotateRadians(text.angle).scale(text.height * text.xScaleFactor, text.height);
    m_blocks[m_block].fills.push_back({Color(), place.map(letters)});
}

void DxfReader::addPolyline(const DL_PolylineData& polyline)
{
    m_vertices.clear();
    m_closed = polyline.flags & 1;
    // Colour and plane are kept now, because vertices come with attributes of their own and
    // endEntity would otherwise draw with those of the last one.
    m_polylineColor = Color();
    m_polylinePlane = Plane();
}

void DxfReader::endEntity()
{
    // Emptied even when control points are there and win, or the fit points would show up in the
    // next entity.
    const std::vector<QPointF> fitPoints = std::exchange(m_fitPoints, {});
    if (!m_spline.points.empty())
        Add(std::exchange(m_spline, {}).Path());
    else if (!fitPoints.empty())
        Add(CurveThrough(fitPoints));
    if (m_vertices.empty()) return;
    // The first vertex is repeated, so the closing stretch is drawn in the loop with the bulge of
    // the last vertex.
    if (m_closed) m_vertices.push_back(m_vertices.front());
    QPainterPath path({m_vertices[0].x, m_vertices[0].y});
    for (size_t index = 1; index < m_vertices.size(); ++index)
        BulgeTo(path, {m_vertices[index].x, m_vertices[index].y}, m_vertices[index - 1].bulge);
    m_blocks[m_block].paths[m_polylineColor].addPath(m_polylinePlane.map(path));
    m_vertices.clear();
}

void DxfReader::AddRecord(const DxfRecord& record)
{
    static const std::map<QByteArray, DxfShape (*)(const DxfRecord&)> kShapes{
        {"HATCH", HatchShape}, {"MTEXT", MTextShape}, {"SOLID", SolidShape}};
    // Follows the same block names as the first pass, so a hatch joins the lines of its block. An
    // end record without a name leads back to the drawing itself.
    if (record.type == "BLOCK" || record.type == "ENDBLK") m_block = record.Text(2).toStdString();
    Block& block = m_blocks[m_block];
    const std::string layer = record.Text(8).toStdString();
    // A record without the colour codes goes by its layer: 256 as the index and -1 for no true
    // colour.
    const QRgb color = ColorOf(record.Integer(62, kByLayer), record.Integer(420, -1), layer);
    // Such an insert has no shift or scale, since the contents already lie where they belong.
    if (record.type == "DIMENSION" && !record.Text(2).isEmpty()) // a block has its lines, arrows and text, in place
        block.inserts.push_back({record.Text(2).toStdString(), {}, color, ColorOf(kByLayer, -1, layer)});
    if (!kShapes.contains(record.type)) return;

    auto [path, filled] = kShapes.at(record.type)(record);
    // Checked before the shape joins its block, so that the records alone can't pile up more
    // elements than the limit.
    if ((m_read += path.elementCount()) > kMaxElements) throw Failure("ids_erropenfile");
    if (record.type != "MTEXT" && record.Number(230) < 0) path = QTransform::fromScale(-1, 1).map(path); // mirrored
    if (filled)
        block.fills.push_back({color, path});
    else
        block.paths[color].addPath(path);
}

// Copies the shapes of one block into the drawing, then calls itself for the inserts within it.
// Transform and colours are settled at each level, so the inner levels receive them ready for use.
void DxfReader::Place(const Insert& insert, int depth)
{
    constexpr int kMaxDepth = 32;
    // An unknown name makes an empty block, and nothing is drawn for it. The reference stays valid
    // when deeper calls add such entries, because a map doesn't move its elements.
    const Block& block = m_blocks[insert.block];
    // The base point goes to the origin first, then the insert applies. With base (10, 0) and an
    // insert at (100, 50), the point (12, 0) lands on (102, 50).
    const QTransform place = QTransform::fromTranslate(-block.base.x(), -block.base.y()) * insert.place;
    const auto seen = [&insert](QRgb color) {
        return color == kOfInsert ? insert.color : color == kOfInsertLayer ? insert.layerColor : color;
    };
    for (const auto& [color, path] : block.paths) {
        m_elements += path.elementCount();
        m_drawing.paths[seen(color)].addPath(place.map(path));
    }
    for (const auto& [color, path] : block.fills) {
        m_elements += path.elementCount();
        m_drawing.fills.push_back({seen(color), place.map(path)});
    }
    // The depth stops a block that inserts itself, directly or through others. Each insert counts
    // as an element too, so empty blocks that multiply also reach the limit. The check comes
    // before the inner blocks, so no more than one block is added beyond it.
    if (depth > kMaxDepth || ++m_elements > kMaxElements) throw Failure("ids_erropenfile");
    for (const Insert& inner : block.inserts)
        Place({inner.block, inner.place * place, seen(inner.color), seen(inner.layerColor)}, depth + 1);
}

Drawing DxfReader::Finish()
{
    const QRgb white = DxfColor(kWhite, -1);
    // The outermost call has no insert to ask, so open colours become white and neither
    // placeholder reaches the drawing.
    Place({{}, {}, white, white}, 0);
    const QRectF bounds = m_drawing.Bounds();
    // A single horizontal line has a width and passes; a drawing without any extent, or with
    // infinite coordinates, couldn't be scaled to a view.
    if (bounds.isNull() || !std::isfinite(bounds.width() + bounds.height())) throw Failure("ids_erropenfile");
    return m_drawing;
}

} // namespace

QRectF Drawing::Bounds() const
{
    // Starts as a null rectangle, which a union ignores, so the origin isn't drawn into the
    // bounds.
    QRectF bounds;
    for (const auto& [color, path] : paths)
        bounds |= path.boundingRect();
    for (const auto& [color, path] : fills)
        bounds |= path.boundingRect();
    return bounds;
}

Drawing ReadDxf(const QByteArray& bytes)
{
    std::vector<DxfRecord> records = SplitDxf(bytes);
    // Comes before both passes, so that neither sees a hidden record.
    RemoveHidden(records);
    std::istringstream groups(CheckedGroups(records));
    DxfReader reader;
    DL_Dxf().in(groups, &reader);
    reader.endBlock(); // one that the file has left open
    // With the block name empty again, records that stand before the first block go to the drawing
    // itself.
    for (const DxfRecord& record : records)
        reader.AddRecord(record);
    return reader.Finish();
}
