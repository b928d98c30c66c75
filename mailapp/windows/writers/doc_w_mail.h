// The document of the mail writer. It adds the look-up in the address book, and chooses MIME by the recipients until
// the user does.
#pragma once

#include "mailapp/admin/admin_commands.h"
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
  HeaderForm* MakeHeaderForm() override;
  MailHeaderBar& bar() const;
  void ApplyMime(bool is_mime);
  void LookUpAddress();

  std::vector<std::string> checked_recipients_;  // For whom MIME was last chosen.
};

}  // namespace mailapp
