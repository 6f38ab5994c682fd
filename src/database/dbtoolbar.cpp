#include "database/dbtoolbar.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"
#include "widgets/steadylist.h"
#include "widgets/timefield.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QRegularExpressionValidator>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {
constexpr int kFindHistory = 10;

QString FindHistoryName(int place)
{
    return u"Findstr%1"_s.arg(place);
}

// As wide as that where there is room; the bar has to fit beside the camera pane of a small screen.
QComboBox* MakeFindCombo(int width)
{
    auto* combo = new SteadyList;
    combo->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    combo->setMinimumWidth(80); // the names of the built-in columns
    combo->setMaximumWidth(width);
    return combo;
}
} // namespace

DbPeriod DbPeriod::Today()
{
    const QDate today = QDate::currentDate();
    return {today.startOfDay(), QDateTime(today, QTime(23, 59, 59)), today};
}

CDbToolBar::CDbToolBar(Profile& profile, const DbPeriod& range, const DbFormats& formats, QWidget* parent)
    : QWidget(parent), m_profile(profile), m_today(range.today)
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(2, 2, 2, 2);
    row->setSpacing(2);
    m_first = AddToolButton("first", "ids_firp", "go-first", &CDbToolBar::FirstPageWanted);
    m_previous = AddToolButton("previous", "ids_prevp", "go-previous", &CDbToolBar::PreviousPageWanted);
    m_next = AddToolButton("next", "ids_nextp", "go-next", &CDbToolBar::NextPageWanted);
    m_last = AddToolButton("last", "ids_lasp", "go-last", &CDbToolBar::LastPageWanted);
    AddGap();
    AddPageBox();
    AddGap();
    AddFindBoxes();
    AddGap();
    QToolButton* timeLabel = AddToolButton("time", "ids_timer", nullptr, &CDbToolBar::TimeRangeEntered);
    timeLabel->setText(timeLabel->text() + u':');
    m_from = AddTimeBox("from", range.from, formats);
    m_to = AddTimeBox("to", range.to, formats);
    AddGap();
    AddToolButton("options", "ids_options", "configure", &CDbToolBar::OptionsWanted);
    row->addStretch();
    ShowPage(0, 0);
    FollowToday();
}

QToolButton* CDbToolBar::AddToolButton(const char* name, const char* tip, const char* icon, Signal signal)
{
    auto* button = new QToolButton;
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::TabFocus);
    button->setText(glossan_string(tip));
    if (icon) button->setIcon(ProgramIcon(icon));
    connect(button, &QToolButton::clicked, this, signal);
    AddField(button, name, tip);
    return button;
}

void CDbToolBar::AddField(QWidget* field, const char* name, const char* tip, int stretch)
{
    field->setObjectName(QLatin1String(name));
    field->setToolTip(glossan_string(tip));
    field->setAccessibleName(field->toolTip());
    static_cast<QBoxLayout*>(layout())->addWidget(field, stretch);
}

void CDbToolBar::AddGap()
{
    auto* line = new QFrame;
    line->setFrameStyle(QFrame::VLine | QFrame::Sunken);
    line->setFixedWidth(8);
    layout()->addWidget(line);
}

void CDbToolBar::AddPageBox()
{
    AddToolButton("goto", "ids_goto", nullptr, &CDbToolBar::GotoPageWanted);
    m_page = new QLineEdit;
    m_page->setFixedWidth(64);
    m_page->setValidator(new QRegularExpressionValidator(QRegularExpression(u"[0-9]*"_s), m_page));
    connect(m_page, &QLineEdit::returnPressed, this, &CDbToolBar::GotoPageWanted);
    AddField(m_page, "page", "ids_goto");
}

void CDbToolBar::AddFindBoxes()
{
    AddToolButton("find", "ids_find", nullptr, &CDbToolBar::FindWanted);
    m_findColumn = MakeFindCombo(128);
    m_findText = MakeFindCombo(192);
    m_findText->setEditable(true);
    m_findText->setInsertPolicy(QComboBox::NoInsert);
    m_findText->setCompleter(nullptr); // it would turn a text into a longer one of the history
    for (int place = 0; place < kFindHistory; ++place) {
        const QString text = m_profile.GetProfileString(u"Db"_s, FindHistoryName(place));
        if (!text.isEmpty() && m_findText->findText(text) < 0) m_findText->addItem(text);
    }
    m_findText->setCurrentIndex(-1); // nothing is searched for yet
    connect(m_findColumn, &QComboBox::activated, this, &CDbToolBar::FindWanted);
    connect(m_findText, &QComboBox::activated, this, &CDbToolBar::FindWanted);
    connect(m_findText->lineEdit(), &QLineEdit::returnPressed, this, &CDbToolBar::FindWanted);
    AddField(m_findColumn, "findColumn", "ids_find", 2);
    AddField(m_findText, "findText", "ids_find", 3);
}

TimeField* CDbToolBar::AddTimeBox(const char* name, const QDateTime& time, const DbFormats& formats)
{
    auto* box = new TimeField(formats.DatePattern() + " HH:mm"_L1, time);
    connect(box, &TimeField::TimeChanged, this, &CDbToolBar::TimeRangeChanged);
    connect(box, &QLineEdit::returnPressed, this, [this, box] {
        if (box->Read()) emit TimeRangeEntered();
    });
    const auto refuse = [box] {
        if (!box->isVisible()) return;
        box->SetTime(box->Time()); // what is searched is what the bar shows
        ReportFailure(Failure("ids_inputv"));
    };
    connect(box, &TimeField::Refused, this, refuse, Qt::QueuedConnection); // a message in a click would end that
    AddField(box, name, "ids_timer");
    return box;
}

void CDbToolBar::ShowPage(int pageIndex, int pageCount)
{
    if (!m_page->hasFocus() || !m_page->isModified()) m_page->setText(QString::number(pageIndex + 1));
    for (QToolButton* back : {m_first, m_previous})
        back->setEnabled(pageIndex > 0);
    for (QToolButton* forward : {m_next, m_last})
        forward->setEnabled(pageIndex + 1 < pageCount);
}

QString CDbToolBar::TakePageText()
{
    m_page->setModified(false);
    return m_page->text();
}

void CDbToolBar::FillFindColumnCombo(const ColumnList& columns)
{
    const QString searched = FindColumnId(); // it stays, also when it has been hidden
    const QString chosen = searched.isEmpty() ? m_profile.Get(kDbFindColumn) : searched;
    m_findColumn->clear();
    for (const ColumnConfig& column : columns)
        if (IsFindColumn(column) || column.id == searched) m_findColumn->addItem(column.caption, column.id);
    m_findColumn->setCurrentIndex(std::max(0, m_findColumn->findData(chosen)));
}

QString CDbToolBar::FindColumnId() const
{
    return m_findColumn->currentData().toString();
}

QString CDbToolBar::TakeFindText()
{
    const QString text = m_findText->currentText();
    if (text.isEmpty()) return text;
    if (m_findText->findText(text) < 0) m_findText->insertItem(0, text);
    m_findText->setCurrentIndex(m_findText->findText(text));
    if (m_findText->count() > kFindHistory) m_findText->removeItem(kFindHistory);
    return text;
}

void CDbToolBar::SaveFindHistory() const
{
    for (int place = 0; place < m_findText->count(); ++place)
        m_profile.WriteProfileString(u"Db"_s, FindHistoryName(place), m_findText->itemText(place));
}

DbPeriod CDbToolBar::TimeRange() const
{
    return {m_from->LocalTime(), m_to->LocalTime(), m_today};
}

void CDbToolBar::FollowToday(const QDate& today)
{
    for (TimeField* box : {m_from, m_to})
        box->Read(); // what is being typed counts, too
    const QDate before = std::exchange(m_today, today);
    if (before != today && m_to->Time().date() == before) m_to->SetTime(m_to->Time().addDays(before.daysTo(today)));
}
