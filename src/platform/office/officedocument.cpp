/*
 * Finds a stored picture inside its positioning frame and swaps it for a PNG, for documents of
 * either format. The constructor opens the package and checks the main part's root element, so a
 * file of another kind fails at once. PictureIn hands out live nodes that ReplacePicture later
 * edits, so the document must outlive its pictures.
 */
#include "platform/office/officedocument.h"

#include "base/failure.h"

namespace {

// A drawing in Word wraps the picture in graphic and graphicData; where these are missing, it is
// looked for right below the frame.
XmlNode PictureElement(XmlNode frame)
{
    const XmlNode graphic = ChildNamed(ChildNamed(frame, "graphic"), "graphicData");
    return ChildNamed(graphic ? graphic : frame, "pic");
}

} // namespace

OfficeDocument::OfficeDocument(const QByteArray& file, std::string_view rootName)
    : m_package(file), m_mainPart(m_package.MainPart())
{
    if (!HasName(m_package.Xml(m_mainPart), rootName)) throw Failure("ids_officedamaged");
}

std::optional<OfficePicture> OfficeDocument::PictureIn(const QString& part, XmlNode frame, XmlNode names,
                                                       XmlNode extent)
{
    const XmlNode blip = ChildNamed(ChildNamed(PictureElement(frame), "blipFill"), "blip");
    if (!RelationAttribute(blip, "embed") || *RelationAttribute(blip, "link").value()) return std::nullopt;
    const QString title = AttributeOf(names, "title");
    return OfficePicture{title.isEmpty() ? AttributeOf(names, "descr") : title,
                         QSize(extent.attribute("cx").as_int(), extent.attribute("cy").as_int()), part, frame};
}

void OfficeDocument::SetExtent(XmlNode extent, QSize size)
{
    SetAttribute(extent, "cx", size.width());
    SetAttribute(extent, "cy", size.height());
}

void OfficeDocument::ReplacePicture(const OfficePicture& picture, const QByteArray& png, QSize size)
{
    const XmlNode element = PictureElement(picture.frame);
    const XmlNode fill = ChildNamed(element, "blipFill");
    XmlNode blip = ChildNamed(fill, "blip");
    RelationAttribute(blip, "embed") = m_package.AddPng(picture.part, png).toUtf8().constData();
    blip.remove_children();
    RemoveChildren(fill, "srcRect");

    const XmlNode transform = ChildNamed(ChildNamed(element, "spPr"), "xfrm");
    XmlNode(transform).remove_attributes();
    // The size stands twice, here and in the frame that ResizeFrame handles; both must agree.
    SetExtent(ChildNamed(transform, "ext"), size);
    // pugixml ignores changes to a null node, so a frame without docPr needs no check.
    for (XmlNode names : {ChildNamed(picture.frame, "docPr"), ChildNamed(ChildNamed(element, "nvPicPr"), "cNvPr")}) {
        names.remove_attribute("title");
        names.remove_attribute("descr");
    }
    ResizeFrame(picture.frame, size);
}
