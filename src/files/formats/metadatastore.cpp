/*
 * Holds the table of metadata fields, keeps the user's values and own keywords in the settings,
 * and decides which keywords may be added. Each settings value is a UTF-16 list whose entries end
 * in ';' and whose parts are separated by '='. Reading goes through ReadEntries, which prefers a
 * draft to the saved value; saving writes the latter and removes the draft. The built-in fields
 * have to exist before anything is loaded: LoadFields looks its entries up in them, and
 * LoadFitsKeywords refuses names that they occupy.
 */
#include "files/formats/metadatastore.h"

#include "files/formats/metadatadraft.h"

#include <QRegularExpression>
#include <fitsio.h>

using namespace Qt::StringLiterals;

namespace {
using enum MetadataKind;
using enum MetadataFieldInfo::Trait;

// The key is what the settings store, so renaming one loses what the user saved under it. An entry
// that ends after its description is a text that the user enters, stored in the astronomy edition
// only. A FITS keyword that stands here can't be added as one of the user's own.
constexpr MetadataFieldInfo kFields[] = {
    // key, name in image files, keyword in FITS files, description
    {"model", "Model", "INSTRUME", "ids_model", Text, Automatic | InMicroscope},
    {"sn", "SerialNumber", "", "ids_cameraid", Text, Automatic | InMicroscope},
    {"imageid", "ImageUniqueID", "", "ids_imageid", Text, Automatic | InMicroscope},
    {"datetimeorg", "DateTimeOriginal", "DATE-OBS", "ids_fitsdateobs", Text, Automatic | InMicroscope},
    {"datetimedig", "DateTimeDigitized", "DATE", "", Text, Automatic | InMicroscope},
    {"exptime", "ExposureTime", "EXPTIME", "ids_expti", Text, Automatic | InMicroscope},
    {"copyright", "Copyright", "", "ids_copyright", Text, InMicroscope},
    {"observer", "Artist", "OBSERVER", "ids_observer", Text, InMicroscope},
    {"comment", "UserComment", "COMMENT", "ids_comment", Text, InMicroscope},
    {"description", "ImageDescription", "NOTES", "ids_desc", Text, InMicroscope},
    {"latitude", "Latitude", "LATITUDE", "ids_latitude", Latitude, InMicroscope},
    {"longitude", "Longitude", "LONGITUD", "ids_longitude", Longitude, InMicroscope},
    {"timestamp", "Timestamp", "TIMESTAM", "ids_timestamp", Text, Automatic | InMicroscope | OffByDefault},
    {"creator", "", "CREATOR", "ids_fitscreator", Text, Automatic},
    {"program", "", "PROGRAM", "ids_fitscreator", Text, Automatic},
    {"swcreate", "", "SWCREATE", "ids_fitsswcreate", Text, Automatic},
    {"imagetype", "", "IMAGETYP", "ids_fitsimagetype", Text, Automatic},
    {"sitelat", "", "SITELAT", "ids_latitude"},
    {"sitelong", "", "SITELONG", "ids_longitude"},
    {"telescope", "", "TELESCOP", "ids_telescope"},
    {"exposure", "", "EXPOSURE", "ids_fitsexptime", Text, Automatic},
    {"gain", "", "GAIN", "ids_gain", Text, Automatic},
    {"title", "", "TITLE", "ids_title"},
    {"focal", "", "FOCALLEN", "ids_fitsfocal", Real},
    {"ccdtemp", "", "CCD-TEMP", "ids_fitsccdtemp", Text, Automatic},
    {"settemp", "", "SET-TEMP", "ids_fitssettemp", Text, Automatic},
    {"object", "", "OBJECT", "ids_fitsobject", Text, Automatic},
    {"xpixsz", "", "XPIXSZ", "ids_fitsxpixsz", Text, Automatic},
    {"ypixsz", "", "YPIXSZ", "ids_fitsypixsz", Text, Automatic},
    {"xbinning", "", "XBINNING", "ids_fitsxbinning", Text, Automatic},
    {"ybinning", "", "YBINNING", "ids_fitsybinning", Text, Automatic},
    {"aptdia", "", "APTDIA", "ids_fitsaptdia", Real},
    {"filter", "", "FILTER", "ids_fitsfilter"},
    {"airmass", "", "AIRMASS", "ids_fitsairmass", Real},
    {"aptarea", "", "APTAREA", "ids_fitsaptarea", Real},
    {"centaz", "", "CENTAZ", "ids_fitscentaz", Real},
    {"centalt", "", "CENTALT", "ids_fitscentalt", Real},
    {"rotatang", "", "ROTATANG", "ids_fitsrotatang", Real},
    {"author", "", "AUTHOR", "ids_author"},
    {"origin", "", "ORIGIN", "ids_fitsorg"},
    {"dec", "", "DEC", "ids_fitsdec", Real},
    {"decnom", "", "DEC_NOM", "ids_fitsdecnom", Real},
    {"decobj", "", "DEC_OBJ", "ids_fitsdecobj"},
    {"decpnt", "", "DEC_PNT", "ids_fitsdecpnt", Real},
    {"decscx", "", "DEC_SCX", "ids_fitsdecscx", Real},
    {"decscy", "", "DEC_SCY", "ids_fitsdecscy", Real},
    {"decscz", "", "DEC_SCZ", "ids_fitsdecscz", Real},
    {"rascx", "", "RA_SCX", "ids_fitsrascx", Real},
    {"rascy", "", "RA_SCY", "ids_fitsrascy", Real},
    {"rascz", "", "RA_SCZ", "ids_fitsrascz", Real},
    {"detnam", "", "DETNAM", "ids_fitsdetnam"},
    {"sunangle", "", "SUNANGLE", "ids_fitssunangle", Real},
    {"moonangl", "", "MOONANGL", "ids_fitsmoonangl", Real},
    {"objname", "", "OBJNAME", "ids_fitsobjname"},
    {"obsid", "", "OBS_ID", "ids_fitsobsid"},
    {"orientat", "", "ORIENTAT", "ids_fitsorientat", Real},
    {"papnt", "", "PA_PNT", "ids_fitspapnt", Real},
    {"ra", "", "RA", "ids_fitsra", Real},
    {"ranom", "", "RA_NOM", "ids_fitsranom", Real},
    {"raobj", "", "RA_OBJ", "ids_fitsraobj", Real},
    {"rapnt", "", "RA_PNT", "ids_fitsrapnt", Real},
};

const QString kMetadataSection = QStringLiteral("Metadata");

// Escapes for the characters that separate the parts of the stored text.
constexpr struct {
    char16_t character;
    const char* stored;
} kEscapes[] = {{u'$', "$1"}, {u';', "$2"}, {u'=', "$3"}};

QString Escaped(QString value)
{
    // The '$' has to be replaced first, or it would be escaped again in the results of the others.
    // "a;b$" becomes "a;b$1" and then "a$2b$1".
    for (const auto& escape : kEscapes)
        value.replace(QChar(escape.character), QLatin1String(escape.stored));
    return value;
}

QString Unescaped(QString value)
{
    // Backwards, so that "$1" comes last. The text "$2" is stored as "$12"; with "$1" first that
    // would turn into "$2" and then into a semicolon.
    std::for_each(std::rbegin(kEscapes), std::rend(kEscapes), [&value](const auto& escape) {
        value.replace(QLatin1String(escape.stored), QString(QChar(escape.character)));
    });
    return value;
}

QString DraftOf(const char* name)
{
    // "save" becomes "saveDraft", which stands beside the saved value in the same section.
    return QLatin1String(name) + "Draft"_L1;
}

// Settings keep texts as UTF-16 without an end. What is damaged counts as nothing.
QList<QStringList> ReadEntries(const Profile& profile, const char* name, int parts)
{
    QByteArray bytes = profile.GetProfileBinary(kMetadataSection, DraftOf(name));
    // Any draft with bytes in it wins. WriteDraft leaves at least a lone ';' there, so a keyword
    // list that the user has emptied isn't filled again from the saved one.
    if (bytes.isEmpty()) bytes = profile.GetProfileBinary(kMetadataSection, QLatin1String(name));
    // With an odd count the copy below would write one byte more than the characters of the text
    // take up.
    if (bytes.size() % 2 != 0) return {};
    QString text(bytes.size() / 2, Qt::Uninitialized);
    std::memcpy(text.data(), bytes.constData(), size_t(bytes.size()));
    QList<QStringList> entries;
    // The ';' at the end leaves an empty last piece. It splits into a single part and is dropped,
    // like every entry with a wrong number of parts.
    for (const QString& entry : text.split(u';'))
        if (const QStringList found = entry.split(u'='); found.size() == parts) entries += found;
    return entries;
}

QByteArray EntryBytes(const QList<QStringList>& entries)
{
    QString text;
    for (const QStringList& entry : entries)
        text += entry.join(u'=') + u';';
    // Two bytes for each UTF-16 unit, in the byte order of the machine, just as ReadEntries copies
    // them back. The array takes a copy, since the text ends with this function.
    return {reinterpret_cast<const char*>(text.constData()), text.size() * 2};
}

void WriteEntries(Profile& profile, const char* name, const QList<QStringList>& entries)
{
    profile.WriteProfileBinary(kMetadataSection, QLatin1String(name), EntryBytes(entries));
    // If the draft stayed, ReadEntries would go on preferring it to what has just been saved.
    profile.Remove(kMetadataSection, DraftOf(name));
}

// Unlike WriteEntries this leaves the saved value alone, so that it counts again once the draft is
// dropped.
void WriteDraft(Profile& profile, const char* name, QList<QStringList> entries)
{
    entries.emplace_back(); // a draft of no entries is still one
    profile.WriteProfileBinary(kMetadataSection, DraftOf(name), EntryBytes(entries));
}

bool IsOn(const QString& stored)
{
    // A sign and leading zeros are passed over: "1", "007" and "-1" are on, while "0", an empty
    // text and "on" are off.
    static const QRegularExpression notZero(QStringLiteral("^[+-]?0*[1-9]"));
    return notZero.match(stored).hasMatch();
}

QString OnOff(bool on)
{
    return QString::number(int(on));
}

// The index is the TFitsKeyword::Type, so the order must stay that of the enum. The settings hold
// the name, not the number.
const QStringList kTypeNames{QStringLiteral("str"), QStringLiteral("int"), QStringLiteral("real")};

// Whether a keyword says how the file is built. Another value there would make the picture unreadable.
bool IsStructural(const QString& keyword)
{
    static const QList<QByteArray> ofWriter{"COLORTYP", "BAYERPAT", "BAYOFFX",  "BAYOFFY",
                                            "BITDEPTH", "SEQUENCE", "LONGSTRN", "TIMESYS"};
    // Keywords may be typed in lower case, but the list and the library's names are in capitals.
    const QByteArray name = keyword.toUpper().toLatin1();
    if (ofWriter.contains(name)) return true;
    // The library classifies a whole header line, not a bare name. "EXTEND" becomes "EXTEND  = 0":
    // the name padded to eight characters, then a value that only has to be there. AddFitsKeyword
    // has already limited the name to eight.
    QByteArray line = name.leftJustified(8) + "= 0";
    switch (fits_get_keyclass(line.data())) {
    // Besides the structure itself, these classes cover compression, scaling, null values,
    // checksums and continued texts. Keywords of other classes, such as those of coordinates,
    // pass.
    case TYP_STRUC_KEY:
    case TYP_CMPRS_KEY:
    case TYP_SCAL_KEY:
    case TYP_NULL_KEY:
    case TYP_CKSUM_KEY:
    case TYP_CONT_KEY:
        return true;
    default:
        return false;
    }
}

// Other programs refuse a header in which a keyword of the standard has another type than the standard gives it.
TFitsKeyword::Type StandardType(const TFitsKeyword& keyword)
{
    // The patterns are anchored at both ends: CRPIX1 becomes real whatever type was given, while
    // CRPIX without a number keeps its own. RADEC?SYS stands for both RADESYS and RADECSYS.
    static const std::pair<QRegularExpression, TFitsKeyword::Type> reserved[] = {
        {QRegularExpression(uR"(^(EQUINOX|EPOCH|DATAM(AX|IN)|L(ON|AT)POLE|(CRPIX|CRVAL|CDELT|CROTA)\d+)$)"_s),
         TFitsKeyword::Real},
        {QRegularExpression(u"^(EXTVER|EXTLEVEL|WCSAXES)$"_s), TFitsKeyword::Int},
        {QRegularExpression(uR"(^(BUNIT|ORIGIN|AUTHOR|REFERENC|EXTNAME|RADEC?SYS|(CTYPE|CUNIT)\d+)$)"_s),
         TFitsKeyword::Str}};
    for (const auto& [names, type] : reserved)
        if (names.match(keyword.keyword.toUpper()).hasMatch()) return type;
    return keyword.type;
}

// The field of a key; null when there is none.
template <class Fields> auto FieldOf(Fields& fields, const QString& key) -> decltype(fields.data())
{
    // The pointer leads into the caller's container and holds only until that grows. For a const
    // store it is const as well, since the return type follows data().
    for (auto& field : fields)
        if (key == QLatin1String(field.key)) return &field;
    return nullptr;
}

// An edition that bears a version of its own shows it with the last two numbers of the program's.
QString SoftwareText(const EditionBranding& branding)
{
    const QString version = QLatin1String(ProgramVersionText);
    if (branding.version.isEmpty()) return QStringLiteral("%1 V%2").arg(branding.app, version);
    return QStringLiteral("%1 V%2.%3").arg(branding.app, branding.version, version.section(u'.', -2));
}
} // namespace

std::span<const MetadataFieldInfo> BuiltinMetadataFields()
{
    return kFields;
}

std::optional<double> ParseReal(const QString& text)
{
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    if (!isNumber || !std::isfinite(number)) return std::nullopt;
    return number;
}

CMetadataStore::CMetadataStore(const Edition& edition)
    : astronomy(edition.features.astronomy), software(SoftwareText(edition.branding))
{
    // Needs the astronomy flag, which the initialisers above have set by now.
    InitBuiltinFields();
}

CMetadataStore::CMetadataStore(const Services& services) : CMetadataStore(services.edition)
{
    LoadFields(services.profile);
    LoadFitsKeywords(services.profile);
}

void CMetadataStore::InitBuiltinFields()
{
    // As the table stands, only "timestamp" can start switched off, and only outside the astronomy
    // edition.
    for (const MetadataFieldInfo& info : kFields)
        fields.push_back({info, astronomy || !info.Is(OffByDefault), {}});
}

void CMetadataStore::LoadFields(const Profile& profile)
{
    // The parts are the key, what is stored and its value, as in "gain=en=1" or "title=val=Night".
    for (const QStringList& entry : ReadEntries(profile, "save", 3)) {
        TMetadataField* field = FieldOf(fields, entry[0]);
        // Unknown keys are passed over. As saving goes by the fields, their entries vanish with
        // the next SaveFields.
        if (!field) continue;
        if (entry[1] == QLatin1String("en")) field->enabled = IsOn(entry[2]);
        // A value stored for an automatic field has no effect, since SetMetadataValue refuses it.
        if (entry[1] == QLatin1String("val")) SetMetadataValue(entry[0], Unescaped(entry[2]));
    }
}

// Used for saving and for the draft alike, so that LoadFields can read either.
static QList<QStringList> FieldEntries(const CMetadataStore& store)
{
    QList<QStringList> entries;
    for (const TMetadataField& field : store.fields) {
        // The stored value is replaced as a whole, so after a save outside the astronomy edition
        // it has no entries for the fields skipped here.
        if (!store.astronomy && !field.Is(InMicroscope)) continue;
        const QString key = QLatin1String(field.key);
        entries += {key, QStringLiteral("en"), OnOff(field.enabled)};
        if (!field.Is(Automatic)) entries += {key, QStringLiteral("val"), Escaped(field.value)};
    }
    return entries;
}

void CMetadataStore::SaveFields(Profile& profile) const
{
    WriteEntries(profile, "save", FieldEntries(*this));
}

void CMetadataStore::LoadFitsKeywords(const Profile& profile)
{
    // The parts are the name, on or off, the type and the value. An unknown type gives the index
    // -1, which max turns into 0, a string. Stored keywords pass the same tests as new ones, so a
    // name that is taken or structural is left out.
    for (const QStringList& entry : ReadEntries(profile, "save2", 4))
        AddFitsKeyword({entry[0], Unescaped(entry[3]),
                        TFitsKeyword::Type(std::max<qsizetype>(0, kTypeNames.indexOf(entry[2]))), IsOn(entry[1])});
}

static QList<QStringList> KeywordEntries(const CMetadataStore& store)
{
    QList<QStringList> entries;
    // The name needs no escaping: what AddFitsKeyword lets in contains none of the separators.
    for (const TFitsKeyword& keyword : store.keywords)
        entries += {keyword.keyword, OnOff(keyword.enabled), kTypeNames[keyword.type], Escaped(keyword.value)};
    return entries;
}

void CMetadataStore::SaveFitsKeywords(Profile& profile) const
{
    WriteEntries(profile, "save2", KeywordEntries(*this));
}

void KeepMetadataDraft(const CMetadataStore& store, Profile& profile)
{
    WriteDraft(profile, "save", FieldEntries(store));
    WriteDraft(profile, "save2", KeywordEntries(store));
}

bool HasMetadataDraft(const Profile& profile)
{
    // Asks for the draft of the fields alone, which KeepMetadataDraft writes together with that of
    // the keywords.
    return !profile.GetProfileBinary(kMetadataSection, DraftOf("save")).isEmpty();
}

void DropMetadataDraft(Profile& profile)
{
    // From here on ReadEntries falls back to the saved values.
    for (const char* name : {"save", "save2"})
        profile.Remove(kMetadataSection, DraftOf(name));
}

bool CMetadataStore::AddFitsKeyword(const TFitsKeyword& keyword)
{
    static const QRegularExpression name(QStringLiteral("^[A-Za-z0-9_-]{1,8}$"));
    if (!name.match(keyword.keyword).hasMatch() || IsStructural(keyword.keyword)) return false;
    // Serves both lists by way of the projections. "gain" is refused because a built-in field has
    // GAIN; fields without a FITS keyword never match, since the name has at least one character.
    const auto isTaken = [&](const auto& other) { return keyword.keyword.compare(other, Qt::CaseInsensitive) == 0; };
    if (std::ranges::any_of(fields, isTaken,
                            [](const TMetadataField& field) { return QLatin1String(field.fitsKeyword); }))
        return false;
    if (std::ranges::any_of(keywords, isTaken, &TFitsKeyword::keyword)) return false;
    // The type is corrected in the list's copy, not in the caller's keyword. A CRVAL1 given as a
    // string is thus kept as a real number.
    keywords.emplace_back(keyword).type = StandardType(keyword);
    return true;
}

const TMetadataField& CMetadataStore::FindMetadataField(const QString& key) const
{
    // Static because a reference to it is returned. A reference to a real field, on the other
    // hand, holds only as long as the vector isn't rebuilt.
    static const TMetadataField none{};
    const TMetadataField* field = FieldOf(fields, key);
    return field ? *field : none;
}

bool CMetadataStore::SetMetadataValue(const QString& key, const QString& value)
{
    TMetadataField* field = FieldOf(fields, key);
    // Unknown keys are refused like automatic ones, whose value stays empty because of this test.
    if (!field || field->Is(Automatic)) return false;
    field->value = value;
    return true;
}
