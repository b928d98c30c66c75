// Socket errors and addresses in words.
#pragma once

#include <cstdint>
#include <string>

namespace duvariv {

std::string SocketErrorReason(int error);  // "Host is down"
std::string WinSockErrorText(int error);   // "Winsock ERROR : Host is down"
// Why a server could not be reached, for the dashboard: the usual causes in plain words.
std::string ConnectFailureReason(int error);
// The message of that number, and the error on a line of its own.
std::string SocketErrorText(unsigned message, int error);

// This machine's address as others see it, "[192.0.2.7]"; the loopback address when it has no other.
std::string LocalAddressText();

}  // namespace duvariv
