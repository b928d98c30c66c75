// The base of the documents that list mail: mail boxes, the out tray, the waste basket and the filed lists. It says
// what its views list and in which order; the rows themselves belong to the views (MailTrayView).
//
//   SentOrder=YES    in the order of arrival; NO: by the date sent
//   Show=all         or "in", or "out"
//   S-..., R-...     how the dates sent and arrived are written, where that differs from the default mail box
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/boxes/tray_kind.h"
#include "mailapp/windows/boxes/tray_notices.h"
#include "uikit/settings/date_display.h"

class CView;

namespace mailapp {

class DocTray : public DocStand {
 public:
  ~DocTray() override;

  // ---- What it lists. A mail box has two views, of different kinds.
  TrayKind kind() const { return kind_; }
  virtual TrayKind KindFor(const CView&) const { return kind_; }
  TrayClass ClassFor(const CView& view) const { return ClassOf(KindFor(view)); }
  CView* ActiveView() const;  // of its frame
  TrayKind KindOfActiveView() const;
  TrayClass GetTrayClass() const { return ClassOf(KindOfActiveView()); }
  std::uint32_t box_id() const { return box_id_; }  // 0 unless it is a mail box
  // The tags of a tag list, or the entries of an address-book entry's list; else empty. Ask before each loading.
  virtual const std::vector<std::uint32_t>& Selector() { return selector_; }
  const std::vector<std::uint32_t>* TagList() const { return kind_ == TrayKind::kTag ? &selector_ : nullptr; }

  // A change sends kTrayContentsChanged.
  store::TrayOrder order() const { return order_; }
  void SetOrder(store::TrayOrder order);
  ShownDirection shown() const { return shown_; }
  void SetShown(ShownDirection shown);
  void NotifyTrayChanged();

  // ---- How it looks. Its colours and its font are in identity().
  const uikit::DateDisplay& sent_dates() const { return sent_dates_; }
  const uikit::DateDisplay& arrival_dates() const { return arrival_dates_; }
  void LoadDateDisplays();
  void SetDateDisplays(const uikit::DateDisplay& sent, const uikit::DateDisplay& arrived);  // Also saves them.
  // What a view without rows says. `has_hidden`: some messages were left out.
  unsigned EmptyTextId(const CView& view, bool has_hidden) const;
  virtual unsigned WaitingCount() const { return 0; }  // in the out tray, or in a box's active pane
  virtual bool CanShut() const { return false; }
  virtual HICON FrameIcon() const;  // as it is to be shown now; null while a flashing icon is dark
  void SetFrameIcon() override;
  void UpdateStatus();  // the frame's status bar

  // ---- What the views ask and tell
  virtual void ViewActivated(CView& view);
  // Whether a notice concerns the view. Those of a mail box's panes must also name the box.
  bool ReactsToChange(const CView& view, unsigned bits) const;
  // Whether the item, just read from the base, belongs into the view.
  virtual bool AcceptsItem(const CView& view, const items::MessageItem& item) const;
  virtual bool HasEntryIn(const std::vector<std::uint32_t>&) const { return false; }  // of the address book
  // Reads its counts from the base and shows them. The notices call it before they reach the views.
  virtual void RefreshState() {}
  virtual void OnItemsChanged(const ChangedBoxes& boxes, unsigned bits);
  virtual void OnTagChanged(std::uint32_t) {}

  // ---- Readers and writers
  // The reader that shows the next message too. It tells its list when it closes.
  DocOff* kept_reader() const { return kept_reader_; }
  void SetKeptReader(DocOff* reader) { kept_reader_ = reader; }
  void SelectItem(const items::MessageItem& item, bool focus);  // as the only row of the active view
  // Opens a writer on a copy of the message. The out tray withdraws the message first.
  virtual void ReEdit(const items::MessageItem& item);
  // Starts a message; with a path, from that file. A list of tags or of an entry gives it those.
  virtual void NewMessage(const std::string& path = {});

  bool OnCmdMsg(const Command& command) override;
  const MessageMap& Messages() override;

 protected:
  DocTray(std::string section, std::string name, TrayKind kind);
  virtual unsigned OwnEmptyTextId(const CView& view) const = 0;

  std::uint32_t box_id_ = 0;
  std::vector<std::uint32_t> selector_;

 private:
  bool HonoursShow() const { return kind_ != TrayKind::kInTray && kind_ != TrayKind::kOutTray; }
  void OnNewMail() { NewMessage(); }
  void OnInsertFile();
  void OnDateFormat();
  void OnUpdateShown(CCmdUI& ui) { EnableIfShown(ui); }

  const TrayKind kind_;
  store::TrayOrder order_ = store::TrayOrder::kArrival;
  ShownDirection shown_ = ShownDirection::kAll;
  uikit::DateDisplay sent_dates_, arrival_dates_;
  DocOff* kept_reader_ = nullptr;
  std::unique_ptr<CCmdTarget> commands_;  // those that act on the selected messages
};

// Warnings about a message that can't be opened; `title` is the number of a text. The last two refresh the trays.
void ReportOpenFailed(unsigned title);
void ReportDealtWith(unsigned title);
void ReportDeleted(unsigned title);

}  // namespace mailapp
