#pragma once

#include <QDialog>
#include <vector>

class CAePage;
class LiveCamera;
class Profile;
class QDialogButtonBox;
class QListWidget;
class QStackedWidget;
class Shell;

// Asks how auto exposure is to work, with the one of the two dialogs that the settings name.
void EditAutoExposure(Shell& shell, LiveCamera& camera, QWidget* parent);

// OK writes the pages that the user has seen, when all of them are in order.
class CAeBaseDlg : public QDialog {
public:
    void accept() override;

protected:
    CAeBaseDlg(LiveCamera& camera, QWidget* parent);
    QDialogButtonBox* m_buttons;
    std::vector<CAePage*> m_seen;
};

// All settings, with a list of the pages at the left. A page can be left only when it is in order.
class CAeSheet : public CAeBaseDlg {
public:
    CAeSheet(LiveCamera& camera, Profile& profile, QWidget* parent);

private:
    void TurnTo(int index);
    QListWidget* m_titles;
    QStackedWidget* m_pages;
};

// Policy, range and peak, below each other.
class CAeOptionDlg : public CAeBaseDlg {
public:
    CAeOptionDlg(LiveCamera& camera, Profile& profile, QWidget* parent);
};
