#include "platform/base/private_profile.h"

#include "platform/base/letters.h"
#include "platform/base/whole_file.h"

namespace {

constexpr std::size_t kNowhere = std::string_view::npos;
constexpr std::string_view kLineEnd = "\r\n";

std::string_view Trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r";
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

// Parts of the file's text; each is null when it isn't there.
struct Place {
  std::string_view value;      // of the key
  std::string_view last_line;  // of the section, as far as it was read
};

Place Find(std::string_view text, std::string_view section, std::string_view key) {
  Place place;
  while (!text.empty()) {
    const std::size_t length = std::min(text.find('\n'), text.size());
    const std::string_view line = Trimmed(text.substr(0, length));
    text.remove_prefix(std::min(length + 1, text.size()));
    if (line.starts_with('[')) {
      if (place.last_line.data()) break;
      if (CompareNoCase(Trimmed(line.substr(1, line.rfind(']') - 1)), section) == 0) place.last_line = line;
    } else if (place.last_line.data() && !line.empty()) {
      place.last_line = line;
      const std::size_t equals = line.find('=');
      if (equals != kNowhere && CompareNoCase(Trimmed(line.substr(0, equals)), key) == 0)
        return {Trimmed(line.substr(equals + 1)), line};
    }
  }
  return place;
}

}  // namespace

std::string GetPrivateProfileString(std::string_view section, std::string_view key, std::string_view otherwise,
                                    const std::string& file) {
  const std::string text = ReadFileIfThere(file).value_or("");
  const std::string_view value = Find(text, section, key).value;
  return std::string(value.data() ? value : otherwise);
}

bool WritePrivateProfileString(std::string_view section, std::string_view key, std::string_view value,
                               const std::string& file) {
  std::optional<std::string> text = ReadFileIfThere(file);
  if (!text || value.find_first_of(kLineEnd) != kNowhere) return false;
  const Place place = Find(*text, section, key);
  const std::string line = std::string(kLineEnd).append(key).append("=").append(value);
  if (place.value.data()) {
    text->replace(std::size_t(place.value.data() - text->data()), place.value.size(), value);
  } else if (place.last_line.data()) {
    text->insert(std::size_t(place.last_line.data() - text->data()) + place.last_line.size(), line);
  } else {
    if (!text->empty()) text->append(kLineEnd);
    text->append("[").append(section).append("]").append(line).append(kLineEnd);
  }
  return ReplacePrivateFile(file, *text);
}
