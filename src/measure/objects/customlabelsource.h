#pragma once

#include "measure/objects/kinds.h"

#include <QByteArray>
#include <vector>

class Mobj;

// The interface through which labels get custom values, which objects know by their keys. Implemented by the owner of
// the definitions.
class CustomLabelSource {
public:
    struct Line {
        QString caption, text; // with its unit
    };
    // Of an object, or of a group with its type.
    virtual std::vector<Line> GetLabel(const std::vector<const Mobj*>& members, const QByteArray& type,
                                       const std::vector<QByteArray>& keys) const = 0;

    virtual void AddCustomMeasureKeys(Mobj& object) const = 0; // those that the labels of new objects show

    // Remove the keys of measures that no longer exist: from an object's label, and from the label of a group of this
    // type.
    virtual void DropUnknownCustomKeys(std::vector<QByteArray>& keys) const = 0;
    virtual void RemoveUnknownLabelKeys(std::vector<QByteArray>& keys, const QByteArray& type) const = 0;

    virtual QString TypeName(const QByteArray& type) const = 0; // of a group; empty: it isn't known

protected:
    ~CustomLabelSource() = default;
};
