/*
 * Gathers what a writer needs around its text: the loaded original, attribution and signature,
 * ownership, and the header. header_ is the accepted header; newer edits stay in the bar and the
 * open form, and ReadHeader lays them over a copy until OK stores the result. LoadOriginal sets
 * ownership and the read options before it loads the item. The header form and the text share one
 * window, and ShowPane switches between them. Changes outside the text are reported through
 * NoteChange.
 */
#include "mailapp/windows/writers/doc_w_text.h"

#include <utility>

#include "core/base/format.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/commands.h"
#include "mailapp/display/shown_text.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/identity_combo.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/readers/strings.h"
#include "mailapp/windows/writers/frame_w_text.h"
#include "mailapp/windows/writers/header/header_form.h"
#include "mailapp/windows/writers/signature.h"
#include "mailapp/windows/writers/standard_text.h"
#include "mailapp/windows/writers/strings.h"
#include "message/posting/signature_file.h"
#include "platform/base/resources.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {

using items::MessageItem;
using ReadOptions = items::StoredItem::ReadOptions;

namespace {

constexpr int kWriterLineWidth = 80;
constexpr char kUsualSignature[] = "standard.sig";

// A default owner of 0 means that none is set. With default 0 and fallback 7, UsableOwner is asked
// about 7; with default 3 it is asked about 3. Tags come only from a mail box, so any other place
// starts with none.
Ownership OwnershipOf(DocStand& place, std::uint16_t fallback_owner = 0) {
  const Identity& identity = place.identity();
  const std::uint16_t owner = identity.default_owner ? identity.default_owner : fallback_owner;
  Ownership ownership{GetApp().mail().UsableOwner(owner), identity.default_access, {}};
  if (const auto* box = dynamic_cast<const DocMailBox*>(&place)) ownership.tags = box->record().settings.tags;
  return ownership;
}

}  // namespace

// checks_nothing_added_ starts true only for a new text or a quotation, and InsertBody clears it.
// The ownership set here has no fallback owner; LoadOriginal works it out again.
DocWText::DocWText(Kind kind, Type type, DocStand& origin)
    : DocRText(kind, type, origin),
      header_(GetApp().installation(), core::GetUserRights(), kind == Kind::kNews),
      ownership_(OwnershipOf(origin)),
      checks_nothing_added_(type == Type::kNew || type == Type::kQuoting) {
  usual_fields_ = ReadUsualFields();
  SetTitle(LoadString(kind == Kind::kNews ? text::kUntitledThread : text::kUntitledMessage));
}

DocWText::~DocWText() = default;

// The map is built at the first call and shared by all writers. The owner and access lists lead to
// the same handler whether the choice is accepted or cancelled, so that the keyboard focus is
// given back either way.
const MessageMap& DocWText::Messages() {
  static const MessageMap map{
      DocRText::Messages(),
      {
          OnCommand(command::kPost, &DocWText::OnPost),
          OnCommand(command::kAbandon, &DocWText::OnAbandon),
          OnCommand(command::kSaveSignatureAs, &DocWText::OnSaveSignature),
          OnCommand(command::kChangeSignature, &DocWText::OnChangeSignature),
          OnUpdateRange(command::kSaveSignatureAs, command::kChangeSignature, &DocWText::OnUpdateChangeSignature),
          OnUpdate(command::kInsertFile, &DocWText::OnUpdateInsertFile),
          OnCommand(command::kEditHeader, &DocWText::OnEditHeader),
          OnUpdate(command::kEditHeader, &DocWText::OnUpdateEditHeader),
          OnCommand(command::kHeaderFormOk, &DocWText::OnHeaderFormOk),
          OnCommand(command::kHeaderFormCancel, &DocWText::CloseHeaderForm),
          OnControlRange(OwnerTagsBar::kOwnerCombo, OwnerTagsBar::kAccessCombo, CBN_SELENDOK,
                         &DocWText::OnOwnershipChosen),
          OnControlRange(OwnerTagsBar::kOwnerCombo, OwnerTagsBar::kAccessCombo, CBN_SELENDCANCEL,
                         &DocWText::OnOwnershipChosen),
          OnCommand(command::kChangeTags, &DocWText::OnChangeTags),
      }};
  return map;
}

// Needs a frame. Code that may run before the window opens must test frame() first, as ReadHeader
// does.
FrameWText& DocWText::window() const { return static_cast<FrameWText&>(*frame()); }

// The order matters: the settings are followed a last time while the origin is still there, and
// only then are the usual fields and the origin given up.
void DocWText::OriginClosing(DocStand& closing) {
  if (!HasOrigin(closing)) return;
  FollowSettings();
  usual_fields_.clear();
  ForgetOrigin();
}

items::SenderIdentity DocWText::Sender() const {
  const Identity& identity = origin().identity();
  // The values are passed by position, so their order must match that of SenderIdentity.
  return {identity.full_name,    identity.sender, identity.domain,  identity.reply_to,
          identity.organization, identity.mdn_to, origin().IsNews()};
}

// ---- The original

DocWText::Quoting DocWText::AskWhatToQuote(const Original& original) const {
  // The question comes up only in a reply to a whole message whose reader has something selected.
  // An item without text of its own leaves just the selection to quote, so nothing is asked then.
  const EView* source = original.reader ? original.reader->view() : nullptr;
  if (type() != Type::kQuoting || original.enclosed || !source || !source->HasSelection()) return Quoting::kAll;
  if (!original.item.HasText()) return Quoting::kSelection;
  const std::string noun = LoadString(original.item.IsMail() ? text::kMessageNoun : text::kArticleNoun);
  const core::Answer answer = AskChoice(text::kReplyWriterTitle, core::FormatRes(text::kQuoteSelectionQuestion, noun),
                                        {text::kQuoteSelected, text::kQuoteNormally});
  // An answer that is neither of the two buttons counts as Cancel, and LoadOriginal then returns
  // false.
  return answer == core::kFirstOwn    ? Quoting::kSelection
         : answer == core::kSecondOwn ? Quoting::kAll
                                      : Quoting::kCancelled;
}

bool DocWText::LoadOriginal(const Original& original) {
  const auto* mail = dynamic_cast<const MessageItem*>(&original.item);
  // News takes its ownership from the origin, but a letter takes it from the default mail box,
  // wherever it was begun. The sender's seat stands in if that place has no default owner.
  DocStand& place = is_news() ? origin() : *GetApp().default_box();
  ownership_ = OwnershipOf(place, place.identity().sender_seat);
  // Access and tags follow the stored message, while the owner stays the one found above. A cancel
  // keeps the defaults of its place.
  if (mail && type() != Type::kCancelling)
    std::tie(ownership_.access, ownership_.tags) = std::tie(mail->access_kind, mail->tags);
  if (mail && original.tray)
    original_ = {original.tray, {mail->message}, mail->recipient, original.files_automatically};
  // Must follow the assignment above, which replaces the whole of original_ and would reset this
  // flag.
  original_.is_forwarded_part = original.enclosed.has_value();

  const Quoting quoting = AskWhatToQuote(original);
  if (quoting == Quoting::kCancelled) return false;
  ReadOptions options;
  // Declared outside the branch because options.shown points into it, so it has to live until
  // LoadItem returns.
  std::optional<ShownText> selection;
  if (quoting == Quoting::kSelection)
    options.shown = &selection.emplace(original.reader->text(), original.reader->view()->GetSelection());
  // An enclosed message is read by its line range within the item. AskWhatToQuote returns kAll for
  // it, so a range and a selection are never both set.
  if (original.enclosed) {
    options.range = original.enclosed->lines;
    options.kind = original.enclosed->is_mail ? ReadOptions::kMail : ReadOptions::kArticle;
  } else if (mail && mail->Is(MessageItem::kOutgoing) && (type() == Type::kEditing || type() == Type::kReposting)) {
    // Only its writer gets that copy, since it names the blind recipients.
    options.prefer_stored_copy = mail->mail().FindStoredCopy(mail->message) == store::Found::kFound;
  }

  source_reader_ = original.reader;
  const bool is_loaded = LoadItem(original.item, options);
  // Set only during the load. CollectSections would otherwise go on using a reader that may close
  // before this writer does.
  source_reader_ = nullptr;
  // The message itself is already the first record, so it is skipped here. For message 10 with
  // sections 10, 11 and 12, the records become 10, 11, 12.
  for (std::uint32_t section : sections())
    if (original_.tray && section != original.item.message) original_.records.push_back(section);
  // Comes after the load, so that it overrides whatever MIME setting the load has left in a
  // follow-up.
  if (is_news() && type() == Type::kQuoting) text().settings().is_mime = false;
  return is_loaded;
}

std::optional<DocRText::Sections> DocWText::CollectSections(items::StoredItem& item) {
  // What is sent on as a part is one stored message.
  if (type() == Type::kForwarding) return Sections();
  // The sections of an open reader are taken as they are, so the reply covers the same ones.
  // Without a reader the base class collects them.
  return source_reader_ ? source_reader_->sections() : DocRText::CollectSections(item);
}

// A reply begins on the empty line between the quotation and the signature.
ViewSettings DocWText::GetViewSettings() {
  ViewSettings settings = DocRText::GetViewSettings();
  // If the signature starts at offset 120, the caret goes to 119. A document with a compose state
  // keeps the caret that the base class gives.
  if (type() == Type::kQuoting && !compose_state()) settings.caret = text().SignatureStart() - 1;
  return settings;
}

int DocWText::GetLineWidth() const { return kWriterLineWidth; }

DocRText::Answer DocWText::FillHeaderSummary(const message::MessageHeader& header) {
  // InsertTemplate fills its patterns from these values, so a header has to pass through here
  // before a template is inserted.
  template_values_ = header.AttributionFields(origin().CurrentGroupName());
  // Whoever sent the quoted message with MIME can read it. The mail writer's CheckMime uses these
  // addresses when it judges the recipients.
  if (type() == Type::kQuoting && header.has_mime_version)
    for (const message::NamedAddress& author : header.from) mime_addresses_.push_back(author.address);
  return DocRText::FillHeaderSummary(header);
}

void DocWText::TakeBuildLists(const message::Mailboxes& people) {
  enclosed_people_ = people;
  original_.contains_forwards = !people.empty();
}

// ---- Standard texts and signatures

void DocWText::InsertTemplate(std::string_view pattern) { mailapp::InsertTemplate(text(), pattern, template_values_); }

// Takes the fields from the header it is given, not from template_values_, so it can serve a
// header other than the last one summarized. An empty pattern gives no line at all.
std::vector<std::string> DocWText::AttributionLines(const message::MessageHeader& header) {
  const std::string& pattern = origin().identity().attribution;
  if (pattern.empty()) return {};
  return TemplateLines(ExpandTemplate(pattern, header.AttributionFields(origin().CurrentGroupName())));
}

void DocWText::InsertBody(const std::vector<std::string>& lines) {
  // Set first, so that the new lines don't continue the kind of block that was inserted before
  // them, such as a quotation.
  text().set_kind(BlockKind::kPlain);
  for (const std::string& line : lines) text().InsertLine(line);
  if (!lines.empty()) checks_nothing_added_ = false;
}

void DocWText::InsertSignature() {
  // A signature that can't be loaded becomes an empty one here, whereas OnChangeSignature keeps
  // the old one after a failed load.
  const Identity& identity = origin().identity();
  ReplaceSignature(text(),
                   message::LoadSignature(identity.signature, identity.full_name).value_or(std::vector<std::string>()));
}

void DocWText::InsertEmptySignature() { ReplaceSignature(text(), {}); }

void DocWText::MarkLoadedSignature() {
  if (signature_start_) MarkSignature(text(), *signature_start_);
}

void DocWText::OnChangeSignature() {
  // A copy of the identity's path, which serves as the starting point of the dialog. Cancel leaves
  // the text as it was.
  std::string path = origin().identity().signature;
  if (!ChooseSignatureFile(window(), path)) return;
  const std::optional<std::vector<std::string>> lines = message::LoadSignature(path);
  if (!lines) return;
  ReplaceSignature(text(), *lines);
  view()->RefreshAfterPartChange();
}

void DocWText::OnSaveSignature() {
  // The flags make the dialog itself ask before it replaces a file and turn down a read-only one,
  // so nothing is asked again before writing.
  uikit::XFileDialog dialog(window(), LoadString(text::kSaveSignatureTitle),
                            {.types = {uikit::kSignatureFiles},
                             .save = true,
                             .flags = OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT | OFN_NOREADONLYRETURN});
  if (dialog.Run({.name = kUsualSignature, .folder = GetApp().user_folder()}) != uikit::FileChoice::kCancelled)
    static_cast<void>(WriteSignatureFile(text(), dialog.GetPathName()));
}

// ---- The header

items::ReplyBuilder DocWText::ReadHeader() {
  // Comes before the copy, so that the copy has the current settings. The bar is read next and the
  // form last, so the form has the final say on a field that both write.
  FollowSettings();
  items::ReplyBuilder header = header_;
  if (frame()) window().header_bar().ReadInto(header);
  if (form_) form_->Save(header);
  return header;
}

// Takes over only the subject, the To addresses and the newsgroups as they are edited now. Cc and
// Bcc aren't brought in here.
void DocWText::FillPrintedHeader(items::ReplyBuilder& header) {
  const items::ReplyBuilder written = ReadHeader();
  header.subject = written.subject;
  header.to = written.GetTo();
  header.newsgroups = written.newsgroups;
}

void DocWText::ShowPane(Pane pane) {
  if (!form_) return;
  const bool shows_form = pane == Pane::kHeaderForm;
  // Asked before the panes are switched, so that it tells where the keyboard was when the switch
  // began.
  const bool has_keyboard = GetActiveWindow() == GetTopLevelWindow(window());  // And not the spelling dialog.
  window().ForgetBarFocus();
  uikit::XMDIChildWnd::ShowPart(*form_, shows_form);
  uikit::XMDIChildWnd::ShowPart(*view(), !shows_form);
  window().SetActiveView(shows_form ? static_cast<CView*>(form_) : view(), false);
  window().ShowRuler(!shows_form);
  window().RecalcLayout();
  if (!IsInFront()) return;  // It takes the keyboard when it comes to the front.
  // The form takes the focus whichever window was active, but the text takes it only if this
  // window already was, so a dialog that is in use keeps its keyboard.
  if (shows_form)
    form_->FocusFirstField();
  else if (has_keyboard)
    view()->SetFocus();
}

void DocWText::ShowText() {
  // The form is only hidden, not closed: form_ stays set with its edits, and the Edit Header
  // command shows it again.
  if (form_ && window().GetActiveView() == form_) ShowPane(Pane::kText);
}

void DocWText::OnEditHeader() {
  if (!form_) {
    HeaderForm* form = MakeHeaderForm();
    // form_ is set only after Open succeeds. Until then ReadHeader doesn't consult the form, and
    // after a failure the writer is still without one.
    if (!form->Open(*this)) return;
    form_ = form;
    window().header_bar().SetHeaderFormOpen(true);
  }
  ShowPane(Pane::kHeaderForm);
}

// What the user begins to type must not change a recipient.
void DocWText::ShowRecipients() {
  OnEditHeader();
  // Opening may have failed, so the form is tested again. The focus moves on to the subject only
  // when that is empty; otherwise it stays where the form has put it.
  if (form_) form_->BeginAtSender();
  if (CEdit& subject = window().header_bar().subject(); subject.GetWindowText().empty()) subject.SetFocus();
}

// A form that the spelling check has put aside can be fetched back.
void DocWText::OnUpdateEditHeader(CCmdUI& ui) {
  ui.Enable(type() != Type::kCancelling && (!form_ || window().GetActiveView() != form_));
}

void DocWText::OnHeaderFormOk() {
  // Read while the form is still open, because its edits are gone once it closes. If the check
  // fails, the form stays open with them and header_ is unchanged.
  items::ReplyBuilder header = ReadHeader();
  if (!form_ || !header.CheckBeforePosting({.subject_optional = Resends()})) return;
  header_ = std::move(header);
  CloseHeaderForm();
}

// Cancel comes straight here, so edits in the form that weren't stored in header_ are dropped. OK
// stores them first.
void DocWText::CloseHeaderForm() {
  if (!form_) return;
  ShowPane(Pane::kText);
  // ShowPane needs form_, so it runs before this. The pointer is cleared before Dismiss, so that
  // nothing called meanwhile, nor CheckMime below, reads a form that is going away.
  std::exchange(form_, nullptr)->Dismiss();
  window().header_bar().SetHeaderFormOpen(false);
  CheckMime();
  NoteChange();
}

// ---- Owner, access and tags

void DocWText::OnOwnershipChosen() {
  // This also runs after a cancelled list, so the choice is compared first: an equal one isn't
  // counted as a change, but the focus still leaves the bar.
  if (Ownership chosen = window().owner_bar().Chosen(); chosen != ownership_) {
    ownership_ = std::move(chosen);
    window().owner_bar().Fill(ownership_, true);
    NoteChange();
  }
  window().ForgetBarFocus();
  window().SetFocus();
}

void DocWText::OnChangeTags() {
  if (!ChooseTags(window(), ownership_.owner, ownership_.tags)) return;
  window().owner_bar().Fill(ownership_, true);
  NoteChange();
}

// ---- The subject, for the spelling check

std::string DocWText::GetSubjectText() const { return window().header_bar().subject().GetWindowText(); }
RECT DocWText::SubjectRect() const { return window().header_bar().subject().GetWindowRect(); }

void DocWText::SelectSubjectRange(TextRange range) {
  uikit::XEdit& subject = window().header_bar().subject();
  subject.SetSel(int(range.begin), int(range.end));
  // Setting a selection doesn't scroll an edit control, so a word far along a long subject would
  // stay out of sight without this.
  subject.SendMessage(EM_SCROLLCARET);
}

void DocWText::ReplaceSubjectSelection(std::string_view replacement) {
  // Acts on what SelectSubjectRange has selected. The copy supplies the terminating zero that a
  // string_view may lack, and true lets the user undo the replacement.
  window().header_bar().subject().ReplaceSel(std::string(replacement), true);
}

void DocWText::SetHeaderLabel(std::string_view language) { window().header_bar().SetStatusText(language); }

}  // namespace mailapp
