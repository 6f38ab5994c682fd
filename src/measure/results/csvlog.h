#pragma once

#include "measure/custom/customvalues.h"
#include "measure/document/measuredoc.h"

// Collects the measurements of many images in one file: while it is on, the objects that the user deletes and those on
// images that are closed are added to it as rows of the measurement list, without number and name.
class CsvLog {
public:
    CsvLog(const Profile& profile, const CustomDefinitions& definitions, const CustomValues& own)
        : m_profile(profile), m_definitions(definitions), m_own(own)
    {
    }

    bool IsOn() const { return !m_path.isEmpty(); }
    void Start(const QString& path) { m_path = path; }
    void Stop() { m_path.clear(); }

    // Before they go. Throw a Failure when they can't be written: then they should stay. Do nothing while it is off.
    void Write(const CMeasureDoc& doc, const std::vector<Mobj*>& objects) const; // of the current layer
    void WriteAll(const CMeasureDoc& doc) const;
    void Check() const; // throws a Failure when it couldn't be written now

private:
    QByteArray LinesOf(const CMeasureDoc& doc, const CLayer& layer, const std::vector<Mobj*>& objects) const;
    void Append(const QByteArray& lines) const;

    const Profile& m_profile;
    const CustomDefinitions& m_definitions;
    const CustomValues& m_own;
    QString m_path; // empty: it is off
};
