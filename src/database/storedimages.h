#pragma once

#include "database/core/query.h"
#include "database/core/records.h"
#include "view/chosenimage.h"

class DbSession;
class QWidget;
class Shell;
struct Services;

// Stores the images of windows in the database and opens them from there. The database holds each image as the file
// that Save would write.

// Asks for the values of a new record and stores it with the images. Gives their ids; none when the user cancels.
QStringList DbInsertImages(Shell& shell, DbSession& session, const std::vector<DbBlob>& images);

// A new record for the image of one window. Save writes it to the database from then on, also when it had a file.
void OnInsertIntoDatabase(Shell& shell, DbSession& session, CScopeView& view);
// One record for several images. Those that have a file stay with it.
void InsertViewsIntoDatabase(Shell& shell, DbSession& session, const QList<CScopeView*>& views);

// Names an image by its record and its place in there.
QString StoredImageTitle(const ColumnList& columns, int recordId, int place);

// In a window whose Save writes it back. title: for an image without a file name, as captures are stored.
void OpenImageFromBlob(Shell& shell, DbSession& session, const DbBlob& image, const QString& title);

// The images of records, for a report or another command on several images.
QList<ChosenImage> ChooseStoredImages(const CDb& db, const std::vector<DbRecord>& records);

// ReadFileToBlob as a job.
DbBlob ReadFileToStore(Services& services, QWidget* parent, const QString& path);
