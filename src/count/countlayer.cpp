#include "count/countlayer.h"

#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/stillimage.h"

#include <QKeyEvent>

// The session and the mouse. Painting is in countlayerpaint.cpp.

namespace {

SegmentationCategory ForLibrary(const CountCategory& category)
{
    return {category.param, MakeCountFilterParam(category.color, category.filter)};
}

void Cancel(NewestJob& job)
{
    job.next = nullptr;
    if (job.running) job.running->Cancel();
}

// Runs work in place of the job before it, whose result is dropped even if it is already on its way.
template <class Work, class Done> void Restart(NewestJob& job, JobRunner& jobs, QObject* receiver, Work work, Done done)
{
    Cancel(job);
    job.next = [=, &job, &jobs] {
        job.running = jobs.Run(receiver, work, [&job, done](auto result) {
            const auto ended = std::exchange(job.running, nullptr);
            if (job.next) std::exchange(job.next, nullptr)();
            if (!ended->IsCancelled()) done(result.Take());
        });
    };
    if (!job.running) std::exchange(job.next, nullptr)();
}

} // namespace

CountLayer::CountLayer(CScopeView& view, Counting& counting)
    : ViewLayer(LayerOrder::CountMarks), m_view(view), m_counting(counting)
{
    connect(&counting.calibration, &Calibration::Changed, this, &ViewLayer::Repaint);
    connect(&counting, &Counting::SettingsChanged, this, &CountLayer::ApplyGlobalSettings);
    connect(&view, &CScopeView::ModeChanged, this, [this] {
        if (m_view.Mode() != MouseMode::Pan) SetSplitMode(false);
    });
}

CountLayer::~CountLayer()
{
    Cancel(m_job);
    Cancel(m_previewJob);
}

int CountLayer::BitCount() const
{
    return m_view.Still() ? CountedBitCount(m_view.Still()->Image()) : 0;
}

bool CountLayer::IsCountable() const
{
    return BitCount() > 0;
}

bool CountLayer::CanStartCount() const
{
    return HasSession() || (m_view.CanEditImage() && IsCountable());
}

// ---- The session

const SegmentationSession& CountLayer::StartSegmentation()
{
    if (HasSession()) return *m_session;
    OpenSession();
    const auto redo = [this] {
        OpenSession();
        OnCountRun();
    };
    m_view.Still()->History().PushHistoryStep(glossan_string("ids_objcount"), {[this] { EndSession(); }, redo});
    return *m_session;
}

void CountLayer::OpenSession()
{
    m_session = SegmentationSession::dulex_segm_init(m_view.Still()->Image(), m_counting.settings.segmentation);
    UpdateCountRoi();
    emit m_counting.StateChanged();
}

void CountLayer::EndCount()
{
    if (!HasSession()) return;
    const auto ended = std::make_shared<const SegmentationSession>(m_session->Clone());
    const auto undo = [this, ended] {
        m_splitsAreExported = std::erase_if(m_ended, [&](const auto& each) { return each.lock() == ended; }) == 0;
        ResumeSession(*ended);
    };
    const auto end = [this, kept = std::weak_ptr(ended)] {
        if (MayLoseSplits()) m_ended.push_back(kept);
        EndSession();
    };
    end();
    m_view.Still()->History().PushHistoryStep(glossan_string("ids_countend"), {undo, end});
}

void CountLayer::ResumeSession(const SegmentationSession& ended)
{
    if (!ended.dulex_segm_inimg().SharesWith(m_view.Still()->Image())) return;
    m_session = ended.Clone();
    UpdateCountRoi();
    ApplyGlobalSettings();
    emit m_counting.StateChanged();
}

void CountLayer::EndSession()
{
    m_session.reset();
    Cancel(m_job);
    EndPreview();
    SetResult(nullptr, {});
    SetSplitMode(false);
    emit Ended();
}

void CountLayer::OnSourceChanged(SourceChange change)
{
    if (change == SourceChange::Calibration) {
        emit Repaint();
        emit ResultChanged();
    }
    if (change != SourceChange::Pixels && change != SourceChange::Size) return;
    if (HasSession() ? !m_session->dulex_segm_inimg().SharesWith(m_view.Still()->Image()) : !IsCountable())
        EndSession();
    emit m_counting.StateChanged();
}

void CountLayer::ChangeSession(const SessionChange& change)
{
    if (!HasSession()) return;
    Progress progress;
    change(*m_session, progress);
    OnCountRun();
}

void CountLayer::ApplyGlobalSettings()
{
    ChangeSession([this](auto& session, Progress& progress) {
        session.dulex_segm_global(m_counting.settings.segmentation, progress);
    });
}

void CountLayer::SetCountRoi(bool on)
{
    m_countRoi = on;
    if (on && !m_view.Selection()) m_view.SetMode(MouseMode::ImageSelect);
    UpdateCountRoi();
    emit m_counting.StateChanged();
}

void CountLayer::UpdateCountRoi()
{
    const QRect region = m_countRoi ? m_view.SelectedPixels().value_or(QRect()) : QRect();
    Progress progress;
    if (HasSession() && m_session->dulex_segm_roi(region, progress)) OnCountRun();
}

// ---- Counting

void CountLayer::SetCategories(std::vector<CountCategory> categories)
{
    m_categories = std::move(categories);
    StartSegmentation();
    OnCountRun();
}

void CountLayer::DeleteCategory(int index)
{
    const bool isCounted = !m_job && m_result.categories == m_categories;
    m_categories.erase(m_categories.begin() + index);
    if (isCounted)
        Count(*m_counted, [index](auto& session, Progress& progress) { session.dulex_segm_del(index, progress); });
    else if (HasSession())
        OnCountRun();
}

void CountLayer::OnCountRun()
{
    std::vector<SegmentationCategory> categories;
    std::ranges::transform(m_categories, std::back_inserter(categories), ForLibrary);
    Count(*m_session,
          [categories](auto& session, Progress& progress) { session.dulex_segm_pro(categories, progress); });
}

void CountLayer::Count(const SegmentationSession& from, SessionChange change)
{
    Restart(
        m_job, m_counting.services.jobs, this,
        [session = std::make_shared<SegmentationSession>(from.Clone()), change](Progress& progress) {
            change(*session, progress);
            return session;
        },
        [this, counted = m_categories](auto session) { SetResult(std::move(session), counted); });
}

void CountLayer::SetResult(std::shared_ptr<const SegmentationSession> counted, std::vector<CountCategory> categories)
{
    m_counted = std::move(counted);
    m_result = {m_counted ? m_counted->dulex_segm_result() : nullptr, std::move(categories)};
    m_highlightedObjects.clear();
    emit Repaint();
    emit ResultChanged();
}

void CountLayer::RunSegmentation(const CountCategory& category)
{
    Restart(
        m_previewJob, m_counting.services.jobs, this,
        [session = std::make_shared<SegmentationSession>(StartSegmentation().Clone()), category = ForLibrary(category)](
            Progress& progress) { return session->dulex_segm_render(category, progress); },
        [this](SharedSegmentation preview) {
            m_preview = std::move(preview);
            emit Repaint();
        });
}

void CountLayer::EndPreview()
{
    Cancel(m_previewJob);
    m_preview.reset();
    emit Repaint();
}

void CountLayer::ApplySegmentationResult(std::vector<int> ids)
{
    std::ranges::sort(ids);
    if (ids == m_highlightedObjects) return;
    m_highlightedObjects = std::move(ids);
    emit Repaint();
    if (m_highlightedObjects.size() != 1) return;
    const QPointF centre = m_result.segmentation->objects[size_t(m_highlightedObjects[0]) - 1].centre;
    if (!m_view.viewport()->rect().contains(m_view.Map().ToClient(centre).toPoint())) m_view.ScrollTo(centre);
}

// ---- Splitting

void CountLayer::SetSplitMode(bool on)
{
    m_splitMode = on && HasSession();
    if (m_splitMode) m_view.SetMode(MouseMode::Pan); // the other tools would take the mouse
    emit m_counting.StateChanged();
}

void CountLayer::AddSplit(const QLine& line)
{
    const auto add = [this, line] {
        m_splitsAreExported = false;
        ChangeSession([&](auto& session, Progress& progress) { session.dulex_segm_split_add(line, progress); });
    };
    const auto undo = [this] { ChangeSession(&SegmentationSession::dulex_segm_split_undo); };
    add();
    m_view.Still()->History().PushHistoryStep(glossan_string("ids_objsplit"), {undo, add});
}

bool CountLayer::MayLoseSplits() const
{
    return !m_splitsAreExported && HasSession() && m_session->HasSplits();
}

// All else of a count can be had again at once. Those of an ended count are still in the history.
QString CountLayer::LossBy(ViewEnd, const QList<CScopeView*>&) const
{
    if (!MayLoseSplits() && std::ranges::all_of(m_ended, [](const auto& each) { return each.expired(); })) return {};
    return glossan_string("ids_splitsnotexported", {m_view.Still()->Title()});
}

bool CountLayer::MousePress(const LayerMouse& mouse)
{
    if (!m_splitMode || mouse.button != Qt::LeftButton) return false;
    const QPointF point = m_view.PointInPixel(mouse.client);
    m_split = QLineF(point, point);
    return true;
}

bool CountLayer::MouseMove(const LayerMouse& mouse)
{
    if (!m_split) return false;
    m_split->setP2(m_view.PointInPixel(mouse.client));
    emit Repaint();
    return true;
}

bool CountLayer::MouseRelease(const LayerMouse& mouse)
{
    if (!m_split || mouse.button != Qt::LeftButton) return false;
    const QLine line(PixelOf(m_split->p1()), PixelOf(m_view.PointInPixel(mouse.client)));
    Abort();
    if (!line.isNull() && HasSession()) AddSplit(line);
    return true;
}

bool CountLayer::KeyPress(QKeyEvent* event)
{
    if (!m_splitMode || event->key() != Qt::Key_Escape) return false;
    m_split ? Abort() : SetSplitMode(false);
    return true;
}

std::optional<QCursor> CountLayer::Cursor(const LayerMouse&)
{
    if (m_splitMode) return Qt::CrossCursor;
    if (m_job) return Qt::BusyCursor;
    return std::nullopt;
}

void CountLayer::Abort()
{
    m_split.reset();
    emit Repaint();
}
