/*
 * Checks that an edition file is read correctly and accepted just with a signature that fits it.
 * The fixture makes a new key pair for each test, writes the XML with its signature beside it in a
 * temporary folder and loads it with the public key. The last test loads the real edition files
 * with the key built into the program.
 */
#include "base/edition.h"
#include "base/files.h"
#include "sourcepath.h"
#include "testprogram.h"

#include <QFile>
#include <QTemporaryDir>
#include <sodium.h>

using namespace Qt::StringLiterals;

namespace {
class EditionFile : public testing::Test {
protected:
    // The key arrays have their full size by now, as members are initialized before the
    // constructor's body; libsodium writes into them without checking.
    EditionFile() { crypto_sign_keypair(Data(m_publicKey), Data(m_secretKey)); }

    // Without sign, the signature of an earlier Write stays where it is and no longer fits the new
    // text.
    void Write(const QByteArray& text, bool sign = true)
    {
        ReplaceFile(m_path, text);
        if (!sign) return;
        // libsodium fills crypto_sign_BYTES raw bytes, so the array needs that size beforehand.
        // The file holds them as hex, two characters for each byte. The text is copied because
        // Data takes an array that it may change.
        QByteArray signature(crypto_sign_BYTES, '\0'), copy = text;
        crypto_sign_detached(Data(signature), nullptr, Data(copy), size_t(copy.size()), Data(m_secretKey));
        ReplaceFile(m_path + u".sig"_s, signature.toHex());
    }
    Edition Load() const { return LoadEdition(m_path, m_publicKey); }
    std::string Failing() const
    {
        return FailureKeyOf([this] { Load(); });
    }
    static unsigned char* Data(QByteArray& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }

    QTemporaryDir m_folder;
    // Must stay below m_folder: members are initialized in the order of their declaration, and
    // this one asks the folder for its path.
    const QString m_path = m_folder.filePath(u"program.xml"_s);
    QByteArray m_publicKey = QByteArray(crypto_sign_PUBLICKEYBYTES, '\0');
    QByteArray m_secretKey = QByteArray(crypto_sign_SECRETKEYBYTES, '\0');
};
} // namespace

TEST_F(EditionFile, ReadsSwitchesAndNames)
{
    // The switches are spelled in different ways on purpose: "no", "TRUE" and "1" have to be
    // understood as well as "true".
    Write("<edition><ascom>no</ascom><account>TRUE</account><showaccount>1</showaccount><branding><app>A</app>"
          "<company>C</company><ver>2</ver><pwd><minlen>8</minlen><digit>true</digit></pwd></branding>"
          "<camerasidebar>uvc</camerasidebar><quicksave>2</quicksave><camerapane><g e='flip'/><g "
          "e='cool'/></camerapane></edition>");
    const Edition edition = Load();
    EXPECT_FALSE(edition.features.astronomy);
    EXPECT_TRUE(edition.features.account && edition.features.showAccount);
    EXPECT_EQ(edition.branding.app + edition.branding.company + edition.branding.version, u"AC2"_s);
    EXPECT_EQ(edition.passwords.minLength, 8);
    EXPECT_TRUE(edition.passwords.digit);
    EXPECT_FALSE(edition.passwords.upper);
    EXPECT_EQ(edition.cameraPane.sidebar, u"uvc"_s);
    EXPECT_EQ(edition.cameraPane.hiddenGroups, QStringList({u"flip"_s, u"cool"_s}));
    EXPECT_EQ(edition.cameraPane.quickSaveButton, 2);

    Write("<edition><ascom>true</ascom><account>true</account></edition>");
    EXPECT_TRUE(Load().features.astronomy);
    EXPECT_FALSE(Load().features.account) << "the astronomy edition has no accounts";
    // A file without a pwd element still asks for one character.
    EXPECT_EQ(Load().passwords.minLength, 1);
}

TEST_F(EditionFile, SaysWhatIsWrong)
{
    EXPECT_EQ(Failing(), "ids_editionmissing");
    Write("<edition><ascom>false</ascom></edition>");
    Write("<edition><ascom>true</ascom></edition>", false);
    EXPECT_EQ(Failing(), "ids_editionsignature") << "changed after it was signed";
    // The old signature doesn't fit this text either, but broken XML is reported as damage and not
    // as a wrong signature.
    Write("<edition><ascom>tr", false);
    EXPECT_EQ(Failing(), "ids_editiondamaged");
    Write("<edition/>");
    // Valid hex, but two bytes are too few for a signature. This gives the same key as a wrong or
    // an absent one.
    ReplaceFile(m_path + u".sig"_s, "12ab");
    EXPECT_EQ(Failing(), "ids_editionsignature");
    QFile::remove(m_path + u".sig"_s);
    EXPECT_EQ(Failing(), "ids_editionsignature");
}

// Whoever edits one of these files has to sign it again, or loading it fails here.
TEST(Editions, OursAreSignedForThisBuild)
{
    const QString folder = SourcePath("editions/");
    const Edition microscope = LoadEdition(folder + u"orvalen.xml"_s, EditionPublicKey());
    const Edition astronomy = LoadEdition(folder + u"orvalen-astro.xml"_s, EditionPublicKey());
    const Edition accounts = LoadEdition(folder + u"orvalen-accounts.xml"_s, EditionPublicKey());
    EXPECT_FALSE(microscope.features.astronomy || microscope.features.account);
    EXPECT_TRUE(accounts.features.account);
    EXPECT_NE(microscope.branding.app, accounts.branding.app) << "else a copy without login would take its files";
    EXPECT_TRUE(astronomy.features.astronomy);
    EXPECT_NE(microscope.branding.app, astronomy.branding.app) << "each has settings and folders of its own";
}
