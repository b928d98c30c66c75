/*
 * Takes a writer's text through its checks and then into the store. Run checks authors, characters
 * and size, builds the sections, checks their own headers and asks for the last time, and only
 * then does Store write everything in one transaction. StoreSection collects its results in
 * stored_ and groups_, which the later steps read. The caller's header is rewritten for each
 * section, so after a run it no longer holds what the user typed. Abandoning takes the same path,
 * but passes over the author checks and questions and ends in the waste basket.
 */
#include "mailapp/windows/writers/posting.h"

#include <algorithm>
#include <functional>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/kit/message_id.h"
#include "core/text/address.h"
#include "items/store_transaction.h"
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

bool HasParts(const message::WrittenText& text) {
  return std::ranges::any_of(text.elements, [](const auto& element) { return element.part != nullptr; });
}

message::Mailboxes WritersOf(const message::Correspondence& part) {
  message::Mailboxes writers = part.from;
  writers.push_back(part.sender);
  return writers;
}

// With the one who hears of a failure, if the header chooses somebody.
message::Mailboxes WritersOf(const message::MessageHeader& header) {
  // The cast picks the overload above. Without it this function would call itself for ever.
  message::Mailboxes writers = WritersOf(static_cast<const message::Correspondence&>(header));
  const message::RouteAddress address = message::ParseAngleAddress(header.return_path);
  writers.push_back({"", core::JoinAddress(address.local_part, address.domain)});
  return writers;
}

}  // namespace

std::string NameRecipients(const std::string& question, const items::ReplyBuilder& header) {
  constexpr std::size_t kRoom = 500;
  items::ReplyBuilder::Texts people = header.GetListRecipients();
  for (const message::Mailboxes* field : {&header.parsed.to, &header.parsed.cc, &header.parsed.bcc})
    for (const message::NamedAddress& person : *field) people.push_back(person.address);
  // A single recipient adds nothing to the question, which then goes back unchanged.
  if (people.size() < 2) return question;
  std::string names;
  for (const std::string& person : people) {
    // The length is tested before a name is added, so the list may run past 500 characters by one
    // name before it is cut. The number in the question still counts everybody.
    if (names.size() > kRoom) {
      names += " ...";
      break;
    }
    names += (names.empty() ? "" : ", ") + person;
  }
  return FormatRes(text::kConfirmPostGoesTo, question, people.size(), names);
}

// The converter is built from written_ and, by way of Resends(), from options_, so both must stay
// declared before it. The argument has been moved from by then, which is why the initializers read
// options_. Mail, text and header are held by reference and must outlive the object.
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

// With these types each section is a whole message with a header of its own, which StoreSection
// and the author checks treat differently.
bool Posting::Resends() const {
  return options_.type == ReadPurpose::kReposting || options_.type == ReadPurpose::kForwardingUnchanged;
}

bool Posting::Run() {
  if (!CheckAuthor() || !CheckBody()) return false;
  const std::optional<PostingConverter::Estimate> estimate =
      converter_.CheckSize(options_.stays_local || IsAbandoning());
  if (!estimate) return false;
  // This is asked even for kPostUnasked. A missing confirm_mime counts as consent.
  if (estimate->needs_mime && !IsAbandoning() && options_.confirm_mime && !options_.confirm_mime()) return false;

  std::optional<Sections> sections = BuildSections(estimate->bytes);
  // All sections are checked before the first is stored, so a foreign author in the last one also
  // stops the posting in time.
  if (!sections || !std::ranges::all_of(sections->texts, std::bind_front(&Posting::CheckSectionAuthor, this)))
    return false;
  // A yes to the doubtful text has already been given with the recipients in view, so it isn't
  // asked for twice.
  if (options_.action == PostAction::kPost && !was_confirmed_ &&
      !AskYesNo(text::kPostingTitle, NameRecipients(LoadString(text::kConfirmPost), header_)))
    return false;
  if (!Store(*sections)) {
    WarnUser(text::kPostingTitle, LoadString(text::kFailedToPost) + LoadString(text::kPostingAbandoned));
    return false;
  }
  // This comes after the commit, and its failures don't undo the posting. It relies on at least
  // one stored section, which BuildSections ensures by refusing an empty list.
  if (!IsAbandoning()) UnfileReplaced();
  return true;
}

// An e-mail name says who may write under it.
bool Posting::MayWriteAs(const message::Mailboxes& authors, unsigned objection) const {
  // Stops at the first name that belongs to somebody else, so the user gets one warning however
  // many there are. An objection of 0 stands for the usual text.
  for (const message::NamedAddress& author : authors) {
    const std::string name = mail_.FindForeignName(author.address);
    if (name.empty()) continue;
    WarnUser(text::kPostingTitle, FormatRes(objection ? objection : text::kNotYourEmailName, name));
    return false;
  }
  return true;
}

// What is passed on unchanged keeps its author, unless anybody may have written it into a file.
bool Posting::CheckAuthor() const {
  const message::MessageHeader& header = header_.parsed;
  message::MessageHeader passed_on;
  passed_on.ParseHeaders(header_.forward_header);
  // Ben's letter may be forwarded unchanged by Ann. If its header is marked as imported, Ben's
  // name is checked like any other and she is refused. The same happens if she edits it, since
  // that isn't resending.
  const bool is_authors_own = Resends() && !passed_on.is_imported;
  return IsAbandoning() || (MayWriteAs(WritersOf(header)) && MayWriteAs(WritersOf(header.resent)) &&
                            (is_authors_own || MayWriteAs(WritersOf(passed_on), text::kImportedFromOthers)));
}

bool Posting::CheckBody() {
  const PostingConverter::Checked checked =
      converter_.CheckCharacters(text_.ScanForSending(text_.settings().is_mime), IsAbandoning());
  // The range outlives the failed run, so that the caller can fetch it with objection() and show
  // the place.
  if (checked.answer == PostingConverter::kShowRange) objection_ = {checked.range.begin, checked.range.end};
  if (checked.answer != PostingConverter::kGoOn) return false;
  // An abandoned text is put away however empty it is.
  if (IsAbandoning()) return true;

  // The cases go from the emptiest to the fullest, and the first that fits is the only one asked
  // about: an empty text is never also called unchanged. 0 means that there is no doubt.
  const unsigned doubt = !text_.HasContent()                                    ? text::kNoTextAtAll
                         : !text_.HasContent({0, text_.SignatureStart()})       ? text::kOnlySignature
                         : options_.checks_nothing_added && text_.IsUnchanged() ? text::kNothingAdded
                                                                                : 0;
  if (!doubt) return true;
  const std::string noun = LoadString(header_.IsNews() ? text::kArticleNoun : text::kMessageNoun);
  const std::string question = FormatRes(doubt, noun) + LoadString(text::kPostDoubtfulText);
  // The question names the recipients, because a yes here replaces the last question in Run. It is
  // asked for kPostUnasked too.
  was_confirmed_ = AskYesNo(text::kPostingTitle, NameRecipients(question, header_), DefaultAnswer::kNo);
  return was_confirmed_;
}

// ---- Storing

std::optional<Posting::Sections> Posting::BuildSections(std::size_t size) {
  const std::unique_ptr<core::Progress> progress =
      core::GetPrompts().ShowProgress(LoadString(IsAbandoning() ? text::kAbandoningTitle : text::kPreparingTitle),
                                      LoadString(IsAbandoning() ? text::kPuttingInWaste : text::kPreparingMessages));
  const auto is_cancelled_at = [&](std::size_t done) {
    // The size is only an estimate. The limit keeps the display from passing its end when more is
    // written than was expected.
    progress->SetDone(std::min(done, size), size);
    return progress->IsCancelled();
  };

  // The copy is of the header as the user left it, before the MIME fields are added.
  Sections sections;
  if (options_.write_stored_copy) sections.stored_copy = options_.write_stored_copy();
  // Without a function no copy is wanted, but a function that returns none makes the posting fail.
  bool is_built = !options_.write_stored_copy || sections.stored_copy;
  if (is_built) {
    std::optional<std::vector<TextBlocks>> texts = converter_.Build(is_cancelled_at);
    // No result ends quietly, whereas an empty list goes on to the warning below.
    if (!texts) return std::nullopt;
    sections.texts = std::move(*texts);
    is_built = !sections.texts.empty();
  }
  if (is_built) return sections;
  WarnUser(text::kPostingTitle, LoadString(text::kFailedToPost) + LoadString(text::kPostingAbandoned));
  return std::nullopt;
}

// A section that is reposted brings its own header, which may come from an imported file.
bool Posting::CheckSectionAuthor(TextBlocks& section) const {
  // A letter forwarded unchanged is left out here because CheckAuthor has judged its author by the
  // forwarded header.
  if (IsAbandoning() || options_.type != ReadPurpose::kReposting) return true;
  message::ChunkReader reader(section);
  std::vector<std::string> lines;
  message::MessageHeader header;
  // If the header can't be read it stays empty here, and StoreSection refuses such a section.
  if (reader.ReadHeaderLines(lines)) header.ParseHeaders(lines);
  return MayWriteAs(WritersOf(header)) && MayWriteAs(WritersOf(header.resent));
}

// All at once or nothing: the household's lists show no message that isn't posted, the online program never finds half
// of one, and what is posted doesn't come back as an unsent one.
bool Posting::Store(Sections& sections) {
  // The store has no room for the recipients of a letter that was refused for their number. The stored copy keeps them.
  const message::MessageHeader& people = header_.parsed;
  const std::size_t recipients = people.to.size() + people.cc.size() + people.bcc.size();
  if (IsAbandoning() && recipients > items::ReplyBuilder::kMostRecipients)
    for (auto* const entries : {&header_.to, &header_.cc, &header_.bcc}) entries->clear();
  // Has to come before the sections are stored, since each of them asks UsableOwner for its owner.
  if (options_.refresh_seats) options_.refresh_seats();
  core::FileTransaction change = items::BeginStoring(mail_.installation());
  if (!change) return false;
  const std::size_t count = sections.texts.size();
  for (std::size_t index = 0; index < count; ++index)
    if (!StoreSection(sections.texts[index], index, count,
                      index == 0 && sections.stored_copy ? &*sections.stored_copy : nullptr))
      return false;
  // The commit stands last, so a failure in any step before it leaves the change uncommitted. The
  // saved draft is dropped within the same transaction: it goes only if the message takes its
  // place.
  return MoveStored() && (!IsAbandoning() || UnfileStored()) &&
         (!options_.saved_record || mail_.DropSeatText(options_.saved_record)) && change.Commit();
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
    // These are copies because Reload overwrites the header. A letter forwarded unchanged gets
    // back the sender and the reply address that the user chose, while a reposted one keeps those
    // of its section.
    const std::string from = header_.from, reply_to = header_.reply_to;
    const bool is_forward = options_.type == ReadPurpose::kForwardingUnchanged;
    header_.Reload(options_.identity, lines, is_forward);
    if (is_forward) std::tie(header_.from, header_.reply_to) = std::tie(from, reply_to);
  } else {
    if (header_.IsNews()) header_.lines = std::to_string(section.counts().lines);
    // Readers of news find files by their counters, even those that fit into one article.
    const bool is_new = options_.type == ReadPurpose::kNew || options_.type == ReadPurpose::kFromFile;
    // A new article with an attached file is counted even when it is alone, as part 1 of 1.
    const bool is_counted = count > 1 || (header_.IsNews() && is_new && HasParts(written_));
    // Starts from the saved subject each time. With header_.subject the second of three sections
    // would be called "Plans [1/3] [2/3]" instead of "Plans [2/3]".
    header_.subject = subject_ + (is_counted ? FormatRes(text::kPartCounter, index + 1, count) : "");
    converter_.SetSectionContentType(index + 1, count);
  }

  // The signature is counted only for a message in one piece that was written here. A resent one
  // passes on the body that was left after its header had been read.
  std::optional<items::StoredOutgoing> stored = items::StoreOutgoing(
      mail_.installation(), {.header = header_,
                             .body = Resends() ? resent_body : section,
                             .stored_copy = stored_copy,
                             .signature_lines = count == 1 && !Resends() ? int(converter_.signature_lines()) : 0,
                             .is_part = count > 1,
                             .is_abandoned = IsAbandoning(),
                             .box = options_.box,
                             .tags = options_.tags,
                             .owner = mail_.UsableOwner(options_.owner),
                             .access = options_.access});
  if (!stored) return false;
  // The groups have to be copied before the next line moves the result away.
  groups_.insert(stored->groups.begin(), stored->groups.end());
  stored_.push_back(std::move(*stored));
  return true;
}

bool Posting::MoveStored() {
  std::vector<OfflineMailBase::Place> places;
  // Parts with recipient 0 give no place. The list may therefore be empty, and Store still goes on
  // only if MoveItems answers kMoved.
  for (const items::StoredOutgoing& part : stored_)
    if (part.recipient != 0) places.push_back({part.message, part.recipient, Tray::kFiled, mail_.seat()});
  return mail_.MoveItems(places, {.tray = IsAbandoning() ? Tray::kWasteBasket : Tray::kOutTray}) ==
         OfflineMailBase::MoveResult::kMoved;
}

bool Posting::UnfileStored() {
  // Parts without groups count as done. The first failure ends the loop and keeps Store from
  // committing.
  return std::ranges::all_of(stored_, [this](const items::StoredOutgoing& part) {
    return part.groups.empty() || items::UnfileFromGroups(mail_.installation(), part.message_id);
  });
}

// The ids may have been typed into the header, so they count only for articles that the user could cancel.
void Posting::UnfileReplaced() {
  for (const std::string& id : stored_.back().replaced_ids) {
    // An id that doesn't match one made here gives no author and is passed over. Another seat's id
    // needs the administration rights.
    const std::optional<int> author = core::MatchOwnMessageId(id);
    if (author && (*author == mail_.seat() || mail_.user().Has(core::kAdministrateNewsgroups | core::kAdministrator)))
      static_cast<void>(items::WithdrawReplaced(mail_.installation(), id));
  }
}

}  // namespace mailapp
