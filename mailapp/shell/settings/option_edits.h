// Edit fields that check what was typed. A dialog calls Check in its GetInvalidControl; the title is that of the
// warning.
#pragma once

#include <string>

#include "uikit/dialogs/xedit.h"

namespace mailapp {

class OptionEdit : public uikit::XEdit {
 public:
  using XEdit::XEdit;
  void Check(uikit::InvalidField& invalid, const std::string& title);

 protected:
  // Gets the text with single blanks, and tells the user what is wrong with it.
  virtual bool IsValid(const std::string& text, const std::string& title) = 0;
  bool Refuse(const std::string& title, const std::string& reason) const;  // returns false
};

// The name of a new mail box.
class MailboxNameEdit : public OptionEdit {
  using OptionEdit::OptionEdit;
  bool IsValid(const std::string& text, const std::string& title) override;
};

// The name of a new news stand.
class NewsstandNameEdit : public OptionEdit {
  using OptionEdit::OptionEdit;
  bool IsValid(const std::string& text, const std::string& title) override;
};

// An address, or a pattern with "*" or "?".
class SenderPatternEdit : public OptionEdit {
  using OptionEdit::OptionEdit;
  bool IsValid(const std::string& text, const std::string& title) override;
};

// A pattern for subjects. The user is asked about one that is empty or has no wildcard.
class SubjectPatternEdit : public OptionEdit {
  using OptionEdit::OptionEdit;
  bool IsValid(const std::string& text, const std::string& title) override;
};

// A rule in the rules' own language.
class RuleTextEdit : public OptionEdit {
  using OptionEdit::OptionEdit;
  bool IsValid(const std::string& text, const std::string& title) override;
};

// Explains such a rule. What the letters of its table mean follows.
constexpr char kRuleTextHint[] =
    "A custom rule has regular expressions between slashes, joined by & (and), | (or) and ! (not). "
    "The letters after an expression say where to look: ";

}  // namespace mailapp
