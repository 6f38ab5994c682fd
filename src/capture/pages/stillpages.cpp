/*
 * Two preference pages for saving stills, one for quick saves and one for the automatic captures
 * of the astronomy edition. Each puts a CSequenceOption for the names on top and adds its own
 * rows. Apply commits the names first and then stores the rest, in Naming for the first page and
 * through SettingControls for the second.
 */
#include "capture/pages/stillpages.h"

#include "capture/pages/pagedialog.h"
#include "capture/pages/schedulerows.h"
#include "files/formats/naming.h"
#include "files/formats/savetypes.h"
#include "platform/glossan/glossan.h"
#include "view/save/sequenceoption.h"
#include "view/shell.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>

using namespace Qt::StringLiterals;

CQuickSavePage::CQuickSavePage(Shell& shell)
    : m_shell(shell), m_rawType(new QComboBox), m_rename(new QCheckBox(u"Show the rename &dialog"_s))
{
    const Naming& naming = shell.GetNaming();
    auto* form = new QFormLayout(this);
    m_names = new CSequenceOption(shell, false, u"QuickSave"_s);
    form->addRow(m_names);
    m_rawType->setObjectName(u"rawType"_s);
    m_rawType->addItems(RawSaveFormats(shell.GetServices().Astronomy()));
    // The stored extension is only the start of an entry, as a description may follow. If nothing
    // matches, findText gives -1 and the first format is chosen.
    m_rawType->setCurrentIndex(std::max(0, m_rawType->findText(naming.automatic.rawExtension, Qt::MatchStartsWith)));
    m_names->AddField(u"&RAW File Type:"_s, m_rawType);
    m_rename->setObjectName(u"rename"_s);
    m_rename->setChecked(naming.renameQuickSave);
    form->addRow(m_rename);
    form->addRow(MakeTip(
        u"1. The above settings will be applied to \"Quick Save\" menu and the corresponding button in the toolbar. "
        "When calling \"Quick Save\", images will be saved quickly according to the above settings in the specified "
        "directory.\n"
        "2. If RGB48 is selected, the image will always be saved as a tif or png file because only tif and png support "
        "RGB48.\n"
        "3. RAW images can be saved in .dng or .raw format."_s));
    glossan_dialog(this, "IDD_BATCHSAVE");

    // Connected last, so that filling the page with stored values doesn't report a change.
    connect(m_names, &CSequenceOption::Changed, this, &CQuickSavePage::Modified);
    connect(m_rawType, &QComboBox::currentIndexChanged, this, &CQuickSavePage::Modified);
    connect(m_rename, &QCheckBox::toggled, this, &CQuickSavePage::Modified);
}

void CQuickSavePage::Apply()
{
    m_names->Commit();
    Naming& naming = m_shell.GetNaming();
    naming.renameQuickSave = m_rename->isChecked();
    // Removes the description again, which leaves the form that the constructor looks for at the
    // start of the entries.
    naming.automatic.rawExtension = StripFormatDescription(m_rawType->currentText());
    naming.Store();
}

CAutoastroPage::CAutoastroPage(Shell& shell, bool raw) : m_settings(shell.GetServices().profile)
{
    auto* form = new QFormLayout(this);
    m_names = new CSequenceOption(shell, raw, u"Autoastro"_s);
    form->addRow(m_names);
    auto* mode = new QGroupBox(u"Mode"_s);
    // The layout is created on the group box, so the radio buttons become its children and exclude
    // each other only within it.
    AddScheduleRows(new QFormLayout(mode), m_settings, shell.GetServices());
    form->addRow(mode);
    glossan_dialog(this, "IDD_AUTO");

    connect(m_names, &CSequenceOption::Changed, this, &CAutoastroPage::Modified);
    connect(&m_settings, &SettingControls::Modified, this, &CAutoastroPage::Modified);
}

void CAutoastroPage::Apply()
{
    // If this throws, the schedule isn't stored either.
    m_names->Commit();
    m_settings.Store();
}
