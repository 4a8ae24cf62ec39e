// The road of the Rotate and Shear effects: a bilinear warp of four-byte pixels, in runs of predicted groups. The walk
// computes only the pixels at the source's edge and those whose prediction is in doubt.
#pragma once

#include "primitives/warp/prediction.h"

namespace vantrel {
namespace {

// A span on its way through the runs.
struct Track {
  double xAt(ptrdiff_t column) const { return span.x + double(column - span.column) * span.dx; }
  double yAt(ptrdiff_t column) const { return span.y + double(column - span.column) * span.dy; }

  Walk span;
  Walk walk;            // follows only as far as it is needed
  ptrdiff_t next, end;  // the columns that are left to predict
  int32_t drift;        // driftOf(span), rounded up
};

// A row's pixels are counted in a 16-bit lane, and the pattern must fit its fixed point.
inline bool suitsRuns(const WarpJob<uint8_t>& job) {
  const ptrdiff_t step = job.src.pixels.step;
  return step > 0 && step % 4 == 0 && step / 4 < UINT16_MAX && fabs(job.inverse.c00) + fabs(job.inverse.c10) < 0x1p16;
}

// Does a job that suits runs. L is AC4 or C4; `sample` computes one pixel at a point of the walk.
template <class L, auto sample>
class RunBlender {
 public:
  explicit RunBlender(const WarpJob<uint8_t>& job) : job(job), rowPixels(job.src.pixels.step / 4) {
    const AffineCoeffs& m = job.inverse;
    srcAhead = truncateToInt(kRowsAhead * m.c11) * rowPixels + truncateToInt(kRowsAhead * m.c01);
    for (int i = 0; i < kRunPixels; ++i) {
      pattern[i / kGroupPixels].set(i % kGroupPixels, Fixed::below(i * m.c00), Fixed::below(i * m.c10), rowPixels);
    }
  }

  void blendAll() const {
    Track band[kBandRows];
    ptrdiff_t rows = 0;
    forEachSpan(job, [&](const Walk& span) {
      band[rows++] = trackOf(span);
      if (rows < kBandRows) return;
      blendBand(band, band + rows);
      rows = 0;
    });
    blendBand(band, band + rows);
  }

 private:
  // A turned row crosses the source's rows, which no processor foresees. So that they stay in the cache, a band of
  // rows is done in strips one run wide, and each group asks for the memory of the one a few rows below it.
  static constexpr ptrdiff_t kRunGroups = 32, kRunPixels = kRunGroups * kGroupPixels, kBandRows = 64, kRowsAhead = 4;

  // Whether a predicted point has all four samples in the source, even if it is off by a quarter of a weight's step.
  bool isInside(const Track& track, ptrdiff_t column) const {
    const auto within = [](double coord, int32_t max) {
      return coord >= -0.25 / kWeightOne && coord <= max - 1.0 / kWeightOne;
    };
    return within(track.xAt(column), job.src.maxX) && within(track.yAt(column), job.src.maxY);
  }

  // Either at least a group is to be predicted, or nothing.
  Track trackOf(const Walk& span) const {
    const Track unpredicted = {span, span, span.column, span.column, 0};
    const double drift = driftOf(span);
    if (!(drift < Fixed::kWeightStep / 16)) return unpredicted;

    Track track = {span, span, span.column, span.last + 1, int32_t(drift) + 1};
    while (track.next < track.end && !isInside(track, track.next)) ++track.next;
    while (track.next < track.end && !isInside(track, track.end - 1)) --track.end;
    return track.end - track.next >= kGroupPixels ? track : unpredicted;
  }

  void blendBand(Track* first, Track* end) const {
    ptrdiff_t left = PTRDIFF_MAX, right = PTRDIFF_MIN;
    for (Track* track = first; track < end; ++track) {
      blendHead(*track);
      left = minOf(left, track->next);
      right = maxOf(right, track->end);
    }
    for (ptrdiff_t strip = left; strip < right; strip += kRunPixels) {
      for (Track* track = first; track < end; ++track) {
        const ptrdiff_t groups = (minOf(track->end, strip + kRunPixels) - track->next) / kGroupPixels;
        if (groups > 0) blendRun(*track, groups);
      }
    }
    for (Track* track = first; track < end; ++track) walkOver(*track, track->end, track->span.last + 1);
  }

  // Leaves whole groups. The odd pixels get a group of their own, which overlaps the next one.
  void blendHead(Track& track) const {
    walkOver(track, track.span.column, track.next);
    if (const ptrdiff_t oddPixels = (track.end - track.next) % kGroupPixels) {
      Track overlapping = track;
      blendRun(overlapping, 1);
      track.next += oddPixels;
    }
  }

  [[gnu::noinline, gnu::flatten]] void blendRun(Track& track, ptrdiff_t groups) const {
    const RunPredictor predictor(track.xAt(track.next), track.yAt(track.next), track.drift, rowPixels);
    GroupPrediction predictions[kRunGroups];
    int32_t anyInDoubt = 0;
    for (ptrdiff_t g = 0; g < groups; ++g) {
      predictor.predict(pattern[g], predictions[g]);
      anyInDoubt |= predictions[g].inDoubt;
    }
    blendGroups(predictions, groups, job.src.pixels.at(predictor.firstPixel()).address(0),
                job.dst.at(track.next, track.span.row).address(0));
    for (ptrdiff_t g = 0; anyInDoubt && g < groups; ++g) {
      const ptrdiff_t column = track.next + g * kGroupPixels;
      if (predictions[g].inDoubt) walkOver(track, column, column + kGroupPixels);
    }
    track.next += groups * kGroupPixels;
  }

  // A group's upper samples are fetched before the one in front of it is blended, which hides their way from memory.
  void blendGroups(const GroupPrediction* predictions, ptrdiff_t groups, const uint8_t* from, uint8_t* to) const {
    const uint8_t* const below = from + 4 * rowPixels;
    const ptrdiff_t fromAhead = 4 * srcAhead, toAhead = kRowsAhead * job.dst.step;
    GroupPlaces places;
    const auto locate = [&](ptrdiff_t g) {
      for (int k = 0; k < kGroupPixels; ++k) places[k] = pattern[g].whole[k] + predictions[g].carries[k];
      for (int k = 0; k < kGroupPixels; k += 2) prefetch(from, fromAhead + 4 * places[k]);
    };

    locate(0);
    Samples upper = gather(from, places), lower = gather(below, places);
    for (ptrdiff_t g = 1; g < groups; ++g, to += 4 * kGroupPixels) {
      locate(g);
      const Samples nextUpper = gather(from, places);
      prefetch(to, toAhead);
      blendGroup<L>(upper, lower, predictions[g - 1].weights, to);
      upper = nextUpper;
      lower = gather(below, places);
    }
    blendGroup<L>(upper, lower, predictions[groups - 1].weights, to);
  }

  // Has the walk compute the columns from `first` to before `end`.
  void walkOver(Track& track, ptrdiff_t first, ptrdiff_t end) const {
    if (first == end) return;
    Walk walk = track.walk;
    while (walk.column < first) walk.advance();
    samplePixels(job, walk, end - first, sample);
    track.walk = walk;
  }

  const WarpJob<uint8_t>& job;
  ptrdiff_t rowPixels;
  ptrdiff_t srcAhead;  // in pixels: where the point kRowsAhead rows below a pixel lies from its own
  GroupPattern pattern[kRunGroups];
};

}  // namespace
}  // namespace vantrel
