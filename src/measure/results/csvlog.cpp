#include "measure/results/csvlog.h"

#include "base/answer.h"
#include "measure/results/csv.h"
#include "measure/results/resultrows.h"
#include "platform/glossan/glossan.h"

#include <QFile>

// As long as it fails, nothing can be deleted or closed: the user has to know how to go on.
static Failure NotLogged(const QString& path, const QString& reason)
{
    return Failure("ids_savefilefail2", {path}, reason + u'\n' + glossan_string("ids_csvlogfail"));
}

void CsvLog::WriteCsvLog(const CMeasureDoc& doc, const std::vector<Mobj*>& objects) const
{
    Append(LinesOf(doc, objects));
}

void CsvLog::WriteCsvLog(const CMeasureDoc& doc) const
{
    Append(LinesOf(doc));
}

QByteArray CsvLog::LinesOf(const CMeasureDoc& doc, const std::vector<Mobj*>& objects) const
{
    return IsEnabled() && !objects.empty() ? CsvWriteObjectRows(doc, *doc.CurrentLayer(), objects) : QByteArray();
}

QByteArray CsvLog::LinesOf(const CMeasureDoc& doc) const
{
    QByteArray lines;
    if (!IsEnabled()) return lines;
    for (const auto& layer : doc.Layers())
        lines += CsvWriteObjectRows(doc, *layer, layer->DrawingOrder());
    return lines;
}

// The window doesn't wait for a drive that has stopped answering.
void CsvLog::CheckWritable() const
{
    if (!IsEnabled()) return;
    const auto open = [path = m_csvLogPath] {
        QFile file(path);
        return file.open(QIODevice::WriteOnly | QIODevice::Append) ? QString() : file.errorString();
    };
    const QString reason = AnswerOr(NoAnswer(), open);
    if (!reason.isEmpty()) throw NotLogged(m_csvLogPath, reason);
}

QByteArray CsvLog::CsvWriteObjectRows(const CMeasureDoc& doc, const CLayer& layer,
                                      const std::vector<Mobj*>& objects) const
{
    QByteArray lines;
    const ResultRowSet rows(doc, layer, m_definitions.Get(), m_customValues);
    for (Mobj* object : objects) {
        if (!layer.IsFinished(*object) || IsAnnotation(object->GetShapeKind())) continue;
        QStringList texts;
        for (const ListColumnSetting& shown : rows.Columns()) {
            const auto& [number, guid] = shown.column;
            const bool isLeftOut = guid.isEmpty() && (number == ListColumn::Index || number == ListColumn::Name);
            if (!isLeftOut) texts << rows.Get({object}, shown.column).Text(doc.Scene().settings.units);
        }
        lines += CsvLine(texts);
    }
    return lines;
}

// Removes a partly written row after an error. The file is unbuffered, so nothing is left to be written later.
void CsvLog::Append(const QByteArray& lines) const
{
    if (lines.isEmpty()) return;
    CheckWritable();
    QFile file(m_csvLogPath);
    const bool isOpen = file.open(QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered);
    const qint64 before = isOpen ? file.size() : 0;
    const QByteArray bytes = before == 0 && m_profile.Get(kCsvUtf8) ? kUtf8Bom + lines : lines;
    qint64 done = 0, count = 0; // a full disk takes a part before it says so
    while (isOpen && (count = file.write(bytes.constData() + done, bytes.size() - done)) > 0)
        done += count;
    if (done == bytes.size()) return;
    const QString reason = file.errorString();
    if (isOpen) file.resize(before);
    throw NotLogged(m_csvLogPath, reason);
}
