#include "files/formats/capturedata.h"

#include "testprogram.h"

using namespace Qt::StringLiterals;

TEST(CaptureData, HoldsWhatTheUserWantsKnown)
{
    CMetadataStore metadata{Edition()};
    metadata.SetMetadataValue(u"observer"_s, u"Ann"_s);
    metadata.SetMetadataValue(u"comment"_s, u"not wanted"_s);
    metadata.SetMetadataValue(u"latitude"_s, u"12.30.00S"_s);
    for (TMetadataField& field : metadata.fields)
        for (const char* off : {"comment", "model", "exptime", "imageid"})
            if (field.key == std::string_view(off)) field.enabled = false;

    CaptureInfo capture{.exposureNumerator = 1,
                        .exposureDenominator = 50,
                        .gain = 3,
                        .timestamp = 5,
                        .model = u"Camera"_s,
                        .serialNumber = u"123"_s};
    FillCaptureInfo(capture, metadata);
    CaptureInfo expected{.gain = 3, .timestamp = 5, .serialNumber = u"123"_s, .observer = u"Ann"_s};
    EXPECT_EQ(capture, expected) << "half a position is none";

    metadata.SetMetadataValue(u"longitude"_s, u"7.25"_s);
    FillCaptureInfo(capture, metadata);
    expected.latitude = -12'500'000;
    expected.longitude = 7'250'000;
    EXPECT_EQ(capture, expected);
}
