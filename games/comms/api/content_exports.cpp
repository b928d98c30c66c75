// Content that the service sends in chunks, and forms.
#include "games/comms/api/library.h"

namespace games {
namespace {

// What is left of a packet for a request's texts. A longer frame could not pass the line.
constexpr std::size_t kMostText = 2024;

int RequestContent(const EngineMessage& request, std::size_t text_length = 0) {
  if (!Library::Get().engine.Is(TS_LOGGED_IN)) return ts_error::kProtocol;
  return text_length > kMostText ? ts_error::kBadArgument : Request(request, Mode::kAny);
}

}  // namespace

int tsRegisterHTML(tsChunkCallback chunk_callback, tsFileCallback file_callback) {
  Library::Get().engine.chunk_callback = chunk_callback;
  Library::Get().engine.file_callback = file_callback;
  return ts_error::kOk;
}

int tsLoadChunk(std::int32_t value, const char* bytes, std::int32_t count) {
  const tsChunkCallback callback = Library::Get().engine.chunk_callback;
  if (!callback) return ts_error::kProtocol;
  callback(value, bytes, count);
  return ts_error::kOk;
}

int tsRequestChunk(std::string_view name, std::int32_t value) {
  return RequestContent(EngineMessage(MessageKind::UrequestChunk, name, value), name.size());
}

int tsAbortChunk(std::int32_t id) { return RequestContent(EngineMessage(MessageKind::UabortChunk, id)); }

int tsSubmitForm(std::int32_t id, std::string_view action, std::string_view fields) {
  return RequestContent(EngineMessage(MessageKind::UsubmitForm, id, action, fields), action.size() + fields.size());
}

int tsAbortForm(std::int32_t id) { return RequestContent(EngineMessage(MessageKind::UabortForm, id)); }

}  // namespace games
