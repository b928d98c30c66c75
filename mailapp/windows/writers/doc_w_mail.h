// The document of the mail writer. It adds the look-up in the address book, and chooses MIME until the user does: for
// recipients who are known to read it, and for files and letters beyond ASCII unless a recipient is known not to.
#pragma once

#include "mailapp/admin/admin_commands.h"
#include "mailapp/editor/model/text_observer.h"
#include "mailapp/windows/writers/doc_w_text.h"

namespace mailapp {

class MailHeaderBar;

class DocWMail : public DocWText {
 public:
  DocWMail(Type type, DocStand& origin) : DocWText(Kind::kMail, type, origin) {}

  void ChooseMime(bool is_mime);  // The user's own choice.
  void AddAddresses(const PickedAddresses& picked, unsigned focused_field = 0);

  void CheckMime() override;
  const MessageMap& Messages() override;
  MenuContext BarContext() const override { return MenuContext::kMailWriterBars; }
  void AppendContextMenu(HMENU menu) override { AppendMenuTable(menu, MenuContext::kMailWriterText); }
  Answer FillHeaderSummary(const message::MessageHeader& header) override;
  void OnViewReady(EView& view) override;

 private:
  // Notices when a file or an accent comes into the text.
  struct ContentWatch : TextObserver {
    explicit ContentWatch(DocWMail& owner) : writer(owner) { writer.text().AddObserver(*this); }
    ~ContentWatch() override { writer.text().RemoveObserver(*this); }
    void OnTextChanged(const TextChange& change) override;
    DocWMail& writer;
  };

  HeaderForm* MakeHeaderForm() override;
  MailHeaderBar& bar() const;
  void ApplyMime(bool is_mime);
  void LookUpAddress();
  void CheckMimeSoon() const;

  std::vector<std::string> checked_recipients_;  // For whom MIME was last chosen.
  std::optional<ContentWatch> watch_;            // Once the text is shown.
};

}  // namespace mailapp
