// The subject of a writer. That of a reply is edited without its "Re: ", which comes back as long as the rest is
// unchanged.
#pragma once

#include <string>
#include <string_view>

namespace mailapp {

struct SubjectLine {
  std::string base;  // As it was given, without the prefix.
  bool is_reply = false;

  static SubjectLine Of(std::string_view subject);

  // `shown` is what the user has made of it.
  std::string SubjectForBuilder(std::string_view shown) const;
  std::string Label(std::string_view shown) const;

 private:
  bool HasPrefix(std::string_view shown) const { return is_reply && shown == base; }
};

}  // namespace mailapp
