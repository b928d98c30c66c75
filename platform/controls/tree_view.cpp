#include "platform/controls/tree_view.h"

#include <algorithm>
#include <utility>

#include "platform/window/bevel.h"

namespace {

constexpr int kIndent = 19;

// Every other pixel, on a grid that all lines share.
void DottedLine(HDC dc, POINT from, POINT to) {
  COLORREF color = GetSysColor(COLOR_BTNSHADOW);
  for (int y = from.y; y <= to.y; ++y)
    for (int x = from.x; x <= to.x; ++x)
      if (((x + y) & 1) == 0) SetPixel(dc, x, y, color);
}

}  // namespace

LRESULT TreeViewControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_SIZE:
      Changed();
      return 0;
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      return OnFocus(message == WM_SETFOCUS);
    case WM_VSCROLL:
      ScrollTo(ScrollTarget(SB_VERT, wparam, top_), left_);
      return 0;
    case WM_HSCROLL:
      ScrollTo(top_, ScrollTarget(SB_HORZ, wparam, left_, Sizes().average * 2));
      return 0;
    case WM_KEYDOWN:
      if (Key(int(wparam))) return 0;
      break;
    case WM_CHAR:
      return OnChar(wparam);
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
      Press(message, MousePoint(lparam));
      return 0;

    case TVM_INSERTITEM:
      return Insert(*reinterpret_cast<const TVINSERTSTRUCT*>(lparam));
    case TVM_DELETEITEM:
      return OnDeleteItem(Find(HTREEITEM(lparam)));
    case TVM_EXPAND:
      return OnExpand(Find(HTREEITEM(lparam)), UINT(wparam));
    case TVM_GETITEMRECT:
      return OnGetItemRect(*reinterpret_cast<RECT*>(lparam), wparam != 0);
    case TVM_GETCOUNT:
      return LRESULT(nodes_.size());
    case TVM_GETNEXTITEM:
      return OnGetNextItem(Find(HTREEITEM(lparam)), UINT(wparam));
    case TVM_SELECTITEM:
      return OnSelectItem(Find(HTREEITEM(lparam)), wparam);
    case TVM_GETITEM:
      return OnGetItem(*reinterpret_cast<TVITEM*>(lparam));
    case TVM_SETITEM:
      Set(*reinterpret_cast<const TVITEM*>(lparam));
      return 1;
    case TVM_HITTEST:
      return OnHitTest(*reinterpret_cast<const POINT*>(lparam));
    case TVM_ENSUREVISIBLE:
      return OnEnsureVisible(Find(HTREEITEM(lparam)));
  }
  return Control::Handle(message, wparam, lparam);
}

LRESULT TreeViewControl::OnFocus(bool gained) {
  if (gained && !selected_ && !root_.children.empty()) Select(root_.children[0].get(), TVC_UNKNOWN);
  Redraw();
  NotifyFocus(gained);
  return 0;
}

LRESULT TreeViewControl::OnChar(WPARAM character) {
  if (!type_ahead_.Takes(character, GetMessageTime())) return 0;
  auto& rows = Rows();
  int found = type_ahead_.Find(char(character), GetMessageTime(), RowOf(selected_), int(rows.size()),
                               [&](int i) { return rows[i]->text; });
  if (found >= 0) Select(rows[found], TVC_BYKEYBOARD);
  return 0;
}

LRESULT TreeViewControl::OnDeleteItem(Node* node) {
  if (!node) return 0;
  Delete(*node);
  return 1;
}

LRESULT TreeViewControl::OnExpand(Node* node, UINT how) { return node && node != &root_ && Expand(node, how, false); }

LRESULT TreeViewControl::OnGetItemRect(RECT& rect, bool text_only) {
  const Node* node = Find(HTREEITEM(rect.left));
  int row = node ? RowOf(node) : -1;
  if (row < 0) return 0;
  rect = TextRect(*node, row);
  if (!text_only) rect.left = 0, rect.right = Width(Client());
  return 1;
}

LRESULT TreeViewControl::OnGetNextItem(Node* node, UINT which) {
  node = Relative(which, node);
  return node && node != &root_ ? LRESULT(node->id) : 0;
}

LRESULT TreeViewControl::OnSelectItem(Node* node, WPARAM how) {
  if (!node) return 0;
  if (node == &root_) node = nullptr;
  if (how == TVGN_FIRSTVISIBLE) {
    Show(node);
    ScrollTo(RowOf(node), left_);
  } else {
    Select(node, TVC_UNKNOWN);
  }
  return 1;
}

LRESULT TreeViewControl::OnGetItem(TVITEM& item) {
  const Node* node = Find(item.item);
  if (!node || node == &root_) return 0;
  UINT mask = item.mask;
  item = Describe(node);
  item.mask = mask;
  return 1;
}

LRESULT TreeViewControl::OnHitTest(POINT point) {
  const Node* node = NodeAt(point);
  return node ? LRESULT(node->id) : 0;
}

LRESULT TreeViewControl::OnEnsureVisible(Node* node) {
  if (!node || node == &root_) return 0;
  Show(node);
  return 1;
}

// ---- Nodes

TreeViewControl::Node* TreeViewControl::Find(HTREEITEM item) {
  if (item == 0 || item == TVI_ROOT) return &root_;
  auto found = nodes_.find(item);
  return found == nodes_.end() ? nullptr : found->second;
}

size_t TreeViewControl::IndexOf(const Node& node) const {
  auto& all = node.parent->children;
  return size_t(std::find_if(all.begin(), all.end(), [&](auto& n) { return n.get() == &node; }) - all.begin());
}

TVITEM TreeViewControl::Describe(const Node* node) const {
  if (!node) return {};
  return {.mask = TVIF_TEXT | TVIF_PARAM | TVIF_STATE,
          .item = node->id,
          .state = (node == selected_ ? TVIS_SELECTED : 0u) | (node->expanded ? TVIS_EXPANDED : 0u),
          .text = node->text,
          .param = node->param};
}

LRESULT TreeViewControl::Insert(const TVINSERTSTRUCT& insert) {
  Node* parent = Find(insert.parent);
  if (!parent) return 0;
  auto& all = parent->children;
  auto place = all.end();
  if (insert.after == TVI_FIRST) {
    place = all.begin();
  } else if (insert.after != TVI_LAST) {
    place = std::find_if(all.begin(), all.end(), [&](auto& n) { return n->id == insert.after; });
    if (place != all.end()) ++place;
  }
  auto node = std::make_unique<Node>();
  node->id = ++last_id_;
  node->parent = parent;
  node->text = insert.item.text;
  node->param = insert.item.param;
  node->expanded = insert.item.state & insert.item.state_mask & TVIS_EXPANDED;
  nodes_[node->id] = node.get();
  all.insert(place, std::move(node));
  Changed();
  return LRESULT(last_id_);
}

void TreeViewControl::Delete(Node& node) {
  TVITEM old = Describe(selected_);
  bool had_selection = selected_ && selected_->LiesIn(&node);
  std::vector<std::unique_ptr<Node>> gone;
  Node* next = nullptr;
  if (&node == &root_) {
    gone.swap(root_.children);
  } else {
    // The selection goes to the next one, the one before it or the parent.
    auto& all = node.parent->children;
    size_t index = IndexOf(node);
    next = index + 1 < all.size() ? all[index + 1].get() : index > 0 ? all[index - 1].get() : node.parent;
    if (next == &root_) next = nullptr;
    gone.push_back(std::move(all[index]));
    all.erase(all.begin() + std::ptrdiff_t(index));
  }
  if (had_selection) selected_ = next;
  HTREEITEM next_id = selected_ ? selected_->id : 0;
  Changed();
  for (auto& child : gone) Forget(*child);
  gone.clear();
  if (!had_selection) return;
  NMTREEVIEW notice;
  notice.old_item = old;
  // A handler of the notices before may have changed the tree again.
  if (next_id) notice.new_item = Describe(nodes_.contains(next_id) ? nodes_[next_id] : nullptr);
  NotifyWith(notice, TVN_SELCHANGED);
}

void TreeViewControl::Forget(Node& node) {
  for (auto& child : node.children) Forget(*child);
  nodes_.erase(node.id);
  NMTREEVIEW notice;
  notice.old_item = Describe(&node);
  NotifyWith(notice, TVN_DELETEITEM);
}

void TreeViewControl::Set(const TVITEM& item) {
  Node* node = Find(item.item);
  if (!node || node == &root_) return;
  if (item.mask & TVIF_TEXT) node->text = item.text;
  if (item.mask & TVIF_PARAM) node->param = item.param;
  if ((item.mask & TVIF_STATE) && (item.state_mask & TVIS_EXPANDED)) node->expanded = item.state & TVIS_EXPANDED;
  Changed();
}

TreeViewControl::Node* TreeViewControl::Relative(UINT which, Node* node) {
  auto& rows = Rows();
  if (which == TVGN_ROOT) return root_.children.empty() ? nullptr : root_.children[0].get();
  if (which == TVGN_CARET) return selected_;
  if (which == TVGN_FIRSTVISIBLE) return top_ < int(rows.size()) ? rows[top_] : nullptr;
  if (!node) return nullptr;
  if (which == TVGN_CHILD) return node->children.empty() ? nullptr : node->children[0].get();
  if (node == &root_) return nullptr;
  auto& all = node->parent->children;
  size_t index = IndexOf(*node);
  int row = which == TVGN_NEXTVISIBLE || which == TVGN_PREVIOUSVISIBLE ? RowOf(node) : -1;
  switch (which) {
    case TVGN_PARENT:
      return node->parent;
    case TVGN_NEXT:
      return index + 1 < all.size() ? all[index + 1].get() : nullptr;
    case TVGN_PREVIOUS:
      return index > 0 ? all[index - 1].get() : nullptr;
    case TVGN_NEXTVISIBLE:
      return row >= 0 && row + 1 < int(rows.size()) ? rows[row + 1] : nullptr;
    case TVGN_PREVIOUSVISIBLE:
      return row > 0 ? rows[row - 1] : nullptr;
  }
  return nullptr;
}

// ---- Rows

void TreeViewControl::Changed() {
  stale_ = true;
  Redraw();
}

const std::vector<TreeViewControl::Node*>& TreeViewControl::Rows() {
  if (!stale_) return rows_;
  stale_ = false;
  rows_.clear();
  widest_ = 0;
  auto add = [&](auto& self, Node& node) -> void {
    for (auto& child : node.children) {
      rows_.push_back(child.get());
      widest_ = std::max(widest_, TextLeft(*child) + left_ + Sizes().TextWidth(child->text) + 8);
      if (child->expanded) self(self, *child);
    }
  };
  add(add, root_);
  return rows_;
}

int TreeViewControl::RowOf(const Node* node) {
  auto& rows = Rows();
  auto found = std::find(rows.begin(), rows.end(), node);
  return found == rows.end() ? -1 : int(found - rows.begin());
}

int TreeViewControl::PageRows() { return std::max(1, Height(Client()) / RowHeight()); }

void TreeViewControl::Arrange() {
  int count = int(Rows().size());
  for (int pass = 0; pass < 2; ++pass) {  // one bar takes room from the other
    SetBar(SB_VERT, count, PageRows(), top_);
    SetBar(SB_HORZ, widest_, Width(Client()), left_);
  }
  ScrollTo(top_, left_);
}

int TreeViewControl::TextLeft(const Node& node) const {
  int levels = node.Level() + (Has(TVS_LINESATROOT) ? 1 : 0);
  return 3 + levels * kIndent - left_;
}

RECT TreeViewControl::TextRect(const Node& node, int row) {
  int left = TextLeft(node), top = (row - top_) * RowHeight();
  return {left, top, left + Sizes().TextWidth(node.text) + 2 * 3, top + RowHeight()};
}

TreeViewControl::Node* TreeViewControl::NodeAt(POINT point, bool* on_button, bool* on_text) {
  auto& rows = Rows();
  int row = top_ + point.y / RowHeight();
  if (point.y < 0 || row >= int(rows.size())) return nullptr;
  RECT text = TextRect(*rows[row], row);
  if (on_button)
    *on_button =
        Has(TVS_HASBUTTONS) && !rows[row]->children.empty() && point.x < text.left && point.x >= text.left - kIndent;
  if (on_text) *on_text = PtInRect(text, point);
  return rows[row];
}

void TreeViewControl::ScrollTo(int top, int left) {
  top = std::clamp(top, 0, std::max(0, int(Rows().size()) - PageRows()));
  left = std::clamp(left, 0, std::max(0, widest_ - Width(Client())));
  if (top == top_ && left == left_) return;
  top_ = top;
  left_ = left;
  SetScrollPos(window_, SB_VERT, top);
  SetScrollPos(window_, SB_HORZ, left);
  Redraw();
}

void TreeViewControl::Show(Node* node) {
  if (!node) return;
  for (Node* above = node->parent; above != &root_; above = above->parent)
    if (!above->expanded) Expand(above, TVE_EXPAND, true);
  Arrange();
  int row = RowOf(node);
  ScrollTo(std::clamp(top_, row - PageRows() + 1, row), left_);
}

// ---- What the user does

bool TreeViewControl::Expand(Node* node, UINT how, bool tell) {
  bool open = how == TVE_TOGGLE ? !node->expanded : how == TVE_EXPAND;
  if (open == node->expanded || (open && node->children.empty())) return false;
  NMTREEVIEW notice;
  notice.action = open ? TVE_EXPAND : TVE_COLLAPSE;
  notice.new_item = Describe(node);
  HTREEITEM id = node->id;
  if (tell && NotifyWith(notice, TVN_ITEMEXPANDING) != 0) return false;
  node = nodes_.contains(id) ? nodes_[id] : nullptr;
  if (!node) return false;
  node->expanded = open;
  Changed();
  // A selection that vanishes goes up to the closed branch.
  if (!open && selected_ && selected_ != node && selected_->LiesIn(node)) Select(node, TVC_UNKNOWN);
  if (tell) NotifyWith(notice, TVN_ITEMEXPANDED);
  return true;
}

void TreeViewControl::Select(Node* node, UINT action) {
  if (node == selected_) return Show(node);
  NMTREEVIEW notice;
  notice.action = action;
  notice.old_item = Describe(selected_);
  notice.new_item = Describe(node);
  if (NotifyWith(notice, TVN_SELCHANGING) != 0) return;
  node = node && nodes_.contains(notice.new_item.item) ? nodes_[notice.new_item.item] : nullptr;
  selected_ = node;
  Show(node);
  Redraw();
  NotifyWith(notice, TVN_SELCHANGED);
}

bool TreeViewControl::Key(int key) {
  auto& rows = Rows();
  if (rows.empty()) return false;
  int last = int(rows.size()) - 1, page = std::max(PageRows() - 1, 1), row = RowOf(selected_);
  switch (key) {
    case VK_UP:
      row -= 1;
      break;
    case VK_DOWN:
      row += 1;
      break;
    case VK_PRIOR:
      row -= page;
      break;
    case VK_NEXT:
      row += page;
      break;
    case VK_HOME:
      row = 0;
      break;
    case VK_END:
      row = last;
      break;
    case VK_LEFT:
    case VK_SUBTRACT:
      if (!selected_ || Expand(selected_, TVE_COLLAPSE, true)) return true;
      if (key == VK_LEFT && selected_->parent != &root_) Select(selected_->parent, TVC_BYKEYBOARD);
      return true;
    case VK_RIGHT:
    case VK_ADD:
      if (!selected_ || Expand(selected_, TVE_EXPAND, true)) return true;
      if (key == VK_RIGHT && !selected_->children.empty()) Select(selected_->children[0].get(), TVC_BYKEYBOARD);
      return true;
    case VK_RETURN: {
      NMHDR header;
      NotifyWith(header, NM_RETURN);
      return true;
    }
    default:
      return false;
  }
  Select(rows[std::clamp(row, 0, last)], TVC_BYKEYBOARD);
  return true;
}

void TreeViewControl::Press(UINT message, POINT point) {
  if (!Focused()) SetFocus(window_);
  bool on_button = false, on_text = false;
  Node* node = NodeAt(point, &on_button, &on_text);
  if (node && on_button && message != WM_RBUTTONDOWN) {
    Expand(node, TVE_TOGGLE, true);
    return;
  }
  if (node && on_text) Select(node, TVC_BYMOUSE);
  HTREEITEM id = node ? node->id : 0;
  NMHDR header;
  int code = message == WM_LBUTTONDOWN ? NM_CLICK : message == WM_RBUTTONDOWN ? NM_RCLICK : NM_DBLCLK;
  bool handled = NotifyWith(header, code) != 0;
  if (message == WM_LBUTTONDBLCLK && on_text && !handled && nodes_.contains(id)) Expand(nodes_[id], TVE_TOGGLE, true);
}

// ---- Painting

void TreeViewControl::Paint(HDC dc) {
  RECT client = Client();
  FillSolidRect(dc, client, GetSysColor(Enabled() ? COLOR_WINDOW : COLOR_BTNFACE));
  auto& rows = Rows();
  int height = RowHeight(), last = std::min(int(rows.size()), top_ + Height(client) / height + 1);
  for (int row = top_; row < last; ++row) {
    Node& node = *rows[row];
    RECT text = TextRect(node, row);
    int middle = (text.top + text.bottom) / 2;
    bool at_root = node.parent == &root_;

    if (Has(TVS_HASLINES) && (!at_root || Has(TVS_LINESATROOT))) {
      // To the node, and down beside it for each branch that goes on.
      int x = text.left - kIndent / 2;
      bool more = node.parent->children.back().get() != &node;
      bool first = at_root && root_.children.front().get() == &node;
      DottedLine(dc, {x, first ? middle : text.top}, {x, more ? text.bottom - 1 : middle});
      DottedLine(dc, {x, middle}, {text.left - 1, middle});
      for (Node* above = node.parent; above != &root_; above = above->parent) {
        x -= kIndent;
        if (above->parent == &root_ && !Has(TVS_LINESATROOT)) break;
        if (above->parent->children.back().get() != above) DottedLine(dc, {x, text.top}, {x, text.bottom - 1});
      }
    }
    if (Has(TVS_HASBUTTONS) && !node.children.empty() && (!at_root || Has(TVS_LINESATROOT))) {
      int half = 4, x = text.left - kIndent / 2;
      RECT box{x - half, middle - half, x + half + 1, middle + half + 1};
      FillSolidRect(dc, box, GetSysColor(COLOR_WINDOW));
      DrawFrame(dc, box, GetSysColor(COLOR_BTNSHADOW));
      COLORREF sign = GetSysColor(COLOR_WINDOWTEXT);
      FillSolidRect(dc, {box.left + 2, middle, box.right - 2, middle + 1}, sign);
      if (!node.expanded) FillSolidRect(dc, {x, box.top + 2, x + 1, box.bottom - 2}, sign);
    }

    bool lit = &node == selected_ && Enabled();
    if (lit) FillSolidRect(dc, text, GetSysColor(Focused() ? COLOR_HIGHLIGHT : COLOR_BTNFACE));
    int color = !Enabled() ? COLOR_GRAYTEXT : lit && Focused() ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT;
    SetTextColor(dc, GetSysColor(color));
    int y = text.top + (height - Sizes().line) / 2;
    TextOut(dc, text.left + 3, y, node.text);
    if (lit && Focused()) DrawFocusRect(dc, text);
  }
}
