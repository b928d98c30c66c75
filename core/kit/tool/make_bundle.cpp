// Makes a bundle from text files, for the build.
//
//   make_bundle OUT TITLE LIST DEPFILE
//
// The list has a line for each entry: identity, tab, date as 1999-03-04, tab, name of a file beside the list. Lists
// and texts are written in UTF-8; the bundle holds Windows-1252 with CR LF.
#include <sys/stat.h>

#include <cstdio>
#include <fstream>

#include "core/base/text.h"
#include "core/file/line_file.h"
#include "core/file/path_names.h"
#include "core/kit/bundle_file.h"
#include "platform/base/host_text.h"

namespace {

std::string ReadText(const std::string& path) {
  std::string text;
  core::LineFile file(path);
  while (file.NextLine()) text += file.line() + "\r\n";
  if (file.failed() || !Windows1252FromUtf8(text, &text)) {
    std::fprintf(stderr, "%s: not a text in UTF-8 that Windows-1252 can hold\n", path.c_str());
    std::exit(1);
  }
  return text;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 5) return std::fputs("usage: make_bundle OUT TITLE LIST DEPFILE\n", stderr), 1;
  const std::string out = arguments[1], list = arguments[3];
  std::string lines = ReadText(list), inputs;
  std::vector<core::BundleSource> sources;
  while (!lines.empty()) {
    std::string line = core::CutToken(lines, '\n');
    core::StringDropRight(line, 1);
    if (line.empty() || line.starts_with('#')) continue;
    core::BundleEntry entry;
    entry.identity = core::CutToken(line, '\t');
    std::string date = core::CutToken(line, '\t');
    int year = int(core::ParseNumber(core::CutToken(date, '-'))),
        month = int(core::ParseNumber(core::CutToken(date, '-')));
    entry.time = core::TimeValue::FromFields(year, month, int(core::ParseNumber(date)), 0, 0, 0);
    entry.file_name = core::SplitPath(line).base + "." + core::SplitPath(line).extension;
    std::string path = core::SplitPath(list).folder + line;
    if (!entry.time.IsSet() || line.empty())
      return std::fprintf(stderr, "%s: %s lacks its date or file\n", list.c_str(), entry.identity.c_str()), 1;
    sources.push_back({entry, ReadText(path)});
    inputs += " " + path;
  }
  std::ofstream(arguments[4]) << out << ":" << inputs << "\n";
  if (!core::WriteBundle(out, arguments[2], std::move(sources))) return 1;
  // New files are private to their owner, but a bundle is read by everyone who runs the program beside it.
  return chmod(out.c_str(), S_IRUSR | S_IWUSR | S_IRGRP | S_IROTH) != 0;
}
