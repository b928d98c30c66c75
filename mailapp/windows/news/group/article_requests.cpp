/*
 * Carries out requests for articles, and asks when it isn't clear whether one article or its
 * thread is meant. RequestAll drops what can't be requested and passes the rest to RequestOne or
 * to a loop with progress; both reach RequestArticle, which goes by the kind of group to
 * RequestBrowsed or RequestMissing. The answer about the thread is kept in options_.answer, so a
 * run over several articles asks that just once. False from any of these ends the run.
 */
#include "mailapp/windows/news/group/article_requests.h"

#include "core/base/format.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/operation_list.h"
#include "mailapp/windows/news/group/article_actions.h"
#include "mailapp/windows/news/group/strings.h"
#include "mailapp/windows/news/news_session.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "mailapp/windows/news/stand/strings.h"
#include "mailapp/windows/trays/tray_row.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using Answer = ArticleRequests::Answer;
using uikit::AlertRequest;

void Warn(unsigned title, unsigned warning) {
  uikit::AlertWarnId(GetApp().main_window(), title, AlertRequest(warning));
}

// Anything but Yes counts as a no.
bool Ask(const AlertRequest& question) {
  return uikit::AlertAskId(GetApp().main_window(), text::kNewsTitle, question) == IDYES;
}

std::optional<Answer> Choose(const AlertRequest& question, unsigned article_button, unsigned thread_button) {
  const int button = uikit::AlertChoiceId(GetApp().main_window(), MB_ICONQUESTION, true, text::kNewsTitle, question,
                                          article_button, thread_button);
  if (button == uikit::kAlertFirst) return Answer::kArticle;
  // Nothing means that neither button was chosen, which the callers treat as a reason to stop.
  return button == uikit::kAlertSecond ? std::optional(Answer::kThread) : std::nullopt;
}

}  // namespace

bool IsRequestable(const ItemNode& item) {
  if (item.list().IsLocal()) return false;
  // With its text here, an article in a browsed group can still be requested for the sake of its
  // thread, until that is requested too.
  if (item.list().IsBrowsed()) return !item.HasText() || !item.Is(ItemNode::kThreadRequested);
  return !item.HasText() && !item.Is(ItemNode::kRequested);
}

void ArticleRequests::RequestOne(ItemNode& item) {
  // While a question is up, the group's windows may close, but the list isn't loaded anew.
  const std::shared_ptr<ItemList> held = item.list().shared_from_this();
  const ListOperation running;
  // The question about an article that is here already is only about its thread.
  const bool meant_thread =
      item.list().IsBrowsed() && !item.Is(ItemNode::kThreadRequested) && options_.answer != Answer::kArticle;
  // What `meant_thread` reads must be read before this call, which may set both the thread's mark
  // and the answer.
  RequestArticle(item);
  GetNewsLists().Announce();
  // Only an article whose text turns out to be here, when no thread was meant, is worth the
  // warning.
  if (!item.HasText() || meant_thread) return;
  QueueGroupNotice(item.list().id());
  Warn(text::kRequestArticleTitle, text::kAlreadyAvailable);
  // The stand may have been closed while the warning was up.
  if (GetApp().IsOpen(&stand_)) stand_.OpenArticle(item);
}

void ArticleRequests::RequestAll(const std::vector<ItemNode*>& chosen) {
  std::vector<ItemNode*> items = chosen;
  std::erase_if(items, [](const ItemNode* item) { return !IsRequestable(*item); });
  // Counts what is left after the filter: of three chosen articles with one requestable, that one
  // is treated as a single request, with its own wording and warnings.
  several_ = items.size() > 1;
  if (items.size() == 1) return RequestOne(*items.front());
  ApplyToArticles(text::kRequestArticlesTitle, items, [this](ItemNode& item) { return RequestArticle(item); });
}

bool ArticleRequests::RequestArticle(ItemNode& item) {
  // Brings the item up to date first, since the choices below depend on its text and marks.
  if (!item.Refresh()) return false;
  if (item.list().IsBrowsed()) return RequestBrowsed(item);
  // Text that is here already counts as success, so a run goes on to the next article.
  return item.HasText() || RequestMissing(item);
}

// For a group whose articles come whole. One is only missing when it was killed, or never came and others refer to it.
bool ArticleRequests::RequestMissing(ItemNode& item) {
  if (item.list().IsLocal()) {
    Warn(text::kOpenArticleTitle,
         item.list().IsMailingList() ? text::kCannotRequestFromList : text::kCannotRequestLocal);
    return false;
  }
  const std::string id = item.GetMessageId().value_or("");
  if (id.empty()) {
    // Without an id there is nothing to ask a server for. In a run this passes without a warning
    // and returns true, so one such article doesn't hold up the others.
    if (!several_) Warn(text::kNewsTitle, text::kCannotBeFetched);
    QueueGroupNotice(item.list().id());
    return true;
  }
  if (item.Is(ItemNode::kThreadKilled)) {
    // Asked only when no answer is known yet. Without one, the result is false and nothing is
    // requested.
    if (!options_.answer) options_.answer = AskAboutKilledThread();
    return options_.answer && (options_.answer == Answer::kThread ? item.thread->Unkill() : item.Request());
  }
  AlertRequest question(text::kArticleNotAvailable);
  question.Append(id, uikit::kAlertBlock);
  question.AppendId(text::kMarkRequested);
  // With asks_first off, the request is made without a question. A no returns false, like a
  // request that failed.
  return (!options_.asks_first || Ask(question)) && item.Request();
}

// For a group of which only the headers come.
bool ArticleRequests::RequestBrowsed(ItemNode& item) {
  if (item.Is(ItemNode::kThreadRequested)) return item.Request();
  // A collapsed head stands for its whole thread, so all of it is requested without a question,
  // unless just_this is set. A thread of one article goes on to the question.
  if (item.IsCollapsedHead() && !options_.just_this && item.thread->items().size() > 1)
    return item.thread->RequestAll();
  if (!options_.answer) options_.answer = AskAboutThread(item);
  return options_.answer && (options_.answer == Answer::kThread ? item.thread->RequestAll() : item.Request());
}

std::optional<Answer> ArticleRequests::AskAboutKilledThread() const {
  // Several articles take precedence over asks_first, as the wording for a single one wouldn't fit
  // them.
  const unsigned statement = several_              ? text::kSomeInKilledThread
                             : options_.asks_first ? text::kInKilledThreadUnavailable
                                                   : text::kInKilledThread;
  return Choose(LoadString(statement) + "\n\n" +
                    LoadString(several_ ? text::kRequestOrUnkillThreads : text::kRequestOrUnkillThread),
                text::kRequestArticleButton, text::kUnkillThreadButton);
}

std::optional<Answer> ArticleRequests::AskAboutThread(const ItemNode& item) const {
  if (several_)
    return Choose(AlertRequest(text::kRequestArticlesOrThreads), text::kSelectedArticlesButton,
                  text::kRequestThreadButton);
  AlertRequest question(text::kRequestingArticle);
  question.Append(item.GetMessageId().value_or(""), uikit::kAlertBlock);
  if (const std::string sender = NameOrAddress(item.GetSender()); !sender.empty())
    question.Append(core::FormatRes(text::kRequestedArticleBy, sender));
  question.AppendId(text::kRequestWholeThread);
  // With the text here, requesting the article alone would be pointless, so the question is a
  // plain yes or no about the thread, and a no gives no answer rather than kArticle.
  if (!item.HasText()) return Choose(question, text::kRequestArticleButton, text::kRequestThreadButton);
  return Ask(question) ? std::optional(Answer::kThread) : std::nullopt;
}

}  // namespace mailapp
