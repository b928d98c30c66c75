// The mail and news of the sample provider, dated over the last few days. Lines end with LF.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace samples {

inline constexpr char kUserName[] = "ann", kFullName[] = "Ann Example", kDomain[] = "example.com",
                      kPassword[] = "secret";

// Only the first two groups have articles.
inline constexpr const char* kNewsgroups[] = {"rec.birds.moorland", "rec.food.baking", "comp.lang.c++",
                                              "comp.mail.misc",     "comp.os.linux",   "comp.protocols.tcp-ip",
                                              "comp.text.tex"};

std::vector<std::string> SampleMail();  // The oldest comes first.
std::vector<std::string> SampleArticles();

// The provider's answer to a message that it was sent.
std::string AnswerTo(std::string_view message, std::string_view sender, std::string_view recipient);

// The date of a message that was written so many hours ago.
std::string DateLine(int hours_ago);

}  // namespace samples
