// The windows that the main window opens.
#pragma once

#include "games/app/dialogs/call_back_dlg.h"
#include "games/app/dialogs/channel_setup.h"
#include "games/app/dialogs/disconnect_dlg.h"
#include "games/app/dialogs/duvariving_dlg.h"
#include "games/app/dialogs/game_session_dlg.h"
#include "games/app/dialogs/login_dlg.h"
#include "games/app/dialogs/user_setup_dlg.h"
