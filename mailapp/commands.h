// The mail program's commands, in the order of their numbers. Menus, buttons, key tables and message maps share them,
// and a command's prompt in the status bar is the text of the same number.
#pragma once

#include "platform/frame/standard_commands.h"

namespace mailapp::command {

// Windows passes a command's number in 16 bits, so each value must stay below 65536 and belong to
// one command only. Whoever changes a number must move its prompt text along with it, or the
// status bar shows the wrong text or none.
constexpr unsigned kMouseOptions = 160;
constexpr unsigned kShowTips = 370;
// A tag can't be removed in this dialog while a mailbox gives it or a message has it; an alert
// says which of the two holds it.
constexpr unsigned kConfigureTags = 1001;
constexpr unsigned kNewNewsstand = 1020;
constexpr unsigned kNewMailbox = 1021;
constexpr unsigned kAlterNewsstand = 1022;
// OK stores the changed settings and rules, and Cancel leaves both as they were. Pages that the
// user never opened must keep their stored values.
constexpr unsigned kAlterMailbox = 1023;
constexpr unsigned kInsertFile = 1024;
constexpr unsigned kDecode = 1025;
constexpr unsigned kExport = 1026;
constexpr unsigned kImport = 1027;
// A list by tags needs at least one ticked tag. When there are no tags yet, the wizard says so in
// an alert.
constexpr unsigned kNewMailList = 1030;
constexpr unsigned kOpenNewsgroup = 1040;
constexpr unsigned kCloseNewsgroup = 1041;
constexpr unsigned kRedisplayNewsgroup = 1043;
constexpr unsigned kConfigureUsers = 1050;
constexpr unsigned kConfigureWorkgroups = 1051;
constexpr unsigned kConfigureEmailNames = 1052;
constexpr unsigned kConfigureRouteing = 1053;
constexpr unsigned kConfigureNewsgroups = 1054;
constexpr unsigned kConfigureBrowsing = 1055;
constexpr unsigned kBreakThread = 1060;
constexpr unsigned kRejoinThread = 1061;
constexpr unsigned kCollapseThread = 1062;
constexpr unsigned kExpandThread = 1063;
constexpr unsigned kCollapseAllThreads = 1064;
constexpr unsigned kExpandAllThreads = 1065;
constexpr unsigned kOpenItem = 1080;
// The numbers from here to kCancelRequest run from 1100 to 1110 without a gap, so a new command
// among them goes after 1110 unless its neighbours and their prompts are renumbered.
constexpr unsigned kMarkRead = 1100;
constexpr unsigned kMarkUnread = 1101;
constexpr unsigned kClassInteresting = 1102;
constexpr unsigned kClassUninteresting = 1103;
constexpr unsigned kDeclassify = 1104;
constexpr unsigned kMarkAllRead = 1105;
constexpr unsigned kKill = 1106;
constexpr unsigned kKeepArticle = 1107;
constexpr unsigned kCancelKeep = 1108;
constexpr unsigned kRequestArticle = 1109;
constexpr unsigned kCancelRequest = 1110;
constexpr unsigned kPreviousItem = 1120;
constexpr unsigned kNextItem = 1121;
constexpr unsigned kNextUnread = 1122;
constexpr unsigned kSearchItems = 1123;
constexpr unsigned kReplyOrFollowUp = 1140;
constexpr unsigned kFollowUp = 1141;
constexpr unsigned kReplyByEmail = 1142;
constexpr unsigned kStartNewsThread = 1143;
constexpr unsigned kStartNewEmail = 1144;
constexpr unsigned kCancelArticle = 1145;
constexpr unsigned kForwardArticle = 1146;
constexpr unsigned kMoveToInTray = 1150;
constexpr unsigned kMoveToPending = 1151;
constexpr unsigned kForwardMessage = 1152;
constexpr unsigned kFileMessage = 1153;
constexpr unsigned kDeleteMessage = 1154;
constexpr unsigned kForwardAsIs = 1155;
constexpr unsigned kRejectMessage = 1156;
// Another run without a gap, from 1178 to 1189.
constexpr unsigned kNeverInlineImages = 1178;
constexpr unsigned kSpellingOptions = 1179;
constexpr unsigned kChooseColour = 1180;
constexpr unsigned kChooseFont = 1181;
constexpr unsigned kDisplayHeader = 1182;
constexpr unsigned kDisplayRuler = 1183;
constexpr unsigned kDeleteSelection = 1184;
constexpr unsigned kRot13 = 1185;
constexpr unsigned kDateFormat = 1186;
constexpr unsigned kExtractUrl = 1187;
constexpr unsigned kDisplayRawText = 1188;
constexpr unsigned kCheckSpelling = 1189;
constexpr unsigned kLanguage = 1195;
constexpr unsigned kSaveSignatureAs = 1200;
constexpr unsigned kChangeSignature = 1201;
constexpr unsigned kTutorial = 1270;
constexpr unsigned kAddressBook = 1300;
constexpr unsigned kPost = 1446;
constexpr unsigned kAbandon = 1447;
constexpr unsigned kAlterEntry = 1545;
constexpr unsigned kRemoveEntry = 1546;
constexpr unsigned kNewPerson = 1547;
constexpr unsigned kNewList = 1548;
constexpr unsigned kMessagesOfPerson = 1940;
constexpr unsigned kStartNewEmailTo = 1941;

}  // namespace mailapp::command
