/*
 * Finds an error's text by position: the string resources follow the numbers from 602, so 676
 * takes the one 74 after the first.
 */
#include "platform/base/resources.h"
#include "platform/lines/ras.h"
#include "platform/lines/strings.h"

DWORD RasGetErrorStringA(DWORD error, std::string* text) {
  if (error < ERROR_PORT_ALREADY_OPEN || error > ERROR_BAD_PHONE_NUMBER) return ERROR_INVALID_PARAMETER;
  *text = LoadString(text::kRasPortAlreadyOpen + (error - ERROR_PORT_ALREADY_OPEN));
  // Numbers in the range that have no text end here.
  return text->empty() ? ERROR_INVALID_PARAMETER : ERROR_SUCCESS;
}
