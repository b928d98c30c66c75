/*
 * Holds the Unicode characters for the 256 codes of a set, and finds the way back to the codes of
 * the screen. The tables are computed by the compiler: they start from ASCII or ISO 8859-1 and
 * have ranges replaced or an upper part filled in. An index by set code leads to them, and several
 * sets that are read as ASCII alone share one. The other half turns single Unicode characters into
 * screen codes, with substitutes for some that look alike, and joins a letter and its accent.
 */
#include "message/body/charset_tables.h"

#include <algorithm>
#include <string_view>

#include "message/body/charset_converter.h"

namespace message {
namespace {

using namespace std::string_view_literals;

// From code 160 or 128 on. "\0" is no character.
constexpr std::u16string_view kLatin2 =
    u"\u00A0Ą˘Ł¤ĽŚ§¨ŠŞŤŹ\u00ADŽŻ°ą˛ł´ľśˇ¸šşťź˝žż"
    u"ŔÁÂĂÄĹĆÇČÉĘËĚÍÎĎĐŃŇÓÔŐÖ×ŘŮÚŰÜÝŢß"
    u"ŕáâăäĺćçčéęëěíîďđńňóôőö÷řůúűüýţ˙"sv;
// The suffix sv keeps the length. A view made from the bare literal would end at the first \0, and
// WithUpper, which counts from the end, would put the characters at wrong codes.
constexpr std::u16string_view kLatin3 =
    u"\u00A0Ħ˘£¤\0Ĥ§¨İŞĞĴ\u00AD\0Ż°ħ²³´µĥ·¸ışğĵ½\0ż"
    u"ÀÁÂ\0ÄĊĈÇÈÉÊËÌÍÎÏ\0ÑÒÓÔĠÖ×ĜÙÚÛÜŬŜß"
    u"àáâ\0äċĉçèéêëìíîï\0ñòóôġö÷ĝùúûüŭŝ˙"sv;
constexpr std::u16string_view kLatin4 =
    u"\u00A0ĄĸŖ¤ĨĻ§¨ŠĒĢŦ\u00ADŽ¯°ą˛ŗ´ĩļˇ¸šēģŧŊžŋ"
    u"ĀÁÂÃÄÅÆĮČÉĘËĖÍÎĪĐŅŌĶÔÕÖ×ØŲÚÛÜŨŪß"
    u"āáâãäåæįčéęëėíîīđņōķôõö÷øųúûüũū˙"sv;
constexpr std::u16string_view kCodePage437 =
    u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒ"
    u"áíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐"
    u"└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀"
    u"αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00A0"sv;
constexpr std::u16string_view kCodePage850 =
    u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒ"
    u"áíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐"
    u"└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀"
    u"ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗¾¶§÷¸°¨·¹³²■\u00A0"sv;
constexpr std::u16string_view kMacintosh =
    u"ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü"
    u"†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªºΩæø"
    u"¿¡¬√ƒ≈∆«»…\u00A0ÀÃÕŒœ–—“”‘’÷◊ÿŸ⁄€‹›ﬁﬂ"
    u"‡·‚„‰ÂÊÁËÈÍÎÏÌÓÔ\0ÒÚÛÙıˆ˜¯˘˙˚¸˝˛ˇ"sv;

struct Patch {
  int first, last;
  char16_t character;
};

// Patches apply in order, and a later one wins: in ISO 8859-5, code 253 first falls under 174 to
// 255 and then becomes the section sign.
constexpr CharsetTable Patched(CharsetTable table, std::initializer_list<Patch> patches) {
  for (const Patch& patch : patches)
    for (int code = patch.first; code <= patch.last; ++code) table[std::size_t(code)] = patch.character;
  return table;
}

constexpr CharsetTable MakeAscii() {
  CharsetTable table{};
  // Control codes and 127 stay 0, which is no character. As 127 is also kMissingCharacter, a box
  // in screen text has no character either.
  for (char16_t code = 32; code < 127; ++code) table[code] = code;
  return table;
}

constexpr CharsetTable WithUpper(std::u16string_view characters) {
  CharsetTable table = MakeAscii();
  // The characters fill the end of the table: 96 of them begin at code 160, 128 of them at 128.
  std::size_t code = table.size() - characters.size();
  for (char16_t character : characters) table[code++] = character;
  return table;
}

constexpr CharsetTable MakeLatin1() {
  CharsetTable table = MakeAscii();
  for (char16_t code = 160; code < 256; ++code) table[code] = code;
  return table;
}

constexpr CharsetTable MakeScreen() {
  CharsetTable table = MakeLatin1();
  std::size_t code = 0x80;
  // These are the 32 codes from 0x80 to 0x9F, which MakeLatin1 leaves empty; five of them still
  // have no character.
  for (char16_t character : u"€\0‚ƒ„…†‡ˆ‰Š‹Œ\0Ž\0\0‘’“”•–—˜™š›œ\0žŸ"sv) table[code++] = character;
  return table;
}

constexpr CharsetTable kAscii = MakeAscii();
constexpr CharsetTable kLatin1 = MakeLatin1();
// Codes from 128 on are marked as characters that can't be read, so MapChar reports them as
// missing rather than as control codes.
constexpr CharsetTable kAsciiOnly = Patched(kAscii, {{128, 255, kOtherCharacter}});
constexpr CharsetTable kSwedish = Patched(kAscii, {{36, 36, u'¤'},
                                                   {91, 91, u'Ä'},
                                                   {92, 92, u'Ö'},
                                                   {93, 93, u'Å'},
                                                   {123, 123, u'ä'},
                                                   {124, 124, u'ö'},
                                                   {125, 125, u'å'}});

struct Entry {
  int charset;
  CharsetTable table;
};

// The order is free, since kByCode goes by the code. kScreen and kWindows1252 have equal tables
// under two codes, because MapChar treats unlabelled text differently: on the way to the screen
// its code 0x81 is plain, while in text labelled Windows-1252 it is a control code. In kIso646,
// the codes on which national versions differ have no character.
constexpr Entry kTables[] = {
    {CharsetConverter::kLatin1, kLatin1},
    {charset::Iso8859(2), WithUpper(kLatin2)},
    {charset::Iso8859(3), WithUpper(kLatin3)},
    {charset::Iso8859(4), WithUpper(kLatin4)},
    {charset::Iso8859(5),
     Patched(kLatin1, {{161, 172, kOtherCharacter}, {174, 255, kOtherCharacter}, {253, 253, u'§'}})},
    {charset::Iso8859(6), Patched(kLatin1, {{161, 163, kNoCharacter},
                                            {165, 171, kNoCharacter},
                                            {172, 172, kOtherCharacter},
                                            {174, 255, kNoCharacter},
                                            {187, 187, kOtherCharacter},
                                            {191, 191, kOtherCharacter},
                                            {193, 218, kOtherCharacter},
                                            {224, 242, kOtherCharacter}})},
    {charset::Iso8859(8), Patched(kLatin1, {{161, 161, kNoCharacter},
                                            {170, 170, u'×'},
                                            {186, 186, u'÷'},
                                            {191, 222, kNoCharacter},
                                            {223, 250, kOtherCharacter},
                                            {251, 255, kNoCharacter}})},
    {charset::Iso8859(9),
     Patched(
         kLatin1,
         {{208, 208, u'Ğ'}, {221, 221, u'İ'}, {222, 222, u'Ş'}, {240, 240, u'ğ'}, {253, 253, u'ı'}, {254, 254, u'ş'}})},
    {charset::kLatin9, Patched(kLatin1, {{164, 164, u'€'},
                                         {166, 166, u'Š'},
                                         {168, 168, u'š'},
                                         {180, 180, u'Ž'},
                                         {184, 184, u'ž'},
                                         {188, 188, u'Œ'},
                                         {189, 189, u'œ'},
                                         {190, 190, u'Ÿ'}})},
    {charset::kIso2022, Patched(kAsciiOnly, {{14, 15, kShiftCharacter}, {27, 27, kShiftCharacter}})},
    {CharsetConverter::kScreen, MakeScreen()},
    {charset::kWindows1252, MakeScreen()},
    {charset::kMacintosh, WithUpper(kMacintosh)},
    {CharsetConverter::kUsAscii, kAscii},
    {charset::kIso646, Patched(kAscii, {{35, 36, kNoCharacter},
                                        {64, 64, kNoCharacter},
                                        {91, 94, kNoCharacter},
                                        {96, 96, kNoCharacter},
                                        {123, 126, kNoCharacter}})},
    {charset::kBritish, Patched(kAscii, {{35, 35, u'£'}})},
    {charset::kSwedish, kSwedish},
    {charset::kSwedishNames, Patched(kSwedish, {{64, 64, u'É'}, {94, 94, u'Ü'}, {96, 96, u'é'}, {126, 126, u'ü'}})},
    {CharsetConverter::kUtf8, kAsciiOnly},
    {charset::kCodePage437, WithUpper(kCodePage437)},
    {charset::kCodePage850, WithUpper(kCodePage850)},
};

constexpr std::array<const CharsetTable*, 256> kByCode = [] {
  std::array<const CharsetTable*, 256> by_code{};
  for (const Entry& entry : kTables) by_code[std::size_t(entry.charset)] = &entry.table;
  // These two loops copy pointers set by the first one and must come after it. The sets in this
  // one have the shift codes marked, those in the next are read as ASCII. Codes with no entry stay
  // null.
  for (int code : {charset::kGb, charset::kEucKr}) by_code[std::size_t(code)] = by_code[charset::kIso2022];
  for (int code : {charset::Iso8859(7), charset::kLaterIso8859, charset::kKoi8R, charset::kCnGb, charset::kBig5,
                   int{CharsetConverter::kUtf7}, charset::kUserDefined})
    by_code[std::size_t(code)] = by_code[CharsetConverter::kUtf8];
  return by_code;
}();

}  // namespace

// The cast keeps the index within the 256 entries. The result may be null, which callers have to
// test.
const CharsetTable* FindCharsetTable(int charset) { return kByCode[std::uint8_t(charset)]; }

std::optional<char> ScreenCharacter(char32_t character) {
  struct Range {
    char32_t first, last;
    char shown;  // 0 for nothing
  };
  constexpr Range kReplaced[] = {
      {0x00AD, 0x00AD, 0},  // the screen shows a soft hyphen as a blank
      {0x034F, 0x034F, 0},   {0x2000, 0x200A, ' '}, {0x200B, 0x200F, 0}, {0x2010, 0x2011, '-'}, {0x202A, 0x202E, 0},
      {0x202F, 0x202F, ' '}, {0x205F, 0x205F, ' '}, {0x2060, 0x2064, 0}, {0x2066, 0x2069, 0},   {0x2212, 0x2212, '-'},
      {0x3000, 0x3000, ' '}, {0xFE00, 0xFE0F, 0},   {0xFEFF, 0xFEFF, 0}, {0x1F3FB, 0x1F3FF, 0}};
  // Comes before the search of the table, because the soft hyphen is in the table too and would be
  // found there.
  for (const Range& range : kReplaced)
    if (character >= range.first && character <= range.last)
      return range.shown ? std::optional(range.shown) : std::nullopt;
  const CharsetTable& screen = *FindCharsetTable(CharsetConverter::kScreen);
  const auto found = std::ranges::find(screen, character);
  // The position in the table is the code: the euro sign is found at 0x80. 0 needs its own test,
  // since unused codes hold it and the search would stop at the first of them.
  return character == kNoCharacter || found == screen.end() ? kMissingCharacter : char(found - screen.begin());
}

std::optional<char> AddAccent(char letter, char32_t accent) {
  struct Accent {
    char32_t character;
    std::string_view letters;
    std::u16string_view accented;
  };
  // `letters` and `accented` run in step: "e" is number 7 in the list for U+0301, counted from 0,
  // and so is "é".
  constexpr Accent kAccents[] = {{0x0300, "AEIOUaeiou", u"ÀÈÌÒÙàèìòù"},
                                 {0x0301, "AEIOUYaeiouy", u"ÁÉÍÓÚÝáéíóúý"},
                                 {0x0302, "AEIOUaeiou", u"ÂÊÎÔÛâêîôû"},
                                 {0x0303, "ANOano", u"ÃÑÕãñõ"},
                                 {0x0308, "AEIOUYaeiouy", u"ÄËÏÖÜŸäëïöüÿ"},
                                 {0x030A, "Aa", u"Åå"},
                                 {0x030C, "SZsz", u"ŠŽšž"},
                                 {0x0327, "Cc", u"Çç"}};
  // The accented character still has to become a screen code: "Ÿ" is U+0178, but 0x9F on the
  // screen.
  for (const Accent& known : kAccents)
    if (const std::size_t at = known.letters.find(letter); accent == known.character && at != known.letters.npos)
      return ScreenCharacter(known.accented[at]);
  return {};
}

}  // namespace message
