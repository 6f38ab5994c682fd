#pragma once

#include "view/commands.h"

#include <QDialog>

class QLabel;

// One page of preferences as a dialog of its own, which owns it. OK applies it.
class PageDialog : public QDialog {
    Q_OBJECT
public:
    PageDialog(QWidget* parent, const QString& title, CPreferencePage* page);
    void accept() override;

private:
    CPreferencePage* m_page;
};

QLabel* MakeTip(const QString& text); // an explanation of several lines below the fields of a page
