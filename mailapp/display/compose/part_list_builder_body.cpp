// The body, with its parts.
#include <algorithm>
#include <set>

#include "mailapp/display/compose/body_codes.h"
#include "mailapp/display/compose/part_list_builder.h"
#include "mailapp/display/compose/stored_parts.h"
#include "mailapp/display/files/attachment_part.h"
#include "mailapp/display/files/forwarded_part.h"
#include "mailapp/display/pictures/picture_part.h"
#include "mailapp/editor/model/document_text.h"

namespace mailapp {
namespace {

using message::BodyCode;
using message::StoredPart;

// The length byte can say at most 255, so one element carries at most 253 bytes of data, and a
// longer run of text needs several elements.
constexpr std::size_t kDescriptorSize = 2;  // bytes, which the length that it holds includes

// The texts must be all five of stored_part::Text. Flags of 0x2103, for example, give a file with
// encoding 3 that holds one message and is shown inline.
Attachment MakeFile(std::shared_ptr<message::PartData> data, unsigned flags, const std::vector<std::string>& texts) {
  using namespace stored_part;
  // The encoding has four bits in the flags, so a stream can name values that message::Encoding
  // doesn't have; what lies above kOther becomes kOther.
  Attachment file{.data = std::move(data),
                  .type = texts[kType],
                  .subtype = texts[kSubtype],
                  .charset = texts[kCharset],
                  .description = texts[kDescription],
                  .file_name = texts[kFileName],
                  .encoding = message::Encoding(std::min(flags & kEncodingMask, unsigned(message::Encoding::kOther)))};
  if ((flags & kDispositionMask) == kInline) file.disposition = Attachment::Disposition::kInline;
  if ((flags & kClassMask) == kResentMessage) file.origin = Attachment::Origin::kResentMessage;
  if (flags & kIsOneMessage) file.holds = Attachment::Holds::kOneMessage;
  // This comes after the test for a message, so an article wins when both flags are set.
  if (flags & kIsArticle) file.holds = Attachment::Holds::kOneArticle;
  return file;
}

}  // namespace

// Reads the body section once, element by element, and inserts it at the cursor. Codes for
// language, style, spelling and ROT13 insert nothing: they change attributes_, which every record
// inserted after them gets until another code changes it. open_ and attachment_ remember earlier
// parts, because section ends and pictures come as elements of their own and refer back to them.
class PartListBuilder::Body {
 public:
  Body(PartListBuilder& builder, TextModel& text) : builder_(builder), reader_(builder.reader_), text_(text) {}

  bool Read(const Section& section) {
    reader_.SetPosition(section.start);
    for (std::uint32_t left = section.count; left > 0; --left) {
      const std::optional<std::string> descriptor = builder_.NextRecord(kDescriptorSize);
      if (!descriptor) return false;
      // A length byte of 7 announces a data record of 5 bytes, and one of 2 no data record at all.
      // A byte of 0 or 1 wraps to a huge size, which no record has.
      const std::size_t size = std::uint8_t((*descriptor)[0]) - kDescriptorSize;
      // The data record counts among the section's records, too. When the descriptor was the last
      // of them, the data is missing and the reading fails before left can wrap in the loop.
      const std::optional<std::string> data = size == 0 ? "" : --left > 0 ? builder_.NextRecord(size) : std::nullopt;
      if (!data || !AddElement(BodyCode((*descriptor)[1]), *data)) return false;
    }
    return true;
  }

 private:
  // The text owns the part; this only points to it, so that a later section end finds it.
  struct OpenSection {
    std::uint32_t stored_id;
    const SectionPart* part;
  };

  bool AddElement(BodyCode code, const std::string& data) {
    for (const auto& [plain_code, type] : kPlainBodyCodes)
      if (code == plain_code) text_.InsertRecord(type, {}, attributes_);
    switch (code) {
      case BodyCode::kText:
        text_.InsertRecord(RecordType::kText, data, attributes_);
        return true;
      case BodyCode::kCharacter:
        text_.InsertRecord(RecordType::kLiteral, data, attributes_);
        return data.size() == 1;
      case BodyCode::kPart:
      case BodyCode::kPageBreakPart:
        // The data is the key of a section that ReadAll has noted: the bytes 01 02 00 00 mean key
        // 513.
        return data.size() == sizeof(std::uint32_t) && AddPart(core::LoadLittle<std::uint32_t>(data.data()));
      case BodyCode::kLanguage:
        if (data.size() != sizeof(LanguageId)) return false;
        attributes_.language = core::LoadLittle<LanguageId>(data.data());
        return true;
      case BodyCode::kStyle:
        if (data.size() != 1) return false;
        // An unknown kind is moved to the nearest known one, while a wrong length is refused.
        attributes_.kind = std::clamp(BlockKind(data[0]), BlockKind::kPlain, BlockKind::kSignature);
        return true;
      default:
        // A code that has no case and is no marker changes nothing here, so an unknown one is
        // passed over together with its data.
        TakeMarker(code);
        return true;
    }
  }

  void TakeMarker(BodyCode code) {
    if (code == BodyCode::kSpellingOff) attributes_.mark = SpellMark::kIgnored;
    if (code == BodyCode::kMisspelt) attributes_.mark = SpellMark::kError;
    // There is one mark for both pairs of codes, so either end code clears it, whichever code had
    // set it.
    if (code == BodyCode::kSpellingOn || code == BodyCode::kMisspeltEnd) attributes_.mark = SpellMark::kNone;
    // Other codes must leave rot13 as it is, hence the test before the assignment.
    if (code == BodyCode::kRot13 || code == BodyCode::kRot13End) attributes_.rot13 = code == BodyCode::kRot13;
  }

  // Each section is used once, or a small stream could fill the memory.
  bool AddPart(std::uint32_t key) {
    const auto found = builder_.parts_.find(key);
    if (found == builder_.parts_.end() || !used_keys_.insert(key).second) return false;
    // The body and its parts are read with the same reader. Its place in the body must be put
    // back, after a failure as well, or Read would go on inside the part's section.
    const message::ChunkReader::Position in_body = reader_.GetPosition();
    reader_.SetPosition(found->second.start);
    std::optional<std::string> descriptor = builder_.NextRecord();
    const bool is_added = descriptor && AddPart(StoredPart(*descriptor), found->second.count - 1);
    reader_.SetPosition(in_body);
    return is_added;
  }

  bool AddPart(StoredPart stored, std::uint32_t records) {
    const std::uint8_t kind = stored.kind();
    if (kind == StoredPart::kSectionEnd) return AddSectionEnd(stored.id());
    if (kind == StoredPart::kNextPicture) return AddPicture();

    // The texts of a message are its header lines and its caption, which its data tells again.
    const std::uint32_t text_count =
        kind == StoredPart::kAttachment ? stored_part::kTextCount : stored.text_count() + 1;
    std::vector<std::string> texts;
    const auto data = std::make_shared<message::PartData>(true);
    // A file's section of 9 records comes here as 8, without the descriptor: five texts, then
    // three records of data. Testing the count first keeps the subtraction from wrapping.
    if (text_count > records || !builder_.ReadTexts(text_count, texts) ||
        !data->AppendRecords(reader_, records - text_count))
      return false;
    // MakePart chooses by the flags and not by the kind, so a message whose flags say "file" still
    // reaches MakeFile, which needs five texts to index.
    if (kind == StoredPart::kMessage) texts.assign(stored_part::kTextCount, "");

    std::unique_ptr<SectionPart> part = MakePart(data, stored.flags(), texts);
    if (!part) return false;
    if (stored.flags() & stored_part::kIsExpanded) {
      part->BeginExpanded();
      // The pointer is taken before the part moves into the text, and stays valid since only the
      // ownership moves.
      open_.push_back({stored.id(), part.get()});
    }
    // This is null after a forwarded message, so that a picture which follows one is refused and
    // not given to an earlier file.
    attachment_ = dynamic_cast<const AttachmentPart*>(part.get());
    next_page_ = 0;
    InsertPart(text_, std::move(part));
    return true;
  }

  static std::unique_ptr<SectionPart> MakePart(const std::shared_ptr<message::PartData>& data, unsigned flags,
                                               const std::vector<std::string>& texts) {
    using namespace stored_part;
    switch (flags & kClassMask) {
      case kFile:
      case kResentMessage:
        return std::make_unique<AttachmentPart>(MakeFile(data, flags, texts));
      case kMessage:
      case kForwardedMessage:
      case kMimeMessage:
        return std::make_unique<ForwardedPart>(data, !(flags & kIsArticle));
      default:
        return nullptr;
    }
  }

  bool AddSectionEnd(std::uint32_t stored_id) {
    const auto open = std::ranges::find(open_, stored_id, &OpenSection::stored_id);
    if (open == open_.end()) return false;
    open->part->InsertEnd();
    // Sections that were opened inside this one go with it. With 4, 7 and 9 open, the end of 7
    // leaves only 4, and an end of 9 that comes later is refused.
    open_.erase(open, open_.end());
    return true;
  }

  // A page that can't be decoded any more is no reason to lose the message.
  bool AddPicture() {
    if (!attachment_) return false;
    const auto& pages = attachment_->EnsurePicture();
    // Each picture element takes the next page of the file. When the pages have run out, nothing
    // is inserted and the reading goes on.
    if (next_page_ < pages.size()) InsertPart(text_, std::make_unique<PicturePart>(pages[next_page_++]));
    return true;
  }

  PartListBuilder& builder_;
  message::ChunkReader& reader_;
  TextModel& text_;
  TextAttributes attributes_;
  std::set<std::uint32_t> used_keys_;
  std::vector<OpenSection> open_;
  const AttachmentPart* attachment_ = nullptr;  // the last part, to which pictures belong
  std::size_t next_page_ = 0;
};

bool PartListBuilder::Build(TextModel& text) {
  text.SetMime(is_mime_);
  if (auto* const document = dynamic_cast<DocumentText*>(&text)) {
    if (!quote_mark_.empty()) document->SetQuoteMark(quote_mark_);
    // A mode beyond the table leaves the text's posting format as it was.
    if (text_mode_ < std::size(kStoredFormats)) document->set_posting_format(kStoredFormats[text_mode_]);
    if (ruler_) ruler_->ApplyTo(document->mutable_ruler());
  }
  // A stream without a body is valid and adds no text. The Body lives for this one reading, so
  // keys and open sections are not carried over to another.
  return !body_ || Body(*this, text).Read(*body_);
}

}  // namespace mailapp
