/*
 * Joins the texts numbered from kGuideStart to kGuideSignUp, both included, so their numbers set
 * the order of the chapters.
 */
#include "duvariv/shell/app/guide.h"

#include "duvariv/shell/app/strings.h"
#include "platform/base/resources.h"
#include "uikit/sign_on/guide_window.h"

namespace duvariv {

void ShowDuvarivGuide() {
  std::string guide;
  for (unsigned chapter = text::kGuideStart; chapter <= text::kGuideSignUp; ++chapter) guide += LoadString(chapter);
  uikit::ShowGuide(LoadString(text::kGuideTitle), guide);
}

}  // namespace duvariv
