/*
 * Joins the guide's chapters in the order of their string numbers, which must therefore follow
 * each other without gaps.
 */
#include "mailapp/shell/app/guide.h"

#include "mailapp/shell/app/strings.h"
#include "platform/base/resources.h"

namespace mailapp {

std::string GuideText() {
  std::string guide;
  for (unsigned chapter = text::kGuideOverview; chapter <= text::kGuideFiles; chapter++) guide += LoadString(chapter);
  return guide;
}

}  // namespace mailapp
