/*
 * Shows the report templates in a list and lets the user choose, edit, clone, delete or reset
 * them. An item shows the full path and carries the file name as its data, which Selected() reads
 * back. Choosing an item just marks the page as modified, and Apply() then writes the name to the
 * profile, while the buttons change the files at once. After such a change FillTemplateList() has
 * to run again, since the list doesn't follow the folder by itself.
 */
#include "files/reports/reportpage.h"

#include "base/files.h"
#include "files/formats/naming.h"
#include "files/reports/report.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"

#include <QComboBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// Asks for the name of a template's copy.
class CReportNameDlg : public CNameDlg {
public:
    // The check keeps a reference to the templates, so these must outlive the dialog. It tests the
    // name as the copy will have it: "Sales" is taken for a Word template when "Sales.docx"
    // exists.
    CReportNameDlg(QWidget* parent, const ReportTemplates& templates, bool isExcel)
        : CNameDlg(parent, {.maxLength = 255, .isTaken = [&templates, isExcel](const QString& name) {
                                return QFileInfo::exists(templates.PathOf(WithTemplateExtension(name, isExcel)));
                            }})
    {
    }

    void accept() override
    {
        // A null problem means that the name will do. Otherwise the base class isn't called, so
        // the dialog stays open with the name ready to be corrected.
        const char* problem = FileNameProblem(Name());
        if (!problem) return CNameDlg::accept();
        findChild<QLineEdit*>()->setFocus();
        ShowMessage(this, glossan_string(problem));
    }
};

} // namespace

CReportPage::CReportPage(Services& services) : m_profile(services.profile), m_templates(services), m_list(new QComboBox)
{
    m_list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // paths may be long
    // This signal comes from the user's choice and not from setCurrentIndex(), so filling the list
    // doesn't mark the page as modified. Code that moves the selection must emit Modified()
    // itself.
    connect(m_list, &QComboBox::activated, this, &CPreferencePage::Modified);
    auto* label = new QLabel(u"Current &template:"_s);
    label->setBuddy(m_list);

    auto* buttons = new QHBoxLayout;
    m_edit = AddButton(*buttons, "edit", u"&Edit"_s, [this] { OpenInOffice(m_templates.PathOf(Selected())); });
    m_clone = AddButton(*buttons, "clone", u"C&lone..."_s, [this] { OnClone(); });
    m_delete = AddButton(*buttons, "delete", u"&Delete"_s, [this] { OnDelete(); });
    buttons->addStretch();
    AddButton(*buttons, "reset", u"&Reset"_s, [this] { OnReset(); });

    auto* text = new QPlainTextEdit(glossan_string("ids_reporttip"));
    text->setReadOnly(true);
    text->setTabStopDistance(text->fontMetrics().horizontalAdvance(u"{{HH}} {{MM}} {{SS}}MMM"_s));
    auto* tips = new QGroupBox(u"Tips"_s);
    (new QVBoxLayout(tips))->addWidget(text);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(label);
    layout->addWidget(m_list);
    layout->addLayout(buttons);
    layout->addWidget(tips, 1);
    glossan_dialog(this, "IDD_REPORT");

    Guarded([this] {
        // Has to come before the list is filled, or the first visit would show no templates.
        m_templates.InstallIfNone();
        FillTemplateList(m_templates.Current());
    });
}

void CReportPage::Apply()
{
    // With an empty list the stored setting stays as it is.
    if (!Selected().isEmpty()) m_profile.Set(ReportTemplates::kCurrent, Selected());
}

// When the current template is gone, OK makes the one that is shown the current one.
void CReportPage::showEvent(QShowEvent* event)
{
    CPreferencePage::showEvent(event);
    if (!Selected().isEmpty() && Selected() != m_templates.Current()) emit Modified();
}

void CReportPage::FillTemplateList(const QString& selected)
{
    QStringList names = m_templates.Names();
    names.sort(Qt::CaseInsensitive);
    m_list->clear();
    for (const QString& name : names)
        m_list->addItem(m_templates.PathOf(name), name);
    SelectTemplate(selected);
    m_edit->setEnabled(!names.isEmpty());
    m_clone->setEnabled(!names.isEmpty());
    // The last template can't be deleted here.
    m_delete->setEnabled(names.size() > 1);
}

void CReportPage::SelectTemplate(const QString& name)
{
    int index = m_list->findData(name);
    // The exact name goes first, so that two names that differ only in case are told apart.
    if (index < 0) index = m_list->findData(name, Qt::UserRole, Qt::MatchFixedString); // in any case
    m_list->setCurrentIndex(std::max(index, 0));
}

QString CReportPage::Selected() const
{
    return m_list->currentData().toString();
}

void CReportPage::OnClone()
{
    const bool isExcel = IsExcelTemplate(Selected());
    CReportNameDlg dialog(this, m_templates, isExcel);
    if (dialog.exec() != QDialog::Accepted) return;
    const QString copy = m_templates.PathOf(WithTemplateExtension(dialog.Name(), isExcel));
    // The source is read in full before the copy is written.
    ReplaceFile(copy, ReadWholeFile(m_templates.PathOf(Selected())));
    // The source stays selected, so a clone doesn't become the current template by being made.
    FillTemplateList(Selected());
    OpenInOffice(copy);
}

void CReportPage::OnDelete()
{
    if (!AskYesNo(this, glossan_string("ids_deleteitem"))) return;
    m_templates.Delete(Selected());
    // An empty name matches no item, so the first one gets selected. When Delete() throws, neither
    // the list nor the modified state changes.
    FillTemplateList({});
    emit Modified();
}

void CReportPage::OnReset()
{
    if (!AskYesNo(this, glossan_string("ids_reportresall"), DefaultAnswer::No)) return;
    Guarded([this] { m_templates.Reset(); }); // some may be gone even when it fails
    // Stands outside the guarded step, so that the list shows what is left after a failure too.
    FillTemplateList(m_templates.Current());
    if (Selected() != m_templates.Current()) emit Modified();
}
