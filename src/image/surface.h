#pragma once

#include "base/packeddib.h"

#include <QVector3D>
#include <array>
#include <vector>

// An image as a height field. The pixel in column c and row r, counted from the bottom, is the point
// (c, luminance, -r).

enum class SurfaceRenderMode { Line, Quads, Triangle };

// What decides the vertices and their colours. Turning, moving and zooming leave them as they are.
struct SurfaceLook {
    int rowStep = 10; // pixels between the rows that are drawn
    int columnStep = 10;
    SurfaceRenderMode mode = SurfaceRenderMode::Quads;
    bool filled = true;
    bool trueColor = true; // else five bands of false colour
    bool lighting = false;
    float ambient = 1, shininess = 1, specular = 1, diffuse = 0.8f;
    QVector3D light, eye;

    bool operator==(const SurfaceLook&) const = default;
};

struct SurfaceVertex {
    QVector3D position;
    std::array<uint8_t, 4> color; // red, green, blue, opacity
};

struct SurfaceMesh {
    std::vector<SurfaceVertex> vertices;
    std::vector<uint32_t> indices;
    bool lines = false; // two indices make a line; else three make a triangle
};

class HeightField {
public:
    explicit HeightField(PackedDib image); // of 24 bits

    int Width() const { return m_image.Width(); }
    int Height() const { return m_image.Height(); }
    int SmallestSample() const { return m_smallest; } // of all three channels
    int LargestSample() const { return m_largest; }
    int SampleRange() const { return std::max(m_largest - m_smallest, 1); }
    int MaxLuminance() const { return m_maxLuminance; } // of every tenth row and column

    SurfaceLook DefaultLook() const;
    int SampledRows(const SurfaceLook& look) const { return (Height() - 1) / look.rowStep + 1; }
    int SampledColumns(const SurfaceLook& look) const { return (Width() - 1) / look.columnStep + 1; }

    // The same look with steps so wide that there are about that many vertices at most.
    SurfaceLook Coarsened(const SurfaceLook& look, int vertices) const;

    // The sampled rows from first to last, both included. Bands that share their edge rows join without a seam. Fills
    // the mesh that it is given, so that the memory serves the next band too.
    void BuildMesh(const SurfaceLook& look, int first, int last, SurfaceMesh& mesh) const;

private:
    PackedDib m_image;
    int m_smallest = 255;
    int m_largest = 0;
    int m_maxLuminance = 0;
};
