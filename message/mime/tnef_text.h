// A part in the transport format of some office mail systems, shown as text: its attachments, or the details of a
// receipt or delivery report.
#pragma once

#include "message/body/part_data.h"

namespace message {

class DisplayText;

// False, and nothing written, when there is nothing of these in it.
bool ShowTnefAsText(DisplayText& text, PartData& data);

}  // namespace message
