#pragma once

#include "measure/panes/measuring.h"
#include "widgets/filedialogs.h"

#include <functional>
#include <span>

class ChildWindow;
class Shell;

// Calculates the custom values that read will ask for, behind a progress dialog. Throws Cancelled when the user doesn't
// want to wait, or when the image has closed meanwhile.
void AwaitScripts(QWidget* parent, const CMeasureDoc& doc, Measuring& measuring, const std::function<void()>& read);

FileType CsvFile();
FileType ExcelFile();
// Writes the file and opens it with the desktop's program. The file stays, whether or not there is such a program:
// saved is called before it is sought.
void SaveAndOpen(
    QWidget* parent, const QString& path, const QByteArray& table, const std::function<void()>& saved = [] {});

QString ImageFolder(Shell& shell);                                       // of the image in front; empty: it has no file
QString ExportPath(const ChildWindow* window, const QString& extension); // beside the image, by its name
QString AskExportPath(Shell& shell, const FileType& type);               // proposes ExportPath; empty: cancelled

// Ways to take the results of an image to another program, which then shows them.
struct ExportRow {
    const char* icon;
    const char* text; // "ids_" key
    void (*run)(Shell& shell, CMeasureDoc& doc, Measuring& measuring);
};
std::span<const ExportRow> ExportRows();

// The same for a list of numbers, such as the sides of a polygon.
struct ListExportRow {
    const char* text; // "ids_" key
    void (*run)(Shell& shell, const std::vector<QString>& numbers);
};
std::span<const ListExportRow> ListExportRows();

void ToggleCsvLog(Shell& shell, CsvLog& log); // asks for its file
