/*
 * Manages the text of a shown message and the life of its window, and gives the view its fonts,
 * colours and printed header. A new text is set up from the document's type, while the one that
 * the view is attached to is kept aside until loading has finished. Closing is refused while a
 * Hold lives; the refusal is remembered, and the last Hold to go posts the close again. If the
 * stand closes during that time, the document goes on without it and uses the default box.
 */
#include "mailapp/windows/readers/doc_r_text.h"

#include <utility>

#include "core/app/user_rights.h"
#include "items/reply_builder.h"
#include "mailapp/editor/layout/text_print_job.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/lists/item_files.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "message/header/encoded_words.h"
#include "message/header/header_lines.h"
#include "platform/frame/preview_view.h"

namespace mailapp {
namespace {

// In half characters.
constexpr int kReaderMargin = 200, kUsualMargin = 144, kQuotedWrapColumn = 160;

// A writer uses its quoted colour where a reader has one for header lines, and a reader shows
// signatures in its plain text colour.
TextColours ColoursOf(const Colors& colors, bool of_writer) {
  if (of_writer)
    return {colors[kWriterText],         colors[kWriterBackground],
            colors[kWriterSelectedText], colors[kWriterSelectedBackground],
            colors[kWriterQuotedText],   colors[kWriterQuotedText],
            colors[kWriterSignatureText]};
  return {colors[kReaderText],         colors[kReaderBackground],
          colors[kReaderSelectedText], colors[kReaderSelectedBackground],
          colors[kReaderQuotedText],   colors[kReaderHeaderText],
          colors[kReaderText]};
}

}  // namespace

DocRText::DocRText(Kind kind, Type type, DocStand& origin) : kind_(kind), type_(type), origin_(&origin) {
  // This has to come first, since SetType writes into the settings of text_.
  NewText();
  SetType(type);
}

DocRText::~DocRText() = default;

// HasOrigin compares the pointer itself, so a document that has lost its stand doesn't count as
// one of the default box.
DocStand& DocRText::origin() const { return origin_ ? *origin_ : *GetApp().default_box(); }

// ---- The text

void DocRText::SetType(Type type) {
  // The type is set before the rest because IsReadOnly, IsWriter and TextKind are all derived from
  // it.
  type_ = type;
  shows_ruler_ = !IsReadOnly() && type != Type::kCancelling;
  text_->settings().read_only = IsReadOnly();
  text_->settings().writer_text = IsWriter();
  text_->set_kind(TextKind());
}

BlockKind DocRText::TextKind() const {
  return type_ == Type::kQuoting   ? BlockKind::kQuotedInReply
         : type_ == Type::kEditing ? BlockKind::kQuoted
                                   : BlockKind::kPlain;
}

void DocRText::LeavePreview() {
  if (auto* preview = frame() ? dynamic_cast<CPreviewView*>(frame()->GetActiveView()) : nullptr)
    preview->OnPreviewClose();
}

void DocRText::NewText() {
  LeavePreview();  // It has laid out the former text.
  // Only the first text is kept aside. If NewText runs again before ShowNewText, as in
  // JoinSections, text_ was never attached to the view and can be freed, while replaced_text_ has
  // to stay.
  if (view_ && !replaced_text_) replaced_text_ = std::move(text_);
  text_ = std::make_unique<DocumentText>(
      IsWriter() ? DocumentText::Options{.right_margin = kUsualMargin, .quoted_wrap_column = kQuotedWrapColumn}
                 : DocumentText::Options{.right_margin = kReaderMargin, .wrap_column = kUsualMargin});
  text_->settings().read_only = IsReadOnly();
  text_->settings().writer_text = IsWriter();
  text_->set_kind(TextKind());
  signature_start_.reset();
  is_header_suspect_ = false;
}

void DocRText::UseWideLines() {
  // A writer's text has had this margin since NewText.
  if (IsWriter()) return;
  text_->options().right_margin = kUsualMargin;
  RulerSpec{.right = kUsualMargin / 2}.ApplyTo(text_->mutable_ruler());
}

// ---- Closing

DocRText::Hold::Hold(DocRText& document) : document_(document), was_open_(GetApp().IsOpen(&document)) {
  ++document_.holds_;
}

DocRText::Hold::~Hold() {
  // The document may no longer exist here, so only its address is used. One that was not yet open
  // when the hold began, as in a first load, would also fail IsOpen, which is why was_open_ is
  // asked first.
  if (was_open_ && !GetApp().IsOpen(&document_)) return;  // The program was ended while a question was up.
  // With two nested holds the inner one only counts down from 2 to 1, and the outer one posts the
  // close. It is posted, not done here, because callers further up may still be using the
  // document.
  if (--document_.holds_ == 0 && std::exchange(document_.close_pending_, false)) document_.PostClose();
}

void DocRText::PostClose() {
  LeavePreview();  // Otherwise only that would close.
  if (frame()) frame()->PostMessage(WM_CLOSE);
}

bool DocRText::OnCmdMsg(const Command& command) {
  const Hold hold(*this);
  return DocOff::OnCmdMsg(command);
}

bool DocRText::CanCloseFrame(CFrameWnd*) {
  close_pending_ = holds_ > 0;
  return !close_pending_;
}

void DocRText::OnCloseDocument() {
  // The qualified call bypasses overrides, so that only the holds decide here. A document without
  // views closes regardless of them.
  if (!GetViews().empty() && !DocRText::CanCloseFrame(frame())) return;
  OnFrameClosing();
  DocOff::OnCloseDocument();
}

void DocRText::OriginClosing(DocStand& closing) {
  if (!HasOrigin(closing)) return;
  // With a hold alive, a document that has views survives the call below and would be left with a
  // pointer to a closed stand. Without one the origin stays set, so OnFrameClosing can still use
  // it.
  if (holds_ > 0) ForgetOrigin();
  OnCloseDocument();
}

// ---- For the view

ViewSettings DocRText::GetViewSettings() {
  const Identity& identity = origin().identity();
  ViewSettings settings{
      .font = identity.screen_font, .html_font = identity.html_font, .colours = ColoursOf(identity.colors, IsWriter())};
  // The stored state replaces only the font, the caret and, if it has colours, those of text and
  // background; the rest stays as the identity has it.
  if (!compose_state_) return settings;
  settings.font = compose_state_->font;
  settings.caret = compose_state_->caret;
  if (compose_state_->colours) {
    settings.colours.text = compose_state_->colours->text;
    settings.colours.background = compose_state_->colours->background;
  }
  return settings;
}

void DocRText::OnViewReady(EView& view) {
  view_ = &view;
  frame()->SetPositionKey(origin().section(), origin().name(), IsWriter() ? "WritePosition" : "ReadPosition",
                          FrameKid::Keep::kPlacement);
}

std::optional<std::string> DocRText::AskInsertFile(std::string_view title) {
  const Hold hold(*this);
  return mailapp::AskInsertFile(title, origin());
}

// This tests origin_, not origin(), so that a document without its stand isn't taken for part of a
// search in the default box.
bool DocRText::HoldsItemSearch() const { return !IsWriter() && origin_ && IsSearchOwner(origin_); }

// ---- Printing

void DocRText::FillPrintedHeader(items::ReplyBuilder& header) {
  items::ReplyBuilder::Replacements replacements;
  if (const std::optional<MailingListTarget> list = GetListAddress()) replacements.to = {list->address};
  header.BuildFromShown(header_lines_, replacements);
}

std::vector<std::string> DocRText::PrintedHeaderLines() {
  items::ReplyBuilder header(GetApp().installation(), core::GetUserRights(), is_news() && !GetListAddress());
  FillPrintedHeader(header);
  const std::vector<std::string> written = header.WriteHeaderLines({});
  std::vector<std::string> lines;
  for (message::HeaderLines fields(written); fields.Next();) lines.push_back(message::DecodeWords(fields.text()));
  return lines;
}

PrintSettings DocRText::GetPrintSettings() {
  const Identity& identity = origin().identity();
  return {identity.print_font, identity.html_font.lfFaceName, GetTitle(), PrintedHeaderLines()};
}

}  // namespace mailapp
