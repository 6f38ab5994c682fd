#include "view/save/rawheaderedit.h"

#include "files/formats/rawfile.h"
#include "platform/glossan/glossan.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>
#include <QPushButton>
#include <QTableWidget>
#include <QVBoxLayout>
#include <algorithm>

enum : int { kKindColumn, kBytesColumn };

CRawHeaderEdit::CRawHeaderEdit(const RawHeader& header, QWidget* parent)
    : QWidget(parent), m_header(header), m_list(new QTableWidget(int(header.size()) + 1, 2)),
      m_up(new QPushButton(QStringLiteral("&Up"))), m_down(new QPushButton(QStringLiteral("&Down")))
{
    m_list->setHorizontalHeaderLabels({glossan_string("ids_type"), glossan_string("ids_bnum")});
    m_list->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    m_list->horizontalHeader()->setHighlightSections(false);
    m_list->verticalHeader()->setSectionResizeMode(QHeaderView::ResizeToContents);
    m_list->verticalHeader()->hide();
    m_list->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_list->setSelectionMode(QAbstractItemView::SingleSelection);
    m_list->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_list->setTabKeyNavigation(false);
    m_list->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto* reset = new QPushButton(QStringLiteral("&Reset"));

    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    for (QPushButton* button : {m_up, m_down, reset})
        buttons->addWidget(button);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(m_list);
    rows->addLayout(buttons);
    setFocusProxy(m_list);

    connect(m_list, &QTableWidget::itemSelectionChanged, this, &CRawHeaderEdit::UpdateButtons);
    connect(m_list, &QTableWidget::cellClicked, this, [this](int row, int column) {
        if (column == kBytesColumn) OnHeaderClick(row, QCursor::pos());
    });
    connect(m_up, &QPushButton::clicked, this, [this] { MoveSelectedRow(-1); });
    connect(m_down, &QPushButton::clicked, this, [this] { MoveSelectedRow(1); });
    connect(reset, &QPushButton::clicked, this, [this] {
        m_header = kNoRawHeader;
        m_list->clearSelection();
        FillHeaderList();
    });
    FillHeaderList();
    UpdateButtons();
    m_list->setFixedHeight(m_list->horizontalHeader()->sizeHint().height() + m_list->verticalHeader()->length() +
                           2 * m_list->frameWidth());
}

void CRawHeaderEdit::FillHeaderList()
{
    int row = 0, total = 0;
    for (const auto [kind, size] : m_header) {
        SetRow(row++, RawHeaderKinds()[kind].textKey, size == 0 ? glossan_string("ids_dis") : QString::number(size));
        total += size;
    }
    SetRow(row, "ids_total", QString::number(total));
}

void CRawHeaderEdit::SetRow(int row, const char* textKey, const QString& bytes)
{
    m_list->setItem(row, kKindColumn, new QTableWidgetItem(glossan_string(textKey)));
    m_list->setItem(row, kBytesColumn, new QTableWidgetItem(bytes));
}

int CRawHeaderEdit::SelectedRow() const
{
    const QList<QTableWidgetItem*> selected = m_list->selectedItems();
    return selected.isEmpty() ? -1 : selected.first()->row();
}

void CRawHeaderEdit::contextMenuEvent(QContextMenuEvent* event)
{
    const QPoint at = m_list->viewport()->mapFromGlobal(event->globalPos());
    if (event->reason() == QContextMenuEvent::Keyboard)
        OnHeaderClick(SelectedRow(), event->globalPos());
    else if (m_list->columnAt(at.x()) == kBytesColumn)
        OnHeaderClick(m_list->rowAt(at.y()), event->globalPos());
}

void CRawHeaderEdit::OnHeaderClick(int row, QPoint global)
{
    if (row < 0 || row >= int(m_header.size())) return;
    const std::vector<int>& allowed = RawHeaderKinds()[m_header[size_t(row)].kind].sizes;
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const auto& [size, text] : {std::pair(0, "&Disable"), {1, "&1 Byte"}, {2, "&2 Bytes"}, {4, "&4 Bytes"}}) {
        const auto choose = [this, row, size = size] {
            m_header[size_t(row)].size = uint8_t(size);
            FillHeaderList();
        };
        menu->addAction(QLatin1String(text), this, choose)->setEnabled(std::ranges::count(allowed, size) > 0);
    }
    glossan_menu(menu);
    menu->popup(global);
}

void CRawHeaderEdit::MoveSelectedRow(int by)
{
    const int row = SelectedRow();
    std::swap(m_header[size_t(row)], m_header[size_t(row + by)]);
    FillHeaderList();
    m_list->selectRow(row + by);
}

void CRawHeaderEdit::UpdateButtons()
{
    const int row = SelectedRow(), count = int(m_header.size());
    m_up->setEnabled(row > 0 && row < count);
    m_down->setEnabled(row >= 0 && row + 1 < count);
}
