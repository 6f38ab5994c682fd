/*
 * Works out the picture that a composition's channels add up to. Recompose and BestFit gather the
 * channels in the same way, so the levels are fitted to the sum that is shown, while ExportChannel
 * renders a single one by itself.
 */
#include "multi/composite/composition.h"

#include <algorithm>
#include <utility>

namespace {

TintedChannel ComposeChannel(const CompositeChannel& channel, const CompositeAdjustment& global)
{
    // The offsets add up: 5 to the right for the channel and 10 for the whole give 15. The global
    // levels aren't applied here but to the finished sum.
    return {channel.image, channel.color, channel.adjustment.levels, channel.adjustment.offset + global.offset};
}

std::vector<TintedChannel> ComposedChannels(const Composition& composition, PackedDib liveFrame)
{
    std::vector<TintedChannel> composed;
    for (const CompositeChannel& channel : composition.channels) {
        if (!channel.IsComposed()) continue;
        composed.push_back(ComposeChannel(channel, composition.global));
        // The exchange empties the frame, so a second channel without a picture gets none.
        if (!channel.image) composed.back().image = std::exchange(liveFrame, {});
    }
    return composed;
}

} // namespace

void CompositeChannel::SetDye(QRgb dyeColor, const QString& dye, bool isBackground)
{
    background = isBackground;
    // The given colour is dropped for a background, though the dye's name is kept.
    color = background ? kUntinted : dyeColor;
    dyeName = dye;
}

PackedDib Composition::Recompose(const PackedDib& liveFrame) const
{
    return ComposeChannels(size, bitCount, ComposedChannels(*this, liveFrame), global.levels);
}

CompositeLevels Composition::BestFit(const PackedDib& liveFrame) const
{
    std::vector<TintedChannel> composed = ComposedChannels(*this, liveFrame);
    // Only the levels are reset. The offsets stay, as they decide which pixels are summed.
    for (TintedChannel& channel : composed)
        channel.levels = {};
    return ComputeAutoLevels(ComposeChannels(size, bitCount, composed));
}

PackedDib Composition::ExportChannel(const CompositeChannel& channel) const
{
    PackedDib image = ComposeChannels(size, bitCount, {ComposeChannel(channel, global)});
    // The resolution is taken from the channel's own header, so the channel must have a picture.
    image.SetResolution(channel.image.Header().biXPelsPerMeter, channel.image.Header().biYPelsPerMeter);
    return image;
}

PixelScale Composition::GetPixelScale(const PixelScale& live) const
{
    const auto first = std::ranges::find_if(
        channels, [](const CompositeChannel& channel) { return channel.IsComposed() && channel.image; });
    return first == channels.end() ? live : first->pixelScale;
}

bool Composition::HasBackground() const
{
    return std::ranges::any_of(channels, &CompositeChannel::background);
}
