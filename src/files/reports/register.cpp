#include "files/reports/register.h"

#include "base/files.h"
#include "files/formats/naming.h"
#include "files/reports/reportimages.h"
#include "files/reports/reportpage.h"
#include "measure/panes/measurelayer.h"
#include "platform/glossan/glossan.h"
#include "view/save/save.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/progressdlg.h"

#include <QDir>
#include <QFileInfo>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// In the order in which they were selected. Of a list of windows only the still images count.
QList<ChosenImage> ImagesToReport(const Target& target)
{
    if (target.view) {
        if (!target.view->HasImage()) return {};
        return {ChosenImage::OfView(*target.view)};
    }
    QList<ChosenImage> images = target.window->SelectedImages();
    images.removeIf([](const ChosenImage& image) { return !image.load; });
    std::ranges::stable_sort(images, {}, &ChosenImage::selectionOrder);
    return images;
}

// The office program saves what the user adds under the same name, so it stands beside his images, as one of his
// files: "Report 2026-12-27 Cells.docx".
QString ReportPath(Naming& naming, const QString& templatePath)
{
    const QString name = u"%1 %2 %3"_s.arg(glossan_string("ids_report"), QDate::currentDate().toString(Qt::ISODate),
                                           QFileInfo(templatePath).fileName());
    return QDir(naming.GetImageFolder(false)).filePath(RemoveInvalidFileNameChars(name));
}

// The template with the fewest places for so many images; empty when none has enough.
QString TemplateWithRoom(const ReportTemplates& templates, int imageCount)
{
    std::pair<int, QString> best{INT_MAX, {}};
    for (const QString& name : templates.Names())
        try {
            const int places = CountReportImages(templates.PathOf(name));
            if (places >= imageCount && places < best.first) best = {places, name};
        } catch (const Failure&) {
            // The user's own may be damaged; he hasn't asked for this one.
        }
    return best.second;
}

// The path of the template, or of another one if the user prefers that to leaving images out. One without any picture
// is meant for tables.
QString TemplateFor(Shell& shell, const ReportTemplates& templates, const QString& path, int imageCount)
{
    const int places = CountReportImages(path);
    if (places == 0 || imageCount <= places) return path;
    QMessageBox box(
        QMessageBox::Question, QGuiApplication::applicationDisplayName(),
        glossan_string("ids_reportroom", {QFileInfo(path).fileName(), QString::number(places),
                                          QString::number(imageCount), QString::number(imageCount - places)}),
        QMessageBox::Ok | QMessageBox::Cancel, shell.Window());
    const QString other = TemplateWithRoom(templates, imageCount);
    const QAbstractButton* useOther =
        other.isEmpty() ? nullptr
                        : box.addButton(glossan_string("ids_reportuse", {QString(other).replace(u'&', u"&&"_s)}),
                                        QMessageBox::ActionRole);
    if (box.exec() == QMessageBox::Cancel || !box.clickedButton()) throw Cancelled(); // none: the program ends
    return useOther && box.clickedButton() == useOther ? templates.PathOf(other) : path;
}

void GenerateReport(const Target& target, Measuring& measuring, const QString& name)
{
    Shell& shell = target.shell;
    const ReportTemplates templates(shell.GetServices());
    const QList<ChosenImage> images = ImagesToReport(target);
    const QString path = TemplateFor(shell, templates, templates.PathForReport(name), int(images.size()));
    ReportData data = CollectReportData(shell, measuring, images, CountReportImages(path));
    if (data.tables.empty()) return;
    const auto fill = [path, data = std::move(data), name = ReportPath(shell.GetNaming(), path)](Progress& progress) {
        const QByteArray report = FillReport(path, data, progress);
        MakeFolder(QFileInfo(name).path());
        return WriteNewFile(name, [&](const QString& free) { ReplaceFile(free, report, &progress); });
    };
    const QString report =
        RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string("ids_reportwriting"), Leavable(fill));
    if (MeasureLayer* layer = target.view ? target.view->FindLayer<MeasureLayer>() : nullptr)
        layer->Document().MarkExported();
    ShowSavedNotice(shell, report);
    OpenInOffice(report);
}

void UpdateReportMenu(QMenu& menu, const Target& target, Measuring& measuring)
{
    const ReportTemplates templates(target.shell.GetServices());
    const QStringList names = templates.Names();
    if (names.isEmpty()) menu.addAction(glossan_string("ids_none"))->setEnabled(false);
    for (const QString& name : names) {
        const QAction* action = menu.addAction(QString(name).replace(u'&', u"&&"_s));
        QObject::connect(action, &QAction::triggered, &menu,
                         [=, &measuring, window = QPointer<ChildWindow>(target.window)] {
                             Guarded([&] {
                                 if (window && templates.Names().contains(name))
                                     GenerateReport(target, measuring, name);
                             });
                         });
    }
}

} // namespace

void RegisterReports(CommandTable& table, Measuring& measuring)
{
    using enum WindowKind;
    constexpr WindowKinds kWindows{Image, Ser, Live, Playback, Browser, Strip, Database};
    const auto hasImages = [](const Target& target) {
        if (target.view) return target.view->HasImage();
        const QList<ChosenImage> images = target.window->SelectedImages();
        return std::ranges::any_of(images, [](const ChosenImage& image) { return bool(image.load); });
    };
    const auto runCurrent = [&measuring](const Target& target) {
        GenerateReport(target, measuring, ReportTemplates(target.shell.GetServices()).Current());
    };
    table.Add(Command{.id = {CommandOwner::View, 31516},
                      .text = "ids_menucurrentreport",
                      .menu = "file",
                      .order = 600,
                      .windows = kWindows,
                      .run = runCurrent,
                      .enabled = hasImages,
                      .icon = "x-office-document",
                      .alsoIn = {{"strip", 600}, {"browser", 700}, {"db.row", 200}, {"db.file", 400}}});
    table.Add(
        Command{.id = {CommandOwner::View, 30650},
                .text = "ids_menureport",
                .menu = "file",
                .order = 610,
                .windows = kWindows,
                .enabled = hasImages,
                .fill = [&measuring](QMenu& menu, const Target& target) { UpdateReportMenu(menu, target, measuring); },
                .alsoIn = {{"strip", 610}, {"browser", 710}, {"db.row", 210}, {"db.file", 410}}});
    table.Add(PreferenceRow{"ids_report", 700, [](Shell& shell) { return new CReportPage(shell.GetServices()); }});
}
