#include "base/files.h"
#include "base/md5.h"
#include "filekind.h"
#include "mutator.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "testprogram.h"

#include <QDeadlineTimer>
#include <QTemporaryDir>
#include <sys/resource.h>
#include <sys/time.h>

// Every kind of file that the program reads is damaged many times over. Each time it is read or refused: no crash, no
// hang, no runaway memory. A short round with fixed seeds is the default. For a long one:
//   ORVALEN_DAMAGE_SECONDS  for each kind
//   ORVALEN_DAMAGE_SEED     of the first case
//   ORVALEN_DAMAGE_SAMPLES  a folder with more samples, such as other programs write, in a subfolder for each kind
// The file that ended a round stays in its temporary folder.

using namespace Qt::StringLiterals;

SampleFile WrittenBy(const QDir& folder, const QString& name, const std::function<void(const QString&)>& write)
{
    write(folder.filePath(name));
    const SampleFile sample{name, ReadWholeFile(folder.filePath(name))};
    QFile::remove(folder.filePath(name));
    return sample;
}

void PutBytes(const QString& path, const QByteArray& bytes)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
}

std::function<QByteArray(QByteArray)> DigestAt(qsizetype place)
{
    return [place](const QByteArray& bytes) -> QByteArray {
        const QByteArray rest = bytes.mid(place + qsizetype(sizeof(Md5Digest)));
        return bytes.left(place) + Md5Of(rest) + rest;
    };
}

QByteArray DigestAtEnd(QByteArray bytes)
{
    bytes.chop(sizeof(Md5Digest));
    return bytes + Md5Of(bytes);
}

void PrintTo(const FileKind& kind, std::ostream* out)
{
    *out << kind.name;
}

namespace {

// Of the process. The smallest file may be a picture of 2^28 pixels, and the address sanitizer keeps some hundreds.
constexpr long kMaxMegabytes = 2000;
constexpr int kMaxProcessorSeconds = 60; // of one case

long PeakMegabytes()
{
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss / 1024;
}

// Ends the process by a signal. It counts the processor's time, so a busy machine doesn't matter. 0: never.
void EndAfter(int seconds)
{
    const itimerval timer{{}, {seconds, 0}};
    setitimer(ITIMER_PROF, &timer, nullptr);
}

class DamagedFiles : public testing::TestWithParam<FileKind> {
protected:
    DamagedFiles()
    {
        glossan_init(SourcePath("lang"), u"en"_s);
        SetFailureReporter([](const Failure&) {});
        trial = GetParam().prepare(QDir(folder.path()));
    }
    ~DamagedFiles() override
    {
        EndAfter(0);
        SetFailureReporter({});
        folder.setAutoRemove(!HasFailure());
    }

    void AddOutsideSamples()
    {
        const QString root = qEnvironmentVariable("ORVALEN_DAMAGE_SAMPLES");
        if (root.isEmpty()) return;
        for (const QFileInfo& file : QDir(root + u'/' + QLatin1String(GetParam().name)).entryInfoList(QDir::Files))
            trial.samples.push_back({file.fileName(), ReadWholeFile(file.filePath())});
    }

    // Gives the key of the failure; empty when the file was read.
    std::string Read(const QString& name, const QByteArray& content)
    {
        const QString path = folder.filePath(u"damaged-"_s + name);
        EndAfter(kMaxProcessorSeconds);
        std::string key;
        try {
            const QByteArray bytes = trial.seal(content);
            PutBytes(path, bytes);
            trial.read(path, bytes);
        } catch (const Failure& failure) {
            key = failure.Key();
        }
        EXPECT_LT(PeakMegabytes(), kMaxMegabytes);
        if (!HasFailure()) QFile::remove(path);
        return key;
    }

    QTemporaryDir folder;
    FileTrial trial;
};

std::vector<FileKind> AllFileKinds()
{
    std::vector<FileKind> all;
    for (const auto kinds : {PictureKinds, MeasureKinds, PresetKinds, DocumentKinds})
        std::ranges::move(kinds(), std::back_inserter(all));
    return all;
}

} // namespace

TEST_P(DamagedFiles, AreReadOrRefused)
{
    SCOPED_TRACE(folder.path().toStdString());
    for (const SampleFile& sample : trial.samples)
        ASSERT_EQ(Read(sample.name, sample.bytes), "") << sample.name.toStdString() << ", still undamaged";
    AddOutsideSamples();

    const QDeadlineTimer end(std::chrono::seconds(qEnvironmentVariableIntValue("ORVALEN_DAMAGE_SECONDS")));
    const auto first = uint32_t(qEnvironmentVariableIntValue("ORVALEN_DAMAGE_SEED"));
    int cases = 0, refused = 0;
    for (; cases < GetParam().cases || !end.hasExpired(); ++cases) {
        const uint32_t seed = first + uint32_t(cases);
        const SampleFile& sample = trial.samples[seed % trial.samples.size()];
        refused += !Read(sample.name, Mutated(sample.bytes, seed)).empty();
        ASSERT_FALSE(HasFailure()) << "seed " << seed;
    }
    std::printf("%s: %d cases, %d refused, %ld MB at most\n", GetParam().name, cases, refused, PeakMegabytes());
}

INSTANTIATE_TEST_SUITE_P(, DamagedFiles, testing::ValuesIn(AllFileKinds()), testing::PrintToStringParamName());
