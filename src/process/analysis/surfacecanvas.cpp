#include "process/analysis/surfacecanvas.h"

#include "base/failure.h"

#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFramebufferObject>
#include <QOpenGLShaderProgram>
#include <QPainter>

namespace {

constexpr int kDraftVertices = 30000; // that software draws in about a frame's time
constexpr int kBandVertices = 40000;
constexpr int kRestMilliseconds = 150;

constexpr const char* kVertexShader = R"(
attribute highp vec3 position;
attribute lowp vec4 color;
uniform highp mat4 matrix;
varying lowp vec4 shade;
void main()
{
    shade = color;
    gl_Position = matrix * vec4(position, 1.0);
})";

constexpr const char* kFragmentShader = R"(
varying lowp vec4 shade;
void main()
{
    gl_FragColor = shade;
})";

enum Attribute { kPosition, kColor };

// Beside a point, in the direction from the other one.
QRectF BoxBeside(QPointF from, QPointF point, QSizeF size)
{
    const QLineF step(from, point);
    const QPointF direction = step.length() > 0.01 ? (point - from) / step.length() : QPointF(0, 1);
    QRectF box({}, size);
    box.moveCenter(point + QPointF(direction.x() * (size.width() / 2 + 3), direction.y() * (size.height() / 2 + 1)));
    return box;
}

} // namespace

bool SurfaceCanvas::IsAvailable()
{
    QOpenGLContext context;
    if (!context.create()) return false;
    QOffscreenSurface surface;
    surface.create();
    return context.makeCurrent(&surface) && QOpenGLShaderProgram::hasOpenGLShaderPrograms(&context);
}

SurfaceCanvas::SurfaceCanvas(const HeightField& field) : m_field(field)
{
    m_refine.setSingleShot(true);
    m_refine.callOnTimeout([this] { Guarded([this] { DrawNextBand(); }); });
}

SurfaceCanvas::~SurfaceCanvas()
{
    ReleaseGl();
}

void SurfaceCanvas::ReleaseGl()
{
    if (context()) disconnect(context(), &QOpenGLContext::aboutToBeDestroyed, this, &SurfaceCanvas::ReleaseGl);
    ForgetPicture();
    makeCurrent();
    m_aside.reset();
    m_program.reset();
    doneCurrent();
}

void SurfaceCanvas::Show(const SurfaceLook& look, const SurfaceCamera& camera, bool axisShown)
{
    if (look != m_look) m_draft.vertices.clear();
    m_look = look;
    m_camera = camera;
    m_axisShown = axisShown;
    ForgetPicture();
    update();
}

void SurfaceCanvas::ForgetPicture()
{
    m_refine.stop();
    m_nextRow = 0;
    m_picture = {};
}

void SurfaceCanvas::initializeGL()
{
    initializeOpenGLFunctions();
    connect(context(), &QOpenGLContext::aboutToBeDestroyed, this, &SurfaceCanvas::ReleaseGl);
    m_program = std::make_unique<QOpenGLShaderProgram>();
    m_program->bindAttributeLocation("position", kPosition);
    m_program->bindAttributeLocation("color", kColor);
    if (m_program->addShaderFromSourceCode(QOpenGLShader::Vertex, kVertexShader) &&
        m_program->addShaderFromSourceCode(QOpenGLShader::Fragment, kFragmentShader) && m_program->link())
        return;
    m_program.reset();
    emit Failed();
}

void SurfaceCanvas::BeginPicture()
{
    glDepthMask(GL_TRUE);
    glClearColor(1, 1, 1, 1);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    if (m_axisShown) DrawAxes();
}

void SurfaceCanvas::DrawAxes()
{
    const SurfaceAxes axes = BuildAxes(m_field, m_camera);
    glEnable(GL_POLYGON_OFFSET_FILL); // the ticks lie in the bands
    glPolygonOffset(2, 2);
    DrawMesh(axes.bands);
    glDisable(GL_POLYGON_OFFSET_FILL);
    DrawMesh(axes.ticks);
}

// Sets all that it needs: a painter leaves OpenGL as it likes.
void SurfaceCanvas::DrawMesh(const SurfaceMesh& mesh)
{
    if (mesh.indices.empty()) return;
    const QSize pixels = size() * devicePixelRatioF();
    glViewport(0, 0, pixels.width(), pixels.height());
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_TRUE);
    glDepthFunc(GL_LESS);
    glDisable(GL_BLEND);
    m_program->bind();
    m_program->setUniformValue("matrix", m_camera.Matrix(m_field, size()));
    m_program->enableAttributeArray(kPosition);
    m_program->enableAttributeArray(kColor);
    m_program->setAttributeArray(kPosition, &mesh.vertices[0].position, sizeof(SurfaceVertex));
    m_program->setAttributeArray(kColor, GL_UNSIGNED_BYTE, &mesh.vertices[0].color, 4, sizeof(SurfaceVertex));
    glDrawElements(mesh.lines ? GL_LINES : GL_TRIANGLES, GLsizei(mesh.indices.size()), GL_UNSIGNED_INT,
                   mesh.indices.data());
    m_program->disableAttributeArray(kPosition);
    m_program->disableAttributeArray(kColor);
    m_program->release();
    glDisable(GL_DEPTH_TEST);
}

// Upright and in the window's font, at every zoom. One that would touch another is left out.
void SurfaceCanvas::DrawText3D(QPainter& painter) const
{
    painter.setPen(QColor(64, 64, 64));
    QRegion taken;
    for (const SurfaceAxes::Label& label : BuildAxes(m_field, m_camera).labels) {
        const QRect box = BoxBeside(m_camera.ToScreen(m_field, size(), label.foot),
                                    m_camera.ToScreen(m_field, size(), label.foot + label.outward),
                                    fontMetrics().size(Qt::TextSingleLine, label.text) + QSize(4, 0))
                              .toRect();
        if (!box.intersects(rect()) || taken.intersects(box.adjusted(0, 2, 0, -2))) continue;
        taken += box;
        painter.fillRect(box, QColor(255, 255, 255, 200));
        painter.drawText(box, Qt::AlignCenter, label.text);
    }
}

void SurfaceCanvas::paintGL()
{
    if (!m_program) return;
    if (m_picture.isNull()) {
        if (m_draft.vertices.empty()) {
            const SurfaceLook coarse = m_field.Coarsened(m_look, kDraftVertices);
            m_field.BuildMesh(coarse, 0, m_field.SampledRows(coarse) - 1, m_draft);
            m_draftIsFull = coarse == m_look;
        }
        BeginPicture();
        DrawMesh(m_draft);
        if (!m_draftIsFull && !m_refine.isActive()) m_refine.start(kRestMilliseconds);
    }
    QPainter painter(this);
    if (!m_picture.isNull()) painter.drawImage(rect(), m_picture);
    if (m_axisShown) DrawText3D(painter);
}

void SurfaceCanvas::DrawNextBand()
{
    makeCurrent();
    const QSize pixels = size() * devicePixelRatioF();
    if (!m_aside || m_aside->size() != pixels) {
        m_aside = std::make_unique<QOpenGLFramebufferObject>(pixels, QOpenGLFramebufferObject::CombinedDepthStencil);
        m_nextRow = 0;
    }
    if (!m_aside->bind()) return doneCurrent(); // the draft stays
    if (m_nextRow == 0) BeginPicture();
    const int lastRow = m_field.SampledRows(m_look) - 1, first = m_nextRow;
    m_nextRow = std::min(first + std::max(kBandVertices / m_field.SampledColumns(m_look), 1), lastRow);
    m_field.BuildMesh(m_look, first, m_nextRow, m_band);
    DrawMesh(m_band);
    glFinish(); // or the work would pile up in the driver, ahead of the next draft
    if (m_nextRow < lastRow) {
        m_refine.start(0);
    } else {
        m_picture = m_aside->toImage();
        update();
    }
    m_aside->release();
    doneCurrent();
}
