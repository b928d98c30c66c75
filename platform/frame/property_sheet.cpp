/*
 * Builds a dialog template in memory, runs it modally and swaps child dialogs in and out of one
 * shared rectangle, behind tabs or as wizard steps. DoModal lists the controls without positions;
 * once the window exists, OnInitDialog has Arrange measure the pages and place everything, and
 * only then shows a page. Tab clicks, keys, wizard buttons and callers all end in Show, which
 * creates a page on demand, lets it decline and records it in active_. Show doesn't ask the page
 * being left, so its OnKillActive has to be called first.
 */
#include "platform/frame/property_sheet.h"

#include <algorithm>

#include "platform/base/resources.h"
#include "platform/frame/strings.h"
#include "platform/window/bevel.h"
#include "platform/window/strings.h"
#include "platform/window/system_commands.h"

namespace {

constexpr unsigned kLine = 12326;

std::string TableTitle(unsigned number) {
  const DialogTable* table = DialogTable::Find(number);
  return table ? table->Template().title : std::string();
}

// What the page's contents need.
SIZE PageSize(unsigned number) {
  const DialogTable* table = DialogTable::Find(number);
  if (!table) return {};
  const HFONT font = CreateDialogFont(table->Options().face, table->Options().points);
  const SIZE size = table->Arrange(font).client;
  DeleteObject(font);
  return size;
}

}  // namespace

// ---- Pages

std::string CPropertyPage::GetTitle() const { return title_.empty() ? TableTitle(number_) : title_; }

// Laid out for its place before its own set-up, which may arrange things further.
LRESULT CPropertyPage::OnInit(WPARAM wparam, LPARAM lparam) {
  // The sheet creates its pages in Show, which runs after Arrange, so page_place_ is filled by
  // now.
  if (const auto* sheet = FromHandle<CPropertySheet>(GetParent())) {
    const RECT& place = sheet->page_place_;
    SetWindowPos(HWND_TOP, place.left, place.top, Width(place), Height(place), SWP_NOACTIVATE);
    ArrangeDialog(m_hWnd);
  }
  return CDialog::OnInit(wparam, lparam);
}

bool CPropertyPage::OnSetActive() {
  UpdateData(false);
  return true;
}

bool CPropertyPage::OnKillActive() {
  UpdateData(true);
  return true;
}

bool CPropertyPage::OnApply() { return true; }

bool CPropertyPage::OnCmdMsg(const Command& command) {
  if (CWnd::OnCmdMsg(command)) return true;
  // Only plain commands go up to the sheet; one with a notification code or a notice, or with a
  // system command's id, stays with the page.
  if (command.code || command.notice || command.id >= kFirstSystemCommand) return false;
  CWnd* sheet = FromHandle(GetParent());
  return sheet && sheet->OnCmdMsg(command);
}

// Posted, not sent, so that the page's handler returns before the sheet handles the command and
// perhaps ends. In a wizard the sheet's OnOK ignores it.
void CPropertyPage::OnOK() { ::PostMessage(GetParent(), WM_COMMAND, IDOK); }
void CPropertyPage::OnCancel() { ::PostMessage(GetParent(), WM_COMMAND, IDCANCEL); }

// ---- The sheet

const MessageMap& CPropertySheet::Messages() {
  static const MessageMap map{CDialog::Messages(),
                              {
                                  On(PSM_SETWIZBUTTONS, &CPropertySheet::OnSetWizardButtons),
                                  OnCommandRange(ID_WIZBACK, ID_WIZFINISH, &CPropertySheet::OnWizardButton),
                              }};
  return map;
}

std::intptr_t CPropertySheet::DoModal() {
  DialogTemplate sheet;
  sheet.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_MODALFRAME | DS_SETFONT;
  sheet.title = caption_;
  sheet.points = 8;
  sheet.face = "MS Sans Serif";
  constexpr DWORD kButton = WS_VISIBLE | WS_TABSTOP;
  const auto add = [&](unsigned id, DialogTemplate::Name kind, DWORD style, const std::string& text = {}) {
    sheet.items.push_back({.style = style, .id = WORD(id), .class_name = std::move(kind), .title = {text}});
  };
  if (wizard_) {
    add(kLine, {"", ITEM_STATIC}, WS_VISIBLE | SS_ETCHEDHORZ);
    add(ID_WIZBACK, {"", ITEM_BUTTON}, kButton | WS_GROUP, LoadString(text::kWizardBack));
    add(ID_WIZNEXT, {"", ITEM_BUTTON}, kButton | BS_DEFPUSHBUTTON, LoadString(text::kWizardNext));
    // Starts hidden, as it shares its place with Next; SetWizardButtons shows one of the two.
    add(ID_WIZFINISH, {"", ITEM_BUTTON}, WS_TABSTOP, LoadString(text::kWizardFinish));
  } else {
    add(IDOK, {"", ITEM_BUTTON}, kButton | WS_GROUP | BS_DEFPUSHBUTTON, LoadString(text::kUsualOk));
  }
  add(IDCANCEL, {"", ITEM_BUTTON}, kButton, LoadString(text::kUsualCancel));
  if (!wizard_) add(ID_SHEET_TABS, {"SysTabControl32"}, kButton | WS_CLIPSIBLINGS);  // behind the pages
  // Forgets the page of an earlier run, so that Show finds none to hide or take the focus from.
  active_ = -1;
  InitModalIndirect(sheet.Write(), owner_);
  return CDialog::DoModal();
}

// Pages of one size; below them the buttons, at the right.
void CPropertySheet::Arrange() {
  // The smallest page area; a page can only enlarge it. Pages of 300 by 120 and 200 by 200 give
  // 300 by 200.
  SIZE page{280, 160};
  for (const CPropertyPage* one : pages_) {
    const SIZE size = PageSize(one->GetNumber());
    page = {std::max(page.cx, size.cx), std::max(page.cy, size.cy)};
  }
  const int margin = wizard_ ? 0 : 7, gap = 7, button_width = 75, button_height = 23;
  page_place_ = {margin, margin, margin + page.cx, margin + page.cy};
  RECT above = page_place_;
  if (const HWND tabs = GetDlgItem(ID_SHEET_TABS)) {
    ::SendMessage(tabs, TCM_ADJUSTRECT, true, LPARAM(&above));  // from the page's area to the control's
    // Both rectangles move until the control's outer corner is at the margin. If that corner came
    // out at 3, -15, dx is 4 and dy 22, and the page's corner goes from 7, 7 to 11, 29.
    const int dx = margin - above.left, dy = margin - above.top;
    above = OffsetRect(above, dx, dy);
    page_place_ = OffsetRect(page_place_, dx, dy);
    ::MoveWindow(tabs, above);
  } else {
    above.bottom += gap;
    ::MoveWindow(GetDlgItem(kLine), {0, above.bottom, above.right, above.bottom + 2});
  }
  const int width = above.right + margin, top = above.bottom + gap + (wizard_ ? 2 : 0);
  int right = width - (wizard_ ? gap : margin);
  // Places buttons from right to left, each call moving `right` past the one just placed. In a
  // wizard 280 wide it starts at 273: Cancel takes 198 to 273, Next and Finish both 116 to 191,
  // and Back 41 to 116.
  const auto place = [&](unsigned id, int space) {
    ::MoveWindow(GetDlgItem(id), {right - button_width, top, right, top + button_height});
    right -= button_width + space;
  };
  place(IDCANCEL, gap);
  if (wizard_) {
    const int keep = right;
    place(ID_WIZFINISH, 0);
    right = keep;
    place(ID_WIZNEXT, 0);
    place(ID_WIZBACK, 0);
  } else {
    place(IDOK, gap);
  }
  const RECT window = AdjustWindowRect({0, 0, width, top + button_height + gap}, GetStyle(), false, GetExStyle());
  SetWindowPos(0, 0, 0, Width(window), Height(window), SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

bool CPropertySheet::OnInitDialog() {
  Arrange();
  CenterWindow();
  if (const HWND tabs = GetDlgItem(ID_SHEET_TABS))
    for (int i = 0; i < GetPageCount(); i++) TabCtrl_InsertItem(tabs, i, GetPage(i)->GetTitle());
  if (!pages_.empty()) Show(std::clamp(select_, 0, GetPageCount() - 1), 1);
  return true;
}

int CPropertySheet::GetPageIndex(const CPropertyPage* page) const {
  const auto found = std::ranges::find(pages_, page);
  return found == pages_.end() ? -1 : int(found - pages_.begin());
}

// Shows the page, or if it wants to be passed over the next one in that direction.
bool CPropertySheet::Show(int index, int step) {
  for (; index >= 0 && index < GetPageCount(); index += step) {
    CPropertyPage* page = GetPage(index);
    if (!page->m_hWnd && !page->Create(page->GetNumber(), m_hWnd)) return false;
    CPropertyPage* before = GetActivePage();
    const int before_index = active_;
    // Set before OnSetActive, so that a page that asks the sheet there finds itself active; taken
    // back if it declines.
    active_ = index;
    // The default buttons go in before OnSetActive, so that the page can replace them there. Of
    // three pages the first gets Next, the second Back and Next, the third Back and Finish.
    if (wizard_)
      SetWizardButtons((index ? PSWIZB_BACK : 0u) | (index + 1 < GetPageCount() ? PSWIZB_NEXT : PSWIZB_FINISH));
    if (!page->OnSetActive()) {
      active_ = before_index;
      continue;
    }
    const bool had_focus = before && IsChild(*before, GetFocus());
    page->ShowWindow(SW_SHOWNA);
    if (before && before != page) before->ShowWindow(SW_HIDE);
    if (const HWND tabs = GetDlgItem(ID_SHEET_TABS)) ::SendMessage(tabs, TCM_SETCURSEL, WPARAM(index));
    // Behind tabs the focus moves only if it was inside the old page, so it can stay on the tabs.
    // A page without a tab stop passes it to the visible Finish or else to Next.
    if (before && (had_focus || wizard_)) {
      const HWND first = GetNextDlgTabItem(*page, 0, false);
      const HWND finish = GetDlgItem(ID_WIZFINISH);
      const HWND onwards = ::IsWindowVisible(finish) ? finish : GetDlgItem(ID_WIZNEXT);
      SendMessage(WM_NEXTDLGCTL, first ? first : onwards, true);
    }
    return true;
  }
  return false;
}

bool CPropertySheet::SetActivePage(int index) {
  if (!m_hWnd) {
    select_ = index;
    return true;
  }
  if (index == active_) return true;
  CPropertyPage* page = GetActivePage();
  return (!page || page->OnKillActive()) && Show(index, index < active_ ? -1 : 1);
}

bool CPropertySheet::OnWmNotify(WPARAM wparam, LPARAM lparam, LRESULT* result) {
  const NMHDR& notice = *reinterpret_cast<const NMHDR*>(lparam);
  if (notice.idFrom != ID_SHEET_TABS) return CDialog::OnWmNotify(wparam, lparam, result);
  // A nonzero result forbids the change. By TCN_SELCHANGE the old page has thus agreed, so Show is
  // called directly; SetActivePage would ask it a second time.
  if (notice.code == TCN_SELCHANGING) *result = GetActivePage() && !GetActivePage()->OnKillActive();
  if (notice.code == TCN_SELCHANGE) Show(int(::SendMessage(notice.hwndFrom, TCM_GETCURSEL)), 1);
  return true;
}

bool CPropertySheet::PreTranslateMessage(const MSG& message) {
  if (message.message == WM_KEYDOWN && !wizard_ && GetKeyState(VK_CONTROL) < 0) {
    const bool back = message.wParam == VK_PRIOR || GetKeyState(VK_SHIFT) < 0;
    if (message.wParam == VK_TAB || message.wParam == VK_PRIOR || message.wParam == VK_NEXT) {
      const int count = GetPageCount();
      if (count > 1) SetActivePage((active_ + (back ? count - 1 : 1)) % count);
      return true;
    }
  }
  return CDialog::PreTranslateMessage(message);
}

// ---- Wizards

LRESULT CPropertySheet::OnSetWizardButtons(WPARAM, LPARAM buttons) {
  SetWizardButtons(DWORD(buttons));
  return 0;
}

void CPropertySheet::SetWizardButtons(DWORD buttons) {
  const HWND next = GetDlgItem(ID_WIZNEXT), finish = GetDlgItem(ID_WIZFINISH);
  // Either finish flag puts Finish in Next's place; PSWIZB_DISABLEDFINISH alone shows it greyed,
  // since only PSWIZB_FINISH enables it.
  const bool last = buttons & (PSWIZB_FINISH | PSWIZB_DISABLEDFINISH);
  const HWND focus = GetFocus();
  ::EnableWindow(GetDlgItem(ID_WIZBACK), buttons & PSWIZB_BACK);
  ::EnableWindow(next, buttons & PSWIZB_NEXT);
  ::EnableWindow(finish, buttons & PSWIZB_FINISH);
  ::ShowWindow(last ? finish : next, SW_SHOWNA);
  ::ShowWindow(last ? next : finish, SW_HIDE);
  SendMessage(DM_SETDEFID, last ? ID_WIZFINISH : ID_WIZNEXT);
  if (focus && (!::IsWindowEnabled(focus) || !::IsWindowVisible(focus)))
    SendMessage(WM_NEXTDLGCTL, last ? finish : next, true);
}

void CPropertySheet::OnWizardButton(UINT id) {
  CPropertyPage* page = GetActivePage();
  if (!page) return;
  if (id == ID_WIZFINISH) {
    if (page->OnWizardFinish() && page->OnKillActive()) EndDialog(ID_WIZFINISH);
    return;
  }
  const int step = id == ID_WIZBACK ? -1 : 1;
  const std::intptr_t to = step < 0 ? page->OnWizardBack() : page->OnWizardNext();
  if (to == -1 || !page->OnKillActive()) return;
  // An answer of 0, or a number that no page has, falls back to the neighbour. The step also tells
  // Show which way to pass over pages that decline.
  const auto named = std::ranges::find(pages_, unsigned(to), &CPropertyPage::GetNumber);
  Show(to && named != pages_.end() ? int(named - pages_.begin()) : active_ + step, step);
}

void CPropertySheet::OnOK() {
  if (wizard_) return;
  if (CPropertyPage* page = GetActivePage(); page && !page->OnKillActive()) return;
  // Pages never shown have no controls and are left out; the others apply in the order they were
  // added until one refuses.
  for (CPropertyPage* page : pages_)
    if (page->m_hWnd && !page->OnApply()) return;
  EndDialog(IDOK);
}

void CPropertySheet::OnCancel() {
  for (CPropertyPage* page : pages_)
    if (page->m_hWnd) page->OnReset();
  EndDialog(IDCANCEL);
}
