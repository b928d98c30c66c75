/*
 * Runs the Search command over a list, one match at a time. SearchItems takes ownership, shows the
 * dialog and hands over to RunSearch, which starts a walk or goes on with the kept one; FindNext
 * advances it to the next match, which is then opened in a reader. The walk, its owner and the
 * options outlive the command, so a later one can continue. Windows can close while the dialog or
 * the walk runs, so the state is checked again after both.
 */
#include "mailapp/shell/lists/item_search.h"

#include "core/base/format.h"
#include "mailapp/shell/frame/find_replace_dialog.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/lists/list_progress.h"
#include "mailapp/shell/lists/search_dialog.h"
#include "mailapp/shell/lists/strings.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

// A search that can go on.
struct Search {
  SearchScope scope;
  ItemWalk walk;
};

ListSearchOptions options;
const DocStand* owner = nullptr;
std::shared_ptr<Search> search;  // Whoever runs it holds it too, since windows react meanwhile.
bool is_running = false;

struct Found {
  ItemPtr item;
  bool in_header = false;
};

Found FindNext(ItemListView& view, const std::string& noun) {
  const std::shared_ptr<Search> running = search;
  ListProgress progress(view, LoadString(text::kSearching) + " " + noun);
  // Releasing the search sets `search` to null, so a loop that is still running ends here.
  while (!progress.IsCancelled() && search == running) {
    const ItemPtr item = running->walk();
    const std::optional<std::string> subject = item ? item->GetSubject() : std::nullopt;
    if (!subject) break;
    if (options.unread_only && !view.IsUnread(*item)) continue;
    progress.SetText(*subject);
    const std::optional<items::StoredItem::Match> match = item->MatchesSearch(options.match);
    if (match && match->is_cancelled) break;
    if (match && match->found) return {item, match->in_header};
  }
  return {};
}

void ShowMatchIn(CView& reader) {
  FrameOff& frame = GetApp().frame();
  if (!frame.find_dialog()) {
    SetFindState({.find_text = options.match.text,
                  .flags = FR_DOWN | (options.match.match_case ? FR_MATCHCASE : 0u) |
                           (options.match.whole_word ? FR_WHOLEWORD : 0u)});
    frame.OpenFind(reader);
  }
  reader.SendMessage(FindReplaceMessage());
  frame.SetFindTarget(reader);
}

// Returns whether something was found.
bool RunSearch(ItemListView& view, bool restart) {
  if (restart || !search) {
    search.reset();
    GetApp().frame().CloseFind();
    ItemWalk walk = view.StartSearch(options.scope);
    if (!walk) return false;
    search = std::make_shared<Search>(Search{options.scope, std::move(walk)});
  }
  // The view may be gone when FindNext returns, so the handle and the noun are fetched before it,
  // and the view is not touched again until IsWindow has been asked.
  const HWND window = view;
  const std::string noun = LoadString(view.place().IsNews() ? text::kSearchedArticles : text::kSearchedMessages);
  const Found found = FindNext(view, noun);
  if (!IsWindow(window)) return false;
  if (!found.item) {
    uikit::AlertInfo(window, core::FormatRes(text::kFinishedSearching, noun),
                     core::FormatRes(text::kForTheString, options.match.text));
    return false;
  }
  CView* reader = view.OpenFound(found.item, found.in_header);
  if (reader && options.match.in == items::ItemSearch::In::kText) ShowMatchIn(*reader);
  return true;
}

}  // namespace

bool SearchItems(ItemListView& view) {
  if (is_running) return true;
  is_running = true;
  const DocStand* place = &view.place();
  // SetSearchOwner refuses while another document owns the search, so that one is released first.
  if (owner != place) SetSearchOwner(nullptr);
  SetSearchOwner(place);

  SearchDialog dialog(GetApp().main_window(), options,
                      {.is_news = place->IsNews(),
                       .has_single_selection = view.SelectionIsSingle(),
                       .under_way = search ? std::optional(search->scope) : std::nullopt});
  const std::intptr_t answer = dialog.DoModal();
  const bool searches = answer == SearchDialog::kSearchFirst || answer == SearchDialog::kSearchNext;
  // If the document was released while the dialog was open, `owner` has changed and `view` is not
  // used. After a match the ownership stays, so that Search Next can go on.
  if (!searches || owner != place || !RunSearch(view, answer == SearchDialog::kSearchFirst)) SetSearchOwner(nullptr);
  is_running = false;
  return searches;
}

bool IsSearchOwner(const DocStand* document) { return owner && (!document || document == owner); }

bool SetSearchOwner(const DocStand* document) {
  // A document that takes the search again keeps its walk; below this line the walk is dropped.
  if (owner && document) return owner == document;
  owner = document;
  search.reset();
  return true;
}

void ReleaseSearch(const DocStand& document) {
  if (owner == &document) SetSearchOwner(nullptr);
}

}  // namespace mailapp
