// A small host: loads the library, runs every effect on a picture and writes a page that shows the results.
#include <dlfcn.h>

#include <array>
#include <fstream>
#include <iostream>
#include <map>
#include <stdexcept>
#include <string>

#include "examples/picture.h"
#include "vantrel.h"

namespace {

// The library's functions, looked up by name as a host with plug-ins does.
class Library {
  // Must stay the first member: the function pointers below are initialised in order of
  // declaration, and find reads it. It is never closed, so they stay valid until the process ends.
  void* handle;

 public:
  // dlopen searches the system's library folders for a name without a slash; an absolute path
  // makes it open the file given. A failure leaves the handle null, and the first lookup reports
  // it.
  explicit Library(const std::filesystem::path& path) : handle(dlopen(absolute(path).c_str(), RTLD_NOW)) {}

// EXPORT(Proc) declares a member Proc with the type of a pointer to Vantrel_Proc and looks up
// "Vantrel_Proc". decltype uses the declaration alone, so the host need not be linked with the
// library.
#define EXPORT(name) decltype(&Vantrel_##name) name = reinterpret_cast<decltype(name)>(find("Vantrel_" #name))
  EXPORT(AllEffectCount);
  EXPORT(EffectID);
  EXPORT(EffectName);
  EXPORT(NewInstance);
  EXPORT(SetEffectArgs);
  EXPORT(Proc);
  EXPORT(Destory);
#undef EXPORT

 private:
  // With a null handle dlsym is skipped, so dlerror still has the message of the failed dlopen.
  void* find(const char* name) const {
    void* function = handle ? dlsym(handle, name) : nullptr;
    if (!function) throw std::runtime_error(dlerror());
    return function;
  }
};

using Settings = std::array<int32_t, VANTREL_ARG_COUNT>;

// These effects show little or nothing until a host sets them. Wiener's defaults only blur: here it estimates the
// noise, and keeps the edges.
const std::map<int32_t, Settings> kSettings = {
    {1031, {100}},
    {1033, {100}},
    {1040, {20, 50, 80}},
    {1058, {5, 0, 0, 0}},
    {1071, {2, 0, 0, 0, 0, 1071}},
    {1072, {2, 0, 0, 0, 0, 1072}},
    {1073, {2, 0, 0, 0, 0, 1073}},
};

// Writes the page as it grows: the head on construction, then one figure for each picture added.
// HTML allows the closing tags of body and html to be left out.
class Page {
 public:
  explicit Page(const std::filesystem::path& folder) : folder(folder) {
    std::filesystem::create_directories(folder);
    // path() reads the member folder, which is set before this body runs. A failed open isn't
    // noticed here but at the first add.
    html.open(path());
    html << "<!doctype html>\n<meta charset=utf-8>\n<title>Vantrel</title>\n"
            "<style>body{font-family:sans-serif} figure{display:inline-block;margin:8px} img{width:480px}</style>\n"
            "<h1>Vantrel</h1>\n";
  }

  std::filesystem::path path() const { return folder / "index.html"; }

  // The stem becomes both a file name and an unquoted attribute, so it must not contain spaces.
  // "original" and the numeric ids meet that.
  void add(const std::string& stem, const std::string& caption, const Picture& picture) {
    const std::string file = stem + ".bmp";
    WriteBmp(folder / file, picture);
    html << "<figure><a href=" << file << "><img src=" << file << " alt=''></a><figcaption>" << caption
         << "</figcaption></figure>\n";
    // Stream errors persist, so this flush also catches a failed open or an earlier failed write.
    if (!html.flush()) throw std::runtime_error("can't write " + path().string());
  }

 private:
  std::filesystem::path folder;
  std::ofstream html;
};

// The frame is taken by value because the effect draws into it: each effect starts from the
// untouched original.
void showEffect(const Library& library, int32_t id, Picture frame, Page& page) {
  std::string caption = library.EffectName(id);
  VantrelEffect* effect = library.NewInstance(id);
  if (!effect) throw std::runtime_error(caption + " could not be created");
  // The arrays are full length, with zeros after the values given, and the caption lists those
  // zeros too.
  if (const auto settings = kSettings.find(id); settings != kSettings.end()) {
    library.SetEffectArgs(effect, settings->second.data());
    caption += ", set to";
    for (const int32_t value : settings->second) caption += ' ' + std::to_string(value);
  }
  const int32_t result = library.Proc(effect, frame.pixels.data(), frame.width, frame.height);
  // Destroyed before the result is looked at, so that the exception below can't leak the object.
  library.Destory(effect);
  if (result != 0) throw std::runtime_error(caption + " refused the frame");
  page.add(std::to_string(id), caption, frame);
}

}  // namespace

// The try covers the whole body, so a failure anywhere in it ends as one line on the error stream
// and exit code 1.
int main(int argc, char** argv) try {
  if (argc != 3 && argc != 4) throw std::runtime_error("usage: host libVantrel.so output-folder [picture.bmp]");
  const Library library(argv[1]);
  const Picture original = argc == 4 ? ReadBmp(argv[3]) : TestCard(640, 360);

  Page page(argv[2]);
  page.add("original", "Original", original);
  // An effect that fails ends the run; the figures added before it are already on the page.
  for (int32_t i = 0; i < library.AllEffectCount(); ++i) showEffect(library, library.EffectID(i), original, page);
  std::cout << "Open " << absolute(page.path()).string() << '\n';
} catch (const std::exception& error) {
  std::cerr << error.what() << '\n';
  return 1;
}
