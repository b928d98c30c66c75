// Makes the sample installation in a folder, or files to import into one.
#include <cstdio>
#include <cstdlib>

#include "samples/installation/sample_installation.h"

namespace {

constexpr char kUsage[] = R"(usage: sample_installation FOLDER
         makes the installation, for programs that run with XDG_CONFIG_HOME=FOLDER/config and
         XDG_DATA_HOME=FOLDER/data. They connect to the provider that runs in FOLDER/provider, if one does.
       sample_installation --mailbox FILE
       sample_installation --news FILE
         write the sample mail or news as a file to import.
)";

bool MakeInstallation(const std::filesystem::path& folder) {
  constexpr samples::ProviderPorts kWithoutProvider{1110, 1025, 1119};
  for (const auto& [variable, name] : {std::pair{"XDG_CONFIG_HOME", "config"}, {"XDG_DATA_HOME", "data"}}) {
    std::error_code error;
    std::filesystem::create_directories(folder / name, error);
    if (error || setenv(variable, (folder / name).c_str(), 1) != 0) return false;
  }
  const auto ports = samples::ProviderPorts::Read(folder / "provider");
  return samples::MakeSampleInstallation(ports.pop3 ? ports : kWithoutProvider);
}

}  // namespace

int main(int argc, char** argv) {
  const std::string_view first = argc > 1 ? argv[1] : "-";
  bool is_done = false;
  if (argc == 2 && !first.starts_with('-'))
    is_done = MakeInstallation(std::filesystem::absolute(first));
  else if (argc == 3 && first == "--mailbox")
    is_done = samples::WriteSampleMailbox(argv[2]);
  else if (argc == 3 && first == "--news")
    is_done = samples::WriteSampleNewsBatch(argv[2]);
  else
    return std::fputs(kUsage, stderr), 2;
  if (!is_done) std::fprintf(stderr, "sample_installation: %s could not be made\n", argv[argc - 1]);
  return is_done ? 0 : 1;
}
