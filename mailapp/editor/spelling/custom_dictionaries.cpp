/*
 * Keeps two tables by id, the dictionaries in use and the removed ones, and writes both to the
 * settings when an entry is added, moved or removed. Loading fills them from the settings, then
 * adds files found in the user's folder and the shipped dictionary. Word lists are read when
 * Contains first needs them and stay in words_. ChangeWord goes by the file instead and hands the
 * result to Rewrite, which updates the file, the language and the cached words. Loading must come
 * first, as nothing is saved while settings_ is null.
 */
#include "mailapp/editor/spelling/custom_dictionaries.h"

#include <algorithm>

#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/file/own_choices.h"
#include "core/file/path_names.h"
#include "core/file/profile_file.h"
#include "mailapp/editor/spelling/languages.h"
#include "mailapp/editor/spelling/strings.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

constexpr std::string_view kInUse = "Dictionaries", kRemoved = "NotDictionaries", kEntryKey = "Dictionary";
constexpr std::string_view kFolderKey = "Path", kNextIdKey = "NextDictionary", kShippedKey = "EnableQXDictionary";
constexpr char kFirstDictionary[] = "qxcustom.dic", kShippedDictionary[] = "larkmoor.qxd";

std::optional<DictionaryId> FindPath(const std::map<DictionaryId, CustomDictionary>& table, const std::string& path) {
  for (const auto& [id, dictionary] : table)
    if (dictionary.path == path) return id;
  return {};
}

// A file can't be renamed onto another disk.
bool CopyInPlaceOf(const std::string& from, const std::string& to) {
  // The copy is made beside the target and then renamed over it, so a copy that fails halfway
  // leaves the target whole. The source is deleted only when all is done; otherwise the partial
  // copy goes.
  const std::string copy = to + ".new";
  const bool is_done = CopyFile(from, copy, false) && ReplaceFile(copy, to);
  DeleteFile(is_done ? from : copy);
  return is_done;
}

}  // namespace

// A dictionary for a primary language serves its regional variants too, but one for a variant
// doesn't serve the others.
bool CustomDictionary::Serves(LanguageId text_language) const {
  return language == kAnyLanguage || language == text_language || language == PrimaryLanguage(text_language);
}

CustomDictionaries& GetCustomDictionaries() {
  static CustomDictionaries dictionaries;
  return dictionaries;
}

void CustomDictionaries::LoadDictionaryConfiguration(core::ProfileFile& settings, const std::string& user_folder,
                                                     const std::string& program_folder) {
  FreeDictionaryTables();
  settings_ = &settings;
  user_folder_ = user_folder;
  shipped_path_ = program_folder + kShippedDictionary;
  folder_ = core::AddTrailingSlash(settings.GetString(kSpellingSection, {}, kFolderKey));
  if (folder_.empty()) folder_ = user_folder;
  next_id_ = settings.GetNumber(kSpellingSection, {}, kNextIdKey, 1);
  // Both tables must be read before Discover or NewDictionary runs. Those save at once, and a save
  // deletes the stored lines and writes only what is in memory. The table in use comes first, so
  // that ReadTable can drop a removed entry whose path is in use as well.
  ReadTable(kInUse, table_);
  ReadTable(kRemoved, removed_);

  for (const std::string& name : core::FindFileNames(user_folder + "*.dic")) Discover(user_folder + name);
  // An existing file of that name is never overwritten here. If it was removed from the table,
  // removed_ isn't empty, and no new one is made.
  if (table_.empty() && removed_.empty() && !core::PathExists(user_folder + kFirstDictionary))
    if (const auto id = NewDictionary(user_folder + kFirstDictionary, kAnyLanguage)) defaults_.push_back(*id);
  // Discover enables the shipped dictionary when it adds it. Once it is in the table, the setting
  // decides at each start.
  if (const auto shipped = FindPath(table_, shipped_path_); !shipped)
    Discover(shipped_path_);
  else if (settings.GetBool(kSpellingSection, {}, kShippedKey, true))
    defaults_.push_back(*shipped);
  SaveDictionaryConfiguration();
}

void CustomDictionaries::ReadTable(std::string_view sub_key, Table& table) {
  for (const std::string& line : settings_->GetValues(kSpellingSection, sub_key, kEntryKey)) {
    // "/d/a,b.dic,2" gives the path "/d/a,b.dic" and the id 2. A line without a comma is all path
    // and gets a new id.
    const std::size_t comma = line.rfind(',');  // The path may have commas too.
    const std::string path = line.substr(0, comma);
    // Such a line is kept as it is, so that the next save writes it back and doesn't delete it for
    // the others.
    if (path != shipped_path_ && !core::IsOwnFile(user_folder_, kEntryKey, path)) {
      of_others_.emplace(sub_key, line);
      continue;
    }
    const std::optional<DictionaryProbe> probe = ProbeDictionaryFile(path);
    // A file that can't be probed gets no entry, so its line is gone after the save that ends the
    // loading.
    if (!probe || FindPath(table_, path)) continue;
    const std::uint32_t id = comma == line.npos ? 0 : core::ParseNumber(line.substr(comma + 1));
    table[IsFree(id) ? DictionaryId(id) : NewId()] = {path, probe->language, probe->format, path == shipped_path_};
  }
}

// Removed files are passed over here, because AddDictionary would take them back into use.
void CustomDictionaries::Discover(const std::string& path) {
  if (FindPath(removed_, path)) return;
  if (const std::optional<DictionaryId> id = AddDictionary(path)) defaults_.push_back(*id);
}

// Ids run from 1 to 0xFFFD. Those of removed dictionaries stay taken, so that one added again can
// have its former id.
bool CustomDictionaries::IsFree(std::uint32_t id) const {
  return id > 0 && id < kNoDictionary && !table_.contains(DictionaryId(id)) && !removed_.contains(DictionaryId(id));
}

// The search starts at next_id_, which is saved and moves past each id given out. An id that
// Forget freed is therefore not used again until the numbers wrap around to 1, and options that
// still hold it don't soon mean another dictionary.
DictionaryId CustomDictionaries::NewId() {
  for (std::uint32_t tries = 0; tries <= kNoDictionary && !IsFree(next_id_); ++tries)
    next_id_ = next_id_ < kNoDictionary ? next_id_ + 1 : 1;
  return DictionaryId(next_id_++);
}

void CustomDictionaries::SaveDictionaryConfiguration() {
  if (!settings_) return;
  settings_->SetNumberOrDefault(kSpellingSection, {}, kNextIdKey, next_id_, 1);
  for (const auto& [sub_key, table] : {std::pair{kInUse, &table_}, std::pair{kRemoved, &removed_}}) {
    settings_->DeleteKey(kSpellingSection, sub_key, kEntryKey);
    for (const auto& [id, dictionary] : *table)
      settings_->AddValue(kSpellingSection, sub_key, kEntryKey, dictionary.path + "," + std::to_string(id));
  }
  for (const auto& [sub_key, line] : of_others_) settings_->AddValue(kSpellingSection, sub_key, kEntryKey, line);
  settings_->Save();
}

void CustomDictionaries::SetDictionaryFolder(std::string folder) {
  folder_ = core::AddTrailingSlash(std::move(folder));
  if (settings_) settings_->SetString(kSpellingSection, {}, kFolderKey, folder_);
  SaveDictionaryConfiguration();
}

const CustomDictionary* CustomDictionaries::Find(DictionaryId id) const {
  const auto found = table_.find(id);
  return found == table_.end() ? nullptr : &found->second;
}

std::optional<DictionaryId> CustomDictionaries::AddDictionary(const std::string& path) {
  const std::optional<DictionaryProbe> probe = FindPath(table_, path) ? std::nullopt : ProbeDictionaryFile(path);
  if (!probe) return {};
  const std::optional<DictionaryId> former = FindPath(removed_, path);
  // With its former id back, spelling options that refer to the dictionary find it again.
  const DictionaryId id = former ? *former : NewId();
  removed_.erase(id);
  table_[id] = {path, probe->language, probe->format, path == shipped_path_};
  // ReadTable accepts the shipped path by itself; any other must be noted as the user's own, or
  // its line may be set aside at the next start.
  if (path != shipped_path_) core::NoteOwnFile(user_folder_, kEntryKey, path);
  SaveDictionaryConfiguration();
  return id;
}

// Takes a file that was replaced out of the table.
void CustomDictionaries::Forget(const std::string& path) {
  const std::optional<DictionaryId> id = FindPath(table_, path);
  if (!id) return;
  table_.erase(*id);
  words_.erase(*id);
}

std::optional<DictionaryId> CustomDictionaries::NewDictionary(const std::string& path, LanguageId language) {
  if (!WriteWords(path, {language})) return {};
  // AddDictionary refuses a path that is in the table, so the replaced entry and its cached words
  // must go first. Nothing is forgotten when the write fails.
  Forget(path);
  return AddDictionary(path);
}

void CustomDictionaries::RemoveDictionary(DictionaryId id) {
  // The entry moves over with its id and language. For an unknown id, extract gives an empty node
  // and nothing is inserted.
  removed_.insert(table_.extract(id));
  words_.erase(id);
  SaveDictionaryConfiguration();
}

bool CustomDictionaries::MoveDictionary(DictionaryId id, const std::string& path) {
  const CustomDictionary* const dictionary = Find(id);
  if (!dictionary || dictionary->path == path) return true;
  if (!core::CreateDirectoryPath(core::SplitPath(path).folder)) return false;
  // The file is moved before the tables change, so a failure leaves them as they were. The copy is
  // the second try, for a target on another disk.
  if (!ReplaceFile(dictionary->path, path) && !CopyInPlaceOf(dictionary->path, path)) return false;
  Forget(path);
  // Otherwise the path would be in use and removed at once.
  if (const std::optional<DictionaryId> removed = FindPath(removed_, path)) removed_.erase(*removed);
  table_[id].path = path;
  core::NoteOwnFile(user_folder_, kEntryKey, path);
  SaveDictionaryConfiguration();
  return true;
}

bool CustomDictionaries::Contains(DictionaryId id, std::string_view word) {
  const CustomDictionary* const dictionary = Find(id);
  if (!dictionary || dictionary->format != DictionaryFormat::kText) return false;
  const auto [words, is_new] = words_.try_emplace(id);
  // A file that can't be read leaves an empty list in the cache, so it isn't opened again for each
  // word that is looked up.
  if (is_new) words->second = ReadWords(dictionary->path).value_or(DictionaryFile()).words;
  return words->second.contains(word);
}

bool CustomDictionaries::Rewrite(DictionaryId id, DictionaryFile content) {
  const CustomDictionary* const dictionary = Find(id);
  if (!dictionary || !dictionary->IsEditable()) return false;
  if (content.has_other_text) {
    core::GetPrompts().Show({.title = LoadString(text::kCustomDictionary),
                             .lines = {dictionary->path, "", LoadString(text::kNotAWordList)}});
    return false;
  }
  // The table and the cache change only after the write, so they still match the old file when it
  // fails.
  if (!WriteWords(dictionary->path, content)) return false;
  table_[id].language = content.language;
  words_[id] = std::move(content.words);
  return true;
}

bool CustomDictionaries::ChangeWord(std::string_view word, DictionaryId id, bool add) {
  const CustomDictionary* const dictionary = Find(id);
  if (!dictionary) return false;
  // The file is read again, since the user may have edited it with another program. If it is gone, it is made anew.
  std::optional<DictionaryFile> content = DictionaryFile{dictionary->language};
  if (core::PathExists(dictionary->path)) content = ReadWords(dictionary->path, OpenFailure::kShown);
  // A file that is there but can't be read ends the change. Going on would replace it with a list
  // of this one word.
  if (!content) return false;
  if (add)
    content->words.emplace(word);
  else
    content->words.erase(std::string(word));
  return Rewrite(id, std::move(*content));
}

bool CustomDictionaries::AddWord(std::string_view word, DictionaryId id) { return ChangeWord(word, id, true); }
bool CustomDictionaries::DeleteWord(std::string_view word, DictionaryId id) { return ChangeWord(word, id, false); }

}  // namespace mailapp
