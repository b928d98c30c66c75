// How a writer is stored as a compose stream, and made again from one.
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

StoredSpelling Stored(const SpellOptions& options) {
  StoredSpelling stored{options.GetFlags(), options.language, {}, {options.add_to.begin(), options.add_to.end()}};
  for (const auto& [id, is_enabled] : options.dictionaries) stored.dictionaries.push_back({id, is_enabled});
  return stored;
}

// Dictionaries that have come since keep what the options say of them.
void TakeStored(SpellOptions& options, const StoredSpelling& stored) {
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
  header.to = header.GetTo();
  header.cc = header.GetCc();
  header.bcc = header.GetBcc();
  return header.SaveFields();
}

void LoadHeader(items::ReplyBuilder& header, const std::vector<std::string>& fields) {
  header.LoadFields(fields);
  header.SetTo(header.GetTo());
  header.SetCc(header.GetCc());
  header.SetBcc(header.GetBcc());
}

std::optional<store::Tray> TrayOfNumber(std::uint16_t number) {
  const bool is_tray = number >= std::uint16_t(store::Tray::kAll) && number <= std::uint16_t(store::Tray::kMailList);
  return is_tray ? std::optional(store::Tray(number)) : std::nullopt;
}

}  // namespace

// ---- Saving

void DocWText::OnViewReady(EView& view) {
  DocRText::OnViewReady(view);
  saved_changes_ = text().change_count() + other_changes_;
  view.SetSubjectCheckPending(HasSubjectLine() && window().header_bar().IsSubjectChanged());
}

void DocWText::NoteChange() { ++other_changes_; }

std::size_t DocWText::UnsavedChanges() const {
  const bool can_be_saved = view() && !is_posting_ && closing_ == Closing::kRefused;
  return can_be_saved ? text().change_count() + other_changes_ - saved_changes_ : 0;
}

bool DocWText::SaveEdit() {
  if (closing_ != Closing::kRefused) return true;
  const std::size_t changes = text().change_count() + other_changes_;
  const std::optional<message::TextBlocks> stream = WriteStream(StreamUse::kUnsentEdit);
  const std::optional<std::uint32_t> record =
      stream ? GetApp().mail().StoreSeatText(saved_record_, *stream) : std::nullopt;
  if (!record) return false;
  saved_record_ = *record;
  saved_changes_ = changes;
  return true;
}

std::optional<message::TextBlocks> DocWText::WriteStream(StreamUse use) {
  const ComposeValues values{
      .document_kind = std::uint16_t(type()),
      .is_news = is_news(),
      .title = GetTitle(),
      .origin_section = origin().section(),
      .origin_entry = origin().name(),
      .list_name = list_name_,
      .header_fields = SaveHeader(ReadHeader()),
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
  if (keeps_type || type() == Type::kReposting) SetType(keeps_type ? stored_type : Type::kEditing);
  LoadHeader(header_, values.header_fields);
  mime_addresses_ = values.mime_addresses;
  list_name_ = values.list_name;
  shows_ruler_ = values.is_ruler_shown;
  compose_state_ = builder.view_state();
  is_mime_chosen_ = compose_state_->mime_chosen;
  return true;
}

bool DocWText::Restore(PartListBuilder& builder, std::uint32_t record) {
  const ComposeValues& values = builder.values();
  if (!builder.Build(text()) || !LoadComposeState(builder)) return false;
  SetTitle(values.title);
  ownership_ = {values.owner ? values.owner : GetApp().seat(), values.access, values.tags};
  original_ = {TrayOfNumber(values.original_box_kind),
               values.original_records,
               values.original_entry,
               values.is_auto_filing,
               values.holds_forwarded_part,
               values.contains_forwards};
  checks_nothing_added_ = values.checks_nothing_added;
  saved_record_ = record;
  return true;
}

}  // namespace mailapp
