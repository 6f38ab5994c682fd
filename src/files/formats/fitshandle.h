#pragma once

#include <QString>
#include <fitsio.h>
#include <memory>

struct CloseFits {
    void operator()(fitsfile* file) const
    {
        int status = 0;
        fits_close_file(file, &status);
    }
};

// An open FITS file, in memory. The memory stays until after it is closed.
using FitsHandle = std::unique_ptr<fitsfile, CloseFits>;

inline QString FitsErrorText(int status)
{
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    fits_clear_errmsg(); // kept for all threads together, so it only says what this status already does
    return QString::fromLatin1(text);
}
