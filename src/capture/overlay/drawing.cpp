#include "capture/overlay/drawing.h"

#include "base/failure.h"

#include <QFont>
#include <QTransform>
#include <cmath>
#include <dl_creationadapter.h>
#include <dl_dxf.h>
#include <numbers>
#include <sstream>

namespace {

constexpr int kByLayer = 256, kWhite = 7;
constexpr int64_t kMaxElements = 2'000'000; // blocks in blocks multiply
constexpr double kDegrees = 180 / std::numbers::pi;

// The groups of the records that are drawn. dxflib allocates whatever a count asks for, and never gets past a line
// that is longer than its buffer: it sees neither.
std::string CheckedGroups(const QByteArray& bytes)
{
    static const QByteArrayList kRead{"SECTION", "ENDSEC", "EOF",    "LAYER",      "BLOCK",   "ENDBLK",
                                      "INSERT",  "LINE",   "ARC",    "CIRCLE",     "ELLIPSE", "SPLINE",
                                      "TEXT",    "VERTEX", "SEQEND", "LWPOLYLINE", "POLYLINE"};
    const QByteArrayList lines = bytes.split('\n');
    std::string groups;
    QByteArray record;
    for (qsizetype index = 0; index + 1 < lines.size(); index += 2) {
        bool isCode = false;
        const int code = lines[index].trimmed().toInt(&isCode);
        const QByteArray value = lines[index + 1].trimmed().left(500);
        if (!isCode) throw Failure("ids_erropenfile");
        if (code == 0) record = value;
        if (!kRead.contains(record)) continue;
        if ((record == "LWPOLYLINE" && code == 90) || (record == "SPLINE" && code >= 72 && code <= 74)) {
            bool isCount = false;
            if (value.toUInt(&isCount) > lines.size() - index || !isCount) throw Failure("ids_erropenfile");
        }
        groups += std::to_string(code) + '\n' + value.toStdString() + '\n';
        if (record == "EOF") break;
    }
    return groups + "0\nEOF\n";
}

// Of the unit circle, anticlockwise, in degrees.
QPainterPath UnitArc(double from, double to)
{
    const double sweep = std::fmod(std::fmod(to - from, 360) + 360, 360);
    const QRectF circle(-1, -1, 2, 2);
    QPainterPath arc;
    arc.arcMoveTo(circle, -from); // Qt's angles are those of a y that points down
    arc.arcTo(circle, -from, sweep < 1e-6 ? -360 : -sweep);
    return arc;
}

// bulge: the tangent of a quarter of the arc's angle; 0 for a straight line.
void BulgeTo(QPainterPath& path, QPointF to, double bulge)
{
    const QPointF from = path.currentPosition(), chord = to - from;
    if (std::abs(bulge) > 1e-6 && !chord.isNull()) {
        const QPointF centre = (from + to) / 2 + QPointF(-chord.y(), chord.x()) * (1 - bulge * bulge) / (4 * bulge);
        const QLineF spoke(centre, from);
        const QPointF corner(spoke.length(), spoke.length());
        path.arcTo(QRectF(centre - corner, centre + corner), spoke.angle(), -4 * std::atan(bulge) * kDegrees);
    }
    path.lineTo(to);
}

struct Spline {
    size_t degree = 0;
    std::vector<DL_ControlPointData> points;
    std::vector<double> knots;

    // By de Boor's algorithm; t lies between the knots span and span + 1.
    QPointF At(size_t span, double t) const
    {
        std::vector<std::array<double, 3>> row;
        for (size_t index = span - degree; index <= span; ++index) {
            const double weight = points[index].w > 0 ? points[index].w : 1;
            row.push_back({points[index].x * weight, points[index].y * weight, weight});
        }
        for (size_t level = 1; level <= degree; ++level)
            for (size_t j = degree; j >= level; --j) {
                const double low = knots[span - degree + j], high = knots[span + 1 + j - level];
                for (size_t axis = 0; axis < 3; ++axis)
                    row[j][axis] = std::lerp(row[j - 1][axis], row[j][axis], (t - low) / (high - low));
            }
        return QPointF(row[degree][0], row[degree][1]) / row[degree][2];
    }

    QPainterPath Path() const
    {
        constexpr size_t kMaxDegree = 11;
        constexpr int kSteps = 16;
        if (degree > kMaxDegree || knots.size() != points.size() + degree + 1 || !std::ranges::is_sorted(knots))
            return {};
        QPolygonF line;
        for (size_t span = degree; span < points.size(); ++span)
            for (int step = 0; step <= kSteps && knots[span] < knots[span + 1]; ++step)
                line << At(span, std::lerp(knots[span], knots[span + 1], double(step) / kSteps));
        QPainterPath path;
        path.addPolygon(line);
        return path;
    }
};

class DxfReader : public DL_CreationAdapter {
public:
    Drawing Finish();

    using DL_CreationAdapter::setVariableInt;
    void setVariableInt(const std::string& name, int value, int) override;
    void addLayer(const DL_LayerData& layer) override { m_layerColors[layer.name] = getAttributes().getColor(); }
    void addBlock(const DL_BlockData& block) override;
    void endBlock() override { m_block.clear(); }
    void addInsert(const DL_InsertData& insert) override;
    void addLine(const DL_LineData& line) override;
    void addArc(const DL_ArcData& arc) override;
    void addCircle(const DL_CircleData& c) override { addArc({c.cx, c.cy, c.cz, c.radius, 0, 360}); }
    void addEllipse(const DL_EllipseData& ellipse) override;
    void addText(const DL_TextData& text) override;
    void addPolyline(const DL_PolylineData& polyline) override;
    void addVertex(const DL_VertexData& vertex) override { m_vertices.push_back(vertex); }
    void addSpline(const DL_SplineData& spline) override { m_spline = {spline.degree, {}, {}}; }
    void addControlPoint(const DL_ControlPointData& point) override { m_spline.points.push_back(point); }
    void addKnot(const DL_KnotData& knot) override { m_spline.knots.push_back(knot.k); }
    void endEntity() override;
    void endSequence() override { endEntity(); }

private:
    struct Insert {
        std::string block;
        QTransform place;
    };
    struct Block {
        QPointF base;
        std::map<QRgb, QPainterPath> paths;
        std::vector<Insert> inserts;
    };
    QRgb Color();
    QTransform Plane(); // mirrored entities have their own axes
    void Add(const QPainterPath& path) { m_blocks[m_block].paths[Color()].addPath(path); }
    void Place(const Block& block, const QTransform& place, int depth);

    Drawing m_drawing;
    std::map<std::string, int> m_layerColors;
    std::map<std::string, Block> m_blocks; // the one without a name is the drawing itself
    std::string m_block;
    std::vector<DL_VertexData> m_vertices;
    bool m_closed = false;
    QRgb m_polylineColor = 0;
    QTransform m_polylinePlane;
    Spline m_spline;
    int64_t m_elements = 0;
};

void DxfReader::setVariableInt(const std::string& name, int value, int)
{
    static const std::map<int, double> kMetres{{1, 0.0254},  {2, 0.3048},  {4, 1e-3},   {5, 1e-2},  {6, 1},
                                               {8, 2.54e-8}, {9, 2.54e-5}, {11, 1e-10}, {12, 1e-9}, {13, 1e-6}};
    if (name == "$INSUNITS" && kMetres.contains(value)) m_drawing.metresPerUnit = kMetres.at(value);
}

QRgb DxfReader::Color()
{
    int index = getAttributes().getColor();
    if (index == kByLayer) index = m_layerColors[getAttributes().getLayer()];
    const double* color = dxfColors[index > 0 && index < kByLayer ? index : kWhite];
    return qRgb(qRound(color[0] * 255), qRound(color[1] * 255), qRound(color[2] * 255));
}

QTransform DxfReader::Plane()
{
    return QTransform::fromScale(getExtrusion()->getDirection()[2] < 0 ? -1 : 1, 1);
}

void DxfReader::addBlock(const DL_BlockData& block)
{
    m_block = block.name;
    m_blocks[m_block].base = {block.bpx, block.bpy};
}

void DxfReader::addInsert(const DL_InsertData& insert)
{
    m_blocks[m_block].inserts.push_back(
        {insert.name, Plane().translate(insert.ipx, insert.ipy).rotate(insert.angle).scale(insert.sx, insert.sy)});
}

void DxfReader::addLine(const DL_LineData& line)
{
    QPainterPath path({line.x1, line.y1});
    path.lineTo(line.x2, line.y2);
    Add(path);
}

void DxfReader::addArc(const DL_ArcData& arc)
{
    Add(Plane().translate(arc.cx, arc.cy).scale(arc.radius, arc.radius).map(UnitArc(arc.angle1, arc.angle2)));
}

void DxfReader::addEllipse(const DL_EllipseData& ellipse)
{
    const double ratio = ellipse.ratio * Plane().m11();
    const QTransform axes(ellipse.mx, ellipse.my, -ellipse.my * ratio, ellipse.mx * ratio, ellipse.cx, ellipse.cy);
    Add(axes.map(UnitArc(ellipse.angle1 * kDegrees, ellipse.angle2 * kDegrees)));
}

void DxfReader::addText(const DL_TextData& text)
{
    constexpr double kCapitals = 73; // their height in a font of 100 pixels
    QFont font;
    font.setPixelSize(100);
    QPainterPath letters;
    letters.addText(0, 0, font, QString::fromStdString(text.text));
    const double scale = text.height / kCapitals;
    Add(Plane().translate(text.ipx, text.ipy).rotateRadians(text.angle).scale(scale, -scale).map(letters));
}

void DxfReader::addPolyline(const DL_PolylineData& polyline)
{
    m_vertices.clear();
    m_closed = polyline.flags & 1;
    m_polylineColor = Color();
    m_polylinePlane = Plane();
}

void DxfReader::endEntity()
{
    if (!m_spline.points.empty()) Add(std::exchange(m_spline, {}).Path());
    if (m_vertices.empty()) return;
    if (m_closed) m_vertices.push_back(m_vertices.front());
    QPainterPath path({m_vertices[0].x, m_vertices[0].y});
    for (size_t index = 1; index < m_vertices.size(); ++index)
        BulgeTo(path, {m_vertices[index].x, m_vertices[index].y}, m_vertices[index - 1].bulge);
    m_blocks[m_block].paths[m_polylineColor].addPath(m_polylinePlane.map(path));
    m_vertices.clear();
}

void DxfReader::Place(const Block& block, const QTransform& place, int depth)
{
    constexpr int kMaxDepth = 32;
    const QTransform placed = QTransform::fromTranslate(-block.base.x(), -block.base.y()) * place;
    for (const auto& [color, path] : block.paths) {
        m_elements += path.elementCount();
        m_drawing.paths[color].addPath(placed.map(path));
    }
    if (depth > kMaxDepth || ++m_elements > kMaxElements) throw Failure("ids_erropenfile");
    for (const Insert& insert : block.inserts)
        Place(m_blocks[insert.block], insert.place * placed, depth + 1);
}

Drawing DxfReader::Finish()
{
    Place(m_blocks[{}], {}, 0);
    const QRectF bounds = m_drawing.Bounds();
    if (bounds.isNull() || !std::isfinite(bounds.width() + bounds.height())) throw Failure("ids_erropenfile");
    return m_drawing;
}

} // namespace

QRectF Drawing::Bounds() const
{
    QRectF bounds;
    for (const auto& [color, path] : paths)
        bounds |= path.boundingRect();
    return bounds;
}

Drawing ReadDxf(const QByteArray& bytes)
{
    std::istringstream groups(CheckedGroups(bytes));
    DxfReader reader;
    DL_Dxf().in(groups, &reader);
    return reader.Finish();
}
