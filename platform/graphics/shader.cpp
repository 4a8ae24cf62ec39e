// Texture sampling and modulation.
#include "platform/graphics/shader.h"

#include <algorithm>
#include <cmath>

#include "primitives/core/numbers.h"
#include "primitives/core/simd.h"

namespace vantrel::graphics {
namespace {

// Pixels are shaded in groups of four.
constexpr int32_t kBlockGroups = Shader::kBlockPixels / 4;

// Texture positions are 16.16 fixed point. The four weights of a sample add up to kWeightSum, so that the sum of
// kMostTaps samples, in 64ths of a byte, still fits 16 bits.
constexpr float kTexel = 65536;
constexpr int kMostTaps = 4, kWeightSum = 65536 / kMostTaps;

// NaN becomes 0.
__m128 limit(__m128 values, float high) { return _mm_min_ps(_mm_max_ps(values, _mm_setzero_ps()), _mm_set1_ps(high)); }

// The low half of each 32-bit lane in both halves.
__m128i lowHalves(__m128i lanes) { return _mm_shufflehi_epi16(_mm_shufflelo_epi16(lanes, 0xA0), 0xA0); }

// A group of four pixels in 16-bit lanes.
struct Channels {
  __m128i blueAndRed, green;
};

// Where a group takes its bilinear samples: the top left texels, and how far each point lies to the right and below.
struct SamplePoints {
  int32_t texels[4];
  __m128i right, down;
};

SamplePoints locate(__m128 u, __m128 v, ImageSize size) {
  const __m128i x = _mm_cvttps_epi32(limit(u, float(size.width - 1) * kTexel));
  const __m128i y = _mm_cvttps_epi32(limit(v, float(size.height - 1) * kTexel));
  const __m128i columnAndRow = _mm_srli_epi32(x, 16) | (y & _mm_set1_epi32(~0xFFFF));
  SamplePoints points = {{}, lowHalves(x), lowHalves(y)};
  store16(points.texels, _mm_madd_epi16(columnAndRow, _mm_set1_epi32(1 | size.width << 16)));
  return points;
}

void addWeighted(Channels& sum, __m128 texels, __m128i weights) {
  const __m128i bytes = _mm_castps_si128(texels);
  sum.blueAndRed = _mm_add_epi16(sum.blueAndRed, _mm_mulhi_epu16(_mm_slli_epi16(bytes, 8), weights));
  sum.green = _mm_add_epi16(sum.green, _mm_mulhi_epu16(bytes & fourPixels(0xFF00), weights));
}

// Adds each point's texel in `row` and its right neighbour. Past the texture's last texel the weight is 0.
inline void addPairs(Channels& sum, const uint32_t* row, const SamplePoints& points, __m128i weights) {
  const auto twoPairs = [&](int i) {
    return _mm_castsi128_ps(_mm_unpacklo_epi64(load8(row + points.texels[i]), load8(row + points.texels[i + 1])));
  };
  const __m128 first = twoPairs(0), second = twoPairs(2);
  const __m128i rightWeights = _mm_mulhi_epu16(weights, points.right);
  addWeighted(sum, _mm_shuffle_ps(first, second, _MM_SHUFFLE(2, 0, 2, 0)), _mm_sub_epi16(weights, rightWeights));
  addWeighted(sum, _mm_shuffle_ps(first, second, _MM_SHUFFLE(3, 1, 3, 1)), rightWeights);
}

Channels addSamples(Channels sum, const uint32_t* texels, int32_t width, const SamplePoints& points) {
  const __m128i below = _mm_srli_epi16(points.down, 2);
  addPairs(sum, texels, points, _mm_sub_epi16(_mm_set1_epi16(kWeightSum), below));
  addPairs(sum, texels + width, points, below);
  return sum;
}

// The light of a block's pixels, group by group: a straight ramp of 16-bit factors that also average the taps.
class LightRamp {
 public:
  // Blue, green and red at both ends, from 0 to 1.
  LightRamp(__m128 first, __m128 last, int32_t pixels, int32_t taps) {
    const float scale = 65535.f / float(taps);
    const __m128 start = first * scale, slope = (last - first) * (scale / float(pixels));
    now = factors([&](int c) { return start[c] + _mm_setr_ps(0, 1, 2, 3) * slope[c]; });
    step = factors([&](int c) { return _mm_set1_ps(4 * slope[c]); });
  }

  // The next group's opaque colours from the sums of its taps.
  __m128i shine(Channels sum) {
    const auto toBytes = [](__m128i values, __m128i light) {
      return _mm_srli_epi16(_mm_add_epi16(_mm_mulhi_epu16(values, light), _mm_set1_epi16(32)), 6);
    };
    const __m128i colors = toBytes(sum.blueAndRed, now.blueAndRed) | _mm_slli_epi32(toBytes(sum.green, now.green), 8);
    now = {_mm_add_epi16(now.blueAndRed, step.blueAndRed), _mm_add_epi16(now.green, step.green)};
    return colors | fourPixels(kOpaque);
  }

 private:
  // Truncation keeps the ramp between its ends.
  template <class Value>
  static Channels factors(Value ofChannel) {
    const auto channel = [&](int c) { return _mm_cvttps_epi32(ofChannel(c)) & _mm_set1_epi32(0xFFFF); };
    return {channel(0) | _mm_slli_epi32(channel(2), 16), channel(1)};
  }

  Channels now, step;
};

// The middle of the edge that is longest in the texture. Both halves of a rectangle agree on it.
ScreenPoint middleOfDiagonal(const Triangle& t) {
  const auto length = [&](int edge) {
    return Length({t[edge].u - t[(edge + 1) % 3].u, t[edge].v - t[(edge + 1) % 3].v, 0});
  };
  const int longest = std::max({0, 1, 2}, [&](int a, int b) { return length(a) < length(b); });
  const ScreenPoint from = t[longest].at, to = t[(longest + 1) % 3].at;
  return {(from.x + to.x) / 2, (from.y + to.y) / 2};
}

}  // namespace

template <class Value>
Shader::Plane Shader::planeOf(const Triangle& t, Value value) {
  const auto overDepth = [&](int i) { return double(value(t[i])) / t[i].depth; };
  const double rise1 = overDepth(1) - overDepth(0), rise2 = overDepth(2) - overDepth(0);
  const double perSubpixelX = (rise1 * (t[2].at.y - t[0].at.y) - rise2 * (t[1].at.y - t[0].at.y)) / TwiceArea(t);
  const double perSubpixelY = (rise2 * (t[1].at.x - t[0].at.x) - rise1 * (t[2].at.x - t[0].at.x)) / TwiceArea(t);
  return {overDepth(0) - perSubpixelX * t[0].at.x - perSubpixelY * t[0].at.y, perSubpixelX * kSubpixels,
          perSubpixelY * kSubpixels};
}

Shader::Shader(const Triangle& triangle, const Surface& texture, int32_t maxAnisotropy)
    : texture(texture),
      one(planeOf(triangle, [](const Corner&) { return 1; })),
      u(planeOf(triangle, [&](const Corner& c) { return double(c.u) * texture.size.width - 0.5; })),
      v(planeOf(triangle, [&](const Corner& c) { return double(c.v) * texture.size.height - 0.5; })),
      red(planeOf(triangle, [](const Corner& c) { return c.color.red; })),
      green(planeOf(triangle, [](const Corner& c) { return c.color.green; })),
      blue(planeOf(triangle, [](const Corner& c) { return c.color.blue; })),
      footprint(footprintAt(middleOfDiagonal(triangle), clamp(maxAnisotropy, 1, kMostTaps))) {}

// A step to the next pixel, across or down, is a step of some length in the texture. The taps lie along the longer of
// the two, one for each time that the shorter fits into it. They part gradually as a surface turns away: n taps s apart
// blur as much as a box of length s sqrt(n^2 - 1), and supply what the reach of a single tap leaves missing.
Shader::Footprint Shader::footprintAt(ScreenPoint point, int32_t maxAnisotropy) const {
  const double x = double(point.x) / kSubpixels, y = double(point.y) / kSubpixels;
  const double depth = 1 / one.at(x, y), atU = u.at(x, y) * depth, atV = v.at(x, y) * depth;
  const auto step = [&](double Plane::*per) {
    return Vector3{float((u.*per - atU * one.*per) * depth), float((v.*per - atV * one.*per) * depth), 0};
  };
  const Vector3 across = step(&Plane::perX), down = step(&Plane::perY);
  const auto [shorter, longer] = Length(across) < Length(down) ? std::pair{across, down} : std::pair{down, across};
  const ptrdiff_t lookAhead =
      4 * (towardZero<int16_t>(2 * down.y) * ptrdiff_t(texture.size.width) + towardZero<int16_t>(2 * down.x));

  const float ratio = Length(longer) / maxOf(Length(shorter), 1.0f);
  const int32_t taps = clamp<int32_t>(halfUp<uint8_t>(ratio), 1, maxAnisotropy);
  if (taps == 1) return {1, 0, 0, lookAhead};
  const float reachOfOne = 1.5f / ratio;  // like `spacing`, as a share of the longer step
  const float spacing = std::sqrt((1 - reachOfOne * reachOfOne) / float(taps * taps - 1));
  return {taps, longer.x * spacing * kTexel, longer.y * spacing * kTexel, lookAhead};
}

void Shader::findTexturePositions(int32_t begin, int32_t y, int32_t groups, __m128* us, __m128* vs) const {
  const float firstOne = float(one.at(begin, y)), firstU = float(u.at(begin, y)), firstV = float(v.at(begin, y));
  const float oneStep = float(one.perX), uStep = float(u.perX), vStep = float(v.perX);
  __m128 offsets = _mm_setr_ps(0, 1, 2, 3);
  for (int32_t i = 0; i < groups; ++i, offsets += 4) {
    const __m128 scale = kTexel / (firstOne + offsets * oneStep);
    us[i] = (firstU + offsets * uStep) * scale;
    vs[i] = (firstV + offsets * vStep) * scale;
  }
}

__m128 Shader::lightAt(int32_t x, int32_t y) const {
  const __m128 overDepth = _mm_setr_ps(float(blue.at(x, y)), float(green.at(x, y)), float(red.at(x, y)), 0);
  return limit(overDepth / float(one.at(x, y)), 1);
}

// Each stage is a short loop over the whole block, so that no stage waits for the one before it.
void Shader::Shade(int32_t begin, int32_t end, int32_t y, uint32_t (&colors)[kBlockPixels]) const {
  const int32_t groups = (end - begin + 3) / 4;
  __m128 us[kBlockGroups], vs[kBlockGroups];
  findTexturePositions(begin, y, groups, us, vs);
  LightRamp light(lightAt(begin, y), lightAt(end, y), end - begin, footprint.taps);

  const ImageSize size = texture.size;
  const uint32_t* texels = texture.row(0);
  const auto [taps, du, dv, lookAhead] = footprint;
  Channels sums[kBlockGroups];
  for (int32_t tap = 0; tap < taps; ++tap) {
    const float along = float(tap) - 0.5f * float(taps - 1);
    SamplePoints points[kBlockGroups];
    for (int32_t i = 0; i < groups; ++i) points[i] = locate(us[i] + along * du, vs[i] + along * dv, size);
    for (int32_t i = 0; i < groups; ++i) {
      for (const int32_t below : {0, size.width}) prefetch(texels + points[i].texels[0] + below, lookAhead);
      sums[i] = addSamples(tap == 0 ? Channels{} : sums[i], texels, size.width, points[i]);
    }
  }
  for (int32_t i = 0; i < groups; ++i) store16(colors + 4 * i, light.shine(sums[i]));
}

}  // namespace vantrel::graphics
