#pragma once

#include "platform/office/officedocument.h"

// A row of a table in a Word document; valid as long as the document. Cells count from 0, a merged one once.
class WordRow {
public:
    explicit WordRow(XmlNode row) : m_row(row) {}

    QStringList Texts() const;
    void Write(int firstCell, const QStringList& texts); // surplus texts are ignored; each cell keeps its format
    void MergeFrom(int cell);  // merges the cells from this one on, and deletes the texts of the others
    WordRow InsertRowBefore(); // empty, and formatted like this one

    // When the cell stands in the table's last column, that column becomes so many of equal width.
    void SplitColumn(int cell, int count);

private:
    XmlNode m_row;
};

// A ".docx" file.
class WordDocument : public OfficeDocument {
public:
    explicit WordDocument(const QByteArray& file) : OfficeDocument(file, "document") {}

    void ReplaceAll(const PlaceholderValues& values) override; // also in headers, footers, notes and text boxes
    std::vector<OfficePicture> Pictures() override;            // those within the text first, then the floating ones
    std::vector<WordRow> TableRows();                          // of all tables, from the top
    void ReplacePicture(const OfficePicture& picture, const QByteArray& png, QSize size) override;

private:
    void ResizeFrame(XmlNode frame, QSize size) override;
};
