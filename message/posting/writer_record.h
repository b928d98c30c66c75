// Stores the state of a writer window as a compose stream.
//
//   WriterRecord record;
//   record.AddSettings(settings);
//   record.AddTexts(ComposeSection::kSubjectState, texts);
//   ... in the order of ComposeSection ...
//   record.AddAttachment(part, texts, data);
//   record.AddElement(BodyCode::kText, "Hello", style);
//   TextBlocks stream = record.Finish();
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "message/body/part_data.h"
#include "message/posting/compose_stream.h"

namespace message {

class WriterRecord {
 public:
  // The settings are a ComposeSettings::kSize long record.
  void AddSettings(std::string_view settings) { AddRecord(ComposeSection::kSettings, settings); }
  void AddText(ComposeSection section, std::string_view text) { AddRecord(section, text); }
  void AddTexts(ComposeSection section, std::span<const std::string> texts);
  void AddNumbers(ComposeSection section, std::span<const std::uint32_t> numbers);  // no section without any

  struct TabStop {
    std::uint16_t kind = 0;
    std::uint32_t position = 0;
  };
  void AddRuler(const std::array<std::uint32_t, 3>& margins, std::span<const TabStop> tabs);
  struct Language {
    std::uint16_t language = 0;
    bool flag = false;
  };
  void AddSpelling(std::uint32_t options, std::uint16_t language, std::span<const Language> languages);
  void AddWordMap(std::span<const std::pair<std::uint16_t, std::uint16_t>> map);

  // Each returns the key by which the body refers to the part, or 0 if its data could not be read.
  [[nodiscard]] std::uint32_t AddAttachment(std::uint32_t id, std::uint16_t flags,
                                            const std::array<std::string, 5>& texts, PartData& data);
  [[nodiscard]] std::uint32_t AddMessage(std::uint32_t id, std::uint16_t flags, std::span<const std::string> header,
                                         std::string_view caption, PartData& data);
  std::uint32_t AddSectionEnd(std::uint32_t id) { return AddPart(StoredPart::kSectionEnd, id, 0, 0, {}, nullptr); }
  std::uint32_t AddNextPicture(std::uint32_t id) { return AddPart(StoredPart::kNextPicture, id, 0, 0, {}, nullptr); }

  // The body, element by element, behind everything else.
  void AddElement(BodyCode code, std::string_view data, std::uint8_t style);
  void AddPartElement(BodyCode code, std::uint32_t key, std::uint8_t style);
  TextBlocks Finish();

 private:
  void AddRecord(ComposeSection section, std::string_view record);
  void CloseSection(ComposeSection section);
  void Append(std::string_view text);
  std::uint32_t AddPart(StoredPart::Kind kind, std::uint32_t id, std::uint16_t flags, std::size_t text_count,
                        std::span<const std::string> texts, PartData* data);
  void AddDescriptor(BodyCode code, std::string_view data);

  TextBlocks stream_;
  TextBlocks section_;
  std::uint32_t last_key_ = 0;
  int style_ = 1;  // that a body begins with
};

}  // namespace message
