/*
 * Runs a fusion job from the checks to the finished picture. The quick method takes the slices as
 * they are and aligns them itself, while the pyramid methods first measure the corrections, if
 * asked to, and then load the slices again to correct and add them one by one.
 */
#include "multi/edf/fusion/edfjob.h"

#include "multi/edf/fusion/align.h"
#include "multi/edf/fusion/pyramidfusion.h"
#include "multi/edf/fusion/quickfusion.h"
#include "multi/edf/fusion/slices.h"

namespace {
// Two passes, so that memory doesn't grow with the stack: the first finds how each slice must be changed, the second
// changes and fuses one at a time.
PackedDib FuseByPyramids(Slices& slices, const EdfOptions& options, Progress& progress)
{
    const int count = slices.Count();
    const bool aligns = options.alignMode != EdfAlignMode::None;
    // The share of the progress that alignment takes. With ShiftScale and ten slices, the fifth
    // one added reports 0.4 + 0.55 * 5 / 10 = 0.675. The last 5 % are left for Finish.
    const double start = !aligns ? 0 : options.alignMode == EdfAlignMode::ShiftScale ? 0.4 : 0.8;
    constexpr double kFused = 0.95;

    // Without alignment these stay at their defaults, for which SourceOf gives the identity.
    std::vector<SliceCorrection> corrections(count);
    if (aligns) corrections = edf_align(slices, options.alignMode, options.params.maxAngle, progress, start);
    const auto fusion = PyramidFusion::Create(options.method, slices.Size(), progress);
    for (int index = 0; index < count; ++index) {
        PackedDib slice = slices.Take(index);
        if (aligns) slice = Corrected(std::move(slice), corrections[index], options.alignMode);
        fusion->Add(slice, SourceOf(slices.Size(), corrections[index].motion, options.alignMode));
        progress.Report(start + (kFused - start) * (index + 1) / count, 1);
    }
    return fusion->Finish(options.params);
}
} // namespace

PackedDib edf_worker(const EdfJob& job, Progress& progress)
{
    // Both checks come before any slice is loaded. The alignment relies on there being at least
    // one.
    if (job.names.size() > kMaxEdfSlices) throw Failure("ids_maxedf", {QString::number(kMaxEdfSlices)});
    if (job.names.isEmpty()) throw Failure("ids_errgeneric");
    progress.Report(0, 1);
    Slices slices(job, progress);
    PackedDib result = job.options.method == EdfMethod::Quick
                           ? edf_quick_fuse(slices, job.options.params.autoReference, progress)
                           : FuseByPyramids(slices, job.options, progress);
    result.SetResolution(slices.Resolution().x(), slices.Resolution().y());
    progress.Report(1, 1);
    return result;
}
