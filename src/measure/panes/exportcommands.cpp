#include "measure/panes/exportcommands.h"

#include "base/files.h"
#include "base/text.h"
#include "measure/results/csv.h"
#include "measure/results/sheet.h"
#include "measure/results/tableexport.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"

#include <QApplication>
#include <QClipboard>
#include <QDesktopServices>
#include <QFileDialog>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// Empty: the user has changed his mind.
QString AskTarget(QWidget* parent, const char* kind, const QString& extension, QFileDialog::Options options = {})
{
    QFileDialog dialog(parent, {}, {},
                       u"%1 (*.%2);;%3 (*)"_s.arg(glossan_string(kind), extension, glossan_string("ids_allfiles")));
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(extension);
    dialog.setOptions(options);
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().first() : QString();
}

void Open(const QString& path, const char* problem)
{
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path))) throw Failure(problem, {path});
}

// The user keeps the file, whether or not there is a program that shows it.
void SaveAndOpen(const QString& path, const QByteArray& table)
{
    ReplaceFile(path, table);
    Open(path, "ids_savednoprogram");
}

void ExportToExcel(Shell& shell, const CMeasureDoc& doc, Measuring& measuring)
{
    const CLayer* layer = doc.CurrentLayer();
    if (!layer || layer->GetObjects().empty()) return;
    const QString path = AskTarget(shell.Window(), "ids_excelfiles", u"xlsx"_s);
    if (path.isEmpty()) return;
    const ResultRows rows(doc, *layer, measuring.Definitions().Get(), measuring.OwnValues());
    SaveAndOpen(path, MakeExcelTable({&rows, 1}));
}

void ExportToCsv(Shell& shell, const CMeasureDoc& doc, Measuring& measuring)
{
    const QString path = AskTarget(shell.Window(), "ids_csvfiles", u"csv"_s);
    if (path.isEmpty()) return;
    const bool marked = shell.GetServices().profile.Get(kMarksCsv);
    ReplaceFile(path, MakeCsvTable(ResultsOf(doc, measuring.Definitions().Get(), measuring.OwnValues()), marked));
}

void ShowAsHtml(Shell& shell, const CMeasureDoc& doc, Measuring& measuring)
{
    const QString path = shell.GetServices().paths.CreateTempFileName() + u".html"_s;
    ReplaceFile(path, MakeHtmlTable(ResultsOf(doc, measuring.Definitions().Get(), measuring.OwnValues())));
    Open(path, "ids_noprogram");
}

constexpr ExportRow kExports[] = {
    {"text-html", "ids_toolbarhtml", ShowAsHtml},
    {"application-vnd.ms-excel", "ids_exportexcel", ExportToExcel},
    {"text-csv", "ids_exportcsv", ExportToCsv},
};

// ---- Lists of numbers

QByteArray AsCsv(const std::vector<QString>& numbers)
{
    return CsvLine(QStringList(numbers.begin(), numbers.end())).trimmed();
}

void CopyList(QWidget*, const std::vector<QString>& numbers)
{
    QApplication::clipboard()->setText(QString::fromUtf8(AsCsv(numbers)));
}

void SaveListAsCsv(QWidget* parent, const std::vector<QString>& numbers)
{
    const QString path = AskTarget(parent, "ids_csvfiles", u"csv"_s);
    if (!path.isEmpty()) ReplaceFile(path, AsCsv(numbers));
}

void SaveListAsExcel(QWidget* parent, const std::vector<QString>& numbers)
{
    const QString path = AskTarget(parent, "ids_excelfiles", u"xlsx"_s);
    if (path.isEmpty()) return;
    Sheet sheet(int(numbers.front().section(DecimalSeparator(), 1).size()));
    for (const QString& text : numbers) {
        double number = 0;
        TextToNumber(text, &number);
        sheet.AddNumber(number);
        sheet.NextRow();
    }
    SaveAndOpen(path, sheet.Finish());
}

constexpr ListExportRow kListExports[] = {
    {"ids_expseglen0", CopyList},
    {"ids_expseglen1", SaveListAsCsv},
    {"ids_expseglen2", SaveListAsExcel},
};

} // namespace

std::span<const ExportRow> ExportRows()
{
    return kExports;
}

std::span<const ListExportRow> ListExportRows()
{
    return kListExports;
}

void ToggleCsvLog(QWidget* parent, CsvLog& log)
{
    if (log.IsOn()) return log.Stop();
    // What is in the file already stays there.
    const QString path = AskTarget(parent, "ids_csvfiles", u"csv"_s, QFileDialog::DontConfirmOverwrite);
    if (!path.isEmpty()) log.Start(path);
}
