#pragma once

#include "view/save/sequenceoption.h"

#include <QDialog>

class CScopeView;

// Before several images are saved at once: the folder and how their names are made. OK puts the answers into the
// naming settings, which other automatic saves use too.
class CBatchSaveDlg : public QDialog {
    Q_OBJECT
public:
    explicit CBatchSaveDlg(Shell& shell, const QList<CScopeView*>& views = {});
    void accept() override;

    // After OK.
    const QString& Folder() const { return m_option->Folder(); }
    std::optional<unsigned> FirstNumber() const { return m_option->FirstNumber(); }

private:
    CSequenceOption* m_option;
};
