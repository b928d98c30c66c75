/*
 * Turns written parameters into decoded ones, and decoded ones into text for a header. On reading,
 * AssembleParameters takes the stars off each name, decodes percent signs and collects numbered
 * sections by name, while an empty entry keeps their place in the result. Sections are joined only
 * when all have been seen, since they may come in any order and the character set stands in front
 * of the first. On writing, the two format functions share the quoting but differ in how they
 * encode eight-bit text.
 */
#include "message/header/parameters.h"

#include <algorithm>
#include <map>

#include "core/base/text.h"
#include "core/text/hex.h"
#include "message/body/charset_converter.h"
#include "message/header/encoded_words.h"
#include "message/header/quoting.h"
#include "message/header/strings.h"
#include "platform/base/host_text.h"
#include "platform/base/resources.h"

namespace message {
namespace {

// These belong to encoded values. Outside quotes, some programs look for one there and lose the whole parameter.
constexpr std::string_view kEncodingMarks = "*'%";

// Bounds the search that each encoded parameter makes among those before it, so that the time
// doesn't grow with the square of their number.
constexpr std::size_t kMostSearched = 16;  // parameters; a hostile header has thousands

// The base is a view into the name that was split and must not outlive it.
struct SectionName {
  std::string_view base;
  int section = -1;  // none
  bool encoded = false;
};

// "title*0*"
SectionName SplitParameterName(std::string_view name) {
  // Works from the end: the last star means encoded, then "0" behind the star that is left is the
  // section, and "title" remains.
  SectionName parts;
  if (name.ends_with('*')) {
    parts.encoded = true;
    name.remove_suffix(1);
  }
  const std::size_t star = name.rfind('*');
  if (star != name.npos) {
    const std::string_view digits = name.substr(star + 1);
    // Sections go up to 99. "title*100" has too many digits and stays a whole name without a
    // section.
    if (const auto number = digits.size() <= 2 ? ParseWholeNumber(digits) : std::nullopt) {
      parts.section = int(*number);
      name = name.substr(0, star);
    }
  }
  parts.base = name;
  return parts;
}

// A "%" that no hex byte follows stays as it is, so "50% off" is unchanged, while "Caf%E9" gives
// four bytes.
std::string PercentDecode(std::string_view text) {
  std::string decoded;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto byte = text[i] == '%' ? ParseHexByte(text.substr(i + 1)) : std::nullopt;
    decoded += byte.value_or(text[i]);
    if (byte) i += 2;
  }
  return decoded;
}

// Without the character set and language in front, "iso-8859-1'en'".
std::string ConvertParameterCharset(const std::string& value) {
  // Only the first two apostrophes separate: "utf-8'en'x'y" has the text "x'y". With fewer than
  // two there is no character set, and the value is returned untouched.
  const std::size_t charset = value.find('\'');
  const std::size_t language = charset == value.npos ? value.npos : value.find('\'', charset + 1);
  if (language == value.npos) return value;
  return CharsetConverter().Convert(std::string_view(value).substr(language + 1), value.substr(0, charset)).text;
}

// The map sorts the sections by number. The lowest one is tracked apart because only its encoding
// tells whether a character set stands in front of the joined value.
struct Sections {
  std::map<int, std::string> values;
  int lowest = 0;
  bool lowest_encoded = false;
};

std::string FormatParameter(const std::string& name, const std::string& value) {
  return name + "=" + (value.empty() ? "\"\"" : value);
}

std::string Quoted(std::string_view value) {
  static const std::string specials = std::string(kMimeSpecials) += kEncodingMarks;
  return QuoteIfNeeded(value, specials, Quoting::kWord);
}

}  // namespace

// The first of several equal names wins. The pointer leads into the vector and is good only until
// that changes.
const std::string* FindParameter(const Parameters& parameters, std::string_view name) {
  for (const Parameter& parameter : parameters)
    if (EqualsNoCase(parameter.name, name)) return &parameter.value;
  return nullptr;
}

Parameters AssembleParameters(const Parameters& written) {
  Parameters parameters;
  // The keys are views into the names in "written", which stay put. Views into "parameters" would
  // dangle when the vector grows and moves its strings. The number is the index of the reserved
  // entry, for the same reason.
  std::map<std::string_view, std::pair<std::size_t, Sections>, LessNoCase> in_sections;
  for (const Parameter& parameter : written) {
    const SectionName name = SplitParameterName(parameter.name);
    // Done for each section by its own star: in "title*0*=...; title*1=50%" the second keeps its
    // percent sign.
    std::string value = name.encoded ? PercentDecode(parameter.value) : parameter.value;

    auto known = in_sections.find(name.base);
    if (known == in_sections.end()) {
      if (name.section < 0) {
        value = name.encoded ? ConvertParameterCharset(value) : DecodeWords(value, Unconvertible::kTakeBytes);
        // In "filename=a.txt; filename*=utf-8''b.txt" the encoded value takes the place of the
        // plain one. In the reverse order the plain one is appended behind, and FindParameter
        // still meets the encoded one first.
        const std::size_t searched = name.encoded ? std::min(parameters.size(), kMostSearched) : 0;
        const auto end = parameters.begin() + std::ptrdiff_t(searched);
        const auto plain = std::find_if(parameters.begin(), end,
                                        [&](const auto& other) { return EqualsNoCase(other.name, name.base); });
        if (plain == end)
          parameters.push_back({std::string(name.base), std::move(value)});
        else
          plain->value = std::move(value);  // That was for programs that can't read this one.
        continue;
      }
      known =
          in_sections.emplace(name.base, std::pair{parameters.size(), Sections{{}, name.section, name.encoded}}).first;
      parameters.push_back({std::string(name.base), {}});
    }
    // The name already has sections, so a twin without a number is dropped.
    if (name.section < 0) continue;
    Sections& sections = known->second.second;
    // If a section number is repeated, the first value that isn't empty stays.
    if (std::string& known_value = sections.values[name.section]; known_value.empty()) known_value = std::move(value);
    if (name.section < sections.lowest) {
      sections.lowest = name.section;
      sections.lowest_encoded = name.encoded;
    }
  }
  for (auto& [base, found] : in_sections) {
    const Sections& sections = found.second;
    std::string& value = parameters[found.first].value;
    for (const auto& [number, section] : sections.values) value += section;
    // Numbering may begin at 0 or 1. If the lowest section is 2 or more, the beginning is lost and
    // apostrophes are just text. The example "title*0*=iso-8859-1'en'Caf%E9; title*1=s" is joined
    // first and then converted to "Cafés".
    if (sections.lowest_encoded && sections.lowest <= 1) value = ConvertParameterCharset(value);
  }
  // Must come after decoding, because "%0D%0A" turns into a line end only there.
  for (Parameter& parameter : parameters) parameter.value = OnOneLine(std::move(parameter.value));
  return parameters;
}

std::string FormatTypeParameter(const Parameter& parameter) {
  return FormatParameter(parameter.name, Quoted(EncodePhrase(parameter.value)));
}

std::string FormatDispositionParameter(const Parameter& parameter) {
  const std::string value = ReplaceMissingCharacters(OnOneLine(parameter.value));
  if (!HasEightBit(value)) return FormatParameter(parameter.name, Quoted(value));
  // The name of a file stays in UTF-8 if the screen lacks a character of it.
  const std::string utf8 = ToHostPath(value);
  // The label and the bytes that the loop below encodes must follow the same choice, or readers
  // would decode the name with the wrong character set.
  const bool is_utf8 = utf8 == value || NeedsUtf8(value);
  std::string encoded = (is_utf8 ? "utf-8'" : "iso-8859-1'") + LoadString(text::kParameterLanguage) + "'";
  for (char c : is_utf8 ? utf8 : value) {
    // Blanks, controls, eight-bit bytes, specials and the marks themselves are escaped, a blank as
    // "%20", so the result needs no quotes.
    if (c > ' ' && !IsEightBit(c) && kMimeSpecials.find(c) == kMimeSpecials.npos &&
        kEncodingMarks.find(c) == kEncodingMarks.npos)
      encoded += c;
    else
      AppendHexByte(encoded += '%', c);
  }
  return FormatParameter(parameter.name + "*", encoded);
}

}  // namespace message
