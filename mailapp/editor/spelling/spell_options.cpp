/*
 * Loads, saves and answers questions about the spelling choices of one section of the settings.
 * Load starts from the parent's values and lays the stored ones over them, and Save leaves out
 * what the parent already says, so both need the same parent. One table of flags serves the
 * settings and the packed number alike. The custom dictionaries must be known before Load, because
 * ids that aren't found are dropped. The later queries combine these choices with the current list
 * of dictionaries.
 */
#include "mailapp/editor/spelling/spell_options.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/file/profile_store.h"

namespace mailapp {
namespace {

constexpr std::string_view kLanguageKey = "Language", kDictionaryKey = "Dictionary", kAddToKey = "AddToDictionary";

// The position in this table is also the bit in GetFlags and SetFlags, so moving or inserting an
// entry would change the meaning of numbers already stored. With the default values bits 0, 2, 4,
// 6 and 11 are set, which makes 2133.
constexpr std::pair<std::string_view, bool SpellOptions::*> kFlags[] = {
    {"AutoSpell", &SpellOptions::auto_spell},
    {"IgnoreUpper", &SpellOptions::ignore_upper},
    {"IgnoreNumbers", &SpellOptions::ignore_numbers},
    {"IgnoreRoman", &SpellOptions::ignore_roman},
    {"IgnoreURLs", &SpellOptions::ignore_urls},
    {"ShowIgnored", &SpellOptions::show_ignored},
    {"PostCheck", &SpellOptions::post_check},
    {"SigCheck", &SpellOptions::sig_check},
    {"SubjectCheck", &SpellOptions::subject_check},
    {"CorrectDouble", &SpellOptions::correct_double},
    {"CorrectInitial", &SpellOptions::correct_initial},
    {"CorrectLock", &SpellOptions::correct_lock},
    {"Financial", &SpellOptions::financial},
    {"Legal", &SpellOptions::legal},
    {"Medical", &SpellOptions::medical},
    {"Science", &SpellOptions::science},
};

// A line such as "2057,3".
std::pair<std::uint16_t, std::uint16_t> ParsePair(std::string line) {
  // The first number is cut off the line and the rest is parsed as the second, which is why the
  // line is taken by value. Both are narrowed to 16 bits.
  const std::string first = core::CutToken(line, ',');
  return {std::uint16_t(core::ParseNumber(first)), std::uint16_t(core::ParseNumber(line))};
}

// An entry that says nothing is the same as none.
template <class Map>
bool SayTheSame(Map a, Map b, typename Map::mapped_type nothing) {
  // The maps are copies, so erasing here doesn't touch the caller's. With false as nothing, {3:
  // false} equals an empty map.
  for (Map* map : {&a, &b}) std::erase_if(*map, [&](const auto& entry) { return entry.second == nothing; });
  return a == b;
}

}  // namespace

void SpellOptions::Load(const core::ProfileStore& settings, std::string_view section, std::string_view sub_key,
                        const SpellOptions* parent) {
  *this = parent ? *parent : SpellOptions();
  // The present value, inherited or built in, is the fallback for a missing key, so the assignment
  // above must come first.
  for (const auto& [key, flag] : kFlags) this->*flag = settings.GetBool(section, sub_key, key, this->*flag);
  language = LanguageId(settings.GetNumber(section, sub_key, kLanguageKey, language));

  const CustomDictionaries& known = GetCustomDictionaries();
  const std::vector<std::string> enabled = settings.GetValues(section, sub_key, kDictionaryKey);
  // Stored lines replace the inherited map as a whole; the two aren't merged.
  if (!enabled.empty()) dictionaries.clear();
  for (const std::string& line : enabled)
    if (const auto [id, flag] = ParsePair(line); known.Find(id)) dictionaries[id] = flag == 1;
  // Until the user has chosen, the words that were added in an earlier session count too.
  if (enabled.empty() && !parent)
    for (const auto& [id, dictionary] : known.all()) dictionaries[id] = !dictionary.is_shipped;
  // This comes last, so a default dictionary is on even if a stored line turns it off.
  for (const DictionaryId id : known.defaults()) dictionaries[id] = true;

  const std::vector<std::string> receivers = settings.GetValues(section, sub_key, kAddToKey);
  // As with the dictionaries, one stored line is enough to discard all inherited receivers.
  if (!receivers.empty()) add_to.clear();
  for (const std::string& line : receivers)
    if (const auto [text_language, id] = ParsePair(line); known.Find(id)) add_to[text_language] = id;
}

void SpellOptions::Save(core::ProfileStore& settings, std::string_view section, std::string_view sub_key,
                        const SpellOptions* parent) const {
  const SpellOptions defaults = parent ? *parent : SpellOptions();
  for (const auto& [key, flag] : kFlags) settings.SetBoolOrDefault(section, sub_key, key, this->*flag, defaults.*flag);
  settings.SetNumberOrDefault(section, sub_key, kLanguageKey, language, defaults.language);

  const auto save_map = [&](std::string_view key, const auto& map, const auto& inherited, auto nothing) {
    // A key can hold several lines, so the old ones go before new ones are added. When the map
    // agrees with the parent's, the key stays deleted, and the next Load inherits it.
    settings.DeleteKey(section, sub_key, key);
    if (parent && SayTheSame(map, inherited, nothing)) return;
    for (const auto& [first, second] : map)
      settings.AddValue(section, sub_key, key, std::to_string(first) + "," + std::to_string(second));
  };
  // A flag is written as 1 or 0, so dictionary 3, when enabled, becomes "3,1".
  save_map(kDictionaryKey, dictionaries, defaults.dictionaries, false);
  save_map(kAddToKey, add_to, defaults.add_to, kNoDictionary);
}

std::uint32_t SpellOptions::GetFlags() const {
  std::uint32_t flags = 0;
  for (std::size_t bit = 0; bit < std::size(kFlags); ++bit) flags |= std::uint32_t{this->*kFlags[bit].second} << bit;
  return flags;
}

// Every flag is overwritten, not only those whose bits are set: 5 turns on auto_spell and
// ignore_numbers and turns off the other fourteen. Higher bits have no effect.
void SpellOptions::SetFlags(std::uint32_t flags) {
  for (std::size_t bit = 0; bit < std::size(kFlags); ++bit) this->*kFlags[bit].second = flags >> bit & 1;
}

// A dictionary without an entry counts as disabled, and asking doesn't create one.
bool SpellOptions::IsDictionaryEnabled(DictionaryId id) const {
  const auto found = dictionaries.find(id);
  return found != dictionaries.end() && found->second;
}

std::vector<DictionaryId> SpellOptions::ListDictionaries(LanguageId text_language) const {
  std::vector<DictionaryId> ids;
  for (const auto& [id, dictionary] : GetCustomDictionaries().all())
    if (IsDictionaryEnabled(id) && dictionary.IsEditable() && dictionary.Serves(text_language)) ids.push_back(id);
  return ids;
}

// A receiver chosen for the text's language goes first, then one chosen for the language of these
// options, and either must be usable for the text. For a text in 1031 with options in 2057, the
// receiver of 2057 is taken only if it also serves 1031.
DictionaryId SpellOptions::AddToDictionaryFor(LanguageId text_language) const {
  const std::vector<DictionaryId> usable = ListDictionaries(text_language);
  for (const LanguageId chosen_for : {text_language, language}) {
    const auto chosen = add_to.find(chosen_for);
    if (chosen != add_to.end() && std::ranges::find(usable, chosen->second) != usable.end()) return chosen->second;
  }
  // Without a usable choice, a dictionary for any language is preferred to one bound to a single
  // language. Find can be dereferenced, as these ids were just taken from the same list.
  for (const DictionaryId id : usable)
    if (GetCustomDictionaries().Find(id)->language == kAnyLanguage) return id;
  return usable.empty() ? kNoDictionary : usable.front();
}

}  // namespace mailapp
