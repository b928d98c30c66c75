// TSGAPI, by which a game takes the line from the games client. It is the module "tsgapi.dll"; GameLine
// (../game_line.h) loads it. Its functions are exported by name and by ordinal, and may be called from any thread.
// Results are -1 for failure.
#pragma once

namespace outside::tsgapi {

constexpr const char* kModule = "tsgapi.dll";

enum Ordinal : unsigned { kStart = 1, kStop, kSendFrame, kRecvFrame, kGetCommEntry, kSetCommEntry };

// tsStart takes the line, which the client must have suspended. tsStop, or the program's end, returns it.
using Start = int();
using Stop = int();
// tsSendFrame: up to 2,048 bytes to a seat, or with 0 to all the others.
using SendFrame = int(const char* data, int size, int destination);
// tsRecvFrame: 1 with a frame in a buffer of 2,048 bytes, 0 when none came in time.
using RecvFrame = int(char* buffer, int* size, int* source, int milliseconds);
// tsGetCommEntry and tsSetCommEntry: an entry of the comm string. The buffer has 256 bytes.
using GetCommEntry = int(char key, char* buffer);
using SetCommEntry = int(char key, const char* text);

}  // namespace outside::tsgapi
