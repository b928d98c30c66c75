// How a writer is stored as a compose stream, and made again from one.
#include <utility>

#include "mailapp/display/compose/compose_stream_writer.h"
#include "mailapp/display/compose/part_list_builder.h"
#include "mailapp/editor/spelling/windows/view_spelling.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/writers/doc_w_text.h"
#include "mailapp/windows/writers/frame_w_text.h"

namespace mailapp {
namespace {

// The third member starts empty and the loop fills it. The fourth takes the pairs of language and
// dictionary from add_to, which TakeStored reads back as word_map.
StoredSpelling Stored(const SpellOptions& options) {
  StoredSpelling stored{options.GetFlags(), options.language, {}, {options.add_to.begin(), options.add_to.end()}};
  for (const auto& [id, is_enabled] : options.dictionaries) stored.dictionaries.push_back({id, is_enabled});
  return stored;
}

// Dictionaries that have come since keep what the options say of them.
void TakeStored(SpellOptions& options, const StoredSpelling& stored) {
  // A stored id that the program no longer knows is skipped in both loops, so a restored letter
  // brings no removed dictionary back into the options. Flags and language are taken over without
  // such a test.
  const CustomDictionaries& known = GetCustomDictionaries();
  options.SetFlags(stored.options);
  options.language = stored.language;
  for (const auto& [id, is_enabled] : stored.dictionaries)
    if (known.Find(id)) options.dictionaries[id] = is_enabled;
  for (const auto& [language, id] : stored.word_map)
    if (known.Find(id)) options.add_to[language] = id;
}

// The household's mailing lists stand among the addresses, as the user sees them.
std::vector<std::string> SaveHeader(items::ReplyBuilder header) {
  // The header comes by value because its three lists are overwritten here. The caller's header
  // keeps them as they were.
  header.to = header.GetTo();
  header.cc = header.GetCc();
  header.bcc = header.GetBcc();
  return header.SaveFields();
}

// The way back from SaveHeader. LoadFields puts the visible form of the addresses into the lists,
// so each list is read once more and handed to its setter, as if the user had just entered it.
void LoadHeader(items::ReplyBuilder& header, const std::vector<std::string>& fields) {
  header.LoadFields(fields);
  header.SetTo(header.GetTo());
  header.SetCc(header.GetCc());
  header.SetBcc(header.GetBcc());
}

// What a place's settings put into the header of a new message.
constexpr std::string message::HeaderFields::*kUsualFields[] = {
    &message::HeaderFields::from,         &message::HeaderFields::sender, &message::HeaderFields::reply_to,
    &message::HeaderFields::organization, &message::HeaderFields::path,
};
// These values are saved behind the header's own fields, under a name that the header doesn't know.
constexpr std::string_view kUsualKey = "usual";

// Cuts the saved values off the end of the fields and returns them in the order of kUsualFields.
// With 12 fields the key must stand at index 6; indexes 7 to 11 are the five values, and 6 fields
// stay behind. Without the key nothing is cut and the result is empty.
std::vector<std::string> TakeUsualFields(std::vector<std::string>& fields) {
  constexpr std::size_t kCount = std::size(kUsualFields);
  // The size is tested first, as the index would otherwise lie before the first field. The count
  // is cast to int because negating an unsigned number wouldn't give a step backwards.
  if (fields.size() <= kCount || fields.end()[-int(kCount) - 1] != kUsualKey) return {};
  std::vector<std::string> values(fields.end() - kCount, fields.end());
  fields.resize(fields.size() - kCount - 1);
  return values;
}

// The number comes from a stored stream, so it becomes a Tray only within the range from kAll to
// kMailList. Anything else means that the tray of the original is unknown.
std::optional<store::Tray> TrayOfNumber(std::uint16_t number) {
  const bool is_tray = number >= std::uint16_t(store::Tray::kAll) && number <= std::uint16_t(store::Tray::kMailList);
  return is_tray ? std::optional(store::Tray(number)) : std::nullopt;
}

}  // namespace

// ---- The sender

std::vector<std::string> DocWText::ReadUsualFields() const {
  // A throwaway header is filled as for a new message and the five fields are picked out of it.
  // Value i belongs to kUsualFields[i], which FollowSettings relies on.
  items::ReplyBuilder usual(GetApp().installation(), core::GetUserRights(), is_news());
  usual.NewMessage(Sender(), "", "");
  std::vector<std::string> values;
  for (const auto field : kUsualFields) values.push_back(usual.*field);
  return values;
}

// A message may wait for weeks, while its writer gets another name or address. What the user has typed stays.
void DocWText::FollowSettings() {
  if (usual_fields_.empty()) return;
  // The new values are read before the old ones are moved out. If the settings gave "Ann" and now
  // give "Annie", a field that still says "Ann" becomes "Annie", while one where the user typed
  // "Boss" differs from the old value and stays.
  const std::vector<std::string> before = std::exchange(usual_fields_, ReadUsualFields());
  for (std::size_t i = 0; i < before.size(); i++)
    if (header_.*kUsualFields[i] == before[i]) header_.*kUsualFields[i] = usual_fields_[i];
}

// ---- Saving

void DocWText::OnViewReady(EView& view) {
  DocRText::OnViewReady(view);
  // What the text counted while it was being filled is no edit of the user's, so the count starts
  // from here and UnsavedChanges begins at 0.
  saved_changes_ = text().change_count() + other_changes_;
  view.SetSubjectCheckPending(HasSubjectLine() && window().header_bar().IsSubjectChanged());
}

// For changes outside the text, which its own change count doesn't show. Without this call they
// wouldn't make a save due.
void DocWText::NoteChange() { ++other_changes_; }

// The difference between the changes so far and those at the last save: 40 in the text and 3
// elsewhere, with 38 saved, gives 5. It is 0 without a view, during posting and once closing has
// begun, since the edit can't or needn't be saved then.
std::size_t DocWText::UnsavedChanges() const {
  const bool can_be_saved = view() && !is_posting_ && closing_ == Closing::kRefused;
  return can_be_saved ? text().change_count() + other_changes_ - saved_changes_ : 0;
}

bool DocWText::SaveEdit() {
  if (closing_ != Closing::kRefused) return true;
  // Counted before the stream is written, so that a change made in the meantime still counts as
  // unsaved.
  const std::size_t changes = text().change_count() + other_changes_;
  const std::optional<message::TextBlocks> stream = WriteStream(StreamUse::kUnsentEdit);
  const std::optional<std::uint32_t> record =
      stream ? GetApp().mail().StoreSeatText(saved_record_, *stream) : std::nullopt;
  // After a failure the record number and the saved count stay as they were. The earlier save
  // remains known, and the changes still count as unsaved for the next attempt.
  if (!record) return false;
  saved_record_ = *record;
  saved_changes_ = changes;
  return true;
}

std::optional<message::TextBlocks> DocWText::WriteStream(StreamUse use) {
  std::vector<std::string> fields = SaveHeader(ReadHeader());
  // The key and the values must come last, because TakeUsualFields counts back from the end.
  if (!usual_fields_.empty()) fields.emplace_back(kUsualKey);
  fields.insert(fields.end(), usual_fields_.begin(), usual_fields_.end());
  const ComposeValues values{
      .document_kind = std::uint16_t(type()),
      .is_news = is_news(),
      .title = GetTitle(),
      .origin_section = origin().section(),
      .origin_entry = origin().name(),
      .list_name = list_name_,
      .header_fields = std::move(fields),
      .mime_addresses = mime_addresses_,
      .tags = ownership_.tags,
      .owner = ownership_.owner,
      .access = ownership_.access,
      .original_records = original_.records,
      .original_box_kind = original_.tray ? std::uint16_t(*original_.tray) : ComposeValues::kUnknownBoxKind,
      .original_entry = original_.entry,
      .is_auto_filing = original_.files_automatically,
      .is_ruler_shown = window().IsRulerShown(),
      .checks_nothing_added = checks_nothing_added_ && text().IsUnchanged(),
      .holds_forwarded_part = original_.is_forwarded_part,
      .contains_forwards = original_.contains_forwards,
  };
  return WriteComposeStream(values, CurrentViewState(use), text());
}

// Begins with the state that the writer was restored from, if there is one. Without a spelling
// object on the view, the spelling choices and ignored words in it are thus passed on unchanged.
ComposeViewState DocWText::CurrentViewState(StreamUse use) {
  ComposeViewState state = compose_state_.value_or(ComposeViewState());
  state.for_posting = use == StreamUse::kPosting;
  state.placement = window().GetFramePlacement();
  state.caret = state.for_posting ? 0 : std::uint32_t(view()->GetCaretOffset());
  state.font = view()->GetFontInfo();
  state.colours = {view()->GetTextColour(), view()->GetBackgroundColour()};
  state.subject_state = window().header_bar().SubjectState();
  state.is_reply = window().header_bar().is_reply();
  state.mime_chosen = is_mime_chosen_;
  if (ViewSpelling* const spelling = ViewSpelling::Of(*view())) {
    state.spelling = Stored(spelling->checker().options());
    state.ignored_words.assign(spelling->checker().ignore_list().begin(), spelling->checker().ignore_list().end());
  }
  return state;
}

// ---- Restoring

void DocWText::LoadSpellOptions(SpellChecker& checker) {
  // The settings of the place come first and the letter's own choices are laid over them, so the
  // letter wins where both say something.
  checker.options() = origin().identity().spelling;
  if (!compose_state_) return;
  if (compose_state_->spelling) TakeStored(checker.options(), *compose_state_->spelling);
  checker.ignore_list().insert(compose_state_->ignored_words.begin(), compose_state_->ignored_words.end());
}

bool DocWText::LoadComposeState(const PartListBuilder& builder) {
  const ComposeValues& values = builder.values();
  const auto stored_type = Type(values.document_kind);
  const bool keeps_type =
      stored_type == Type::kReposting || stored_type == Type::kForwardingUnchanged || stored_type == Type::kCancelling;
  // Reposting, unchanged forwarding and cancelling are taken from the stream, as they decide how
  // the message is posted. A writer opened for reposting whose stream has another type becomes an
  // editing one; otherwise the type stays.
  if (keeps_type || type() == Type::kReposting) SetType(keeps_type ? stored_type : Type::kEditing);
  std::vector<std::string> fields = values.header_fields;
  usual_fields_ = TakeUsualFields(fields);
  // Another place would give the message another sender.
  if (values.origin_section != origin().section() || values.origin_entry != origin().name()) usual_fields_.clear();
  LoadHeader(header_, fields);
  mime_addresses_ = values.mime_addresses;
  list_name_ = values.list_name;
  shows_ruler_ = values.is_ruler_shown;
  compose_state_ = builder.view_state();
  is_mime_chosen_ = compose_state_->mime_chosen;
  return true;
}

// Builds the text first, then the header and view state, and stops at the first failure. The
// record number is taken over last, so a writer that couldn't be restored doesn't hold the record
// and can't drop it on closing.
bool DocWText::Restore(PartListBuilder& builder, std::uint32_t record) {
  const ComposeValues& values = builder.values();
  if (!builder.Build(text()) || !LoadComposeState(builder)) return false;
  SetTitle(values.title);
  // The stored owner may have gone since, so the number passes through UsableOwner first.
  ownership_ = {GetApp().mail().UsableOwner(values.owner), values.access, values.tags};
  original_ = {TrayOfNumber(values.original_box_kind),
               values.original_records,
               values.original_entry,
               values.is_auto_filing,
               values.holds_forwarded_part,
               values.contains_forwards};
  checks_nothing_added_ = values.checks_nothing_added;
  // The next SaveEdit hands this number to the store, so the restored letter goes on under its old
  // record.
  saved_record_ = record;
  return true;
}

}  // namespace mailapp
