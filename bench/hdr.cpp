// Merges exposures from files as the program does, and prints the seconds and the peak memory.
//     bench_hdr OUT IMAGE...
#include "joinfiles.h"

int main(int argc, char** argv)
{
    return JoinFiles(argc, argv, HdrWorker);
}
