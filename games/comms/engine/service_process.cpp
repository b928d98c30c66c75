/*
 * Sorts the messages that arrive at the process's three ports. Requests for chunks and forms are
 * passed to the link, frames from the service are decoded and become engine answers or input for
 * the browse table, and loaded content goes to the callbacks. Other kinds are left to OnMessage of
 * the derived class. An ending process first notifies its parent's port and then closes its own
 * ports.
 */
#include "games/comms/engine/service_process.h"

#include "games/protocol/object_codec.h"

namespace games {

using enum MessageKind;

// The channel is dereferenced here, so a line must be connected when the process is made.
ServiceProcess::ServiceProcess(Engine& engine, int parent_port, EngineMessage farewell)
    : engine_(engine),
      notices_(engine.notices, *this),
      link_(*engine.line.channel(), *this),
      requests_(engine.requests, *this),
      parent_port_(parent_port),
      farewell_(std::move(farewell)) {}

void ServiceProcess::Handle(const EngineMessage& message) {
  switch (message.kind) {
    case W2A:
      if (const std::optional<ServerMessage> answer = engine_.Decode(message)) OnAnswer(*answer);
      return;
    case Udisconnect:
      return Leave();
    case Pdisconnect:
      return engine_.ReportDisconnect(message);
    case UrequestChunk:
      return link_.Send(EngineMessage(CrequestChunk, message.Text(0), message.Number(1)));
    case UabortChunk:
      return link_.Send(EngineMessage(CabortChunk, message.Number(0)));
    case UsubmitForm:
      return link_.Send(EngineMessage(CsubmitForm, message.Number(0), message.Text(1), message.Text(2)));
    case UabortForm:
      return link_.Send(EngineMessage(CabortForm, message.Number(0)));
    case PloadChunk:
    case PloadFile:
      return OnContent(message);
    default:
      return OnMessage(message);
  }
}

void ServiceProcess::OnAnswer(const ServerMessage& answer) {
  const bool is_answer = answer.type >= ServerCode::Rcreate && answer.type <= ServerCode::Rclose;
  // An error settles a request just as an answer does. The comparison yields 1 or 0, so a count of
  // 2 becomes 1 and a count of 0 stays 0.
  if (is_answer || answer.type == ServerCode::Rerror) engine_.unanswered -= engine_.unanswered > 0;
  switch (answer.type) {
    case ServerCode::Rcreate:
      return OnObject(Acreate, answer);
    case ServerCode::Rupdate:
      return OnObject(Aupdate, answer);
    case ServerCode::Rfind:
      return OnObject(Afind, answer);
    case ServerCode::Rdelete:
      return OnObject(Adelete, answer);
    case ServerCode::Ropen:
    case ServerCode::Rread:
    case ServerCode::Rclose:
      return engine_.browse_table.OnAnswer(answer);
    case ServerCode::Rerror:
      // A refused open brings no Ropen, so the browse table has to hear of it from the error.
      if (ServerCode(answer.u.error.cmd) == ServerCode::Popen) engine_.browse_table.OnOpenRefused();
      return engine_.answers.Put(Msvrerror, answer.u.error.reason);
    default:
      return;
  }
}

void ServiceProcess::OnObject(MessageKind kind, const ServerMessage& answer) {
  const std::optional<dbfile> type = FindObjectTypeByName(answer.u.obj.object);
  std::string_view data = answer.u.obj.data;
  // An unknown type name and data that can't be decoded both end as Mproto. The type is tested
  // first because it is dereferenced.
  if (std::optional<ObjectRecord> record = type ? DecodeObjectRecord(*type, data) : std::nullopt)
    engine_.answers.PutWithRecord(kind, answer.u.obj.object, std::move(*record));
  else
    engine_.answers.Put(Mproto);
}

// A callback may end the session, and this process with it.
void ServiceProcess::OnContent(const EngineMessage& message) {
  const bool is_file = message.kind == PloadFile;
  // A file message has its name in field 1, which moves the bytes to field 2 and the count to
  // field 3.
  const std::size_t bytes_field = is_file ? 2 : 1;
  const std::string& block = message.Text(bytes_field);
  const std::int32_t count = std::max(message.Number(bytes_field + 1), 0);
  // The callback trusts the count, so one beyond the block is refused. A negative count has become
  // 0 by now, which keeps the cast sound.
  if (std::size_t(count) > block.size()) return engine_.answers.Put(Mproto);

  const char* bytes = count > 0 ? block.data() : nullptr;
  if (!is_file) {
    if (const tsChunkCallback callback = engine_.chunk_callback) callback(message.Number(0), bytes, count);
  } else if (const tsFileCallback callback = engine_.file_callback) {
    callback(message.Number(0), message.Text(1).c_str(), bytes, count);
  }
}

void ServiceProcess::Leave() {
  ServerMessage leave(ServerCode::Pleave);
  leave.u.leave = {engine_.player_id, engine_.player_nickname, "User disconnected"};
  engine_.Send(leave);
  EndSession();
}

// The notice is sent from notices_, so it must go before that port closes. Closing link_ matters
// to CLine::Release, which needs a channel without open ports.
void ServiceProcess::End(const EngineMessage& notice) {
  notices_.SendTo(notice, parent_port_);
  notices_.Close();
  link_.Close();
  requests_.Close();
}

}  // namespace games
