#pragma once

#include "platform/office/xml.h"

#include <QByteArray>
#include <QStringList>
#include <map>
#include <memory>

// The parts of a ".docx" or ".xlsx" file and their relations. Parts are named by their path without the leading "/".
// Those that aren't changed are saved byte for byte. A damaged or missing part throws a Failure.
class OfficePackage {
public:
    explicit OfficePackage(const QByteArray& file);
    QByteArray Save();

    XmlNode Xml(const QString& part); // its root element, to read and to change
    QStringList PartsOfType(const QString& contentType);

    // Relations. A type is the last word of its URI, such as "drawing". The part "" is the package itself.
    QString MainPart() { return Related({}, "officeDocument").value(0); }
    QStringList Related(const QString& part, std::string_view type);
    QString Target(const QString& part, std::string_view id);
    void RemoveRelated(const QString& part, std::string_view type); // also removes the related parts
    QString AddPng(const QString& part, const QByteArray& png);     // gives the id of its relation

private:
    struct Part {
        QString name;
        QByteArray bytes;
        std::unique_ptr<pugi::xml_document> xml{};
        QByteArray asParsed{}; // the XML tree as text, right after parsing, to detect changes
    };
    Part* Find(const QString& part);
    void Add(const QString& part, const QByteArray& bytes);
    std::vector<XmlNode> Relations(const QString& part, std::string_view type = {});

    std::map<QString, Part> m_parts; // by their names in small letters
};
