#pragma once

#include "measure/document/measuredoc.h"
#include "view/viewlayer.h"

#include <QHash>
#include <QPointer>

class CsvLog;
class Shell;

// Says when measurements would be lost: those in a live picture or a played video, which no file keeps, unless a
// capture has all of them as they are now. On a capture, it remembers where that comes from.
class MeasurementCopies : public ViewLayer {
public:
    MeasurementCopies(Shell& shell, const CScopeView& view, CMeasureDoc& doc, const CsvLog& log);

    void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}
    QString LossBy(ViewEnd end, const QList<CScopeView*>& ending) const override;
    void OnPictureSaved(const ImageInfo& picture, const QString& path) override;
    void OnPictureOpened(const ImageInfo& picture, const CScopeView& opened) override;

private:
    bool IsCaptured(const QList<CScopeView*>& ending) const;
    bool HasAll(const ImageInfo& picture) const; // one that was taken just now
    bool HasAllCopies() const { return m_doc.ObjectIds().contains(m_origin.copies); }

    Shell& m_shell;
    const CScopeView& m_view;
    CMeasureDoc& m_doc;
    const CsvLog& m_log;
    QHash<QString, int> m_files; // captures, with the revision that they have all of; -1: only some

    struct {
        QPointer<MeasurementCopies> layer; // null: this is no capture
        int revision = 0;                  // that the capture has got all of; -1: only some
        QSet<uint64_t> copies;             // the objects that it has got
    } m_origin;
};
