// Where the documents folder is.
#include "platform/files.h"

#include <fstream>

#include "tests/support/support.h"

namespace vantrel {
namespace {

// Points HOME at a temporary folder and asks DocumentsFolder for its answer under pairs of an
// environment value and a user-dirs file. A relative environment value or an unfinished quoted one
// falls back to Documents in the home, and the folder must exist after the call. The Path test
// covers the length limit.
TEST(DocumentsFolder, ComesFromTheEnvironmentThenTheUserDirsThenTheHome) {
  const TemporaryFolder temporary;
  const std::string home = temporary.path;
  setenv("HOME", home.c_str(), 1);
  unsetenv("XDG_CONFIG_HOME");
  std::filesystem::create_directory(home + "/.config");

  const struct {
    std::string environment, userDirs, expected;
  } cases[] = {
      {"", "", "/Documents"},
      {"relative", "", "/Documents"},
      {home + "/a/b", "XDG_DOCUMENTS_DIR=\"$HOME/c\"\n", "/a/b"},
      {"", "XDG_MUSIC_DIR=\"/m\"\nXDG_DOCUMENTS_DIR=\"$HOME/My \\\"Papers\\\"\"\n", "/My \"Papers\""},
      {"", "XDG_DOCUMENTS_DIR=\"" + home + "/d\"\n# XDG_DOCUMENTS_DIR=\"$HOME/e\"\n", "/d"},
      {"", "XDG_DOCUMENTS_DIR=\"$HOME/unfinished\\", "/Documents"},
  };
  for (const auto& c : cases) {
    setenv("XDG_DOCUMENTS_DIR", c.environment.c_str(), 1);
    // The stream closes at the end of this statement, so the text is on disk before
    // DocumentsFolder runs.
    std::ofstream(home + "/.config/user-dirs.dirs") << c.userDirs;
    EXPECT_EQ(DocumentsFolder().c_str(), home + c.expected);
    EXPECT_TRUE(std::filesystem::is_directory(home + c.expected));
  }
}

TEST(Path, TooLongStaysEmpty) {
  const Path longest(std::string(Path::kCapacity - 1, 'a'));
  EXPECT_FALSE(longest.empty());
  // One character too many empties the path, and appending "/c" must not start a new one.
  EXPECT_TRUE((longest + "b" + "/c").empty());
}

}  // namespace
}  // namespace vantrel
