#include "measure/results/csvlog.h"

#include "measure/results/csv.h"
#include "measure/results/resultrows.h"

#include <QFile>

void CsvLog::Write(const CMeasureDoc& doc, const std::vector<Mobj*>& objects) const
{
    if (IsOn() && !objects.empty()) Append(LinesOf(doc, *doc.CurrentLayer(), objects));
}

void CsvLog::WriteAll(const CMeasureDoc& doc) const
{
    if (!IsOn()) return;
    QByteArray lines;
    for (const auto& layer : doc.Layers()) {
        std::vector<Mobj*> objects;
        for (const auto& object : layer->GetObjects())
            objects.push_back(object.get());
        lines += LinesOf(doc, *layer, objects);
    }
    Append(lines);
}

void CsvLog::Check() const
{
    QFile file(m_path);
    if (IsOn() && !file.open(QIODevice::WriteOnly | QIODevice::Append))
        throw Failure("ids_savefilefail2", {m_path}, file.errorString());
}

QByteArray CsvLog::LinesOf(const CMeasureDoc& doc, const CLayer& layer, const std::vector<Mobj*>& objects) const
{
    QByteArray lines;
    const ResultRows rows(doc, layer, m_definitions.Get(), m_own);
    for (Mobj* object : objects) {
        if (IsAnnotation(object->GetShapeKind())) continue;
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

// What was written only in part is taken back.
void CsvLog::Append(const QByteArray& lines) const
{
    if (lines.isEmpty()) return;
    QFile file(m_path);
    const bool isOpen = file.open(QIODevice::WriteOnly | QIODevice::Append);
    const qint64 before = isOpen ? file.size() : 0;
    const QByteArray bytes = before == 0 && m_profile.Get(kMarksCsv) ? kUtf8Mark + lines : lines;
    if (isOpen && file.write(bytes) == bytes.size() && file.flush()) return;
    const QString reason = file.errorString();
    if (isOpen) file.resize(before);
    throw Failure("ids_savefilefail2", {m_path}, reason);
}
