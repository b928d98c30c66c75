/*
 * Turns the values, view and text of a writer window into one stream of sections.
 * WriteComposeStream puts the fixed settings record first, then the texts, lists, ruler and
 * spelling, and leaves the attachments and the body to BodyWriter. The parts go in before the
 * body, because a body element names its part by the key that the stream returned for it.
 * Character attributes are not stored with each record but as codes where they change, so the
 * order of the elements carries meaning.
 */
#include "mailapp/display/compose/compose_stream_writer.h"

#include <algorithm>
#include <map>
#include <utility>

#include "mailapp/display/compose/body_codes.h"
#include "mailapp/display/compose/stored_parts.h"
#include "mailapp/display/files/attachment_part.h"
#include "mailapp/display/files/forwarded_part.h"
#include "mailapp/editor/model/document_text.h"

namespace mailapp {
namespace {

using message::BodyCode;
using message::ComposeSection;
using message::ComposeSettings;
using message::WriterRecord;

// Positions are stored as signed 16-bit numbers, so a window partly off the left edge, say at x =
// -8, comes back at -8. Values outside -32768 to 32767 don't fit.
void StorePlacement(ComposeSettings& settings, const WINDOWPLACEMENT& placement) {
  settings.placement_flags() = std::uint16_t(placement.flags);
  settings.show_command() = std::uint16_t(placement.showCmd);
  settings.minimised_x() = std::int16_t(placement.ptMinPosition.x);
  settings.minimised_y() = std::int16_t(placement.ptMinPosition.y);
  settings.maximised_x() = std::int16_t(placement.ptMaxPosition.x);
  settings.maximised_y() = std::int16_t(placement.ptMaxPosition.y);
  settings.top() = std::int16_t(placement.rcNormalPosition.top);
  settings.left() = std::int16_t(placement.rcNormalPosition.left);
  settings.bottom() = std::int16_t(placement.rcNormalPosition.bottom);
  settings.right() = std::int16_t(placement.rcNormalPosition.right);
}

// Values are stored by index, not by name: numbers 0 to 4, then styles 0 to 7. ReadFont counts
// through the same order, so a change to either list must be made in both.
void StoreFont(ComposeSettings& settings, const LOGFONT& font) {
  int index = 0;
  for (const int value : {font.lfHeight, font.lfWidth, font.lfEscapement, font.lfOrientation, font.lfWeight})
    settings.font_value(index++) = value;
  index = 0;
  // The casts to int give the list a single element type, without which it would not compile. The
  // three switches are stored as 0 or 1.
  for (const int style : {int(font.lfItalic), int(font.lfUnderline), int(font.lfStrikeOut), font.lfCharSet,
                          font.lfOutPrecision, font.lfClipPrecision, font.lfQuality, font.lfPitchAndFamily})
    settings.font_style(index++) = std::uint8_t(style);
  settings.font_name() = font.lfFaceName;
}

// The first entry spells out std::pair, and the bare braces after it take their type from that.
// kNoPlacement is the one flag that is set when something is absent.
std::uint32_t FlagsOf(const ComposeValues& values, const ComposeViewState& view, const DocumentText& text) {
  std::uint32_t flags = 0;
  for (const auto& [flag, is_set] : {
           std::pair{ComposeSettings::kRulerShown, values.is_ruler_shown},
           {ComposeSettings::kReply, view.is_reply},
           {ComposeSettings::kNews, values.is_news},
           {ComposeSettings::kFilesOriginal, values.is_auto_filing},
           {ComposeSettings::kBodyFlag, text.settings().is_mime},
           {ComposeSettings::kNoPlacement, !view.placement},
           {ComposeSettings::kNothingAdded, values.checks_nothing_added},
           {ComposeSettings::kForPosting, view.for_posting},
           {ComposeSettings::kHasViewValues, view.colours.has_value()},
           {ComposeSettings::kMimeChosen, view.mime_chosen},
           {ComposeSettings::kSecondBodyFlag, text.language_written()},
       })
    if (is_set) flags |= flag;
  return flags;
}

std::string MakeSettings(const ComposeValues& values, const ComposeViewState& view, const DocumentText& text) {
  // The settings object writes into this string, which must therefore have its full size first.
  // Whatever is not set below stays zero.
  std::string record(ComposeSettings::kSize, 0);
  ComposeSettings settings(record);
  if (view.placement) StorePlacement(settings, *view.placement);
  // A text stored with a sent message opens at its start, not where the writer left the caret.
  settings.caret() = view.for_posting ? 0 : view.caret;
  StoreFont(settings, view.font);
  settings.flags() = FlagsOf(values, view, text);
  settings.kind() = values.document_kind;
  settings.original_box_kind() = values.original_box_kind;
  // Only the first original fits here, with 0 for none. The whole list has its own section, and
  // the reader falls back on this number when that list is empty.
  settings.original() = values.original_records.empty() ? 0 : values.original_records.front();
  settings.original_base() = values.original_entry;
  // The mode is the place in kStoredFormats: 0 for enriched, 1 for plain, 2 for both. A format
  // missing from that table would be stored as 3.
  settings.text_mode() = std::uint16_t(std::ranges::find(kStoredFormats, text.posting_format()) - kStoredFormats);
  settings.owner() = values.owner;
  settings.access() = values.access;
  // Bit 0 is for the held part and bit 1 for contained forwards, so both together give 3.
  settings.forwarded() = std::uint16_t(values.holds_forwarded_part + 2 * values.contains_forwards);
  // Zero is also the colour black, so kHasViewValues has to tell black on black from no colours at
  // all.
  if (view.colours) {
    settings.view_value(0) = view.colours->text;
    settings.view_value(1) = view.colours->background;
  }
  return record;
}

// Negative measures survive the unsigned type: an indent of -20 is stored as 4294967276 and read
// back as a signed -20.
void AddRuler(WriterRecord& stream, const RulerSpec& ruler) {
  std::vector<WriterRecord::TabStop> tabs;
  for (const RulerMarker& tab : ruler.tabs) tabs.push_back({std::uint16_t(tab.kind), std::uint32_t(tab.position)});
  stream.AddRuler({std::uint32_t(ruler.left), std::uint32_t(ruler.right), std::uint32_t(ruler.indent)}, tabs);
}

// The encoding and the flags share one 16-bit number, so no flag may use a bit that an encoding
// value needs. One of kInline and kAttached is set in each case.
std::uint32_t AddFile(WriterRecord& stream, const AttachmentPart& part) {
  using namespace stored_part;
  const Attachment& file = part.file();
  unsigned flags = unsigned(file.encoding) | (part.IsExpanded() ? kIsExpanded : 0);
  if (file.origin == Attachment::Origin::kResentMessage) flags |= kResentMessage;
  if (file.holds == Attachment::Holds::kOneMessage) flags |= kIsOneMessage;
  if (file.holds == Attachment::Holds::kOneArticle) flags |= kIsArticle;
  flags |= file.disposition == Attachment::Disposition::kInline ? kInline : kAttached;
  return stream.AddAttachment(part.id(), std::uint16_t(flags),
                              {file.type, file.subtype, file.description, file.file_name, file.charset}, *file.data);
}

// The transfer encoding shares the number with the flags here too. The title is stored as the part
// shows it.
std::uint32_t AddMessage(WriterRecord& stream, const ForwardedPart& part) {
  using namespace stored_part;
  const ForwardedMessage& message = part.message();
  unsigned flags = unsigned(message.GetTransfer(false)) | (message.NeedsMime() ? kMimeMessage : kForwardedMessage);
  if (message.has_eight_bit) flags |= kHasEightBit;
  if (!message.is_mail) flags |= kIsArticle;
  if (part.IsExpanded()) flags |= kIsExpanded;
  return stream.AddMessage(part.id(), std::uint16_t(flags), message.header_lines, part.GetTitle(), *message.data);
}

// Writes the sections of the parts, and then the body that refers to them.
class BodyWriter {
 public:
  BodyWriter(WriterRecord& stream, const TextModel& text) : stream_(stream), text_(text) {}

  [[nodiscard]] bool Write() {
    // The objects are taken in the order of the text model: the end of a section finds its key
    // only if its opening was stored before it.
    for (const auto& object : text_.objects()) {
      const std::optional<std::uint32_t> key = AddPart(*object);
      // An empty key is not equal to 0, so a part that is stored as text passes this test, and
      // only a failure ends the writing.
      if (key == 0u) return false;
      if (key) keys_[object.get()] = *key;
    }
    for (const TextRecord& record : text_.Records()) AddRecord(record);
    return true;
  }

 private:
  // None for a part that is stored as its text; 0 for a failure.
  std::optional<std::uint32_t> AddPart(const InlineObject& object) {
    if (const auto* file = dynamic_cast<const AttachmentPart*>(&object)) return AddFile(stream_, *file);
    if (const auto* message = dynamic_cast<const ForwardedPart*>(&object)) return AddMessage(stream_, *message);
    // If the opening has no key, its end gets none either and is written as text, so no section
    // end is stored without its opening.
    if (const auto* end = dynamic_cast<const SectionEnd*>(&object); end && keys_.contains(end->FindOpening()))
      return stream_.AddSectionEnd(end->id());
    if (object.type() == ObjectType::kPicture) return stream_.AddNextPicture(object.id());
    return std::nullopt;
  }

  void AddRecord(const TextRecord& record) {
    // Changes of attributes must come before the element they apply to.
    AddAttributes(record.attributes);
    if (record.is_text()) return Add(BodyCode::kText, record.text);
    if (record.type == RecordType::kLiteral) return Add(BodyCode::kCharacter, record.text);
    // A record type that has no object needs an entry in kPlainBodyCodes, since the code after
    // this loop reads record.object.
    for (const auto& [code, type] : kPlainBodyCodes)
      if (type == record.type) return Add(code);
    if (const auto key = keys_.find(record.object); key != keys_.end())
      return stream_.AddPartElement(record.type == RecordType::kPageObject ? BodyCode::kPageBreakPart : BodyCode::kPart,
                                    key->second, std::uint8_t(current_.kind));
    // A part without a key is replaced by the text it shows, and its identity as a part is lost.
    // Empty text adds no element.
    const InlineObject::Text shown = record.object->GetText();
    if (!shown.text.empty()) Add(BodyCode::kText, shown.text);
    if (shown.on_own_lines) Add(BodyCode::kLineEnd);
  }

  void AddAttributes(const TextAttributes& wanted) {
    // current_ takes the new attributes before any code is added, so the codes already carry the
    // kind of the record that follows them.
    const TextAttributes former = std::exchange(current_, wanted);
    // The former mark is closed before the new one opens. Going from an error to another kind of
    // mark writes kMisspeltEnd and then kSpellingOff.
    if (former.mark != wanted.mark) {
      if (former.mark != SpellMark::kNone)
        Add(former.mark == SpellMark::kError ? BodyCode::kMisspeltEnd : BodyCode::kSpellingOn);
      if (wanted.mark != SpellMark::kNone)
        Add(wanted.mark == SpellMark::kError ? BodyCode::kMisspelt : BodyCode::kSpellingOff);
    }
    if (former.rot13 != wanted.rot13) Add(wanted.rot13 ? BodyCode::kRot13 : BodyCode::kRot13End);
    if (former.language != wanted.language) {
      // The low byte goes first on every machine: a 16-bit 0x0409 becomes the bytes 09 04.
      char language[sizeof wanted.language];
      core::StoreLittle(language, wanted.language);
      Add(BodyCode::kLanguage, {language, sizeof language});
    }
  }

  void Add(BodyCode code, std::string_view data = {}) { stream_.AddElement(code, data, std::uint8_t(current_.kind)); }

  WriterRecord& stream_;
  const TextModel& text_;
  std::map<const InlineObject*, std::uint32_t> keys_;
  // Starts with default attributes, so the first record writes codes only for what differs from
  // them.
  TextAttributes current_;
};

}  // namespace

std::optional<message::TextBlocks> WriteComposeStream(const ComposeValues& values, const ComposeViewState& view,
                                                      const DocumentText& text) {
  WriterRecord stream;
  stream.AddSettings(MakeSettings(values, view, text));
  stream.AddNumbers(ComposeSection::kOriginals, values.original_records);
  stream.AddText(ComposeSection::kTitle, values.title);
  stream.AddText(ComposeSection::kFieldText, text.quote_mark());
  stream.AddText(ComposeSection::kOriginSection, values.origin_section);
  stream.AddText(ComposeSection::kOriginEntry, values.origin_entry);
  stream.AddText(ComposeSection::kListName, values.list_name);
  stream.AddTexts(ComposeSection::kSubjectState, view.subject_state);
  stream.AddTexts(ComposeSection::kMimeAddresses, values.mime_addresses);
  stream.AddTexts(ComposeSection::kWords, view.ignored_words);
  stream.AddTexts(ComposeSection::kHeaderFields, values.header_fields);
  stream.AddNumbers(ComposeSection::kTags, values.tags);
  AddRuler(stream, RulerSpec::Of(text.ruler()));
  // The word map must follow the spelling section, because the reader skips a map that comes
  // before it.
  if (view.spelling) {
    stream.AddSpelling(view.spelling->options, view.spelling->language, view.spelling->dictionaries);
    stream.AddWordMap(view.spelling->word_map);
  }
  if (!BodyWriter(stream, text).Write()) return std::nullopt;
  return stream.Finish();
}

}  // namespace mailapp
