#include "samples/provider/message_text.h"

#include <openssl/evp.h>

#include <random>

#include "core/base/text.h"

namespace samples {

std::vector<std::string> SplitAt(std::string_view text, char separator) {
  std::vector<std::string> pieces;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(separator), text.size());
    pieces.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return pieces;
}

std::string_view HeaderOf(std::string_view message) {
  const std::size_t end = message.find("\n\n");
  return end == message.npos ? message : message.substr(0, end + 1);
}

std::string_view BodyOf(std::string_view message) {
  return message.substr(std::min(HeaderOf(message).size() + 1, message.size()));
}

std::string HeaderValue(std::string_view message, std::string_view name) {
  std::string value;
  bool is_found = false;
  for (const std::string& line : SplitLines(HeaderOf(message))) {
    if (is_found && (line.empty() || !core::IsBlank(line[0]))) break;
    if (is_found) {
      value += line;
    } else if (core::StartsWithNoCase(line, std::string(name) + ":")) {
      value = line.substr(name.size() + 1);
      is_found = true;
    }
  }
  return std::string(core::Trim(value));
}

std::string NewSampleId() {
  std::random_device random;
  return "<" + std::to_string(random()) + "." + std::to_string(random()) + "@provider.example>";
}

std::string ToBase64(std::string_view bytes) {
  std::string text((bytes.size() + 2) / 3 * 4, '\0');
  EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), reinterpret_cast<const unsigned char*>(bytes.data()),
                  int(bytes.size()));
  return text;
}

}  // namespace samples
