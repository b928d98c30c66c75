// The numbers of QuorView's dialogs and controls.
#pragma once

namespace quorview {

enum : unsigned { IDD_SEARCH = 103, IDD_MAIN = 201, IDD_REPORT = 206, IDD_SETUP = 207 };

enum : unsigned {  // in the main window
  IDC_REFRESH = 201,
  IDC_TREE = 202,
  IDC_JOIN = 204,
  IDC_STATUS = 206,
  IDC_BANNER = 208,
  IDC_TABS = 215,
  IDC_GOOD = 216,
  IDC_FAILURE = 217,
};
enum : unsigned { IDC_REPORT = 209 };  // on the report page
enum : unsigned {                      // on the set-up page
  IDC_GAME_EXE = 210,
  IDC_APPLY = 211,
  IDC_GAME_PATH = 212,
  IDC_SEARCH = 213,
  IDC_BROWSE = 214,
};
enum : unsigned { IDC_STEP_1 = 201, IDC_STEP_2 = 202, IDC_STEP_3 = 203 };  // in the search dialog

}  // namespace quorview
