#include <ctime>
#include <fstream>
#include <iomanip>

#include "samples/installation/sample_installation.h"
#include "samples/provider/message_text.h"
#include "samples/provider/sample_messages.h"

namespace samples {

bool WriteSampleMailbox(const std::filesystem::path& path) {
  std::ofstream file(path, std::ios::binary);
  // The import takes no message to have been sent later than it arrived.
  const std::time_t now = std::time(nullptr);
  std::tm arrival{};
  gmtime_r(&now, &arrival);
  for (const std::string& message : SampleMail()) {
    file << "From postmaster@provider.example " << std::put_time(&arrival, "%a %b %e %T %Y") << '\n';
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
