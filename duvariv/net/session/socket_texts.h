// Socket errors and addresses in words.
#pragma once

#include <cstdint>
#include <string>

namespace duvariv {

std::string SocketErrorReason(int error);  // "Host is down"
std::string WinSockErrorText(int error);   // "Network error: Host is down"
// Why a server could not be reached, for the dashboard: the usual causes in plain words.
std::string ConnectFailureReason(int error);
// The message of that number, and the error on a line of its own.
std::string SocketErrorText(unsigned message, int error);

}  // namespace duvariv
