// Sixteen bytes at a time: the few SSE2 idioms that hand-written kernels share.
#pragma once

#include <emmintrin.h>

#include "primitives/core/numbers.h"
#include "primitives/core/pixels.h"

namespace vantrel {
namespace {

// Vectors whose lanes take C++'s operators. A comparison gives lanes of all ones or all zeros.
using Bytes [[gnu::vector_size(16)]] = uint8_t;
using Shorts [[gnu::vector_size(16)]] = int16_t;
using Ints [[gnu::vector_size(16)]] = int32_t;
using Uints [[gnu::vector_size(16)]] = uint32_t;
using Floats [[gnu::vector_size(16)]] = float;

// Loads and stores of 16, 8 and 4 bytes at any address; the shorter ones use the low end of the vector.
inline __m128i load16(const void* from) { return _mm_loadu_si128(static_cast<const __m128i*>(from)); }
inline __m128i load8(const void* from) { return _mm_cvtsi64_si128(load<int64_t>(from)); }
inline __m128i load4(const void* from) { return _mm_cvtsi32_si128(load<int32_t>(from)); }
inline void store16(void* to, __m128i bytes) { _mm_storeu_si128(static_cast<__m128i*>(to), bytes); }
inline void store8(void* to, __m128i bytes) { store<int64_t>(to, _mm_cvtsi128_si64(bytes)); }
inline void store4(void* to, __m128i bytes) { store<int32_t>(to, _mm_cvtsi128_si32(bytes)); }

// Asks for the cache line `offset` bytes from `base`. It need not belong to any image.
inline void prefetch(const void* base, ptrdiff_t offset) {
  __builtin_prefetch(reinterpret_cast<const void*>(uintptr_t(base) + offset));
}

// The low and the high eight bytes as unsigned 16-bit lanes.
inline __m128i widenLow(__m128i bytes) { return _mm_unpacklo_epi8(bytes, _mm_setzero_si128()); }
inline __m128i widenHigh(__m128i bytes) { return _mm_unpackhi_epi8(bytes, _mm_setzero_si128()); }

// The four bytes of one pixel as 32-bit lanes.
inline __m128i widenPixel(const void* pixel) { return _mm_unpacklo_epi16(widenLow(load4(pixel)), _mm_setzero_si128()); }

// The same as floats.
inline __m128 pixelAsFloats(const void* pixel) { return _mm_cvtepi32_ps(widenPixel(pixel)); }

// The low four signed 16-bit lanes as floats.
inline __m128 shortsAsFloats(__m128i shorts) {
  return _mm_cvtepi32_ps(_mm_srai_epi32(_mm_unpacklo_epi16(shorts, shorts), 16));
}

// The 32-bit lanes of two vectors as the low eight bytes, saturated.
inline __m128i narrowToBytes(__m128i first, __m128i second) {
  const __m128i words = _mm_packs_epi32(first, second);
  return _mm_packus_epi16(words, words);
}

// Four vectors of 32-bit lanes.
struct FourVectors {
  __m128i a, b, c, d;
};

// Lane i of vector k becomes lane k of vector i.
inline FourVectors transpose4x4(__m128i a, __m128i b, __m128i c, __m128i d) {
  const __m128i abLow = _mm_unpacklo_epi32(a, b), abHigh = _mm_unpackhi_epi32(a, b);
  const __m128i cdLow = _mm_unpacklo_epi32(c, d), cdHigh = _mm_unpackhi_epi32(c, d);
  return {_mm_unpacklo_epi64(abLow, cdLow), _mm_unpackhi_epi64(abLow, cdLow), _mm_unpacklo_epi64(abHigh, cdHigh),
          _mm_unpackhi_epi64(abHigh, cdHigh)};
}

// The bits of `chosen` where the mask is set, those of `other` elsewhere.
inline __m128i select(__m128i mask, __m128i chosen, __m128i other) { return (chosen & mask) | (other & ~mask); }

// A four-byte pixel, read as a word, is 0xAARRGGBB.
constexpr uint32_t kColorBytes = 0x00FFFFFF;

inline __m128i fourPixels(uint32_t pixel) { return _mm_set1_epi32(int32_t(pixel)); }

inline __m128i reversePixels(__m128i pixels) { return _mm_shuffle_epi32(pixels, _MM_SHUFFLE(0, 1, 2, 3)); }

// Four pixels with their colour bytes cleared.
inline __m128i onlyFourth(__m128i pixels) { return pixels & fourPixels(~kColorBytes); }

// Four pixels with the colour bytes of `colors` and the fourth bytes of `old`.
inline __m128i keepFourth(__m128i colors, __m128i old) { return select(fourPixels(kColorBytes), colors, old); }

// Rewrites a run of four-byte pixels, front to back: pixels = op(pixels, sources...). `op` gets vectors of four pixels
// and must treat each pixel on its own. A source may overlap the run if it starts at or behind it.
template <class Op, class... Source>
void mapPixels(uint8_t* pixels, ptrdiff_t count, Op op, const Source*... sources) {
  const ptrdiff_t end = 4 * count, vectorEnd = inWholeGroups<16>(end);
  // Unrolled only four times, the lightest loops take 40% longer at some addresses than at others.
#pragma GCC unroll 8
  for (ptrdiff_t i = 0; i < vectorEnd; i += 16) store16(pixels + i, op(load16(pixels + i), load16(sources + i)...));
  for (ptrdiff_t i = vectorEnd; i < end; i += 4) store4(pixels + i, op(load4(pixels + i), load4(sources + i)...));
}

}  // namespace
}  // namespace vantrel
