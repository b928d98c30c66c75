// Turns text of other character sets into that of the screen, and tells which characters a set can't carry.
//
// Character sets are identified by a code: CharsetCode("iso-8859-2") is 1. The tables know the sets whose characters
// partly lie in Windows-1252; of the others only ASCII is read. On the way to the screen, a valid character that the
// screen lacks becomes kMissingCharacter, and the text still counts as clean.
//
// An object is cheap and keeps nothing but a character that is not complete yet. Texts that come in pieces are read
// with Step and Flush; whole ones with Convert.
#pragma once

#include <string>
#include <string_view>

#include "message/namespace.h"

namespace message {

// Stands for a character that the screen lacks. It is drawn as a small box, and goes out as a question mark.
constexpr char kMissingCharacter = '\x7F';

// Prepares screen text for sending: a question mark replaces each kMissingCharacter.
std::string ReplaceMissingCharacters(std::string text);
// Whether screen text has characters outside ISO 8859-1, such as curly quotes or the euro sign.
bool NeedsUtf8(std::string_view text);

class CharsetConverter {
 public:
  enum Set {
    kLatin1 = 0,
    kUnlabelled = 40,       // 8-bit text without a label, which is read in the screen's character set
    kScreen = kUnlabelled,  // Windows-1252
    kUsAscii = 50,
    kUtf7 = 70,
    kUtf8 = 71,
    kUnknownSet = 255,
  };
  enum Mapped {
    kPlain = 0,    // the character exists, under the code given back
    kControl = 1,  // a control character, or a code without a meaning
    kMissing = 2,  // a character that the other set lacks
    kShift = 3,    // begins another set within the text: it can't be shown as it is
  };
  struct Converted {
    std::string text;
    bool clean = true;  // the set is known and no character is missing; codes without a meaning stay as they are
  };

  static int CharsetCode(std::string_view name, int if_empty = kUsAscii);

  Converted Convert(std::string_view text, std::string_view charset, int target = kScreen);

  // Returns true if the byte was consumed as part of a multi-byte UTF-7 or UTF-8 character. In either case, any
  // character that it completes is added to `result`. An accent joins the letter at its end.
  bool Step(char byte, int charset, int target, Converted& result);
  // Adds the character that is held back if it has all its bytes. Call this where `result` ends, but the text goes on.
  void FlushWhole(Converted& result);
  // Call this at the end of the text. It returns any incomplete character.
  Converted Flush();
  void Reset() { *this = {}; }

  // `byte` is changed only if the result is kPlain.
  static Mapped MapChar(char& byte, int source, int target);
  static Mapped Classify(char byte, int source, int target) { return MapChar(byte, source, target); }

 private:
  enum class Pending { kNothing, kUtf7, kUtf8 };

  void Complete(Converted& result);
  void CompleteUtf7(Converted& result);
  void CompleteUtf8(Converted& result);
  void AddUnicode(char32_t character, Converted& result) const;

  Pending pending_ = Pending::kNothing;
  std::string held_;
  int target_ = kScreen;
};

}  // namespace message
