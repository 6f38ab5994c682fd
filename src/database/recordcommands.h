#pragma once

class CDbFrame;
class CommandTable;
struct DbRecord;

// What can be done with the records of the database window, and with the files in their cells.
void DeleteSelectedRecords(CDbFrame& frame); // asks first
void OpenRecordImages(CDbFrame& frame, const DbRecord& record);
void OpenStoredFile(CDbFrame& frame, const DbRecord& record, int column); // with the desktop's program for it

void RegisterRecordMenus(CommandTable& table);
