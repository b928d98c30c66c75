/*
 * Tests loading, lookup, versions and texts against a real plugin, TestModule, which has to lie in
 * the plugins folder beside the test program.
 */
#include "platform/base/module.h"

#include <gtest/gtest.h>

#include "platform/base/file.h"
#include "platform/base/resources.h"

namespace {

using Function = int(int);

TEST(Module, LoadsByPlainNameOnly) {
  for (const char* name : {"TestModule", "testmodule.dll", "TESTMODULE.so"}) {
    HANDLE module = LoadLibrary(name);
    ASSERT_NE(module, nullptr) << name;
    EXPECT_TRUE(FreeLibrary(module));
    // The first call has taken the handle out of the table, so the second must fail.
    EXPECT_FALSE(FreeLibrary(module));
  }
  const std::string folder = GetModuleFileName().substr(0, GetModuleFileName().rfind('/'));
  // Paths, a wildcard, a system library, a bare ending and an empty name must all end in the same
  // error.
  for (const std::string& name :
       {folder + "/plugins/TestModule.so", std::string("../plugins/TestModule"), std::string("..\\TestModule"),
        std::string("Test*"), std::string("libc.so.6"), std::string(".dll"), std::string()}) {
    EXPECT_EQ(LoadLibrary(name), nullptr) << name;
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);
  }
}

TEST(Module, FindsFunctionsByNameAndNumber) {
  HANDLE module = LoadLibrary("TestModule");
  EXPECT_EQ(reinterpret_cast<Function*>(GetProcAddress(module, "Double"))(21), 42);
  EXPECT_EQ(reinterpret_cast<Function*>(GetProcAddress(module, 7))(3), 9);
  EXPECT_EQ(GetProcAddress(module, "Triple"), nullptr);
  EXPECT_EQ(GetLastError(), ERROR_PROC_NOT_FOUND);
  EXPECT_EQ(GetProcAddress(module, 3), nullptr);
  // The suffix picks the overload for numbers; a plain 0 would also fit a null name and be
  // ambiguous. The table's closing entry must not count as a match.
  EXPECT_EQ(GetProcAddress(module, 0u), nullptr);
  FreeLibrary(module);
}

TEST(Module, TellsItsVersion) {
  auto version = GetFileVersion("testmodule.dll");
  ASSERT_TRUE(version);
  EXPECT_EQ(version->ToString(), "1, 0, 20, 3");
  EXPECT_FALSE(GetFileVersion());  // this program has none
  EXPECT_FALSE(GetFileVersion("none.dll"));
}

TEST(Modules, CarryTextsOfTheirOwn) {
  constexpr unsigned kGreeting = 35000;
  const HANDLE module = LoadLibrary("TestModule");
  EXPECT_EQ(LoadString(module, kGreeting), "Hello from the module");
  EXPECT_EQ(LoadString(module, kGreeting + 1), "");
  // Loading a module must not add its texts to the program's own.
  EXPECT_FALSE(HasString(kGreeting));
  FreeLibrary(module);
}

}  // namespace
