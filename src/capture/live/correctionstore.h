#pragma once

#include "platform/sarnix/corrections.h"

#include <QString>
#include <map>
#include <mutex>

class ISarnixCamera;
class ProgramPaths;

// Keeps the reference frames of each camera for the next time that it is opened, in files as its panels export them.
// Whether one was switched on is forgotten when the program ends, so that no old dark field works unseen. Any thread.
class CorrectionStore {
public:
    explicit CorrectionStore(const ProgramPaths& paths, int64_t maxBytes = int64_t(1) << 30)
        : m_paths(paths), m_maxBytes(maxBytes)
    {
    }

    void Restore(const QString& id, ISarnixCamera& camera); // before its start
    bool Note(const QString& id, ISarnixCamera& camera);    // quick. True: there is something new to write
    // Writes what was noted, then deletes the oldest files beyond the limit. What can't be written is reported once,
    // and each later call tries it again. Throws a Failure when there is no folder at all.
    void Write();

private:
    using Reference = ICorrections::Reference;
    struct Kept {
        std::weak_ptr<const ReferenceFrame> reference; // that its file has, or gets
        bool enabled = false;
    };
    struct Unwritten {
        Reference reference;
        Correction correction;
        QString model;
        bool isTold = false; // that it couldn't be written
    };
    Reference Read(const QString& name, Correction correction, const QString& model) const;
    static void WriteFile(const QString& folder, const QString& name, const Unwritten& data);
    QString Folder() const;

    const ProgramPaths& m_paths;
    const int64_t m_maxBytes;
    std::mutex m_writing; // held while files are written: the newest data of a camera comes last
    std::mutex m_mutex;   // guards these, by the names of the files
    std::map<QString, Kept> m_kept;
    std::map<QString, Unwritten> m_unwritten;
};
