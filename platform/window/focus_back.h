// For fields whose text is selected when the user enters them.
#pragma once

// Called while a window gets the focus: whether it had it before the user went to another window or program. Who comes
// back goes on typing.
bool IsFocusBack();
