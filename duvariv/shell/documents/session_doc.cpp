/*
 * Joins two objects that may end in either order: the document that the user can open, and the
 * LinkedWindow through which the caller adds text. Both hold the same Link, and each clears its
 * entry there as it goes, so the other doesn't reach for something that has gone. A document that
 * ends first calls `stop`.
 */
#include "duvariv/shell/documents/session_doc.h"

#include "duvariv/shell/documents/id_frame.h"
#include "duvariv/shell/documents/id_view.h"
#include "duvariv/shell/documents/visible_connection_doc.h"

namespace duvariv {
namespace {

class SessionView : public IdView {
 public:
  void OnInitialUpdate() override {
    constexpr int kColumns = 90, kRows = 26;
    IdView::OnInitialUpdate();
    SetTerminalSize(kColumns, kRows);
  }
};

// The conversation and the document each may end first.
struct Link {
  VisibleConnectionDoc* document = nullptr;
  std::function<void()> stop;
};

class SessionDoc : public VisibleConnectionDoc {
 public:
  explicit SessionDoc(std::shared_ptr<Link> link) : link_(std::move(link)) { link_->document = this; }
  ~SessionDoc() override {
    link_->document = nullptr;
    // Emptied before the call, so `stop` can't run twice, even if it destroys the LinkedWindow.
    if (const std::function<void()> stop = std::exchange(link_->stop, nullptr)) stop();
  }

 private:
  const std::shared_ptr<Link> link_;
};

class LinkedWindow : public SessionWindow {
 public:
  explicit LinkedWindow(std::shared_ptr<Link> link) : link_(std::move(link)) {}
  ~LinkedWindow() override {
    link_->stop = nullptr;
    if (!link_->document) return;
    // A window already open stays for reading. Without one the document is closed here, and at
    // once, since it has no socket session to wait for.
    if (link_->document->frame())
      link_->document->lines().MarkEndOfSession();
    else
      link_->document->OnCloseDocument();
  }
  void Append(std::string_view lines) override {
    if (link_->document) link_->document->lines().PutText(lines);
  }

 private:
  const std::shared_ptr<Link> link_;
};

}  // namespace

std::unique_ptr<SessionWindow> MakeSessionWindow(const std::string& kind, const std::string& detail,
                                                 std::function<void()> stop) {
  constexpr unsigned kSessionWindows = 1013;
  static const CManyDocTemplate windows(kSessionWindows,
                                        {nullptr, [] { return new FlashFrame; }, [] { return new SessionView; }});
  const auto link = std::make_shared<Link>(Link{.stop = std::move(stop)});
  (new SessionDoc(link))->Start(windows, kind, detail);
  return std::make_unique<LinkedWindow>(link);
}

}  // namespace duvariv
