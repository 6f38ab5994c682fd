#pragma once

// Before a function that works on every pixel: compiles an AVX2 clone beside the baseline one. Not with the sanitizers,
// whose runtime isn't ready when the ifunc resolver runs.
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define WITH_AVX2_CLONE __attribute__((target_clones("arch=x86-64-v3", "default")))
#else
#define WITH_AVX2_CLONE
#endif

// Before what such a function calls: it becomes part of each clone.
#define INLINED [[gnu::always_inline]] inline
