// Reads a compose stream (message/posting/compose_stream.h): a message that is stored as its writer window showed it.
//
//   PartListBuilder builder(reader);
//   if (!builder.ReadAll()) return false;
//   ... make the document from builder.values() ...
//   if (!builder.Build(text)) return false;
//   ... apply builder.view_state() to the window ...
//
// Nothing is repaired: a record that is missing or has the wrong length makes the operation fail.
#pragma once

#include <map>
#include <optional>

#include "mailapp/display/compose/compose_state.h"
#include "mailapp/editor/model/ruler_format.h"
#include "message/body/chunk_reader.h"
#include "message/posting/compose_stream.h"

namespace mailapp {

class TextModel;

class PartListBuilder {
 public:
  // The reader stands at the start of the stream, and must live until Build has run.
  explicit PartListBuilder(message::ChunkReader& reader) : reader_(reader) {}

  [[nodiscard]] bool ReadAll();
  const ComposeValues& values() const { return values_; }
  const ComposeViewState& view_state() const { return view_; }

  // Inserts the body at the cursor and says whether it is sent as MIME. A DocumentText also gets its ruler, quotation
  // mark and posting format. After a failure the text keeps what was read so far.
  [[nodiscard]] bool Build(TextModel& text);

 private:
  // The records of a section that is read later.
  struct Section {
    message::ChunkReader::Position start;
    std::uint32_t count = 0;
  };
  class Body;

  std::optional<std::string> NextRecord(std::optional<std::size_t> size = {});
  bool ReadSection(message::ComposeSection type, std::uint32_t count);
  bool ReadSettings();
  bool ReadText(std::uint32_t count, std::string& text);
  bool ReadTexts(std::uint32_t count, std::vector<std::string>& texts);
  bool ReadNumbers(std::uint32_t count, std::vector<std::uint32_t>& numbers);
  bool ReadRuler(std::uint32_t count);
  bool ReadSpelling(std::uint32_t count);
  bool ReadWordMap(std::uint32_t count);
  bool NotePart(std::uint32_t count);
  bool Skip(std::uint32_t count);

  message::ChunkReader& reader_;
  ComposeValues values_;
  ComposeViewState view_;
  std::uint32_t first_original_ = 0;
  std::uint16_t text_mode_ = 1;
  bool is_mime_ = false;
  std::string quote_mark_;
  std::optional<RulerSpec> ruler_;
  std::optional<Section> body_;
  std::map<std::uint32_t, Section> parts_;  // by their keys
};

}  // namespace mailapp
