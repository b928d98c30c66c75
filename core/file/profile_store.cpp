/*
 * Keeps settings as a list of sections in file order, each with its lines stored ready to write as
 * "key=value". Lookups walk that list and ignore case. Keys, values and sub keys pass through
 * Clean before they are stored, and keys and sub keys also before they are looked up, so both
 * sides compare in the same form. The typed getters and setters convert to and from text and rest
 * on GetString and SetString. Parse appends to the list and Format writes it out, and since a
 * change is detected by comparing Format's text, the order of sections and lines counts as
 * content.
 */
#include "core/file/profile_store.h"

#include <algorithm>

#include "core/base/text.h"

namespace core {
namespace {

// Returns the text as it will be read back from the file.
std::string Clean(std::string_view text, Blanks blanks) {
  std::string clean(text);
  // Parse stops at 0x1A, ends a line at \n or \0 and drops \r, so none of them may get into a
  // stored line.
  for (char& c : clean)
    if (c == '\r' || c == '\n' || c == '\0' || c == 0x1A) c = ' ';
  // Comes after the replacement, so that blanks made from line ends at the edges are trimmed too.
  CollapseBlanks(clean, blanks);
  return clean;
}

// The "=" belongs to the result, so that a search for "Name" doesn't find "Names=x". It also means
// that the string is never empty, even for an empty key.
std::string KeyStart(std::string_view key) {
  std::string start = Clean(key, Blanks::kSingle) + "=";
  if (start[0] == '[') start[0] = '(';  // or it would open a section
  return start;
}

// The returned function refers to key_start, which has to outlive it; don't pass a temporary.
auto HasKey(const std::string& key_start) {
  return [&key_start](const std::string& line) { return StartsWithNoCase(line, key_start); };
}

}  // namespace

// Returns the first match if a file has the same section twice. An empty sub key finds just a
// section without one. The pointer is good only until sections are added, removed or moved.
const ProfileStore::Section* ProfileStore::Find(std::string_view section, std::string_view sub) const {
  std::string clean = Clean(sub, Blanks::kSingle);
  auto found = std::ranges::find_if(
      sections_, [&](const Section& s) { return EqualsNoCase(s.name, section) && EqualsNoCase(s.sub, clean); });
  return found == sections_.end() ? nullptr : &*found;
}

ProfileStore::Section& ProfileStore::FindOrAdd(std::string_view section, std::string_view sub) {
  if (Section* found = Find(section, sub)) return *found;
  return sections_.emplace_back(ToUpper(section), Clean(sub, Blanks::kSingle), std::vector<std::string>());
}

// True for a section without lines as well, though Format leaves that out.
bool ProfileStore::FindSection(std::string_view section, std::string_view sub) const { return Find(section, sub); }

std::vector<std::string> ProfileStore::SubKeys(std::string_view section) const {
  std::vector<std::string> subs;
  for (const Section& s : sections_)
    if (EqualsNoCase(s.name, section) && !s.sub.empty()) subs.push_back(s.sub);
  return subs;
}

std::vector<ProfileStore::SectionName> ProfileStore::SectionNames() const {
  std::vector<SectionName> names;
  for (const Section& section : sections_) names.push_back({section.name, section.sub});
  return names;
}

void ProfileStore::RemoveSection(std::string_view section, std::string_view sub) {
  // The pointer's distance from the start of the array gives the index to erase.
  if (Section* found = Find(section, sub)) sections_.erase(sections_.begin() + (found - sections_.data()));
}

void ProfileStore::RenameSection(std::string_view section, std::string_view old_sub, std::string_view new_sub) {
  // This comparison is exact, so a change of case alone is carried out. With equal names nothing
  // happens, and no section is added.
  if (old_sub != new_sub) FindOrAdd(section, old_sub).sub = Clean(new_sub, Blanks::kSingle);
}

void ProfileStore::MoveSectionToEnd(std::string_view section, std::string_view sub) {
  // Moves the section behind all others and keeps their order: of A B C D, moving B leaves A C D
  // B.
  if (Section* found = Find(section, sub)) std::rotate(found, found + 1, sections_.data() + sections_.size());
}

// Empties each matching section, not just the first, but leaves it in the list at its place.
void ProfileStore::ClearSection(std::string_view section, std::string_view sub) {
  std::string clean = Clean(sub, Blanks::kSingle);
  for (Section& s : sections_)
    if (EqualsNoCase(s.name, section) && (clean.empty() || EqualsNoCase(s.sub, clean))) s.lines.clear();
}

void ProfileStore::Clear() { sections_.clear(); }

std::string ProfileStore::GetString(std::string_view section, std::string_view sub, std::string_view key) const {
  std::vector<std::string> values = GetValues(section, sub, key);
  return values.empty() ? "" : values[0];
}

bool ProfileStore::GetBool(std::string_view section, std::string_view sub, std::string_view key,
                           bool default_value) const {
  std::string value = GetString(section, sub, key);
  // A missing and an empty value both give the default. Other text than YES is false, even if the
  // default is true.
  return value.empty() ? default_value : EqualsNoCase(value, "YES");
}

std::uint32_t ProfileStore::GetNumber(std::string_view section, std::string_view sub, std::string_view key,
                                      std::uint32_t default_value) const {
  std::string value = GetString(section, sub, key);
  return value.empty() ? default_value : ParseNumber(value, 0);
}

std::vector<std::string> ProfileStore::GetValues(std::string_view section, std::string_view sub,
                                                 std::string_view key) const {
  std::string key_start = KeyStart(key);
  std::vector<std::string> values;
  if (const Section* found = Find(section, sub))
    for (const std::string& line : found->lines)
      if (HasKey(key_start)(line)) values.push_back(line.substr(key_start.size()));
  return values;
}

std::vector<std::string> ProfileStore::GetLines(std::string_view section, std::string_view sub) const {
  const Section* found = Find(section, sub);
  return found ? found->lines : std::vector<std::string>();
}

void ProfileStore::SetString(std::string_view section, std::string_view sub, std::string_view key,
                             std::string_view value) {
  std::string key_start = KeyStart(key), clean = Clean(value, Blanks::kTrim);
  // Tested after cleaning, so a value of nothing but blanks or line ends deletes too. It comes
  // before FindOrAdd, so that deleting never creates a section.
  if (clean.empty()) return DeleteKey(section, sub, key);
  std::vector<std::string>& lines = FindOrAdd(section, sub).lines;
  auto is_same = [&](const std::string& line) {
    return HasKey(key_start)(line) && line.substr(key_start.size()) == clean;
  };
  // A key that already has just this value keeps its place and spelling, so the store doesn't
  // count as changed. With k=1 and k=2, setting k to 1 goes on and leaves a single k=1.
  if (std::ranges::count_if(lines, HasKey(key_start)) == 1 && std::ranges::any_of(lines, is_same)) return;
  std::erase_if(lines, HasKey(key_start));
  lines.push_back(key_start + clean);
}

void ProfileStore::SetBool(std::string_view section, std::string_view sub, std::string_view key, bool value) {
  SetString(section, sub, key, value ? "YES" : "NO");
}

void ProfileStore::SetNumber(std::string_view section, std::string_view sub, std::string_view key,
                             std::uint32_t value) {
  SetString(section, sub, key, std::to_string(value));
}

void ProfileStore::SetStringOrDefault(std::string_view section, std::string_view sub, std::string_view key,
                                      std::string_view value, std::string_view default_value) {
  SetString(section, sub, key, value == default_value ? "" : value);
}

void ProfileStore::SetBoolOrDefault(std::string_view section, std::string_view sub, std::string_view key, bool value,
                                    bool default_value) {
  // Deleting works because a reader gets the default for a missing key; it has to pass the same
  // default as the writer.
  value == default_value ? DeleteKey(section, sub, key) : SetBool(section, sub, key, value);
}

void ProfileStore::SetNumberOrDefault(std::string_view section, std::string_view sub, std::string_view key,
                                      std::uint32_t value, std::uint32_t default_value) {
  value == default_value ? DeleteKey(section, sub, key) : SetNumber(section, sub, key, value);
}

void ProfileStore::DeleteKey(std::string_view section, std::string_view sub, std::string_view key) {
  std::string key_start = KeyStart(key);
  if (Section* found = Find(section, sub)) std::erase_if(found->lines, HasKey(key_start));
}

// Unlike SetString, this stores an empty value as "key=" and keeps duplicates.
void ProfileStore::AddValue(std::string_view section, std::string_view sub, std::string_view key,
                            std::string_view value) {
  std::string key_start = KeyStart(key), clean = Clean(value, Blanks::kTrim);
  std::vector<std::string>& lines = FindOrAdd(section, sub).lines;
  auto last = std::find_if(lines.rbegin(), lines.rend(), HasKey(key_start));
  // The base of a reverse iterator lies one behind the line it found, so the new value follows the
  // last one of its key. Adding k=3 to k=1, m=1, k=2, z=1 puts it before z=1.
  lines.insert(last == lines.rend() ? lines.end() : last.base(), key_start + clean);
}

void ProfileStore::AddNumber(std::string_view section, std::string_view sub, std::string_view key,
                             std::uint32_t value) {
  AddValue(section, sub, key, std::to_string(value));
}

// Adds to what the store holds. Lines before the text's first section header go to the last
// section already there.
void ProfileStore::Parse(std::string_view text) {
  text = text.substr(0, text.find('\x1A'));
  while (!text.empty()) {
    // The length of 2 is needed, as the view would otherwise end before the \0. A last line
    // without an end reaches to the end of the text.
    std::size_t end = std::min(text.find_first_of(std::string_view("\n\0", 2)), text.size());
    ParseLine(text.substr(0, end));
    // Skips the line end too, but no further than the text goes, which remove_prefix doesn't
    // allow.
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}

void ProfileStore::ParseLine(std::string_view text) {
  std::string line(text);
  std::erase(line, '\r');
  CollapseBlanks(line, Blanks::kTrim);
  if (line.empty()) return;
  if (line[0] == '[') {
    // Takes what lies between the brackets: "[user  7] rest" has its last bracket at 8, so 7
    // characters from 1 give "user  7". The last one counts because a sub key may contain a
    // bracket. Without any, npos - 1 takes the whole rest.
    line = line.substr(1, line.rfind(']') - 1);
    CollapseBlanks(line, Blanks::kSingle);
    std::string name = CutToken(line, ' ');
    // A header without a name opens no section, so the lines below it go to the one before.
    if (!name.empty()) sections_.push_back({ToUpper(name), line, {}});
  } else if (!sections_.empty()) {
    // A line before the first section never gets here and is lost. One without "=" becomes a key
    // with an empty value.
    std::string key = CutToken(line, '=');
    sections_.back().lines.push_back(KeyStart(key) + Clean(line, Blanks::kTrim));
  }
}

std::string ProfileStore::Format() const {
  std::string text;
  for (const Section& section : sections_) {
    // Empty sections are not written, so they are gone after the next load, and adding one doesn't
    // count as a change.
    if (section.lines.empty()) continue;
    if (!text.empty()) text += "\r\n";
    text += "[" + section.name + (section.sub.empty() ? "" : " ") + section.sub + "]\r\n";
    for (const std::string& line : section.lines) text += line + "\r\n";
  }
  return text;
}

}  // namespace core
