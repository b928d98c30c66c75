<<<<<<< HEAD
// Data in the format of one mail program, as a text can tell of it.
#pragma once

#include "message/body/part_data.h"
#include "message/mime/display_text.h"

namespace message {

// A line for each file in it, "[ A file (plan.doc) was extracted from non-standard data here. ]".
void ShowTnefAsText(DisplayText& text, PartData& data);
=======
// A part in the transport format of some office mail systems, shown as text: its attachments, or the details of a
// receipt or delivery report.
#pragma once

#include "message/body/part_data.h"

namespace message {

class DisplayText;

// False, and nothing written, when there is nothing of these in it.
bool ShowTnefAsText(DisplayText& text, PartData& data);
>>>>>>> decode

}  // namespace message
