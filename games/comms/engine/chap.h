// Proves the CHAP secret to the service without sending it.
//
//   CPFSCHAPLogin2 (name)  ->
//                          <-  APFSCHAPChallenge2 (challenge)
//   CPFSCHAPResponse2      ->      MD5 of: the challenge's first byte, the secret, the whole challenge
//                          <-  APFSCHAPResult ("HELLO")
#pragma once

#include <string_view>

namespace games {

class Engine;

// The line must be connected. Returns ts_error::kOk or the connect error.
int RunChapExchange(Engine& engine, std::string_view name, std::string_view secret);

}  // namespace games
