#include "mailapp/windows/writers/posting.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/kit/message_id.h"
#include "core/records/file_transaction.h"
#include "mailapp/editor/model/document_text.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/writers/strings.h"
#include "message/body/chunk_reader.h"
#include "message/posting/strings.h"
#include "platform/base/resources.h"
#include "store/admin/site_settings.h"

namespace mailapp {

using core::FormatRes;
using items::OfflineMailBase;
using message::PostingConverter;
using message::ReadPurpose;
using message::TextBlocks;
using store::Tray;

namespace {

// Storing takes about this share of the time that building takes.
constexpr std::size_t kStoringShare = 19;

bool HasParts(const message::WrittenText& text) {
  return std::ranges::any_of(text.elements, [](const auto& element) { return element.part != nullptr; });
}

}  // namespace

Posting::Posting(OfflineMailBase& mail, const DocumentText& text, items::ReplyBuilder& header, Options options)
    : mail_(mail),
      text_(text),
      header_(header),
      options_(std::move(options)),
      subject_(header.subject),
      written_(text.GetWrittenText()),
      converter_(written_, header,
                 {.is_news = header.IsNews(),
                  .is_mime = text.settings().is_mime,
                  .resends = Resends(),
                  .format = text.posting_format(),
                  .proportional_font = options_.proportional_font,
                  .author = mail.seat(),
                  .domain = mail.installation().site->values().domain}) {}

bool Posting::Resends() const {
  return options_.type == ReadPurpose::kReposting || options_.type == ReadPurpose::kForwardingUnchanged;
}

bool Posting::Run() {
  if (!CheckBody()) return false;
  const std::optional<PostingConverter::Estimate> estimate =
      converter_.CheckSize(options_.stays_local || IsAbandoning());
  if (!estimate) return false;
  if (estimate->needs_mime && !IsAbandoning() && options_.confirm_mime && !options_.confirm_mime()) return false;

  bool goes_on = StoreSections(estimate->bytes);
  if (goes_on && options_.action == PostAction::kPost && !was_confirmed_)
    goes_on = AskYesNo(text::kPostingTitle, LoadString(text::kConfirmPost));
  if (goes_on && !MoveTo(IsAbandoning() ? Tray::kWasteBasket : Tray::kOutTray)) {
    WarnUser(text::kPostingTitle, LoadString(text::kFailedToPost) + LoadString(text::kPostingAbandoned));
    goes_on = false;
  }

  if (!goes_on || IsAbandoning())
    UnfileStored();
  else
    UnfileReplaced();
  if (!goes_on) Discard();
  return goes_on;
}

bool Posting::CheckBody() {
  const PostingConverter::Checked checked =
      converter_.CheckCharacters(text_.ScanForSending(text_.settings().is_mime), IsAbandoning());
  if (checked.answer == PostingConverter::kShowRange) objection_ = {checked.range.begin, checked.range.end};
  if (checked.answer != PostingConverter::kGoOn) return false;
  if (IsAbandoning()) return true;

  const unsigned doubt = !text_.HasContent()                                    ? text::kNoTextAtAll
                         : !text_.HasContent({0, text_.SignatureStart()})       ? text::kOnlySignature
                         : options_.checks_nothing_added && text_.IsUnchanged() ? text::kNothingAdded
                                                                                : 0;
  if (!doubt) return true;
  const std::string noun = LoadString(header_.IsNews() ? text::kArticleNoun : text::kMessageNoun);
  was_confirmed_ =
      AskYesNo(text::kPostingTitle, FormatRes(doubt, noun) + LoadString(text::kPostDoubtfulText), DefaultAnswer::kNo);
  return was_confirmed_;
}

// ---- Storing

bool Posting::StoreSections(std::size_t size) {
  const std::unique_ptr<core::Progress> progress =
      core::GetPrompts().ShowProgress(LoadString(IsAbandoning() ? text::kAbandoningTitle : text::kPreparingTitle),
                                      LoadString(IsAbandoning() ? text::kPuttingInWaste : text::kPreparingMessages));
  const std::size_t storing = size / kStoringShare + 1;
  const auto is_cancelled_at = [&](std::size_t done) {
    progress->SetDone(std::min(done, size + storing), size + storing);
    return progress->IsCancelled();
  };

  // The copy is of the header as the user left it, before the MIME fields are added.
  std::optional<TextBlocks> stored_copy;
  if (options_.write_stored_copy && !(stored_copy = options_.write_stored_copy())) {
    ReportFailure(1);
    return false;
  }
  std::optional<std::vector<TextBlocks>> sections = converter_.Build(is_cancelled_at);
  if (!sections) return false;
  const std::size_t count = sections->size();
  if (count == 0) ReportFailure(count);

  for (std::size_t index = 0; index < count; ++index) {
    TextBlocks section = std::move((*sections)[index]);
    if (!StoreSection(section, index, count, index == 0 && stored_copy ? &*stored_copy : nullptr)) {
      ReportFailure(count);
      return false;
    }
    if (is_cancelled_at(size + storing * (index + 1) / count)) return false;
  }
  return count > 0;
}

bool Posting::StoreSection(TextBlocks& section, std::size_t index, std::size_t count,
                           const message::ChunkList* stored_copy) {
  message::ChunkList resent_body;
  if (Resends()) {
    // The section is a whole message, which brings its own header.
    message::ChunkReader reader(section);
    std::vector<std::string> lines;
    if (!reader.ReadHeaderLines(lines)) return false;
    resent_body = reader.TakeRest();
    const std::string from = header_.from, reply_to = header_.reply_to;
    const bool is_forward = options_.type == ReadPurpose::kForwardingUnchanged;
    header_.Reload(options_.identity, lines, is_forward);
    if (is_forward) std::tie(header_.from, header_.reply_to) = std::tie(from, reply_to);
  } else {
    if (header_.IsNews()) header_.lines = std::to_string(section.counts().lines);
    // Readers of news find files by their counters, even those that fit into one article.
    const bool is_new = options_.type == ReadPurpose::kNew || options_.type == ReadPurpose::kFromFile;
    const bool is_counted = count > 1 || (header_.IsNews() && is_new && HasParts(written_));
    header_.subject = subject_ + (is_counted ? FormatRes(text::kPartCounter, index + 1, count) : "");
    converter_.SetSectionContentType(index + 1, count);
  }

  std::optional<items::StoredOutgoing> stored = items::StoreOutgoing(
      mail_.installation(), {.header = header_,
                             .body = Resends() ? resent_body : section,
                             .stored_copy = stored_copy,
                             .signature_lines = count == 1 && !Resends() ? int(converter_.signature_lines()) : 0,
                             .is_part = count > 1,
                             .box = options_.box,
                             .tags = options_.tags,
                             .owner = options_.owner,
                             .access = options_.access});
  if (!stored) return false;
  groups_.insert(stored->groups.begin(), stored->groups.end());
  stored_.push_back(std::move(*stored));
  return true;
}

void Posting::ReportFailure(std::size_t count) const {
  const std::string failure =
      stored_.empty() ? LoadString(text::kFailedToPost) : FormatRes(text::kFailedAfterParts, stored_.size(), count);
  WarnUser(text::kPostingTitle, failure + LoadString(text::kPostingAbandoned));
}

// ---- What becomes of the stored messages

std::vector<OfflineMailBase::Place> Posting::Places(Tray tray) const {
  std::vector<OfflineMailBase::Place> places;
  for (const items::StoredOutgoing& part : stored_)
    if (part.recipient != 0) places.push_back({part.message, part.recipient, tray, mail_.seat()});
  return places;
}

// All of them or none, so that the online program never finds half a message.
bool Posting::MoveTo(Tray target) {
  core::FileTransaction change({&mail_.base()});
  return change && mail_.MoveItems(Places(Tray::kTag), {.tray = target}) == OfflineMailBase::MoveResult::kMoved &&
         change.Commit();
}

void Posting::UnfileStored() {
  for (const items::StoredOutgoing& part : stored_)
    if (!part.groups.empty() && !items::UnfileFromGroups(mail_.installation(), part.message_id)) return;
}

// The ids may have been typed into the header, so they count only for articles that the user could cancel.
void Posting::UnfileReplaced() {
  for (const std::string& id : stored_.back().replaced_ids) {
    const std::optional<int> author = core::MatchOwnMessageId(id);
    if (author && (*author == mail_.seat() || mail_.user().Has(core::kAdministrateEmail | core::kAdministrator)))
      static_cast<void>(items::UnfileFromGroups(mail_.installation(), id));
  }
}

// Should this fail too, the parts stay filed, where they do no harm.
void Posting::Discard() {
  std::set<std::uint32_t> messages;
  for (const OfflineMailBase::Place& place : Places(Tray::kTag)) messages.insert(place.message);
  if (!messages.empty() && MoveTo(Tray::kWasteBasket))
    static_cast<void>(mail_.EmptyWasteBasket(mail_.seat(), messages));
}

}  // namespace mailapp
