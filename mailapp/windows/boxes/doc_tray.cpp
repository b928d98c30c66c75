/*
 * Gives the trays and lists their common behaviour: what they list and in which order, how they
 * write dates, and which icon, status and writer go with them. Their settings lie under section
 * and name; the constructor reads them, and the setters write them and tell the views. Changes
 * arrive as bits, which ReactsToChange checks for one view and OnItemsChanged for the tray as a
 * whole. Where a window has two panes, KindFor gives the kind of one view, while kind_ belongs to
 * the tray.
 */
#include "mailapp/windows/boxes/doc_tray.h"

#include "core/app/window_messages.h"
#include "core/base/text.h"
#include "core/file/profile_file.h"
#include "items/message_item.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/lists/item_files.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/boxes/strings.h"
#include "mailapp/windows/boxes/tray_date_sheet.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/tray_commands.h"
#include "mailapp/windows/trays/tray_status_bar.h"
#include "mailapp/windows/writers/open_writer.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

constexpr char kOrderKey[] = "SentOrder", kShowKey[] = "Show", kSentPrefix[] = "S-", kArrivalPrefix[] = "R-";
// The enum's value is the index, so the order here must match ShownDirection.
constexpr const char* kShowValues[] = {"all", "in", "out"};  // by ShownDirection

// How a tray writes dates unless it has its own way: as the default mail box does.
uikit::DateDisplay InheritedDates(const DocTray& tray, const char* prefix) {
  uikit::DateDisplay dates;
  // The default box can't inherit from itself; it gets a fresh DateDisplay, as does any tray while
  // there is no default box.
  if (const DocStand* box = GetApp().default_box(); box && box != &tray)
    dates.Load(GetApp().settings(), box->section(), box->name(), prefix);
  return dates;
}

void WarnAndRefresh(unsigned title, unsigned message) {
  uikit::AlertWarnId(0, title, uikit::AlertRequest(message));
  GetApp().frame().QueueMailNotice();
}

}  // namespace

DocTray::DocTray(std::string section_name, std::string place_name, TrayKind kind)
    : DocStand(std::move(section_name), std::move(place_name)),
      kind_(kind),
      commands_(std::make_unique<TrayCommands>(*this)) {
  const core::ProfileFile& settings = GetApp().settings();
  // A missing key counts as true, which is what SetOrder writes for the order of arrival.
  if (!settings.GetBool(section(), name(), kOrderKey, true)) order_ = store::TrayOrder::kSent;
  // Anything but "in" or "out", "all" included, leaves shown_ as it starts.
  for (const ShownDirection shown : {ShownDirection::kIncoming, ShownDirection::kOutgoing})
    if (HonoursShow() && core::EqualsNoCase(settings.GetString(section(), name(), kShowKey), kShowValues[int(shown)]))
      shown_ = shown;
  LoadDateDisplays();
}

// Defined here because unique_ptr needs the complete TrayCommands to delete it.
DocTray::~DocTray() = default;

const MessageMap& DocTray::Messages() {
  static const MessageMap map{DocStand::Messages(),
                              {
                                  OnCommand(command::kStartNewEmail, &DocTray::OnNewMail),
                                  OnCommand(command::kInsertFile, &DocTray::OnInsertFile),
                                  OnCommand(command::kDateFormat, &DocTray::OnDateFormat),
                                  OnUpdate(command::kDateFormat, &DocTray::OnUpdateShown),
                              }};
  return map;
}

bool DocTray::OnCmdMsg(const Command& command) { return DocStand::OnCmdMsg(command) || commands_->OnCmdMsg(command); }

// ---- What it lists

CView* DocTray::ActiveView() const { return frame() ? frame()->GetActiveView() : nullptr; }

TrayKind DocTray::KindOfActiveView() const { return ActiveView() ? KindFor(*ActiveView()) : kind_; }

void DocTray::SetOrder(store::TrayOrder order) {
  if (std::exchange(order_, order) == order) return;
  GetApp().settings().SetBool(section(), name(), kOrderKey, order == store::TrayOrder::kArrival);
  NotifyTrayChanged();
}

void DocTray::SetShown(ShownDirection shown) {
  if (std::exchange(shown_, shown) == shown) return;
  GetApp().settings().SetString(section(), name(), kShowKey, kShowValues[int(shown)]);
  NotifyTrayChanged();
}

void DocTray::NotifyTrayChanged() {
  // The tray is refreshed before the message, which is handled before the call returns, so views
  // find its state up to date. The pointer tells them which tray it is about.
  RefreshState();
  CWnd::SendMessageToDescendants(GetApp().main_window(), wm::kTrayContentsChanged, 0, LPARAM(this));
}

bool DocTray::ReactsToChange(const CView& view, unsigned bits) const {
  const TrayKind kind = KindFor(view);
  // A tray outside the filed class ignores kFiledChanged even if its own bits include it.
  if (ClassOf(kind) != TrayClass::kFiled) return bits & TrayChangeBits(kind) & ~kFiledChanged;
  return bits & kFiledChanged || (kind == TrayKind::kTag && bits & kTagListsChanged) ||
         (kind == TrayKind::kMailList && bits & kEntryListsChanged);
}

bool DocTray::AcceptsItem(const CView& view, const items::MessageItem& item) const {
  const TrayClass lies_in = ClassOf(item.tray()), shown_in = ClassFor(view);
  // A filed view also takes mail that lies in a tray of another class, but none from the waste
  // basket.
  return lies_in == shown_in || (shown_in == TrayClass::kFiled && lies_in != TrayClass::kWasteBasket);
}

void DocTray::OnItemsChanged(const ChangedBoxes&, unsigned bits) {
  if (bits & TrayChangeBits(kind_) & ~kFiledChanged) RefreshState();
}

// ---- How it looks

void DocTray::LoadDateDisplays() {
  const auto load = [this](const char* prefix) {
    // The tray's own settings are read second, over the inherited ones.
    uikit::DateDisplay dates = InheritedDates(*this, prefix);
    dates.Load(GetApp().settings(), section(), name(), prefix);
    return dates;
  };
  sent_dates_ = load(kSentPrefix);
  arrival_dates_ = load(kArrivalPrefix);
}

void DocTray::SetDateDisplays(const uikit::DateDisplay& sent, const uikit::DateDisplay& arrived) {
  for (const auto& [dates, prefix] : {std::pair{&sent, kSentPrefix}, {&arrived, kArrivalPrefix}}) {
    const uikit::DateDisplay inherited = InheritedDates(*this, prefix);
    dates->Save(GetApp().settings(), section(), name(), prefix, &inherited);
  }
  GetApp().settings().Save();
  // The new values must be in the settings by now, as the trays load from there. If this is the
  // default box, every tray reloads, since others inherit from it; otherwise just this one does.
  for (DocTray* tray : GetApp().Documents<DocTray>()) {
    if (tray != this && !IsDefaultBox()) continue;
    tray->LoadDateDisplays();
    tray->UpdateAllViews(nullptr);
  }
}

void DocTray::OnDateFormat() {
  uikit::DateDisplay sent = sent_dates_, arrived = arrival_dates_;
  if (RunTrayDateSheet(GetApp().main_window(), sent, arrived)) SetDateDisplays(sent, arrived);
}

unsigned DocTray::EmptyTextId(const CView& view, bool has_hidden) const {
  // The direction is given as the reason only when it hides something; otherwise the tray's own
  // text fits.
  if (!has_hidden || shown_ == ShownDirection::kAll) return OwnEmptyTextId(view);
  return shown_ == ShownDirection::kIncoming ? text::kNoIncomingMessages : text::kNoOutgoingMessages;
}

HICON DocTray::FrameIcon() const { return frame() ? LoadIcon(frame()->kind()) : nullptr; }

void DocTray::SetFrameIcon() {
  if (!frame()) return;
  const auto icon = LPARAM(FrameIcon());
  // A null icon is not set, nor is one that is already there. The repaint below happens all the
  // same, so a minimized box in its dark phase is still redrawn.
  if (icon && icon != frame()->SendMessage(WM_GETICON)) frame()->SendMessage(WM_SETICON, 0, icon);
  if (frame()->IsMinimized()) frame()->Invalidate();
}

void DocTray::UpdateStatus() {
  if (TrayStatusBar* bar = TrayStatusBar::Of(*this)) bar->Update();
}

void DocTray::ViewActivated(CView&) { UpdateStatus(); }

// ---- Readers and writers

void DocTray::SelectItem(const items::MessageItem& item, bool focus) {
  MailTrayView* view = MailTrayView::ActiveOf(*this);
  // The focus stays where it is when the item can't be selected.
  if (view && view->SelectItem(item) && focus) view->SetFocus();
}

void DocTray::ReEdit(const items::MessageItem& item) {
  // Mail in the out tray has to be withdrawn first, which that tray's own ReEdit does.
  if (DocTray* out_tray = OutTrayOf(item)) return out_tray->ReEdit(item);
  items::MessageItem copy = item;
  OpenInWriter(*this, {.item = copy, .tray = KindOfActiveView()});
}

void DocTray::NewMessage(const std::string& path) { OpenNewMail(OwnerBox(), {.file = path}); }

void DocTray::OnInsertFile() {
  if (const std::optional<std::string> path = AskInsertFile(LoadString(text::kNewSubjectTitle), *this))
    NewMessage(*path);
}

void ReportOpenFailed(unsigned title) { uikit::AlertWarnId(0, title, uikit::AlertRequest(text::kFailedToDisplay)); }
// This report and the next queue a mail notice after the alert, since another user or a deletion
// has changed what the lists show.
void ReportDealtWith(unsigned title) { WarnAndRefresh(title, text::kDealtWithByOther); }
void ReportDeleted(unsigned title) { WarnAndRefresh(title, text::kMessageWasDeleted); }

}  // namespace mailapp
