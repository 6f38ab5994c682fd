#pragma once

#include <QString>
#include <functional>
#include <optional>
#include <pugixml.hpp>
#include <string_view>
#include <vector>

using XmlNode = pugi::xml_node;

// Programs choose their own prefixes for the namespaces. A name without a prefix therefore matches under any prefix,
// one with a prefix only as it stands.
bool HasName(XmlNode node, std::string_view name);
XmlNode ChildNamed(XmlNode parent, std::string_view name);
std::vector<XmlNode> ChildrenNamed(XmlNode parent, std::string_view name);
std::vector<XmlNode> DescendantsNamed(XmlNode root, std::string_view name); // in the order of the document
std::vector<XmlNode> AllElements(XmlNode root);                             // likewise
XmlNode AncestorNamed(XmlNode node, std::string_view name);                 // the nearest
void RemoveChildren(XmlNode parent, std::string_view name);

// These give the element the prefix of its parent. Without a sibling to stand before, it comes last.
XmlNode AddChild(XmlNode parent, const char* name, XmlNode before = {});
void RenameElement(XmlNode node, const char* name);

QString TextOf(XmlNode node);
QString JoinedText(const std::vector<XmlNode>& nodes);
QString AttributeOf(XmlNode node, const char* name);
pugi::xml_attribute RelationAttribute(XmlNode node, std::string_view name); // "id" finds r:id, but not id

// Characters that XML forbids are left out.
void SetText(XmlNode node, const QString& text);
void SetRunText(XmlNode node, const QString& text); // preserves white space
void SetAttribute(XmlNode node, const char* name, const QString& value);
void SetAttribute(XmlNode node, const char* name, int64_t value);

// Gives the text for a placeholder such as "{{DD}}"; nothing to leave it as it is.
using PlaceholderValues = std::function<std::optional<QString>(const QString& placeholder)>;

// Replaces the placeholders in a text that is cut into runs. A value goes into the run in which its placeholder begins,
// and isn't searched again. False: nothing was replaced.
bool ReplaceInRuns(const std::vector<XmlNode>& texts, const PlaceholderValues& values);
