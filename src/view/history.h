#pragma once

#include "base/packeddib.h"

#include <QObject>
#include <QString>
#include <QTransform>
#include <functional>
#include <optional>
#include <vector>

// Undo and redo of a step that changes something other than pixels, such as a split while counting.
struct StepActions {
    std::function<void()> undo, redo;
};

struct HistoryStep {
    QString label;
    PackedDib image;  // as it was after the step
    int number = 0;   // of that image: counts on through the life of the program and is never given to another
    QTransform moved; // transforms points of the image before the step into this one
    std::optional<StepActions> actions;
};

// The undo record of one image. Steps share the blocks of images that weren't changed. When the records of all images
// together hold more than the budget, the oldest steps go first, also those that were undone; the current step of each
// image and the one before it always stay. Belongs to the window's thread.
class ImageHistory : public QObject {
    Q_OBJECT
public:
    // restore puts a step's image back into its place.
    ImageHistory(std::function<void(const PackedDib&)> restore, int64_t budget = DefaultBudget());
    ~ImageHistory() override;

    // While isLocked() is true, steps that change pixels can't be undone or redone; those with actions can.
    void SetLock(std::function<bool()> isLocked) { m_isLocked = std::move(isLocked); }

    static int64_t DefaultBudget(); // a part of the machine's memory

    // Both discard the steps that could be redone. The second is for a change of something other than pixels, which was
    // just made; it needs a first step and doesn't change whether the image counts as saved.
    void PushHistoryStep(const QString& label, const PackedDib& image, const QTransform& moved = {});
    void PushHistoryStep(const QString& label, StepActions actions);
    void DropLastHistoryStep();        // needs two steps; restores the one before when the last was current
    void RestoreCurrentHistoryImage(); // undoes what was done to the image since the current step
    void Clear();

    bool CanUndo() const { return m_current > 0 && MayPass(m_steps[size_t(m_current)]); }
    bool CanRedo() const { return HasLaterSteps() && MayPass(m_steps[size_t(m_current + 1)]); }
    void Undo() { GoTo(m_current - 1); }
    void Redo() { GoTo(m_current + 1); }
    void GoTo(int index); // or as near as the lock allows

    const std::vector<HistoryStep>& Steps() const { return m_steps; }
    int Current() const { return m_current; }          // -1 when empty
    int ForgottenSteps() const { return m_forgotten; } // dropped from the start to save memory
    int CurrentNumber() const { return m_current < 0 ? 0 : m_steps[size_t(m_current)].number; }

signals:
    void Changed();
    void Moved(const QTransform& moved); // the image was cropped or turned: where its points are now

private:
    bool HasLaterSteps() const { return m_current + 1 < int(m_steps.size()); }
    bool MayPass(const HistoryStep& step) const { return step.actions || !m_isLocked || !m_isLocked(); }
    void Append(HistoryStep step);
    void KeepBudget();
    const HistoryStep* NextToGo() const; // the next step to drop, from either end; null: all have to stay
    void ForgetNext();
    std::function<void(const PackedDib&)> m_restore;
    std::function<bool()> m_isLocked;
    std::vector<HistoryStep> m_steps;
    int m_current = -1;
    int m_forgotten = 0;
    int64_t m_budget;
};
