// The tags of an HTML text, and where they and their elements end.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace message {

bool IsHtmlSpace(char c);

// What stands between "<" and ">". It refers to the text that it was made from.
struct HtmlTag {
  enum Name {
    kNone,  // one that the reader doesn't know
    kA,
    kAddress,
    kArticle,
    kAside,
    kBase,
    kBaseFont,
    kBlockQuote,
    kBody,
    kB,
    kBr,
    kCenter,
    kDd,
    kDiv,
    kDl,
    kDt,
    kEm,
    kFigCaption,
    kFigure,
    kFont,
    kFooter,
    kForm,
    kHead,
    kHeader,
    kH1,
    kH2,
    kH3,
    kH4,
    kH5,
    kH6,
    kHr,
    kImg,
    kInput,
    kI,
    kLi,
    kMain,
    kNav,
    kP,
    kPre,
    kOl,
    kScript,
    kSection,
    kSpan,
    kStrong,
    kStyle,
    kTable,
    kUl,
    kTd,
    kTh,
    kTr,
    kU,
    kS,
    kStrike,
    kDel,
    kCount
  };

  explicit HtmlTag(std::string_view text);

  // The value of the first attribute of that name.
  std::optional<std::string> Find(std::string_view attribute) const;
  // Without line ends, as addresses and numbers need it. Empty if there is none.
  std::string Get(std::string_view attribute) const;
  // A property from the attribute "style", in small letters.
  std::string GetStyle(std::string_view property) const;

  bool IsHidden() const { return GetStyle("display").starts_with("none"); }
  bool IsHeading() const { return name >= kH1 && name <= kH6; }

  Name name;
  bool closes;
  std::string_view attributes;
};

// A "<" in front of anything else than a tag is one of the text.
std::size_t FindTagStart(std::string_view html);
// The ">" of the tag. One within a quoted value doesn't count, unless the quotation mark that closes it is missing, or
// the tag has no other before the next tag.
std::size_t FindTagEnd(std::string_view html, std::size_t begin);
// How much of the text behind an opening tag belongs to its element, with the closing tag. npos if that is missing. The
// last "-->" begins so far before the end of the text; npos if there is none. Whoever looks for many elements knows it.
std::size_t FindElementEnd(std::string_view html, HtmlTag::Name name, std::size_t last_comment_end);

}  // namespace message
