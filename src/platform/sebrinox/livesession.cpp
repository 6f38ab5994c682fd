/*
 * Lets camera frames be worked on by a worker thread, where what the work throws becomes a failure
 * that is reported once and ends the processing.
 */
#include "platform/sebrinox/livesession.h"

#include "image/convert.h"

#include <opencv2/core.hpp>

namespace {

// Only these three kinds of exceptions become a failure; others pass through.
std::optional<Failure> FailureOf(const std::function<void()>& work)
{
    try {
        work();
        return std::nullopt;
    } catch (const Failure& failure) {
        return failure;
    } catch (const std::bad_alloc&) {
        return Failure("ids_memory");
    } catch (const cv::Exception& error) {
        return Failure(error.code == cv::Error::StsNoMem ? "ids_memory" : "ids_errgeneric");
    }
}

} // namespace

void LiveSession::Start(Callbacks callbacks)
{
    // The flag lives in the closure, hence mutable: it lasts from frame to frame, and a new Start
    // begins without it.
    m_worker.emplace([this, callbacks = std::move(callbacks), failed = false](const PackedDib& frame) mutable {
        if (failed) return;
        const std::optional<Failure> failure = FailureOf([&] { Add(frame); });
        failed = failure.has_value();
        failed ? callbacks.failed(*failure) : callbacks.changed();
    });
}

void LiveSession::Feed(const PackedDib& frame)
{
    m_worker->Offer(frame);
}

void LiveSession::Stop()
{
    m_worker.reset();
}

void LiveSession::Add(const PackedDib& frame)
{
    if (QSize(frame.Width(), frame.Height()) != m_frameSize) return;
    AddColorFrame(frame.BitCount() == 24 ? frame : ExpandDibTo24(frame));
}
