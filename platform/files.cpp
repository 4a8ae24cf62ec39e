// Folders and files on Linux.
#include "platform/files.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace vantrel {
namespace {

// Like every reader of these variables we ignore relative names, which would depend on the host's working folder.
Path absolutePath(std::string_view name) { return Path(name.starts_with('/') ? name : ""); }

Path pathFromEnvironment(const char* variable) {
  const char* value = secure_getenv(variable);
  return absolutePath(value ? value : "");
}

Path homeFolder() {
  if (const Path home = pathFromEnvironment("HOME"); !home.empty()) return home;
  passwd entry, *found = nullptr;
  char strings[4096];
  getpwuid_r(getuid(), &entry, strings, sizeof strings, &found);
  return absolutePath(found ? found->pw_dir : "");
}

// Reads a value such as  $HOME/My \"Papers\""  up to its closing quote, unescaping it in place.
Path parseUserDir(char* value, const Path& home) {
  constexpr std::string_view kHome = "$HOME";
  const bool belowHome = std::string_view(value).starts_with(kHome);
  if (belowHome) value += kHome.size();
  size_t length = 0;
  for (const char* from = value; *from != '"'; ++from) {
    if (*from == '\\') ++from;
    if (*from == '\0') return Path();
    value[length++] = *from;
  }
  return belowHome ? home + std::string_view(value, length) : absolutePath({value, length});
}

Path configuredDocumentsFolder(const Path& home) {
  Path config = pathFromEnvironment("XDG_CONFIG_HOME");
  if (config.empty()) config = home + "/.config";
  FILE* file = fopen((config + "/user-dirs.dirs").c_str(), "re");
  if (!file) return Path();

  constexpr std::string_view kKey = "XDG_DOCUMENTS_DIR=\"";
  Path folder;
  for (char line[Path::kCapacity]; fgets(line, sizeof line, file);) {
    char* start = line + strspn(line, " \t");
    if (std::string_view(start).starts_with(kKey)) folder = parseUserDir(start + kKey.size(), home);
  }
  fclose(file);
  return folder;
}

}  // namespace

Path::Path(std::string_view start) {
  if (start.size() < sizeof text) start.copy(text, start.size());
}

Path Path::operator+(std::string_view rest) const {
  const size_t length = strlen(text);
  if (empty() || length + rest.size() >= sizeof text) return Path();
  Path joined = *this;
  rest.copy(joined.text + length, rest.size());
  return joined;
}

Path DocumentsFolder() {
  Path folder = pathFromEnvironment("XDG_DOCUMENTS_DIR");
  if (folder.empty()) {
    const Path home = homeFolder();
    folder = configuredDocumentsFolder(home);
    if (folder.empty()) folder = home + "/Documents";
  }
  CreateFolder(folder);
  return folder;
}

void CreateFolder(const Path& folder) {
  const std::string_view name = folder.c_str();
  for (size_t end = 1; end <= name.size(); ++end) {
    if (end == name.size() || name[end] == '/') mkdir(Path(name.substr(0, end)).c_str(), 0777);
  }
}

void OutputFile::create(const Path& path) {
  unlink(path.c_str());
  descriptor = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND | O_NOFOLLOW | O_CLOEXEC, 0666);
}

void OutputFile::write(std::string_view bytes) const {
  if (descriptor < 0) return;
  [[maybe_unused]] const ssize_t written = ::write(descriptor, bytes.data(), bytes.size());
}

}  // namespace vantrel
