#include "view/history.h"

#include <algorithm>
#include <map>
#include <set>
#include <unistd.h>

namespace {
int lastNumber = 0;

std::vector<ImageHistory*>& AllHistories()
{
    static std::vector<ImageHistory*> all;
    return all;
}
} // namespace

ImageHistory::ImageHistory(std::function<void(const PackedDib&)> restore, int64_t budget)
    : m_restore(std::move(restore)), m_budget(budget)
{
    AllHistories().push_back(this);
}

ImageHistory::~ImageHistory()
{
    std::erase(AllHistories(), this);
}

int64_t ImageHistory::DefaultBudget()
{
    return int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) / 4;
}

void ImageHistory::PushHistoryStep(const QString& label, const PackedDib& image, int kind, const QTransform& moved)
{
    m_steps.resize(size_t(m_current + 1));
    m_steps.push_back({label, image, kind, ++lastNumber, moved});
    ++m_current;
    KeepBudget();
    if (!moved.isIdentity()) emit Moved(moved);
    emit Changed();
}

void ImageHistory::DropLastHistoryStep()
{
    if (m_steps.size() < 2) return;
    if (!CanRedo()) Undo();
    m_steps.pop_back();
    emit Changed();
}

void ImageHistory::RestoreCurrentHistoryImage()
{
    if (m_current >= 0) m_restore(m_steps[size_t(m_current)].image);
}

void ImageHistory::Clear()
{
    m_steps.clear();
    m_current = -1;
    emit Changed();
}

void ImageHistory::GoTo(int index)
{
    if (index < 0 || index >= int(m_steps.size()) || index == m_current) return;
    QTransform moved;
    for (int step = m_current; step < index; ++step)
        moved *= m_steps[size_t(step + 1)].moved;
    for (int step = m_current; step > index; --step)
        moved *= m_steps[size_t(step)].moved.inverted();
    m_current = index;
    RestoreCurrentHistoryImage();
    if (!moved.isIdentity()) emit Moved(moved);
    emit Changed();
}

void ImageHistory::KeepBudget()
{
    int64_t held = 0;
    std::map<const uint8_t*, int> uses; // of each block: steps may share one
    for (const ImageHistory* history : AllHistories())
        for (const HistoryStep& step : history->m_steps)
            if (uses[step.image.Bytes().data()]++ == 0) held += int64_t(step.image.Bytes().size());

    std::set<ImageHistory*> others;
    while (held > m_budget) {
        // The first step of each image that could go; of these the oldest.
        ImageHistory* oldest = nullptr;
        for (ImageHistory* history : AllHistories())
            if (history->m_current > 1 && (!oldest || history->m_steps.front().number < oldest->m_steps.front().number))
                oldest = history;
        if (!oldest) break;
        const PackedDib& image = oldest->m_steps.front().image;
        if (--uses[image.Bytes().data()] == 0) held -= int64_t(image.Bytes().size());
        oldest->m_steps.erase(oldest->m_steps.begin());
        --oldest->m_current;
        if (oldest != this) others.insert(oldest);
    }
    for (ImageHistory* history : others)
        emit history->Changed();
}
