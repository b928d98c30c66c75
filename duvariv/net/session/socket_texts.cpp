#include "duvariv/net/session/socket_texts.h"

#include "core/base/format.h"
#include "duvariv/net/session/strings.h"
#include "platform/base/resources.h"
#include "platform/base/socket.h"

namespace duvariv {

namespace {

struct ErrorText {
  int error;
  unsigned text;
};

// By the numbers that the socket calls report.
constexpr ErrorText kErrorTexts[] = {
    {10004, text::kSocketInterrupted},
    {10009, text::kSocketBadDescriptor},
    {10013, text::kSocketDenied},
    {10014, text::kSocketBadAddress},
    {10022, text::kSocketInvalid},
    {10024, text::kSocketTooManyFiles},
    {10035, text::kSocketWouldBlock},
    {10036, text::kSocketInProgress},
    {10037, text::kSocketAlready},
    {10038, text::kSocketNotASocket},
    {10039, text::kSocketNoDestination},
    {10040, text::kSocketTooLong},
    {10041, text::kSocketWrongProtocol},
    {10042, text::kSocketNoOption},
    {10043, text::kSocketNoProtocol},
    {10044, text::kSocketNoType},
    {10045, text::kSocketNoOperation},
    {10046, text::kSocketNoProtocolFamily},
    {10047, text::kSocketNoAddressFamily},
    {10048, text::kSocketAddressInUse},
    {10049, text::kSocketAddressNotHere},
    {10050, text::kSocketNetworkDown},
    {10051, text::kSocketNetworkUnreachable},
    {10052, text::kSocketNetworkReset},
    {10053, text::kSocketAborted},
    {10054, text::kSocketReset},
    {10055, text::kSocketNoBuffers},
    {10056, text::kSocketIsConnected},
    {10057, text::kSocketNotConnected},
    {10058, text::kSocketShutDown},
    {10059, text::kSocketTooManyReferences},
    {10060, text::kSocketTimedOut},
    {10061, text::kSocketRefused},
    {10062, text::kSocketLoop},
    {10063, text::kSocketNameTooLong},
    {10064, text::kSocketHostDown},
    {10065, text::kSocketHostUnreachable},
    {10091, text::kSocketNotReady},
    {10092, text::kSocketWrongVersion},
    {10093, text::kSocketNotStarted},
    {11001, text::kSocketHostUnknown},
    {11002, text::kSocketTryAgain},
    {11003, text::kSocketNoRecovery},
    {11004, text::kSocketNoData},
};

}  // namespace

std::string SocketErrorReason(int error) {
  for (const ErrorText& known : kErrorTexts)
    if (known.error == error) return LoadString(known.text);
  return core::FormatRes(text::kUnknownSocketError, error);
}

std::string ConnectFailureReason(int error) {
  if (error == WSAECONNREFUSED) return LoadString(text::kPortClosed);
  if (error == WSAETIMEDOUT) return LoadString(text::kPeerTimedOut);
  return SocketErrorReason(error);
}

std::string WinSockErrorText(int error) { return core::FormatRes(text::kWinSockError, SocketErrorReason(error)); }

std::string SocketErrorText(unsigned message, int error) {
  return (message ? LoadString(message) : "") + "\n -- " + WinSockErrorText(error) + "\n";
}

}  // namespace duvariv
