#pragma once

#include "measure/custom/definitions.h"

// Own measures as labels offer them. Those that fill the same column are one, whatever objects they are for.
struct OwnLabel {
    QString caption;
    std::vector<QByteArray> keys;
};
std::vector<OwnLabel> OwnLabels(const DefinitionSet& definitions,
                                const std::function<bool(const LuaCodeObject&)>& isOffered);

// The same for one kind of target: a kind of object, or a group with its type.
std::vector<OwnLabel> OwnLabelsOf(const DefinitionSet& definitions, MeasureMode target, const QByteArray& type);

// Whether keys hold one of them, and putting them there or taking them away.
bool HasOwnLabel(const std::vector<QByteArray>& keys, const OwnLabel& label);
void ShowOwnLabel(std::vector<QByteArray>& keys, const OwnLabel& label, bool shown);
