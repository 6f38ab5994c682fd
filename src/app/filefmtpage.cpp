#include "app/filefmtpage.h"

#include "capture/pages/formatdlgs.h"
#include "files/formats/savetypes.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {
// "jpg (JPEG)"; the program's own kinds have no such name.
QString Described(const QString& extension)
{
    const FormatInfo* format = GetFormatInfo(GetFileTypeCode(extension, true));
    return format ? u"%1 (%2)"_s.arg(extension, glossan_dlgtext("IDD_FILETYPES", QLatin1String(format->description)))
                  : extension;
}
} // namespace

CFilefmtPage::CFilefmtPage(Shell& shell) : m_shell(shell), m_extensions(new QListWidget)
{
    const bool astronomy = shell.GetServices().Astronomy();
    for (const QString& extension : OpenableExtensions(astronomy)) {
        auto* item = new QListWidgetItem(Described(extension), m_extensions);
        item->setData(Qt::UserRole, extension);
        const bool on = GetExtensionFlag(shell.GetServices().profile, extension, astronomy);
        item->setCheckState(on ? Qt::Checked : Qt::Unchecked);
    }
    connect(m_extensions, &QListWidget::itemChanged, this, &CFilefmtPage::Modified);

    auto* all = new QPushButton(u"Select &All"_s);
    auto* none = new QPushButton(u"Select &None"_s);
    connect(all, &QPushButton::clicked, this, [this] { CheckAll(true); });
    connect(none, &QPushButton::clicked, this, [this] { CheckAll(false); });
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(all);
    buttons->addWidget(none);
    buttons->addStretch();
    Profile& profile = shell.GetServices().profile;
    AddButton(*buttons, "fits", u"&FITS..."_s, [this, &profile] { CFitsDlg(this, profile).exec(); });
    if (astronomy) AddButton(*buttons, "ser", u"&SER..."_s, [this, &profile] { CSerDlg(this, profile).exec(); });
    AddButton(*buttons, "raw", u"&RAW..."_s, [this, &profile] { CRawDlg(this, profile).exec(); });

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(new QLabel(u"File types that are opened and listed:"_s));
    layout->addWidget(m_extensions);
    layout->addLayout(buttons);
    m_extensions->setObjectName(QStringLiteral("filefmt"));
    glossan_dialog(this, "IDD_FILEFMTPAGE");
}

void CFilefmtPage::CheckAll(bool on)
{
    for (int i = 0; i < m_extensions->count(); ++i)
        m_extensions->item(i)->setCheckState(on ? Qt::Checked : Qt::Unchecked);
}

void CFilefmtPage::Apply()
{
    for (int i = 0; i < m_extensions->count(); ++i) {
        const QListWidgetItem* item = m_extensions->item(i);
        const bool on = item->checkState() == Qt::Checked;
        m_shell.GetServices().profile.WriteProfileInt(u"filefmt"_s, item->data(Qt::UserRole).toString(), on);
    }
}
