#include "base/edition.h"

#include "base/failure.h"
#include "base/files.h"

#include <QDomDocument>
#include <QFileInfo>
#include <sodium.h>

const char* const ProgramVersionText = "4.12.31631.20260606";

namespace {
bool IsSigned(const QByteArray& file, const QString& signaturePath, const QByteArray& publicKey)
{
    if (!QFileInfo::exists(signaturePath) || sodium_init() < 0) return false;
    const QByteArray signature = QByteArray::fromHex(ReadWholeFile(signaturePath, 4096));
    if (signature.size() != crypto_sign_BYTES || publicKey.size() != crypto_sign_PUBLICKEYBYTES) return false;
    const auto bytes = [](const QByteArray& data) { return reinterpret_cast<const unsigned char*>(data.constData()); };
    return crypto_sign_verify_detached(bytes(signature), bytes(file), size_t(file.size()), bytes(publicKey)) == 0;
}

bool IsOn(const QDomElement& parent, const char* name)
{
    const QString text = parent.firstChildElement(QLatin1String(name)).text().trimmed();
    return text == u'1' || text.compare(QLatin1String("true"), Qt::CaseInsensitive) == 0;
}

QString TextOf(const QDomElement& parent, const char* name, const QString& defaultValue = {})
{
    const QString text = parent.firstChildElement(QLatin1String(name)).text().trimmed();
    return text.isEmpty() ? defaultValue : text;
}

PasswordPolicy ReadPasswordPolicy(const QDomElement& element)
{
    PasswordPolicy policy;
    bool isNumber = false;
    const int length = TextOf(element, "minlen").toInt(&isNumber);
    if (isNumber) policy.minLength = length;
    policy.upper = IsOn(element, "upper");
    policy.lower = IsOn(element, "lower");
    policy.digit = IsOn(element, "digit");
    policy.special = IsOn(element, "special");
    return policy;
}

EditionCameraPane ReadCameraPane(const QDomElement& root)
{
    EditionCameraPane pane{.sidebar = TextOf(root, "camerasidebar"),
                           .quickSaveButton = std::clamp(TextOf(root, "quicksave").toInt(), 0, 2)};
    const QDomElement groups = root.firstChildElement(QStringLiteral("camerapane"));
    for (QDomElement group = groups.firstChildElement(); !group.isNull(); group = group.nextSiblingElement())
        pane.hiddenGroups += group.attribute(QStringLiteral("e"));
    return pane;
}

Edition ReadEdition(const QDomElement& root)
{
    Edition edition;
    edition.features.astronomy = IsOn(root, "ascom");
    edition.features.account = !edition.features.astronomy && IsOn(root, "account");
    edition.features.showAccount = !edition.features.astronomy && IsOn(root, "showaccount");
    edition.features.severalInstances = IsOn(root, "severalinstances");
    const QDomElement branding = root.firstChildElement(QStringLiteral("branding"));
    edition.branding.app = TextOf(branding, "app", QStringLiteral("Orvalen"));
    edition.branding.company = TextOf(branding, "company", QStringLiteral("Orvalen"));
    edition.branding.version = TextOf(branding, "ver");
    edition.passwords = ReadPasswordPolicy(branding.firstChildElement(QStringLiteral("pwd")));
    edition.cameraPane = ReadCameraPane(root);
    return edition;
}
} // namespace

Edition LoadEdition(const QString& path, const QByteArray& publicKey)
{
    if (!QFileInfo::exists(path)) throw Failure("ids_editionmissing", {path});
    const QByteArray file = ReadWholeFile(path, 1 << 20);
    const bool isSigned = IsSigned(file, path + QStringLiteral(".sig"), publicKey);
    // Only to say what is wrong is an unsigned file looked into: what can't even be read was damaged on its way.
    QDomDocument document;
    if (!document.setContent(file)) throw Failure("ids_editiondamaged", {path});
    if (!isSigned) throw Failure("ids_editionsignature", {path});
    return ReadEdition(document.documentElement());
}

QByteArray EditionPublicKey()
{
    return QByteArray::fromHex(ORVALEN_EDITION_KEY);
}
