#pragma once

#include "base/services.h"
#include "measure/custom/definitions.h"
#include "measure/units/userdatafile.h"

#include <QObject>
#include <map>

// The owner of what the user has defined. Made once by the program; belongs to the window's thread. Nobody keeps a
// pointer into the set: it is replaced whole.
class CustomDefinitions : public QObject {
    Q_OBJECT
public:
    explicit CustomDefinitions(Services& services);

    void Load(); // at start-up

    const DefinitionSet& Get() const { return m_set; }
    // Normalizes and stores the definitions; throws a Failure, and changes nothing, when they can't be stored. Merges
    // what another instance of the program has defined meanwhile.
    void Set(DefinitionSet set);
    void SaveColumnWidth(const ListColumn& column, int width); // dragged by the user in the list, which needs no signal

signals:
    void Changed();

private:
    // The file of one of the lists, and what it holds.
    struct ListFile {
        UserDataFile file;
        QByteArray bytes{};
    };
    template <class Record> ListFile& FileOf(const std::vector<Record>& list);
    void Store(const DefinitionSet& set); // the lists that have changed

    Services& m_services;
    std::map<QByteArray, ListFile> m_files; // by their extension
    DefinitionSet m_set;
};
