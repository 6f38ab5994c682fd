#pragma once

#include "measure/custom/customdefinitions.h"
#include "view/commands.h"

class QCheckBox;
class QListWidget;
class QPushButton;

// The page of the measurement options that says which columns the list shows in what order, and which statistics. These
// count once the page is applied; what its buttons define or import counts at once.
class CMeasureListPage : public CPreferencePage {
    Q_OBJECT
public:
    static constexpr const char* kTitle = "ids_measurelist";
    CMeasureListPage(CustomDefinitions& definitions, QString productName);
    void Apply() override;

private:
    QLayout* MakeButtons();
    QWidget* MakeStatistics();
    void FillColumnList(int selected);
    void ShowStatistics();
    void EnableMoves();
    void Move(int step);
    void ResetColumns();
    void EditColumns();
    void Export();
    void Import();

    CustomDefinitions& m_definitions;
    QString m_productName; // proposed for an exported file
    MeasureListLayout m_layout;
    QListWidget* m_list;
    QPushButton *m_up = nullptr, *m_down = nullptr;
    std::array<QCheckBox*, 6> m_statistics{}; // by Statistic
};
