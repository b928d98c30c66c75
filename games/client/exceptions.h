// How the client abandons a request. Whoever throws has already told the user why, so a handler only ends the request:
//
//   try {
//     api.EnterChat(room);
//   } catch (const CTSException&) {
//   }
#pragma once

#include <exception>

namespace games {

class CTSException : public std::exception {};

class CTSFailException : public CTSException {};  // a request failed
class CTSTimeException : public CTSException {};  // a request, its answer or the API lock timed out
class CTSGameException : public CTSException {};  // a game failed to start

[[noreturn]] inline void ThrowFailException() { throw CTSFailException(); }
[[noreturn]] inline void ThrowTimeException() { throw CTSTimeException(); }
[[noreturn]] inline void ThrowGameException() { throw CTSGameException(); }

}  // namespace games
