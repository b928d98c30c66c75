/*
 * Loads pages, pictures and files on worker threads and shows them in a view with a history.
 * Navigate and Revisit lead to Load, which either saves a file for a helper or gets a page, shows
 * it and then goes on to its pictures. Workers hand their results back as posted calls, which
 * WindowProc runs on the window's thread. A page load and a Fetch are separate jobs, so neither
 * replaces the other.
 */
#include "games/launchers/windows/webster.h"

#include <climits>

#include "games/launchers/windows/page_printer.h"
#include "platform/dialogs/common_dialogs.h"

namespace games {
namespace {

constexpr std::size_t kLargestPage = 16 * 1024 * 1024;  // and picture

}  // namespace

LRESULT CWebster::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (message != PostedCalls::kMessage) return PageView::WindowProc(message, wparam, lparam);
  calls_.RunNext();
  return 0;
}

void CWebster::Navigate(std::string address) {
  if (events_.BeforeNavigate(address)) Load(address, kNewVisit);
}

// Shows a shipped page at once, without a worker, a place in the history or a change to loading_.
void CWebster::ShowInterimPage(const std::string& address) {
  const std::string* html = local_pages_.Find(address);
  if (!html) return;
  SetPage(pages::Page(address, *html));
  for (const std::string& picture : page().PictureAddresses())
    if (const std::string* bytes = local_pages_.Find(picture)) SetPicture(picture, *bytes);
  events_.OnPageShown();
}

void CWebster::Revisit(int place) {
  if (place >= 0 && place < int(history_.size()))
    Load(std::string(history_[std::size_t(place)].address), place);
  else if (place == place_ && !first_address_.empty())
    Load(std::string(first_address_), kNewVisit);
}

void CWebster::Load(const std::string& address, int place) {
  if (loading_) events_.OnStatus(Status::kCancelled);
  loading_ = true;
  if (!events_.WantsFile(address)) return LoadPage(address, place);
  Save(page_job_, address, [this, address](const std::string& path) {
    // The load ends first, so that the helper's status is not overwritten by that of the load.
    EndLoad(path.empty() ? Status::kFailed : Status::kLoaded);
    if (!path.empty()) events_.OnFileSaved(address, path);
  });
}

void CWebster::LoadPage(const std::string& address, int place) {
  if (history_.empty()) first_address_ = address;
  Start(page_job_, [this, address, place](HttpGet& get, const Post& post) {
    std::string bytes, source = address, type;
    if (const std::string* local = local_pages_.Find(address)) {
      bytes = *local;
    } else if (Open(get, address, post) == HttpResult::kDone &&
               get.ReadText(bytes, kLargestPage) == HttpResult::kDone) {
      // The page takes the address that the request ended at, while the history keeps the one that
      // was asked for.
      source = get.address();
      type = get.type();
    } else {
      return post([this] { EndLoad(Status::kFailed); });
    }
    post([=, this, bytes = std::move(bytes)] {
      std::optional<pages::Page> page = MakePage(source, type, bytes);
      if (!page) return EndLoad(Status::kFailed);
      Show(address, std::move(*page), place);
      LoadPictures();
    });
  });
}

void CWebster::Show(const std::string& address, pages::Page page, int place) {
  // Has to come before SetPage, while the view still holds the old page.
  if (place_ >= 0) history_[std::size_t(place_)].scroll_position = GetScrollPosition();
  if (place == kNewVisit) {
    place = place_ + 1;
    // A new visit drops what lay ahead: at place 1 of three entries, the history is cut to two and
    // the new page becomes entry 2.
    history_.resize(std::size_t(place));
    history_.push_back({address});
  }
  place_ = place;
  SetPage(std::move(page));
  SetScrollPosition(history_[std::size_t(place_)].scroll_position);
  events_.OnPageShown();
}

void CWebster::LoadPictures() {
  std::vector<std::string> missing = page().PictureAddresses();
  std::erase(missing, page().address());  // A picture that is shown by itself is there already.
  // Starts the same job again, so a new navigation also stops the pictures. One that fails is left
  // out, and the page still counts as loaded. Calls run in order, so EndLoad comes after the last
  // picture.
  Start(page_job_, [this, missing](HttpGet& get, const Post& post) {
    for (const std::string& address : missing) {
      std::string bytes;
      if (const std::string* local = local_pages_.Find(address))
        bytes = *local;
      else if (get.Open(address) != HttpResult::kDone || get.ReadText(bytes, kLargestPage) != HttpResult::kDone)
        continue;
      post([this, address, bytes = std::move(bytes)] { SetPicture(address, bytes); });
    }
    post([this] { EndLoad(Status::kLoaded); });
  });
}

void CWebster::EndLoad(Status status) {
  // Cleared before the event, so that a load begun by its receiver is not taken for a second one
  // and keeps its own flag.
  loading_ = false;
  events_.OnStatus(status);
}

void CWebster::Fetch(const std::string& address) {
  Save(fetch_job_, address, [this](const std::string& path) {
    events_.OnStatus(path.empty() ? Status::kFailed : Status::kLoaded);
    events_.OnFetched(path);
  });
}

void CWebster::Save(Job& job, const std::string& address, std::function<void(const std::string&)> then) {
  const std::string name = PlainFileName(address);
  const std::string path = folder_.NewPath(name.empty() ? "file" : name);
  Start(job, [=, this](HttpGet& get, const Post& post) {
    // An empty path fails here and not earlier, so that the caller hears of it in the same way as
    // of any other failure.
    const bool saved =
        !path.empty() && Open(get, address, post) == HttpResult::kDone && get.Save(path) == HttpResult::kDone;
    post([=] { then(saved ? path : ""); });
  });
}

void CWebster::Start(Job& job, Work work) {
  // Each start takes a new number, and its calls compare theirs when they run, not when they are
  // posted. Once start 5 has replaced start 4, calls of 4 still in the queue do nothing. The job
  // is held by reference and must outlive the queue.
  const Post post = [this, &job, number = ++job.number, window = m_hWnd](std::function<void()> call) {
    calls_.Post(window, [&job, number, call = std::move(call)] {
      if (job.number == number) call();
    });
  };
  job.worker.emplace([work = std::move(work), post](HttpGet& get) { work(get, post); });
}

// Runs on a worker's thread.
HttpResult CWebster::Open(HttpGet& get, const std::string& address, const Post& post) {
  return get.Open(address, [&](HttpGet::Step step) {
    const Status status = step == HttpGet::Step::kConnecting  ? Status::kConnecting
                          : step == HttpGet::Step::kConnected ? Status::kConnected
                                                              : Status::kLoading;
    // Posted because this runs on the worker, while the receiver changes controls of the window.
    post([this, status] { events_.OnStatus(status); });
  });
}

bool CWebster::Print() {
  CPrintDialog dialog;
  dialog.owner = GetParent();
  dialog.settings = GetDefaultPrinter();
  // Cancelling is no failure: false is kept for a page that could not be printed.
  if (dialog.DoModal() != IDOK) return true;
  return PrintPage(page(), dialog.settings, dialog.all_pages ? 1 : dialog.from_page,
                   dialog.all_pages ? INT_MAX : dialog.to_page);
}

}  // namespace games
