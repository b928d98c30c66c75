// Turns lists of texts and pictures into source files.
//
//   pack program OUT.cpp LIST...   the texts and pictures of one program
//   pack module OUT.cpp LIST...    those that a module loaded at run time carries
//                                  (texts in the lists behind "--over" replace those of the same numbers)
//   pack names OUT.h LIST RANGES   the names of one list, as constants
//
// strings.txt:  number, tab, name, tab, text, with \n, \r, \t and \\ for those characters
// pictures.txt: number, tab, name, tab, name of a file beside the list
// In both, empty lines and lines that begin with # are skipped. A number may appear once in all texts and once in all
// pictures. ranges.txt says which folder may choose which numbers: first-last, tab, folders, with commas between them.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <sstream>
#include <string>
#include <vector>

namespace {

struct Entry {
  std::string name;
  std::string bytes;
  std::string from;
};
using Table = std::map<unsigned, Entry>;

[[noreturn]] void Fail(const std::string& what) {
  std::cerr << what << "\n";
  std::exit(1);
}

// Characters leave as Windows-1252, the one set that the programs' texts use; the lists are written in UTF-8.
std::string ToWindows1252(const std::string& text, const std::string& from) {
  static const std::map<unsigned, unsigned char> high{
      {0x20AC, 0x80}, {0x201A, 0x82}, {0x0192, 0x83}, {0x201E, 0x84}, {0x2026, 0x85}, {0x2020, 0x86}, {0x2021, 0x87},
      {0x02C6, 0x88}, {0x2030, 0x89}, {0x0160, 0x8A}, {0x2039, 0x8B}, {0x0152, 0x8C}, {0x017D, 0x8E}, {0x2018, 0x91},
      {0x2019, 0x92}, {0x201C, 0x93}, {0x201D, 0x94}, {0x2022, 0x95}, {0x2013, 0x96}, {0x2014, 0x97}, {0x02DC, 0x98},
      {0x2122, 0x99}, {0x0161, 0x9A}, {0x203A, 0x9B}, {0x0153, 0x9C}, {0x017E, 0x9E}, {0x0178, 0x9F}};
  std::string out;
  for (size_t i = 0; i < text.size();) {
    unsigned char lead = text[i++];
    if (lead < 0x80) {
      out += char(lead);
      continue;
    }
    int more = lead >= 0xE0 ? 2 : 1;
    unsigned code = lead & (more == 2 ? 0x0F : 0x1F);
    for (; more && i < text.size(); more--) code = code << 6 | (text[i++] & 0x3F);
    if (code >= 0xA0 && code <= 0xFF)
      out += char(code);
    else if (auto known = high.find(code); known != high.end())
      out += char(known->second);
    else
      Fail(from + ": a character that Windows-1252 lacks");
  }
  return out;
}

std::string Unescape(const std::string& text) {
  std::string out;
  for (size_t i = 0; i < text.size(); i++) {
    if (text[i] != '\\' || i + 1 == text.size()) {
      out += text[i];
      continue;
    }
    char next = text[++i];
    out += next == 'n' ? '\n' : next == 'r' ? '\r' : next == 't' ? '\t' : next;
  }
  return out;
}

std::string ReadWhole(const std::string& path) {
  std::ifstream in(path, std::ios::binary);
  if (!in) Fail("cannot read " + path);
  return {std::istreambuf_iterator<char>(in), {}};
}

void ReadList(const std::string& path, bool pictures, Table& table, std::string& inputs) {
  std::ifstream in(path);
  if (!in) Fail("cannot read " + path);
  std::string folder = path.substr(0, path.rfind('/') + 1);
  std::string line;
  for (int number = 1; std::getline(in, line); number++) {
    if (line.empty() || line[0] == '#') continue;
    std::string from = path + ":" + std::to_string(number);
    size_t tab = line.find('\t');
    char* end = nullptr;
    unsigned long id = std::strtoul(line.c_str(), &end, 10);
    const size_t name_end = line.find('\t', tab + 1);
    if (name_end == std::string::npos || end != line.c_str() + tab || id > 0xFFFF || line[tab + 1] != 'k')
      Fail(from + ": not a number, a name that begins with k, and a text, with tabs between them");
    std::string name = line.substr(tab + 1, name_end - tab - 1);
    std::string rest = line.substr(name_end + 1);
    if (pictures) inputs += " " + folder + rest;
    Entry entry{name, pictures ? ReadWhole(folder + rest) : ToWindows1252(Unescape(rest), from), from};
    auto [old, added] = table.emplace(unsigned(id), entry);
    if (!added) Fail(from + ": number " + std::to_string(id) + " is taken by " + old->second.from);
  }
}

void WriteTable(std::ofstream& out, const Table& table, const char* name) {
  for (const auto& [id, entry] : table) {
    out << "constexpr char k" << name << id << "[] = \"";
    for (unsigned char c : entry.bytes) {
      char text[8];
      bool plain = c >= ' ' && c < 0x7F && c != '"' && c != '\\' && c != '?';
      std::snprintf(text, sizeof text, plain ? "%c" : "\\%03o", c);
      out << text;
    }
    out << "\";\n";
  }
  out << "constexpr PackedEntry k" << name << "s[] = {\n";
  for (const auto& [id, entry] : table)
    out << "    {" << id << ", {k" << name << id << ", " << entry.bytes.size() << "}},\n";
  out << "    {0x10000, {}}};\n";
}

bool IsPictures(const std::string& path) { return path.ends_with("pictures.txt"); }

void CheckRanges(const Table& table, const std::string& list, const std::string& ranges) {
  std::ifstream in(ranges);
  if (!in) Fail("cannot read " + ranges);
  std::string line;
  for (int number = 1; std::getline(in, line); number++) {
    unsigned first = 0, last = 0;
    int folders = 0;
    if (std::sscanf(line.c_str(), "%u-%u %n", &first, &last, &folders) != 2) continue;
    bool is_own = false;
    std::istringstream names(line.substr(folders));
    for (std::string name; std::getline(names >> std::ws, name, ',');) is_own |= list.starts_with(name + "/");
    const auto taken = table.lower_bound(first);
    if (!is_own && taken != table.end() && taken->first <= last)
      Fail(taken->second.from + ": " + std::to_string(taken->first) + " belongs to " + line.substr(folders) + " (" +
           ranges + ":" + std::to_string(number) + ")");
  }
}

// A header that hasn't changed keeps its date, so that nothing is compiled again for a reworded text.
bool WriteNames(const std::string& target, const std::string& list, const std::string& ranges) {
  Table table;
  std::string inputs;
  ReadList(list, IsPictures(list), table, inputs);
  CheckRanges(table, list, ranges);
  std::string header = std::string("#pragma once\nnamespace ") + (IsPictures(list) ? "picture" : "text") + " {\n";
  for (const auto& [id, entry] : table)
    header += "constexpr unsigned " + entry.name + " = " + std::to_string(id) + ";\n";
  header += "}\n";
  if (std::filesystem::exists(target) && ReadWhole(target) == header) return true;
  std::filesystem::create_directories(std::filesystem::path(target).parent_path());
  return (std::ofstream(target) << header).flush().good();
}

enum class Carrier { kProgram, kModule };

bool WritePacked(const std::string& target, const std::vector<std::string>& lists, Carrier carrier) {
  std::string inputs;
  Table texts, pictures, replacements;
  Table* text_table = &texts;
  for (const std::string& list : lists) {
    if (list == "--over")
      text_table = &replacements;
    else
      ReadList(list, IsPictures(list), IsPictures(list) ? pictures : *text_table, inputs);
  }
  for (const auto& [id, entry] : replacements) texts[id] = entry;
  std::ofstream out(target);
  out << "#include \"platform/base/resources.h\"\nnamespace {\n";
  WriteTable(out, texts, "Text");
  WriteTable(out, pictures, "Picture");
  const std::string tables =
      "{kTexts, " + std::to_string(texts.size()) + "}, {kPictures, " + std::to_string(pictures.size()) + "}";
  if (carrier == Carrier::kProgram)
    out << "const bool kAdded = AddPackedResources(" << tables << ");\n}\n";
  else
    out << "}\nextern \"C\" [[gnu::visibility(\"default\")]] const PackedResources module_resources{" << tables
        << "};\n";
  std::ofstream(target + ".d") << target << ":" << inputs << "\n";
  return out.flush().good();
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 4) Fail("usage: pack program|module|names OUT LIST...");
  const std::string job = arguments[1], target = arguments[2];
  const std::vector<std::string> lists(arguments + 3, arguments + count);
  if (job == "names" && lists.size() != 2) Fail("usage: pack names OUT.h LIST RANGES");
  const bool written = job == "names"
                           ? WriteNames(target, lists[0], lists[1])
                           : WritePacked(target, lists, job == "module" ? Carrier::kModule : Carrier::kProgram);
  return written ? 0 : 1;
}
