/*
 * Shows a news article in a reader window and carries out the commands on it. DocReader provides
 * the text and the joined sections, while the ArticleSource in article_ knows the state of the
 * article and its place in the list. Moving on may bring another article into the same window,
 * which replaces article_ and starts the list of unread sections afresh. Marked attachments are
 * removed before that happens and before the window closes, since the removal needs the source
 * they belong to.
 */
#include "mailapp/windows/readers/doc_r_news.h"

#include <utility>

#include "core/app/user_rights.h"
#include "mailapp/commands.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/readers/strings.h"
#include "platform/base/resources.h"

namespace mailapp {

using Focus = ArticleSource::Focus;
using Interest = ArticleSource::Interest;

// The ranges go by the numbers of the commands. A command whose number falls between kKeepArticle
// and kCancelKeep, for example, reaches OnArticleCommand without an entry of its own, and the
// default case there would treat it as a cancelled keep.
const MessageMap& DocRNews::Messages() {
  using namespace command;
  static const MessageMap map{DocReader::Messages(),
                              {
                                  OnCommandRange(kDecode, kExport, &DocRNews::OnArticleCommand),
                                  OnUpdateRange(kDecode, kExport, &DocRNews::OnUpdateCommand),
                                  OnCommand(kRedisplayNewsgroup, &DocRNews::OnMoveCommand),
                                  OnCommand(kBreakThread, &DocRNews::OnArticleCommand),
                                  OnUpdate(kBreakThread, &DocRNews::OnUpdateCommand),
                                  OnCommandRange(kMarkRead, kDeclassify, &DocRNews::OnArticleCommand),
                                  OnUpdateRange(kMarkRead, kDeclassify, &DocRNews::OnUpdateCommand),
                                  OnCommand(kKill, &DocRNews::OnKill),
                                  OnCommandRange(kKeepArticle, kCancelKeep, &DocRNews::OnArticleCommand),
                                  OnCommandRange(kRequestArticle, kRequestMissingThread, &DocRNews::OnRequest),
                                  OnUpdateRange(kKill, kRequestMissingThread, &DocRNews::OnUpdateCommand),
                                  OnCommandRange(kPreviousItem, kSearchItems, &DocRNews::OnMoveCommand),
                                  OnUpdate(kSearchItems, &DocRNews::OnUpdateCommand),
                                  OnCommandRange(kReplyOrFollowUp, kReplyByEmail, &DocRNews::OnAnswer),
                                  OnUpdateRange(kReplyOrFollowUp, kReplyByEmail, &DocRNews::OnUpdateCommand),
                                  OnCommand(kStartNewsThread, &DocRNews::OnNewThread),
                                  OnCommand(kCancelArticle, &DocRNews::OnCancelArticle),
                                  OnCommand(kForwardArticle, &DocRNews::OnForward),
                                  OnUpdateRange(kCancelArticle, kForwardArticle, &DocRNews::OnUpdateCommand),
                              }};
  return map;
}

bool DocRNews::OnCmdMsg(const Command& command) {
  // A command may show the next article in this same window, which replaces article_ while a
  // method of the old source is still running. This second owner keeps that source alive until the
  // command has returned.
  const std::shared_ptr<ArticleSource> kept = article_;
  return DocReader::OnCmdMsg(command);
}

// ---- Showing an article

bool DocRNews::ShowArticle(std::unique_ptr<ArticleSource> article, bool with_headers) {
  const Hold hold(*this);
  // Must come before the new source is set, because RemoveFromStore works through article_ and
  // sections(), which still belong to the article being left.
  ApplyAttachmentRemovals();
  article_ = std::move(article);
  return LoadArticle(with_headers);
}

bool DocRNews::LoadArticle(bool with_headers) {
  body_arrived_ = false;
  unread_sections_.clear();
  if (!ShowCurrentItem(with_headers)) return false;
  // Notes just the sections that are unread now. SetReadAll can then mark them as unread again
  // without touching those that had been read before.
  for (std::uint32_t section : sections())
    if (!article_->IsRead(section)) unread_sections_.push_back(section);
  return true;
}

PartHost::Requestable DocRNews::GetRequestable() const {
  const ArticleSource::State state = article_->state();
  return {state.can_request, state.can_request_thread};
}

void DocRNews::ShowRequestMarks() {
  for (const auto& part : text().objects())
    if (part->type() == ObjectType::kBodyNotPresent) text().Invalidate(*part);
}

// The user may be elsewhere, so it stays unread until he goes on from it.
void DocRNews::ShowArrivedBody() {
  // Does nothing if the body is already shown or hasn't come yet.
  if (HasBody() || !article_->LookForBody()) return;
  const Hold hold(*this);
  if (!LoadArticle(false)) return PostClose();
  // Set after loading, since LoadArticle clears it.
  body_arrived_ = true;
}

void DocRNews::OnItemLoaded() {
  SetTitle(GroupName() + (sections().empty() ? "" : ": " + ReassembledTitle(summary().subject)));
}

void DocRNews::SetReadAll(bool read) {
  // The mark is settled either way. An article that the user has set to unread would otherwise be
  // marked as read when he moves on.
  body_arrived_ = false;
  for (std::uint32_t section : unread_sections_) article_->SetRead(section, read);
  if (const items::StoredItem* item = GetItem()) article_->SetRead(item->message, read);
}

void DocRNews::OnFrameClosing() {
  // The exchange lets the rest run once, even if the frame reports its closing again. It also
  // stops when no article was ever set or the whole program is closing.
  if (std::exchange(is_closed_, true) || !article_ || GetApp().IsClosing()) return;
  const Hold hold(*this);
  ApplyAttachmentRemovals();
  article_->ReaderClosed();
}

bool DocRNews::CanRemoveAttachments() {
  // The right to remove is checked first, and an article that others read as well is refused with
  // a warning even to those who have it.
  if (!core::GetUserRights().Check(core::kKillArticles, text::kRemoveAttachmentTitle)) return false;
  if (!article_->IsReadByOthers()) return true;
  WarnUser(text::kRemoveAttachmentTitle, LoadString(text::kRemovalForOthers));
  return false;
}

bool DocRNews::RemoveFromStore(const std::vector<items::RemovedPart>& removed) {
  return article_->RemoveAttachments(removed, sections());
}

// ---- Commands

bool DocRNews::IsCommandEnabled(UINT id) {
  const items::StoredItem* item = GetItem();
  // Without a stored item all commands handled here are off, including those that the default case
  // would allow.
  if (!item) return false;
  const ArticleSource::State state = article_->state();
  switch (id) {
    case command::kDecode:
    case command::kExport:
      return item->HasText();
    case command::kBreakThread:
      return !state.starts_thread;
    case command::kMarkRead:
    case command::kMarkUnread:
      // Offers the one of the two that would change something: for an unread item IsRead() is
      // false, which equals the comparison for kMarkRead but not for kMarkUnread. The pair for
      // keeping works in the same way.
      return state.is_present && item->IsRead() == (id == command::kMarkUnread);
    case command::kKeepArticle:
    case command::kCancelKeep:
      return state.is_kept == (id == command::kCancelKeep);
    // A request makes sense unless the text is both on the screen and in the store. Mailing lists
    // and local groups are left out.
    case command::kRequestArticle:
    case command::kRequestMissingBody:
    case command::kRequestMissingThread:
      // The text that is shown may have gone from the store, or come there.
      return !(HasBody() && item->HasText()) && !GetListAddress() && !article_->group().is_local;
    case command::kCancelRequest:
      return state.is_requested;
    case command::kSearchItems:
      return HoldsItemSearch();
    // An answer needs something to quote, so a selection in the view will do when the item has no
    // text.
    case command::kReplyOrFollowUp:
    case command::kFollowUp:
    case command::kReplyByEmail:
      return item->HasText() || (view() && view()->HasSelection());
    case command::kForwardArticle:
      return state.is_present;
    default:
      return true;
  }
}

void DocRNews::OnArticleCommand(UINT id) {
  switch (id) {
    case command::kDecode:
      return article_->Decode(sections());
    case command::kExport:
      return article_->Export(sections());
    case command::kBreakThread:
      return article_->BreakThread();
    case command::kMarkRead:
    case command::kMarkUnread:
      return SetReadAll(id == command::kMarkRead);
    case command::kClassInteresting:
      return article_->ClassifyThread(Interest::kInteresting);
    case command::kClassUninteresting:
      return article_->ClassifyThread(Interest::kUninteresting);
    case command::kDeclassify:
      return article_->ClassifyThread(Interest::kUnclassified);
    default: {
      // Only the two commands for keeping arrive here, and whatever isn't kKeepArticle cancels.
      const bool keeps = id == command::kKeepArticle;
      if (core::GetUserRights().Check(core::kKeepArticles, keeps ? text::kKeepArticleTitle : text::kCancelKeepTitle))
        article_->Keep(keeps);
    }
  }
}

void DocRNews::OnMoveCommand(UINT id) {
  const Sections parts = sections();  // These change when the next article is shown.
  if (id == command::kSearchItems) return article_->SearchAgain();
  if (id == command::kRedisplayNewsgroup) {
    ReleaseSearch(origin());
    return article_->GoToArticle(Focus::kToList);
  }
  // An article whose body came in while it was open has stayed unread so far. Going on from it
  // counts as having read it, whereas returning to the list above does not.
  if (body_arrived_) SetReadAll(true);
  article_->GoToArticle(Focus::kStays);
  if (id == command::kPreviousItem)
    article_->OpenPrevious(parts);
  else if (id == command::kNextItem)
    article_->OpenNext(parts);
  else
    article_->OpenNextUnread();
}

// Goes through OnCmdMsg and not straight to OnMoveCommand, so that the source is kept alive while
// the next article replaces it.
void DocRNews::GoToNextUnread() { OnCmdMsg({.id = command::kNextUnread}); }

void DocRNews::OnRequest(UINT id) {
  using Request = ArticleSource::Request;
  // Checked again here, as the state of the article can change after the menu was last updated.
  if (!IsCommandEnabled(id)) return;
  article_->GoToArticle(Focus::kStays);
  if (id == command::kCancelRequest) return article_->CancelRequest();
  article_->RequestBody(id == command::kRequestMissingBody     ? Request::kArticle
                        : id == command::kRequestMissingThread ? Request::kThread
                                                               : Request::kAsk);
}

void DocRNews::OnKill() {
  article_->GoToArticle(Focus::kStays);
  article_->Kill();
  BringToFront();
}

// ---- Writing

void DocRNews::OnAnswer(UINT id) {
  const std::optional<MailingListTarget> list = GetListAddress();
  // A reply by email needs no question. In the other cases the user chooses, and no value means
  // that he has changed his mind.
  std::optional<ReplyKind> kind = ReplyKind::kPrivateMail;
  if (id != command::kReplyByEmail)
    kind = ChooseReplyKind({.is_mailing_list = list.has_value(),
                            .author_wants_mail = article_->state().author_wants_mail,
                            .offers_private = id == command::kReplyOrFollowUp});
  if (!kind) return;
  ReleaseSearch(origin());
  article_->GoToArticle(Focus::kStays);
  // Fetched after the question and the move in the list, and it may be null by then.
  items::StoredItem* item = GetItem();
  if (!item || !OpenReply(origin(), {.item = *item, .reader = this}, *kind, list)) return;
  // Marked as read once the reply is really open, so a reply that fails leaves the article as it
  // was.
  if (body_arrived_) SetReadAll(true);
  if (kind != ReplyKind::kPrivateMail) article_->NoteAnswered(*kind);
  // Stays open while attachments are marked, because closing would carry out their removal.
  if (removals_.empty()) PostClose();
}

void DocRNews::OnNewThread() {
  if (const std::optional<MailingListTarget> list = GetListAddress())
    OpenNewListMessage(origin(), *list);
  else
    OpenNewArticle(origin(), GroupName());
}

void DocRNews::OnCancelArticle() {
  ReleaseSearch(origin());
  article_->GoToArticle(Focus::kStays);
  // The window closes if the article was in fact cancelled; otherwise the user still has it before
  // him.
  if (items::StoredItem* item = GetItem(); item && CancelArticle(origin(), {.item = *item})) PostClose();
}

void DocRNews::OnForward() {
  article_->GoToArticle(Focus::kStays);
  if (items::StoredItem* item = GetItem(); item && ForwardByMail(origin(), {.item = *item})) PostClose();
}

}  // namespace mailapp
