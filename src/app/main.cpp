#include "view/commands.h"
int main()
{
    return 0;
}
