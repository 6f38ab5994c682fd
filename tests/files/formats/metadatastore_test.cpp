#include "files/formats/metadatastore.h"

#include "testprogram.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {
Edition Astronomy(bool astronomy = true)
{
    Edition edition;
    edition.features.astronomy = astronomy;
    edition.branding.app = u"Orvalen"_s;
    return edition;
}

QByteArray Utf16(const QString& text)
{
    return {reinterpret_cast<const char*>(text.constData()), text.size() * 2};
}

class MetadataStore : public testing::Test {
protected:
    CMetadataStore Loaded(bool astronomy = true)
    {
        CMetadataStore store(Astronomy(astronomy));
        store.LoadFields(m_profile);
        store.LoadFitsKeywords(m_profile);
        return store;
    }

    QTemporaryDir m_folder;
    Profile m_profile{m_folder.filePath(u"p.conf"_s), true};
};
} // namespace

TEST_F(MetadataStore, SettingsKeepEverything)
{
    CMetadataStore store(Astronomy());
    const QString awkward = u"a=b;c$ $1 M\u00fcller"_s;
    EXPECT_TRUE(store.SetMetadataValue(u"observer"_s, awkward));
    EXPECT_FALSE(store.SetMetadataValue(u"exptime"_s, u"1"_s)) << "it comes from the capture";
    store.fields[0].enabled = false;
    EXPECT_TRUE(store.AddFitsKeyword({u"Mount"_s, awkward, TFitsKeyword::Str, false}));
    EXPECT_TRUE(store.AddFitsKeyword({u"FOCUS"_s, u"-3"_s, TFitsKeyword::Int}));
    store.SaveFields(m_profile);
    store.SaveFitsKeywords(m_profile);

    const CMetadataStore loaded = Loaded();
    EXPECT_EQ(loaded.FindMetadataField(u"observer"_s).value, awkward);
    EXPECT_FALSE(loaded.FindMetadataField(u"model"_s).enabled);
    EXPECT_TRUE(loaded.FindMetadataField(u"sn"_s).enabled);
    EXPECT_FALSE(loaded.FindMetadataField(u"no such key"_s).enabled);
    ASSERT_EQ(loaded.keywords.size(), 2);
    EXPECT_EQ(loaded.keywords[0].value, awkward);
    EXPECT_FALSE(loaded.keywords[0].enabled);
    EXPECT_EQ(loaded.keywords[1].type, TFitsKeyword::Int);
}

// The exact bytes, which other versions of the program read too.
TEST_F(MetadataStore, TheStoredForm)
{
    CMetadataStore store(Astronomy(false));
    store.SetMetadataValue(u"copyright"_s, u"a=b;c$"_s);
    store.SaveFields(m_profile);
    EXPECT_EQ(m_profile.GetProfileBinary(u"Metadata"_s, u"save"_s),
              Utf16(u"model=en=1;sn=en=1;imageid=en=1;datetimeorg=en=1;datetimedig=en=1;exptime=en=1;"
                    "copyright=en=1;copyright=val=a$3b$2c$1;observer=en=1;observer=val=;comment=en=1;comment=val=;"
                    "description=en=1;description=val=;latitude=en=1;latitude=val=;longitude=en=1;longitude=val=;"
                    "timestamp=en=0;"_s));
    store.AddFitsKeyword({u"MOUNT"_s, u"a=b"_s, TFitsKeyword::Real});
    store.SaveFitsKeywords(m_profile);
    EXPECT_EQ(m_profile.GetProfileBinary(u"Metadata"_s, u"save2"_s), Utf16(u"MOUNT=1=real=a$3b;"_s));
}

TEST_F(MetadataStore, ForeignAndDamagedEntriesAreSkippedOneByOne)
{
    m_profile.WriteProfileBinary(
        u"Metadata"_s, u"save"_s,
        Utf16(u";;x=en=0;model=en;exptime=val=9;title=val=M 31;ra=en=0;dec=en=00;gain=en=2"_s));
    m_profile.WriteProfileBinary(u"Metadata"_s, u"save2"_s,
                                 Utf16(u"GAIN=1=int=5;A=1=str=1;a=1=str=2;=1=str=3;BZERO=1=int=4;B=1=what=5;C=1"_s));
    const CMetadataStore store = Loaded();
    EXPECT_EQ(store.FindMetadataField(u"exptime"_s).value, QString());
    EXPECT_EQ(store.FindMetadataField(u"title"_s).value, u"M 31"_s);
    EXPECT_FALSE(store.FindMetadataField(u"ra"_s).enabled);
    EXPECT_FALSE(store.FindMetadataField(u"dec"_s).enabled);
    EXPECT_TRUE(store.FindMetadataField(u"gain"_s).enabled);
    ASSERT_EQ(store.keywords.size(), 2);
    EXPECT_EQ(store.keywords[0].value, u"1"_s);
    EXPECT_EQ(store.keywords[1].type, TFitsKeyword::Str);

    m_profile.WriteProfileBinary(u"Metadata"_s, u"save"_s, Utf16(u"ra=en=0;"_s) + 'x');
    EXPECT_TRUE(Loaded().FindMetadataField(u"ra"_s).enabled);
}

TEST_F(MetadataStore, KeywordsThatWouldSpoilTheFileAreRefused)
{
    CMetadataStore store(Astronomy());
    for (const char* keyword : {"", "BITPIX", "naxis1", "BZERO", "END", "ZIMAGE", "COLORTYP", "bitdepth", "COMMENT",
                                "Gain", "CONTINUE", "CHECKSUM", "TOOLONGNAME", "A B", "A=B", "A;B", "\u00c4"})
        EXPECT_FALSE(store.AddFitsKeyword({QString::fromUtf8(keyword), u"1"_s})) << keyword;
    EXPECT_TRUE(store.AddFitsKeyword({u"Seeing"_s, u"1"_s}));
    EXPECT_FALSE(store.AddFitsKeyword({u"SEEING"_s, u"2"_s}));
}

TEST_F(MetadataStore, NameOfTheSoftware)
{
    Edition edition = Astronomy();
    EXPECT_EQ(CMetadataStore(edition).software, u"Orvalen V"_s + QLatin1String(ProgramVersionText));
    edition.branding.version = u"7.1"_s;
    EXPECT_EQ(CMetadataStore(edition).software,
              u"Orvalen V7.1."_s + QString::fromLatin1(ProgramVersionText).section(u'.', 2));
}
