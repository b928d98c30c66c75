// A folder for the files of one test, gone with the object.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

// Makes a new folder with a unique name under the system's temporary directory and removes it with
// all its contents in the destructor. The other methods take names relative to it and read or
// write whole files as raw bytes.
class TestFolder {
 public:
  TestFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "larkmoor-XXXXXX").string();
    // mkdtemp replaces the X's in name itself. If it fails, the path stays empty and the
    // destructor removes nothing.
    path_ = mkdtemp(name.data()) ? name : "";
  }
  // A copy would remove the same folder a second time, while the other object still uses it.
  TestFolder(const TestFolder&) = delete;
  ~TestFolder() {
    std::error_code error;
    if (!path_.empty()) std::filesystem::remove_all(path_, error);
  }

  const std::string& path() const { return path_; }
  std::string Path(std::string_view name) const { return path_ + "/" + std::string(name); }
  // A file that does not exist reads as an empty string, just like an empty one.
  std::string Read(std::string_view name) const {
    std::ifstream in(Path(name), std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
  }
  // Replaces what the file held before.
  void Write(std::string_view name, std::string_view bytes) const {
    std::ofstream(Path(name), std::ios::binary).write(bytes.data(), std::streamsize(bytes.size()));
  }

 private:
  std::string path_;
};
