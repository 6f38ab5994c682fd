#pragma once

#include "base/profile.h"
#include "database/core/celltext.h"

#include <QWidget>

class QComboBox;
class QLineEdit;
class QToolButton;
class TimeField;

constexpr TextSetting kDbFindColumn{"Db", "Findid"};

struct DbPeriod {
    QDateTime from, to;
    QDate today; // when it was chosen
    static DbPeriod Today();
};

// The bar below the record list: pages, find and the range of time.
class CDbToolBar : public QWidget {
    Q_OBJECT
public:
    CDbToolBar(Profile& profile, const DbPeriod& range, const DbFormats& formats, QWidget* parent = nullptr);

    void ShowPage(int pageIndex, int pageCount); // but for a number that is being typed
    QString TakePageText();                      // which is typed then

    void FillFindColumnCombo(const ColumnList& columns); // the chosen one stays so
    QString FindColumnId() const;                        // empty when there is none to search
    QString TakeFindText();                              // which enters the history
    void SaveFindHistory() const;

    DbPeriod TimeRange() const;
    // What ended today then goes on until tonight: a record that is inserted after midnight is in the range.
    void FollowToday(const QDate& today = QDate::currentDate());

signals:
    void FirstPageWanted();
    void PreviousPageWanted();
    void NextPageWanted();
    void LastPageWanted();
    void GotoPageWanted();
    void FindWanted();
    void TimeRangeChanged();
    void TimeRangeEntered(); // the user is done with the boxes
    void OptionsWanted();

private:
    using Signal = void (CDbToolBar::*)();
    QToolButton* AddToolButton(const char* name, const char* tip, const char* icon, Signal signal);
    void AddField(QWidget* field, const char* name, const char* tip, int stretch = 0);
    void AddGap();
    void AddPageBox();
    void AddFindBoxes();
    TimeField* AddTimeBox(const char* name, const QDateTime& time, const DbFormats& formats);

    Profile& m_profile;
    QToolButton *m_first, *m_previous, *m_next, *m_last;
    QLineEdit* m_page;
    QComboBox *m_findColumn, *m_findText;
    TimeField *m_from, *m_to;
    QDate m_today;
};
