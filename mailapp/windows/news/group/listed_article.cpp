/*
 * Serves a reader window with the state of one article and carries out the commands given there.
 * Where the item itself is needed it is looked up again by number; if the list no longer has it,
 * queries give an empty or false answer and commands pass it over. Moves to other articles go
 * through the stand, while killing, requesting, decoding and exporting are handed to functions
 * shared with the lists. Several methods that change or refresh marks end by announcing it to the
 * news lists.
 */
#include "mailapp/windows/news/group/listed_article.h"

#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/item_files.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/news/group/article_requests.h"
#include "mailapp/windows/news/group/group_view.h"
#include "mailapp/windows/news/kill/kill_dialog.h"
#include "mailapp/windows/news/news_session.h"
#include "mailapp/windows/news/stand/news_stand.h"

namespace mailapp {

// ---- What it is

ArticleSource::Group ListedArticle::group() const {
  // The second value is true just for a local list that isn't a mailing list; a local mailing list
  // gives false there and is told by the third value.
  return {list_->name(), list_->IsLocal() && !list_->IsMailingList(), MailingListOf(*list_)};
}

// An article that is gone gives a default State, so its reader has nothing to offer for it.
ArticleSource::State ListedArticle::state() const {
  const ItemNode* article = Find();
  if (!article) return {};
  const bool is_requested = article->Is(ItemNode::kRequested), has_server = !list_->IsLocal();
  // Only a group of headers has requests for threads. Elsewhere the button takes back that the thread was killed.
  const bool thread_is_requested = list_->IsBrowsed() ? article->Is(ItemNode::kThreadRequested)
                                                      : is_requested && !article->Is(ItemNode::kThreadKilled);
  // For example, a requested article with a killed thread, in a list that has a server and isn't
  // browsed, gives can_request false but can_request_thread true.
  return {.is_present = article->Is(ItemNode::kPresent),
          .refers_to_earlier = article->Is(ItemNode::kIsReply),
          .author_wants_mail = article->Is(ItemNode::kAuthorWantsMail),
          .starts_thread = article->IsThreadHead(),
          .is_kept = article->Is(ItemNode::kKept),
          .is_requested = is_requested || article->Is(ItemNode::kThreadRequested),
          .can_request = has_server && !is_requested,
          .can_request_thread = has_server && !thread_is_requested};
}

// Refresh has to succeed before HasText is asked, so the answer rests on the refreshed item. The
// lists are told only when there is text.
bool ListedArticle::LookForBody() {
  ItemNode* article = Find();
  if (!article || !article->Refresh() || !article->HasText()) return false;
  GetNewsLists().Announce();
  return true;
}

std::optional<ArticleSource::Parts> ListedArticle::CollectParts() {
  // A missing article counts as one without parts and gives an empty list. Nullopt is kept for an
  // article whose own CollectParts failed to give an answer.
  const std::optional<std::vector<ItemNode*>> items = Find() ? Find()->CollectParts() : std::vector<ItemNode*>();
  if (!items) return std::nullopt;
  Parts parts;
  for (const ItemNode* part : *items) parts.push_back(part->message);
  return parts;
}

// ---- Going elsewhere. Each of these may destroy this object, so nothing of it is used afterwards.

void ListedArticle::GoToArticle(Focus focus) {
  // This local reference stays usable after the call, where reading the member stand_ would touch
  // a destroyed object.
  NewsStand& stand = stand_;
  stand.GoToArticle(*list_, number_);
  if (focus == Focus::kToList) uikit::ActivateViewFocus(stand.group_view());
}

// `skipped` is taken by value, so the numbers stay valid even if the caller's own go away on the
// way to the neighbour.
void ListedArticle::Open(Direction direction, Parts skipped) {
  if (const ItemNode* article = Find()) OpenNeighbour(stand_, *article, direction, skipped);
}

void ListedArticle::OpenNextUnread() {
  stand_.GoToArticle(*list_, number_);
  stand_.NextUnread(number_);
}

void ListedArticle::SearchAgain() { SearchItems(stand_.ShownView()); }
void ListedArticle::ReportExpired() { stand_.ArticleExpired(*list_); }

// The stand is called only if the application still lists its address as open.
void ListedArticle::ReaderClosed() {
  if (GetApp().IsOpen(&stand_)) stand_.ReaderClosed(list_, number_);
}

// ---- Marks

bool ListedArticle::IsRead(std::uint32_t article) const {
  // A number that the list doesn't have counts as unread.
  const ItemNode* item = list_->FindItem(article);
  return item && item->IsRead();
}

void ListedArticle::SetRead(std::uint32_t article, bool read) {
  if (ItemNode* item = list_->FindItem(article)) item->SetRead(read, true);
}

// Marks the whole thread, not just this article.
void ListedArticle::ClassifyThread(Interest interest) {
  // Indexed by Interest, so the order must match that enum: 0 clears, 1 is interesting, 2 is
  // uninteresting. A new value there needs an entry here.
  constexpr std::uint16_t kAreas[] = {0, ItemNode::kInteresting, ItemNode::kUninteresting};
  if (const ItemNode* article = Find()) article->thread->Classify(kAreas[int(interest)]);
  GetNewsLists().Announce();
}

void ListedArticle::BreakThread() {
  ItemNode* article = Find();
  if (!article) return;
  list_->BreakThread(*article);
  stand_.GoToArticle(*list_, number_);  // It has a row of its own now.
}

void ListedArticle::Keep(bool keep) {
  if (ItemNode* article = Find()) KeepArticles(*list_, {article}, keep);
}

// The article is both the sole item to act on and the current one, from which the dialog takes the
// author and subject for new rules.
void ListedArticle::Kill() {
  if (ItemNode* article = Find()) KillArticles(GetApp().main_window(), *list_, {article}, article);
}

void ListedArticle::RequestBody(Request what) {
  // With kAsk the answer is left unset. kThread answers for the thread, and every other value for
  // the article alone.
  ArticleRequests::Options options{.just_this = true};
  if (what != Request::kAsk)
    options.answer = what == Request::kThread ? ArticleRequests::Answer::kThread : ArticleRequests::Answer::kArticle;
  if (ItemNode* article = Find()) ArticleRequests(stand_, options).RequestOne(*article);
}

void ListedArticle::CancelRequest() {
  if (ItemNode* article = Find()) CancelRequestOf(*article);
  GetNewsLists().Announce();
}

void ListedArticle::NoteAnswered(ReplyKind kind) {
  if (ItemNode* article = Find()) NoteAnswer(*article, kind);
}

// ---- Its text

ItemPtrs ListedArticle::Hold(const Parts& parts) const {
  // Empty `parts` means the article itself: for article 7, {} is treated as {7}. Numbers no longer
  // in the list are left out, so the result can be shorter than `parts`, or empty.
  ItemPtrs items;
  for (const std::uint32_t number : parts.empty() ? Parts{number_} : parts)
    if (const ItemNode* item = list_->FindItem(number)) items.push_back(list_->Hold(*item));
  return items;
}

void ListedArticle::Decode(const Parts& parts) { DecodeItemList(stand_, GetApp().main_window(), Hold(parts)); }
void ListedArticle::Export(const Parts& parts) { ExportItemList(stand_, GetApp().main_window(), Hold(parts)); }

bool ListedArticle::IsReadByOthers() const {
  const ItemNode* article = Find();
  // Any answer other than kNone counts as another reader.
  return article && article->FindOtherReader() != store::Found::kNone;
}

bool ListedArticle::RemoveAttachments(const std::vector<items::RemovedPart>& removed, const Parts& parts) {
  // Stays false if the article is gone or storing fails. The change runs inside ChangeFile, and
  // its result comes out through this captured variable.
  bool stored = false;
  if (ItemNode* article = Find()) list_->ChangeFile([&] { stored = article->StoreReassembled(removed, parts); });
  GetNewsLists().Announce();
  return stored;
}

}  // namespace mailapp
