// Starts a program with descriptors of the caller's choice, which CreateProcess doesn't offer.
#pragma once

#include <sys/types.h>

#include <span>
#include <string>

// The program gets descriptors[i] as its number i, /dev/null for -1, and no others. It runs in a session of its own.
// Returns its process id, which the caller has to wait for, or 0.
pid_t Spawn(std::span<const std::string> arguments, std::span<const int> descriptors);
