// The bar at the top of the mail writer: the To line, the subject, and whether the message is sent as MIME.
#pragma once

#include "mailapp/windows/writers/header/address_list_field.h"
#include "mailapp/windows/writers/header/writer_bar.h"
#include "uikit/dialogs/xbuttons.h"

namespace mailapp {

class MailHeaderBar : public WriterBar {
 public:
  static constexpr unsigned kTo = 1461, kToLabel = 1463, kToList = 1464, kMime = 1465;

  MailHeaderBar();

  void ShowAddresses(const std::vector<std::string>& entries);  // In a list, if they are several.
  std::vector<std::string> Addressees() override;
  void ShowMime(bool is_mime) { mime_.SetCheck(is_mime); }

  void ReadInto(items::ReplyBuilder& header) override;
  void SetHeaderFormOpen(bool open) override;
  const MessageMap& Messages() override;

 private:
  bool SetUp(const items::ReplyBuilder& header) override;
  HWND FirstEmptyField() override;
  void ShowTo(const std::vector<std::string>& entries, bool as_list);
  void RefreshCounter();
  void OnToChange();
  void OnMimeClicked();
  void OnSize(UINT kind, int cx, int cy);

  uikit::XEdit to_{*this, kTo, {.is_list = true}};
  AddressListField to_list_;  // Takes the edit's place for several addresses.
  uikit::XCheckBox mime_{*this, kMime};
  bool is_list_ = false, is_form_open_ = false;
};

// What stands behind "To:": "(3+2)" for three recipients and two copies, nothing for a single recipient.
std::string RecipientCounter(std::size_t direct, std::size_t copies);

}  // namespace mailapp
