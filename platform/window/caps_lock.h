// Lets a program switch off a Caps Lock that the user has left on by mistake.
#pragma once

// Only an X server lets a program change the keyboard's own state.
void SwitchCapsLockOff();
