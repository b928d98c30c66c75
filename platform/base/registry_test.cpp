#include "platform/base/registry.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/base/file.h"
#include "testkit/processes.h"

namespace {

std::string TextAt(HKEY key, std::string_view name) {
  RegValue value;
  DWORD error = RegQueryValueEx(key, name, &value);
  return error == ERROR_SUCCESS ? value.data : "error " + std::to_string(error);
}

HKEY Make(HKEY parent, std::string_view path) {
  HKEY key = nullptr;
  EXPECT_EQ(RegCreateKeyEx(parent, path, KEY_ALL_ACCESS, &key), ERROR_SUCCESS);
  return key;
}

std::string FileText(const std::string& path) {
  std::ifstream file(path);
  std::stringstream text;
  text << file.rdbuf();
  return text.str();
}

class RegistryTest : public testing::Test {
 protected:
  void TearDown() override {
    RegDeleteKey(HKEY_LOCAL_MACHINE, "SOFTWARE");
    RegDeleteKey(HKEY_CURRENT_USER, "Software");
    RegFlushKey(HKEY_CURRENT_USER);
  }
  const std::string file_ = GetTempPath() + "registry" + std::to_string(getpid()) + ".reg";
};

TEST_F(RegistryTest, KeepsTypesAndOrder) {
  HKEY key = Make(HKEY_CURRENT_USER, "Software\\Club");
  const std::string bytes("\0\1\xFF", 3);
  EXPECT_EQ(RegSetValueEx(key, "Zoe", REG_SZ, std::string_view("text", 5)), ERROR_SUCCESS);
  EXPECT_EQ(RegSetDword(key, "amount", 0x80000001), ERROR_SUCCESS);
  EXPECT_EQ(RegSetValueEx(key, "Raw", REG_BINARY, bytes), ERROR_SUCCESS);
  EXPECT_EQ(RegSetValueEx(key, "ZOE", REG_EXPAND_SZ, "%TEMP%"), ERROR_SUCCESS);  // keeps its place
  std::string seen;
  RegValue value;
  DWORD index = 0;
  while (RegEnumValue(key, index, &value) == ERROR_SUCCESS) {
    seen += value.name + std::to_string(value.type) + " ";
    ++index;
  }
  EXPECT_EQ(seen, "Zoe2 amount4 Raw3 ");
  EXPECT_EQ(RegEnumValue(key, index, &value), ERROR_NO_MORE_ITEMS);
  EXPECT_EQ(TextAt(key, "raw"), bytes);
  EXPECT_EQ(TextAt(key, "amount"), std::string("\1\0\0\x80", 4));
  EXPECT_EQ(RegDeleteValue(key, "RAW"), ERROR_SUCCESS);
  EXPECT_EQ(TextAt(key, "Raw"), "error 2");

  HKEY reader = nullptr;
  EXPECT_EQ(RegOpenKeyEx(HKEY_CURRENT_USER, "software\\club\\", KEY_READ, &reader), ERROR_SUCCESS);
  EXPECT_EQ(RegSetDword(reader, "amount", 1), ERROR_ACCESS_DENIED);
  EXPECT_EQ(RegOpenKeyEx(reader, "none", KEY_READ, &key), ERROR_FILE_NOT_FOUND);
  EXPECT_EQ(RegDeleteKey(HKEY_CURRENT_USER, "Software"), ERROR_SUCCESS);
  EXPECT_EQ(RegEnumValue(reader, 0, &value), ERROR_FILE_NOT_FOUND);
  EXPECT_EQ(RegCloseKey(reader), ERROR_SUCCESS);
  EXPECT_EQ(RegCloseKey(reader), ERROR_INVALID_HANDLE);
}

TEST_F(RegistryTest, ProgramsAddToEachOther) {
  HKEY mine = Make(HKEY_LOCAL_MACHINE, "SOFTWARE\\Shared");
  EXPECT_EQ(RegSetValueEx(mine, "first", REG_SZ, "1"), ERROR_SUCCESS);  // not yet closed
  EXPECT_EQ(InChild([] {
              HKEY key = Make(HKEY_LOCAL_MACHINE, "SOFTWARE\\Shared\\Below");
              bool set = RegSetValueEx(key, "second", REG_SZ, "2") == ERROR_SUCCESS;
              return int(set && RegCloseKey(key) == ERROR_SUCCESS);
            }),
            1);
  EXPECT_EQ(RegCloseKey(mine), ERROR_SUCCESS);
  EXPECT_EQ(InChild([] {
              HKEY key = Make(HKEY_LOCAL_MACHINE, "SOFTWARE\\Shared");
              return int(TextAt(key, "first") == "1" && TextAt(Make(key, "Below"), "second") == "2");
            }),
            1);
}

TEST_F(RegistryTest, ImportReadsWhatTheRegistryWrote) {
  HKEY key = Make(HKEY_LOCAL_MACHINE, "SOFTWARE\\Maker\\Product");
  const std::vector<RegValue> values{
      {"", REG_SZ, "default"},
      {"a \"quoted\" \\ name", REG_SZ, "C:\\x \"y\""},
      {"lines", REG_SZ, "one\r\ntwo"},
      {"long", REG_BINARY, std::string(100, '\xA5')},
      {"path", REG_EXPAND_SZ, "%TEMP%"},
      {"none", REG_BINARY, ""},
      {"list", REG_MULTI_SZ, std::string("a\0b\0\0", 5)},
  };
  for (const RegValue& value : values) EXPECT_EQ(RegSetValueEx(key, value.name, value.type, value.data), ERROR_SUCCESS);
  EXPECT_EQ(RegSetDword(key, "number", 42), ERROR_SUCCESS);
  EXPECT_EQ(RegFlushKey(key), ERROR_SUCCESS);
  std::filesystem::copy_file(GetConfigFolder() + "/registry.reg", file_);
  const std::string text = FileText(file_);
  EXPECT_TRUE(text.starts_with("REGEDIT4\r\n\r\n["));
  EXPECT_NE(text.find("\r\n[HKEY_LOCAL_MACHINE\\SOFTWARE\\Maker\\Product]\r\n@=\"default\"\r\n"), std::string::npos);
  EXPECT_NE(text.find("\r\n\"number\"=dword:0000002a\r\n"), std::string::npos);

  EXPECT_EQ(RegDeleteKey(HKEY_LOCAL_MACHINE, "SOFTWARE\\Maker"), ERROR_SUCCESS);
  EXPECT_EQ(ImportRegistry(file_), ERROR_SUCCESS);
  for (const RegValue& value : values) {
    RegValue back;
    EXPECT_EQ(RegQueryValueEx(key, value.name, &back), ERROR_SUCCESS) << value.name;
    EXPECT_EQ(back.type, value.type) << value.name;
    EXPECT_EQ(back.data, value.data) << value.name;
  }
  std::filesystem::remove(file_);
}

TEST_F(RegistryTest, ImportIsWholeOrNothing) {
  HKEY key = Make(HKEY_CURRENT_USER, "Software\\Club");
  EXPECT_EQ(RegSetValueEx(key, "old", REG_SZ, "x"), ERROR_SUCCESS);
  auto import = [&](const std::string& text) {
    std::ofstream(file_) << text;
    return ImportRegistry(file_);
  };
  const std::string section = "[HKEY_CURRENT_USER\\Software\\Club]\n";
  for (const std::string& bad : {std::string("hello"), "REGEDIT4\n" + section + "\"new\"=\"x\"\n\"more\"=hex:0g",
                                 "REGEDIT4\n" + section + "\"new\"=\"x\"\nrubbish",
                                 "REGEDIT4\n" + section + "\"new\"=\"x\"\n[HKEY_ELSEWHERE\\x]"}) {
    EXPECT_EQ(import(bad), ERROR_INVALID_DATA) << bad;
    EXPECT_EQ(TextAt(key, "new"), "error 2");
  }
  EXPECT_EQ(
      import("REGEDIT4\n; comment\n" + section + "\"old\"=-\n\"new\"=hex:01,\\\n  02\n[-HKEY_CURRENT_USER\\None]"),
      ERROR_SUCCESS);
  EXPECT_EQ(TextAt(key, "old"), "error 2");
  EXPECT_EQ(TextAt(key, "new"), "\1\2");
  EXPECT_EQ(ImportRegistry(file_ + "x"), ERROR_FILE_NOT_FOUND);
  std::filesystem::remove(file_);
}

TEST_F(RegistryTest, AnEditedFileIsNotLost) {
  const std::string stored = GetConfigFolder() + "/registry.reg";
  std::ofstream(stored) << "REGEDIT4\n[HKEY_CURRENT_USER\\Software\\Club]\n\"kept\"=\"1\"\nmy own notes\n";
  HKEY key = Make(HKEY_CURRENT_USER, "Software\\Club");
  EXPECT_EQ(TextAt(key, "kept"), "1");
  EXPECT_EQ(RegSetValueEx(key, "new", REG_SZ, "2"), ERROR_SUCCESS);
  EXPECT_EQ(RegCloseKey(key), ERROR_SUCCESS);
  EXPECT_NE(FileText(stored + ".damaged").find("my own notes"), std::string::npos);
}

TEST_F(RegistryTest, SchemesOpenWithTheDesktop) {
  HKEY scheme = nullptr, command = nullptr;
  EXPECT_EQ(RegOpenKeyEx(HKEY_CLASSES_ROOT, "http", KEY_READ, &scheme), ERROR_SUCCESS);
  EXPECT_EQ(RegOpenKeyEx(scheme, "shell\\open\\command", KEY_READ, &command), ERROR_SUCCESS);
  RegValue value;
  EXPECT_EQ(RegEnumValue(command, 0, &value), ERROR_SUCCESS);
  EXPECT_EQ(value.data, "xdg-open %1");
  EXPECT_EQ(RegOpenKeyEx(HKEY_CLASSES_ROOT, ".txt", KEY_READ, &scheme), ERROR_FILE_NOT_FOUND);
  EXPECT_EQ(RegOpenKeyEx(HKEY_CLASSES_ROOT, "CLSID\\{0}", KEY_READ, &scheme), ERROR_FILE_NOT_FOUND);

  HKEY stored = Make(HKEY_LOCAL_MACHINE, "software\\classes\\http\\shell\\open\\command");
  EXPECT_EQ(RegSetValueEx(stored, "", REG_SZ, "viewer"), ERROR_SUCCESS);
  EXPECT_EQ(TextAt(command, ""), "viewer");
}

}  // namespace
