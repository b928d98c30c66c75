#include "samples/provider/message_folder.h"

#include <fstream>

#include "core/base/text.h"

namespace samples {

MessageFolder::MessageFolder(std::filesystem::path path) : path_(std::move(path)) {
  std::error_code ignored;
  std::filesystem::create_directories(path_, ignored);
  if (const auto messages = Read(); !messages.empty()) last_number_ = messages.rbegin()->first;
}

std::map<unsigned, std::string> MessageFolder::Read() const {
  std::lock_guard guard(mutex_);
  std::map<unsigned, std::string> messages;
  std::error_code ignored;
  for (const auto& entry : std::filesystem::directory_iterator(path_, ignored)) {
    if (const auto number = core::ParseWholeNumber(entry.path().filename().string())) {
      std::ifstream file(entry.path(), std::ios::binary);
      messages[*number].assign(std::istreambuf_iterator<char>(file), {});
    }
  }
  return messages;
}

// The file appears under its number only when it is whole.
bool MessageFolder::Add(std::string_view message) {
  std::lock_guard guard(mutex_);
  if (!(std::ofstream(path_ / "new", std::ios::binary) << message).flush()) return false;
  std::error_code error;
  do ++last_number_;
  while (std::filesystem::exists(path_ / std::to_string(last_number_), error));
  std::filesystem::rename(path_ / "new", path_ / std::to_string(last_number_), error);
  return !error;
}

void MessageFolder::Remove(unsigned number) {
  std::lock_guard guard(mutex_);
  std::error_code ignored;
  std::filesystem::remove(path_ / std::to_string(number), ignored);
}

}  // namespace samples
