#pragma once

#include <QPoint>
#include <QString>
#include <optional>
#include <vector>

class Mobj;
struct MeasureSettings;

// The object sheet: what the property pane shows of the selected objects besides their appearance.

struct SheetResultRow {
    QString name;
    QString text;
    std::vector<QString> parts{}; // of a list row, which has no text: all segment lengths or all vertex angles
};

// An edited one goes back through Mobj::SetPointFromSheet with its index.
struct SheetPoint {
    QString label; // empty: the only point, or one of a point list
    QPoint point;
};

struct ObjectValues {
    std::vector<SheetResultRow> results;
    std::vector<SheetResultRow> intensity; // empty for what has no interior
    std::vector<SheetPoint> points;
    bool isPointList = false; // the vertices of a polygon: too many for a row each

    // One angle or two, in radians; a row for every angle unit where the user has asked for it.
    void AddAngleRows(const MeasureSettings& settings, const QString& name, std::optional<double> first,
                      std::optional<double> second = std::nullopt);
};

// Also of an object that is still being drawn; what it hasn't got yet is "not available".
ObjectValues FillSheet(const Mobj& object);

QString IndexedName(const char* key, int index); // "Area.1"
