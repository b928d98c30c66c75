/*
 * Answers the service's challenge with a digest over the shared secret and reads the verdict. Both
 * round trips go through Ask, which puts a question on the channel and waits for the reply until
 * the answer deadline. When Ask comes back empty, WaitError picks the error to return.
 */
#include "games/comms/engine/chap.h"

#include "core/base/md5.h"
#include "games/comms/engine/engine.h"

namespace games {
namespace {

constexpr std::size_t kLongestHashInput = 244;
constexpr std::string_view kAccepted = "HELLO";

// Any other message ends the exchange.
std::optional<EngineMessage> Ask(Engine& engine, const EngineMessage& question, MessageKind answer_kind) {
  engine.line.channel()->Put(question);
  std::optional<EngineMessage> answer = engine.NextFromService(engine.AnswerDeadline());
  if (!answer || answer->kind == answer_kind) return answer;
  if (answer->kind == MessageKind::Pdisconnect) engine.answers.Put(MessageKind::Msvrerror, answer->Text(0));
  return std::nullopt;
}

}  // namespace

int RunChapExchange(Engine& engine, std::string_view name, std::string_view secret) {
  using enum MessageKind;
  const std::optional<EngineMessage> offered = Ask(engine, EngineMessage(CPFSCHAPLogin2, name), APFSCHAPChallenge2);
  if (!offered) return engine.WaitError();
  const std::string& challenge = offered->Text(0);
  // For the challenge "Cxyz" and the secret "pw" this gives "CpwCxyz". substr(0, 1) of an empty
  // challenge is just empty, so the test for that can wait until the next line.
  const std::string input = challenge.substr(0, 1).append(secret).append(challenge);
  if (challenge.empty() || input.size() > kLongestHashInput) return ts_error::kNotAuthenticated;

  core::Md5Digest digest;
  digest.Update(input);
  const auto bytes = digest.Final();
  const std::string response(bytes.begin(), bytes.end());
  const std::optional<EngineMessage> result = Ask(engine, EngineMessage(CPFSCHAPResponse2, response), APFSCHAPResult);
  if (!result) return engine.WaitError();
  return result->Text(0) == kAccepted ? ts_error::kOk : ts_error::kNotAuthenticated;
}

}  // namespace games
