#include "files/formats/latlong.h"

#include "testprogram.h"

TEST(LatLong, EverySpelling)
{
    const struct {
        const char* text;
        bool latitude;
        std::optional<double> degrees;
    } rows[] = {
        {"12.5", true, 12.5},
        {"-12.5", false, -12.5},
        {"12.5S", true, -12.5},
        {"-12.5s", true, -12.5},
        {"12.5W", false, -12.5},
        {"12.5E", false, 12.5}, // not an exponent
        {"12.5N and more", true, 12.5},
        {"12.5E", true, {}},
        {"12.5 N", true, {}},
        {"12.30.15", true, 12 + 30 / 60.0 + 15 / 3600.0},
        {"N12.30.15", true, 12 + 30 / 60.0 + 15 / 3600.0},
        {"12º30'15\"S", true, -(12 + 30 / 60.0 + 15 / 3600.0)},
        {"12°30'15\"S", true, -(12 + 30 / 60.0 + 15 / 3600.0)},
        {"W12º30.15'", false, -(12 + 30 / 60.0 + 15 / 3600.0)},
        {"-12.30.00", true, -12.5},
        {"-0.30.00", true, -0.5},
        {"N12.30.15S", true, {}},
        {"12.30", true, 12.3},
        {"91", true, {}},
        {"91", false, 91},
        {"1e9W", false, {}},
        {"nan", true, {}},
        {"", true, {}},
        {"north", true, {}},
    };
    for (const auto& row : rows) {
        double degrees = 7;
        EXPECT_EQ(ParseLatLong(QString::fromUtf8(row.text), &degrees, row.latitude), row.degrees.has_value())
            << row.text;
        EXPECT_DOUBLE_EQ(degrees, row.degrees.value_or(7)) << row.text;
    }
}
