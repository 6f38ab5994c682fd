#include "capture/targetlist.h"

#include "base/files.h"
#include "base/json.h"
#include "files/formats/naming.h"
#include "view/shell.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int64_t kMaxFileBytes = 16 << 20;

QString UserTargetFile(const ProgramPaths& paths)
{
    return paths.GetUserDataFilePath(u".tgt"_s);
}
} // namespace

QStringList LoadTargetFile(const QString& path)
{
    return ForFile(path, [&] {
        QStringList names;
        for (const Json& name : ReadDigestedJson(ReadWholeFile(path, kMaxFileBytes))["targets"].Items())
            names << name.ToString();
        return names;
    });
}

void SaveTargetFile(const QString& path, const QStringList& names)
{
    ReplaceFile(path, WriteDigestedJson(Json::Object({{"targets", Json::Array(names)}})));
}

QStringList TargetNameList(const ProgramPaths& paths)
{
    try {
        return LoadTargetFile(UserTargetFile(paths));
    } catch (const Failure&) {
        return {u"Sun"_s,     u"Moon"_s,   u"Mercury"_s, u"Venus"_s,   u"Mars"_s,
                u"Jupiter"_s, u"Saturn"_s, u"Uranus"_s,  u"Neptune"_s, u"Pluto"_s};
    }
}

void ApplyTargetList(Shell& shell, const QStringList& names)
{
    const ProgramPaths& paths = shell.GetServices().paths;
    const QStringList before = TargetNameList(paths);
    if (names == before) return;
    SaveTargetFile(UserTargetFile(paths), names);
    Naming& naming = shell.GetNaming();
    const bool isRemoved = before.contains(naming.currentTarget) && !names.contains(naming.currentTarget);
    if (isRemoved) naming.SetTarget({}); // one that was typed has never been there, and stays
}
