// The workers of the 5 x 5 filters and their tables. Both kinds take in one new source row per row of results.
#include "primitives/filters/fixed/job.h"
#include "primitives/filters/fixed/tiles_5x5.h"

namespace vantrel {
namespace {

// Laplace and Gauss. The outer taps of a source row are needed for five rows of results, the inner ones for four and
// the centre ones for three, so three rings of as many rows hold all that is alive.
constexpr int kTapRows = 5 + 4 + 3;

// Rounding up to 16 elements gives every ring row a length that is a multiple of 16 bytes, so all
// rows are aligned alike. 100 elements take the room of 112.
int64_t tapRowBytes(const FixedFilterJob& job) { return roundUp(job.rowElements(), 16) * job.workElementBytes(); }

// Each source row is turned into its three kinds of taps once, and the kernel then adds up five
// stored rows per row of results. The rings lie one after another in the buffer: outer taps in
// rows 0 to 4, inner in 5 to 8, centre in 9 to 11.
void filterByTapRows(const FixedFilterJob& job, int32_t flag, void* rings) {
  // The load table has a null entry in front because channel codes count from 1. The kernel table
  // has none: channelCode / 4 is 1 for AC4 and 0 for the other layouts. Type 1 with Gauss and code
  // 4 gives load entry 8 + 4 + 4 = 16 and kernel entry 4 + 2 + 1 = 7.
  const auto makeTaps = IN_BUILD(gFixedFilter5x5LoadTable)[8 * job.type + 4 * flag + job.channelCode];
  const auto kernel = IN_BUILD(gFixedFilter5x5KernelTable)[4 * job.type + 2 * flag + job.channelCode / 4];
  const int64_t rowBytes = tapRowBytes(job);
  // Source rows start at -2, and % would give a negative slot for them, so 2 is added first.
  const auto outer = [&](ptrdiff_t y) { return rowAt(rings, rowBytes, (y + 2) % 5); };
  const auto inner = [&](ptrdiff_t y) { return rowAt(rings, rowBytes, 5 + (y + 2) % 4); };
  const auto centre = [&](ptrdiff_t y) { return rowAt(rings, rowBytes, 9 + (y + 2) % 3); };
  const auto takeIn = [&](ptrdiff_t y) {
    makeTaps(job.srcRow(y, 2), outer(y), inner(y), centre(y), job.rowElements());
  };

  // Four rows are loaded ahead, and each result then needs just row y + 2. For y = 3, row 5 goes
  // to outer slot 7 % 5 = 2, where row 0 was, last used for y = 2. Loading has to come before the
  // kernel call, and the rows have to go in order, or a ring would hold the wrong row.
  for (ptrdiff_t y = -2; y < 2; ++y) takeIn(y);
  for (ptrdiff_t y = 0; y < job.height; ++y) {
    takeIn(y + 2);
    kernel(outer(y - 2), inner(y - 1), centre(y), inner(y + 1), outer(y + 2), job.dstRow(y), job.rowElements());
  }
}

Status filterByLaplaceOrGauss(const FixedFilterJob& job, int32_t flag) {
  // The buffer is requested before the path is chosen. The tiles don't use it, as they keep their
  // words in an object of their own.
  return withWorkBuffer(job, kTapRows * tapRowBytes(job), [&](void* rings) {
    if (!suitsColorTiles(job)) {
      filterByTapRows(job, flag, rings);
    } else if (flag == FlagGauss) {
      filterColorTiles<GaussInParts>(job);
    } else {
      filterColorTiles<LaplaceInParts>(job);
    }
  });
}

// High-pass and low-pass.
template <class Kernel>
Status filterByColumnSums(const FixedFilterJob& job, const FixedFilterColSum5Tables<Kernel>& tables, Kernel* kernel) {
  // The sums live on from row to row, unlike the work row of the 3 x 3 filters. So rows must be
  // made in order, and a kernel must leave the sums as they are.
  return withWorkBuffer(job, job.workRowBytes(2), [&](void* sums) {
    tables.init[job.type](job.srcRow(-2, 2), sums, job.rowElements(2), job.srcStep);
    for (ptrdiff_t y = 0; y < job.height; ++y) {
      runKernel(kernel, job, sums, y);
      // Moves the sums from the window of row y to that of row y + 1, which takes in source row y
      // + 3. After the last row this would reach past the rows the caller has to supply: with 10
      // rows, the last window ends at row 11, and another slide would need row 12.
      if (y + 1 < job.height) tables.slide[job.type](job.srcRow(y - 2, 2), sums, job.rowElements(2), job.srcStep);
    }
  });
}

constexpr FixedFilterRowKernel* kLowpassC4Kernels[] = {BY_TYPE(Lowpass5x5Row, _C4)};

}  // namespace

// The entries of one filter and type in the two tables. AC4 is loaded as C4; all layouts but AC4 share a kernel.
#define LOADS(filter, type)                                                                               \
  IN_BUILD(FixedFilter##filter##5x5Load_##type##_C1), IN_BUILD(FixedFilter##filter##5x5Load_##type##_C4), \
      IN_BUILD(FixedFilter##filter##5x5Load_##type##_C3), IN_BUILD(FixedFilter##filter##5x5Load_##type##_C4)
#define KERNELS(filter, type) OWN_NAME(TAP_SUM_ROW(filter, type)), IN_BUILD(FixedFilter##filter##5x5Row_##type##_AC4)
#define FOUR_TIMES(name) name, name, name, name

// clang-format off
FixedFilter5x5RowFunction* const IN_BUILD(gFixedFilter5x5LoadTable)[] = {
    nullptr,
    LOADS(Laplace, 8u), LOADS(Gauss, 8u),
    LOADS(Laplace, 16s), LOADS(Gauss, 16s),
    LOADS(Laplace, 32f), LOADS(Gauss, 32f),
    FOUR_TIMES(IN_BUILD(FixedFilterLaplace5x5Load_8u_C1)), FOUR_TIMES(IN_BUILD(FixedFilterLaplace5x5Load_8u_C1)),
    OWN_NAME(LAPLACE_5X5_LOAD_8S),
};
// Four entries per type, two per filter. Type 3 fills entries 12 to 15 with one kernel, so type 4
// lands on 16, the last.
FixedFilter5x5Kernel* const IN_BUILD(gFixedFilter5x5KernelTable)[] = {
    KERNELS(Laplace, 8u), KERNELS(Gauss, 8u),
    KERNELS(Laplace, 16s), KERNELS(Gauss, 16s),
    KERNELS(Laplace, 32f), KERNELS(Gauss, 32f),
    FOUR_TIMES(OWN_NAME(LAPLACE_5X5_ROW_8U16S)),
    OWN_NAME(LAPLACE_5X5_ROW_8U16S),
};
// clang-format on

Status IN_BUILD(FixedFilterLaplaceGaussWorker5x5)(WorkMemory& work, const void* src, int32_t srcStep, void* dst,
                                                  int32_t dstStep, int32_t width, int32_t height, int32_t flag,
                                                  int32_t type, int32_t channelCode) {
  const FixedFilterJob job = {work, src, srcStep, dst, dstStep, width, height, type, channelCode};
  // Applies to Gauss on integer types. Laplace and 32f run the same code without it.
  return roundingToNearestIf(flag == FlagGauss && type != FixedType32f,
                             [&] { return filterByLaplaceOrGauss(job, flag); });
}

// High-pass and low-pass share the functions that start and slide the column sums; only the
// kernels differ.
const FixedFilterColSum5Tables<FixedFilterHipass5x5RowFunction> IN_BUILD(gFixedFilterHipass5x5Tables) = {
    {BY_TYPE(ColSum5Init)}, {BY_FORMAT(Hipass5x5Row)}, {BY_TYPE(ColSum5Slide)}};

Status IN_BUILD(FixedFilterHipassWorker5x5)(WorkMemory& work, const void* src, int32_t srcStep, void* dst,
                                            int32_t dstStep, int32_t width, int32_t height, int32_t type,
                                            int32_t channelCode) {
  const FixedFilterJob job = {work, src, srcStep, dst, dstStep, width, height, type, channelCode};
  const auto& tables = IN_BUILD(gFixedFilterHipass5x5Tables);
  // These kernel lists have no null entry in front, hence the - 1: type 0 with code 1 is entry 0,
  // and type 2 with code 4 is entry 11.
  return filterByColumnSums(job, tables, tables.kernels[4 * type + channelCode - 1]);
}

const FixedFilterColSum5Tables<FixedFilterLowpass5x5RowFunction> IN_BUILD(gFixedFilterLowpass5x5Tables) = {
    {BY_TYPE(ColSum5Init)}, {LOWPASS_BY_FORMAT(5x5)}, {BY_TYPE(ColSum5Slide)}};

Status IN_BUILD(FixedFilterLowpassWorker5x5)(WorkMemory& work, const void* src, int32_t srcStep, void* dst,
                                             int32_t dstStep, int32_t width, int32_t height, int32_t type,
                                             int32_t channelCode) {
  const FixedFilterJob job = {work, src, srcStep, dst, dstStep, width, height, type, channelCode};
  const auto& tables = IN_BUILD(gFixedFilterLowpass5x5Tables);
  const auto kernel =
      channelCode == FixedChannelsC4 ? kLowpassC4Kernels[type] : tables.kernels[4 * type + channelCode - 1];
  return roundingToNearestIf(type == FixedType16s, [&] { return filterByColumnSums(job, tables, kernel); });
}

}  // namespace vantrel
