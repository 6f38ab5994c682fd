// Stitches files as the program does, with the default options. Prints "name,x,y" with the top left corner of each
// image or "name,left out", then the seconds and the peak memory.
//     bench_stitch OUT IMAGE...
#include "joinfiles.h"

int main(int argc, char** argv)
{
    return JoinFiles(argc, argv,
                     [](const auto& images, Progress& progress) { return StitchImageWorker(images, {}, progress); });
}
