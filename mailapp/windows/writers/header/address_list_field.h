// A line for several addresses, one entry at a time, with a list that drops down from it.
//
// It lies on a hidden control of its dialog's table, its anchor, and follows that when the dialog is laid out anew.
#pragma once

#include <functional>
#include <span>
#include <string>

#include "uikit/dialogs/list_edit_field.h"

namespace mailapp {

std::size_t CountAddresses(std::span<const std::string> entries);  // An entry may hold several.

// Scrolls a line that is too long to the end of its first address, which tells whom the message reaches.
void ShowHostOfAddress(CEdit& line);

class AddressListField : public uikit::ListEditField {
 public:
  AddressListField() : ListEditField({.is_list = true}) {}
  // The label, if one is given, shows how many addresses there are.
  [[nodiscard]] bool Create(HWND dialog, unsigned anchor, unsigned id, unsigned label = 0);
  void FollowAnchor();

  void SetEntries(std::span<const std::string> entries);
  std::vector<std::string> Entries() const;  // With what is being typed.
  void NotifyOfChanges(std::function<void()> notice) { notice_ = std::move(notice); }

 private:
  void EntryChosen() override { ShowHostOfAddress(*this); }
  void UpdateCounter() override;

  HWND anchor_ = 0;
  bool has_label_ = false;
  bool is_filling_ = false;  // A reply can go to thousands, who are counted once at the end.
  std::vector<std::string> counted_;
  std::function<void()> notice_;
};

}  // namespace mailapp
