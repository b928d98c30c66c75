// The article that a stand's reader shows, as that reaches it in its list.
#pragma once

#include <memory>

#include "mailapp/shell/lists/operation_list.h"
#include "mailapp/windows/news/group/article_actions.h"
#include "mailapp/windows/readers/article_source.h"

namespace mailapp {

// Remembers the article by list and number instead of by pointer, so it can outlast the node it
// was made from. The list is shared and lives at least as long as this object; the stand is a
// plain reference and has to outlive it.
class ListedArticle : public ArticleSource {
 public:
  // The list must already be owned by a shared_ptr, or shared_from_this throws. `article` is read
  // here and not kept.
  ListedArticle(NewsStand& stand, const ItemNode& article)
      : stand_(stand), list_(article.list().shared_from_this()), number_(article.message) {}

  ItemList& list() const { return *list_; }

  items::StoredItem* item() override { return Find(); }
  Group group() const override;
  State state() const override;
  bool LookForBody() override;
  std::optional<Parts> CollectParts() override;

  bool IsRead(std::uint32_t article) const override;
  void SetRead(std::uint32_t article, bool read) override;
  void GoToArticle(Focus focus) override;
  void OpenPrevious(const Parts& parts) override { Open(Direction::kPrevious, parts); }
  void OpenNext(const Parts& parts) override { Open(Direction::kNext, parts); }
  void OpenNextUnread() override;
  void SearchAgain() override;
  void ClassifyThread(Interest interest) override;
  void BreakThread() override;
  void Keep(bool keep) override;
  void Kill() override;
  void RequestBody(Request what) override;
  void CancelRequest() override;
  void Decode(const Parts& parts) override;
  void Export(const Parts& parts) override;
  bool IsReadByOthers() const override;
  bool RemoveAttachments(const std::vector<items::RemovedPart>& removed, const Parts& parts) override;
  void NoteAnswered(ReplyKind kind) override;
  void ReportExpired() override;
  void ReaderClosed() override;

 private:
  // Null once the list has no such number, so callers test the result before using it.
  ItemNode* Find() const { return list_->FindItem(number_); }
  ItemPtrs Hold(const Parts& parts) const;
  void Open(Direction direction, Parts skipped);

  NewsStand& stand_;  // Its reader closes before it does.
  const std::shared_ptr<ItemList> list_;
  // Fixed for the object's life; showing another article takes another object.
  const std::uint32_t number_;
};

}  // namespace mailapp
