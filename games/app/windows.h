// The windows that the main window opens.
#pragma once

#include "games/app/dialogs/call_back_dlg.h"
#include "games/app/dialogs/channel_setup.h"
#include "games/app/dialogs/disconnect_dlg.h"
#include "games/app/dialogs/duvariving_dlg.h"
#include "games/app/dialogs/game_session_dlg.h"
#include "games/app/dialogs/login_dlg.h"
#include "games/app/dialogs/user_setup_dlg.h"
#include "games/lobby/board/notice_board_dlg.h"
#include "games/lobby/chat/chat_area_dlg.h"
#include "games/lobby/chat/chat_room_dlg.h"
#include "games/lobby/locker/locker_room_dlg.h"
#include "games/lobby/people/directory_dlg.h"
#include "games/lobby/people/pager_dlg.h"
#include "games/news/about_dlg.h"
#include "games/news/channel_info_dlg.h"
#include "games/news/clubs_dlg.h"
#include "games/news/context_help.h"
#include "games/news/handle_modules.h"
#include "games/news/news_dlg.h"
#include "games/news/quormail_dlg.h"
#include "games/setup/your_dets_dlg.h"

#if __has_include("games/setup/setup_dlg.h") && __has_include("games/setup/debug_dlg.h")
#define HAS_SETUP_HUB
#include "games/setup/debug_dlg.h"
#include "games/setup/setup_dlg.h"
#endif
