// The log. It is opened once per process, so each test logs in a new process of its own.
#include "effects/log.h"

#include <fstream>
#include <latch>
#include <regex>
#include <thread>

#include "tests/effects/published.h"
#include "tests/support/support.h"

namespace vantrel {
namespace {

constexpr char kOldText[] = "an earlier process's log";

class LogFile : public testing::Test {
 protected:
  // Runs `check` in a new process, in whose documents folder an old log lies.
  template <class Check>
  void inNewProcess(Check check) {
    // This style starts the test program afresh for the child, so no log is open there yet.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto run = [&] {
      std::filesystem::create_directories(path.parent_path());
      std::ofstream(path) << kOldText;
      check();
      std::filesystem::remove_all(documents);
      // Expectations that fail in the child reach the parent only through this exit code. _exit
      // runs no destructors, which is why the folder is removed by hand just before.
      _exit(HasFailure());
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
  }

  std::string text() const {
    std::ifstream file(path);
    return {std::istreambuf_iterator(file), {}};
  }

  // What follows the header.
  std::string messages() const {
    const std::string all = text();
    std::smatch header;
    // Month, day and time carry no leading zeros, as in 3/9 0:5:12. A header of another form
    // yields a text that matches no expected message.
    const std::regex pattern(R"(^={44}\n\d{4}/[1-9]\d?/[1-9]\d? (0|[1-9]\d?)(:(0|[1-9]\d?)){2}\n={44}\n\n)");
    return std::regex_search(all, header, pattern) ? header.suffix().str() : "no header";
  }

  // The variable must be set before the fixture is built, and must name a scratch folder, because
  // the whole folder is deleted after each check.
  const std::filesystem::path documents = getenv("XDG_DOCUMENTS_DIR");
  const std::filesystem::path path = documents / "Log Files/Vantrel.log";
  uint8_t pixel[4] = {};
};

TEST_F(LogFile, IsReplacedByTheFirstComplaint) {
  inNewProcess([&] {
    TestEffect gray(1036), red(1060);
    Vantrel_Proc(gray.handle, pixel, 1, 1);
    Vantrel_Proc(red.handle, nullptr, 1, 1);
    // A good frame logs nothing, nor does a null one given to 1060, so the old file is still
    // untouched.
    EXPECT_EQ(text(), kOldText);
    // Pointer and width are both bad, but only the pointer is reported.
    Vantrel_Proc(gray.handle, nullptr, 0, 5);
    Vantrel_Proc(gray.handle, pixel, 0, 5);
    EXPECT_EQ(messages(), " *** Gray Effect Src == NULL  *** Gray Effect Width = 0 Height =5");
  });
}

TEST_F(LogFile, NamesTheEffectThatComplains) {
  inNewProcess([&] {
    std::string expected;
    for (const PublishedEffect& effect : kPublishedEffects) {
      Vantrel_Proc(TestEffect(effect.id).handle, nullptr, 1, 1);
      // Effects without a log name are expected to add nothing.
      if (effect.logName) expected += std::string(" *** ") + effect.logName + " Effect Src == NULL ";
    }
    EXPECT_EQ(messages(), expected);
  });
}

TEST_F(LogFile, CutsLongMessages) {
  inNewProcess([&] {
    Log(LogWarning, "%s", std::string(5000, 'x').c_str());
    // The limit of 4094 characters applies to the message alone, and the prefix of five comes on
    // top.
    EXPECT_EQ(messages(), "  *  " + std::string(4094, 'x'));
  });
}

TEST_F(LogFile, OpensOnceForManyThreads) {
  inNewProcess([&] {
    // All eight threads wait for each other, so their first calls meet while the log is still
    // closed.
    std::latch start(8);
    std::vector<std::jthread> threads;
    std::string expected;
    for (int i = 0; i < 8; ++i) {
      threads.emplace_back([&] {
        start.arrive_and_wait();
        Log(LogInfo, "hello");
      });
      expected += "     hello";
    }
    // Clearing joins the threads, so every message is written before the file is read.
    threads.clear();
    EXPECT_EQ(messages(), expected);
  });
}

TEST_F(LogFile, ThatCannotBeMadeIsNotTriedAgain) {
  inNewProcess([&] {
    TestEffect gray(1036);
    // Nothing can be created below /dev/null, as it is not a folder.
    setenv("XDG_DOCUMENTS_DIR", "/dev/null/documents", 1);
    EXPECT_EQ(Vantrel_Proc(gray.handle, nullptr, 1, 1), -1);
    setenv("XDG_DOCUMENTS_DIR", documents.c_str(), 1);
    // The folder is reachable again, yet the old text must remain. The effect returns -1 whether
    // or not logging works.
    EXPECT_EQ(Vantrel_Proc(gray.handle, nullptr, 1, 1), -1);
    EXPECT_EQ(text(), kOldText);
  });
}

}  // namespace
}  // namespace vantrel
