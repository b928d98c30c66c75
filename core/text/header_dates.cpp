/*
 * Turns the dates and zones of message headers into universal time. The tokenizer runs in its
 * number mode, and each small parser takes the tokens it knows and leaves the current one to the
 * next parser. A missing part keeps a default instead of stopping the reading; whether the fields
 * make a date at all is decided at the end, by TimeValue::FromFields.
 */
#include "core/text/header_dates.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/text/strings.h"

namespace core {
namespace {

using Tokens = HeaderTokenizer;

// The offset is in minutes east of universal time.
struct ZoneName {
  std::string_view name;
  int minutes;
};

// In lower case, since ParseZone lowers the word before it compares.
constexpr ZoneName kZoneNames[] = {
    {"acsst", 630},  {"acst", 570},   {"adt", -180}, {"aesst", 660}, {"aest", 600},   {"akdt", -480}, {"akst", -540},
    {"ast", -240},   {"awsst", 540},  {"awst", 480}, {"bst", 60},    {"cadt", 630},   {"cast", 570},  {"cct", 480},
    {"cdt", -300},   {"ces", 120},    {"cest", 120}, {"cet", 60},    {"cetdst", 120}, {"cst", -360},  {"cut", 0},
    {"dnt", 60},     {"dst", 120},    {"eadt", 660}, {"east", 600},  {"edt", -240},   {"eest", 180},  {"eet", 120},
    {"eetdst", 180}, {"est", -300},   {"gmt", 0},    {"hadt", -540}, {"hast", -600},  {"hdt", -540},  {"hkt", 480},
    {"hst", -600},   {"ist", 120},    {"jst", 540},  {"kdt", 600},   {"kst", 540},    {"mdt", -360},  {"mest", 120},
    {"met", 60},     {"metdst", 120}, {"mez", 60},   {"mezt", 120},  {"msd", 240},    {"msk", 180},   {"mst", -420},
    {"ndt", -150},   {"nst", -210},   {"nzdt", 780}, {"nzst", 720},  {"pdt", -420},   {"pst", -480},  {"ut", 0},
    {"utc", 0},      {"wadt", 540},   {"wast", 480}, {"west", 60},   {"wet", 0},      {"wetdst", 60}, {"ydt", -480},
    {"yst", -540},
};

// The number that is the current token, or 0 without reading on.
int TakeNumber(Tokens& tokens) {
  if (!tokens.Is(Tokens::kNumber)) return 0;
  int number = tokens.number();
  tokens.Next();
  return number;
}

// Three letters decide, so "DEC" and "December" are both 12. Anything else gives 13, a month that
// makes the whole date invalid.
int ParseMonth(Tokens& tokens) {
  constexpr int kUnknown = 13;
  if (!tokens.Is(Tokens::kKeyword)) return kUnknown;
  std::string_view word = tokens.raw().substr(0, 3);
  auto name = std::find_if(std::begin(kMonthNames), std::end(kMonthNames),
                           [&](std::string_view month) { return EqualsNoCase(month, word); });
  tokens.Next();
  return name == std::end(kMonthNames) ? kUnknown : int(name - kMonthNames) + 1;
}

int ParseYear(Tokens& tokens) {
  // A missing year must stay 0; passed on to the rule below it would become 2000.
  if (!tokens.Is(Tokens::kNumber)) return 0;
  int year = TakeNumber(tokens);
  // 49 is 2049, 50 is 1950, and years from 100 on stay as they are.
  return year < 50 ? year + 2000 : year < 100 ? year + 1900 : year;
}

// What is missing keeps the value it has in the fields, so a date without a clock keeps its
// defaults.
void ParseClock(Tokens& tokens, DateFields& fields) {
  if (!tokens.Is(Tokens::kNumber)) return;
  fields.hour = TakeNumber(tokens);
  if (!tokens.Accept(':') || !tokens.Is(Tokens::kNumber)) return;
  fields.minute = TakeNumber(tokens);
  if (tokens.Accept(':')) fields.second = TakeNumber(tokens);
}

// A letter stands for whole hours: A to M west, N to Y east, Z none.
int MilitaryHours(char letter) {
  if (letter <= 'i') return -(letter - 'a' + 1);
  if (letter <= 'm') return -(letter - 'a');
  return letter <= 'y' ? letter - 'm' : 0;
}

// Empty for an unknown word, a number from 2400 on or another kind of token. Words and numbers are
// used up even when they mean nothing.
std::optional<int> ParseZone(Tokens& tokens) {
  std::optional<int> zone;
  if (tokens.Is(Tokens::kKeyword)) {
    const std::string word = ToLower(tokens.raw());
    if (word.size() == 1 && word[0] >= 'a' && word[0] <= 'z') {
      zone = MilitaryHours(word[0]) * 3600;
    } else {
      for (const ZoneName& known : kZoneNames)
        if (known.name == word) zone = known.minutes * 60;
    }
    tokens.Next();
  } else if (tokens.Is(Tokens::kNumber)) {
    const int value = tokens.number();
    // Up to two digits are whole hours, more are hours and minutes: 5 gives 300 minutes, 330 gives
    // 3 * 60 + 30 = 210.
    const int minutes = value < 100 ? value * 60 : value / 100 * 60 + value % 100;
    if (value < 2400) zone = minutes * (tokens.is_negative() ? -60 : 60);
    tokens.Next();
  }
  return zone;
}

}  // namespace

HeaderDate ParseDateValue(HeaderTokenizer& tokens, std::string_view value) {
  tokens.BeginValue(value, Tokens::Mode::kNumbers);
  tokens.Accept(Tokens::kKeyword);  // the day's name
  tokens.Accept(',');

  DateFields fields;
  std::optional<int> zone;
  // A word where the day should be is the month, as in "Tue Dec 15 13:45:10 1998".
  if (tokens.Is(Tokens::kKeyword)) {
    tokens.Report(text::kBadDateFormat);
    fields.month = ParseMonth(tokens);
    fields.day = TakeNumber(tokens);
    ParseClock(tokens, fields);
    // Only a word can be the zone here. A number is the year, and ParseZone would take 1998 for an
    // offset.
    if (tokens.Is(Tokens::kKeyword)) zone = ParseZone(tokens);
    fields.year = ParseYear(tokens);
    if (!zone) zone = ParseZone(tokens);
  } else {
    fields.day = TakeNumber(tokens);
    fields.month = ParseMonth(tokens);
    fields.year = ParseYear(tokens);
    ParseClock(tokens, fields);
    zone = ParseZone(tokens);
  }

  HeaderDate date;
  date.zone = zone ? *zone : LocalZoneOffset();
  // The fields are local to the zone: 13:45:10 at +0100 less 3600 seconds is 12:45:10.
  date.time = TimeValue::FromFields(fields.year, fields.month, fields.day, fields.hour, fields.minute, fields.second) -
              date.zone;
  if (!date.time.IsSet()) tokens.Report(text::kBadDateFormat);
  return date;
}

TimeValue ParseDateText(std::string_view text) {
  HeaderTokenizer tokens;
  return ParseDateValue(tokens, text).time;
}

std::optional<int> ParseZoneText(std::string_view text) {
  HeaderTokenizer tokens;
  tokens.BeginValue(text, Tokens::Mode::kNumbers);
  return ParseZone(tokens);
}

}  // namespace core
