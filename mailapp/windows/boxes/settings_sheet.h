// "Alter mailbox" and "Alter newsstand": a place's name, identity, standard texts, colours, fonts and spelling.
//
// The user may destroy the place there, so its document can be gone when these return.
#pragma once

namespace mailapp {

class DocMailBox;
class DocStand;

void RunMailboxSheet(DocMailBox& box);
void RunNewsstandSheet(DocStand& stand);

}  // namespace mailapp
