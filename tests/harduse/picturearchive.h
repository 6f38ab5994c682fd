#pragma once

#include "database/relay.h"
#include "database/testdb.h"

// An image database on a server of the tests. Its records have two pictures and a file each. The program reaches
// it through a network that can fail.
class PictureArchive {
public:
    PictureArchive() : PictureArchive(TestDb(FamilyPostgreSql).Settings()) {}

    DbSettings Settings() const; // for the program
    int PicturesOfUser();        // that were added or changed since

    Relay network;

private:
    explicit PictureArchive(const DbSettings& server);

    const DbSettings m_server;
    const std::shared_ptr<CDb> m_db;
    const DbBlob m_picture;
};
