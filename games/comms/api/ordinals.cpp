// The numbers by which the exports can be called, besides their names.
#include "games/comms/tscapi.h"
#include "platform/base/module.h"

namespace games {
namespace {

// The function's type is deduced from the argument, so an overloaded export would be ambiguous
// here. The cast drops the signature: whoever calls through the FARPROC must first cast it back to
// the exact type.
template <class Function>
FARPROC Entry(Function* function) {
  return reinterpret_cast<FARPROC>(function);
}

}  // namespace

// Callers bind to these numbers, so an entry must keep its number; a new export needs an unused
// one, and gaps such as 29 do no harm. The extern "C" gives the const array external linkage and
// an unmangled name despite the namespace, so it can be looked up from outside. Such a reader gets
// no array length, which is why the zero entry must stay last.
extern "C" [[gnu::visibility("default")]] const ModuleOrdinal module_ordinals[] = {
    {1, Entry(tsStart)},
    {2, Entry(tsStop)},
    {3, Entry(tsService)},
    {4, Entry(tsAbort)},
    {5, Entry(tsBindSerial)},
    {6, Entry(tsDuvariv)},
    {7, Entry(tsDisconnect)},
    {8, Entry(tsLogin)},
    {9, Entry(tsRegister)},
    {10, Entry(tsFileOpen)},
    {11, Entry(tsFileNext)},
    {12, Entry(tsFileClose)},
    {13, Entry(tsCreateObj)},
    {14, Entry(tsFindObj)},
    {15, Entry(tsUpdateObj)},
    {16, Entry(tsDeleteObj)},
    {17, Entry(tsOffer)},
    {18, Entry(tsRetract)},
    {19, Entry(tsAccept)},
    {20, Entry(tsReject)},
    {21, Entry(tsLockin)},
    {22, Entry(tsLockout)},
    {23, Entry(tsCancel)},
    {24, Entry(tsMessage)},
    {25, Entry(tsSetparam)},
    {26, Entry(tsStartgame)},
    {27, Entry(tsPlay)},
    {28, Entry(tsJoin)},
    {30, Entry(tsClunk)},
    {31, Entry(tsTick)},
    {32, Entry(tsSetDataMode)},
    {33, Entry(tsSetRemoteDataMode)},
    {34, Entry(tsSetCredit)},
    {35, Entry(tsSetRemoteCredit)},
    {36, Entry(tsSendData)},
    {37, Entry(tsRecv)},
    {38, Entry(tsGetServerTime)},
    {39, Entry(tsRegisterHTML)},
    {40, Entry(tsRequestChunk)},
    {41, Entry(tsLoadChunk)},
    {42, Entry(tsSubmitForm)},
    {43, Entry(tsAbortForm)},
    {44, Entry(tsAbortChunk)},
    {45, Entry(tsGetResult)},
    {46, Entry(tsForumin)},
    {47, Entry(tsForumout)},
    {48, Entry(tsForumchat)},
    {49, Entry(tsStartplay)},
    {50, Entry(tsEndplay)},
    {51, Entry(tsGetCommsOwner)},
    {52, Entry(tsForceFileClose)},
    {53, Entry(tsReaderClose)},
    {54, Entry(tsBindSocket)},
    {55, Entry(tsSetChapParameters)},
    {56, Entry(tsMessageEx)},
    {100, Entry(tsLoginScript)},
    {0, nullptr},
};

}  // namespace games
