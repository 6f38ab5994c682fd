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

    virtual void AddCustomMeasureKeys(Mobj& object) const = 0; // those that the labels of new objects show

    // Take out the keys of measures that don't exist any more: of an object's label, and of a group's with its type.
    virtual void DropUnknownCustomKeys(std::vector<QByteArray>& keys) const = 0;
    virtual void RemoveUnknownLabelKeys(std::vector<QByteArray>& keys, const QByteArray& type) const = 0;

    virtual QString TypeName(const QByteArray& type) const = 0; // of a group; empty: it isn't known

protected:
    ~CustomLabelSource() = default;
};
