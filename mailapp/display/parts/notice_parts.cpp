/*
 * Gives the labels, buttons and commands of two notices in an article. The one for a missing body
 * only passes the request on to the owner window, and its text stays as it is. The one for a form
 * feed changes the model itself and so reveals the text behind it.
 */
#include "mailapp/display/parts/notice_parts.h"

#include <algorithm>

#include "mailapp/commands.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/part_host.h"
#include "mailapp/display/parts/strings.h"
#include "platform/base/resources.h"
#include "platform/window/window.h"

namespace mailapp {

LinePart::Label BodyNotPresentPart::GetLabel() const { return {.lines = {LoadString(text::kBodyNotPresent)}}; }

std::vector<ButtonInfo> BodyNotPresentPart::GetButtons() const {
  // Without a view there is no host to ask, and a default Requestable decides which buttons are
  // enabled.
  const PartHost::Requestable can = view() ? PartContext::Of(*view()).host.GetRequestable() : PartHost::Requestable();
  return {{text::kRequestArticleButton, part_command::kRequestArticle, can.article},
          {text::kRequestThreadButton, part_command::kRequestThread, can.thread}};
}

bool BodyNotPresentPart::RunCommand(unsigned id, const PartContext& context) {
  // Posted rather than sent, so the window handles it after this call has returned. Any command
  // but kRequestArticle requests the thread.
  PostMessage(context.owner(), WM_COMMAND,
              id == part_command::kRequestArticle ? command::kRequestMissingBody : command::kRequestMissingThread, 0);
  return false;
}

std::unique_ptr<InlineObject> BodyNotPresentPart::Clone(TextModel& target, bool) const {
  return target.settings().writer_text ? nullptr : std::make_unique<BodyNotPresentPart>();
}

LinePart::Label FormfeedPart::GetLabel() const { return {.lines = {LoadString(text::kFormfeedNote)}}; }

std::vector<ButtonInfo> FormfeedPart::GetButtons() const {
  std::vector<ButtonInfo> buttons{{text::kRevealButton, part_command::kReveal}};
  // Revealing all is offered only if another form feed follows this one.
  if (std::ranges::any_of(ObjectsAfter(), [](const auto& object) { return object->type() == ObjectType::kFormfeed; }))
    buttons.emplace_back(text::kRevealAllButton, part_command::kRevealAll);
  return buttons;
}

// Starts at this part's own offset, so form feeds before it stay hidden. The result is true
// because the text has changed.
bool FormfeedPart::RunCommand(unsigned command, const PartContext&) {
  if (command == part_command::kRevealAll)
    model()->PageObjectsToRecords(offset());
  else
    model()->PageObjectToRecord(offset());
  return true;
}

// Only a writer's text goes without the notice; the clipboard gets a copy.
std::unique_ptr<InlineObject> FormfeedPart::Clone(TextModel& target, bool) const {
  return target.settings().writer_text ? nullptr : std::make_unique<FormfeedPart>();
}

}  // namespace mailapp
