#include "view/history.h"

#include "base/failure.h"

#include <algorithm>
#include <climits>
#include <map>
#include <set>
#include <unistd.h>

namespace {
int lastNumber = 0;

// Whether points of the image are elsewhere now, or outside: a crop to its upper left corner shifts none.
bool MovesPoints(const QTransform& moved, const PackedDib& before, const PackedDib& after)
{
    return !moved.isIdentity() || before.Width() != after.Width() || before.Height() != after.Height();
}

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

void ImageHistory::PushHistoryStep(const QString& label, const PackedDib& image, const QTransform& moved)
{
    Append({label, image, ++lastNumber, moved});
}

void ImageHistory::PushHistoryStep(const QString& label, StepActions actions)
{
    if (m_current < 0) return;
    const HistoryStep& current = m_steps[size_t(m_current)];
    Append({label, current.image, current.number, {}, std::move(actions)});
}

void ImageHistory::Append(HistoryStep step)
{
    const QTransform moved = step.moved;
    const bool movesPoints = m_current >= 0 && MovesPoints(moved, m_steps[size_t(m_current)].image, step.image);
    m_steps.resize(size_t(m_current + 1));
    m_steps.push_back(std::move(step));
    ++m_current;
    KeepBudget();
    if (movesPoints) emit Moved(moved);
    emit Changed();
}

void ImageHistory::DropLastHistoryStep()
{
    if (m_steps.size() < 2) return;
    if (!HasLaterSteps()) Undo();
    if (!HasLaterSteps()) return; // it is locked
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
    m_forgotten = 0;
    emit Changed();
}

void ImageHistory::GoTo(int index)
{
    if (index < 0 || index >= int(m_steps.size()) || index == m_current) return;
    const bool forward = index > m_current;
    const auto next = [&]() -> const HistoryStep& { return m_steps[size_t(m_current + (forward ? 1 : 0))]; };
    while (m_current != index) {
        // Of several pixel steps in a row only the last is shown; an action finds the image that it was done on.
        if (const auto actions = next().actions) {
            m_current += forward ? 1 : -1;
            Guarded(forward ? actions->redo : actions->undo);
            continue;
        }
        if (!MayPass(next())) break;
        QTransform moved;
        const PackedDib before = m_steps[size_t(m_current)].image;
        for (; m_current != index && !next().actions; m_current += forward ? 1 : -1)
            moved *= forward ? next().moved : next().moved.inverted();
        RestoreCurrentHistoryImage();
        if (MovesPoints(moved, before, m_steps[size_t(m_current)].image)) emit Moved(moved);
    }
    emit Changed();
}

const HistoryStep* ImageHistory::NextToGo() const
{
    if (m_current > 1) return &m_steps.front();
    return HasLaterSteps() ? &m_steps.back() : nullptr;
}

void ImageHistory::ForgetNext()
{
    if (m_current <= 1) return m_steps.pop_back();
    m_steps.erase(m_steps.begin());
    --m_current;
    ++m_forgotten;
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
        const auto next = [](const ImageHistory* history) {
            const HistoryStep* step = history->NextToGo();
            return step ? step->number : INT_MAX;
        };
        ImageHistory* oldest = *std::ranges::min_element(AllHistories(), {}, next);
        if (!oldest->NextToGo()) break;
        const PackedDib& image = oldest->NextToGo()->image;
        if (--uses[image.Bytes().data()] == 0) held -= int64_t(image.Bytes().size());
        oldest->ForgetNext();
        if (oldest != this) others.insert(oldest);
    }
    for (ImageHistory* history : others)
        emit history->Changed();
}
