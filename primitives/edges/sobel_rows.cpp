// The Sobel row passes, fused passes and row filters. All filter a row in the same way: its interior in place, its two
// ends from a copy of a few bytes in which the border is filled in.
#include "primitives/edges/border.h"
#include "primitives/edges/sobel_passes.h"
#include "primitives/edges/sobel_taps.h"

namespace vantrel {
namespace {

using GrayRow = BorderedRow<uint8_t>;

// Copies both ends of a row with their border, as SobelBorderRow describes, and returns where the right end begins.
int32_t copyEnds(const GrayRow& row, int32_t windowLength, int32_t radius, uint8_t* ends) {
  const ptrdiff_t reach = windowLength - 1;
  const bool isShort = row.width < windowLength;
  for (ptrdiff_t x = -radius; x < minOf(reach, row.width); ++x) *ends++ = row[x];
  for (ptrdiff_t x = isShort ? row.width : row.width - reach; x < row.width + reach - radius; ++x) *ends++ = row[x];
  return isShort ? radius : radius + reach;
}

struct GrayRows {
  const uint8_t* first;
  ptrdiff_t step, width;
  LineBorder border;
  uint8_t borderValue;
  uint8_t* lentEnds = nullptr;  // where the copy of a row's ends goes; null for the stack
};

// The rows of a pass. The caller's buffer serves short rows, and calls without output; others leave it alone.
GrayRows rowsOfPass(const uint8_t* src, int32_t srcStep, uint8_t* buffer, int32_t radius, int32_t width,
                    int32_t rowCount, int32_t borderType, uint8_t borderValue) {
  const bool isShort = width - radius < 16, usesBuffer = isShort || rowCount <= 0;
  return {src, srcStep, width, borderAcross(borderType), borderValue, usesBuffer ? buffer : nullptr};
}

// Taps as a value, so that one body serves all passes.
struct RowTaps {
  int32_t length;
  void (*across)(const uint8_t* src, int16_t* dst, ptrdiff_t count);
};
template <class Taps>
constexpr RowTaps kRowTaps = {Taps::kLength, Taps::across};

void filterRow(RowTaps taps, const GrayRows& rows, ptrdiff_t y, int16_t* dst) {
  const GrayRow row = {rowAt(rows.first, rows.step, y), rows.width, rows.border, rows.borderValue};
  uint8_t ownEnds[3 * (kMaxTaps - 1)];
  uint8_t* ends = rows.lentEnds ? rows.lentEnds : ownEnds;
  const int32_t radius = taps.length / 2, rightEnd = copyEnds(row, taps.length, radius, ends);
  if (row.width < taps.length) return taps.across(ends, dst, row.width);
  taps.across(ends, dst, radius);
  taps.across(row.pixels, dst + radius, row.width - 2 * radius);
  taps.across(ends + rightEnd, dst + row.width - radius, radius);
}

[[gnu::noinline]] Status filterRows(RowTaps taps, const GrayRows& rows, int32_t rowCount, int16_t* const* dstRows) {
  for (int32_t y = 0; y < rowCount; ++y) filterRow(taps, rows, y, dstRows[y]);
  return StatusOk;
}

[[gnu::noinline]] Status splitRows(const GrayRows& rows, int32_t rowCount, int16_t* const* dstRows,
                                   ptrdiff_t secondHalf) {
  for (int32_t y = 0; y < rowCount; ++y) {
    filterRow(kRowTaps<SplitNeighbours>, rows, y, dstRows[y]);
    filterRow(kRowTaps<SplitCentre>, rows, y, dstRows[y] + secondHalf);
  }
  return StatusOk;
}

}  // namespace

// The parameters of a SobelRowPass, and the GrayRows that they describe.
#define ROW_PASS_PARAMS                                                                                          \
  (const uint8_t* src, int16_t* const* dstRows, uint8_t* buffer, int32_t srcStep, int32_t radius, int32_t width, \
   int32_t rowCount, int32_t borderType, uint8_t borderValue)
#define ROWS_OF_PASS rowsOfPass(src, srcStep, buffer, radius, width, rowCount, borderType, borderValue)

#define DEFINE_ROW_PASS(name, length)                                   \
  Status IN_BUILD(SobelRowPass##name) ROW_PASS_PARAMS {                 \
    return filterRows(kRowTaps<name>, ROWS_OF_PASS, rowCount, dstRows); \
  }
FOR_EACH_SOBEL_ROW_PASS(DEFINE_ROW_PASS)

Status IN_BUILD(SobelRowPassSplit181) ROW_PASS_PARAMS {
  return splitRows(ROWS_OF_PASS, rowCount, dstRows, paddedWidth(width));
}

#if !BUILD_IS(Sse2)  // which has neither fused passes nor row filters

namespace {

using DownLoop = void(const int16_t* const* rows, int16_t* dst, ptrdiff_t width);

[[gnu::noinline]] Status fuseRows(RowTaps taps, DownLoop* down, const GrayRows& rows, int32_t rowCount, int16_t* dst,
                                  ptrdiff_t dstStep, int16_t** ringRows) {
  int16_t *above = ringRows[0], *centre = ringRows[1], *below = ringRows[2];
  filterRow(taps, rows, 0, centre);
  for (int32_t y = 0; y < rowCount; ++y) {
    filterRow(taps, rows, y + 1, below);
    int16_t* const window[] = {above, centre, below};
    down(window, rowAt(dst, dstStep, y), rows.width);
    above = window[1];
    centre = window[2];
    below = window[0];
  }
  ringRows[0] = above;
  ringRows[1] = centre;
  return StatusOk;
}

// The rows of a row filter, which has its rule built in and takes only the flags of the border type.
GrayRows rowsOfFilter(int32_t rule, int32_t length, const uint8_t* src, int32_t count, int32_t srcGap,
                      uint8_t borderValue, int32_t borderType) {
  const ptrdiff_t width = ptrdiff_t(count) + length / 2;
  return {src, width + srcGap, width, borderAcross((borderType & ~kBorderRuleBits) | rule), borderValue};
}

}  // namespace

int32_t IN_BUILD(SobelFusedBorderRow)(const uint8_t* src, uint8_t* buffer, int32_t width, int32_t windowLength,
                                      int32_t radius, int32_t borderType, uint8_t borderValue) {
  const LineBorder border = borderAcross(borderType);
  if (border.rule > BorderMirrorEdge) return 0;
  return copyEnds({src, width, border, borderValue}, windowLength, radius, buffer);
}

#define DEFINE_FUSED_PASS(name, Across, Down)                                                                          \
  Status IN_BUILD(SobelRowPass##name)(const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStepElems,         \
                                      int16_t** ringRows, uint8_t* buffer, int32_t radius, int32_t width,              \
                                      int32_t rowCount, int32_t borderType, uint8_t borderValue, int32_t) {            \
    return fuseRows(kRowTaps<Across>, Down::down, ROWS_OF_PASS, rowCount, dst, 2 * ptrdiff_t(dstStepElems), ringRows); \
  }
FOR_EACH_SOBEL_FUSED_PASS(DEFINE_FUSED_PASS)

// The GrayRows that the parameters of a row filter describe.
#define ROWS_OF_FILTER(rule, length) rowsOfFilter(Border##rule, length, src, count, srcGap, borderValue, borderType)

#define DEFINE_ROW_FILTER(rule, name)                                                                     \
  Status IN_BUILD(SobelRowFilter##name##rule)(const uint8_t* src, int16_t* const* dstRows, int32_t count, \
                                              int32_t rowCount, int32_t srcGap, uint8_t borderValue,      \
                                              int32_t borderType) {                                       \
    return filterRows(kRowTaps<name>, ROWS_OF_FILTER(rule, name::kLength), rowCount, dstRows);            \
  }
#define DEFINE_ROW_FILTERS(name, length) FOR_EACH_RULE_OF_##length(DEFINE_ROW_FILTER, name)
FOR_EACH_SOBEL_ROW_PASS(DEFINE_ROW_FILTERS)

#define DEFINE_SPLIT_FILTER(rule, name)                                                                   \
  Status IN_BUILD(SobelRowFilter##name##rule)(const uint8_t* src, int16_t* const* dstRows, int32_t count, \
                                              int32_t rowCount, int32_t srcGap, int32_t secondOffset,     \
                                              uint8_t borderValue, int32_t borderType) {                  \
    return splitRows(ROWS_OF_FILTER(rule, 3), rowCount, dstRows, secondOffset / 2);                       \
  }
FOR_EACH_RULE_OF_3(DEFINE_SPLIT_FILTER, Split181)

#define DEFINE_FUSED_FILTER(rule, name, Across, Down)                                                              \
  Status IN_BUILD(SobelRowFilter##name##rule)(const uint8_t* src, int16_t* dst, int16_t** ringRows, int32_t count, \
                                              int32_t srcRows, int32_t srcGap, int32_t dstGap, int32_t,            \
                                              uint8_t borderValue, int32_t borderType) {                           \
    const GrayRows rows = ROWS_OF_FILTER(rule, 3);                                                                 \
    return fuseRows(kRowTaps<Across>, Down::down, rows, srcRows - 1, dst, 2 * rows.width + dstGap, ringRows);      \
  }
#define DEFINE_FUSED_FILTERS(...) FOR_EACH_RULE_OF_3(DEFINE_FUSED_FILTER, __VA_ARGS__)
FOR_EACH_SOBEL_FUSED_PASS(DEFINE_FUSED_FILTERS)

#endif

}  // namespace vantrel
