// The document of the news reader. A stand keeps one and shows one article after another in it. What its commands do to
// the article and its group is the stand's work, which it reaches through the ArticleSource.
#pragma once

#include <memory>

#include "mailapp/windows/readers/article_source.h"
#include "mailapp/windows/readers/doc_reader.h"
#include "mailapp/windows/readers/quote_tracker.h"

namespace mailapp {

class DocRNews : public DocReader {
 public:
  explicit DocRNews(DocStand& stand) : DocReader(Kind::kNews, stand) {}

  // After a failure, which the user has been told of, the reader has to be closed.
  [[nodiscard]] bool ShowArticle(std::unique_ptr<ArticleSource> article, bool with_headers);
  void SetReadAll(bool read);  // The article, and those of its sections that were unread when it was opened.
  // While only its header is shown: the buttons that request it follow its marks, and the body appears once it has
  // come.
  void ShowRequestMarks();
  void ShowArrivedBody();
  ArticleSource* article() const { return article_.get(); }
  bool IsReaderOf(const DocStand& stand) const { return HasOrigin(stand) && !is_closed_; }

  const MessageMap& Messages() override;
  bool OnCmdMsg(const Command& command) override;
  MenuContext BarContext() const override { return MenuContext::kNewsReaderBars; }
  void OnFrameClosing() override;
  bool IsNewsReader() const override { return true; }
  bool OffersBodyRequest() const override { return !GetListAddress(); }
  void AppendContextMenu(HMENU menu) override { AppendMenuTable(menu, MenuContext::kNewsReaderText); }
  void GoToNextUnread() override;
  Requestable GetRequestable() const override;

 protected:
  items::StoredItem* GetItem() override { return article_ ? article_->item() : nullptr; }
  std::optional<Sections> CollectSections(items::StoredItem&) override { return article_->CollectParts(); }
  void ResetQuoteTracking() override { quotes_ = QuoteTracker(article_->state().refers_to_earlier); }
  bool IsQuoteLine(std::string_view line) override { return quotes_.IsQuoteLine(line); }
  void ReportGone(const items::StoredItem&) override { article_->ReportExpired(); }
  std::optional<MailingListTarget> GetListAddress() const override { return article_->group().mailing_list; }
  std::string GroupName() const override { return article_->group().name; }
  void OnItemLoaded() override;
  bool CanRemoveAttachments() override;
  bool RemoveFromStore(const std::vector<items::RemovedPart>& removed) override;

 private:
  bool LoadArticle(bool with_headers);
  bool IsCommandEnabled(UINT id);
  void OnUpdateCommand(CCmdUI& ui) { EnableIfShown(ui, IsCommandEnabled(ui.m_nID)); }
  void OnArticleCommand(UINT id);
  void OnMoveCommand(UINT id);
  void OnRequest(UINT id);
  void OnKill();
  void OnAnswer(UINT id);
  void OnNewThread();
  void OnCancelArticle();
  void OnForward();

  std::shared_ptr<ArticleSource> article_;  // Shared with a command during which another article is shown.
  Sections unread_sections_;
  QuoteTracker quotes_;
  bool body_arrived_ = false;  // while the article was open
  bool is_closed_ = false;
};

}  // namespace mailapp
