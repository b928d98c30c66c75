// A news stand: a window with a chosen, ordered set of newsgroups. It shows either their list (StandView) or the
// articles of one of them (GroupView), and has at most one reader.
//
//   [DESKNEWS Stand1]
//   newsgroup=comp.lang.c++      a line for each group, in their order
#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/news/articles/item_list.h"

namespace mailapp {

class GroupView;
class ItemListView;
class StandView;

class NewsStand : public DocStand {
 public:
  explicit NewsStand(const std::string& name) : DocStand(kNewsStandSection, name) {}

  // ---- Its groups

  const std::vector<std::shared_ptr<ItemList>>& groups() const { return groups_; }
  std::optional<int> IndexOf(std::uint32_t group) const;
  bool LacksGroups() const { return !unloaded_groups_.empty(); }  // A read error stopped their loading.

  void LoadGroups();  // asks about those that are no longer subscribed
  void AddGroups(const std::vector<std::string>& names);
  void RemoveGroups(const std::set<std::uint32_t>& ids);
  // Down, or up for a negative number, as far as all of them can go. Returns how far that was; SaveGroups stores it.
  int MoveGroups(const std::set<std::uint32_t>& ids, int places);
  void SaveGroups();

  struct Totals {
    int unread = 0, unread_interesting = 0;
  };
  Totals GetTotals() const;

  // ---- Its window

  void OnFirstUpdate(StandView& view);
  void OnViewGone() { list_view_ = nullptr, group_view_ = nullptr; }
  StandView& list_view() const { return *list_view_; }
  GroupView& group_view() const { return *group_view_; }
  ItemListView& ShownView() const;
  ItemList* shown_list() const;   // null while it shows the list of groups
  ItemList* CurrentList() const;  // the open group, or else the single selected one
  std::string CurrentGroupName() const override;
  void RefreshStatus();

  // Whether a stand shows its articles, or a reader one of them.
  static bool IsListShown(const ItemList& list);

  // ---- Going to groups and articles

  enum class Reader { kStays, kCloses };
  // These two return false when the group isn't shown: it is closed to the user now, or the program has been ended.
  bool ShowGroup(ItemList& list, Reader reader);
  bool GoToArticle(ItemList& list, std::uint32_t article);  // 0 for its first row
  void CloseGroup();
  void SelectAndOpen(const ItemNode& article);
  void NextUnread(std::uint32_t after = 0);
  static bool OpenGroup(const std::string& name);  // for a link; false without a stand

  // ---- Its articles

  // Returns the reader, or null.
  DocOff* OpenArticle(ItemNode& article, bool headers_shown = false);
  void ArticleExpired(ItemList& list);
  void CloseReader();
  void ReaderClosed(std::shared_ptr<ItemList> list, std::uint32_t article);
  void NewThread(const std::string& file = {});

  // ---- Changes

  void OnMarksChanged();
  void OnRowsChanged(const ItemList& list);
  // Its lists may be out of date. Returns the open group if that can't be shown anew now, else 0.
  std::uint32_t ListsChanged();

  const MessageMap& Messages() override;
  void OnCloseDocument() override;

 private:
  // news_stand_groups.cpp
  enum class Adding {
    kIfKnown,       // subscribed or not
    kSubscribing,   // without asking
    kAsking,        // whether to subscribe
    kAskingForLink  // A group that has to be subscribed doesn't join the stand.
  };
  enum class Added { kAdded, kLeftOut, kFailed };
  Added AddGroup(const std::string& name, Adding how);
  ItemList* FindList(const std::string& name) const;
  void OnGroupsChanged();

  // news_stand_navigation.cpp
  bool KeepsAccess(const ItemList& list);
  bool NextUnreadInGroup(std::uint32_t after);
  void SelectGroupRow(int index);

  // news_stand.cpp
  void OnAlter();
  void OnImport();
  void OnOpenGroup();
  void OnUpdateOpenGroup(CCmdUI& ui) { EnableIfShown(ui, !shown_list() && CurrentList()); }
  void OnUpdateCloseGroup(CCmdUI& ui) { ui.Enable(shown_list()); }
  void OnToggleGroup() { shown_list() ? CloseGroup() : OnOpenGroup(); }
  void OnUpdateToggleGroup(CCmdUI& ui);
  void OnNextUnread() { NextUnread(); }
  void OnUpdateNextUnread(CCmdUI& ui);
  void OnSearch();
  void OnNewThread() { NewThread(); }
  void OnUpdateNewThread(CCmdUI& ui) { ui.Enable(CurrentList()); }

  std::vector<std::shared_ptr<ItemList>> groups_;
  // These stay in the settings. The hidden ones aren't subscribed now, and somebody else decides about that.
  std::vector<std::string> unloaded_groups_, hidden_groups_;
  StandView* list_view_ = nullptr;
  GroupView* group_view_ = nullptr;
};

// Asks the main frame to look at the group's file between two messages.
void QueueGroupNotice(std::uint32_t group);

}  // namespace mailapp
