#pragma once

#include "measure/custom/customvalues.h"
#include "measure/document/measuredoc.h"

// Collects the measurements of many images in one file: while it is enabled, the objects that the user deletes and
// those on images that are closed are appended to it as rows of the measurement list, without number and name.
class CsvLog {
public:
    CsvLog(const Profile& profile, const CustomDefinitions& definitions, const CustomValues& customValues)
        : m_profile(profile), m_definitions(definitions), m_customValues(customValues)
    {
    }

    bool IsEnabled() const { return !m_csvLogPath.isEmpty(); }
    void Start(const QString& path) { m_csvLogPath = path; }
    void Stop() { m_csvLogPath.clear(); }

    // Called before the objects are deleted. Throw a Failure when they can't be written: then they should stay. Do
    // nothing while the log is disabled.
    void WriteCsvLog(const CMeasureDoc& doc, const std::vector<Mobj*>& objects) const; // of the current layer
    void WriteCsvLog(const CMeasureDoc& doc) const;                                    // all objects of all layers
    void CheckWritable() const;

    // What would be written; empty while the log is disabled.
    QByteArray LinesOf(const CMeasureDoc& doc, const std::vector<Mobj*>& objects) const;
    QByteArray LinesOf(const CMeasureDoc& doc) const;

private:
    QByteArray CsvWriteObjectRows(const CMeasureDoc& doc, const CLayer& layer, const std::vector<Mobj*>& objects) const;
    void Append(const QByteArray& lines) const;

    const Profile& m_profile;
    const CustomDefinitions& m_definitions;
    const CustomValues& m_customValues;
    QString m_csvLogPath; // empty: disabled
};
