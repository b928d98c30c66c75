/*
 * Builds a compose stream out of sections, each a header with its code and record count, followed
 * by its records. Append gathers records in section_, and CloseSection puts the header before them
 * and moves both to stream_. The body elements gather in the same section_, so they must come
 * after all other sections, and Finish closes them. Parts are numbered as they are added, and the
 * body refers to them by these keys.
 */
#include "message/posting/writer_record.h"

#include <limits>
#include <utility>

namespace message {
namespace {

// The size byte of a descriptor also counts itself and the code: 253 + 2 = 255, the most it can
// hold.
constexpr std::size_t kLongestData = 253;  // of an element

// Stores the numbers one behind the other, little-endian and without padding. The type of each
// argument decides its width, so the casts at the calls are part of the format: a 16-bit and a
// 32-bit number give 6 bytes.
template <class... Numbers>
std::string Pack(Numbers... numbers) {
  std::string bytes;
  const auto add = [&](auto number) {
    const std::size_t size = bytes.size();
    bytes.resize(size + sizeof number);
    StoreLittle(bytes.data() + size, number);
  };
  (add(numbers), ...);
  return bytes;
}

}  // namespace

// A text is one record.
void WriterRecord::Append(std::string_view text) { section_.Append(text.substr(0, TextBlocks::kLongestLine)); }

// The count stands before the records but is known only after the last, which is why they are
// gathered apart.
void WriterRecord::CloseSection(ComposeSection section) {
  stream_.Append(Pack(std::uint16_t(section), std::uint32_t(section_.counts().lines)));
  stream_.AppendBlocks(section_);
  section_.Clear();
}

void WriterRecord::AddRecord(ComposeSection section, std::string_view record) {
  Append(record);
  CloseSection(section);
}

// Unlike AddNumbers, this writes a section even without texts, with a count of 0.
void WriterRecord::AddTexts(ComposeSection section, std::span<const std::string> texts) {
  for (const std::string& text : texts) Append(text);
  CloseSection(section);
}

void WriterRecord::AddNumbers(ComposeSection section, std::span<const std::uint32_t> numbers) {
  if (numbers.empty()) return;
  for (const std::uint32_t number : numbers) Append(Pack(number));
  CloseSection(section);
}

// The first record has 3 * 4 + 2 = 14 bytes, and each tab adds one of 2 + 4 = 6.
void WriterRecord::AddRuler(const std::array<std::uint32_t, 3>& margins, std::span<const TabStop> tabs) {
  Append(Pack(margins[0], margins[1], margins[2], std::uint16_t(tabs.size())));
  for (const TabStop& tab : tabs) Append(Pack(tab.kind, tab.position));
  CloseSection(ComposeSection::kRuler);
}

void WriterRecord::AddSpelling(std::uint32_t options, std::uint16_t language, std::span<const Language> languages) {
  Append(Pack(options, language, std::uint16_t(languages.size())));
  for (const Language& entry : languages) Append(Pack(entry.language, std::uint8_t(entry.flag)));
  CloseSection(ComposeSection::kSpelling);
}

void WriterRecord::AddWordMap(std::span<const std::pair<std::uint16_t, std::uint16_t>> map) {
  Append(Pack(std::uint16_t(map.size())));
  for (const auto& [key, language] : map) Append(Pack(key, language));
  CloseSection(ComposeSection::kWordMap);
}

std::uint32_t WriterRecord::AddPart(StoredPart::Kind kind, std::uint32_t id, std::uint16_t flags,
                                    std::size_t text_count, std::span<const std::string> texts, PartData* data) {
  std::string descriptor(StoredPart::SizeOf(kind), '\0');
  StoredPart part(descriptor);
  part.kind() = kind;
  part.id() = id;
  // last_key_ itself advances only on success, so a part that fails uses up no key.
  part.key() = last_key_ + 1;
  if (kind == StoredPart::kAttachment || kind == StoredPart::kMessage) part.flags() = flags;
  if (kind == StoredPart::kMessage) part.text_count() = std::uint16_t(text_count);
  Append(descriptor);
  for (const std::string& text : texts) Append(text);
  // The descriptor and the texts are already in section_ and would otherwise end up in the next
  // section.
  if (data && !data->ToTextBlocks(section_)) {
    section_.Clear();
    return 0;
  }
  CloseSection(ComposeSection::kPart);
  return ++last_key_;
}

// The number of texts is fixed, so none is stored; the 0 is not used for this kind.
std::uint32_t WriterRecord::AddAttachment(std::uint32_t id, std::uint16_t flags,
                                          const std::array<std::string, 5>& texts, PartData& data) {
  return AddPart(StoredPart::kAttachment, id, flags, 0, texts, &data);
}

std::uint32_t WriterRecord::AddMessage(std::uint32_t id, std::uint16_t flags, std::span<const std::string> header,
                                       std::string_view caption, PartData& data) {
  const std::size_t count = std::min<std::size_t>(header.size(), std::numeric_limits<std::uint16_t>::max());
  std::vector<std::string> texts(header.begin(), header.begin() + std::ptrdiff_t(count));
  texts.emplace_back(caption);
  return AddPart(StoredPart::kMessage, id, flags, count, texts, &data);
}

// Data follows as a record of its own. Without data the size is 2, which tells the reader that no
// such record comes.
void WriterRecord::AddDescriptor(BodyCode code, std::string_view data) {
  section_.Append(Pack(std::uint8_t(data.size() + 2), std::uint8_t(code)));
  if (!data.empty()) section_.Append(data);
}

// The style is written only where it changes. Longer data is split into elements of the same code,
// 300 characters into 253 and 47, and the loop runs once even without data, so that a line end
// gets its descriptor.
void WriterRecord::AddElement(BodyCode code, std::string_view data, std::uint8_t style) {
  if (style != style_) {
    AddDescriptor(BodyCode::kStyle, Pack(style));
    style_ = style;
  }
  do {
    AddDescriptor(code, data.substr(0, kLongestData));
    data.remove_prefix(std::min(data.size(), kLongestData));
  } while (!data.empty());
}

void WriterRecord::AddPartElement(BodyCode code, std::uint32_t key, std::uint8_t style) {
  AddElement(code, Pack(key), style);
}

TextBlocks WriterRecord::Finish() {
  AddDescriptor(BodyCode::kEnd, {});
  CloseSection(ComposeSection::kBody);
  return std::exchange(stream_, {});
}

}  // namespace message
