#pragma once

#include <QByteArray>
#include <QString>
#include <concepts>
#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <vector>

// A JSON value. Only json.cpp compiles the library behind it, which is slow to compile. Copies are cheap: they share
// the value until one is changed.
//
// Reading a value that is missing or has another type throws a Failure with the key "ids_errordata".
class Json {
public:
    enum class Layout { Indented, Compact }; // an indent of 4, or no white space at all

    Json(); // null
    Json(bool value);
    Json(int64_t value);
    Json(uint64_t value);
    Json(double value);
    Json(const char* text);
    Json(const QString& text);
    template <std::integral Integer>
    Json(Integer value) : Json(std::conditional_t<std::is_signed_v<Integer>, int64_t, uint64_t>(value))
    {
    }

    static Json Object(std::initializer_list<std::pair<const char*, Json>> members = {});
    static Json Array();
    template <class Range, class Convert = std::identity> static Json Array(const Range& items, Convert convert = {})
    {
        Json array = Array();
        for (const auto& item : items)
            array.Append(std::invoke(convert, item));
        return array;
    }
    void Set(const char* key, const Json& value); // of an object
    void Append(const Json& value);               // to an array

    bool IsNull() const;
    bool IsBool() const;
    bool IsNumber() const;
    bool IsString() const;
    bool IsArray() const;

    Json operator[](const char* key) const; // null where there is no such member
    std::vector<Json> Items() const;        // of an array
    bool ToBool() const;
    int ToInt() const;       // any number or boolean, truncated and clamped
    int64_t ToInt64() const; // likewise
    double ToDouble() const;
    QString ToString() const;

    // UTF-8 without escapes, keys in ascending byte order, an empty array as "[]", no line feed at the end.
    QByteArray Dump(Layout layout = Layout::Indented) const;
    static Json Parse(QByteArrayView text); // up to the first NUL

private:
    explicit Json(std::shared_ptr<nlohmann::json> value) : m_value(std::move(value)) {}
    nlohmann::json& Detached();

    std::shared_ptr<nlohmann::json> m_value;
};

// A file that begins with the tag of its kind, usually 16 bytes; JSON follows. Reading throws on another tag.
QByteArray WriteTaggedJson(const QByteArray& tag, const Json& json, Json::Layout layout = Json::Layout::Indented);
Json ReadTaggedJson(const QByteArray& tag, const QByteArray& file);

// A blob that begins with the MD5 digest of the indented JSON that follows. Reading throws when the two disagree.
QByteArray WriteDigestedJson(const Json& json);
Json ReadDigestedJson(const QByteArray& blob);
