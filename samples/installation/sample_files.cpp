#include <ctime>
#include <fstream>
#include <iomanip>
#include <sstream>

#include "samples/installation/sample_installation.h"
#include "samples/provider/message_text.h"
#include "samples/provider/sample_messages.h"

namespace samples {

namespace {

std::tm DateOf(const std::string& message) {
  std::tm date{};
  for (const std::string& line : SplitLines(message))
    if (line.starts_with("Date:") && std::istringstream(line) >> std::get_time(&date, "Date: %a, %d %b %Y %T")) break;
  return date;
}

// The author's address, in angle brackets. Without a return path a message can't be rejected.
std::string ReturnPathOf(const std::string& message) {
  for (const std::string& line : SplitLines(message))
    if (line.starts_with("From:")) {
      const std::size_t bracket = line.find('<');
      return bracket != line.npos ? line.substr(bracket) : "<" + line.substr(line.find(' ') + 1) + ">";
    }
  return "<>";
}

}  // namespace

bool WriteSampleMailbox(const std::filesystem::path& path) {
  std::ofstream file(path, std::ios::binary);
  for (const std::string& message : SampleMail()) {
    const std::tm arrival = DateOf(message);  // The import takes this line's date for the message's.
    file << "From postmaster@provider.example " << std::put_time(&arrival, "%a %b %e %T %Y") << '\n';
    file << "Return-Path: " << ReturnPathOf(message) << '\n';
    for (const std::string& line : SplitLines(message)) file << (line.starts_with("From ") ? ">" : "") << line << '\n';
    file << '\n';
  }
  return file.flush().good();
}

bool WriteSampleNewsBatch(const std::filesystem::path& path) {
  std::ofstream file(path, std::ios::binary);
  for (const std::string& article : SampleArticles()) file << "#! rnews " << article.size() << '\n' << article;
  return file.flush().good();
}

}  // namespace samples
