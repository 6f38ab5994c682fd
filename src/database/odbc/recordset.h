#pragma once

#include "database/odbc/database.h"

#include <memory>
#include <optional>
#include <vector>

// A statement that has been executed, and its result, which is read once: row by row, and each row from left to right.
class CRecordset {
public:
    struct Field {
        QString name;
        int sqlType = 0;
        int scale = 0;
    };

    CRecordset(CDatabase& database, const Statement& statement);
    ~CRecordset();

    qint64 ChangedRows();
    std::vector<Field> Fields();

    bool Next(); // also to the first row; false after the last

    // A field of the row, counted from 0. Invalid for NULL.
    QVariant Text(int field);
    QVariant Integer(int field);
    QVariant Double(int field);
    QVariant DateTime(int field);
    QByteArray Bytes(int field);

    std::vector<int> AllIntegers(); // the first field of all rows, in place of Next

private:
    struct Parameter;

    void Bind(const QVariant& value);
    void Execute(const QString& text);
    void SendBytes(const QByteArray& bytes);
    std::optional<QByteArray> ReadInPieces(int field, short cType, qsizetype terminator);
    template <class Value> std::optional<Value> Read(int field, short cType);
    void Check(short result) { m_database.Check(result, m_handle); }

    CDatabase& m_database;
    std::vector<std::unique_ptr<Parameter>> m_parameters; // the driver has their addresses
    OdbcHandle m_handle;
};
