// A message of the engine: a request, an answer, a notice, or a unit of traffic with the games service.
//
//   kind (16 bits)   from (16)   to (16)   the fields of the kind (see message_catalogue.h)
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "games/protocol/message_kinds.h"

namespace games {

class Block;

// A message always has exactly the fields of its kind. Those that are not given are 0 or empty.
class EngineMessage {
 public:
  EngineMessage() = default;
  template <class... Values>
  explicit EngineMessage(MessageKind of_kind, const Values&... values) : kind(of_kind), fields_{MakeField(values)...} {
    CompleteFields();
  }

  // Fields are counted from 0. Shorts are numbers, and byte blocks are texts.
  std::int32_t Number(std::size_t field) const { return std::get<std::int32_t>(fields_.at(field)); }
  const std::string& Text(std::size_t field) const { return std::get<std::string>(fields_.at(field)); }

  bool operator==(const EngineMessage&) const = default;

  MessageKind kind = MessageKind::Munknown;
  int from = 0;  // the sender's port
  int to = 0;    // the addressee's port, or 0 for whoever is the current receiver

 private:
  using Field = std::variant<std::int32_t, std::string>;
  static Field MakeField(std::int32_t number) { return number; }
  static Field MakeField(std::string_view text) { return std::string(text); }
  void CompleteFields();

  friend EngineMessage ReadMessage(Block& block);

  std::vector<Field> fields_;
};

// Failures are reported to the block's error list. A number that is no kind is one, and gives Munknown.
void WriteMessage(Block& block, const EngineMessage& message);
EngineMessage ReadMessage(Block& block);

}  // namespace games
