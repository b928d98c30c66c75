// The service's objects and lists. These requests go out at once, ahead of any that wait in queue U.
#include "games/comms/api/library.h"
#include "games/protocol/object_codec.h"

namespace games {
namespace {

// Shared by the four object requests. An unknown type number gives kBadArgument before the record
// is looked at; a record of another type gives the caller's own encoding_error. So tsFindObj with
// a club type and a PlayerRecord returns kFindFailed.
int RequestObject(ServerCode code, dbfile type, const ObjectRecord& record, int encoding_error) {
  return Guarded(Mode::kLobby, [&](Engine& engine) -> int {
    const std::optional<std::string_view> name = FindObjectTypeByNumber(type);
    if (!name) return ts_error::kBadArgument;
    if (TypeOf(record) != type) return encoding_error;
    ServerMessage request(code);
    // The type's name travels beside the encoded record, so the two must agree by this point.
    request.u.obj = {*name, EncodeObjectRecord(record)};
    // kOk means only that the request was sent. The result arrives later as an event.
    return engine.Send(request) ? ts_error::kOk : ts_error::kFailed;
  });
}

}  // namespace

int tsCreateObj(dbfile type, const ObjectRecord& record) {
  return RequestObject(ServerCode::Pcreate, type, record, ts_error::kCreateFailed);
}

int tsFindObj(dbfile type, const ObjectRecord& record) {
  return RequestObject(ServerCode::Pfind, type, record, ts_error::kFindFailed);
}

int tsUpdateObj(dbfile type, const ObjectRecord& record) {
  return RequestObject(ServerCode::Pupdate, type, record, ts_error::kUpdateFailed);
}

int tsDeleteObj(dbfile type, const ObjectRecord& record) {
  return RequestObject(ServerCode::Pdelete, type, record, ts_error::kDeleteFailed);
}

int tsFileOpen(browser kind, int handle, std::string_view name, std::string_view filter) {
  return Guarded(Mode::kLobby, [&](Engine& engine) { return engine.browse_table.Open(kind, handle, name, filter); });
}

int tsFileNext(int handle) {
  return Guarded(Mode::kLobby, [&](Engine& engine) { return engine.browse_table.Next(handle); });
}

int tsFileClose(int handle) {
  return Guarded(Mode::kLobby, [&](Engine& engine) { return engine.browse_table.Close(handle); });
}

int tsForceFileClose(int handle) {
  return Guarded(Mode::kLobby, [&](Engine& engine) { return engine.browse_table.ForceClose(handle); });
}

// Guarded's result is dropped on purpose of the return type: the caller gets kOk whether or not
// Discard could run.
int tsReaderClose(int handle) {
  Guarded(Mode::kAny, [&](Engine& engine) {
    engine.browse_table.Discard(handle);
    return ts_error::kOk;
  });
  return ts_error::kOk;
}

}  // namespace games
