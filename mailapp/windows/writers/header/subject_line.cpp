/*
 * Splits the reply prefix off a subject for editing and puts it back, in subject and label alike,
 * only while the shown text equals the base.
 */
#include "mailapp/windows/writers/header/subject_line.h"

#include "mailapp/windows/writers/strings.h"
#include "platform/base/resources.h"

namespace mailapp {

SubjectLine SubjectLine::Of(std::string_view subject) {
  const std::string prefix = LoadString(text::kReplyPrefix);
  const bool is_reply = subject.starts_with(prefix);
  // "Re: Re: Lunch" gives the base "Re: Lunch", as one prefix goes at most.
  return {std::string(subject.substr(is_reply ? prefix.size() : 0)), is_reply};
}

std::string SubjectLine::SubjectForBuilder(std::string_view shown) const {
  return (HasPrefix(shown) ? LoadString(text::kReplyPrefix) : "") + std::string(shown);
}

std::string SubjectLine::Label(std::string_view shown) const {
  return LoadString(text::kSubjectLabel) + (HasPrefix(shown) ? " " + LoadString(text::kReplyPrefix) : "");
}

}  // namespace mailapp
