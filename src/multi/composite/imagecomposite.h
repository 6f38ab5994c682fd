#pragma once

#include "multi/composite/compositedlg.h"

class QComboBox;

// What the images of a composite have in common.
struct ChannelFormat {
    QSize size;
    int depth = 0; // as SourceDepth has it; 0: can't be a channel
    static ChannelFormat Of(const CScopeView& view);
    bool operator==(const ChannelFormat&) const = default;
};

// The composite of open images of one size.
class ImageCompositeDlg : public CDialogColorComposite {
public:
    // The first view whose image can be a channel decides on size and depth; others that don't fit are passed over.
    // Those that are taken belong to the composite from then on. Null when none is.
    static CDialogColorComposite* OpenImages(Shell& shell, const QList<CScopeView*>& views);

private:
    ImageCompositeDlg(Shell& shell, Composition composition, int storedBits);

    void OnAddChannel() override;
    void OnDye() override;
    void FillItemMenu(QMenu& menu) override;
    bool CanLoadPreset(const CompositePreset& preset) const override;
    void RequestRecompose() override;
    void BestFitAll() override;
    QString ChannelText(const CompositeChannel& channel) const override { return channel.name; }
    CompositeResult ResultOf(PackedDib image, const PixelScale& pixelScale) const override;
    void UpdateControls() override;

    void OrderSources();
    void ResetAll();

    const int m_storedBits;
    QComboBox* m_sources;
    QList<QPointer<CScopeView>> m_views; // that the channels were taken from
};
