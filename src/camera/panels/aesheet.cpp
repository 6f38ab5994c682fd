#include "camera/panels/aesheet.h"

#include "camera/panels/aepages.h"
#include "capture/live/settings.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QListWidget>
#include <QPushButton>
#include <QStackedWidget>

using namespace Qt::StringLiterals;

namespace {
constexpr const char* kAeSheetName = "IDD_AEOPTION";

template <class... Page> std::vector<CAePage*> MakePages(LiveCamera& camera, Profile& profile)
{
    return {new Page(camera, profile)...};
}
} // namespace

void EditAutoExposure(Shell& shell, LiveCamera& camera, QWidget* parent)
{
    Profile& profile = shell.GetServices().profile;
    if (profile.Get(CaptureSettings::kAeSheet))
        CAeSheet(camera, profile, parent).exec();
    else
        CAeOptionDlg(camera, profile, parent).exec();
}

CAeBaseDlg::CAeBaseDlg(LiveCamera& camera, QWidget* parent)
    : QDialog(parent), m_buttons(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel))
{
    setWindowTitle(glossan_string("ids_aeo"));
    connect(m_buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(&camera, &LiveCamera::Closed, this, &QDialog::reject);
}

void CAeBaseDlg::accept()
{
    Guarded([this] {
        std::ranges::for_each(m_seen, &CAePage::Validate);
        std::ranges::for_each(m_seen, &CAePage::Apply);
        QDialog::accept();
    });
}

CAeSheet::CAeSheet(LiveCamera& camera, Profile& profile, QWidget* parent)
    : CAeBaseDlg(camera, parent), m_titles(new QListWidget), m_pages(new QStackedWidget)
{
    for (CAePage* page :
         MakePages<CAePolicyPage, CAeRangePage, CAePeakPage, CAeDampPage, CAeOverPage>(camera, profile)) {
        m_titles->addItem(page->Title());
        m_pages->addWidget(page);
    }
    const int letter = fontMetrics().averageCharWidth();
    m_titles->setSpacing(2);
    m_titles->setFixedWidth(m_titles->sizeHintForColumn(0) + 4 * letter);
    m_pages->setMinimumWidth(56 * letter);
    auto* grid = new QGridLayout(this);
    grid->addWidget(m_titles, 0, 0);
    grid->addWidget(m_pages, 0, 1);
    grid->addWidget(m_buttons, 1, 0, 1, 2);
    glossan_dialog(this, kAeSheetName);

    m_titles->setCurrentRow(0);
    m_seen = {static_cast<CAePage*>(m_pages->currentWidget())};
    // Queued: the list has to finish the click before a message comes up and its row is set back.
    connect(
        m_titles, &QListWidget::currentRowChanged, this, [this] { TurnTo(m_titles->currentRow()); },
        Qt::QueuedConnection);
}

void CAeSheet::TurnTo(int index)
{
    if (index == m_pages->currentIndex()) return;
    if (!Guarded([this] { static_cast<CAePage*>(m_pages->currentWidget())->Validate(); }))
        return m_titles->setCurrentRow(m_pages->currentIndex());
    m_pages->setCurrentIndex(index);
    auto* page = static_cast<CAePage*>(m_pages->currentWidget());
    if (!std::ranges::count(m_seen, page)) m_seen.push_back(page);
    page->OnSetActive();
}

CAeOptionDlg::CAeOptionDlg(LiveCamera& camera, Profile& profile, QWidget* parent) : CAeBaseDlg(camera, parent)
{
    auto* layout = new QVBoxLayout(this);
    m_seen = MakePages<CAePolicyPage, CAeRangePage, CAePeakPage>(camera, profile);
    for (CAePage* page : m_seen) {
        auto* group = new QGroupBox(page->Title());
        page->layout()->setContentsMargins({});
        (new QVBoxLayout(group))->addWidget(page);
        layout->addWidget(group);
    }
    connect(m_buttons->addButton(u"Defaults"_s, QDialogButtonBox::ResetRole), &QPushButton::clicked, this,
            [this] { std::ranges::for_each(m_seen, &CAePage::ShowDefaults); });
    layout->addWidget(m_buttons);
    glossan_dialog(this, kAeSheetName);
    setMinimumWidth(fontMetrics().averageCharWidth() * 60);
}
