#include "view/save/rawheaderedit.h"

#include "files/formats/rawfile.h"
#include "platform/glossan/glossan.h"

#include <QComboBox>
#include <QHeaderView>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <numeric>

CRawHeaderEdit::CRawHeaderEdit(const RawHeader& header, QWidget* parent)
    : QWidget(parent), m_header(header), m_list(new QTreeWidget), m_up(new QPushButton(QStringLiteral("&Up"))),
      m_down(new QPushButton(QStringLiteral("&Down")))
{
    m_list->setHeaderLabels({glossan_string("ids_type"), glossan_string("ids_bnum")});
    m_list->setRootIsDecorated(false);
    m_list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_list->header()->setStretchLastSection(false);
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

    connect(m_list, &QTreeWidget::currentItemChanged, this, &CRawHeaderEdit::UpdateControls);
    connect(m_up, &QPushButton::clicked, this, [this] { MoveCurrentRow(-1); });
    connect(m_down, &QPushButton::clicked, this, [this] { MoveCurrentRow(1); });
    connect(reset, &QPushButton::clicked, this, [this] {
        m_header = kNoRawHeader;
        FillHeaderList(0);
    });
    FillHeaderList(0);
    m_list->setFixedHeight(m_list->header()->sizeHint().height() +
                           m_list->topLevelItemCount() * m_list->visualItemRect(m_list->topLevelItem(0)).height() +
                           2 * m_list->frameWidth());
}

void CRawHeaderEdit::FillHeaderList(int current)
{
    const QSignalBlocker quiet(m_list); // the total isn't there for a moment
    m_list->clear();
    for (size_t row = 0; row < m_header.size(); ++row) {
        const RawHeaderKind& kind = RawHeaderKinds()[m_header[row].kind];
        auto* item = new QTreeWidgetItem(m_list, {glossan_string(kind.textKey)});
        m_list->setItemWidget(item, 1, SizeBox(int(row)));
    }
    m_total = new QTreeWidgetItem(m_list, {glossan_string("ids_total")});
    m_total->setSizeHint(1, m_list->itemWidget(m_list->topLevelItem(0), 1)->sizeHint());
    m_list->setCurrentItem(m_list->topLevelItem(current));
    UpdateControls();
}

QWidget* CRawHeaderEdit::SizeBox(int row)
{
    RawHeaderEntry& entry = m_header[size_t(row)];
    auto* box = new QComboBox;
    for (const int size : RawHeaderKinds()[entry.kind].sizes)
        box->addItem(size == 0 ? glossan_string("ids_dis") : QString::number(size), size);
    box->setCurrentIndex(std::max(0, box->findData(entry.size)));
    connect(box, &QComboBox::currentIndexChanged, this, [this, box, &entry] {
        entry.size = uint8_t(box->currentData().toInt());
        UpdateControls();
    });
    return box;
}

void CRawHeaderEdit::MoveCurrentRow(int by)
{
    const int row = m_list->indexOfTopLevelItem(m_list->currentItem());
    std::swap(m_header[size_t(row)], m_header[size_t(row + by)]);
    FillHeaderList(row + by);
}

void CRawHeaderEdit::UpdateControls()
{
    const int row = m_list->indexOfTopLevelItem(m_list->currentItem());
    m_up->setEnabled(row > 0 && row < int(m_header.size()));
    m_down->setEnabled(row >= 0 && row + 1 < int(m_header.size()));
    const int total = std::accumulate(m_header.begin(), m_header.end(), 0,
                                      [](int sum, const RawHeaderEntry& entry) { return sum + entry.size; });
    m_total->setText(1, QString::number(total));
}
