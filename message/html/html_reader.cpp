/*
 * Turns an HTML page into a flat list of text runs, each with its format and, where it has one, a
 * link. ReadPart converts a message part to the screen's characters and hands it to ReadText,
 * which splits the page into text and tags. Words gather in text_; a tag first closes the run
 * gathered so far, then changes the counters in state_ from which CurrentFormat derives the next
 * format. Line ends are requested as a number in state_.line_ends and written when the next word
 * comes, so that requests merge. NextRun walks through the result.
 */
#include "message/html/html_reader.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "core/base/text.h"
#include "message/body/charset_converter.h"
#include "message/body/charset_tables.h"
#include "message/html/url.h"

namespace message {
namespace {

// The character is one byte, as the screen shows it. Names lack "&" and ";" and are compared with
// their case, since "Agrave" and "agrave" differ.
struct Entity {
  char character;
  std::string_view name;
};

// The first one whose name a text begins with counts.
constexpr Entity kEntities[] = {
    {'"', "quot"},      {'&', "amp"},       {'<', "lt"},        {'>', "gt"},        {'\xA0', "nbsp"},
    {'\xA1', "iexcl"},  {'\xA2', "cent"},   {'\xA3', "pound"},  {'\xA4', "curren"}, {'\xA5', "yen"},
    {'\xA6', "brvbar"}, {'\xA7', "sect"},   {'\xA8', "uml"},    {'\xA9', "copy"},   {'\xAA', "ordf"},
    {'\xAB', "laquo"},  {'\xAC', "not"},    {'\xAD', "shy"},    {'\xAE', "reg"},    {'\xAF', "macr"},
    {'\xB0', "deg"},    {'\xB1', "plusmn"}, {'\xB2', "sup2"},   {'\xB3', "sup3"},   {'\xB4', "acute"},
    {'\xB5', "micro"},  {'\xB6', "para"},   {'\xB7', "middot"}, {'\xB8', "cedil"},  {'\xB9', "sup1"},
    {'\xBA', "ordm"},   {'\xBB', "raquo"},  {'\xBC', "frac14"}, {'\xBD', "frac12"}, {'\xBE', "frac34"},
    {'\xBF', "iquest"}, {'\xC0', "Agrave"}, {'\xC1', "Aacute"}, {'\xC2', "Acirc"},  {'\xC3', "Atilde"},
    {'\xC4', "Auml"},   {'\xC5', "Aring"},  {'\xC6', "AElig"},  {'\xC7', "Ccedil"}, {'\xC8', "Egrave"},
    {'\xC9', "Eacute"}, {'\xCA', "Ecirc"},  {'\xCB', "Euml"},   {'\xCC', "Igrave"}, {'\xCD', "Iacute"},
    {'\xCE', "Icirc"},  {'\xCF', "Iuml"},   {'\xD0', "ETH"},    {'\xD1', "Ntilde"}, {'\xD2', "Ograve"},
    {'\xD3', "Oacute"}, {'\xD4', "Ocirc"},  {'\xD5', "Otilde"}, {'\xD6', "Ouml"},   {'\xD7', "times"},
    {'\xD8', "Oslash"}, {'\xD9', "Ugrave"}, {'\xDA', "Uacute"}, {'\xDB', "Ucirc"},  {'\xDC', "Uuml"},
    {'\xDD', "Yacute"}, {'\xDE', "THORN"},  {'\xDF', "szlig"},  {'\xE0', "agrave"}, {'\xE1', "aacute"},
    {'\xE2', "acirc"},  {'\xE3', "atilde"}, {'\xE4', "auml"},   {'\xE5', "aring"},  {'\xE6', "aelig"},
    {'\xE7', "ccedil"}, {'\xE8', "egrave"}, {'\xE9', "eacute"}, {'\xEA', "ecirc"},  {'\xEB', "euml"},
    {'\xEC', "igrave"}, {'\xED', "iacute"}, {'\xEE', "icirc"},  {'\xEF', "iuml"},   {'\xF0', "eth"},
    {'\xF1', "ntilde"}, {'\xF2', "ograve"}, {'\xF3', "oacute"}, {'\xF4', "ocirc"},  {'\xF5', "otilde"},
    {'\xF6', "ouml"},   {'\xF7', "divide"}, {'\xF8', "oslash"}, {'\xF9', "ugrave"}, {'\xFA', "uacute"},
    {'\xFB', "ucirc"},  {'\xFC', "uuml"},   {'\xFD', "yacute"}, {'\xFE', "thorn"},  {'\xFF', "yuml"},
    {'\x80', "euro"},   {'\x82', "sbquo"},  {'\x83', "fnof"},   {'\x84', "bdquo"},  {'\x85', "hellip"},
    {'\x86', "dagger"}, {'\x87', "Dagger"}, {'\x88', "circ"},   {'\x89', "permil"}, {'\x8A', "Scaron"},
    {'\x8B', "lsaquo"}, {'\x8C', "OElig"},  {'\x8E', "Zcaron"}, {'\x91', "lsquo"},  {'\x92', "rsquo"},
    {'\x93', "ldquo"},  {'\x94', "rdquo"},  {'\x95', "bull"},   {'\x96', "ndash"},  {'\x97', "mdash"},
    {'\x98', "tilde"},  {'\x99', "trade"},  {'\x9A', "scaron"}, {'\x9B', "rsaquo"}, {'\x9C', "oelig"},
    {'\x9E', "zcaron"}, {'\x9F', "Yuml"},
};

// One below the largest 16-bit number, so that no list number becomes 0xFFFF when CurrentFormat
// narrows it.
constexpr int kHighestItem = 0xFFFE;

bool IsLineEnd(char c) { return c == '\r' || c == '\n'; }

int ParseAlignment(std::string_view value) {
  constexpr std::pair<std::string_view, int> kAlignments[] = {{"right", TextFormat::kRight},
                                                              {"center", TextFormat::kCentre},
                                                              {"top", TextFormat::kTop},
                                                              {"middle", TextFormat::kMiddle},
                                                              {"bottom", TextFormat::kBottom}};
  // "left", an unknown word and a missing attribute all end in 0, which CurrentFormat takes as no
  // alignment.
  for (const auto& [name, alignment] : kAlignments)
    if (EqualsNoCase(value, name)) return alignment;
  return 0;
}

struct NumberedCharacter {
  std::uint32_t code;
  std::size_t size;  // of its text, without the semicolon
};

// "&#47;" or "&#x2F;". Control characters are none.
std::optional<NumberedCharacter> ReadNumberedCharacter(std::string_view text) {
  if (!text.starts_with("&#")) return std::nullopt;
  const bool is_hexadecimal = StartsWithNoCase(text, "&#x");
  std::uint32_t code = 0;
  // Parsing starts behind "&#" or "&#x" and stops at the first character that is no digit.
  // "&#x2F;" gives code 47 and size 5; whether a semicolon follows is left to the caller.
  const auto [end, error] =
      std::from_chars(text.data() + 2 + is_hexadecimal, text.data() + text.size(), code, is_hexadecimal ? 16 : 10);
  if (error != std::errc() || code < ' ') return std::nullopt;
  return NumberedCharacter{code, std::size_t(end - text.data())};
}

// Some templates write "https:&#x2F;&#x2F;example.com". A name without its semicolon is a parameter's, as in
// "?a&copy=b".
std::string DecodeUrl(std::string_view url) {
  constexpr std::string_view kAmpersand = "&amp;";
  std::string decoded;
  while (!url.empty()) {
    const std::optional<NumberedCharacter> numbered = ReadNumberedCharacter(url);
    // Codes from 0x7F up stay as they are written, because one char of the address couldn't hold
    // most of them.
    if (numbered && numbered->code < 0x7F && url.substr(numbered->size).starts_with(';')) {
      decoded += char(numbered->code);
      url.remove_prefix(numbered->size + 1);
    } else {
      // For "&amp;" this copies its "&" and the next line drops all five characters, so "a&amp;b"
      // becomes "a&b". What follows isn't decoded a second time.
      decoded += url[0];
      url.remove_prefix(url.starts_with(kAmpersand) ? kAmpersand.size() : 1);
    }
  }
  return decoded;
}

// Each link is resolved against the base, so a huge base would be copied for every one of them.
std::string LimitBase(std::string base) {
  constexpr std::size_t kLongestBase = 2048;
  // A base that is too long is dropped whole; a shortened one would lead relative links to wrong
  // places.
  return base.size() <= kLongestBase ? base : std::string();
}

// Characters that the screen lacks or shows as others.
constexpr std::pair<std::string_view, char32_t> kOtherEntities[] = {
    {"apos;", '\''},   {"ensp;", 0x2002}, {"emsp;", 0x2003}, {"thinsp;", 0x2009}, {"zwnj;", 0x200C},
    {"zwj;", 0x200D},  {"lrm;", 0x200E},  {"rlm;", 0x200F},  {"larr;", 0x2190},   {"uarr;", 0x2191},
    {"rarr;", 0x2192}, {"darr;", 0x2193}, {"minus;", 0x2212}};

// A list may go on with the numbers of one above it.
int FirstItem(const HtmlTag& list) {
  // 0 marks a list without numbers, which is why a numbered one can't start below 1: start="0"
  // gives 1, and start="70000" gives 65534.
  if (list.name != HtmlTag::kOl) return 0;
  return int(std::clamp<std::uint32_t>(ParseWholeNumber(list.Get("start")).value_or(1), 1, kHighestItem));
}

bool IsHeading(int tag) { return tag >= HtmlTag::kH1 && tag <= HtmlTag::kH6; }

// Tells the sender who reads, or keeps a distance.
bool IsInvisiblePicture(const HtmlTag& tag) {
  constexpr std::uint32_t kLargest = 2;
  const auto is_tiny = [](std::string_view size) {
    if (size.ends_with("px")) size.remove_suffix(2);
    const std::optional<std::uint32_t> pixels = size.empty() ? std::nullopt : ParseWholeNumber(size);
    return pixels && *pixels <= kLargest;
  };
  // One tiny side is enough, so a spacer of 600 by 1 counts as well.
  for (const char* side : {"width", "height"})
    if (is_tiny(tag.Get(side)) || is_tiny(tag.GetStyle(side))) return true;
  return false;
}

// Outlook writes each line as a paragraph without a distance to the next, and empty ones between them.
bool IsSingleLine(const HtmlTag& tag) {
  // A missing margin counts as none, and so does one such as "0in" or "0cm".
  const std::string below = tag.GetStyle("margin-bottom");
  return StartsWithNoCase(tag.Get("class"), "Mso") && (below.empty() || below.starts_with('0'));
}

constexpr std::string_view kStruckMark = "~~";

// What stands for a picture without a description. One within the message has a name such as "image001.png@01DA".
std::string_view PictureName(std::string_view address) {
  constexpr std::string_view kInMessage = "cid:";
  if (!StartsWithNoCase(address, kInMessage)) return address;
  address.remove_prefix(kInMessage.size());
  return address.substr(0, address.find('@'));
}

// A link that consists of such a picture is best known by its file, such as "pay-now.png".
std::string_view PictureFileName(std::string_view address) {
  if (StartsWithNoCase(address, "data:")) return {};
  // The query goes first, since it may contain a slash: "img/pay-now.png?to=a/b" gives
  // "pay-now.png". An address that ends in a slash gives an empty name, and EndLink then shows the
  // link itself.
  const std::string_view name = PictureName(address.substr(0, address.find_first_of("?#")));
  return name.substr(name.rfind('/') + 1);
}

}  // namespace

// The reverse of AddEntity's lookup. The name comes without "&" and ";", and is empty if the
// character has none.
std::string_view HtmlEntityName(char character) {
  for (const Entity& entity : kEntities)
    if (entity.character == character) return entity.name;
  return {};
}

HtmlReader::HtmlReader(std::string_view base, std::string_view location)
    : base_(LimitBase(ResolveUrl(location, base))) {}

// Returns null behind the last run. The pointer leads into runs_, so the next ReadText makes it
// invalid.
const HtmlRun* HtmlReader::NextRun(bool restart) {
  if (restart) next_run_ = 0;
  return next_run_ < runs_.size() ? &runs_[next_run_++] : nullptr;
}

void HtmlReader::ReadText(std::string_view html) {
  constexpr std::size_t kUsualRoom = 16 << 10, kRoomForEachByte = 16;
  // The budget that ReadLink spends on lengthening relative links. A page of 1,000 bytes gets
  // 16,384 + 16,000 = 32,384 bytes.
  room_for_bases_ = kUsualRoom + kRoomForEachByte * html.size();
  // Starting afresh lets one reader take several pages. A base tag changes state_.base alone, so
  // base_ still holds for the next page.
  state_ = {};
  state_.base = base_;
  text_.clear();
  runs_.clear();
  next_run_ = 0;
  constexpr std::string_view kComment = "<!--", kCommentEnd = "-->";
  const std::size_t last_end = html.rfind(kCommentEnd);
  // Counted from the end of the page, so it stays right while html loses its front in the loop
  // below.
  last_comment_end_ = last_end == html.npos ? html.npos : html.size() - last_end;
  bool has_comments = true;  // If one has no end, it is text like any other, and the end isn't looked for again.
  while (!html.empty()) {
    const std::size_t begin = FindTagStart(html);
    if (has_comments && begin != html.npos && html.substr(begin).starts_with(kComment)) {
      const std::size_t comment_end = html.find(kCommentEnd, begin + kComment.size());
      has_comments = comment_end != html.npos;
      if (has_comments) {
        // The run isn't closed here, so a comment within a word doesn't split it: "foo<!--x-->bar"
        // stays one run, "foobar".
        AddText(html.substr(0, begin));
        html.remove_prefix(comment_end + kCommentEnd.size());
        continue;
      }
    }
    const std::size_t end = begin == html.npos ? begin : FindTagEnd(html, begin);
    // Without a further complete tag, the rest is text, also if it contains a lone "<".
    if (end == html.npos) {
      AddText(html);
      break;
    }
    AddText(html.substr(0, begin));
    // This must come before the tag is handled, as CloseRun takes the format from state_, which
    // the tag is about to change.
    CloseRun();
    const HtmlTag tag(html.substr(begin + 1, end - begin - 1));
    html.remove_prefix(end + 1);
    // PassOver needs html to begin right behind the tag, and moves it on past the element's end if
    // the content is not to be shown.
    if (!PassOver(tag, html)) HandleTag(tag);
  }
  CloseRun();
  // A paragraph left open at the end still asks for its distance; AddLineEnds then writes what is
  // pending, as no further word will do it.
  if (state_.paragraphs > 0) CloseParagraph();
  AddLineEnds();
}

// Returns how many characters could not be converted properly. It rewinds the data first, so it
// may be called again for the same part.
std::size_t HtmlReader::ReadPart(PartData& data, int charset) {
  using Converter = CharsetConverter;
  // Text in these charsets goes to the reader byte for byte and never counts as missing.
  const bool is_latin1 = charset == Converter::kLatin1 || charset == Converter::kUnlabelled ||
                         charset == Converter::kUsAscii || charset == Converter::CharsetCode("x-user-defined");
  Converter converter;
  Converter::Converted text;
  std::size_t missing = 0;
  data.Seek(0);
  for (std::string_view segment; !(segment = data.NextSegment()).empty();) {
    if (is_latin1) {
      text.text += segment;
      continue;
    }
    for (char byte : segment) {
      const bool is_taken = converter.Step(byte, charset, Converter::kScreen, text);
      if (!text.clean) ++missing;
      // Reset for each byte, or one loss would be counted again with all that follow.
      text.clean = true;
      if (is_taken) continue;
      const bool is_control = std::uint8_t(byte) < 32;
      const bool is_missing = Converter::MapChar(byte, charset, Converter::kScreen) >= Converter::kMissing;
      if (is_missing) ++missing;
      // Control bytes stay even if the charset doesn't map them, because line ends and tabs matter
      // to AddText.
      text.text += !is_missing || is_control ? byte : kMissingCharacter;
    }
  }
  // A character of several bytes may be cut off by the end of the data; this brings out what the
  // converter still holds.
  const Converter::Converted rest = converter.Flush();
  if (!rest.clean) ++missing;
  ReadText(text.text + rest.text);
  return missing;
}

void HtmlReader::AddText(std::string_view text) {
  while (!text.empty()) {
    std::size_t size = 1;
    if (IsLineEnd(text[0])) {
      size = std::min(text.find_first_not_of("\r\n"), text.size());
      // Counting only the kind of character that comes first makes both "\r\n\r\n" and "\n\n" two
      // line ends.
      if (state_.preformatted > 0)
        state_.line_ends += int(std::count(text.begin(), text.begin() + std::ptrdiff_t(size), text[0]));
      else
        AddSpace();
    } else if (text[0] == ' ' || (text[0] == '\t' && state_.preformatted == 0)) {
      AddSpace();
    } else if (text[0] == '\t') {
      // Fills up to the next multiple of eight, counted from the start of the current run: behind
      // "ab" come 6 blanks, behind 8 characters another 8.
      AddWord(std::string(8 - text_.size() % 8, ' '));
    } else if (text[0] == '&') {
      size = AddEntity(text);
    } else {
      // The first character is none of those searched for, so the size is at least 1 and the loop
      // moves on.
      size = std::min(text.find_first_of(" \t\r\n&"), text.size());
      AddWord(text.substr(0, size));
    }
    text.remove_prefix(size);
  }
}

void HtmlReader::AddWord(std::string_view word) {
  // Pending line ends are written before the word. What text_ already holds belongs above them and
  // becomes a run first.
  if (state_.line_ends > 0) {
    CloseRun();
    AddLineEnds();
  }
  // The mark waits for the first struck word, so that an element without words leaves no lone
  // marks. "<s>old</s> new" becomes "~~old~~ new".
  if (state_.struck > 0 && !std::exchange(state_.is_struck_marked, true)) text_ += kStruckMark;
  text_ += word;
  // Marks and blanks outside preformatted text aren't counted. Tables, links and pictures compare
  // this number to learn whether words came in between.
  state_.written += word.size();
  state_.at_line_start = state_.in_cell_start = false;
}

// Outside preformatted text, a run of white space becomes one blank.
void HtmlReader::AddSpace() {
  if (state_.preformatted > 0) return AddWord(" ");
  // A blank at the start of a line, or before a line end that is still to come, would not be seen.
  if (state_.line_ends > 0 || state_.at_line_start || text_.ends_with(' ')) return;
  // After a tag text_ is empty, so the blank that makes this one superfluous may stand in the last
  // run.
  if (text_.empty() && (runs_.empty() || runs_.back().text.ends_with(' '))) return;
  text_ += ' ';
}

// Returns how many characters it consumed.
std::size_t HtmlReader::AddEntity(std::string_view text) {
  constexpr char kSoftHyphen = '\xAD';  // would be shown as a blank
  auto take = [&](std::optional<char> character, std::size_t size) {
    // A character that the screen can't show comes as no value; it is consumed without leaving
    // anything.
    if (character && character != kSoftHyphen) AddWord({&*character, 1});
    return text.substr(size).starts_with(';') ? size + 1 : size;
  };
  if (const std::optional<NumberedCharacter> numbered = ReadNumberedCharacter(text)) {
    const auto [code, size] = *numbered;
    return code <= 0xFF ? take(char(code), size) : take(ScreenCharacter(code), size);  // small codes are the screen's
  }
  if (text.size() > 1 && ToLower(text[1]) >= 'a' && ToLower(text[1]) <= 'z') {
    // Names match without their semicolon, so "&copy 2024" works too; the semicolon is consumed if
    // it is there.
    for (const Entity& entity : kEntities)
      if (text.substr(1).starts_with(entity.name)) return take(entity.character, 1 + entity.name.size());
    // These names include the semicolon, so name.size() equals "&" plus the bare name. In "&rarr;"
    // that is 5, where take finds the ";" and returns 6.
    for (const auto& [name, character] : kOtherEntities)
      if (text.substr(1).starts_with(name)) return take(ScreenCharacter(character), name.size());
  }
  // An "&" that begins no known entity is plain text, and what follows it is read as usual.
  AddWord("&");
  return 1;
}

void HtmlReader::AddLineEnds() {
  for (; state_.line_ends > 0; --state_.line_ends) {
    CloseRun(true);
    state_.at_line_start = true;
  }
  // Set before the next word is counted. EndCell relies on this to tell a break ahead of a cell's
  // first word from one inside the cell.
  state_.line_start = state_.written;
}

TextFormat HtmlReader::CurrentFormat() const {
  TextFormat format;
  // A size of 0 comes from a font tag without one and falls back to the heading's or the page's.
  // H1 without a font tag gives 3 + 4 = 7, H2 gives 5 and H4 gives 3.
  int size = state_.sizes.empty() ? 0 : state_.sizes.back();
  if (size == 0) size = state_.heading ? 3 : state_.base_size;
  if (state_.heading == HtmlTag::kH1) size += 4;
  if (state_.heading == HtmlTag::kH2 || state_.heading == HtmlTag::kH3) size += 2;
  format.size = std::uint8_t(std::clamp(size, 1, 7));

  // The level holds either an alignment or a depth of indentation. The alignment of the paragraph
  // or heading wins over a centre element, and that over the division's. Otherwise a quotation
  // with two nested lists gives 3.
  if (state_.alignment)
    format.level = std::uint8_t(state_.alignment);
  else if (state_.centres > 0)
    format.level = TextFormat::kCentre;
  else if (state_.divisions > 0 && state_.division_alignment)
    format.level = std::uint8_t(state_.division_alignment);
  else
    format.level = std::uint8_t(std::min<std::size_t>(std::size_t(state_.quotes) + state_.lists.size(), 250));

  // The quote depth takes the four bits from bit 4 up, hence the limit of 15: two quotations give
  // 0x20. CloseRun keeps these bits for line ends.
  format.flags = std::uint32_t(std::min(state_.quotes, 15)) << 4;
  if (state_.heading || state_.bold > 0 || state_.strong > 0) format.flags |= TextFormat::kBold;
  if (state_.emphasis > 0 || state_.italic > 0) format.flags |= TextFormat::kItalic;
  if (state_.preformatted > 0) format.flags |= TextFormat::kFixedPitch;
  if (state_.underlined > 0) format.flags |= TextFormat::kUnderline;
  if (state_.starts_item) format.flags |= TextFormat::kStartsItem;
  if (state_.is_image_link)
    format.set_kind(TextFormat::kImageLink);
  else if (state_.links > 0 && !state_.link.empty())
    format.set_kind(TextFormat::kLink);
  if (state_.item >= 0) format.item = std::uint16_t(std::min(state_.item, kHighestItem));
  return format;
}

// Moves text_ into a new run. An empty one is dropped unless it stands for a line end.
void HtmlReader::CloseRun(bool is_line_end) {
  if (text_.empty() && !is_line_end) return;
  // Text in the head is discarded here, though AddWord has counted it.
  if (!state_.in_head) {
    HtmlRun run{CurrentFormat(), std::move(text_), {}};
    if (is_line_end) {
      run.format.flags &= TextFormat::kQuoteDepth;
      run.format.set_kind(TextFormat::kLineEnd);
      run.format.item = TextFormat().item;
    } else {
      if (run.format.kind() == TextFormat::kImageLink) run.link = state_.image;
      if (run.format.kind() == TextFormat::kLink) run.link = state_.link;
      // The sign of a list item belongs to its first run alone.
      state_.starts_item = false;
      // A line has one place on the screen, also if the cells in it are aligned differently.
      if (!runs_.empty() && runs_.back().format.kind() != TextFormat::kLineEnd)
        run.format.level = runs_.back().format.level;
    }
    runs_.push_back(std::move(run));
  }
  text_.clear();
}

void HtmlReader::AskForLines(int count) {
  // At the start of a cell, a paragraph or division would push the cell's text off the row's line,
  // so its request is ignored.
  if (state_.in_cell_start) return;
  // Requests don't add up: the end of one paragraph and the start of the next ask for 2 each and
  // get 2. At the start of a line one is already there, so 2 becomes 1.
  state_.line_ends = std::max(state_.line_ends, state_.at_line_start ? count - 1 : count);
}

void HtmlReader::SetAlignment(int tag, int alignment) {
  state_.aligned_tag = tag;
  state_.alignment = alignment;
}

void HtmlReader::ClearAlignment(int tag) {
  // The closing tag of another kind of element leaves the alignment alone.
  if (state_.aligned_tag == tag) SetAlignment(HtmlTag::kNone, 0);
}

// Called where a block begins or ends. It also ends a paragraph whose closing tag was left out, as
// HTML allows.
void HtmlReader::CloseParagraph() {
  if (state_.paragraphs > 0) {
    --state_.paragraphs;
    AskForLines(state_.lines_below);
    ClearAlignment(HtmlTag::kP);
  } else {
    AskForLines(1);
  }
}

// Returns 0 if the value gives no size.
int HtmlReader::FontSize(std::string_view value, int base) const {
  if (value.empty()) return 0;
  const bool is_relative = value[0] == '+' || value[0] == '-';
  // Limited before the narrowing to int, as the number may be huge. With a base of 3, "+2" gives
  // 5, and "-9" gives 3 - 7, which is raised to 1.
  const int size = int(std::min<std::uint32_t>(ParseNumber(value.substr(is_relative)), 7));
  return std::clamp(!is_relative ? size : value[0] == '+' ? base + size : base - size, 1, 7);
}

// Returns true if the tag needs no further handling, having moved html past the element when it
// has content.
bool HtmlReader::PassOver(const HtmlTag& tag, std::string_view& html) {
  using enum HtmlTag::Name;
  if (tag.closes || tag.name == kNone || tag.name == kBody) return false;
  // Receipts and invitations carry their data for programs in such an element, too.
  const bool is_data = ToLower(tag.Get("type")).ends_with("json");
  if (tag.name == kScript && !is_data) state_.seen.any = state_.seen.script = true;
  if (tag.name != kScript && tag.name != kStyle && !tag.IsHidden()) return false;
  if (tag.name == kBr || tag.name == kHr || tag.name == kImg || tag.name == kInput) return true;  // They have no end.
  // An element without an end is searched for once per name. Otherwise a page full of them would
  // be scanned to its end for each.
  if (state_.endless.contains(tag.name)) return false;
  const std::size_t size = FindElementEnd(html, tag.name, last_comment_end_);
  // Without an end, only the tag is ignored or handled as usual; swallowing the rest could hide
  // the whole message.
  if (size == html.npos) {
    state_.endless.insert(tag.name);
    return false;
  }
  html.remove_prefix(size);
  return true;
}

void HtmlReader::HandleTag(const HtmlTag& tag) {
  using enum HtmlTag::Name;
  switch (tag.name) {
    case kNone:
    case kScript:
    case kStyle:
      return;
    case kBody:
    case kHead:
      LeaveHead();
      state_.in_head = tag.name == kHead && !tag.closes;
      return;
    case kBase:
      if (!tag.closes) state_.base = LimitBase(DecodeUrl(tag.Get("href")));
      return;
    default:
      break;
  }
  if (state_.in_head) LeaveHead();  // whose closing tag may be left out
  switch (tag.name) {
    case kForm:
    case kInput:
      state_.seen.any = true;
      return;
    case kTable:
      return tag.closes ? EndTable() : BeginTable();
    case kTr:
      // The row ends first, because EndRow clears in_cell_start, which would make AskForLines
      // ignore the request.
      EndRow();
      return AskForLines(1);
    case kTd:
    case kTh:
      // A closing tag does nothing. The cell ends where the next one or the end of the row shows
      // up, so cells without closing tags work alike.
      if (!tag.closes) BeginCell();
      return;
    case kAddress:
    case kArticle:
    case kAside:
    case kDd:
    case kDl:
    case kDt:
    case kFigCaption:
    case kFigure:
    case kFooter:
    case kHeader:
    case kHr:
    case kMain:
    case kNav:
    case kSection:
      return AskForLines(1);
    default:
      break;
  }
  if (tag.closes)
    HandleClosing(tag.name);
  else
    HandleOpening(tag);
}

// The text in it was not shown.
void HtmlReader::LeaveHead() {
  state_.in_head = false;
  // Words in the head have cleared the flag without leaving a run, so it is derived from the runs
  // that exist.
  state_.at_line_start = runs_.empty() || runs_.back().format.kind() == TextFormat::kLineEnd;
}

void HtmlReader::BeginTable() {
  AskForLines(1);
  state_.tables.push_back({.begin = state_.written, .row = state_.written, .was_in_cell_start = state_.in_cell_start});
}

void HtmlReader::EndTable() {
  EndRow();
  // The bottom entry is never removed, because EndRow and BeginCell use tables.back() unchecked,
  // also for rows and cells outside a table.
  if (state_.tables.size() > 1) {
    const Table& table = state_.tables.back();
    // A nested table without words leaves its outer cell as if just begun, and the line end
    // requested below is then ignored.
    state_.in_cell_start = table.was_in_cell_start && state_.written == table.begin;
    state_.tables.pop_back();
  }
  AskForLines(1);
}

void HtmlReader::EndRow() {
  Table& table = state_.tables.back();
  if (state_.written > table.row) {
    EndCell();
    // A row with at least two filled cells, all on one line, looks like a line of a real table.
    // The row after it then stays close: one line end at most, and none from a paragraph that
    // opens its first cell.
    table.follows_line = table.is_line && table.full_cells > 1;
    if (table.follows_line) state_.line_ends = std::min(state_.line_ends, 1);
    state_.in_cell_start = false;
  }
  table.row = state_.written;
  table.has_cell = false;
  table.full_cells = 0;
  table.is_line = true;
}

// Most mailers put paragraphs into their cells. They would tear a row apart, so a short one gets a blank behind it
// instead of the end of its line.
void HtmlReader::BeginCell() {
  Table& table = state_.tables.back();
  if (table.has_cell) {
    const bool was_empty = state_.written == table.cell;
    // An empty cell gives back the line ends that were pending when it began. A filled one that
    // fits in the line loses those its paragraph asked for, so "<td><p>Price</p><td><p>9</p>"
    // becomes "Price 9".
    if (was_empty)
      state_.line_ends = table.line_ends;
    else if (EndCell())
      state_.line_ends = 0;
    AddSpace();
    if (was_empty && table.full_cells > 0 && state_.line_ends == 0) text_ += "  ";  // The column shows as a gap.
  }
  state_.in_cell_start |= (table.has_cell && state_.line_ends == 0) || table.follows_line;
  table.has_cell = true;
  table.cell = state_.written;
  table.line_ends = state_.line_ends;
}

bool HtmlReader::EndCell() {
  constexpr std::size_t kLongestInLine = 80;
  Table& table = state_.tables.back();
  const std::size_t length = state_.written - table.cell;
  // A break counts only if it came after the cell's first word: line_start is then greater than
  // the position where the cell began.
  const bool is_line = state_.line_start <= table.cell && length <= kLongestInLine;
  if (length > 0) ++table.full_cells;
  table.is_line &= is_line;
  return is_line;
}

// Returns the counter of open elements for a tag, or null if its depth isn't counted. S, strike
// and del share one, to which struck spans add as well.
int* HtmlReader::DepthOf(int tag) {
  using enum HtmlTag::Name;
  static constexpr std::pair<int, int State::*> kDepths[] = {
      {kA, &State::links},        {kB, &State::bold},        {kBlockQuote, &State::quotes},
      {kCenter, &State::centres}, {kDiv, &State::divisions}, {kEm, &State::emphasis},
      {kI, &State::italic},       {kP, &State::paragraphs},  {kPre, &State::preformatted},
      {kStrong, &State::strong},  {kU, &State::underlined},  {kS, &State::struck},
      {kStrike, &State::struck},  {kDel, &State::struck}};
  for (const auto& [counted, depth] : kDepths)
    if (counted == tag) return &(state_.*depth);
  return nullptr;
}

void HtmlReader::HandleOpening(const HtmlTag& tag) {
  using enum HtmlTag::Name;
  switch (tag.name) {
    case kA:
      state_.link = ReadLink(tag.Get("href"));
      state_.has_unnamed_picture = false;
      // EndLink compares this with the count of characters to see whether the link has words of
      // its own.
      state_.link_start = state_.written;
      [[fallthrough]];
    case kSpan:
      // Links and spans share one stack, since both may carry these styles. One entry is pushed
      // for each tag, even without a style, so that each closing tag finds its own.
      state_.spans.push_back({.is_block = tag.GetStyle("display") == "block",
                              .is_struck = tag.GetStyle("text-decoration").starts_with("line-through")});
      if (state_.spans.back().is_block) AskForLines(1);
      state_.struck += state_.spans.back().is_struck;
      break;
    case kBaseFont:
      if (const int size = FontSize(tag.Get("size"), 0)) state_.base_size = size;
      break;
    case kBlockQuote:
      state_.in_cell_start = false;  // Its marks stand at the start of a line.
      [[fallthrough]];
    case kCenter:
    case kPre:
      CloseParagraph();
      break;
    case kBr:
      ++state_.line_ends;
      break;
    case kDiv:
      CloseParagraph();
      state_.division_alignment = ParseAlignment(tag.Get("align"));
      break;
    case kFont:
      state_.sizes.push_back(FontSize(tag.Get("size"), state_.base_size));
      break;
    case kImg:
      ShowImage(tag);
      break;
    case kLi:
      BeginListItem();
      break;
    case kOl:
    case kUl:
      state_.starts_item = false;
      state_.lists.push_back(FirstItem(tag));
      CloseParagraph();
      break;
    default:
      if (IsHeading(tag.name)) state_.heading = tag.name;
      if (IsHeading(tag.name) || tag.name == kP) {
        const int lines = tag.name == kP && IsSingleLine(tag) ? 1 : 2;
        // Remembered because the closing tag has no class or style from which to tell the
        // distance.
        if (tag.name == kP) state_.lines_below = lines;
        AskForLines(lines);
        SetAlignment(tag.name, ParseAlignment(tag.Get("align")));
      }
  }
  if (int* depth = DepthOf(tag.name)) ++*depth;
}

void HtmlReader::BeginListItem() {
  state_.in_cell_start = false;  // Its sign stands at the start of a line.
  AskForLines(1);
  if (state_.lists.empty()) return;
  state_.item = state_.lists.back();
  // The entry holds the number of the next item; 0 stays 0 for lists without numbers.
  if (state_.lists.back() != 0) ++state_.lists.back();
  state_.starts_item = true;
}

void HtmlReader::HandleClosing(HtmlTag::Name tag) {
  using enum HtmlTag::Name;
  switch (tag) {
    case kA:
      // Must come before the depth of links is lowered below, as the name it may add has to become
      // a link run.
      EndLink();
      [[fallthrough]];
    case kSpan:
      if (state_.spans.empty()) break;
      if (state_.spans.back().is_block) AskForLines(1);
      state_.struck = std::max(state_.struck - state_.spans.back().is_struck, 0);
      state_.spans.pop_back();
      break;
    case kBlockQuote:
    case kCenter:
    case kPre:
      CloseParagraph();
      break;
    case kDiv:
      CloseParagraph();
      state_.division_alignment = 0;
      break;
    case kFont:
      if (!state_.sizes.empty()) state_.sizes.pop_back();
      break;
    case kOl:
    case kUl:
      state_.starts_item = false;
      if (!state_.lists.empty()) state_.lists.pop_back();
      // Returns to the item of the outer list. Its entry is already one ahead, so 4 means item 3;
      // -1 means no list is open.
      state_.item = state_.lists.empty() ? -1 : state_.lists.back() > 1 ? state_.lists.back() - 1 : state_.lists.back();
      CloseParagraph();
      break;
    case kP:
      AskForLines(state_.lines_below);
      ClearAlignment(kP);
      break;
    default:
      if (!IsHeading(tag)) break;
      state_.heading = 0;
      AskForLines(tag < kH5 ? 2 : 1);
      ClearAlignment(tag);
  }
  // A closing tag without an opening one must not make the depth negative, or the next opening tag
  // would have no effect.
  if (int* depth = DepthOf(tag)) *depth = std::max(*depth - 1, 0);
  if (state_.struck == 0) EndStruckText();
}

void HtmlReader::EndStruckText() {
  if (!std::exchange(state_.is_struck_marked, false)) return;
  // Added directly, as AddWord would first write the pending line ends and put the mark on the
  // next line.
  text_ += kStruckMark;  // before the ends of lines that are to come
  CloseRun();
}

void HtmlReader::EndLink() {
  // Without words or a description, the link would be invisible. It gets the picture's file name
  // or, failing that, its own address.
  if (state_.has_unnamed_picture && state_.written == state_.link_start && !state_.link.empty()) {
    const std::string_view name = PictureFileName(state_.image);
    AddWord(name.empty() ? state_.link : name);
    CloseRun();
  }
  state_.link = {};
}

// Thousands of short links under a long base would take a hundred times the page's size. Beyond what real pages need,
// links stay as they are written.
SharedLink HtmlReader::ReadLink(std::string_view value) {
  if (value.empty()) return {};
  const std::string written = DecodeUrl(value);
  std::string resolved = ResolveUrl(written, state_.base);
  const std::size_t added = resolved.size() - std::min(resolved.size(), written.size());
  if (added > room_for_bases_) return SharedLink(written);
  room_for_bases_ -= added;
  return SharedLink(std::move(resolved));
}

void HtmlReader::ShowImage(const HtmlTag& tag) {
  const std::optional<std::string> description = tag.Find("alt");
  // False if no word has come since the last picture that showed text.
  const bool is_first = state_.picture_end < state_.written || state_.written == 0;
  if (!is_first && description != "") {  // Neighbours, such as two buttons, stay apart.
    AddSpace();
    CloseRun();
  }
  state_.image = ReadLink(tag.Get("src"));
  // A picture inside a link keeps that link; elsewhere its text leads to the picture itself.
  state_.is_image_link = state_.links == 0;
  // An empty description marks an ornament, or the invisible picture that tells the sender who reads.
  const bool is_unnamed = !description && !state_.image.empty() && !IsInvisiblePicture(tag);
  if (description) AddText(*description);
  if (is_unnamed && state_.is_image_link && !StartsWithNoCase(state_.image, "data:"))
    AddWord(PictureName(state_.image));
  // Inside a link the name isn't shown yet. EndLink adds it if no words turn up before the link
  // closes.
  state_.has_unnamed_picture |= is_unnamed;
  if (!text_.empty()) state_.picture_end = state_.written;
  if (state_.is_image_link) CloseRun();
  state_.is_image_link = false;
}

}  // namespace message
