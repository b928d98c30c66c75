// The browser control: the page view with HTTP, a history and printing.
//
// One page loads at a time, and going to another cancels it. Beside it one address can be fetched out of sight, for a
// launch. The page on view stays while the next one loads, when that fails, and when it is a file for a helper.
#pragma once

#include <optional>
#include <vector>

#include "games/launchers/web/http_worker.h"
#include "games/launchers/web/private_folder.h"
#include "games/launchers/windows/page_source.h"
#include "games/launchers/windows/posted_calls.h"
#include "outside/pages/page_view.h"

namespace games {

class CWebster : public pages::PageView {
 public:
  enum class Status { kLoaded, kConnecting, kConnected, kLoading, kFailed, kCancelled };

  // All events come on the window's thread.
  class Events {
   public:
    virtual bool BeforeNavigate(std::string& address) = 0;   // false cancels
    virtual bool WantsFile(const std::string& address) = 0;  // true saves it instead of showing it
    virtual void OnStatus(Status status) = 0;
    virtual void OnPageShown() = 0;
    virtual void OnFileSaved(const std::string& address, const std::string& path) = 0;
    virtual void OnFetched(const std::string& path) = 0;  // empty when Fetch has failed

   protected:
    ~Events() = default;
  };

  explicit CWebster(Events& events) : events_(events) {}

  void Navigate(std::string address);
  void ShowInterimPage(const std::string& address);  // a local one, which stays out of the history
  bool CanGoBack() const { return place_ > 0; }
  bool CanGoForward() const { return place_ + 1 < int(history_.size()); }
  void GoBack() { Revisit(place_ - 1); }
  void GoForward() { Revisit(place_ + 1); }
  void Reload() { Revisit(place_); }
  bool IsLoading() const { return loading_; }
  [[nodiscard]] bool Print();  // asks for the printer; true also when the user cancels

  void Fetch(const std::string& address);
  // Saved files are deleted with the control, unless they are kept.
  void KeepFiles() { folder_.Keep(); }

  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  struct Visit {
    std::string address;
    int scroll_position = 0;
  };
  // The worker's results are dropped once another job has taken its place.
  struct Job {
    int number = 0;
    std::optional<HttpWorker> worker;
  };
  using Post = std::function<void(std::function<void()>)>;
  using Work = std::function<void(HttpGet&, const Post&)>;
  static constexpr int kNewVisit = -1;

  void OnLink(const std::string& address) override { Navigate(address); }
  void Revisit(int place);
  void Load(const std::string& address, int place);
  void LoadPage(const std::string& address, int place);
  void LoadPictures();
  void EndLoad(Status status);
  void Show(const std::string& address, pages::Page page, int place);
  void Save(Job& job, const std::string& address, std::function<void(const std::string& path)> then);
  void Start(Job& job, Work work);
  HttpResult Open(HttpGet& get, const std::string& address, const Post& post);

  Events& events_;
  const LocalPages local_pages_;
  std::vector<Visit> history_;
  int place_ = -1;
  std::string first_address_;  // what Reload tries while no page has been shown
  bool loading_ = false;
  PrivateFolder folder_;
  PostedCalls calls_;
  Job page_job_, fetch_job_;
};

}  // namespace games
