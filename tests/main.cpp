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
    // Offscreen, Qt would look for OpenGL on that display, and crash where a surface plot is painted. And under
    // Wayland, keys can't move the pointer.
    if (qgetenv("QT_QPA_PLATFORM").startsWith("offscreen"))
        for (const char* display : {"DISPLAY", "WAYLAND_DISPLAY"})
            qunsetenv(display);
    // Tests would find what others keep in the shared folder and at home, and leave their own files there. File dialogs
    // would show a runtime folder that Qt makes where there is none. These names are no words of any language.
    const QTemporaryDir temporary(QDir::tempPath() + QStringLiteral("/test_XXXXXX"));
    const QString home = temporary.filePath(QStringLiteral("0"));
    QDir().mkdir(home);
    qputenv("HOME", QFile::encodeName(home));
    for (const char* elsewhere : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        qunsetenv(elsewhere);
    qputenv("TMPDIR", QFile::encodeName(temporary.path()));
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(temporary.filePath(QStringLiteral("1")))); // made when needed
    QApplication application(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    return RUN_ALL_TESTS();
}
