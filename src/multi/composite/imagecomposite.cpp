/*
 * Makes a composite of pictures that are already open. OpenImages copies the images of the views
 * that fit into channels of one sample depth; after that, inList tells whether a channel is
 * offered in the combo box or belongs to the composite. m_views runs parallel to the channels, so
 * whatever reorders or removes channels must do the same there. Recomposing happens at once in the
 * calling thread, under a wait cursor.
 */
#include "multi/composite/imagecomposite.h"

#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "multi/composite/adjustbox.h"
#include "multi/composite/listctrlex.h"
#include "multi/composite/selectcolordlg.h"
#include "multi/composite/sourceorderdlg.h"
#include "view/imagelist.h"
#include "view/scopeview.h"
#include "view/stillimage.h"
#include "widgets/dialogs.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QGuiApplication>
#include <QLabel>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

// Back among the source images.
void TakeOutOfList(CompositeChannel& channel)
{
    // Only the base part is reset, which holds the dye; the name, image and pixel scale of the
    // channel stay. The flags are set afterwards so that the reset can't undo them.
    static_cast<CompositePresetChannel&>(channel) = {};
    channel.inList = false;
    channel.enabled = true;
}

} // namespace

ChannelFormat ChannelFormat::Of(const CScopeView& view)
{
    constexpr int kOfLiveSessions = 8;
    // A still tells its own depth, another view with an image counts as 8 bits, and one without an
    // image gets 0, which OpenImages passes over.
    return {view.Source().Size(), view.Still() ? SourceDepth(*view.Still()) : view.HasImage() ? kOfLiveSessions : 0};
}

CDialogColorComposite* ImageCompositeDlg::OpenImages(Shell& shell, const QList<CScopeView*>& views)
{
    Composition composition;
    QList<CScopeView*> taken;
    int storedBits = 0;
    for (CScopeView* view : views) {
        const ChannelFormat format = ChannelFormat::Of(*view);
        // While nothing is taken the comparison is skipped, so the first view with a depth sets
        // the format for the rest.
        if (!format.depth || (!taken.isEmpty() && format != ChannelFormat::Of(*taken.front()))) continue;
        PackedDib image = view->Source().Copy();
        // Deep grey has to be converted first: the test after it then sees a colour image and
        // doesn't need to reduce it to 24 bits.
        if (image.Kind() == PixelKind::Gray16) image = DeepGrayToColor(image);
        if (!IsCompositeSourceImage(image)) image = ExpandDibTo24(image); // a palette, such as that of a dyed picture
        taken << view;
        composition.size = {image.Width(), image.Height()};
        composition.bitCount = std::max(composition.bitCount, image.BitCount());
        composition.channels.push_back({{}, NameOf(*view), image, PixelScaleOf(view->Source()), false});
        if (view->Still()) storedBits = std::max(storedBits, view->Still()->Info().storedBits);
    }
    if (taken.isEmpty()) return nullptr;
    // The greatest depth is known only after the loop. With images of 24 and 48 bits, bitCount is
    // 48 and the channels are brought to 16 bits a sample.
    for (CompositeChannel& channel : composition.channels)
        channel.image = WithSampleBits(channel.image, composition.bitCount / 3);

    auto* dialog = new ImageCompositeDlg(shell, std::move(composition), storedBits);
    // In the order of the channels, so that m_views[i] is the view of channels[i]. OrderSources
    // relies on it.
    for (CScopeView* view : std::as_const(taken)) {
        dialog->m_windows.Mark(*view);
        dialog->m_views << view;
    }
    return dialog;
}

ImageCompositeDlg::ImageCompositeDlg(Shell& shell, Composition composition, int storedBits)
    : CDialogColorComposite(shell, Mode::Images, std::move(composition)), m_storedBits(storedBits),
      m_sources(new QComboBox)
{
    m_sources->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    auto* label = new QLabel(u"S&ource Images:"_s);
    label->setBuddy(m_sources);
    auto* row = new QHBoxLayout;
    row->addWidget(label);
    row->addWidget(m_sources, 1);
    QPushButton* order = AddButton(*row, "order", u"..."_s, [this] { OrderSources(); });
    order->setToolTip(u"Order or remove the source images"_s);
    order->setEnabled(m_composition.channels.size() > 1);
    // The cast needs the base class to have given the dialog a box layout. Index 0 puts the
    // sources on top.
    static_cast<QBoxLayout*>(layout())->insertLayout(0, row);
    setTabOrder(m_sources, order);
    m_add->setDefault(true);
    // Comes after the controls are made, since the override of UpdateControls uses m_sources. In
    // the base constructor a virtual call wouldn't reach that override.
    Start();
    m_sources->setFocus();
}

void ImageCompositeDlg::UpdateControls()
{
    const int current = m_sources->currentIndex();
    m_sources->clear();
    for (int index = 0; const CompositeChannel& channel : m_composition.channels) {
        // The item carries the index of its channel, because positions in the combo box shift as
        // channels go into the list.
        if (!channel.inList) m_sources->addItem(channel.name, index);
        ++index;
    }
    // Keeps the position, not the source: when the second of three is added, the former third is
    // chosen next. With no sources left the result is -1, no choice.
    m_sources->setCurrentIndex(std::min(std::max(current, 0), m_sources->count() - 1));
    m_sources->setEnabled(m_sources->count() > 0);
    m_add->setEnabled(m_sources->count() > 0);
    const CompositeChannel* selected = GetSelectedChannel();
    m_dye->setEnabled(selected && !selected->background);
    CDialogColorComposite::UpdateControls();
}

void ImageCompositeDlg::OnAddChannel()
{
    // The combo box must not be empty here; UpdateControls disables the button when it is.
    const int index = m_sources->currentData().toInt();
    CompositeChannel& channel = m_composition.channels[size_t(index)];
    CDialogAddImage dialog(this, m_dyeFiles, {channel.color, channel.dyeName}, false, !m_composition.HasBackground());
    // The dialog runs its own event loop, in which the composite may be closed, hence the second
    // test.
    if (dialog.exec() != QDialog::Accepted || !IsOpen()) return;
    channel.SetDye(dialog.Choice().color, dialog.Choice().name, dialog.IsBackground());
    channel.inList = true;
    OnChannelsChanged();
    m_list->SelectChannel(index); // it is the one to adjust now
}

void ImageCompositeDlg::OnDye()
{
    // Needs a selected channel that isn't the background, the condition under which UpdateControls
    // enables the button.
    CompositeChannel& channel = *GetSelectedChannel();
    const std::optional<DyeChoice> dye = SelectDyeColor(this, m_dyeFiles, {channel.color, channel.dyeName});
    if (!dye || !IsOpen()) return;
    channel.SetDye(dye->color, dye->name, false);
    OnChannelsChanged();
}

void ImageCompositeDlg::OrderSources()
{
    QStringList names;
    for (const CompositeChannel& channel : m_composition.channels)
        names << channel.name;
    CCompositeAvaDlg dialog(this, names);
    if (dialog.exec() != QDialog::Accepted || !IsOpen()) return;
    const std::vector<int> order = dialog.Order();
    // Order holds the old indices, without the removed ones. For three sources, 0 1 2 changes
    // nothing, while 2 0 puts the third first and drops the second.
    if (std::ssize(order) == names.size() && std::ranges::is_sorted(order)) return;

    std::vector<CompositeChannel> ordered;
    QList<QPointer<CScopeView>> views;
    for (int index : order) {
        // Kept sources leave the composite too and lose their dyes, so the work starts anew after
        // a change of order.
        TakeOutOfList(ordered.emplace_back(m_composition.channels[size_t(index)]));
        // Taking the pointer out leaves null behind, so what remains in m_views are the views of
        // removed sources.
        views << std::exchange(m_views[index], nullptr);
    }
    m_composition.channels = std::move(ordered);
    // Goes through the old list while m_views already has the new one. Null entries are views that
    // were kept or have been closed since.
    for (const QPointer<CScopeView>& removed : std::exchange(m_views, views))
        if (removed) m_windows.Unmark(*removed);
    m_shell.UpdateCommandUi();
    m_sources->setCurrentIndex(0);
    OnChannelsChanged();
}

void ImageCompositeDlg::FillItemMenu(QMenu& menu)
{
    AddItem(menu, u"&Delete"_s, HasOneSelected(), [this] {
        TakeOutOfList(*GetSelectedChannel());
        OnChannelsChanged();
    });
    AddItem(menu, u"E&xport"_s, HasOneSelected(), [this] { ExportChannel(*GetSelectedChannel()); });
    AddItem(menu, u"&Reset"_s, m_list->topLevelItemCount() > 0, [this] { ResetAll(); });
}

void ImageCompositeDlg::ResetAll()
{
    std::ranges::for_each(m_composition.channels, TakeOutOfList);
    m_composition.global = {};
    m_list->Show({});
    m_adjust->AdjustSelected();
    m_sources->setCurrentIndex(0);
    UpdateControls();
    // No channel is in the list any more, so the result is closed and not composed again.
    m_windows.CloseResult();
}

bool ImageCompositeDlg::CanLoadPreset(const CompositePreset& preset) const
{
    // Counts all sources, whether they are in the list or not.
    return preset.channels.size() == m_composition.channels.size();
}

void ImageCompositeDlg::RequestRecompose()
{
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    // The guard gives the cursor back even when Recompose throws.
    const auto restoreCursor = qScopeGuard(QGuiApplication::restoreOverrideCursor);
    SendResult(m_composition.Recompose());
}

void ImageCompositeDlg::BestFitAll()
{
    m_composition.global.levels = m_composition.BestFit();
    OnChannelsChanged();
}

CompositeResult ImageCompositeDlg::ResultOf(PackedDib image, const PixelScale& pixelScale) const
{
    return {.image = std::move(image), .pixelScale = pixelScale, .storedBits = m_storedBits};
}
