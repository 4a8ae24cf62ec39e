// The remap effects: four ways to fill the maps, and one way to use them.
#include "effects/remap.h"

#include <cmath>
#include <utility>

#include "platform/clock.h"
#include "primitives/remap/remap.h"

namespace vantrel {

constinit std::atomic<uint32_t> gExplodeSeed = 0;

namespace {

constinit SetupRecord gRemapCache;

// Where each pixel is fetched from.
struct Maps {
  float *xMap, *yMap;
  ImageSize size;

  void set(int32_t x, int32_t y, ImagePoint source) const {
    const ptrdiff_t i = ptrdiff_t(y) * size.width + x;
    xMap[i] = float(source.x);
    yMap[i] = float(source.y);
  }

  template <class SourceOf>
  void fill(SourceOf sourceOf) const {
    for (int32_t y = 0; y < size.height; ++y) {
      for (int32_t x = 0; x < size.width; ++x) set(x, y, sourceOf(x, y));
    }
  }

  // For a distortion about the centre. ringAt(r) does the costly part, which depends on the distance alone, and returns
  // a function from a pixel's offset to its source's. Four pixels that mirror each other share one ring.
  template <class RingAt>
  void fillByRings(RingAt ringAt) const {
    const double cx = size.width * 0.5, cy = size.height * 0.5;
    for (int32_t top = 0; top <= size.height / 2; ++top) {
      for (int32_t left = 0; left <= size.width / 2; ++left) {
        const double dx = left - cx, dy = top - cy;
        const auto ring = ringAt(std::sqrt(dx * dx + dy * dy));
        for (const int32_t y : {top, size.height - top}) {
          for (const int32_t x : {left, size.width - left}) {
            if (x == size.width || y == size.height) continue;
            const ImagePoint offset = ring(ImagePoint{x - cx, y - cy});
            set(x, y, {cx + offset.x, cy + offset.y});
          }
        }
      }
    }
  }
};

// A random pixel from `radius` before `at` to just short of `radius` behind it, on an axis of `length` pixels.
int32_t ExplodeCoord(int32_t at, int32_t length, int32_t radius, uint32_t& seed) {
  if (seed == 0) seed = uint32_t(PerformanceCounter());
  seed = seed * 214013 + 2531011;
  const int32_t draw = (seed >> 16) & 0x7FFF;
  const int32_t low = maxOf(at - radius, 0), high = minOf(at + radius, length - 1);
  return high > low ? low + draw % (high - low) : low;
}

void BuildExplodeMaps(const Maps& maps, int32_t radius) {
  uint32_t seed = gExplodeSeed.load(std::memory_order_relaxed);
  maps.fill([&](int32_t x, int32_t y) {
    const double sourceX = ExplodeCoord(x, maps.size.width, radius, seed);
    const double sourceY = ExplodeCoord(y, maps.size.height, radius, seed);
    return ImagePoint{sourceX, sourceY};
  });
  gExplodeSeed.store(seed, std::memory_order_relaxed);
}

// Turns every whole block counter-clockwise. The rest at the right and the bottom stays as it is.
void BuildFacetedMaps(const Maps& maps, int32_t quarterTurns, int32_t side) {
  const int32_t blocksWidth = maps.size.width / side * side, blocksHeight = maps.size.height / side * side;
  maps.fill([=](int32_t x, int32_t y) {
    if (x >= blocksWidth || y >= blocksHeight) return ImagePoint{double(x), double(y)};
    int32_t i = x % side, j = y % side;
    const double left = x - i, top = y - j;
    for (int32_t turn = 0; turn < quarterTurns; ++turn) j = std::exchange(i, side - 1 - j);
    return ImagePoint{left + i, top + j};
  });
}

// A lens on the largest circle that fits: the cap of a sphere, as high as `strength` percent of the circle's radius.
auto EyeCoord(ImageSize size, int32_t strength) {
  const double rim = minOf(size.width, size.height) * 0.5;
  const double capHeight = maxOf(strength, 1) * rim / 100;
  const double sphereRadius = (rim * rim + capHeight * capHeight) / capHeight * 0.5;
  const double perRimAngle = 1 / std::asin(rim / sphereRadius);
  return [=](double r) {
    const double scale = r >= rim || r == 0 ? 1 : std::asin(r / sphereRadius) * perRimAngle * rim / r;
    return [=](ImagePoint offset) { return ImagePoint{scale * offset.x, scale * offset.y}; };
  };
}

// A turn about the centre by an angle that grows with the distance from it; damping also pulls toward the centre.
auto WhirlCoord(int32_t twist, int32_t damping) {
  const double anglePerPixel = twist / 3600.0;
  return [=](double r) {
    const double angle = r * anglePerPixel, shrink = damping * angle + 1;
    const double cos = std::cos(angle), sin = std::sin(angle);
    return [=](ImagePoint offset) {
      const double u = offset.x / shrink, v = offset.y / shrink;
      return ImagePoint{cos * u - sin * v, sin * u + cos * v};
    };
  };
}

}  // namespace

int32_t CRemap::SetEffectArgs(const int32_t* args) {
  auto& [mode, param1, param2] = settings;
  mode = args[0];
  switch (mode) {
    case Explode: param1 = clamp(args[1], 1, 30); break;
    case Faceted:
      param1 = clamp(args[1], 1, 3);
      param2 = clamp(args[2], 2, 16);
      break;
    case Eye: param1 = clamp(args[1], 0, 100); break;
    case Whirl:
      param1 = clamp(args[1], 0, 100);
      param2 = clamp(args[2], 0, 10);
      break;
  }
  return 0;
}

int32_t CRemap::GetEffectArgs(int32_t* args) {
  args[0] = settings.mode;
  return Effect_GetTwoArgs(settings.param1, settings.param2, args + 1);
}

// False for an unknown mode.
bool CRemap::BuildMaps(ImageSize size) {
  const Maps maps = {xMap.data<float>(), yMap.data<float>(), size};
  const auto [mode, param1, param2] = settings;
  switch (mode) {
    case Explode: BuildExplodeMaps(maps, param1); return true;
    case Faceted: BuildFacetedMaps(maps, param1, param2); return true;
    case Eye: maps.fillByRings(EyeCoord(size, param1)); return true;
    case Whirl: maps.fillByRings(WhirlCoord(param1, param2)); return true;
    default: return false;
  }
}

bool CRemap::setUp(ImageSize size) {
  mapSize = {0, 0};
  for (ScratchImage* image : {&xMap, &yMap, &remapImage}) {
    if (!image->prepare(size.width, size.height)) return false;
  }
  if (!BuildMaps(size)) return false;
  // Every frame overwrites the same pixels, and never a fourth byte: one fill lasts as long as the maps.
  remapImage.fill(kOpaqueBlack);
  mapSize = size;
  mapSettings = settings;
  return true;
}

void CRemap::RebuildMaps() {
  if (mapSize.width > 0) setUp(mapSize);
}

// An object also sets up again when another one has set up for another size in the meantime.
void CRemap::ProcessFrame(Frame frame) {
  const ImageSize size = frame.size();
  if (size != mapSize || settings != mapSettings || !gRemapCache.isFor(size)) {
    if (!setUp(size)) return;
    gRemapCache.note(this, size);
  }
  RemapImage(frame.pixels, size, frame.step(), frame.rect(), xMap.data<float>(), xMap.step(), yMap.data<float>(),
             yMap.step(), remapImage.data(), remapImage.step(), size, InterpolationLinear);
  memcpy(frame.pixels, remapImage.data(), remapImage.bytes());
}

}  // namespace vantrel
