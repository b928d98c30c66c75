// A thread that fetches. It is aborted and awaited with this object.
#pragma once

#include <thread>

#include "games/launchers/web/http_get.h"

namespace games {

class HttpWorker {
 public:
  explicit HttpWorker(std::function<void(HttpGet&)> work) : thread_(std::move(work), std::ref(get_)) {}
  ~HttpWorker() { Abort(); }

  void Abort() { get_.Abort(); }

 private:
  HttpGet get_;
  std::jthread thread_;
};

}  // namespace games
