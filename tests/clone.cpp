// QProcess starts its child with clone(CLONE_VM). The thread sanitizer takes that for a fork and tidies up in the child
// what is still the parent's memory: from then on it misses every lock of the calling thread and reports races that
// aren't there. This definition comes before the sanitizer's and goes straight to the C library.
#ifdef __SANITIZE_THREAD__
using ChildFunction = int (*)(void*);
extern "C" int __clone(ChildFunction, void* stack, int flags, void* argument, int* parentId, void* tls, int* childId);

extern "C" int clone(ChildFunction run, void* stack, int flags, void* argument, int* parentId, void* tls, int* childId)
{
    return __clone(run, stack, flags, argument, parentId, tls, childId);
}
#endif
