// A part in the transport format of some office mail systems, as a text shows it: its attachments, or the details of a
// receipt or delivery report.
#pragma once

#include "message/body/part_data.h"
#include "message/mime/display_text.h"
#include "message/mime/part_factory.h"

namespace message {

// Writes a line for each file: "[ A file (plan.doc) was extracted from non-standard data here. ]". Returns false and
// writes nothing if the part has neither files nor details.
bool ShowTnefAsText(DisplayText& text, PartData& data);
// The same, with a part view for each file.
bool ShowTnefWithViews(DisplayText& text, PartData& data, PartFactory& parts);

}  // namespace message
