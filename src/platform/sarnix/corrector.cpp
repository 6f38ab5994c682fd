/*
 * Averages frames into references and corrects pictures by subtracting offsets and multiplying by
 * gains. A frame goes through ProcessFrame, which first adds it to the capture it was exposed for,
 * then checks how the references fit it, and corrects it last. The mutex guards the references and
 * the running capture, which other threads may change in between; the sum and the cache of fitted
 * references are used without it and so belong to the camera's thread. A capture is known by its
 * object's address: a new object makes frames exposed for the old one worthless.
 */
#include "platform/sarnix/corrector.h"

#include "base/processor.h"
#include "image/pixels.h"

#include <algorithm>

using enum Correction;

namespace {

// The scales repeat with the channels and start anew in each block, so this must be a multiple of
// the channel count, or colours would swap scales from one block to the next. 96 suits 1, 3 and 4
// channels.
constexpr int kBlock = 96; // samples handled at once: whole pixels and whole registers

// What an offset of the reference is in the picture: (offset - zero) * scale, for each sample of a block.
struct OffsetScale {
    float scale[kBlock];
    float zero;
    float black; // the picture's black level: it is no light, so gains leave it alone
    float white;
};

// Saturated pixels stay white, since their true brightness is unknown; but hot pixels are corrected.
template <class Sample>
WITH_AVX2_CLONE void CorrectRow(const OffsetScale& __restrict terms, const uint16_t* __restrict offsets,
                                const uint16_t* __restrict gains, Sample* __restrict row, int count)
{
    const float white = terms.white, black = terms.black;
    for (int done = 0; done < count; done += kBlock) {
        const int block = std::min(kBlock, count - done);
        for (int i = 0; i < block; ++i) {
            const float sample = row[done + i], offset = (float(offsets[done + i]) - terms.zero) * terms.scale[i];
            const float gain = float(gains[done + i]) * (1.0f / ReferenceFrame::kUnitGain);
            const float value = (sample - offset - black) * gain + black + 0.5f;
            // In 8 bits, a sample of 255 with an offset of 100 stays 255. With an offset of 130,
            // twice of which is above 255, it counts as a hot pixel and becomes 125 at unit gain
            // and black 0.
            const float least = (sample >= white) & (2 * offset < white) ? white : 0.0f;
            row[done + i] = Sample(int(std::min(std::max(value, least), white)));
        }
    }
}

// Offsets or gains may be null.
template <class Sample>
void CorrectRows(PackedDib& picture, const OffsetScale& terms, const PackedDib& offsets, const PackedDib& gains)
{
    const int count = picture.Width() * ChannelsOf(picture);
    // Neutral rows stand in for what is missing, so that CorrectRow needs no cases: without
    // offsets zero and scales are 0 too, and the unit gain multiplies by 1.
    const std::vector<uint16_t> noOffsets(size_t(count), 0), noGains(size_t(count), ReferenceFrame::kUnitGain);
    const auto rows = EditRows<Sample>(picture);
    ForEachBand(picture.Height(), picture.Stride(), [&](int64_t first, int64_t last) {
        for (int64_t y = last; y-- > first;) // as they lie in memory
            CorrectRow(terms, offsets ? ReadRows<uint16_t>(offsets)[y] : noOffsets.data(),
                       gains ? ReadRows<uint16_t>(gains)[y] : noGains.data(), rows[y], count);
    });
}

} // namespace

bool Corrector::Has(Correction correction)
{
    const bool hasFlatField = m_type == CameraDeviceType::Sam || m_type == CameraDeviceType::His;
    return KindOf(m_type) == CameraKind::Sdk || correction == DarkField || (correction == FlatField && hasFlatField);
}

CorrectionState Corrector::State(Correction correction)
{
    const std::lock_guard lock(m_mutex);
    const Data& data = m_data[size_t(correction)];
    const bool runs = m_capture && m_capture->correction == correction;
    // A fit not yet checked is reported as Fits, and the counts are 0 while the capture that runs
    // is for another correction.
    return {data.reference != nullptr, data.enabled, data.fit.value_or(CorrectionFit::Fits),
            runs ? m_capture->captured : 0, runs ? m_capture->wanted : 0};
}

void Corrector::Enable(Correction correction, bool on)
{
    const std::lock_guard lock(m_mutex);
    Data& data = m_data[size_t(correction)];
    // Without a reference it stays off. Neither Import nor a finished capture turns it on, so this
    // must be called once there is data.
    data.enabled = on && data.reference;
}

void Corrector::Capture(Correction correction, int frames)
{
    const std::lock_guard lock(m_mutex);
    m_capture = std::make_shared<RunningCapture>(RunningCapture{correction, std::max(1, frames)});
}

std::optional<Correction> Corrector::CaptureAnew(bool darkFieldToo)
{
    const std::lock_guard lock(m_mutex);
    if (!m_capture || (m_capture->correction == DarkField && !darkFieldToo)) return std::nullopt;
    // A new object rather than a reset counter: frames already exposed for the old one then fail
    // the comparison in Collect.
    m_capture = std::make_shared<RunningCapture>(RunningCapture{m_capture->correction, m_capture->wanted});
    return m_capture->correction;
}

void Corrector::Import(Correction correction, Reference reference)
{
    const std::lock_guard lock(m_mutex);
    Data& data = m_data[size_t(correction)];
    // The old reference moves into the parameter, which outlives the lock, so large data isn't
    // freed while other threads wait.
    data.reference.swap(reference);
    // An empty fit differs from every result, so CheckFit reports a change at the next frame.
    data.fit.reset();
}

Corrector::Reference Corrector::Export(Correction correction)
{
    const std::lock_guard lock(m_mutex);
    return m_data[size_t(correction)].reference;
}

Corrector::ForCapture Corrector::Capturing()
{
    const std::lock_guard lock(m_mutex);
    return m_capture;
}

std::optional<Correction> Corrector::ProcessFrame(PackedDib& frame, const SensorReadout& readout,
                                                  const ForCapture& capture)
{
    // Must come before Correct, or the reference would be measured on frames that are already
    // corrected.
    if (capture) Collect(capture, frame, readout);
    const std::optional<Correction> changed = CheckFit(frame, readout);
    Correct(frame, readout);
    return capture ? capture->correction : changed;
}

void Corrector::Collect(const ForCapture& capture, PackedDib frame, const SensorReadout& readout)
{
    std::unique_lock lock(m_mutex);
    if (capture != m_capture) return;
    // The first frame of a capture drops what an abandoned one left in the sum.
    if (capture->captured == 0) m_sum = {};
    // Adding a frame takes long, and State and the other calls needn't wait for it.
    lock.unlock();

    if (capture->correction == FlatField)
        Apply(frame, readout, nullptr); // its factors are for pictures without offsets
    m_sum.Add(frame, readout);
    Reference reference;
    if (m_sum.Count() >= capture->wanted)
        reference = std::make_shared<const ReferenceFrame>(std::exchange(m_sum, {}).Finish(capture->correction));

    lock.lock();
    // Another capture may have begun while the lock was open; then even a finished reference is
    // dropped.
    if (capture != m_capture) return;
    m_capture->captured = m_sum.Count();
    if (!reference) return;
    m_data[size_t(capture->correction)].reference = std::move(reference);
    // The caller's pointer keeps the object alive, so ProcessFrame can still read its correction
    // afterwards.
    m_capture.reset();
}

void Corrector::Correct(PackedDib& picture, const SensorReadout& readout)
{
    Apply(picture, readout, InForce(FlatField, picture, readout));
}

std::optional<Correction> Corrector::CheckFit(const PackedDib& frame, const SensorReadout& readout)
{
    std::optional<Correction> changed;
    const std::lock_guard lock(m_mutex);
    for (const Correction correction : {DarkField, FlatField, FixedPattern}) {
        Data& data = m_data[size_t(correction)];
        if (!data.reference) continue;
        const CorrectionFit fit = FitOf(*data.reference, correction, frame, readout);
        // Disabled references are checked too, so State can tell of a fit before the correction is
        // turned on.
        if (std::exchange(data.fit, fit) != fit) changed = correction;
    }
    return changed;
}

Corrector::Reference Corrector::InForce(Correction correction, const PackedDib& picture, const SensorReadout& readout)
{
    std::unique_lock lock(m_mutex);
    const Data& data = m_data[size_t(correction)];
    const Reference reference = data.enabled ? data.reference : nullptr;
    lock.unlock();
    // The fit is worked out anew instead of taken from the data, since a still may show another
    // part than the last frame. The reference is immutable, so this needs no lock.
    const bool covers = reference && FitOf(*reference, correction, picture, readout) != CorrectionFit::CoversPart;
    return covers ? reference : nullptr;
}

// A dark frame holds the fixed pattern too, so only one of them is subtracted. The black level stays.
void Corrector::Apply(PackedDib& picture, const SensorReadout& readout, const Reference& flat)
{
    const Reference dark = InForce(DarkField, picture, readout);
    const Reference subtracted = dark ? dark : InForce(FixedPattern, picture, readout);
    if (!subtracted && !flat) return;
    const auto white = float(SampleMax(picture.BitCount()));
    OffsetScale terms{.scale = {}, .zero = 0, .black = float(readout.black) * white, .white = white};
    PackedDib offsets, gains;
    if (subtracted) {
        // An offset equal to the reference's own black level subtracts nothing, so the picture
        // keeps its black level.
        terms.zero = dark ? float(std::clamp(dark->readout.black, 0.0, 1.0) * 65535) : ReferenceFrame::kPatternZero;
        for (int i = 0; i < kBlock; ++i) {
            const size_t c = size_t(i % ChannelsOf(picture));
            // From 16 bits to the picture's depth, and from the reference's gain to the present
            // one: 2570 above zero at twice the gain is 2570 * 255 / 65535 * 2 = 20 in an 8-bit
            // picture.
            terms.scale[i] = float(white / 65535 * readout.gains[c] / subtracted->readout.gains[c]);
        }
        offsets = Fit(subtracted, picture, readout);
    }
    if (flat) gains = Fit(flat, picture, readout);
    (white > 255 ? CorrectRows<uint16_t> : CorrectRows<uint8_t>)(picture, terms, offsets, gains);
}

PackedDib Corrector::Fit(const Reference& reference, const PackedDib& picture, const SensorReadout& readout)
{
    constexpr size_t kKept = 4; // offsets and gains, for the frames and for stills
    // The cache holds weak pointers, so it doesn't keep replaced references alive; their fitted
    // samples go here.
    std::erase_if(m_fitted, [](const Fitted& fitted) { return fitted.reference.expired(); });
    auto found = std::ranges::find_if(m_fitted, [&](const Fitted& fitted) {
        return fitted.reference.lock() == reference && fitted.toSensor == readout.toSensor &&
               fitted.samples.Width() == picture.Width() && fitted.samples.Height() == picture.Height() &&
               ChannelsOf(fitted.samples) == ChannelsOf(picture);
    });
    if (found == m_fitted.end()) {
        // The last entry is the one unused for longest, thanks to the rotation below.
        if (m_fitted.size() == kKept) m_fitted.pop_back();
        found = m_fitted.insert(m_fitted.end(),
                                {reference, readout.toSensor, FitReference(*reference, picture, readout.toSensor)});
    }
    // Moves the entry to the front and the ones before it back by one: A B C becomes C A B when C
    // was found.
    std::rotate(m_fitted.begin(), found, found + 1);
    return m_fitted.front().samples;
}
