#include "testprogram.h"

#include <QApplication>
#include <QTemporaryDir>
#include <clocale>
#include <gtest/gtest.h>

// Every test program runs inside an application, as the code does in the program.
int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    // Offscreen, Qt would look for OpenGL on that display, and crash where a surface plot is painted.
    if (qgetenv("QT_QPA_PLATFORM").startsWith("offscreen")) qunsetenv("DISPLAY");
    // File dialogs would show what others keep in the shared folder, and Qt a runtime folder where there is none.
    const QTemporaryDir temporary(QDir::tempPath() + QStringLiteral("/test_XXXXXX"));
    qputenv("TMPDIR", QFile::encodeName(temporary.path()));
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(temporary.filePath(QStringLiteral("runtime")))); // made when needed
    QApplication application(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    return RUN_ALL_TESTS();
}
