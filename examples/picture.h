// Pictures for the example host and the benchmark: BMP files and a test card.
#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

// A frame as Vantrel takes it: blue, green, red, alpha; top row first.
struct Picture {
  Picture(int32_t width, int32_t height) : width(width), height(height), pixels(size_t(4) * width * height, 255) {}
  size_t offset(int32_t x, int32_t y) const { return 4 * (size_t(y) * width + x); }

  int32_t width, height;
  std::vector<uint8_t> pixels;
};

// Gradients, edges, fine detail, noise, and a letter that shows which way is up.
Picture TestCard(int32_t width, int32_t height);

// Uncompressed files of 24 or 32 bits a pixel. Both throw std::runtime_error with a message for the user.
Picture ReadBmp(const std::filesystem::path& path);
void WriteBmp(const std::filesystem::path& path, const Picture& picture);
