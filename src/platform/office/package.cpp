/*
 * Holds an office file as a map of zip entries and edits its XML parts in memory. The constructor
 * stores plain bytes; Xml parses a part on first use and hands out live nodes of the kept tree, so
 * changes made through them reach Save without a further call. Lookups go from a part to its
 * relations and from there to a path in the map. Adding or removing a part therefore has to update
 * relations and content types as well.
 */
#include "platform/office/package.h"

#include "base/failure.h"
#include "platform/office/zipfile.h"

using namespace Qt::StringLiterals;

namespace {

const QString kContentTypes = u"[Content_Types].xml"_s;

// Raw output adds no indentation, which would turn into text between elements. The declaration is
// already in the bytes, so pugixml is told to leave out its own.
QByteArray Serialized(const pugi::xml_document& document)
{
    struct Writer : pugi::xml_writer {
        QByteArray bytes = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\r\n";
        void write(const void* data, size_t size) override
        {
            bytes.append(static_cast<const char*>(data), qsizetype(size));
        }
    } writer;
    document.save(writer, "", pugi::format_raw | pugi::format_no_declaration, pugi::encoding_utf8);
    return writer.bytes;
}

// Searches within an element are repeated for those around it, so a file of nothing but nesting would take hours.
bool IsNestedTooDeeply(pugi::xml_document& document)
{
    constexpr int kMaxDepth = 200;
    struct Walker : pugi::xml_tree_walker {
        bool for_each(pugi::xml_node&) override { return depth() < kMaxDepth; }
    } walker;
    // The walk ends with false at the first node that is too deep. The root element has depth 0,
    // so 200 levels pass.
    return !document.traverse(walker);
}

QString FolderOfPart(const QString& part)
{
    return part.left(part.lastIndexOf(u'/') + 1);
}

// "word/document.xml" gives "word/_rels/document.xml.rels", and the empty name of the package
// "_rels/.rels".
QString RelationsPart(const QString& part)
{
    return FolderOfPart(part) + u"_rels/"_s + part.section(u'/', -1) + u".rels"_s;
}

// A leading slash counts from the package's root. Otherwise "../media/a.png" in
// "xl/drawings/drawing1.xml" becomes "xl/media/a.png".
QString TargetOfRelation(const QString& part, XmlNode relation)
{
    const QString target = AttributeOf(relation, "Target");
    return QDir::cleanPath(target.startsWith(u'/') ? target.mid(1) : FolderOfPart(part) + target);
}

} // namespace

OfficePackage::OfficePackage(const QByteArray& file)
{
    for (const ZipEntry& entry : ReadZip(file))
        Add(entry.name, entry.bytes);
}

QByteArray OfficePackage::Save()
{
    std::vector<ZipEntry> entries;
    for (const auto& [key, part] : m_parts) {
        // For an unparsed part both texts are empty, so its bytes are kept. A parsed one is
        // compared with its own earlier output, since pugixml may write an untouched tree
        // differently from the file.
        const QByteArray now = part.xml ? Serialized(*part.xml) : QByteArray();
        entries.push_back({part.name, now == part.asParsed ? part.bytes : now});
    }
    // Desktops that go by a file's content know a document by these, in this order.
    const QStringList first{kContentTypes, RelationsPart({}), MainPart()};
    std::ranges::stable_sort(entries, {}, [&first](const ZipEntry& entry) {
        return first.contains(entry.name) ? first.indexOf(entry.name) : first.size();
    });
    return WriteZip(entries);
}

void OfficePackage::Add(const QString& part, const QByteArray& bytes)
{
    // Names that differ only in case share one entry, and the later replaces the earlier.
    m_parts[part.toLower()] = Part{part, bytes};
}

OfficePackage::Part* OfficePackage::Find(const QString& part)
{
    const auto found = m_parts.find(part.toLower());
    return found == m_parts.end() ? nullptr : &found->second;
}

XmlNode OfficePackage::Xml(const QString& name)
{
    Part* part = Find(name);
    if (!part) throw Failure("ids_officedamaged", {}, name);
    if (!part->xml) {
        auto xml = std::make_unique<pugi::xml_document>();
        // By default pugixml drops text that is only blanks, and with it a space that stands in a
        // run of its own.
        constexpr unsigned kKeepAll = pugi::parse_default | pugi::parse_ws_pcdata | pugi::parse_pi;
        if (!xml->load_buffer(part->bytes.constData(), size_t(part->bytes.size()), kKeepAll) || IsNestedTooDeeply(*xml))
            throw Failure("ids_officedamaged", {}, name);
        // Taken before a node is handed out, or Save would miss the first changes.
        part->asParsed = Serialized(*xml);
        part->xml = std::move(xml);
    }
    return part->xml->document_element();
}

QStringList OfficePackage::PartsOfType(const QString& contentType)
{
    QStringList parts;
    for (XmlNode type : ChildrenNamed(Xml(kContentTypes), "Override")) {
        const QString part = AttributeOf(type, "PartName").mid(1);
        if (AttributeOf(type, "ContentType") == contentType && Find(part)) parts << part;
    }
    return parts;
}

std::vector<XmlNode> OfficePackage::Relations(const QString& part, std::string_view type)
{
    if (!Find(RelationsPart(part))) return {};
    std::vector<XmlNode> relations = ChildrenNamed(Xml(RelationsPart(part)), "Relationship");
    std::erase_if(relations, [type](XmlNode relation) {
        const std::string_view uri = relation.attribute("Type").value();
        // Without a slash, rfind gives npos, and npos + 1 is 0: the whole text is compared.
        return !type.empty() && uri.substr(uri.rfind('/') + 1) != type;
    });
    return relations;
}

QStringList OfficePackage::Related(const QString& part, std::string_view type)
{
    QStringList parts;
    for (XmlNode relation : Relations(part, type))
        if (const QString target = TargetOfRelation(part, relation); Find(target)) parts << target;
    return parts;
}

QString OfficePackage::Target(const QString& part, std::string_view id)
{
    for (XmlNode relation : Relations(part))
        if (relation.attribute("Id").value() == id) return TargetOfRelation(part, relation);
    return {};
}

void OfficePackage::RemoveRelated(const QString& part, std::string_view type)
{
    // The list is a copy, so taking nodes out of the tree doesn't disturb the loop.
    for (XmlNode relation : Relations(part, type)) {
        const QString target = TargetOfRelation(part, relation);
        relation.parent().remove_child(relation);
        for (XmlNode entry : ChildrenNamed(Xml(kContentTypes), "Override"))
            if (AttributeOf(entry, "PartName") == u'/' + target) entry.parent().remove_child(entry);
        // A part that has been read is something else than the relation says, and its nodes are in use.
        if (const Part* found = Find(target); found && !found->xml) m_parts.erase(target.toLower());
    }
}

QString OfficePackage::AddPng(const QString& part, const QByteArray& png)
{
    QString name, id;
    int number = 0;
    // Both the file name and the id must be free: if another part's picture is already
    // "report1.png", this one becomes report2.
    do {
        id = u"report%1"_s.arg(++number);
        name = FolderOfPart(MainPart()) + u"media/"_s + id + u".png"_s;
    } while (Find(name) || !Target(part, id.toStdString()).isEmpty());
    Add(name, png);

    XmlNode type = AddChild(Xml(kContentTypes), "Override");
    SetAttribute(type, "PartName", u'/' + name);
    SetAttribute(type, "ContentType", u"image/png"_s);

    XmlNode relation = AddChild(Xml(RelationsPart(part)), "Relationship");
    SetAttribute(relation, "Id", id);
    SetAttribute(relation, "Type", u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/image"_s);
    // The slashes make both paths absolute, so the current folder plays no part:
    // "xl/media/report1.png" seen from "xl/drawings/" is "../media/report1.png".
    SetAttribute(relation, "Target", QDir(u'/' + FolderOfPart(part)).relativeFilePath(u'/' + name));
    return id;
}
