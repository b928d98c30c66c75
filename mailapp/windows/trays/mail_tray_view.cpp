/*
 * Connects the list of a tray to its document, its column bar and the notices about changed mail.
 * A notice is first tested for whether it concerns this list; then either a single row is replaced
 * or Refresh() marks the list as out of date and reads it again. While the window is an icon or
 * the application isn't running, outdated_ stays set, and a later call of OnShown(), on
 * activation, restoring or the end of the start, makes up for it.
 */
#include "mailapp/windows/trays/mail_tray_view.h"

#include "core/app/window_messages.h"
#include "core/file/profile_file.h"
#include "items/offline_mail_base.h"
#include "mailapp/commands.h"
#include "mailapp/drag/drag_data.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/menus/context_menu.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/boxes/tray_notices.h"
#include "mailapp/windows/trays/box_col_header.h"
#include "mailapp/windows/trays/tray_commands.h"
#include "mailapp/windows/trays/tray_list_model.h"

namespace mailapp {
namespace {

constexpr char kPositionKey[] = "Position", kColumnsKey[] = "TrayCols";

struct TrayMenus {
  MenuContext list, row, rows;
};

// Each class has three menus: for the empty part of the list, for one selected row and for
// several. Classes not named here share those of a mail box.
TrayMenus MenusOf(TrayClass tray_class) {
  using enum MenuContext;
  switch (tray_class) {
    case TrayClass::kFiled:
      return {kFiledList, kFiledRow, kFiledRows};
    case TrayClass::kOutTray:
      return {kOutTrayList, kOutTrayRow, kOutTrayRows};
    case TrayClass::kWasteBasket:
      return {kWasteList, kWasteRow, kWasteRows};
    default:
      return {kBoxList, kBoxRow, kBoxRows};
  }
}

}  // namespace

// Built once, at the first call, and shared by all views of this class. It extends the map of
// ItemListView.
const MessageMap& MailTrayView::Messages() {
  static const MessageMap map{ItemListView::Messages(),
                              {
                                  On(WM_CHAR, &MailTrayView::OnChar),
                                  On(WM_DESTROY, &MailTrayView::OnDestroy),
                                  On(WM_VSCROLL, &MailTrayView::OnVScroll),
                                  On(wm::kItemsChanged, &MailTrayView::OnItemsChanged),
                                  On(wm::kItemChanged, &MailTrayView::OnItemChanged),
                                  On(wm::kEntriesChanged, &MailTrayView::OnEntriesChanged),
                                  On(wm::kTrayContentsChanged, &MailTrayView::OnTrayContentsChanged),
                                  On(wm::kFrameRestored, &MailTrayView::OnShown),
                                  On(wm::kStarted, &MailTrayView::OnShown),
                                  OnRegistered(DragDropMessage(), &MailTrayView::OnDragDrop),
                                  OnCommand(command::kOpenItem, &MailTrayView::OpenCurrent),
                                  OnUpdate(command::kOpenItem, &MailTrayView::OnUpdateSingle),
                                  OnCommand(command::kInspectMessage, &MailTrayView::OnInspect),
                                  OnUpdate(command::kInspectMessage, &MailTrayView::OnUpdateSingle),
                                  OnCommand(command::kReEditMessage, &MailTrayView::OnReEdit),
                                  OnUpdate(command::kReEditMessage, &MailTrayView::OnUpdateSingle),
                                  OnCommand(command::kItemProperties, &MailTrayView::OnProperties),
                                  OnUpdate(command::kItemProperties, &MailTrayView::OnUpdateSingle),
                                  OnCommandRange(command::kMarkRead, command::kMarkUnread, &MailTrayView::OnMark),
                                  OnUpdateRange(command::kMarkRead, command::kMarkUnread, &MailTrayView::OnUpdateMark),
                              }};
  return map;
}

MailTrayView::MailTrayView() : model_(std::make_unique<TrayListModel>(GetApp().mail())) {}

// Members are destroyed after this body, so the header bar is detached while columns_ still
// exists. The destructor stands here because the header merely declares the classes that the two
// unique_ptrs delete.
MailTrayView::~MailTrayView() { AttachHeaderBar(nullptr); }

MailTrayView* MailTrayView::ActiveOf(const DocTray& tray) { return dynamic_cast<MailTrayView*>(tray.ActiveView()); }

// The cast isn't checked: this view may be used with a DocTray as its document and no other.
DocTray& MailTrayView::tray() const { return static_cast<DocTray&>(place()); }
TrayKind MailTrayView::kind() const { return tray().KindFor(*this); }
std::uint32_t MailTrayView::BoxId() const { return tray().box_id(); }

// ---- Its window

void MailTrayView::OnInitialUpdate() {
  // A second call finds the layout and does nothing, so the columns and the position key are set
  // up once.
  if (layout_) return;
  ItemListView::OnInitialUpdate();
  MeasureDateColumns();
  // The pending pane leaves both to the other pane of its box.
  if (kind() != TrayKind::kPending) {
    tray().frame()->SetPositionKey(tray().section(), tray().name(), kPositionKey, FrameKid::Keep::kDesk);
    CreateColumns();
  }
  // Each pane does this, so the bar learns of its second view whichever pane is set up last.
  // Without a bar there is nothing to link yet.
  if (BoxColHeader* columns = Columns())
    for (CView* view : tray().GetViews())
      if (view != columns->view()) columns->SetSecondView(*view);
  // During the start the rows are left unread and outdated_ keeps its initial true, until kStarted
  // calls OnShown().
  if (!GetApp().IsStarting()) Reload();
  FitPaneToRows();
}

void MailTrayView::CreateColumns() {
  columns_ = std::make_unique<BoxColHeader>();
  columns_->LoadLayout(GetApp().settings().GetString(tray().section(), tray().name(), kColumnsKey));
  if (columns_->Create(*tray().frame(), *this)) tray().frame()->RecalcLayout();
}

// Looks through all panes of the document, so the pending pane finds the bar of its neighbour.
// Null until one has been made.
BoxColHeader* MailTrayView::Columns() const {
  for (const CView* view : tray().GetViews())
    if (auto* pane = dynamic_cast<const MailTrayView*>(view); pane && pane->columns_) return pane->columns_.get();
  return nullptr;
}

uikit::ColumnBar* MailTrayView::GetHeaderBar() { return Columns(); }

void MailTrayView::OnDestroy() {
  // Just the pane that owns the bar saves it, so the two panes of a box don't both write the same
  // key.
  if (columns_ && !tray().IsShut())
    GetApp().settings().SetString(tray().section(), tray().name(), kColumnsKey, columns_->SaveLayout());
  ItemListView::OnDestroy();
}

void MailTrayView::OnActivateView(bool activate, CView* activated, CView* deactivated) {
  // Comes first, so that rows which went out of date are read before the base class and the
  // document deal with the activation.
  if (activate) OnShown();
  ItemListView::OnActivateView(activate, activated, deactivated);
  if (activate) tray().ViewActivated(*this);
}

void MailTrayView::OnChar(UINT character, UINT repeat, UINT flags) {
  if (character != ' ') return ItemListView::OnChar(character, repeat, flags);
  // In a box pane with one row selected the space bar goes to the next unread message. Elsewhere
  // it is swallowed and doesn't reach the base class.
  if (IsBoxPane(tray_class()) && SelectionIsSingle()) NextUnread(tray());
}

LRESULT MailTrayView::DoContextMenu(HWND window, POINT screen) {
  const TrayMenus menus = MenusOf(tray_class());
  // Windows sends -1, -1 when the menu was called by a key. There is no row under the pointer to
  // go by then, so the selection decides.
  const bool by_key = screen == POINT{-1, -1};
  const bool on_rows = by_key ? HasSelection() : RowAtScreen(screen).has_value();
  // A click on a row that left nothing selected shows no menu, since the row menus need a
  // selection.
  if (on_rows && !HasSelection()) return 0;
  ShowContextMenu(!on_rows ? menus.list : SelectionIsSingle() ? menus.row : menus.rows, window, screen);
  return 0;
}

// ---- Notices

LRESULT MailTrayView::OnItemsChanged(WPARAM bits, LPARAM boxes) {
  // The boxes matter to box panes alone; for other trays the bits decide. A change in box 3 is
  // ignored by a pane of box 5 before its document is asked.
  const bool names_it = !IsBoxPane(tray_class()) || reinterpret_cast<const ChangedBoxes*>(boxes)->Has(BoxId());
  if (names_it && tray().ReactsToChange(*this, unsigned(bits))) Refresh();
  return 0;
}

LRESULT MailTrayView::OnItemChanged(WPARAM bits, LPARAM changed) {
  if (!filled_) return 0;
  items::MessageItem item = *reinterpret_cast<const items::MessageItem*>(changed);
  // Taken before RefreshItem() overwrites the item below, so it is the key under which the notice
  // names the row.
  const ItemDisplay key = DisplayOf(item);
  items::MessageItem* loaded = model_->FindLoaded(key);
  // A row that is loaded is brought up to date whatever the bits say. Otherwise the document
  // decides whether they matter here.
  if (!loaded && !tray().ReactsToChange(*this, unsigned(bits))) return 0;

  // The item must still exist, be accepted by the document and pass the listing's own test. A
  // loaded row that fails must go and an unloaded one that passes must appear; both change the
  // number of rows, so the list is read again. A loaded one that passes is replaced where it is.
  const bool belongs = GetApp().mail().RefreshItem(item) == store::Found::kFound && tray().AcceptsItem(*this, item) &&
                       model_->listing().Shows(item);
  // A message in the out tray may have several rows.
  if (loaded && belongs && tray_class() != TrayClass::kOutTray) {
    *loaded = item;
    FindRow(key);
  } else if (loaded || belongs || !row_count()) {
    Refresh();
  }
  return 0;
}

LRESULT MailTrayView::OnEntriesChanged(WPARAM, LPARAM entries) {
  if (tray().HasEntryIn(*reinterpret_cast<const std::vector<std::uint32_t>*>(entries))) Refresh();
  return 0;
}

LRESULT MailTrayView::OnTrayContentsChanged(WPARAM, LPARAM changed) {
  // Compares the documents themselves, so another window with the same kind of tray isn't read
  // again.
  if (reinterpret_cast<const DocTray*>(changed) == &tray()) Refresh();
  return 0;
}

void MailTrayView::Refresh() {
  // Set before OnShown(), which may be unable to read now. The flag then stays for the next time.
  outdated_ = true;
  OnShown();
}

void MailTrayView::OnShown() {
  // All four must hold, or the rows wait. OnFrameRestored() runs either way, even when the rows
  // were up to date.
  if (outdated_ && layout_ && GetApp().IsRunning() && !IsFrameMinimized()) Reload();
  OnFrameRestored();
}

}  // namespace mailapp
