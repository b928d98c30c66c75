// A line of the main window's Window menu. It stands there for as long as this object lives.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace duvariv {

class WindowMenuEntry {
 public:
  // The kind is "POP3 client" or the like; `open` brings its window to the front.
  WindowMenuEntry(std::string kind, std::function<void()> open);
  WindowMenuEntry(const WindowMenuEntry&) = delete;
  ~WindowMenuEntry();

  void SetDetail(std::string detail) { detail_ = std::move(detail); }
  std::string Text() const;
  void Open() const { open_(); }
  // Stays the same while others come and go.
  unsigned command() const { return command_; }

  static const std::vector<WindowMenuEntry*>& All();

 private:
  const std::string kind_;
  const std::function<void()> open_;
  const unsigned command_;
  std::string detail_;
};

}  // namespace duvariv
