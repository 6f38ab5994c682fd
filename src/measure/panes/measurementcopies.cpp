/*
 * Works out whether ending a view would lose measurements, and words the warning for it. A capture
 * opened from a view is tied to that view's layer through m_origin, with the revision and the
 * objects it received. When the capture is saved, it records in the source's m_files which
 * revision the file has. LossBy looks at both the files and the captures still open, so a change
 * to the source's revision makes the earlier ones count no more.
 */
#include "measure/panes/measurementcopies.h"

#include "measure/results/csvlog.h"
#include "platform/glossan/glossan.h"
#include "platform/quandril/quandril.h"
#include "view/imagelist.h"
#include "view/save/saverun.h"
#include "view/shell.h"
#include "view/videoview.h"

MeasurementCopies::MeasurementCopies(Shell& shell, const CScopeView& view, CMeasureDoc& doc, const CsvLog& log)
    : ViewLayer(LayerOrder::Measurements), m_shell(shell), m_view(view), m_doc(doc), m_log(log)
{
}

QString MeasurementCopies::LossBy(ViewEnd end, const QList<CScopeView*>& ending) const
{
    // Cropped measurements count too, so a document without objects can still lead to a warning.
    const bool isNone = m_doc.GetObjectCount() == 0 && !m_doc.HasCropped();
    if (DocumentOf(m_view) || isNone || m_doc.IsExported() || m_log.IsEnabled() || IsCaptured(ending)) return {};
    const char* key = end == ViewEnd::Resized     ? "ids_measurementsresized"
                      : end == ViewEnd::Restarted ? "ids_measurementsreplaced"
                                                  : "ids_measurementsnotkept";
    // "[*]" is Qt's placeholder for the modified mark in window titles, and would show up
    // literally in the message.
    return glossan_string(key, {NameOf(m_view).remove(QLatin1String("[*]"))});
}

// Until a capture is saved, it has them only while it is open.
bool MeasurementCopies::IsCaptured(const QList<CScopeView*>& ending) const
{
    // A capture of revision 7 stops counting once the document is at 8, or once one of the copied
    // objects is deleted from the capture. One that is itself about to end cannot keep anything
    // either.
    const auto keepsAll = [&](CScopeView* view) {
        const auto* capture = view->FindLayer<MeasurementCopies>();
        return capture && !ending.contains(view) && capture->m_origin.layer == this &&
               capture->m_origin.revision == m_doc.Revision() && capture->HasAllCopies();
    };
    // Searching a QHash this way compares its values: the revision matters here, not the path.
    return std::ranges::find(m_files, m_doc.Revision()) != m_files.end() ||
           std::ranges::any_of(m_shell.OpenViewList(), keepsAll);
}

bool MeasurementCopies::HasAll(const ImageInfo& picture) const
{
    const QRect whole(QPoint(), m_view.Source().Size());
    // A video may be taken with its selection only, and an object outside of that is not in the
    // picture. Without a selection, the whole source counts.
    const QRect taken = IsVideo(m_view) ? m_view.SelectedPixels().value_or(whole) : whole;
    return (picture.hasDrawnMeasurements || !picture.onlyScale) && m_doc.IsWithin(taken);
}

void MeasurementCopies::OnPictureSaved(const ImageInfo& picture, const QString& path)
{
    const FormatInfo* format = Quandril_GetFmtInfo(Quandril_GetExtFmt(path));
    const bool isKept = path.isEmpty() || picture.hasDrawnMeasurements || (format && format->keepsBlob);
    // A capture reports to its source instead of marking its own document. Saving an incomplete
    // picture to a path used before replaces the entry by -1, as the complete file is gone.
    if (m_origin.layer)
        m_origin.layer->m_files[path] = isKept && HasAllCopies() ? m_origin.revision : -1;
    else if (isKept && HasAll(picture))
        m_doc.MarkExported();
}

void MeasurementCopies::OnPictureOpened(const ImageInfo& picture, const CScopeView& opened)
{
    auto* capture = opened.FindLayer<MeasurementCopies>();
    // The object ids are noted at this moment, so that HasAllCopies can later tell whether one has
    // been removed; objects added to the capture do no harm.
    capture->m_origin = {this, HasAll(picture) ? m_doc.Revision() : -1, capture->m_doc.ObjectIds()};
}
