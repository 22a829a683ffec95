#pragma once

/// For loops over whole traces: the compiler makes the function twice, and the program takes the
/// one that suits the processor. Clang, which builds only the fuzzer, wants more for that, and with
/// the thread sanitizer no program would start.
#if defined(__x86_64__) && !defined(__clang__) && !defined(__SANITIZE_THREAD__)
#define ALSO_FOR_AVX2 __attribute__((target_clones("avx2", "default")))
#define ALSO_FOR_AVX512 __attribute__((target_clones("avx512f", "avx2", "default")))
#else
#define ALSO_FOR_AVX2
#define ALSO_FOR_AVX512
#endif
