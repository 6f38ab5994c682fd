#include "app/startpage.h"

#include "app/recentfiles.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"

#include <QAction>
#include <QDir>
#include <QEvent>
#include <QFileInfo>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>

namespace {
QLabel* Heading(const QString& text, double size)
{
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setPointSizeF(font.pointSizeF() * size);
    label->setFont(font);
    return label;
}

QLabel* Hint(const QString& text)
{
    auto* label = new QLabel(text);
    label->setForegroundRole(QPalette::PlaceholderText);
    return label;
}

// "~/Pictures/2024"
QString ShortFolder(const QString& path)
{
    const QString folder = QFileInfo(path).path();
    const QString home = QDir::homePath();
    return folder == home || folder.startsWith(home + u'/') ? u'~' + folder.mid(home.size()) : folder;
}
} // namespace

CStartPage::CStartPage(const Edition& edition, const RecentFiles& recent, QWidget* parent)
    : QWidget(parent), m_recent(recent), m_commands(new QVBoxLayout), m_recentPart(new QWidget),
      m_files(new QTreeWidget)
{
    const int unit = fontMetrics().height();

    auto* icon = new QLabel;
    icon->setPixmap(ProgramIcon(edition.features.astronomy ? "orvalen-astro" : "orvalen").pixmap(unit * 4));
    auto* title = new QHBoxLayout;
    title->setSpacing(unit);
    title->addStretch();
    title->addWidget(icon);
    title->addWidget(Heading(edition.branding.app, 2.2));
    title->addStretch();

    auto* recentLayout = new QVBoxLayout(m_recentPart);
    recentLayout->setContentsMargins(0, unit, 0, 0);
    recentLayout->addWidget(Heading(glossan_string("ids_recentfiles"), 1.2));
    recentLayout->addWidget(m_files);

    auto* column = new QVBoxLayout;
    column->addLayout(title);
    column->addSpacing(unit);
    column->addLayout(m_commands);
    column->addWidget(Hint(glossan_string("ids_drophint")), 0, Qt::AlignHCenter);
    column->addWidget(m_recentPart);

    auto* layout = new QGridLayout(this);
    layout->addLayout(column, 1, 1);
    layout->setRowStretch(0, 1);
    layout->setRowStretch(2, 2);
    layout->setColumnStretch(0, 1);
    layout->setColumnStretch(2, 1);
    layout->setColumnMinimumWidth(1, unit * 32);

    m_files->setHeaderHidden(true);
    m_files->setColumnCount(2);
    m_files->setRootIsDecorated(false);
    m_files->setUniformRowHeights(true);
    m_files->setAllColumnsShowFocus(true);
    m_files->setMaximumWidth(unit * 32);
    m_files->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents); // in a low window it scrolls
    m_files->viewport()->setCursor(Qt::PointingHandCursor);
    m_files->header()->setStretchLastSection(true);
    for (const auto chosen : {&QTreeWidget::itemActivated, &QTreeWidget::itemClicked})
        connect(m_files, chosen, this,
                [this](QTreeWidgetItem* item) { emit FileRequested(item->data(0, Qt::UserRole).toString()); });
    connect(&recent, &RecentFiles::Changed, this, &CStartPage::ShowRecent);
    ShowRecent();
}

void CStartPage::AddCommand(QAction* action)
{
    auto* button = new QPushButton(action->icon(), action->text().remove(u'&')); // its letter is that of a menu
    button->setToolTip(action->toolTip());
    connect(button, &QPushButton::clicked, action, &QAction::trigger);
    m_commands->addWidget(button, 0, Qt::AlignHCenter);
    if (m_commands->count() == 1) button->setFocus();
}

void CStartPage::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange) ShowRecent(); // rows keep the colours that they were given
}

void CStartPage::ShowRecent()
{
    m_files->clear();
    const int row = fontMetrics().height() * 2;
    for (const QString& path : m_recent.All()) {
        const QString name = QFileInfo(path).fileName();
        auto* item = new QTreeWidgetItem(m_files, {name, ShortFolder(path)});
        item->setSizeHint(0, {fontMetrics().horizontalAdvance(name) + row, row});
        item->setForeground(1, palette().placeholderText());
        item->setData(0, Qt::UserRole, path);
    }
    m_files->resizeColumnToContents(0);
    m_files->updateGeometry();
    m_recentPart->setVisible(!m_recent.All().isEmpty());
}
