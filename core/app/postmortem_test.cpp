/*
 * Crashes child processes on purpose and checks the reports they leave behind. ReportOf installs
 * the handler in a child with this very test program as the reporting command, so the crash starts
 * PostmortemReporter.DISABLED_Run, which adds to the file. The parent then polls that file.
 * WrapsComments needs no child and tests the line breaking directly.
 */
#include "core/app/postmortem.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <csignal>
#include <thread>

#include "platform/base/file.h"
#include "testkit/processes.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// What the crashed programs of these tests start; no test of its own.
TEST(PostmortemReporter, DISABLED_Run) {
  EXPECT_EQ(RunPostmortem([](const std::string& fault, const std::string&) { return "I read mail.\n" + fault; }), 0);
}

class PostmortemTest : public testing::Test {
 protected:
  // Runs that in a process of its own, and waits for the report of its crash.
  std::string ReportOf(const std::function<void()>& crash, int generations = 10) {
    std::string former = folder_.Read("PROBLEM.TXT");
    // An exception that leaves crash(), as with throw 5, meets this noexcept and becomes
    // std::terminate, so nothing further out can catch it.
    int status = InChild([&]() noexcept {
      InstallPostmortem({folder_.Path("PROBLEM.TXT"), {"Program : 1.0"}, generations},
                        {GetModuleFileName(), "--gtest_also_run_disabled_tests",
                         "--gtest_filter=PostmortemReporter.DISABLED_Run", "--gtest_brief=1"});
      crash();
      return 0;
    });
    EXPECT_EQ(status, 1);
    for (int i = 0; i < 1000; ++i) {
      std::string report = folder_.Read("PROBLEM.TXT");
      // Another process writes the file, so a change alone does not show that the report is
      // finished. Only the text before the first "\r\n@" is searched, since an older report below
      // may hold a "TERMINATING!" of its own.
      if (report != former && report.substr(0, report.find("\r\n@")).find("TERMINATING!") != report.npos) return report;
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return "no report";
  }
  TestFolder folder_;
};

TEST_F(PostmortemTest, ReportsACrash) {
  std::string report = ReportOf([] {
    volatile std::uintptr_t nowhere = 16;
    *reinterpret_cast<volatile int*>(nowhere) = 5;
  });
  EXPECT_THAT(report, HasSubstr("\r\nProgram : 1.0\r\naccess violation at pc="));
  EXPECT_THAT(report, HasSubstr("A 'access violation' fault occurred at: " + GetModuleFileName() + " 000"));
  EXPECT_THAT(report, HasSubstr("Stack frame 3 (" + GetModuleFileName()));
  EXPECT_THAT(report, HasSubstr("> I read mail.\r\n> A 'access violation'"));
  struct stat info {};
  EXPECT_EQ(stat(folder_.Path("PROBLEM.TXT").c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0600u);
}

TEST_F(PostmortemTest, KeepsTheLatestReports) {
  ReportOf([] { FailProgram("first"); }, 2);
  ReportOf([] { FailProgram("second"); }, 2);
  // With two reports to keep, this third crash pushes out "first".
  std::string report = ReportOf([] { throw 5; }, 2);
  EXPECT_THAT(report, HasSubstr("unhandled exception at pc="));
  EXPECT_THAT(report, HasSubstr("second at pc="));
  EXPECT_THAT(report, testing::Not(HasSubstr("first at pc=")));
}

int Deeper(volatile int* from) {
  // Each call takes 4000 bytes with 4-byte ints, and the volatile read of here[999] after the
  // inner call keeps the recursion from becoming a loop.
  volatile int here[1000];
  here[0] = *from + 1;
  return here[0] > 0 ? Deeper(here) + here[999] : 0;
}

TEST_F(PostmortemTest, SurvivesAFullStack) {
  volatile int start = 0;
  EXPECT_THAT(ReportOf([&] { Deeper(&start); }), HasSubstr("access violation at pc="));
}

TEST(Postmortem, WrapsComments) {
  std::string words = "word word word word word word word word word word word word word ";  // 65
  EXPECT_THAT(WrapComments("a\r\n\r\nb\nc"), ElementsAre("a", "", "b", "c"));
  // The 65 characters and "longer" make 71, over the width of 69, so the line breaks before that
  // word and loses its last space.
  EXPECT_THAT(WrapComments(words + "longer end"), ElementsAre(words.substr(0, 64), "longer end"));
  EXPECT_THAT(WrapComments(std::string(100, 'x')), ElementsAre(std::string(69, 'x'), std::string(31, 'x')));
  EXPECT_THAT(WrapComments(""), ElementsAre());
}

}  // namespace
}  // namespace core
