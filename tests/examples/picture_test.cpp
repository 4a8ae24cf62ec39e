// BMP files.
#include "examples/picture.h"

#include <fstream>

#include "tests/support/support.h"

namespace vantrel {
namespace {

// Writes pictures to a temporary folder and reads them back, and builds one file by hand for a
// layout that needs its own check.
TEST(Bmp, ComesBackAsWrittenAndIsRefusedWhenDamaged) {
  const TemporaryFolder folder;
  const auto path = folder.path / "card.bmp";
  const Picture card = TestCard(37, 20);  // rows need padding
  WriteBmp(path, card);
  EXPECT_EQ(ReadBmp(path).pixels, card.pixels);

  // Losing a single byte is enough to be refused.
  std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);
  EXPECT_THROW(ReadBmp(path), std::runtime_error);
  std::ofstream(path) << std::string(100, 'x');
  EXPECT_THROW(ReadBmp(path), std::runtime_error);
}

TEST(Bmp, Reads32BitsTopRowFirst) {
  const TemporaryFolder folder;
  // 15 words and "BM" make the 62 bytes in the first word. The height of -2 means two rows, top
  // one first.
  const uint32_t words[] = {62, 0, 54, 40, 1, uint32_t(-2), 32 << 16 | 1, 0, 0, 0, 0, 0, 0, 0x030201, 0x060504};
  std::ofstream(folder.path / "a.bmp").write("BM", 2).write(reinterpret_cast<const char*>(words), sizeof words);
  // The fourth byte of each pixel is 0 in the file but 255 when read.
  EXPECT_EQ(ReadBmp(folder.path / "a.bmp").pixels, (std::vector<uint8_t>{1, 2, 3, 255, 4, 5, 6, 255}));
}

}  // namespace
}  // namespace vantrel
