// The system's dialogs for modems and phone book entries. They are modal; the owner may be 0.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/types.h"

// The modem control panel: adds a modem or corrects one, and sets the place that the user dials from. Returns true
// when a modem was stored. `name` is the one to begin with.
bool InstallModem(HWND owner, const std::string& name = {});

// Both answer ERROR_SUCCESS, also when the user cancels, or an error of ras.h.
DWORD RasCreatePhonebookEntryA(HWND owner);
DWORD RasEditPhonebookEntryA(HWND owner, std::string_view name);
