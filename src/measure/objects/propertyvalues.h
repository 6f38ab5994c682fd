#pragma once

#include <QString>
#include <optional>
#include <vector>

class Mobj;
struct MeasureSettings;

// What the pane of the selected objects shows besides their look: what is measured of them, and their points.

struct ValueLine {
    QString name;
    QString text;
    std::vector<QString> parts{}; // single values, where it stands for any number of them
};
std::vector<ValueLine> MeasuredLines(const Mobj& object);
std::vector<ValueLine> IntensityLines(const Mobj& object); // none for what has no inside

// One angle or two, in radians; a line for every unit where the user has asked for it.
std::vector<ValueLine> AngleLines(const MeasureSettings& settings, const QString& name, std::optional<double> first,
                                  std::optional<double> second = std::nullopt);

// Points that can be edited as numbers.
enum class PointEditing { None, Each, ByNumber }; // by number: there are too many to list them
PointEditing PointEditingOf(const Mobj& object);
QString PointName(const Mobj& object, int point);
