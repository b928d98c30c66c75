// How the service is dialled, from the games client's settings.
#pragma once

#include "platform/lines/ras.h"

namespace games {

bool UsesCardBilling();  // otherwise pay as you go
RASDIALPARAMS ServiceCall();

}  // namespace games
