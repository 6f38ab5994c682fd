#include "capture/pages/formatdlgs.h"

#include "capture/live/videosettings.h"
#include "capture/pages/pagedialog.h"
#include "platform/glossan/glossan.h"
#include "view/save/rawheaderedit.h"
#include "view/save/saveoptions.h"
#include "widgets/dialogs.h"
#include "widgets/settingcontrols.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

CSampleLayoutDlg::CSampleLayoutDlg(QWidget* parent, Profile& profile, const QString& title)
    : QDialog(parent), m_profile(profile), m_form(new QFormLayout(this))
{
    setWindowTitle(title);
}

QComboBox* CSampleLayoutDlg::AddByteOrder(bool bigEndian, bool byDefault)
{
    auto* box = new QComboBox;
    box->setObjectName(u"byteOrder"_s);
    box->addItems({glossan_string("ids_littleend"), glossan_string("ids_bigend")});
    box->setCurrentIndex(bigEndian);
    m_form->addRow(u"&Byte Order:"_s, box);
    connect(this, &CSampleLayoutDlg::OnDefaults, box, [=] { box->setCurrentIndex(byDefault); });
    return box;
}

QComboBox* CSampleLayoutDlg::AddZeroPadding(bool lowOrder)
{
    auto* box = new QComboBox;
    box->setObjectName(u"zeroPadding"_s);
    box->addItems({glossan_string("ids_hord"), glossan_string("ids_lord")});
    box->setCurrentIndex(lowOrder);
    m_form->addRow(u"&Zero Padding:"_s, box);
    connect(this, &CSampleLayoutDlg::OnDefaults, box, [=] { box->setCurrentIndex(1); });
    return box;
}

// It can be cleared only where one picture is saved.
void CSampleLayoutDlg::AddAsDefaults()
{
    auto* box = new QCheckBox(u"Save these settings as defaults"_s);
    box->setChecked(true);
    box->setEnabled(false);
    m_form->addRow(box);
}

void CSampleLayoutDlg::AddButtons()
{
    auto* buttons = new QHBoxLayout;
    m_form->addRow(buttons);
    AddButton(*buttons, "defaults", u"De&faults"_s, [this] { emit OnDefaults(); });
    buttons->addWidget(MakeOkCancel(this), 1);
    glossan_dialog(this, "IDD_VARNO");
}

CFitsDlg::CFitsDlg(QWidget* parent, Profile& profile) : CSampleLayoutDlg(parent, profile, u"FITS"_s)
{
    auto* compression = new QComboBox; // captures are never compressed
    compression->addItems({glossan_string("ids_none"), u"GZIP"_s, u"RICE"_s, u"HCOMPRESS"_s});
    compression->setEnabled(false);
    m_form->addRow(u"Compression:"_s, compression);
    m_zeroPadding = AddZeroPadding(LoadSaveOptions(profile, kFitsFileType).zeroPadding);
    AddAsDefaults();
    AddButtons();
}

void CFitsDlg::accept()
{
    SaveOptions options = LoadSaveOptions(m_profile, kFitsFileType);
    options.zeroPadding = m_zeroPadding->currentIndex() == 1;
    StoreSaveOptions(m_profile, kFitsFileType, options);
    QDialog::accept();
}

CSerDlg::CSerDlg(QWidget* parent, Profile& profile) : CSampleLayoutDlg(parent, profile, u"SER"_s)
{
    m_byteOrder = AddByteOrder(profile.Get(kSerBigEndian), kSerBigEndian.defaultValue);
    m_zeroPadding = AddZeroPadding(profile.Get(kSerStretch));
    AddButtons();
}

void CSerDlg::accept()
{
    m_profile.Set(kSerBigEndian, m_byteOrder->currentIndex() == 1);
    m_profile.Set(kSerStretch, m_zeroPadding->currentIndex() == 1);
    QDialog::accept();
}

CRawDlg::CRawDlg(QWidget* parent, Profile& profile) : CSampleLayoutDlg(parent, profile, u"RAW"_s)
{
    const SaveOptions options = LoadSaveOptions(profile, kRawFileType);
    m_byteOrder = AddByteOrder(options.bigEndian, false);
    m_zeroPadding = AddZeroPadding(options.zeroPadding);
    m_header = new CRawHeaderEdit(options.rawHeader);
    m_form->addRow(u"File &Header:"_s, m_header);
    AddAsDefaults();
    AddButtons();
}

void CRawDlg::accept()
{
    SaveOptions options;
    options.bigEndian = m_byteOrder->currentIndex() == 1;
    options.zeroPadding = m_zeroPadding->currentIndex() == 1;
    options.rawHeader = m_header->Header();
    StoreSaveOptions(m_profile, kRawFileType, options);
    QDialog::accept();
}

void trelm_record_options(QWidget* parent, Profile& profile)
{
    QDialog dialog(parent);
    dialog.setWindowTitle(u"MP4"_s);
    SettingControls settings(profile, &dialog);
    auto* form = new QFormLayout(&dialog);
    form->addRow(u"&Codec:"_s, settings.MakeList({u"H.264"_s, u"H.265"_s}, kMp4Codec)); // by Mp4Codec
    form->addRow(u"&Bitrate (10-400):"_s, settings.MakeNumber(kMp4Bitrate, u"%"_s));
    form->addRow(MakeTip(u"A higher bitrate keeps finer detail in a larger file. H.265 needs less space than H.264, "
                         "but a faster computer, and not every player knows it."_s));
    form->addRow(MakeOkCancel(&dialog));
    glossan_dialog(&dialog, "IDD_RECORDOPTIONS");
    dialog.exec();
}
