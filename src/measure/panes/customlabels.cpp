/*
 * Gathers custom calculations into labels by the caption of their column, and tests or changes
 * which of them a list of keys holds. The keys are the guids of the calculations.
 */
#include "measure/panes/customlabels.h"

std::vector<CustomLabel> CustomLabels(const DefinitionSet& definitions,
                                      const std::function<bool(const LuaCodeObject&)>& isOffered)
{
    std::vector<CustomLabel> labels;
    for (const LuaCodeObject& each : definitions.calculations) {
        if (!isOffered(each)) continue;
        const QString caption = definitions.Caption(each.column);
        auto label = std::ranges::find(labels, caption, &CustomLabel::caption);
        // The search ended at the end, so a new label goes there, and labels keep the order in
        // which their captions first appear.
        if (label == labels.end()) label = labels.insert(label, {caption, {}});
        label->keys.push_back(each.guid);
    }
    return labels;
}

std::vector<CustomLabel> CustomLabelsOf(const DefinitionSet& definitions, MeasureMode target, const QByteArray& type)
{
    return CustomLabels(definitions,
                        [&](const LuaCodeObject& each) { return each.target == target && each.targetGuid == type; });
}

bool HasCustomLabel(const std::vector<QByteArray>& keys, const CustomLabel& label)
{
    // One key is enough: a label counts as shown even if the list lacks its others.
    return std::ranges::find_first_of(keys, label.keys) != keys.end();
}

void ShowCustomLabel(std::vector<QByteArray>& keys, const CustomLabel& label, bool shown)
{
    // Removed in either case, so that showing a label twice doesn't double its keys: a, b with the
    // label b, c becomes a, b, c.
    std::erase_if(keys, [&](const QByteArray& key) { return std::ranges::find(label.keys, key) != label.keys.end(); });
    if (shown) keys.insert(keys.end(), label.keys.begin(), label.keys.end());
}
