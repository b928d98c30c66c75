// Lets the user say how an attachment is sent: its type, description, name, encoding and disposition. Only types that
// are plausible for the data are offered.
#pragma once

#include "mailapp/display/files/attachment.h"
#include "platform/base/types.h"

namespace mailapp {

// Returns false and leaves the file unchanged if the user cancels. Only a picture or a text can be inline.
bool EditAttachmentProperties(HWND owner, Attachment& file, const message::ContentSniffer& sniffer, bool is_picture);

}  // namespace mailapp
