// What a "mailto:" URL asks for: "ann@example.com?subject=Hi%20there&cc=bob@example.com".
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace mailapp {

// What a new mail writer is filled with. No text holds a line end.
struct NewMail {
  std::string to;  // addresses, with commas between them
  std::string subject, in_reply_to;
  std::vector<std::string> cc;
  std::vector<std::string> body;  // its lines

  bool operator==(const NewMail&) const = default;
};

// The text is what follows "mailto:".
NewMail ParseMailto(std::string_view text);

}  // namespace mailapp
