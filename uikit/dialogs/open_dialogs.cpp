#include "uikit/dialogs/open_dialogs.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

namespace uikit {
namespace {

struct OpenDialogs {
  std::mutex mutex;
  std::vector<DialogLink*> links;
};
OpenDialogs& All() {
  static auto& all = *new OpenDialogs;
  return all;
}

}  // namespace

DialogLink::DialogLink(std::function<void()> close) : close_(std::move(close)) {
  std::lock_guard lock(All().mutex);
  All().links.push_back(this);
}

DialogLink::~DialogLink() {
  std::lock_guard lock(All().mutex);
  std::erase(All().links, this);
}

bool CloseAllDialogs() {
  std::lock_guard lock(All().mutex);
  for (DialogLink* link : All().links) link->close_();
  return All().links.empty();
}

}  // namespace uikit
