#include "app/app.h"

int main(int argc, char** argv)
{
    if (const auto code = AnswerInTerminal(argc, argv)) return *code;
    return CApp(argc, argv).Run();
}
