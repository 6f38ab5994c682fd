#pragma once

#include <QString>

// A file or folder of the checkout, such as "lang". Only one small file knows where that lies, so that all others
// compile to the same in every checkout and can come from the compiler's cache.
QString SourcePath(const char* relative);
