// The sections in front of the body.
#include "mailapp/display/compose/part_list_builder.h"

#include <algorithm>

namespace mailapp {
namespace {

using message::ComposeSection;
using message::ComposeSettings;
using message::StoredPart;

// A section header is a 2-byte type and a 4-byte count of the records that follow.
constexpr std::size_t kSectionHeaderSize = 6;
// Sums of the fields read below: a ruler has three 4-byte margins and a 2-byte count, 14 in all; a
// tab 2 + 4; spelling 4 + 2 + 2; a dictionary 2 + 1.
constexpr std::size_t kRulerSize = 14, kTabSize = 6, kSpellingSize = 8, kDictionarySize = 3;

// The numbers of a record whose length was checked, one after the other.
class Numbers {
 public:
  explicit Numbers(std::string_view record) : rest_(record) {}

  template <class T>
  T Next() {
    // Nothing here checks the length, so a caller must compare the record's size with the fields
    // it will read. The record must also outlive this object, which only views it.
    const T number = core::LoadLittle<T>(rest_.data());
    rest_.remove_prefix(sizeof number);
    return number;
  }

 private:
  std::string_view rest_;
};

WINDOWPLACEMENT ReadPlacement(ComposeSettings& settings) {
  return {.flags = settings.placement_flags(),
          .showCmd = settings.show_command(),
          .ptMinPosition = {settings.minimised_x(), settings.minimised_y()},
          .ptMaxPosition = {settings.maximised_x(), settings.maximised_y()},
          .rcNormalPosition = {settings.left(), settings.top(), settings.right(), settings.bottom()}};
}

// The indexes must run as in StoreFont: five numbers, then three switches, then the five remaining
// styles, with the second count going on from 3 to 7.
LOGFONT ReadFont(ComposeSettings& settings) {
  LOGFONT font;
  int index = 0;
  for (int* value : {&font.lfHeight, &font.lfWidth, &font.lfEscapement, &font.lfOrientation, &font.lfWeight})
    *value = settings.font_value(index++);
  index = 0;
  for (bool* style : {&font.lfItalic, &font.lfUnderline, &font.lfStrikeOut})
    *style = std::uint8_t(settings.font_style(index++)) != 0;
  for (int* style :
       {&font.lfCharSet, &font.lfOutPrecision, &font.lfClipPrecision, &font.lfQuality, &font.lfPitchAndFamily})
    *style = settings.font_style(index++);
  font.lfFaceName = settings.font_name();
  return font;
}

}  // namespace

// Gives a copy, which stays valid when the reader moves on. The end of the stream, a read error
// and a wrong size all give none.
std::optional<std::string> PartListBuilder::NextRecord(std::optional<std::size_t> size) {
  std::string_view record;
  if (reader_.Next(record) != message::ChunkReader::kLine || (size && record.size() != *size)) return std::nullopt;
  return std::string(record);
}

bool PartListBuilder::ReadAll() {
  message::ChunkReader::Result result;
  for (std::string_view record; (result = reader_.Next(record)) == message::ChunkReader::kLine;) {
    if (record.size() != kSectionHeaderSize) return false;
    Numbers header(record);
    // The type is taken in a statement of its own because each Next moves on through the record;
    // the count must be read second.
    const auto type = ComposeSection(header.Next<std::uint16_t>());
    if (!ReadSection(type, header.Next<std::uint32_t>())) return false;
  }
  // Done after the loop, so that it doesn't matter whether the settings or the list of originals
  // came first.
  if (values_.original_records.empty() && first_original_ != 0) values_.original_records = {first_original_};
  // The loop also stops on a read error, so the last result must be a proper end. A stream without
  // a ruler is refused.
  return result == message::ChunkReader::kEnd && ruler_.has_value();
}

// Of the sections that can stand only once, the first one counts.
bool PartListBuilder::ReadSection(ComposeSection type, std::uint32_t count) {
  switch (type) {
    case ComposeSection::kSettings:
      return count == 1 && ReadSettings();
    case ComposeSection::kOriginals:
      return ReadNumbers(count, values_.original_records);
    case ComposeSection::kTags:
      return ReadNumbers(count, values_.tags);
    case ComposeSection::kTitle:
      return ReadText(count, values_.title);
    case ComposeSection::kFieldText:
      return ReadText(count, quote_mark_);
    case ComposeSection::kOriginSection:
      return ReadText(count, values_.origin_section);
    case ComposeSection::kOriginEntry:
      return ReadText(count, values_.origin_entry);
    case ComposeSection::kListName:
      return ReadText(count, values_.list_name);
    case ComposeSection::kSubjectState:
      return ReadTexts(count, view_.subject_state);
    case ComposeSection::kMimeAddresses:
      return ReadTexts(count, values_.mime_addresses);
    case ComposeSection::kWords:
      return ReadTexts(count, view_.ignored_words);
    case ComposeSection::kHeaderFields:
      return ReadTexts(count, values_.header_fields);
    case ComposeSection::kRuler:
      // The test for zero protects ReadRuler, which counts down from count: from 0 it would wrap
      // round to 4294967295. The spelling and word map sections need it for the same reason.
      return count > 0 && (ruler_ ? Skip(count) : ReadRuler(count));
    case ComposeSection::kSpelling:
      return count > 0 && (view_.spelling ? Skip(count) : ReadSpelling(count));
    case ComposeSection::kWordMap:
      // The map is stored inside the spelling values, so it is read only when those exist and have
      // no map yet. Otherwise its records are passed over.
      return count > 0 && (view_.spelling && view_.spelling->word_map.empty() ? ReadWordMap(count) : Skip(count));
    case ComposeSection::kPart:
      return count > 0 && NotePart(count);
    case ComposeSection::kBody:
      // The body is not read here. Its position and count are noted, and its records are skipped
      // to reach the next section.
      if (!body_) body_ = {reader_.GetPosition(), count};
      return count > 0 && Skip(count);
  }
  // An unknown type is no error, since its count tells how many records to pass over.
  return Skip(count);
}

bool PartListBuilder::ReadSettings() {
  std::optional<std::string> record = NextRecord(ComposeSettings::kSize);
  if (!record) return false;
  ComposeSettings settings(*record);
  const auto has = [flags = std::uint32_t(settings.flags())](std::uint32_t flag) { return (flags & flag) != 0; };

  // Without a stored placement the value stays empty, so zeros are not taken for a real position.
  if (!has(ComposeSettings::kNoPlacement)) view_.placement = ReadPlacement(settings);
  view_.caret = settings.caret();
  view_.font = ReadFont(settings);
  if (has(ComposeSettings::kHasViewValues)) view_.colours = {settings.view_value(0), settings.view_value(1)};
  view_.is_reply = has(ComposeSettings::kReply);
  view_.mime_chosen = has(ComposeSettings::kMimeChosen);
  view_.for_posting = has(ComposeSettings::kForPosting);

  values_.document_kind = settings.kind();
  values_.is_news = has(ComposeSettings::kNews);
  values_.owner = settings.owner();
  values_.access = settings.access();
  values_.original_box_kind = settings.original_box_kind();
  values_.original_entry = settings.original_base();
  values_.is_auto_filing = has(ComposeSettings::kFilesOriginal);
  values_.is_ruler_shown = has(ComposeSettings::kRulerShown);
  values_.checks_nothing_added = has(ComposeSettings::kNothingAdded);
  const std::uint16_t forwarded = settings.forwarded();
  values_.holds_forwarded_part = forwarded & 1;
  values_.contains_forwards = forwarded & 2;

  // Kept aside until ReadAll knows whether a list of originals was there too.
  first_original_ = settings.original();
  text_mode_ = settings.text_mode();
  is_mime_ = has(ComposeSettings::kBodyFlag);
  return true;
}

// A text is exactly one record. On failure the old text stays as it was.
bool PartListBuilder::ReadText(std::uint32_t count, std::string& text) {
  const std::optional<std::string> record = count == 1 ? NextRecord() : std::nullopt;
  if (record) text = *record;
  return record.has_value();
}

bool PartListBuilder::ReadTexts(std::uint32_t count, std::vector<std::string>& texts) {
  for (; count > 0; --count)
    if (!ReadText(1, texts.emplace_back())) return false;
  return true;
}

// Each number is a record of its own, and new ones are added to those already in the list.
bool PartListBuilder::ReadNumbers(std::uint32_t count, std::vector<std::uint32_t>& numbers) {
  for (; count > 0; --count) {
    const std::optional<std::string> record = NextRecord(sizeof(std::uint32_t));
    if (!record) return false;
    numbers.push_back(Numbers(*record).Next<std::uint32_t>());
  }
  return true;
}

bool PartListBuilder::ReadRuler(std::uint32_t count) {
  const std::optional<std::string> record = NextRecord(kRulerSize);
  if (!record) return false;
  Numbers numbers(*record);
  RulerSpec& ruler = ruler_.emplace();
  for (int* margin : {&ruler.left, &ruler.right, &ruler.indent}) *margin = numbers.Next<std::int32_t>();
  // The count includes the record just read. With a count of 4, three tabs must follow, and the
  // record must say 3 as well, or the section is refused.
  if (numbers.Next<std::uint16_t>() != --count) return false;
  for (; count > 0; --count) {
    const std::optional<std::string> tab = NextRecord(kTabSize);
    if (!tab) return false;
    Numbers fields(*tab);
    ruler.tabs.push_back({MarkerKind(fields.Next<std::uint16_t>()), fields.Next<std::int32_t>()});
  }
  return true;
}

bool PartListBuilder::ReadSpelling(std::uint32_t count) {
  const std::optional<std::string> record = NextRecord(kSpellingSize);
  if (!record) return false;
  Numbers numbers(*record);
  StoredSpelling& spelling = view_.spelling.emplace();
  spelling.options = numbers.Next<std::uint32_t>();
  spelling.language = numbers.Next<std::uint16_t>();
  if (numbers.Next<std::uint16_t>() != --count) return false;
  for (; count > 0; --count) {
    const std::optional<std::string> entry = NextRecord(kDictionarySize);
    if (!entry) return false;
    Numbers fields(*entry);
    // Braces evaluate their items from left to right, so the id is read before the byte with the
    // flag. Only the lowest bit of that byte counts.
    spelling.dictionaries.push_back({fields.Next<std::uint16_t>(), (fields.Next<std::uint8_t>() & 1) != 0});
  }
  return true;
}

bool PartListBuilder::ReadWordMap(std::uint32_t count) {
  const std::optional<std::string> record = NextRecord(sizeof(std::uint16_t));
  std::vector<std::uint32_t> entries;
  // The first record must state the number of entries after it. The tests run in this order so
  // that a missing record is never read and the entries are taken only when the count agrees.
  if (!record || Numbers(*record).Next<std::uint16_t>() != count - 1 || !ReadNumbers(count - 1, entries)) return false;
  // The low half of an entry is the language and the high half the dictionary: 0x00050409 gives
  // language 0x0409 and dictionary 5.
  for (const std::uint32_t entry : entries)
    view_.spelling->word_map.emplace_back(std::uint16_t(entry), std::uint16_t(entry >> 16));
  return true;
}

// Parts of unknown kinds are passed over.
bool PartListBuilder::NotePart(std::uint32_t count) {
  // The position is taken before the first record is read, so it marks the start of the part's
  // records.
  const Section section{reader_.GetPosition(), count};
  std::optional<std::string> record = NextRecord();
  // The record must be long enough for its kind to be read. A known kind must then have exactly
  // its own size.
  if (!record || record->size() < StoredPart::SizeOf(StoredPart::kSectionEnd)) return false;
  StoredPart part(*record);
  if (const std::uint8_t kind = part.kind(); kind <= StoredPart::kNextPicture) {
    if (record->size() != StoredPart::SizeOf(StoredPart::Kind(kind))) return false;
    // emplace keeps an existing entry, so of two parts with the same key the first one counts.
    parts_.emplace(part.key(), section);
  }
  return Skip(count - 1);
}

// A count that goes past the end of the stream fails here, and a count of 0 succeeds without
// reading.
bool PartListBuilder::Skip(std::uint32_t count) {
  for (std::string_view record; count > 0; --count)
    if (reader_.Next(record) != message::ChunkReader::kLine) return false;
  return true;
}

}  // namespace mailapp
