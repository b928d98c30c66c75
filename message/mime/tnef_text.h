// Data in the format of one mail program, as a text can tell of it.
#pragma once

#include "message/body/part_data.h"
#include "message/mime/display_text.h"

namespace message {

// A line for each file in it, "[ A file (plan.doc) was extracted from non-standard data here. ]".
void ShowTnefAsText(DisplayText& text, PartData& data);

}  // namespace message
