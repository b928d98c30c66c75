// The document of one message or article that is shown as text: the base of the readers and the writers.
//
// It doesn't parse anything itself. It hands a stored item to the message model, which fills the text and calls back
// through MimeDocument. The parts in the text reach it as their PartHost, the view as its ViewDocument.
//
// The sources: doc_r_text_loading.cpp reads items, doc_r_text_parts.cpp does what the parts ask for.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "items/stored_item.h"
#include "mailapp/display/compose/compose_state.h"
#include "mailapp/display/part_host.h"
#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/view/view_document.h"
#include "mailapp/shell/frame/doc_off.h"
#include "mailapp/shell/menus/context_menu.h"
#include "mailapp/windows/readers/header_summary.h"
#include "mailapp/windows/writers/open_writer.h"
#include "message/mime/mime_document.h"

namespace items {
class ReplyBuilder;
}

namespace mailapp {

class DocRText : public DocOff, public message::MimeDocument, public PartHost, public ViewDocument {
 public:
  using Type = message::ReadPurpose;
  using Sections = std::vector<std::uint32_t>;
  enum class Kind { kMail, kNews };

  DocRText(Kind kind, Type type, DocStand& origin);
  ~DocRText() override;

  Type type() const { return type_; }
  bool is_news() const { return kind_ == Kind::kNews; }
  bool IsWriter() const { return type_ > Type::kReading; }
  bool Resends() const { return type_ == Type::kReposting || type_ == Type::kForwardingUnchanged; }
  DocStand& origin() const;  // The default mail box once its own stand or tray has closed.
  EView* view() const { return view_; }
  DocumentText& text() const { return *text_; }
  const std::vector<std::string>& header_lines() const { return header_lines_; }
  const HeaderSummary& summary() const { return summary_; }
  const Sections& sections() const { return sections_; }  // The messages that are shown as one; else empty.
  // The state of the window that was stored with the message, if any.
  const ComposeViewState* compose_state() const { return compose_state_ ? &*compose_state_ : nullptr; }

  // Reads the item into a new text. Returns false when the user has cancelled, or was told why it failed.
  [[nodiscard]] bool LoadItem(items::StoredItem& item, const items::StoredItem::ReadOptions& options = {});
  std::unique_ptr<DocumentText> TakeText() { return std::move(text_); }  // Only without a window.

  // ---- For the frame
  bool ShowsRulerAtFirst() const { return shows_ruler_; }
  virtual bool IsRulerLocked() const { return false; }
  virtual MenuContext BarContext() const { return MenuContext::kNone; }
  virtual void OnFrameClosing() {}  // The frame and its bars still exist. It may be called more than once.

  // Questions and progress boxes serve messages. While one of these lives, the window's closing is put off.
  class Hold {
   public:
    explicit Hold(DocRText& document);
    ~Hold();
    Hold(const Hold&) = delete;

   private:
    DocRText& document_;
    const bool was_open_;
  };
  void PostClose();

  // ---- DocOff
  bool OnCmdMsg(const Command& command) override;
  bool CanCloseFrame(CFrameWnd* frame) override;
  void OnCloseDocument() override;
  void OriginClosing(DocStand& closing) override;

  // ---- MimeDocument
  Type Purpose() const override { return type_; }
  bool OffersBodyRequest() const override { return is_news(); }
  bool HasBody() const override { return has_body_; }
  void SetHeaderLines(const std::vector<std::string>& lines) override { header_lines_ = lines; }
  Answer FillHeaderSummary(const message::MessageHeader& header) override;
  message::DisplayText::Kind StyleForLine(std::string_view line, bool in_signature) override;
  void UseWideLines() override;
  void SetSignature(std::optional<std::size_t> position) override { signature_start_ = position; }

  // ---- PartHost
  std::string GetExportPath() const override;
  void SetExportPath(const std::string& folder) override;
  void ForwardEnclosed(const EnclosedMessage& enclosed, Then then) override;
  void ReplyToEnclosed(const EnclosedMessage& enclosed, const message::Mailboxes& people, Then then) override;
  void SaveEnclosed(const EnclosedMessage& enclosed) override;
  void RepostEnclosed(const std::string& message_id, const EnclosedMessage& enclosed, Then then) override;
  void FindOriginal(const std::string& message_id, Then then) override;
  bool AddAttachmentRemoval(const items::RemovedPart& part) override;
  void CancelAttachmentRemoval(std::size_t first_line) override;
  LinkOrigin GetLinkOrigin() const override;
  void OpenNewMail(const NewMail& mail) override;
  void OpenServerMessage(const NewMail& mail) override;
  GroupResult OpenGroup(const std::string& name) override;

  // ---- ViewDocument
  DocumentText& GetText() override { return *text_; }
  ViewSettings GetViewSettings() override;
  void OnViewReady(EView& view) override;
  void OnViewDestroyed() override { view_ = nullptr; }
  PrintSettings GetPrintSettings() override;
  std::optional<std::string> AskInsertFile(std::string_view title) override;
  bool HoldsItemSearch() const override;

  // The few header lines that stand above the printed text.
  std::vector<std::string> PrintedHeaderLines();

 protected:
  bool HasOrigin(const DocStand& stand) const { return origin_ == &stand; }
  void ForgetOrigin() { origin_ = nullptr; }
  void SetType(Type type);
  void LeavePreview();
  void NewText();
  void ShowNewText();  // After loading into a document that has a window.

  virtual items::StoredItem* GetItem() { return nullptr; }
  virtual std::optional<Sections> CollectSections(items::StoredItem& item);  // None after a failure.
  virtual bool IsQuoteLine(std::string_view line);
  virtual void ReportGone(const items::StoredItem& item);
  virtual std::optional<MailingListTarget> GetListAddress() const { return {}; }
  virtual std::string GroupName() const { return {}; }
  virtual void FillPrintedHeader(items::ReplyBuilder& header);
  virtual bool CanRemoveAttachments() { return false; }

  HeaderSummary summary_;
  std::optional<ComposeViewState> compose_state_;
  std::optional<std::size_t> signature_start_;
  std::vector<items::RemovedPart> removals_;  // In the order of their places.
  bool shows_ruler_ = false;
  bool is_header_suspect_ = false;  // A reader then shows the header lines unasked.

 private:
  BlockKind TextKind() const;
  bool IsReadOnly() const { return !IsWriter() || Resends(); }
  items::StoredItem::Reading JoinSections(items::StoredItem& item, Sections sections);
  void ReportDecodedFiles() const;
  bool IsUsersAddress(const std::string& address) const;
  std::optional<Original> SelectEnclosed(const EnclosedMessage& enclosed);
  void FinishAction(bool succeeded, Then then);

  const Kind kind_;
  Type type_;
  DocStand* origin_;
  EView* view_ = nullptr;
  std::unique_ptr<DocumentText> text_;
  std::unique_ptr<DocumentText> replaced_text_;  // The view shows it until the new one is complete.
  std::vector<std::string> header_lines_;
  Sections sections_;
  bool has_body_ = true, warns_of_partial_ = true;
  int holds_ = 0;
  bool close_pending_ = false;
};

}  // namespace mailapp
