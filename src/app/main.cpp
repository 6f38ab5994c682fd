#include "app/app.h"

int main(int argc, char** argv)
{
    if (const auto code = AnswerInTerminal(argc, argv)) return *code;

    // A window of Wayland can't bring itself to the front or take a floating pane back. Most such desktops have X11,
    // too. The programs that we start choose for themselves.
    constexpr char kPlatform[] = "QT_QPA_PLATFORM";
    const bool isFree = qEnvironmentVariableIsEmpty(kPlatform);
    if (isFree) qputenv(kPlatform, "xcb;wayland");
    CApp app(argc, argv);
    if (isFree) qunsetenv(kPlatform);
    return app.Run();
}
