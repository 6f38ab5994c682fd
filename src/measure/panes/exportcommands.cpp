/*
 * Takes measuring results out of the program as an HTML page, an Excel sheet or CSV, and lists of
 * numbers to the clipboard or a file. The commands for an image build their table through
 * MakeTable, which has AwaitScripts calculate the custom values still missing, and ask for a path
 * after that. Excel and CSV exports can then mark the document as exported; the HTML page doesn't.
 * Two constant tables hand the commands to callers as function pointers.
 */
#include "measure/panes/exportcommands.h"

#include "base/text.h"
#include "measure/results/csv.h"
#include "measure/results/sheet.h"
#include "measure/results/tableexport.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/chosenfile.h"
#include "widgets/desktop.h"
#include "widgets/filedialogs.h"
#include "widgets/progressdlg.h"

#include <QApplication>
#include <QClipboard>
#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>
#include <QTemporaryFile>

using namespace Qt::StringLiterals;

namespace {

std::vector<ResultRowSet> AllRows(const CMeasureDoc& doc, Measuring& measuring)
{
    return BuildAllResultRows(doc, measuring.Definitions().Get(), measuring.GetCustomValues());
}

std::vector<ResultRowSet> CurrentRows(const CMeasureDoc& doc, Measuring& measuring)
{
    std::vector<ResultRowSet> rows;
    if (doc.CurrentLayer())
        rows.emplace_back(doc, *doc.CurrentLayer(), measuring.Definitions().Get(), measuring.GetCustomValues(),
                          ResultRowSet::Purpose::Export);
    return rows;
}

// make takes the rows anew: there may be others after the scripts.
QByteArray MakeTable(Shell& shell, const CMeasureDoc& doc, Measuring& measuring,
                     const std::function<QByteArray()>& make)
{
    // Here make serves to find out which values it asks for, and its bytes are dropped; the table
    // comes from the call below.
    AwaitScripts(shell.Window(), doc, measuring, make);
    // Set after the scripts, which have their own progress dialog, so that the wait cursor covers
    // just the building. The guard puts the cursor back even when make throws.
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const auto restore = qScopeGuard(QGuiApplication::restoreOverrideCursor);
    return make();
}

void ExportCurrentLayerToExcel(Shell& shell, CMeasureDoc& doc, Measuring& measuring)
{
    if (!doc.CurrentLayer() || doc.CurrentLayer()->GetObjects().empty()) return;
    // First: the image may close behind the dialog.
    const QByteArray table =
        MakeTable(shell, doc, measuring, [&] { return ExportRowSetsToExcel(CurrentRows(doc, measuring)); });
    const QString path = AskExportPath(shell, ExcelFile());
    if (path.isEmpty()) return;
    SaveAndOpen(shell.Window(), path, table, [&doc] {
        const CLayer* layer = doc.CurrentLayer();
        // The sheet holds the current layer alone. With 3 of 5 objects on it the document stays
        // unmarked; with 5 of 5 everything has been exported.
        if (layer && std::ssize(layer->GetObjects()) == doc.GetObjectCount()) doc.MarkExported();
    });
}

void ExportMeasurementsToCsv(Shell& shell, CMeasureDoc& doc, Measuring& measuring)
{
    // Count serves as the test: if it is zero for each set, the command ends before a file is
    // asked for.
    if (std::ranges::none_of(AllRows(doc, measuring), &ResultRowSet::Count)) return;
    const bool withBom = shell.GetServices().profile.Get(kCsvUtf8);
    const QByteArray table =
        MakeTable(shell, doc, measuring, [&] { return MakeCsvTable(AllRows(doc, measuring), withBom); });
    const QString path = AskExportPath(shell, CsvFile());
    if (path.isEmpty()) return;
    SaveChosenFile(shell.Window(), path, table);
    doc.MarkExported();
}

// Writes the page outside the program's temporary folder, which is deleted at exit: the browser may still show the
// page, and reads it again to print or save it.
QString WritePage(const QString& product, const QByteArray& html)
{
    QTemporaryFile page(QDir::temp().filePath(product + u"-XXXXXX.html"_s));
    // Writing is buffered, so a full disk may show up as late as in flush; its result counts too.
    if (!page.open() || page.write(html) != html.size() || !page.flush())
        throw Failure("ids_savefilefail2", {page.fileTemplate()}, page.errorString());
    // Not before the page is complete: up to here a failure lets the destructor delete the partial
    // file.
    page.setAutoRemove(false);
    return page.fileName();
}

// This only shows them: the page lies where the desktop cleans up.
void ShowMeasurementsAsHtml(Shell& shell, CMeasureDoc& doc, Measuring& measuring)
{
    const QByteArray html = MakeTable(shell, doc, measuring, [&] { return MakeHtmlTable(AllRows(doc, measuring)); });
    OpenWithDesktop(WritePage(shell.GetServices().edition.branding.app, html));
}

constexpr ExportRow kExports[] = {
    {"text-html", "ids_toolbarhtml", ShowMeasurementsAsHtml},
    {"application-vnd.ms-excel", "ids_exportexcel", ExportCurrentLayerToExcel},
    {"text-csv", "ids_exportcsv", ExportMeasurementsToCsv},
};

// ---- Lists of numbers

QByteArray AsCsv(const std::vector<QString>& numbers)
{
    return CsvLine(QStringList(numbers.begin(), numbers.end())).trimmed();
}

void CopyList(Shell&, const std::vector<QString>& numbers)
{
    QApplication::clipboard()->setText(QString::fromUtf8(AsCsv(numbers)));
}

void SaveListAsCsv(Shell& shell, const std::vector<QString>& numbers)
{
    const QString path = AskExportPath(shell, CsvFile());
    if (!path.isEmpty()) SaveChosenFile(shell.Window(), path, AsCsv(numbers));
}

void SaveListAsExcel(Shell& shell, const std::vector<QString>& numbers)
{
    const QString path = AskExportPath(shell, ExcelFile());
    if (path.isEmpty()) return;
    // The digits after the separator in the first number set the decimals for the whole sheet:
    // with a decimal point, "12.50" leaves "50" and gives 2, while "12" gives 0. The list must not
    // be empty, as front needs an element.
    Sheet sheet(int(numbers.front().section(DecimalSeparator(), 1).size()));
    for (const QString& text : numbers) {
        double number = 0;
        TextToNumber(text, &number);
        sheet.AddNumber(number);
        sheet.NextRow();
    }
    SaveAndOpen(shell.Window(), path, sheet.Finish());
}

constexpr ListExportRow kListExports[] = {
    {"ids_expseglen0", CopyList},
    {"ids_expseglen1", SaveListAsCsv},
    {"ids_expseglen2", SaveListAsExcel},
};

} // namespace

// Passes read to FindMissing to learn which values it lacks, and calculates these as one job. If
// nothing is missing, no progress dialog appears.
void AwaitScripts(QWidget* parent, const CMeasureDoc& doc, Measuring& measuring, const std::function<void()>& read)
{
    const CustomValues& values = measuring.GetCustomValues();
    const ScriptRuns missing = values.FindMissing(read);
    if (missing.empty()) return;
    // The image can close while the progress dialog is up; this pointer then turns null, whereas
    // doc would dangle.
    const QPointer<const CMeasureDoc> open(&doc);
    const auto work = [missing](Progress& progress) { return RunScripts(missing, progress); };
    // Kept before the check below, so the calculated values aren't lost when the image has gone.
    values.Keep(RunWithProgress(measuring.Jobs(), parent, glossan_string("ids_calculating"), work));
    if (!open) throw Cancelled();
}

FileType CsvFile()
{
    return {glossan_string("ids_csvfiles"), u"csv"_s};
}

FileType ExcelFile()
{
    return {glossan_string("ids_excelfiles"), u"xlsx"_s};
}

void SaveAndOpen(QWidget* parent, const QString& path, const QByteArray& table, const std::function<void()>& saved)
{
    SaveChosenFile(parent, path, table);
    saved();
    OpenWithDesktop(path, "ids_noexcel");
}

static QString FolderOf(const ChildWindow* window)
{
    return window && !window->Path().isEmpty() ? QFileInfo(window->Path()).absolutePath() : QString();
}

QString ImageFolder(Shell& shell)
{
    return FolderOf(shell.ActiveWindow());
}

QString ExportPath(const ChildWindow* window, const QString& extension)
{
    if (!window) return {};
    // "[*]" is Qt's placeholder for the modified mark in a window title, and a slash would be read
    // as a folder. completeBaseName removes just the last extension: "cell.v2.tif" becomes
    // "cell.v2", and with "csv" the result is "cell.v2.csv".
    const QString name = window->Path().isEmpty() ? window->windowTitle().remove(u"[*]"_s).replace(u'/', u'_')
                                                  : QFileInfo(window->Path()).completeBaseName();
    return QDir(FolderOf(window)).filePath(name + u'.' + extension);
}

QString AskExportPath(Shell& shell, const FileType& type)
{
    return AskSavePath(shell.Window(), type, ExportPath(shell.ActiveWindow(), type.extension));
}

std::span<const ExportRow> ExportRows()
{
    return kExports;
}

std::span<const ListExportRow> ListExportRows()
{
    return kListExports;
}

void ToggleCsvLog(Shell& shell, CsvLog& log)
{
    // The same command stops a running log, without asking anything.
    if (log.IsEnabled()) return log.Stop();
    // What is in the file already stays there.
    const QString path = AskSavePath(shell.Window(), CsvFile(), ImageFolder(shell), ExistingFile::Accept);
    if (!path.isEmpty()) log.Start(path);
}
