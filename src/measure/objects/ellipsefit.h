#pragma once

#include <QPointF>
#include <optional>
#include <span>

// An ellipse at any angle, in image pixels.
struct FittedEllipse {
    QPointF center;
    QPointF along; // the direction of its longer axis, one pixel long
    double semiMajor = 0, semiMinor = 0;

    QPointF Across() const { return {-along.y(), along.x()}; }
    bool Contains(QPointF at, double grown = 0) const; // with its edge moved outwards
};

// Through five points. Nothing where no ellipse runs through them.
std::optional<FittedEllipse> FitEllipseFivePoints(std::span<const QPoint, 5> points);

// Inscribed in the rectangle of which these are three consecutive corners. Nothing where two are the same.
std::optional<FittedEllipse> FitEllipseThreePoints(std::span<const QPoint, 3> points);
