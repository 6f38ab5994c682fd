#pragma once

#include "count/counting.h"
#include "count/counttable.h"
#include "view/viewlayer.h"

// Work that newer work replaces. One job at a time, so that dragging doesn't pile them up: a cancelled one takes a
// while to end.
struct NewestJob {
    std::shared_ptr<Progress> running; // may be cancelled
    std::function<void()> next;        // starts once that has ended
    explicit operator bool() const { return next || (running && !running->IsCancelled()); } // a result is to come
};

// The automatic count of one image: its categories, its session, and the objects that lie over it. The image's pixels
// are never touched. Segmenting is a job that a newer one cancels; what was found before stays until it is done.
//
// The session is a step of the image's history. While it lasts the image can't be edited. Undoing the step ends it;
// so does EndCount, which keeps the history and works however little of it is left.
class CountLayer : public ViewLayer {
    Q_OBJECT
public:
    CountLayer(CScopeView& view, Counting& counting);
    ~CountLayer() override;

    CScopeView& View() const { return m_view; }
    Counting& GetCounting() const { return m_counting; }
    int BitCount() const;     // of its image as colour; 0 when it can't be counted
    bool IsCountable() const; // by its pixel format
    bool CanStartCount() const;
    bool HasSession() const { return m_session.has_value(); }
    const SegmentationSession& StartSegmentation(); // unless there is a session; without categories
    void EndCount(); // also a step of the history: undoing it restores the objects and their splits

    const std::vector<CountCategory>& Categories() const { return m_categories; }
    void SetCategories(std::vector<CountCategory> categories); // and counts them
    void DeleteCategory(int index);
    const CountResult& Result() const { return m_result; }
    const std::shared_ptr<const SegmentationSession>& Counted() const { return m_counted; } // the one behind the result
    bool IsBusy() const { return m_job || m_previewJob; }

    // Shows one category in place of the result.
    void RunSegmentation(const CountCategory& category);
    void EndPreview();

    void ApplySegmentationResult(std::vector<int> ids); // highlights them, and scrolls to a single one

    bool IsSplitMode() const { return m_splitMode; }
    void SetSplitMode(bool on); // a line drawn on the image splits the objects that it crosses
    void MarkExported() { m_splitsAreExported = true; }
    bool IsCountRoi() const { return m_countRoi; }
    void SetCountRoi(bool on); // only the selection is counted

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override;
    bool MouseMove(const LayerMouse& mouse) override;
    bool MouseRelease(const LayerMouse& mouse) override;
    bool KeyPress(QKeyEvent* event) override;
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    void OnSourceChanged(SourceChange change) override;
    void OnSelectionChanged() override { UpdateCountRoi(); }
    void OnActivated(bool active) override { emit Activated(active); }
    void Abort() override;
    bool MayEdit() const override { return !HasSession(); }
    QString LossBy(ViewEnd end, const QList<CScopeView*>&) const override;

signals:
    void ResultChanged(); // the result or the image's scale
    void Activated(bool active);
    void Ended(); // the session has ended, or the image can no longer be counted

private:
    using SessionChange = std::function<void(SegmentationSession&, Progress&)>;
    void OpenSession();
    void ResumeSession(const SegmentationSession& ended);
    void EndSession();
    void OnCountRun();
    void Count(const SegmentationSession& from, SessionChange change); // on a clone, in a job
    void SetResult(std::shared_ptr<const SegmentationSession> counted, std::vector<CountCategory> categories);
    void UpdateCountRoi();
    void AddSplit(const QLine& line);
    bool MayLoseSplits() const;
    void ChangeSession(const SessionChange& change);
    void ApplyGlobalSettings();

    void PaintObjects(QPainter& painter, const ViewMap& map, const SegmentationResult& objects) const;
    void UpdateSegmentationOverlay(QPainter& painter, const ViewMap& map) const; // the labels
    QString LabelOf(const CountResultRecord& object) const;

    CScopeView& m_view;
    Counting& m_counting;
    std::vector<CountCategory> m_categories;
    // Settings, region and splits. Without categories they change at once; each job gives them to a clone.
    std::optional<SegmentationSession> m_session;
    std::shared_ptr<const SegmentationSession> m_counted;
    CountResult m_result;
    SharedSegmentation m_preview;
    NewestJob m_job, m_previewJob;
    std::vector<int> m_highlightedObjects; // ascending
    bool m_splitMode = false, m_countRoi = false;
    bool m_splitsAreExported = true; // as they are now
    // Ended counts whose splits weren't exported. The history has them, for undoing.
    std::vector<std::weak_ptr<const SegmentationSession>> m_ended;
    std::optional<QLineF> m_split; // the line that is being drawn
};
