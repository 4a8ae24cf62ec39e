// One source, four builds. Every primitive exists once per instruction set: its source is listed with add_builds() in
// CMake and compiled with BUILD set to Sse2, Ssse3, Sse41 and Avx in turn. Two extra passes serve a few sources:
// Ssse3b, a second SSSE3 build, and Plain.
//
// Nothing that is compiled per build may have external linkage except the names that carry a suffix. Otherwise the
// linker keeps one copy of a template for all builds, perhaps the AVX one, and an older processor crashes. Hence the
// anonymous namespaces, also in headers, and the absence of standard containers and algorithms in the primitives.
#pragma once

#include <cstdint>

#define BUILD_JOIN_(a, b) a##_##b
#define BUILD_JOIN(a, b) BUILD_JOIN_(a, b)

#ifdef BUILD
// The name of a function in the build being compiled: IN_BUILD(FilterBox) is FilterBox_Sse2, FilterBox_Ssse3, ...
#define IN_BUILD(name) BUILD_JOIN(name, BUILD)
// For #if, where the preprocessor has to know the build.
#define BUILD_IS(build) (BUILD_JOIN(BUILD_NUMBER, BUILD) == BUILD_NUMBER_##build)
#define BUILD_NUMBER_Sse2 1
#define BUILD_NUMBER_Ssse3 2
#define BUILD_NUMBER_Ssse3b 3
#define BUILD_NUMBER_Sse41 4
#define BUILD_NUMBER_Avx 5
#define BUILD_NUMBER_Plain 6

// Some functions exist for SSE2 and SSSE3 only, the base builds; the later builds use the SSE2 ones.
#define IS_BASE_BUILD (BUILD_IS(Sse2) || BUILD_IS(Ssse3))
#if IS_BASE_BUILD
#define IN_BASE_BUILD(name) IN_BUILD(name)
#else
#define IN_BASE_BUILD(name) name##_Sse2
#endif
#endif

// Declares a function in every build from its signature: PER_BUILD(RemapRowKernel, RemapLinearRow_8u_C1);
#define PER_BUILD(Signature, name) \
  Signature name##_Sse2, name##_Ssse3, name##_Ssse3b, name##_Sse41, name##_Avx, name##_Plain

// A public primitive: its signature, its bodies, and the table that effects call by name. Primitives themselves never
// go through a table: they call the bodies of their own build.
#define PRIMITIVE(name, ...)           \
  PRIMITIVE_BODIES(name, __VA_ARGS__); \
  DISPATCH(name, name##_Sse2, name##_Sse2, name##_Ssse3, name##_Ssse3, name##_Sse41, name##_Avx)

// The same for a primitive without pixel work, whose SSE2 body also serves SSE4.1 and AVX.
#define TWO_BODY_PRIMITIVE(name, ...)  \
  PRIMITIVE_BODIES(name, __VA_ARGS__); \
  DISPATCH(name, name##_Sse2, name##_Sse2, name##_Ssse3, name##_Ssse3, name##_Sse2, name##_Sse2)

// The two halves of PRIMITIVE, for tables whose slots are filled in yet another way.
#define PRIMITIVE_BODIES(name, ...)    \
  using name##Signature = __VA_ARGS__; \
  PER_BUILD(name##Signature, name)
#define DISPATCH(name, ...) inline constexpr DispatchTable<name##Signature> name = {{__VA_ARGS__}}

namespace vantrel {

// What a build's arithmetic follows, for `if constexpr (kRules == Rules::Avx)`.
enum class Rules { Sse2, Ssse3, Sse41, Avx };

#ifdef BUILD
constexpr Rules kRules = BUILD_IS(Avx)                         ? Rules::Avx
                         : BUILD_IS(Sse41)                     ? Rules::Sse41
                         : BUILD_IS(Ssse3) || BUILD_IS(Ssse3b) ? Rules::Ssse3
                                                               : Rules::Sse2;
#endif

// The slot in use. It stays 0, so that effects always run the SSE2 build and a frame looks the same everywhere.
extern int32_t gBuildIndex;

// The six bodies of a primitive (SSE2 twice, SSSE3 twice, SSE4.1, AVX), called like a function: one load, one jump.
template <class Signature>
struct DispatchTable;

template <class Result, class... Args>
struct DispatchTable<Result(Args...)> {
  Result (*slots[6])(Args...);
  Result operator()(Args... args) const { return slots[gBuildIndex](args...); }
};

}  // namespace vantrel
