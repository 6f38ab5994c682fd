/*
 * Reads and changes XML elements by their local names, because files are free to choose their
 * namespace prefixes. New elements take over the prefix of their parent, and written texts first
 * lose the characters that XML forbids. ReplaceInRuns builds on these functions to fill in
 * placeholders, even where one is spread over several text elements.
 */
#include "platform/office/xml.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

std::string_view LocalName(std::string_view name)
{
    // Without a colon find gives npos, and adding 1 wraps to 0, so the whole name is returned.
    // WithPrefixOf relies on the same for an empty prefix.
    return name.substr(name.find(':') + 1);
}

std::string WithPrefixOf(XmlNode node, const char* name)
{
    const std::string_view own = node.name();
    return std::string(own.substr(0, own.find(':') + 1)) + name;
}

QByteArray LegalXml(QString text)
{
    // Drops control characters except tab and line feed, thus carriage returns too, and the two
    // code units from U+FFFE on.
    text.removeIf([](QChar c) { return (c < u' ' && c != u'\t' && c != u'\n') || c.unicode() >= 0xFFFE; });
    return text.toUtf8();
}

pugi::xml_attribute EnsureAttribute(XmlNode node, const char* name)
{
    return node.attribute(name) ? node.attribute(name) : node.append_attribute(name);
}

} // namespace

bool HasName(XmlNode node, std::string_view name)
{
    return node.type() == pugi::node_element && (node.name() == name || LocalName(node.name()) == name);
}

XmlNode ChildNamed(XmlNode parent, std::string_view name)
{
    return parent.find_child([name](XmlNode child) { return HasName(child, name); });
}

std::vector<XmlNode> ChildrenNamed(XmlNode parent, std::string_view name)
{
    std::vector<XmlNode> found;
    for (XmlNode child : parent)
        if (HasName(child, name)) found.push_back(child);
    return found;
}

std::vector<XmlNode> AllElements(XmlNode root)
{
    std::vector<XmlNode> found;
    // Returning false keeps the search going to the end, so all elements are gathered in document
    // order. The root isn't among them.
    root.find_node([&](XmlNode node) { // doesn't recurse, however deep a file nests
        if (node.type() == pugi::node_element) found.push_back(node);
        return false;
    });
    return found;
}

std::vector<XmlNode> DescendantsNamed(XmlNode root, std::string_view name)
{
    std::vector<XmlNode> found = AllElements(root);
    std::erase_if(found, [name](XmlNode node) { return !HasName(node, name); });
    return found;
}

XmlNode AncestorNamed(XmlNode node, std::string_view name)
{
    do
        node = node.parent();
    while (node && !HasName(node, name));
    return node;
}

void RemoveChildren(XmlNode parent, std::string_view name)
{
    // Works on a gathered list, as removing a child would break a running iteration over the
    // parent.
    for (XmlNode child : ChildrenNamed(parent, name))
        parent.remove_child(child);
}

XmlNode AddChild(XmlNode parent, const char* name, XmlNode before)
{
    const std::string full = WithPrefixOf(parent, name);
    return before ? parent.insert_child_before(full.c_str(), before) : parent.append_child(full.c_str());
}

void RenameElement(XmlNode node, const char* name)
{
    // The prefix comes from the parent, as in AddChild.
    node.set_name(WithPrefixOf(node.parent(), name).c_str());
}

QString TextOf(XmlNode node)
{
    return QString::fromUtf8(node.text().get());
}

QString JoinedText(const std::vector<XmlNode>& nodes)
{
    QString text;
    for (XmlNode node : nodes)
        text += TextOf(node);
    return text;
}

QString AttributeOf(XmlNode node, const char* name)
{
    return QString::fromUtf8(node.attribute(name).value());
}

pugi::xml_attribute RelationAttribute(XmlNode node, std::string_view name)
{
    // An element may have a plain "id" beside the prefixed one that names a relation, as in
    // "r:id". Only the prefixed one is accepted.
    return node.find_attribute(
        [name](pugi::xml_attribute each) { return each.name() != name && LocalName(each.name()) == name; });
}

void SetText(XmlNode node, const QString& text)
{
    node.text().set(LegalXml(text).constData());
}

void SetRunText(XmlNode node, const QString& text)
{
    SetText(node, text);
    // Without this, spaces at either end of the text could be lost on opening.
    EnsureAttribute(node, "xml:space") = "preserve";
}

void SetAttribute(XmlNode node, const char* name, const QString& value)
{
    EnsureAttribute(node, name) = LegalXml(value).constData();
}

void SetAttribute(XmlNode node, const char* name, int64_t value)
{
    EnsureAttribute(node, name) = static_cast<long long>(value);
}

bool ReplaceInRuns(const std::vector<XmlNode>& texts, const PlaceholderValues& values)
{
    struct Replacement {
        qsizetype start, end;
        QString value;
    };
    static const QRegularExpression kPlaceholder(uR"(\{\{[^{}]+\}\})"_s);
    const QString whole = JoinedText(texts);
    std::vector<Replacement> found;
    // Placeholders are matched in the joined text, and those without a value stay as they are.
    // Inserted values aren't searched again.
    for (const QRegularExpressionMatch& match : kPlaceholder.globalMatch(whole))
        if (const auto value = values(match.captured()))
            found.push_back({match.capturedStart(), match.capturedEnd(), *value});
    if (found.empty()) return false;

    // Walks through the elements with a position in the joined text. The value goes where the
    // placeholder starts, and its other characters are dropped. With "Bo" as the value, "Hi {{na"
    // and "me}}!" become "Hi Bo" and "!", so the value takes the format of the first run.
    auto next = found.begin();
    qsizetype at = 0;
    for (XmlNode node : texts) {
        const QString before = TextOf(node);
        QString after;
        for (QChar character : before) {
            if (next == found.end() || at < next->start)
                after += character;
            else if (at == next->start)
                after += next->value;
            ++at;
            // Moves on right after the last character, so a placeholder that follows directly is
            // recognised at its start.
            if (next != found.end() && at == next->end) ++next;
        }
        if (after != before) SetRunText(node, after);
    }
    return true;
}
