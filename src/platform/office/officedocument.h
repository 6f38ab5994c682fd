#pragma once

#include "platform/office/package.h"

#include <QSize>

// A picture that is stored in a document.
struct OfficePicture {
    QString title; // its alternative text, when it has no title
    QSize size;    // in EMU, 12700 to the point
    QString part;
    XmlNode frame; // the element that positions it in the text or on the sheet
};

// The common base of Word and Excel files. They are edited in memory, without either program, on any one thread.
// Everything throws a Failure when the file turns out to be damaged.
class OfficeDocument {
public:
    virtual ~OfficeDocument() = default;

    virtual void ReplaceAll(const PlaceholderValues& values) = 0;
    virtual std::vector<OfficePicture> Pictures() = 0; // without linked and grouped ones
    virtual QByteArray Save() { return m_package.Save(); }

    // The new picture has the place of the old one, but not its titles, cropping, effects or rotation.
    virtual void ReplacePicture(const OfficePicture& picture, const QByteArray& png, QSize size);

protected:
    OfficeDocument(const QByteArray& file, std::string_view rootName);

    // Nothing for a frame that holds anything else than one stored picture. names: the element with its titles.
    static std::optional<OfficePicture> PictureIn(const QString& part, XmlNode frame, XmlNode names, XmlNode extent);
    static void SetExtent(XmlNode extent, QSize size);
    virtual void ResizeFrame(XmlNode frame, QSize size) = 0;

    OfficePackage m_package;
    const QString m_mainPart;
};
