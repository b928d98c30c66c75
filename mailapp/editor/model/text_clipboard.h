// The editor's side of the clipboard. Within the program a copy keeps its kinds, languages and inline objects; other
// programs get plain text.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "mailapp/editor/model/clipboard_source.h"
#include "mailapp/editor/model/text_model.h"

namespace mailapp {

class TextClipboard : public ClipTextSource {
 public:
  static TextClipboard& Get();

  // Returns false, after telling the user, when the clipboard can't be opened. A cut must then keep its text.
  [[nodiscard]] bool Copy(const TextModel& source, TextRange range);
  static bool CanPaste();
  // Inserts the clipboard's content at the target's cursor (see PasteFrom), and returns how many characters went in.
  // Messages copied from a list come as one object.
  std::size_t Paste(TextModel& target, bool sends_mime);

  // What Copy keeps, without the system's clipboard.
  void Store(const TextModel& source, TextRange range);
  std::string Render() override;
  void Release() override;

 private:
  std::unique_ptr<TextModel> store_;
  struct SoftBreak {
    TextOffset offset;
    std::string marks;  // What the next line begins with in other programs.
  };
  std::vector<SoftBreak> soft_breaks_;
};

// Inserts all of the source at the target's cursor, with a line end wherever quoted and own text would otherwise share
// a line. Header lines and signature text become plain; inside the signature everything becomes signature text. Returns
// how many characters went in.
std::size_t PasteFrom(TextModel& target, const TextModel& source);
// Another program's text as records.
std::unique_ptr<TextModel> TextFromClipboard(std::string_view characters);

}  // namespace mailapp
