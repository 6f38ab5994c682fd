#include "view/imagechooser.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"

#include <QGridLayout>
#include <QLabel>
#include <QListWidget>

namespace {
QListWidget* AddList(QGridLayout& grid, int column, const char* name, const QString& title)
{
    auto* list = new QListWidget;
    list->setObjectName(name);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setTextElideMode(Qt::ElideMiddle); // a series differs in the ends of its names
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto* label = new QLabel(title);
    label->setBuddy(list);
    grid.addWidget(label, 0, column);
    grid.addWidget(list, 1, column);
    return list;
}
} // namespace

ImageChooser::ImageChooser(QList<ChosenImage> candidates, const Labels& labels, Sizes sizes, QWidget* parent)
    : QWidget(parent), m_candidates(std::move(candidates)), m_sizes(sizes)
{
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    m_available = AddList(*grid, 0, "available", labels.available);
    auto* buttons = new QVBoxLayout;
    grid->addLayout(buttons, 1, 1);
    m_add = AddButton(*buttons, "add", QStringLiteral("Add>>"), [this] { Add(false); });
    m_addAll = AddButton(*buttons, "addAll", labels.addAll, [this] { Add(true); });
    m_remove = AddButton(*buttons, "remove", labels.remove, [this] { Remove(false); });
    m_clear = AddButton(*buttons, "clear", QStringLiteral("Clear"), [this] { Remove(true); });
    buttons->addStretch();
    m_selected = AddList(*grid, 2, "selected", labels.selected);

    for (const ChosenImage& candidate : m_candidates)
        m_available->addItem(candidate.title);
    for (QListWidget* list : {m_available, m_selected})
        connect(list, &QListWidget::itemSelectionChanged, this, &ImageChooser::UpdateButtons);
    UpdateButtons();
}

void ImageChooser::SelectAvailable(int index)
{
    m_available->setCurrentRow(index);
}

void ImageChooser::Require(int count, QPushButton* ok)
{
    const auto update = [=, this] { ok->setEnabled(Count() >= count); };
    connect(this, &ImageChooser::Changed, ok, update);
    update();
}

QList<ChosenImage> ImageChooser::Chosen() const
{
    QList<ChosenImage> images;
    for (int index : m_chosen)
        images.push_back(m_candidates[index]);
    return images;
}

void ImageChooser::Add(bool all)
{
    const ChosenImage* refused = nullptr;
    for (int index = 0; index < m_available->count() && !refused; ++index) {
        if (!all && !m_available->item(index)->isSelected()) continue;
        const ChosenImage& candidate = m_candidates[index];
        if (m_sizes == Sizes::Same && Count() && candidate.size != m_candidates[m_chosen.front()].size) {
            refused = &candidate;
        } else if (m_repeats || !std::ranges::count(m_chosen, index)) {
            m_chosen.push_back(index);
            m_selected->addItem(candidate.title);
        }
    }
    m_available->clearSelection();
    UpdateButtons();
    emit Changed();
    if (refused) ShowMessage(this, glossan_string("ids_imagesizenotsame", {refused->title}));
}

void ImageChooser::Remove(bool all)
{
    for (int row = Count() - 1; row >= 0; --row) {
        if (!all && !m_selected->item(row)->isSelected()) continue;
        m_chosen.erase(m_chosen.begin() + row);
        delete m_selected->item(row);
    }
    UpdateButtons();
    emit Changed();
}

void ImageChooser::UpdateButtons()
{
    m_add->setEnabled(!m_available->selectedItems().isEmpty());
    m_addAll->setEnabled(m_available->count() > 0);
    m_remove->setEnabled(!m_selected->selectedItems().isEmpty());
    m_clear->setEnabled(Count() > 0);
}
