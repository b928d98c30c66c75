// A part in the transport format of some office mail systems, as a text shows it: its attachments, or the details of a
// receipt or delivery report.
#pragma once

#include "message/body/part_data.h"
#include "message/mime/display_text.h"
#include "message/mime/part_factory.h"

namespace message {

// With a line for each file in it, "[ A file (plan.doc) was extracted from non-standard data here. ]". False, and
// nothing written, when the part has nothing of all this.
bool ShowTnefAsText(DisplayText& text, PartData& data);
// With a view for each file.
bool ShowTnefWithViews(DisplayText& text, PartData& data, PartFactory& parts);

}  // namespace message
