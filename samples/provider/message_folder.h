// A folder of messages, one file each, named by rising numbers. Any thread may use it, and a test may put files in.
#pragma once

#include <filesystem>
#include <map>
#include <mutex>
#include <string>

namespace samples {

class MessageFolder {
 public:
  explicit MessageFolder(std::filesystem::path path);

  std::map<unsigned, std::string> Read() const;
  bool Add(std::string_view message);
  void Remove(unsigned number);

 private:
  const std::filesystem::path path_;
  mutable std::mutex mutex_;
  unsigned last_number_ = 0;
};

}  // namespace samples
