// The dialogs, alerts and boxes of the gallery, each shown over a window until the user closes it.
#pragma once

#include "platform/window/window.h"

namespace gallery {

void ShowDates(HWND frame);
void ShowColors(HWND frame);
void ShowFields(HWND frame);
void ShowPeople(HWND frame);
void ShowGroups(HWND frame);
void ShowLists(HWND frame);
void ShowMouseOptions(HWND frame);
void ShowName(HWND frame);
void ShowAbout(HWND frame);
void ShowTips(HWND frame);
void ShowWizard(HWND frame);
void ShowSheet(HWND frame);
void ShowFolder(HWND frame);
void ShowSave(HWND frame);
void ShowAlert(HWND frame);
void ShowLongAlert(HWND frame);
void ShowAlertChoice(HWND frame);
void ShowTwoAlerts(HWND frame);
void ShowLateAlert(HWND frame);  // once the user is in another program
void ShowFault(HWND frame);
void ShowBusy(HWND frame);
void ShowProgress(HWND frame);

}  // namespace gallery
