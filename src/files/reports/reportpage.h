#pragma once

#include "files/reports/templates.h"
#include "view/commands.h"

class QComboBox;
class QPushButton;

// The preference page that chooses the current template. Its buttons act on the files at once.
class CReportPage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CReportPage(Services& services);
    void Apply() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void FillTemplateList(const QString& selected);
    void SelectTemplate(const QString& name); // the first one, when that isn't there
    QString Selected() const;
    void OnClone();
    void OnDelete();
    void OnReset();

    Profile& m_profile;
    ReportTemplates m_templates;
    QComboBox* m_list;
    QPushButton *m_edit, *m_clone, *m_delete;
};
