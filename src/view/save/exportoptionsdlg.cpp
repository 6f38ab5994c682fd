#include "view/save/exportoptionsdlg.h"

#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "widgets/dialogs.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QSlider>

using namespace Qt::StringLiterals;

namespace {
constexpr QFont::Weight kLabelWeights[] = {QFont::Normal, QFont::Bold, QFont::Black};

int DefaultLabelSize(int imageHeight)
{
    return int(imageHeight * 16LL / 1024);
}

int ZoomedLabelSize(int base, int percent)
{
    return int(int64_t(percent) * base / 100);
}
} // namespace

CExportOptionsDlg::CExportOptionsDlg(QWidget* parent, Profile& profile, int imageHeight)
    : CExportOptionsDlg(parent, profile, Sizes{kZoom, kWeight, DefaultLabelSize(imageHeight), false})
{
}

CExportOptionsDlg::CExportOptionsDlg(QWidget* parent, Profile& profile, const Sizes& sizes)
    : QDialog(parent), m_profile(profile), m_sizes(sizes), m_zoom(new QSlider(Qt::Horizontal)), m_weight(new QComboBox)
{
    setWindowTitle(u"Export Options"_s);
    auto* size = new QLabel;
    connect(m_zoom, &QSlider::valueChanged, size,
            [this, size] { size->setText(QString::number(Size()) + (m_sizes.isPercent ? u"%"_s : QString())); });
    m_zoom->setRange(sizes.zoom.min, sizes.zoom.max);
    m_zoom->setTickInterval(25);
    m_zoom->setTickPosition(QSlider::TicksBelow);
    m_zoom->setValue(profile.Get(sizes.zoom));
    for (const char* key : {"ids_fontweightnormal", "ids_fontweightbold", "ids_fontweightheavy"})
        m_weight->addItem(glossan_string(key));
    m_weight->setCurrentIndex(profile.Get(sizes.weight));

    auto* zoom = new QHBoxLayout;
    zoom->addWidget(new QLabel(u"25%"_s));
    zoom->addWidget(m_zoom);
    zoom->addWidget(new QLabel(u"400%"_s));
    auto* last = new QHBoxLayout;
    AddButton(*last, "defaults", u"&Defaults"_s, [this] {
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

void CExportOptionsDlg::accept()
{
    m_profile.Set(m_sizes.zoom, m_zoom->value());
    m_profile.Set(m_sizes.weight, m_weight->currentIndex());
    QDialog::accept();
}

ExportOptions StoredExportOptions(const Profile& profile, int imageHeight)
{
    return {{},
            ZoomedLabelSize(DefaultLabelSize(imageHeight), profile.Get(CExportOptionsDlg::kZoom)),
            kLabelWeights[profile.Get(CExportOptionsDlg::kWeight)]};
}

ExportOptions AskExportOptions(Profile& profile, const CScopeView& view, int imageHeight)
{
    const LabelledLayer* layer = view.FindLayer<LabelledLayer>();
    if (!layer || !layer->HasSavedMarks()) return {};
    CExportOptionsDlg dialog(view.window(), profile, imageHeight);
    if (profile.Get(CExportOptionsDlg::kShowDlg) && dialog.exec() != QDialog::Accepted) throw Cancelled();
    return {{}, dialog.Size(), dialog.Weight()};
}
