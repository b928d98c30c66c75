// The flags of a key message, in the high word of its lParam.
#pragma once

enum : unsigned {
  // The arrows and editing keys beside the keypad, and the keypad's own Enter.
  KF_EXTENDED = 0x0100,
  KF_ALTDOWN = 0x2000,
  KF_REPEAT = 0x4000,
  KF_UP = 0x8000,
};

// The middle key of the keypad while Num Lock is off.
constexpr int VK_CLEAR = 0x0C;
