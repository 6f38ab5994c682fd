#pragma once

#include <QStringList>

class Shell;

// Functions for all dialogs that ask where automatic files go and how their names are made.

// By AutoNamingSettings::nameFormat and RecordSettings::format.
QStringList NameFormats();
inline constexpr int kNumberedNames = 6; // the format with a number in place of the time

// By subfolderMode; without the observed targets, only those that need none.
QStringList Subfolders(bool targets);

// A sample of the time stamp or number in a file name.
QString SampleName(int nameFormat, int number = 1);

// Makes a folder where it is missing. The user sees a progress dialog as long as its disk doesn't answer, and the live
// picture goes on; after that, the window's thread can look for free names there.
void MakeFolderInJob(Shell& shell, const QString& path, const char* failureKey = "ids_errfolder");

// The folder that a user typed, checked and made where it is missing. A relative one lies in the folder of automatic
// images. Throws a Failure when files can't be written there.
QString MakeOutputFolder(Shell& shell, const QString& typed);
