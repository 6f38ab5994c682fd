#include "measure/panes/ownlabels.h"

std::vector<OwnLabel> OwnLabels(const DefinitionSet& definitions,
                                const std::function<bool(const LuaCodeObject&)>& isOffered)
{
    std::vector<OwnLabel> labels;
    for (const LuaCodeObject& each : definitions.calculations) {
        if (!isOffered(each)) continue;
        const QString caption = definitions.Caption(each.column);
        auto label = std::ranges::find(labels, caption, &OwnLabel::caption);
        if (label == labels.end()) label = labels.insert(label, {caption, {}});
        label->keys.push_back(each.guid);
    }
    return labels;
}

std::vector<OwnLabel> OwnLabelsOf(const DefinitionSet& definitions, MeasureMode target, const QByteArray& type)
{
    return OwnLabels(definitions,
                     [&](const LuaCodeObject& each) { return each.target == target && each.targetGuid == type; });
}

bool HasOwnLabel(const std::vector<QByteArray>& keys, const OwnLabel& label)
{
    return std::ranges::find_first_of(keys, label.keys) != keys.end();
}

void ShowOwnLabel(std::vector<QByteArray>& keys, const OwnLabel& label, bool shown)
{
    std::erase_if(keys, [&](const QByteArray& key) { return std::ranges::find(label.keys, key) != label.keys.end(); });
    if (shown) keys.insert(keys.end(), label.keys.begin(), label.keys.end());
}
