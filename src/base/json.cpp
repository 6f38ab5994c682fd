#include "base/json.h"

#include "base/failure.h"
#include "base/md5.h"

#include <nlohmann/json.hpp>

namespace {

using Value = nlohmann::json;

void Require(bool valid)
{
    if (!valid) throw Failure("ids_errordata");
}

QByteArray DigestOf(const QByteArray& text)
{
    Md5Context context;
    md5_update(context, text.constData(), size_t(text.size()));
    const Md5Digest digest = md5_final(context);
    return QByteArray(reinterpret_cast<const char*>(digest.data()), qsizetype(digest.size()));
}

} // namespace

Json::Json() : m_value(std::make_shared<Value>()) {}
Json::Json(bool value) : m_value(std::make_shared<Value>(value)) {}
Json::Json(int64_t value) : m_value(std::make_shared<Value>(value)) {}
Json::Json(uint64_t value) : m_value(std::make_shared<Value>(value)) {}
Json::Json(double value) : m_value(std::make_shared<Value>(value)) {}
Json::Json(const char* text) : m_value(std::make_shared<Value>(text)) {}
Json::Json(const QString& text) : m_value(std::make_shared<Value>(text.toStdString())) {}

Json Json::Object(std::initializer_list<std::pair<const char*, Json>> members)
{
    Json object(std::make_shared<Value>(Value::value_t::object));
    for (const auto& [key, value] : members)
        object.Set(key, value);
    return object;
}

Json Json::Array()
{
    return Json(std::make_shared<Value>(Value::value_t::array));
}

Value& Json::Detached()
{
    if (m_value.use_count() > 1) m_value = std::make_shared<Value>(*m_value);
    return *m_value;
}

void Json::Set(const char* key, const Json& value)
{
    Detached()[key] = Value(*value.m_value);
}

void Json::Append(const Json& value)
{
    Detached().push_back(Value(*value.m_value));
}

bool Json::IsNull() const
{
    return m_value->is_null();
}

bool Json::IsBool() const
{
    return m_value->is_boolean();
}

bool Json::IsNumber() const
{
    return m_value->is_number();
}

bool Json::IsString() const
{
    return m_value->is_string();
}

bool Json::IsArray() const
{
    return m_value->is_array();
}

// Members and items point into their parent and keep it alive. Copying them would recurse as deep as a file likes.
Json Json::operator[](const char* key) const
{
    const auto member = m_value->find(key);
    return member == m_value->end() ? Json() : Json(std::shared_ptr<Value>(m_value, &*member));
}

std::vector<Json> Json::Items() const
{
    Require(IsArray());
    std::vector<Json> items;
    items.reserve(m_value->size());
    for (Value& item : *m_value)
        items.push_back(Json(std::shared_ptr<Value>(m_value, &item)));
    return items;
}

bool Json::ToBool() const
{
    Require(IsBool());
    return m_value->get<bool>();
}

int Json::ToInt() const
{
    return int(std::clamp<int64_t>(ToInt64(), INT_MIN, INT_MAX));
}

int64_t Json::ToInt64() const
{
    if (IsBool()) return ToBool();
    if (m_value->is_number_unsigned()) return int64_t(std::min<uint64_t>(m_value->get<uint64_t>(), INT64_MAX));
    if (m_value->is_number_integer()) return m_value->get<int64_t>();
    const double real = ToDouble();
    return real >= 0x1p63 ? INT64_MAX : int64_t(std::max(real, -0x1p63));
}

double Json::ToDouble() const
{
    Require(IsNumber());
    return m_value->get<double>();
}

QString Json::ToString() const
{
    Require(IsString());
    return QString::fromStdString(m_value->get_ref<const std::string&>());
}

QByteArray Json::Dump(Layout layout) const
{
    const int indent = layout == Layout::Indented ? 4 : -1;
    return QByteArray::fromStdString(m_value->dump(indent, ' ', false, Value::error_handler_t::replace));
}

Json Json::Parse(QByteArrayView text)
{
    try {
        return Json(std::make_shared<Value>(Value::parse(text.begin(), std::ranges::find(text, '\0'))));
    } catch (const Value::exception&) { // its words are for programmers
        throw Failure("ids_errordata");
    }
}

QByteArray WriteTaggedJson(const QByteArray& tag, const Json& json, Json::Layout layout)
{
    return tag + json.Dump(layout);
}

Json ReadTaggedJson(const QByteArray& tag, const QByteArray& file)
{
    Require(file.startsWith(tag));
    return Json::Parse(QByteArrayView(file).sliced(tag.size()));
}

QByteArray WriteDigestedJson(const Json& json)
{
    const QByteArray text = json.Dump();
    return DigestOf(text) + text;
}

Json ReadDigestedJson(const QByteArray& blob)
{
    return ReadTaggedJson(DigestOf(blob.mid(sizeof(Md5Digest))), blob);
}
