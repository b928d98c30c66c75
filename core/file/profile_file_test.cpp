/*
 * Runs ProfileFile on real files in a test folder and checks what is on disk afterwards, whether
 * others can open the file and which messages came up. The prompts record the messages, so an
 * empty list means that the user saw none. Two tests fork a child that saves the same file, one to
 * compete with it and one to kill it midway.
 */
#include "core/file/profile_file.h"

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "core/base/testing/scripted_prompts.h"
#include "platform/base/host_text.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

class ProfileFileTest : public testing::Test {
 protected:
  TestFolder folder_;
  ScriptedPrompts prompts_;
  // Has to stay behind folder_, which its initializer uses.
  std::string path_ = folder_.Path("user/LARKMOOR.INI");
};

TEST_F(ProfileFileTest, KeepsTheFileToItself) {
  {
    ProfileFile file(path_);
    file.SetString("USER", "", "Name", "Fred");
    EXPECT_TRUE(file.Save());
    ProfileFile second;
    EXPECT_FALSE(second.Load(path_));
    ASSERT_EQ(prompts_.shown.size(), 1u);
    EXPECT_THAT(prompts_.shown[0].lines.back(), testing::StartsWith("File is in use.  This user"));
    // Settings whose Load failed must not reach the disk, or this name would replace Fred.
    second.SetString("USER", "", "Name", "Nobody");
    EXPECT_FALSE(second.Save());
    // No Save follows, so the destructor at the end of the block has to write this line.
    file.SetString("USER", "", "Last", "yes");
  }
  EXPECT_EQ(folder_.Read("user/LARKMOOR.INI"), "[USER]\r\nName=Fred\r\nLast=yes\r\n");
  EXPECT_FALSE(std::filesystem::exists(path_ + ".new"));
}

TEST_F(ProfileFileTest, SharesAFileThatIsClosedBetweenUses) {
  ProfileFile one(path_, ProfileFile::Access::kOpenForEachUse), other(path_, ProfileFile::Access::kOpenForEachUse);
  EXPECT_FALSE(one.Load(folder_.Path("missing"), ProfileFile::Access::kOpenForEachUse, ProfileFile::Missing::kFail));
  other.SetNumber("A", "", "n", 7);
  EXPECT_TRUE(other.Save());
  EXPECT_TRUE(one.Load(path_, ProfileFile::Access::kOpenForEachUse));
  EXPECT_EQ(one.GetNumber("A", "", "n", 0), 7u);
  EXPECT_TRUE(prompts_.shown.empty());
}

TEST_F(ProfileFileTest, WaitsForAnotherProgramThatSaves) {
  auto save_often = [this] {
    ProfileFile file(path_, ProfileFile::Access::kOpenForEachUse);
    bool done = true;
    for (int i = 0; i < 60; ++i) {
      file.SetNumber("A", "", "n", i);
      done = file.Save() && done;
    }
    return done && prompts_.shown.empty();
  };
  pid_t child = fork();
  // _exit runs no destructors or exit handlers, so the child doesn't tear down the fixture that
  // its parent still uses.
  if (child == 0) _exit(save_often() ? 0 : 1);
  EXPECT_TRUE(save_often());
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST_F(ProfileFileTest, KeepsLinksAndPermissions) {
  // The second name has a byte beyond ASCII. ProfileFile gets it as it is, the system calls get it
  // through ToHostPath.
  for (const std::string name : {"Zoe", "Zo\xEB"}) {
    const std::string real = ToHostPath(name), link = "link to " + name;
    folder_.Write(real, "[A]\nb=c\n");
    chmod(folder_.Path(real).c_str(), 0640);
    std::filesystem::create_symlink(folder_.Path(real), folder_.Path(ToHostPath(link)));
    ProfileFile file(folder_.Path(link));
    file.SetString("A", "", "b", "d");
    EXPECT_TRUE(file.Save());
    EXPECT_TRUE(std::filesystem::is_symlink(folder_.Path(ToHostPath(link)))) << real;
    EXPECT_EQ(folder_.Read(real), "[A]\r\nb=d\r\n");
    struct stat info {};
    EXPECT_EQ(stat(folder_.Path(real).c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 07777, 0640u);
  }
}

TEST_F(ProfileFileTest, LosesNothingOnAFullDisk) {
  ProfileFile file(path_);
  file.SetString("A", "", "old", "1");
  EXPECT_TRUE(file.Save());
  file.SetString("A", "", "long", std::string(100'000, 'x'));

  rlimit former{};
  getrlimit(RLIMIT_FSIZE, &former);
  // Passing the size limit raises SIGXFSZ, which would end the process. When it is ignored, the
  // write fails with an error instead.
  auto former_handler = std::signal(SIGXFSZ, SIG_IGN);
  // Only the soft limit sinks, since an ordinary process can't raise the hard one again.
  rlimit small{50'000, former.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  bool saved = file.Save();
  setrlimit(RLIMIT_FSIZE, &former);
  std::signal(SIGXFSZ, former_handler);

  EXPECT_FALSE(saved);
  EXPECT_FALSE(prompts_.shown.empty());
  EXPECT_EQ(folder_.Read("user/LARKMOOR.INI"), "[A]\r\nold=1\r\n");
  // The failed save must leave the settings changed, or this call would have nothing to write.
  EXPECT_TRUE(file.Save());
  EXPECT_EQ(folder_.Read("user/LARKMOOR.INI"), file.Format());
}

TEST_F(ProfileFileTest, SurvivesACrashAtAnyMoment) {
  auto value = [](char c) { return std::string(20'000, c); };
  {
    // Saved and released at the end of the block, so that the child can open the file.
    ProfileFile file(path_);
    file.SetString("A", "", "v", value('a'));
  }
  for (int round = 0; round < 25; ++round) {
    pid_t child = fork();
    if (child == 0) {
      ProfileFile file(path_);
      for (char c = 'b';; c = c == 'z' ? 'a' : char(c + 1)) {
        file.SetString("A", "", "v", value(c));
        file.Save();
      }
    }
    // Waits from 2 ms in the first round to 26 ms in the last, so that the kill hits different
    // steps.
    usleep(useconds_t(2000 + round * 1000));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    ProfileFile file(path_);
    std::string found = file.GetString("A", "", "v");
    // The first character tells which save was found, and all others must agree with it. An empty
    // value is compared with question marks and so fails too.
    ASSERT_EQ(found, value(found.empty() ? '?' : found[0])) << "round " << round;
  }
  EXPECT_TRUE(prompts_.shown.empty());
}

}  // namespace
}  // namespace core
