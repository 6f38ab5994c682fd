#pragma once

#include "measure/custom/definitions.h"

// Custom calculations as labels offer them. Those that fill the same column are one, whatever objects they are for.
struct CustomLabel {
    QString caption;
    std::vector<QByteArray> keys;
};
std::vector<CustomLabel> CustomLabels(const DefinitionSet& definitions,
                                      const std::function<bool(const LuaCodeObject&)>& isOffered);

// The same for one kind of target: a kind of object, or a group with its type.
std::vector<CustomLabel> CustomLabelsOf(const DefinitionSet& definitions, MeasureMode target, const QByteArray& type);

// Whether keys hold one of them, and putting them there or taking them away.
bool HasCustomLabel(const std::vector<QByteArray>& keys, const CustomLabel& label);
void ShowCustomLabel(std::vector<QByteArray>& keys, const CustomLabel& label, bool shown);
