// A tree of texts whose branches open and close.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/controls/control.h"
#include "platform/controls/type_ahead.h"

class TreeViewControl : public Control {
 public:
  explicit TreeViewControl(HWND window) : Control(window) {}
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;
  void Arrange() override;
  void FontChanged() override { Changed(); }

 private:
  struct Node {
    HTREEITEM id = 0;
    Node* parent = nullptr;
    std::vector<std::unique_ptr<Node>> children;
    std::string text;
    LPARAM param = 0;
    bool expanded = false;

    int Level() const { return parent ? parent->Level() + 1 : -1; }
    bool LiesIn(const Node* other) const { return this == other || (parent && parent->LiesIn(other)); }
  };

  Node* Find(HTREEITEM item);  // the root for TVI_ROOT and 0, null for one that is gone
  size_t IndexOf(const Node& node) const;
  TVITEM Describe(const Node* node) const;
  LRESULT Insert(const TVINSERTSTRUCT& insert);
  void Delete(Node& node);
  void Forget(Node& node);
  void Set(const TVITEM& item);
  Node* Relative(UINT which, Node* node);

  void Changed();
  // The nodes that stand under open ones, from top to bottom.
  const std::vector<Node*>& Rows();
  int RowOf(const Node* node);
  int RowHeight() { return Sizes().line + 3; }
  int PageRows();
  int TextLeft(const Node& node) const;
  RECT TextRect(const Node& node, int row);
  Node* NodeAt(POINT point, bool* on_button = nullptr, bool* on_text = nullptr);
  void ScrollTo(int top, int left);
  void Show(Node* node);

  bool Expand(Node* node, UINT how, bool tell);
  void Select(Node* node, UINT action);
  bool Key(int key);
  void Press(UINT message, POINT point);

  // Each of these returns its message's result.
  LRESULT OnFocus(bool gained);
  LRESULT OnChar(WPARAM character);
  LRESULT OnDeleteItem(Node* node);
  LRESULT OnExpand(Node* node, UINT how);
  LRESULT OnGetItemRect(RECT& rect, bool text_only);
  LRESULT OnGetNextItem(Node* node, UINT which);
  LRESULT OnSelectItem(Node* node, WPARAM how);
  LRESULT OnGetItem(TVITEM& item);
  LRESULT OnHitTest(POINT point);
  LRESULT OnEnsureVisible(Node* node);

  Node root_{.expanded = true};
  std::unordered_map<HTREEITEM, Node*> nodes_;
  HTREEITEM last_id_ = 0;
  Node* selected_ = nullptr;
  std::vector<Node*> rows_;
  bool stale_ = true;
  int top_ = 0, left_ = 0, widest_ = 0;
  TypeAhead type_ahead_;
};
