// File, Import: each asks for a file, brings its contents in while the user can cancel, and reports the counts.
#pragma once

namespace mailapp {

class DocMailBox;
class DocStand;

void ImportMail(DocMailBox& box);
void ImportNews(DocStand& stand);

}  // namespace mailapp
