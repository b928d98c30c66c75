// Combo boxes that list the installation's e-mail names and workgroups.
#pragma once

#include <cstdint>
#include <string>

#include "mailapp/shell/settings/option_combos.h"

namespace mailapp {

// The e-mail names that the signed-on user may write under.
class EmailNameCombo : public FilledCombo {
 public:
  enum class Names { kUsable, kAll };
  EmailNameCombo(uikit::FieldOwner& owner, unsigned id, std::string initial = {}, Names names = Names::kUsable)
      : FilledCombo(owner, id), initial_(std::move(initial)), names_(names) {}

  void Fill() override;
  // Whether the text can stand before an "@". The user is told why not, under the title.
  void Check(uikit::InvalidField& invalid, const std::string& title);

 protected:
  const std::string initial_;

 private:
  const Names names_;
};

// All e-mail names, or one that the user types.
class RecipientNameCombo : public EmailNameCombo {
 public:
  RecipientNameCombo(uikit::FieldOwner& owner, unsigned id, std::string initial = {})
      : EmailNameCombo(owner, id, std::move(initial), Names::kAll) {}

  void Fill() override;
  void Check(uikit::InvalidField& invalid, const std::string& title);
};

// Whom a message or a tag can belong to: the user, and the workgroups that are open to the user.
class TagCombo : public FilledCombo {
 public:
  TagCombo() = default;
  TagCombo(uikit::FieldOwner& owner, unsigned id, std::string initial = {})
      : FilledCombo(owner, id), initial_(std::move(initial)) {}

  void Fill() override;  // again after the workgroups changed; the selection stays if it is still there
  std::uint16_t GetSelectedSeat() const;
  bool SelectSeat(std::uint16_t seat);     // false when it isn't listed
  void SelectText(std::string_view text);  // added when it is missing

 private:
  std::string initial_;
  bool filled_ = false;
};

}  // namespace mailapp
