#pragma once

#include <QPainterPath>
#include <vector>

// One entity or table entry of a DXF file: its type, and its values by their group codes, in the file's order.
struct DxfRecord {
    struct Group {
        int code;
        QByteArray value;
        double Number() const; // 0 unless the value is a finite number
    };
    QByteArray type;
    std::vector<Group> groups;

    // Of the first group with the code.
    QByteArray Text(int code) const;
    double Number(int code, double defaultValue = 0) const;
    int Integer(int code, int defaultValue = 0) const;
    QPointF Point(int xCode) const { return {Number(xCode), Number(xCode + 10)}; }
};

std::vector<DxfRecord> SplitDxf(const QByteArray& bytes); // throws a Failure

// What follows is drawn from the records themselves: dxflib drops patterns, and the blocks of dimensions.

struct DxfShape {
    QPainterPath path;
    bool filled = false;
};
DxfShape HatchShape(const DxfRecord& hatch); // throws a Failure
DxfShape MTextShape(const DxfRecord& text);
DxfShape SolidShape(const DxfRecord& solid); // such as the arrowheads of dimensions

// The outlines of a text, its capitals 1 high, from the left end of the baseline.
QPainterPath DxfLetters(const QString& text);
QString DxfCharacters(const QByteArray& text);   // with the signs that its escapes stand for
QString MTextCharacters(const QByteArray& text); // likewise, and without its formatting
