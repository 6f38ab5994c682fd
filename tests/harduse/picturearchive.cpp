#include "harduse/picturearchive.h"

#include "database/core/query.h"
#include "harduse/markupname.h"
#include "harduse/workplace.h"
#include "platform/quandril/quandril.h"

static DbBlob MakePicture()
{
    return {Quandril_SaveMemory(ImageFormat::Png, Workplace::Picture(0), {}, {}),
            {},
            MarkupName::Of(QStringLiteral("stored.png"))};
}

PictureArchive::PictureArchive(const DbSettings& server)
    : network(server.server), m_server(server), m_db(CreateDb(server, ColumnsOfEveryKind())), m_picture(MakePicture())
{
    std::vector<DbCellValue> values(std::size(kColumnKinds));
    values[ColFile - kFixedColumns].file = {"notes", {}, QStringLiteral("notes.txt")};
    for (int record = 0; record < 3; ++record)
        DbInsertRecord(*m_db, m_db->Columns(), values, {m_picture, m_picture});
}

DbSettings PictureArchive::Settings() const
{
    DbSettings settings = m_server;
    settings.server = network.Address();
    return settings;
}

int PictureArchive::PicturesOfUser()
{
    try {
        m_db->LoadColumns();
    } catch (const CDBException&) {
        return 0; // he has dropped it
    }
    const QDateTime now = QDateTime::currentDateTime();
    const DbQuery all{.timeFrom = now.addDays(-2), .timeTo = now.addDays(2)};
    int count = 0;
    for (const DbRecord& record : DbReadRecords(*m_db, DbFindRecords(*m_db, all).PageIds(0, 100)))
        for (const QString& id : StoredFileIds(m_db->Columns()[kImageColumn], record.values[kImageColumn]))
            count += DbReadBlob(*m_db, id).data != m_picture.data;
    return count;
}
