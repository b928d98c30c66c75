#include <fstream>

#include "samples/installation/sample_installation.h"
#include "samples/provider/message_text.h"
#include "samples/provider/sample_messages.h"

namespace samples {

bool WriteSampleMailbox(const std::filesystem::path& path) {
  std::ofstream file(path, std::ios::binary);
  for (const std::string& message : SampleMail()) {
    file << "From postmaster@provider.example Thu Jan  1 00:00:00 1998\n";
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
