#pragma once

#include "process/analysis/surfacescene.h"

#include <QOpenGLFunctions>
#include <QOpenGLWidget>
#include <QTimer>
#include <memory>

class QOpenGLFramebufferObject;
class QOpenGLShaderProgram;

// Draws a height field with OpenGL. Every change shows at once, as a draft with few vertices. Where the look asks for
// more, the full picture is drawn aside once the changes rest, band by band between other events, and then takes the
// draft's place. So even every pixel of a large image can be drawn by software, with little memory, and nothing stalls.
class SurfaceCanvas : public QOpenGLWidget, private QOpenGLFunctions {
    Q_OBJECT
public:
    static bool IsAvailable();

    explicit SurfaceCanvas(const HeightField& field); // that outlives it
    ~SurfaceCanvas() override;
    void Show(const SurfaceLook& look, const SurfaceCamera& camera, bool axisShown);

signals:
    void Failed(); // the driver refuses the shaders

protected:
    void initializeGL() override;
    void resizeGL(int, int) override { ForgetPicture(); }
    void paintGL() override;

private:
    void ForgetPicture();
    void ReleaseGl();
    void BeginPicture();
    void DrawMesh(const SurfaceMesh& mesh);
    void DrawAxes();
    void DrawText3D(QPainter& painter) const;
    void DrawNextBand();

    const HeightField& m_field;
    SurfaceLook m_look;
    SurfaceCamera m_camera;
    bool m_axisShown = false;

    std::unique_ptr<QOpenGLShaderProgram> m_program;
    SurfaceMesh m_draft; // empty: to be built
    bool m_draftIsFull = false;

    QTimer m_refine;
    std::unique_ptr<QOpenGLFramebufferObject> m_aside;
    SurfaceMesh m_band;
    int m_nextRow = 0; // of the sampled ones
    QImage m_picture;  // the full one, once it is drawn
};
