// What is stored with the text of a writer window, so that the window can be opened again as it was. The text itself
// brings its ruler, its quotation mark, its posting format and whether it is sent as MIME.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "message/posting/writer_record.h"
#include "platform/draw/gdi.h"
#include "platform/window/window.h"

namespace mailapp {

struct StoredSpelling {
  std::uint32_t options = 0;  // a bit for each
  std::uint16_t language = 0;
  std::vector<message::WriterRecord::Language> dictionaries;      // their ids, and whether each is used
  std::vector<std::pair<std::uint16_t, std::uint16_t>> word_map;  // a language, and the dictionary for its new words
};

// The window and its view.
struct ComposeViewState {
  std::optional<WINDOWPLACEMENT> placement;
  std::uint32_t caret = 0;
  LOGFONT font;
  struct Colours {
    COLORREF text = 0, background = 0;
  };
  std::optional<Colours> colours;
  std::optional<StoredSpelling> spelling;
  std::vector<std::string> ignored_words;
  std::vector<std::string> subject_state;  // base subject, shown subject, then the recipients or newsgroups
  bool is_reply = false;
  bool mime_chosen = false;  // by the user
  bool for_posting = false;  // stored with the sent message, not as an unsent edit
};

// The writer's document.
struct ComposeValues {
  static constexpr std::uint16_t kUnknownBoxKind = 255;

  std::uint16_t document_kind = 0;  // a message::ReadPurpose
  bool is_news = false;
  std::string title;
  std::string origin_section, origin_entry;  // where the settings of its box or stand are kept
  std::string list_name;
  std::vector<std::string> header_fields;  // as message::HeaderFields saves them
  std::vector<std::string> mime_addresses;
  std::vector<std::uint32_t> tags;
  std::uint16_t owner = 0;
  std::uint8_t access = 0;

  // The message that it answers or sends on.
  std::vector<std::uint32_t> original_records;
  std::uint16_t original_box_kind = kUnknownBoxKind, original_entry = 0;
  bool is_auto_filing = false;

  bool is_ruler_shown = false;
  bool checks_nothing_added = false;
  bool holds_forwarded_part = false, contains_forwards = false;
};

}  // namespace mailapp
