// A function marked KRT_WIDE is compiled a second time for processors with wider vectors; the
// loader picks the one that fits. Both give the same results: no flag lets the compiler fuse or
// reorder float operations. What it calls must be inlined to take part.
#pragma once

#include <cstdlib>  // tells which C library this is

#if defined(__x86_64__) && defined(__GLIBC__) && defined(__GNUC__) && !defined(__clang__) && \
    !defined(__SANITIZE_ADDRESS__)
#define KRT_WIDE __attribute__((target_clones("avx2", "default")))
#else
#define KRT_WIDE
#endif
