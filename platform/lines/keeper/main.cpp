// linekeeper: keeps one call of remote access. RasDialA starts it; call_record.h says what they tell each other.
#include <signal.h>
#include <sys/socket.h>

#include <cstdlib>

#include "platform/lines/keeper/call.h"

namespace {

// Global because a signal handler can capture nothing.
const PollFlag g_stop;

std::optional<RASDIALPARAMS> ReceiveRequest() {
  char block[4096];
  const ssize_t got = recv(STDIN_FILENO, block, sizeof block, 0);
  if (got <= 0) return std::nullopt;
  // The request is one character, '1' if the call ends with its program, and then four texts that
  // each end in a zero byte. "1Games", three empty texts and their zeros ask for the entry alone;
  // a missing zero voids the request.
  RASDIALPARAMS parameters{.ends_with_program = block[0] == '1'};
  std::string_view rest(block + 1, std::size_t(got - 1));
  for (std::string* field :
       {&parameters.szEntryName, &parameters.szPhoneNumber, &parameters.szUserName, &parameters.szPassword}) {
    const std::size_t end = rest.find('\0');
    if (end == std::string_view::npos) return std::nullopt;
    *field = rest.substr(0, end);
    rest.remove_prefix(end + 1);
  }
  return parameters;
}

}  // namespace

int main() {
  // Writing to a closed pipe or socket then fails with an error instead of ending the process
  // before the modem has hung up.
  signal(SIGPIPE, SIG_IGN);
  // The signals only raise the flag, so that Run can still hang up in order.
  for (int number : {SIGTERM, SIGINT, SIGHUP}) signal(number, [](int) { g_stop.Raise(); });
  std::optional<RASDIALPARAMS> parameters = ReceiveRequest();
  if (!parameters) return EXIT_FAILURE;
  Call(std::move(*parameters), STDIN_FILENO, g_stop).Run();
  return EXIT_SUCCESS;
}
