#pragma once

#include "base/services.h"

// The report templates: the ".docx" and ".xlsx" files in the user's data folder, known by their file names.
class ReportTemplates {
public:
    static constexpr TextSetting kCurrent{"Settings", "Report"}; // empty: the one named after the product

    // stockFolder: of the templates that come with the program; empty for "mso" above the program's folder.
    explicit ReportTemplates(Services& services, const QString& stockFolder = {});

    QStringList Names() const; // Word's, then Excel's
    QString PathOf(const QString& name) const;
    QString Current() const; // it may not exist

    // Copies the stock templates in. One that is there already stays, since the user may have edited it.
    void InstallReportTemplates() const;
    void InstallIfNone() const;

    // These throw a Failure.
    QString PathForReport(const QString& name) const; // of a readable file; a missing stock template is installed
    void Delete(const QString& name) const;
    void Reset() const; // only the stock templates remain, as they came

private:
    Services& m_services;
    QString m_stockFolder;
};

QString WithTemplateExtension(const QString& name, bool isExcel);
void OpenInOffice(const QString& path); // see OpenWithDesktop
