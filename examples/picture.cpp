// BMP files and the test card.
#include "examples/picture.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>
#include <random>
#include <stdexcept>

namespace {

// Draws the test card and converts between pictures in memory and uncompressed BMP files. TestCard
// asks testCardColor for a colour per pixel and rounds it to bytes. ReadBmp checks the header
// before it allocates the picture, then copies row by row; WriteBmp does the reverse, with 24 bits
// per pixel. In memory as in the files, a pixel starts with blue, green and red, so three bytes
// are copied as they are.
struct Color {
  double red, green, blue;  // 0 to 1
};

Color gray(double level) { return {level, level, level}; }

// Three cosine waves, a third of a turn apart. At turn 0 red is 1 while green and blue are 0.25;
// turn 1 is the same colour again.
Color hue(double turn) {
  const auto wave = [&](double phase) { return 0.5 + 0.5 * std::cos(2 * M_PI * (turn - phase)); };
  return {wave(0), wave(1.0 / 3), wave(2.0 / 3)};
}

// A white F on a dark red disc, in units of the picture's height from its centre.
Color emblem(double x, double y) {
  // y grows downwards, so top is the smaller number. The three strokes share their left edge at
  // -0.08.
  const auto inside = [&](double right, double top, double bottom) {
    return x > -0.08 && x < right && y > top && y < bottom;
  };
  const bool letter = inside(-0.03, -0.14, 0.14) || inside(0.1, -0.14, -0.09) || inside(0.06, -0.025, 0.025);
  return letter ? gray(1) : Color{0.6, 0.2, 0.1};
}

// The order of the tests is the layout: the disc covers the bands, and each band relies on those
// above having returned. The noise matters in the last area alone.
Color testCardColor(int32_t x, int32_t y, int32_t width, int32_t height, double noise) {
  const double u = double(x) / width, v = double(y) / height;
  // Both distances are divided by the height, which keeps the disc round: at 640 x 360 its radius
  // is about 79 pixels.
  const double fromCentreX = (x - width / 2.0) / height, fromCentreY = v - 0.5;
  if (std::hypot(fromCentreX, fromCentreY) < 0.22) return emblem(fromCentreX, fromCentreY);
  if (v < 0.2) {
    // u stays below 1, so bar runs from 7 on the left to 0 on the right. Its bits switch green
    // (4), red (2) and blue (1): 7 is white, 6 is yellow, 0 is near black.
    const int bar = 7 - int(8 * u);
    return {0.1 + 0.8 * (bar >> 1 & 1), 0.1 + 0.8 * (bar >> 2 & 1), 0.1 + 0.8 * (bar & 1)};
  }
  if (v < 0.5) {
    const Color pure = hue(u);
    // The blend towards grey starts at 0 where v is 0.2 and reaches 0.75 at 0.5, where a level of
    // 1 has become 0.625.
    const auto fade = [&](double level) { return std::lerp(level, 0.5, (v - 0.2) / 0.4); };
    return {fade(pure.red), fade(pure.green), fade(pure.blue)};
  }
  if (v >= 0.85) return gray(u);
  if (u < 0.2) return gray((x / 16 + y / 16) % 2 ? 0.9 : 0.15);
  // The phase grows with the square of the distance, so the rings get narrower outwards. At a
  // height of 360 the first bright ring is about 24 pixels from the centre.
  if (u < 0.5)
    return gray(0.5 + 0.5 * std::cos(std::pow(std::hypot(x - 0.3 * width, y - 0.68 * height), 2) / height * 4));
  return {0.1 + 0.4 * noise, 0.3 + 0.4 * noise, u < 0.8 ? 0.6 : noise};
}

#pragma pack(push, 1)
// Read and written as raw bytes, so it needs the packing and a little-endian machine. Unpacked,
// two bytes of padding after magic would make it 56 bytes instead of 54. The defaults describe the
// files that WriteBmp makes.
struct BmpHeader {
  char magic[2] = {'B', 'M'};
  uint32_t fileSize = 0, reserved = 0, pixelOffset = 54;
  uint32_t infoSize = 40;
  int32_t width = 0, height = 0;  // a positive height means bottom row first
  uint16_t planes = 1, bitsPerPixel = 24;
  uint32_t compression = 0, unused[5] = {};

  // Rows are padded to whole 32-bit words: 5 pixels of 24 bits are 15 bytes, and the row takes 16.
  size_t rowBytes() const { return (size_t(width) * bitsPerPixel + 31) / 32 * 4; }
};
#pragma pack(pop)

// A file may spell its channel masks out, behind the header. We read the usual ones.
bool hasUsualChannels(const BmpHeader& header, std::istream& file) {
  constexpr uint32_t kPlain = 0, kChannelMasks = 3;
  if (header.compression != kChannelMasks) return header.compression == kPlain;
  // The masks follow the 54 bytes just read, so this must run before anything else moves the file
  // position. Zeros remain if the file ends there, and they don't match.
  uint32_t masks[3] = {};
  file.read(reinterpret_cast<char*>(masks), sizeof masks);
  return masks[0] == 0xFF0000 && masks[1] == 0xFF00 && masks[2] == 0xFF;
}

}  // namespace

Picture TestCard(int32_t width, int32_t height) {
  Picture card(width, height);
  // Seeded by default, so the card is the same on each run.
  std::minstd_rand random;
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) {
      const Color color = testCardColor(x, y, width, height, double(random()) / random.max());
      uint8_t* pixel = &card.pixels[card.offset(x, y)];
      // Adding 0.5 rounds to the nearest: 0.5 gives 128, and 1 gives 255.5, cut to 255. A level
      // above 1 would not fit the byte.
      for (const double level : {color.blue, color.green, color.red}) *pixel++ = uint8_t(255 * level + 0.5);
    }
  }
  return card;
}

Picture ReadBmp(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("can't open " + path.string());
  BmpHeader header;
  file.read(reinterpret_cast<char*>(&header), sizeof header);
  // The magic is compared after the read is known to be complete, and the channel check comes last
  // because it reads on. INT32_MIN is refused because std::abs can't represent its opposite.
  if (!file || memcmp(header.magic, "BM", 2) != 0 || header.infoSize < 40 || header.width < 1 || header.height == 0 ||
      header.height == INT32_MIN || (header.bitsPerPixel != 24 && header.bitsPerPixel != 32) ||
      !hasUsualChannels(header, file)) {
    throw std::runtime_error(path.string() + " is not an uncompressed BMP file of 24 or 32 bits");
  }
  const int32_t height = std::abs(header.height);
  // Checked before the picture is allocated, so a header that claims more pixels than the file
  // holds costs no memory.
  if (header.pixelOffset + header.rowBytes() * height > std::filesystem::file_size(path)) {
    throw std::runtime_error(path.string() + " is cut short");
  }

  Picture picture(header.width, height);
  std::vector<char> row(header.rowBytes());
  // Jumps over the channel masks or a longer header, whatever has been read so far.
  file.seekg(header.pixelOffset);
  for (int32_t i = 0; i < height; ++i) {
    if (!file.read(row.data(), row.size())) throw std::runtime_error("can't read " + path.string());
    // With a positive height of 360, the first row in the file is row 359 of the picture.
    const int32_t y = header.height > 0 ? height - 1 - i : i;
    for (int32_t x = 0; x < picture.width; ++x) {
      // In both depths the first three bytes are the colours; the fourth byte of a 32-bit pixel is
      // ignored.
      memcpy(&picture.pixels[picture.offset(x, y)], &row[size_t(x) * (header.bitsPerPixel / 8)], 3);
    }
  }
  return picture;
}

void WriteBmp(const std::filesystem::path& path, const Picture& picture) {
  BmpHeader header{.width = picture.width, .height = picture.height};
  header.fileSize = uint32_t(sizeof header + header.rowBytes() * picture.height);
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&header), sizeof header);
  // Starts as zeros, and the loop never writes the padding at the end, so that stays 0.
  std::vector<char> row(header.rowBytes());
  // Bottom row first, as the positive height in the header promises.
  for (int32_t y = picture.height - 1; y >= 0; --y) {
    for (int32_t x = 0; x < picture.width; ++x) memcpy(&row[size_t(x) * 3], &picture.pixels[picture.offset(x, y)], 3);
    file.write(row.data(), row.size());
  }
  // Writes to a failed stream do nothing, so this one check also covers a file that couldn't be
  // opened.
  if (!file.flush()) throw std::runtime_error("can't write " + path.string());
}
