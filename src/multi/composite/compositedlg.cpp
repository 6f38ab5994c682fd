/*
 * Runs the modeless dialog in which channels are tinted, shifted and levelled before they are
 * summed into one picture. All edits go into one composition: the list and the adjustment box
 * change it, are then refilled from it, and the derived class is asked for a new sum, which comes
 * back through SendResult. A derived constructor must call Start, because filling the list needs
 * its virtual methods. Once the dialog is closed the channels are gone, so late menu and preset
 * actions test the open flag first.
 */
#include "multi/composite/compositedlg.h"

#include "multi/composite/adjustbox.h"
#include "multi/composite/listctrlex.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogplace.h"
#include "widgets/dialogs.h"
#include "widgets/presetmenu.h"

#include <QBoxLayout>
#include <QEvent>
#include <QMenu>
#include <QStyle>

using namespace Qt::StringLiterals;

namespace {

constexpr char kDialog[] = "IDD_COLOR_COMPOSITE";
constexpr int kMaxPresets = 32;

// These are the column indexes of kSizeNames, so the order here and there must agree.
enum SizeValue { kDpi, kWidth, kHeight };
constexpr const char* kSizeNames[][3] = {{"IDPI", "IWidth", "IHeight"}, {"VDPI", "VWidth", "VHeight"}}; // by mode

// A button whose menu is filled each time that it opens.
void AddMenuButton(QLayout& layout, const char* name, const QString& text, std::function<void(QMenu&)> fill)
{
    QPushButton* button = AddButton(layout, name, text, [] {});
    auto* menu = new QMenu(button);
    button->setMenu(menu);
    QObject::connect(menu, &QMenu::aboutToShow, menu, [menu, fill = std::move(fill)] {
        menu->clear();
        // clear() leaves submenus alive, since they are child widgets of the menu and not its
        // actions. Without this line they would pile up with each opening.
        qDeleteAll(menu->findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
        Guarded([&] { fill(*menu); });
    });
}

} // namespace

// Members are initialised in the order of their declaration, so m_dyeFiles is ready when
// m_dyeTable is read from it. The list and the box start without a parent and get the dialog as
// theirs through the layouts.
CDialogColorComposite::CDialogColorComposite(Shell& shell, Mode mode, Composition composition)
    : QDialog(shell.Window()), m_shell(shell), m_dyeFiles(DyeFiles::Of(shell.GetServices().paths)),
      m_composition(std::move(composition)), m_windows(shell, *this),
      m_list(new CListCtrlEx(mode == Mode::Live ? "ids_imag" : "ids_name")), m_adjust(new AdjustBox), m_mode(mode),
      m_dyeTable(ReadDyeList(m_dyeFiles)), m_presets(CompositePresetStorage(shell.GetServices().profile), kMaxPresets)
{
    setWindowTitle(u"Color Composite"_s);
    auto* channels = new QHBoxLayout;
    channels->addWidget(m_list, 1);
    channels->addLayout(MakeButtons());
    auto* column = new QVBoxLayout(this);
    column->addLayout(channels, 1);
    column->addWidget(m_adjust);

    connect(m_list, &QTreeWidget::itemSelectionChanged, this, [this] { UpdateControls(); });
    // The number is an index into all channels, not a row of the list. OnToggled comes first, so
    // that whatever a derived class changes there is already part of the refill and the new sum.
    connect(m_list, &CListCtrlEx::Toggled, this, [this](int channel, bool enabled) {
        m_composition.channels[size_t(channel)].enabled = enabled;
        Guarded([this] {
            OnToggled();
            OnChannelsChanged();
        });
    });
    connect(m_adjust, &AdjustBox::TargetChanged, this, [this] { UpdateControls(); });
    connect(m_adjust, &AdjustBox::Changed, this,
            [this](const CompositeAdjustment& adjustment) { Guarded([&] { Adjust(adjustment); }); });
    connect(m_adjust, &AdjustBox::BestFitRequested, this, [this] { Guarded([this] { BestFit(); }); });
    // The end of a live or playback window closes the dialog in both modes.
    connect(&shell.Events(), &ShellEvents::WindowClosed, this, [this](ChildWindow* window) {
        if (WindowKinds{WindowKind::Live, WindowKind::Playback}.Has(window->Kind())) reject();
    });
    shell.Window()->installEventFilter(this);
}

QLayout* CDialogColorComposite::MakeButtons()
{
    auto* buttons = new QVBoxLayout;
    m_add = AddButton(*buttons, "add", u"&Add"_s, [this] { OnAddChannel(); });
    m_dye = AddButton(*buttons, "dye", u"&Dye..."_s, [this] { OnDye(); });
    AddMenuButton(*buttons, "item", u"&Item"_s, [this](QMenu& menu) {
        // The entries are new at each opening, so glossan_menu has to run after each filling and
        // not once in the constructor.
        FillItemMenu(menu);
        glossan_menu(&menu);
    });
    AddMenuButton(*buttons, "preset", u"&Preset"_s, [this](QMenu& menu) { FillPresetItems(menu); });
    buttons->addStretch();
    return buttons;
}

// The order counts: the texts and rows determine the natural size, adjustSize takes it, and
// RestoreSize then uses it as the default for what isn't stored. The dialog is moved last, when
// its size is final.
void CDialogColorComposite::Start()
{
    glossan_dialog(this, kDialog);
    FillChannelLists();
    UpdateControls();
    adjustSize();
    RestoreSize();
    MoveToCorner(*this);
}

// Each mode keeps its own size: kWidth is stored as "IWidth" for images and as "VWidth" for the
// live picture.
IntSetting CDialogColorComposite::SizeSetting(int which, int defaultValue) const
{
    return {"Composite", kSizeNames[int(m_mode)][which], defaultValue};
}

// A size in pixels means little at another resolution. If 96 was stored and the screen now has
// 120, width and height are reset to 0 before they are read. A missing DPI value defaults to the
// present one and so counts as unchanged.
void CDialogColorComposite::RestoreSize()
{
    Profile& profile = m_shell.GetServices().profile;
    if (profile.Get(SizeSetting(kDpi, logicalDpiY())) != logicalDpiY())
        for (int which : {kWidth, kHeight})
            profile.Set(SizeSetting(which, 0), 0);
    const QSize stored(profile.Get(SizeSetting(kWidth, width())), profile.Get(SizeSetting(kHeight, height())));
    // The smaller side decides, so a stored 800 by 0 is ignored as a whole and the size from
    // adjustSize stays.
    if (std::min(stored.width(), stored.height()) > style()->pixelMetric(QStyle::PM_TitleBarHeight)) resize(stored);
}

// Closing ends here, whether by button, by reject or by the event filter. The exchange lets the
// cleanup run once, even if a step of it leads back here.
void CDialogColorComposite::done(int result)
{
    if (std::exchange(m_open, false)) {
        // The derived class is told while the channels still exist.
        OnClosing();
        for (const auto& [which, value] : {std::pair(kDpi, logicalDpiY()), {kWidth, width()}, {kHeight, height()}})
            m_shell.GetServices().profile.Set(SizeSetting(which, 0), value);
        // The list goes before the channels, so that no row holds an index into an empty vector.
        m_list->Show({});
        m_composition.channels.clear();
        Guarded([this] { m_windows.UnmarkAll(); });
    }
    QDialog::done(result);
}

// The windows that belong to the composite mustn't keep the program from ending.
bool CDialogColorComposite::eventFilter(QObject* watched, QEvent* event)
{
    // reject() reaches done() at once, so the marks that forbid closing are off the views before
    // the main window handles the event. The event itself is passed on, not swallowed.
    if (event->type() == QEvent::Close && watched == parent()) reject();
    return QDialog::eventFilter(watched, event);
}

void CDialogColorComposite::FillChannelLists()
{
    std::vector<CListCtrlEx::Row> rows;
    // The index also counts the channels that are skipped, as Toggled and SelectedChannels hand it
    // back for use in the vector. With the first of three channels out of the list, the rows carry
    // 1 and 2.
    for (int index = -1; const CompositeChannel& channel : m_composition.channels) {
        ++index;
        if (!channel.inList) continue;
        rows.push_back({index, channel.enabled, channel.background ? QColor() : QColor(channel.color),
                        ChannelText(channel), ChannelTip(channel, m_dyeTable, ReportsExposure())});
    }
    m_list->Show(rows);
}

// The pointer leads into the channel vector, so it must not be kept while channels are added or
// removed. It is null without a selection.
CompositeChannel* CDialogColorComposite::GetSelectedChannel()
{
    const std::vector<int> selected = m_list->SelectedChannels();
    return selected.empty() ? nullptr : &m_composition.channels[size_t(selected.front())];
}

bool CDialogColorComposite::HasOneSelected() const
{
    return m_list->SelectedChannels().size() == 1;
}

bool CDialogColorComposite::HasComposedImage() const
{
    return std::ranges::any_of(m_composition.channels,
                               [](const CompositeChannel& channel) { return channel.IsComposed() && channel.image; });
}

// Null means that there is nothing to adjust: an empty list when the box is set to the whole, no
// selection when it is set to one channel.
CompositeAdjustment* CDialogColorComposite::AdjustmentInUse()
{
    if (m_adjust->AdjustsAll()) return m_list->topLevelItemCount() > 0 ? &m_composition.global : nullptr;
    CompositeChannel* channel = GetSelectedChannel();
    return channel ? &channel->adjustment : nullptr;
}

void CDialogColorComposite::UpdateControls()
{
    const CompositeChannel* channel = GetSelectedChannel();
    // Fitting one channel needs its picture. Fitting the whole is offered at once for images, but
    // in live mode only when a composed channel has been captured.
    const bool canFit =
        m_adjust->AdjustsAll() ? m_mode == Mode::Images || HasComposedImage() : channel && channel->image;
    m_adjust->Show(AdjustmentInUse(), canFit);
}

void CDialogColorComposite::OnChannelsChanged()
{
    // done() has emptied the channels by then, and a sum of nothing must not be requested.
    if (!m_open) return;
    FillChannelLists();
    UpdateControls();
    RequestRecompose();
}

// Also the way by which BestFit applies its levels, which is why the controls are shown anew even
// though the box itself may have sent the values.
void CDialogColorComposite::Adjust(const CompositeAdjustment& adjustment)
{
    CompositeAdjustment* inUse = AdjustmentInUse();
    if (!inUse) return;
    *inUse = adjustment;
    UpdateControls();
    RequestRecompose();
}

// For one channel only the levels are replaced and its offset is kept. The whole is left to the
// derived class.
void CDialogColorComposite::BestFit()
{
    if (m_adjust->AdjustsAll()) return BestFitAll();
    if (const CompositeChannel* channel = GetSelectedChannel())
        Adjust({ComputeAutoLevels(channel->image), channel->adjustment.offset});
}

// The live scale counts only if no composed channel has a picture of its own.
void CDialogColorComposite::SendResult(PackedDib image, const PixelScale& live)
{
    m_windows.Show(ResultOf(std::move(image), m_composition.GetPixelScale(live)));
}

void CDialogColorComposite::ExportChannel(const CompositeChannel& channel)
{
    m_windows.Export(ResultOf(m_composition.ExportChannel(channel), channel.pixelScale));
}

void CDialogColorComposite::AddItem(QMenu& menu, const QString& text, bool enabled, std::function<void()> action)
{
    QAction* item = menu.addAction(text, this, [this, action = std::move(action)] {
        // Tested when the item is triggered, not when the menu is filled, because the dialog can
        // close in between.
        if (m_open) Guarded(action);
    });
    item->setEnabled(enabled);
}

bool CDialogColorComposite::CanSavePreset() const
{
    return std::ranges::any_of(m_composition.channels, &CompositeChannel::IsComposed);
}

// Channels that are switched off or not in the list are left out. Appending copies just the preset
// part of a channel, without its name, picture or scale.
QByteArray CDialogColorComposite::CurrentPreset() const
{
    CompositePreset preset{m_composition.global};
    for (const CompositeChannel& channel : m_composition.channels)
        if (channel.IsComposed()) preset.channels.push_back(channel);
    return preset.ToBytes();
}

// The stored channels are taken in step with the present ones and without an end test, so a preset
// with fewer channels must be kept out beforehand, which is the job of CanLoadPreset.
void CDialogColorComposite::LoadPreset(const CompositePreset& preset)
{
    m_composition.global = preset.global;
    for (auto stored = preset.channels.begin(); CompositeChannel & channel : m_composition.channels) {
        // Only the base part is assigned, so the channel keeps its own name, picture and scale.
        static_cast<CompositePresetChannel&>(channel) = *stored++;
        channel.enabled = channel.inList = true;
        // Keeps the rule of SetDye that a background is untinted, whatever colour was stored.
        if (channel.background) channel.color = kUntinted;
    }
}

void CDialogColorComposite::FillPresetItems(QMenu& menu)
{
    const PresetFile file{{glossan_dlgtext(kDialog, u"Color Composite Preset Files"_s), u"ccp"_s},
                          SerializeCompositePresets,
                          ParseCompositePresets};
    PresetMenu presets{
        .store = m_presets,
        .manager = {"IDD_COMPOSITE_MAN", file},
        .apply =
            [this](const QByteArray& data) {
                if (!m_open) return;
                m_list->clearSelection();
                LoadPreset(CompositePreset::FromBytes(data));
                OnChannelsChanged();
            },
        .isListed = [this](const Preset& preset) { return m_presets.All().indexOf(preset) < kMaxPresets; },
        .isEnabled = [this](const Preset& preset) { return CanLoadPreset(CompositePreset::FromBytes(preset.data)); }};
    // The bytes are taken now, so what gets saved is the state in which the menu was opened.
    if (CanSavePreset()) presets.current = [current = CurrentPreset()] { return current; };
    FillPresetMenu(menu, this, presets);
}
