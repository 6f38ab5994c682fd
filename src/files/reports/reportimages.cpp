#include "files/reports/reportimages.h"

#include "files/formats/storeddepth.h"
#include "measure/panes/exportcommands.h"
#include "measure/panes/measurelayer.h"
#include "measure/results/tableexport.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/shownfile.h"
#include "view/stillimage.h"

namespace {

// An image that no window shows, in a view of its own that draws and lists the measurements attached to it.
class UnshownImage {
public:
    UnshownImage(Shell& shell, Measuring& measuring, const ChosenImage& chosen)
        : m_view(ViewKind::Still, Load(shell, chosen)), m_layer(m_view.AddLayer<MeasureLayer>(shell, m_view, measuring))
    {
    }
    ~UnshownImage() { m_layer->Document().ClearLayers(); } // or they would go into the log, as a closed window's do
    CScopeView& View() { return m_view; }

private:
    static std::unique_ptr<StillImage> Load(Shell& shell, const ChosenImage& chosen)
    {
        LoadedImage loaded = LoadForDisplay(shell, chosen, glossan_string("ids_reportreading", {chosen.title}));
        auto still = std::make_unique<StillImage>();
        still->Load(std::move(loaded.image), std::move(loaded.info));
        still->SetTitle(chosen.title);
        if (chosen.scale > 0) still->SetCalibrationScale(chosen.scale);
        return still;
    }

    CScopeView m_view;
    MeasureLayer* m_layer;
};

class ReportCollector {
public:
    ReportCollector(Shell& shell, Measuring& measuring, int imageCount, int sampleBits)
        : m_shell(shell), m_measuring(measuring), m_imageCount(size_t(imageCount)), m_sampleBits(sampleBits)
    {
    }

    // A view may close while a dialog is open; it is then left out.
    void Add(const QPointer<CScopeView>& view, const QString& name, ReportData& data)
    {
        if (!view || !view->HasImage()) return;
        if (m_firstHeight == 0) m_firstHeight = view->Source().Size().height();
        MeasureLayer* layer = view->FindLayer<MeasureLayer>();
        const bool isMeasured = layer && layer->Document().GetObjectCount() > 0;
        if (isMeasured)
            AwaitScripts(m_shell.Window(), layer->Document(), m_measuring,
                         [&] { CollectLayerTables(layer->Document(), m_measuring); });
        if (data.images.size() < m_imageCount) {
            ExportOptions options = isMeasured ? Options() : ExportOptions();
            if (!view) return;
            // The user may keep measurements out of the captures of a live picture; a report has them all the same.
            if (isMeasured && !layer->HasSavedMarks()) options.layers = {LayerOrder::Measurements};
            options.isForPage = true;
            PackedDib image = view->Source().Copy();
            if (const StillImage* still = view->Still()) image = OverCommonRange(image, still->Info(), m_sampleBits);
            image = view->BurnMeasurements(image, options);
            if (image.IsNull()) return;
            data.images.push_back(std::move(image));
        }
        data.tables.push_back(layer ? CollectLayerTables(layer->Document(), m_measuring) : MeasureTable());
        data.tables.back().name = name;
    }

private:
    // Asked once for all images. Without the question each gets labels for its own height.
    ExportOptions Options()
    {
        Profile& profile = m_shell.GetServices().profile;
        if (!m_options && profile.Get(CExportOptionsDlg::kShowDlg)) {
            CExportOptionsDlg dialog(m_shell.Window(), profile, m_firstHeight);
            if (dialog.exec() != QDialog::Accepted) throw Cancelled();
            m_options = ExportOptions{{}, dialog.Size(), dialog.Weight()};
        }
        return m_options.value_or(ExportOptions());
    }

    Shell& m_shell;
    Measuring& m_measuring;
    size_t m_imageCount;
    int m_sampleBits; // of the deepest image
    int m_firstHeight = 0;
    std::optional<ExportOptions> m_options;
};

} // namespace

QStringList ReportCaptions(Measuring& measuring)
{
    const DefinitionSet& definitions = measuring.Definitions().Get();
    QStringList captions;
    for (const ListColumnSetting& shown : VisibleColumns(definitions.layout))
        captions << definitions.Caption(shown.column);
    return captions;
}

MeasureTable CollectLayerTables(const CMeasureDoc& doc, Measuring& measuring)
{
    const DefinitionSet& definitions = measuring.Definitions().Get();
    const int firstColumn = definitions.layout.front().visible ? 0 : 1; // these rows always have their numbers
    MeasureTable table{{}, doc.Scene().IsCalibrated()};
    for (const ResultRowSet& rows : BuildAllResultRows(doc, definitions, measuring.GetCustomValues()))
        for (int row = 0; row < rows.Count(); ++row) {
            QStringList& texts = table.rows.emplace_back();
            for (int column = firstColumn; column < std::ssize(rows.Columns()); ++column)
                texts << rows.Text(row, column);
        }
    return table;
}

ReportData CollectReportData(Shell& shell, Measuring& measuring, const QList<ChosenImage>& images, int imageCount)
{
    ReportData data{{}, {}, ReportCaptions(measuring), measuring.Settings().units, QDateTime::currentDateTime()};
    std::vector<QPointer<CScopeView>> views;
    for (const ChosenImage& image : images)
        views.emplace_back(ViewShowing(shell, image));

    // Those that get into the document are read beforehand, since the deepest decides about the others.
    const auto count = size_t(images.size());
    std::vector<std::unique_ptr<UnshownImage>> unshown(count);
    const auto read = [&](size_t i) {
        if (images[i].view || views[i] || unshown[i]) return;
        unshown[i] = std::make_unique<UnshownImage>(shell, measuring, images[i]);
        views[i] = &unshown[i]->View();
    };
    int sampleBits = 0;
    for (size_t i = 0; i < count && i < size_t(imageCount); ++i) {
        read(i);
        if (const StillImage* still = views[i] ? views[i]->Still() : nullptr)
            sampleBits = std::max(sampleBits, SampleBits(still->Image()));
    }

    ReportCollector collector(shell, measuring, imageCount, sampleBits);
    for (size_t i = 0; i < count; ++i) {
        read(i);
        collector.Add(views[i], images[i].title, data);
        unshown[i].reset();
    }
    return data;
}
