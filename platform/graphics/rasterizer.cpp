// Row by row, each sample position gives one span of pixels. What all spans share is covered whole; only the few pixels
// to its left and right are treated sample by sample.
#include "platform/graphics/rasterizer.h"

#include <algorithm>

namespace vantrel::graphics {
namespace {

constexpr int kSamples = BackBuffer::kSamples;

// Eight queens: no two share a row, a column or a diagonal, so edges of any direction get fine steps.
constexpr ScreenPoint sampleOffset(int sample) {
  constexpr int kColumns[kSamples] = {2, 4, 1, 7, 0, 6, 3, 5};
  const auto centred = [](int cell) { return (2 * cell + 1 - kSamples) * kSubpixels / (2 * kSamples); };
  return {centred(kColumns[sample]), centred(sample)};
}

struct Span {
  int32_t begin, end;
  bool empty() const { return begin >= end; }
};

int64_t divideUp(int64_t dividend, int64_t divisor) { return dividend / divisor + (dividend % divisor > 0); }

// The pixels of a row whose sample at `offset` from the centre lies in the triangle and the viewport.
Span coveredSpan(const Triangle& triangle, int32_t row, ScreenPoint offset, ImageRect viewport) {
  const int64_t y = row * kSubpixels + offset.y;
  Span span = {0, 0};
  for (int i = 0; i < 3; ++i) {
    const ScreenPoint from = triangle[i].at, to = triangle[(i + 1) % 3].at;
    const bool isLeftEdge = to.y < from.y;
    const ScreenPoint top = isLeftEdge ? to : from, bottom = isLeftEdge ? from : to;
    if (y < top.y || y >= bottom.y) continue;
    const int64_t rise = bottom.y - top.y;
    const int64_t firstPixelRight =
        divideUp((top.x - offset.x) * rise + (y - top.y) * (bottom.x - top.x), rise * kSubpixels);
    (isLeftEdge ? span.begin : span.end) =
        int32_t(std::clamp<int64_t>(firstPixelRight, viewport.x, viewport.x + viewport.width));
  }
  return span;
}

uint32_t coveredSamples(const Span (&spans)[kSamples], int32_t x) {
  uint32_t bits = 0;
  for (int sample = 0; sample < kSamples; ++sample)
    bits |= (x >= spans[sample].begin && x < spans[sample].end) << sample;
  return bits;
}

void fillRow(const Span (&spans)[kSamples], int32_t y, const Shader& shader, BackBuffer& target) {
  Span touched = {INT32_MAX, 0}, whole = {0, INT32_MAX};
  for (const Span& span : spans) {
    if (!span.empty()) touched = {std::min(touched.begin, span.begin), std::max(touched.end, span.end)};
    whole = {std::max(whole.begin, span.begin), std::min(whole.end, span.end)};
  }

  for (int32_t begin = touched.begin; begin < touched.end; begin += Shader::kBlockPixels) {
    const int32_t end = std::min(begin + Shader::kBlockPixels, touched.end);
    uint32_t colors[Shader::kBlockPixels];
    shader.Shade(begin, end, y, colors);
    for (int32_t x = begin; x < end;) {
      if (x >= whole.begin && x < whole.end) {
        const int32_t count = std::min(whole.end, end) - x;
        std::copy_n(&colors[x - begin], count, target.row(y) + x);
        x += count;
      } else {
        target.WriteSamples(x, y, coveredSamples(spans, x), colors[x - begin]);
        ++x;
      }
    }
  }
}

}  // namespace

void FillTriangle(const Triangle& triangle, const Shader& shader, ImageRect viewport, bool multisampled,
                  BackBuffer& target) {
  const auto [top, bottom] = std::minmax({triangle[0].at.y, triangle[1].at.y, triangle[2].at.y});
  const int32_t firstRow = int32_t(std::clamp<int64_t>(top / kSubpixels, viewport.y, viewport.y + viewport.height));
  const int32_t endRow =
      int32_t(std::clamp<int64_t>(bottom / kSubpixels + 2, viewport.y, viewport.y + viewport.height));
  for (int32_t y = firstRow; y < endRow; ++y) {
    Span spans[kSamples];
    for (int sample = 0; sample < kSamples; ++sample) {
      spans[sample] = coveredSpan(triangle, y, multisampled ? sampleOffset(sample) : ScreenPoint{0, 0}, viewport);
    }
    fillRow(spans, y, shader, target);
  }
}

}  // namespace vantrel::graphics
