// How a writer is left: by posting or by abandoning its message.
#include <algorithm>
#include <utility>

#include "core/app/window_messages.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/news/open_news.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/trays/rejections.h"
#include "mailapp/windows/writers/doc_w_text.h"
#include "mailapp/windows/writers/frame_w_text.h"
#include "mailapp/windows/writers/mime_recipients.h"
#include "mailapp/windows/writers/strings.h"
#include "message/posting/strings.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

constexpr int kPitchBits = 0x03;

}  // namespace

void DocWText::OnAbandon() {
  if (is_posting_) return;
  BringToFront();  // The user sees what the question is about.
  if (AskYesNo(text::kPostingTitle, LoadString(text::kConfirmAbandon))) PostOrAbandon(PostAction::kAbandon);
}

void DocWText::PostOrAbandon(PostAction action) {
  if (is_posting_ || closing_ != Closing::kRefused) return;
  if (action != PostAction::kAbandon) BringToFront();  // It may be an icon, or have been left beside the speller.
  const Hold hold(*this);
  const bool needs_spelling = !Resends() && !(is_for_machine_ && text().IsUnchanged());
  if (action == PostAction::kPost && needs_spelling && !view()->CheckSpellingBeforeSend()) return;
  if (action != PostAction::kAbandon) CheckMime();

  // Posting may ask something that nobody answers before the session ends, and the text can't be saved meanwhile.
  if (action != PostAction::kAbandon && UnsavedChanges() != 0 && !SaveEdit()) {
    WarnUser(text::kPostingTitle, LoadString(text::kFailedToPost) + LoadString(text::kPostingAbandoned));
    return;
  }
  is_posting_ = true;
  const bool was_read_only = std::exchange(text().settings().read_only, true);
  if (Post(action)) {
    // The message is in the store now, and a crash must not bring it back as an unsent one.
    closing_ = Closing::kFinished;
    OnFrameClosing();
    if (action == PostAction::kAbandon)
      NotifyItemsChanged({}, kWasteChanged);
    else
      FinishPosting();
    PostClose();
  } else {
    text().settings().read_only = was_read_only;
    if (action != PostAction::kAbandon) view()->ResetSendCheck();
  }
  is_posting_ = false;
}

bool DocWText::Post(PostAction action) {
  // Posting changes the header, so it gets a copy.
  items::ReplyBuilder header = ReadHeader();
  if (!header.CheckBeforePosting(
          {.silent = action == PostAction::kAbandon, .subject_optional = Resends(), .posting_now = true})) {
    window().header_bar().FocusFirstEmptyField();  // The address that was missing must not end up in the text.
    return false;
  }
  // A forwarded message may have come into the text after the choice of MIME.
  if (action != PostAction::kAbandon && text().AskObjects()) view()->ShowMimeNotice();

  Posting posting(GetApp().mail(), text(), header, PostingOptions(action, header));
  const bool is_done = posting.Run();
  if (posting.objection()) {
    BringToFront();
    ShowPane(Pane::kText);
    window().ForgetBarFocus();
    view()->SetFocus();
    view()->SelectRange(*posting.objection());
  }
  const std::set<std::string>& groups = posting.changed_groups();
  if (!groups.empty()) NotifyGroupsChanged({groups.begin(), groups.end()});
  return is_done;
}

Posting::Options DocWText::PostingOptions(PostAction action, const items::ReplyBuilder& header) {
  const auto* box = dynamic_cast<const DocMailBox*>(&origin().OwnerBox());
  return {.action = action,
          .type = type(),
          .identity = Sender(),
          .checks_nothing_added = checks_nothing_added_,
          .stays_local = !is_news() && header.AllRecipientsLocal(),
          .proportional_font = (view()->GetFontInfo().lfPitchAndFamily & kPitchBits) == VARIABLE_PITCH,
          .box = box ? box->box_id() : 0,
          .tags = ownership_.tags,
          .owner = ownership_.owner,
          .access = ownership_.access,
          .refresh_seats = RefreshSeatTables,
          .confirm_mime = [this, &header] { return MimeRecipients(header.parsed, mime_addresses_).Confirm(); },
          .write_stored_copy = [this] { return WriteStream(StreamUse::kPosting); },
          .saved_record = saved_record_};
}

void DocWText::FinishPosting() {
  AnnounceOutgoing();
  // The last of several writers about one original offers to file it.
  const bool is_shared = std::ranges::any_of(GetApp().Documents<DocWText>(), [&](const DocWText* other) {
    return other->closing_ == Closing::kRefused && other->is_news() == is_news() && other->original_.IsSame(original_);
  });
  if (!is_shared && FileOriginal(GetApp().mail(), original_, type())) NotifyAllTrays();
}

// ---- Closing

bool DocWText::CanCloseFrame(CFrameWnd* frame) {
  if (closing_ != Closing::kRefused) return DocRText::CanCloseFrame(frame);
  if (is_posting_) return false;
  const Hold hold(*this);
  items::ReplyBuilder header = ReadHeader();
  static_cast<void>(header.CheckBeforePosting({.silent = true, .posting_now = true}));  // This parses it.
  BringToFront();
  const core::Answer answer = AskChoice(text::kPostingTitle, NameRecipients(LoadString(text::kCloseWillPost), header),
                                        {text::kCloseCancel, text::kClosePost, text::kCloseAbandon});
  if (answer == core::kSecondOwn || answer == core::kThirdOwn)
    frame->PostMessage(wm::kPostOrAbandon, answer == core::kSecondOwn);
  return false;
}

// A window that is destroyed in any other way leaves its saved edit to the next session.
void DocWText::OnFrameClosing() {
  if (closing_ == Closing::kFinished && saved_record_ && GetApp().mail().DropSeatText(saved_record_)) saved_record_ = 0;
}

void DocWText::CloseKeepingEdit() {
  if (closing_ == Closing::kRefused) closing_ = Closing::kKeepingEdit;
  LeavePreview();
  window().SendMessage(WM_CLOSE);
}

}  // namespace mailapp
