#pragma once

#include <QDesktopServices>
#include <QFile>
#include <QUrl>

// Stands in for the desktop's office program. One file of a test program includes "moc_officeprogram.cpp".
class OfficeProgram : public QObject {
    Q_OBJECT
public:
    OfficeProgram() { QDesktopServices::setUrlHandler(QStringLiteral("file"), this, "Open"); }
    ~OfficeProgram() override
    {
        QDesktopServices::unsetUrlHandler(QStringLiteral("file"));
        for (const QString& path : opened)
            QFile::remove(path);
    }
    QStringList opened;

public slots:
    void Open(const QUrl& url) { opened << url.toLocalFile(); }
};
