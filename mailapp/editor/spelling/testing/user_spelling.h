// For tests: the custom dictionaries of a new user, in a folder of their own, and a way to see the marks of a text.
#pragma once

#include <string>

#include "core/file/profile_file.h"
#include "mailapp/editor/model/text_model.h"
#include "mailapp/editor/spelling/spell_options.h"
#include "testkit/test_folder.h"

namespace mailapp {

struct UserSpelling {
  UserSpelling() { Start(); }
  ~UserSpelling() { GetCustomDictionaries().FreeDictionaryTables(); }

  // As at each start of the program.
  void Start() { GetCustomDictionaries().LoadDictionaryConfiguration(settings, folder.Path(""), program.Path("")); }
  SpellOptions Options() const {
    SpellOptions options;
    options.Load(settings, "MAILBOX", "1", nullptr);
    return options;
  }

  TestFolder folder, program;
  core::ProfileFile settings{folder.Path("LARKMOOR.INI")};
};

// The text, with errors in square brackets and ignored words in round ones.
inline std::string WithMarks(const TextModel& text) {
  std::string shown;
  SpellMark open = SpellMark::kNone;
  const auto change_to = [&](SpellMark mark) {
    if (mark == open) return;
    if (open != SpellMark::kNone) shown += open == SpellMark::kError ? ']' : ')';
    if (mark != SpellMark::kNone) shown += mark == SpellMark::kError ? '[' : '(';
    open = mark;
  };
  for (const TextRecord& record : text.Records()) {
    change_to(record.attributes.mark);
    shown += text.ExportText({record.offset, record.end()});
  }
  change_to(SpellMark::kNone);
  return shown;
}

}  // namespace mailapp
