#pragma once

#include "measure/objects/kinds.h"

#include <QByteArray>
#include <vector>

class Mobj;

// What labels ask about the measures that the user has defined, and that objects know by their keys. Whoever has the
// definitions implements it.
class CustomLabelSource {
public:
    struct Line {
        QString caption, text; // with its unit
    };
    // Of an object, or of a group with its type.
    virtual std::vector<Line> GetLabel(const std::vector<const Mobj*>& members, const QByteArray& type,
                                       const std::vector<QByteArray>& keys) const = 0;

    virtual std::vector<QByteArray> GetCustomMeasureKeys(MeasureMode mode) const = 0; // that labels of new objects show
    virtual bool IsKnown(const QByteArray& key) const = 0;
    virtual bool IsKnown(const QByteArray& key, const QByteArray& type) const = 0; // in labels of such groups
    virtual QString TypeName(const QByteArray& type) const = 0;                    // of a group; empty: it isn't known

protected:
    ~CustomLabelSource() = default;
};
