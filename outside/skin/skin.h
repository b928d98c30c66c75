// The controls of the Tessaril programs, and how a window is made of them. Derive from games::CTSDialog (or from
// skin::Dialog outside the client), keep the controls that you talk to as members, and say what stands where:
//
//   skin::Form CChatAreaDlg::Layout() {
//     using namespace skin;
//     rooms_.SetHeadings({{LoadText(text::kModerator), 120}, {LoadText(text::kRoom)}});
//     return LobbyPanel(Title(text::kChatArea),  // or SetupPage, Popup
//                       {Field(text::kUsers, users_), Field(text::kName, Put(name_, kNameBox))},
//                       {Put(rooms_, kRoomList).Focused()},
//                       {Put(create_, kCreate, text::kCreate).Default(), Button(kSearch, text::kSearch)});
//   }
//   OnCommand(kCreate, &CChatAreaDlg::OnCreate), OnControl(kNameBox, skin::kChanged, &CChatAreaDlg::OnName)
//
// Places, Tab order, Enter, the focus and the window's shape follow from that, and captions given by number come in
// the player's language. Properties may be set before the window exists. form.h has the rows, columns and groups,
// control.h the events, markup.h the rows of lists (always Escape foreign text), look.h the colours and sizes.
#pragma once

#include "outside/skin/controls/bitmap_button.h"
#include "outside/skin/controls/button.h"
#include "outside/skin/controls/edit_box.h"
#include "outside/skin/controls/frame.h"
#include "outside/skin/controls/list_box.h"
#include "outside/skin/controls/radio.h"
#include "outside/skin/controls/slider.h"
#include "outside/skin/controls/text.h"
#include "outside/skin/dialog.h"
#include "outside/skin/form.h"
#include "outside/skin/markup.h"
