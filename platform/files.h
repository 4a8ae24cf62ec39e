// Folders and files, as far as the log needs them. Nothing here allocates a string, so nothing can throw.
#pragma once

#include <string_view>

namespace vantrel {

// A file name in a buffer of fixed size. One that outgrows the buffer turns empty and stays so, and no call takes it.
class Path {
 public:
  static constexpr size_t kCapacity = 1024;  // modest, since paths live on the stack of the host's thread

  explicit Path(std::string_view start = "");
  Path operator+(std::string_view rest) const;
  bool empty() const { return text[0] == '\0'; }
  const char* c_str() const { return text; }

 private:
  char text[kCapacity] = {};
};

// The user's documents folder, created if missing: XDG_DOCUMENTS_DIR from the environment, else from user-dirs.dirs,
// else "Documents" in the home folder. Empty for a user without a home.
Path DocumentsFolder();

// Creates the folder and those above it, as far as they are missing and can be made.
void CreateFolder(const Path& folder);

// A file that is written to until the process ends.
class OutputFile {
 public:
  // Replaces any file of this name.
  void create(const Path& path);
  // Appends in one unbuffered write. Without a file, and on any failure, the bytes are dropped.
  void write(std::string_view bytes) const;

 private:
  int descriptor = -1;
};

}  // namespace vantrel
