/*
 * Lets the user choose size and weight of burnt-in labels, and computes the same values from the
 * profile without a dialog. The size is a base, taken from the image height, times a zoom in
 * percent. AskExportOptions is the way in for a view and decides whether there is anything to ask.
 */
#include "view/save/exportoptionsdlg.h"

#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "widgets/dialogs.h"
#include "widgets/settingcontrols.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QSlider>

using namespace Qt::StringLiterals;

namespace {
// Indexed by the weight setting, 0 to 2, and by the row of the weight list, so the order has to
// match the texts given to MakeList.
constexpr QFont::Weight kLabelWeights[] = {QFont::Normal, QFont::Bold, QFont::Black};

// In proportion to the height and rounded down: 768 rows give 12, 1024 give 16 and 2048 give 32.
// The long long factor keeps the product from overflowing.
int DefaultLabelSize(int imageHeight)
{
    return int(imageHeight * 16LL / 1024);
}

// Multiplies before it divides, so that only the end result is cut off: 12 at 110 percent is 1320
// / 100, so 13.
int ZoomedLabelSize(int base, int percent)
{
    return int(int64_t(percent) * base / 100);
}
} // namespace

CExportOptionsDlg::CExportOptionsDlg(QWidget* parent, Profile& profile, int imageHeight)
    : CExportOptionsDlg(parent, profile, Sizes{kZoom, kWeight, DefaultLabelSize(imageHeight), false})
{
}

// Shared by dialogs with other settings or a base in percent; the sizes are copied, since the
// slider's handlers use them later.
CExportOptionsDlg::CExportOptionsDlg(QWidget* parent, Profile& profile, const Sizes& sizes)
    : QDialog(parent), m_sizes(sizes), m_zoom(new QSlider(Qt::Horizontal))
{
    setWindowTitle(u"Export Options"_s);
    auto* size = new QLabel;
    // Connected before the range and value are set, so that their changes already fill the label.
    // Size() needs only the members that are initialized above.
    connect(m_zoom, &QSlider::valueChanged, size,
            [this, size] { size->setText(QString::number(Size()) + (m_sizes.isPercent ? u"%"_s : QString())); });
    m_zoom->setRange(sizes.zoom.min, sizes.zoom.max);
    m_zoom->setTickInterval(25);
    m_zoom->setTickPosition(QSlider::TicksBelow);
    m_zoom->setValue(profile.Get(sizes.zoom));
    auto* settings = new SettingControls(profile, this);
    settings->Track(
        m_zoom, [this] { return m_zoom->value(); }, [this, &profile](int zoom) { profile.Set(m_sizes.zoom, zoom); });
    m_weight = settings->MakeList(TextsOf({"ids_fontweightnormal", "ids_fontweightbold", "ids_fontweightheavy"}),
                                  sizes.weight);

    auto* zoom = new QHBoxLayout;
    zoom->addWidget(new QLabel(u"25%"_s));
    zoom->addWidget(m_zoom);
    zoom->addWidget(new QLabel(u"400%"_s));
    auto* last = new QHBoxLayout;
    AddButton(*last, "defaults", u"&Defaults"_s, [this] {
        // Moves the controls only; the profile isn't written here.
        m_zoom->setValue(m_sizes.zoom.defaultValue);
        m_weight->setCurrentIndex(m_sizes.weight.defaultValue);
    });
    last->addWidget(MakeOkCancel(this));
    auto* form = new QFormLayout(this);
    if (!sizes.isPercent) form->addRow(u"Default font size:"_s, new QLabel(QString::number(sizes.base)));
    auto* caption = new QLabel(sizes.isPercent ? u"Size:"_s : u"Font Size:"_s);
    caption->setBuddy(m_zoom);
    form->addRow(caption, size);
    form->addRow(zoom);
    form->addRow(u"Font &Weight:"_s, m_weight);
    form->addRow(last);
    glossan_dialog(this, "IDD_EXPORTOPTIONS");
}

int CExportOptionsDlg::Size() const
{
    return ZoomedLabelSize(m_sizes.base, m_zoom->value());
}

QFont::Weight CExportOptionsDlg::Weight() const
{
    return kLabelWeights[m_weight->currentIndex()];
}

// Matches the dialog when nothing in it is touched: for 1024 rows, the defaults of 100 percent and
// weight 1 give size 16 in bold.
ExportOptions StoredExportOptions(const Profile& profile, int imageHeight)
{
    return {{},
            ZoomedLabelSize(DefaultLabelSize(imageHeight), profile.Get(CExportOptionsDlg::kZoom)),
            kLabelWeights[profile.Get(CExportOptionsDlg::kWeight)]};
}

// A view without saved marks needs no label options and gets the default ones, without a question.
ExportOptions AskExportOptions(Profile& profile, const CScopeView& view, int imageHeight)
{
    const LabelledLayer* layer = view.FindLayer<LabelledLayer>();
    if (!layer || !layer->HasSavedMarks()) return {};
    CExportOptionsDlg dialog(view.window(), profile, imageHeight);
    // The dialog is built even if it isn't shown, because its controls then hold the stored values
    // that are returned below. Cancelling throws, so it can't be mistaken for an answer.
    if (profile.Get(CExportOptionsDlg::kShowDlg) && dialog.exec() != QDialog::Accepted) throw Cancelled();
    return {{}, dialog.Size(), dialog.Weight()};
}
