/*
 * Builds the tree of Items that describes a window, without placing anything. Small makers wrap a
 * control or a group, the chained setters adjust it, and LobbyPanel, SetupPage, Popup and
 * PlainWindow assemble the result into a Form. Items are passed by value and moved along, while
 * the controls themselves stay where they are and are only pointed to.
 */
#include "outside/skin/form.h"

#include <utility>

#include "outside/skin/controls/button.h"
#include "outside/skin/controls/frame.h"
#include "outside/skin/controls/picture_view.h"
#include "outside/skin/controls/text.h"

namespace skin {

namespace {

// The setters work on a temporary and hand its contents on, so a chain such as
// Label(...).Width(80).Right() carries one Item through to the end.
template <class Member, class Value>
Item With(Item& item, Member Item::*member, Value value) {
  item.*member = std::move(value);
  return std::move(item);
}

Item Own(std::shared_ptr<Control> control, unsigned id = 0, Caption caption = {}) {
  Item item = Put(*control, id, std::move(caption));
  // Braced lists copy their Items. The shared pointer lets all copies refer to one control, which
  // lives as long as the last of them.
  item.owned = std::move(control);
  return item;
}

Item GroupOf(Item::Kind kind, Items parts) {
  Item item;
  item.kind = kind;
  item.parts = std::move(parts);
  return item;
}

// Goes down through the first part of each group until it meets a control. The result is null if
// that control is no CTSText, or if the way ends in an empty group.
CTSText* FirstText(const Item& item) {
  const Item* first = &item;
  while (!first->control && !first->parts.empty()) first = &first->parts.front();
  return dynamic_cast<CTSText*>(first->control);
}

// A member that stands first in the title's place is set in the title's type.
Item AsTitle(Item title) {
  // This changes the control itself, so a member passed through Put stays in the title's type.
  // GetTitle later knows the title by this style.
  if (CTSText* text = FirstText(title)) text->SetStyle(CTSText::kTitle);
  return std::move(title).Height(kTitleHeight);
}

}  // namespace

Item Item::Width(int pixels) && { return With(*this, &Item::width, pixels); }
Item Item::Height(int pixels) && { return With(*this, &Item::height, pixels); }
Item Item::Size(SIZE pixels) && { return std::move(*this).Width(pixels.cx).Height(pixels.cy); }
Item Item::Grow(int share) && { return With(*this, &Item::share_across, share); }
Item Item::GrowDown(int share) && { return With(*this, &Item::share_down, share); }
Item Item::Gap(int pixels) && { return With(*this, &Item::gap, pixels); }
Item Item::Centre() && { return With(*this, &Item::align, DT_CENTER); }
Item Item::Right() && { return With(*this, &Item::align, DT_RIGHT); }
Item Item::At(int x, int y) && { return With(*this, &Item::at, POINT{x, y}); }
Item Item::Hidden() && { return With(*this, &Item::hidden, true); }
Item Item::Disabled() && { return With(*this, &Item::disabled, true); }
Item Item::Default() && { return With(*this, &Item::is_default, true); }
Item Item::Focused() && { return With(*this, &Item::focused, true); }
Item Item::Tip(Caption text) && { return With(*this, &Item::tip, std::move(text)); }

Item Put(Control& member, unsigned id, Caption caption) {
  Item item(member);
  item.id = id;
  item.caption = std::move(caption);
  return item;
}

Item Title(Caption caption, unsigned id) {
  return Own(std::make_shared<CTSText>(CTSText::kTitle), id, std::move(caption));
}
Item Label(Caption caption, unsigned id) {
  return Own(std::make_shared<CTSText>(CTSText::kLabel), id, std::move(caption));
}
Item Note(Caption caption, unsigned id) {
  return Own(std::make_shared<CTSText>(CTSText::kNote), id, std::move(caption));
}
Item Button(unsigned id, Caption caption) { return Own(std::make_shared<CTSButton>(), id, std::move(caption)); }
Item Picture(unsigned picture, int size) { return Own(std::make_shared<PictureView>(picture)).Size({size, size}); }

Item Row(Items parts) { return GroupOf(Item::Kind::kRow, std::move(parts)); }
Item Column(Items parts) { return GroupOf(Item::Kind::kColumn, std::move(parts)); }
Item Buttons(Items buttons) { return GroupOf(Item::Kind::kButtons, std::move(buttons)); }
Item Stack(Items parts) { return GroupOf(Item::Kind::kStack, std::move(parts)); }
Item Space() { return GroupOf(Item::Kind::kSpace, {}); }

Item Field(Caption label, Item value) { return Field(Label(std::move(label)), std::move(value)); }
Item Field(Item label, Item value) {
  // Only a label that is itself a CTSText is changed; unlike AsTitle, this doesn't look inside a
  // Row.
  if (auto* text = dynamic_cast<CTSText*>(label.control)) text->SetStyle(CTSText::kLabel);
  return GroupOf(Item::Kind::kField, {std::move(label), std::move(value)});
}
Item Above(Caption label, Item value) { return Column({Label(std::move(label)), std::move(value)}); }

Item Group(Items parts) { return Group(Own(std::make_shared<CTSFrame>()), std::move(parts)); }
Item Group(Item frame, Items parts) {
  // The contents come first and the frame second, so Dialog::CreateControls makes the frame after
  // the controls inside it.
  return GroupOf(Item::Kind::kFrame, {Column(std::move(parts)), std::move(frame)});
}

Form LobbyPanel(Item title, Items details, Items lists, Items buttons) {
  Items middle;
  if (!details.empty()) middle.push_back(Column(std::move(details)).Width(kDetailsWidth));
  middle.push_back(Column(std::move(lists)).Grow());
  // 356 - 48 - 24 - 24 - 8 = 252. Below the margin, title and gap the middle then ends at 12 + 24
  // + 8 + 252 = 296, one margin above the cut, which starts at 308.
  const int above_cut = kLobbyPanel.cy - kToolbarCut.cy - 2 * kMargin - kTitleHeight - kGap;
  // 620 - 100 - 24 = 496, so the buttons end at 508, one margin left of the cut at 520.
  const int beside_cut = kLobbyPanel.cx - kToolbarCut.cx - 2 * kMargin;
  return {Form::Shape::kLobby, kLobbyPanel,
          Column({AsTitle(std::move(title)), Row(std::move(middle)).Gap(kMargin).Height(above_cut), Space(),
                  Buttons(std::move(buttons)).Width(beside_cut)})};
}

Form SetupPage(Item title, Items parts) {
  // The title must be the very first part, or GetTitle wouldn't find it.
  parts.insert(parts.begin(), AsTitle(std::move(title)));
  return {Form::Shape::kPage, kSetupPage, Column(std::move(parts))};
}

Form Popup(Item title, Items parts, Items buttons, SIZE least) {
  Items all{AsTitle(std::move(title)), Column(std::move(parts)).GrowDown()};
  // Without buttons no empty row is added, which would otherwise cost another gap.
  if (!buttons.empty()) all.push_back(Buttons(std::move(buttons)).Right());
  return {Form::Shape::kPopup, least, Column(std::move(all)).Gap(kMargin)};
}

std::string GetTitle(const Form& form) {
  const CTSText* const text = FirstText(form.body);
  // The caption is read from the control, not from the Item, so it is there only once the control
  // has been given it. Another style in first place, as in a plain window that starts with a
  // label, gives an empty title.
  return text && text->GetStyle() == CTSText::kTitle ? text->GetCaption() : std::string();
}

Form PlainWindow(SIZE size, Items parts) { return {Form::Shape::kPlain, size, Column(std::move(parts))}; }

}  // namespace skin
