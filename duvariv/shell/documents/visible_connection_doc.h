// A connection document that the user can look at: it has a text, and a line in the Window menu.
#pragma once

#include <optional>
#include <string>

#include "duvariv/shell/documents/connection_doc.h"
#include "duvariv/shell/documents/window_menu_entry.h"
#include "duvariv/shell/text/line_store.h"

namespace duvariv {

class VisibleConnectionDoc : public ConnectionDoc {
 public:
  using ConnectionDoc::ConnectionDoc;

  // Work that the program begins by itself must not take the focus, so its window is made when the user asks for it.
  // The template outlives the document.
  void Start(const CManyDocTemplate& windows, std::string kind, std::string detail);
  void SetDetail(std::string detail);  // in the menu and the title
  void ShowFrame();

  LineStore& lines() { return lines_; }

 private:
  LineStore lines_;
  const CManyDocTemplate* windows_ = nullptr;
  std::optional<WindowMenuEntry> entry_;
  bool was_shown_ = false;
};

}  // namespace duvariv
