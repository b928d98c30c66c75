#include "platform/dialogs/dialog_table.h"

#include <gtest/gtest.h>

using namespace layout;

namespace {

struct Font {
  HFONT handle = CreateDialogFont("MS Sans Serif", 8);
  ~Font() { DeleteObject(handle); }
};

struct Placed {
  DialogTemplate dialog;
  DialogTable::Layout layout;

  explicit Placed(const DialogTable& table, SIZE client = {}) : dialog(table.Template()) {
    layout = table.Arrange(Font().handle, client);
  }
  size_t Index(unsigned id) const {
    for (size_t i = 0; i < dialog.items.size(); i++)
      if (dialog.items[i].id == id) return i;
    ADD_FAILURE() << "no control " << id;
    return 0;
  }
  const RECT& operator[](unsigned id) const { return layout.places[Index(id)]; }
  DWORD Style(unsigned id) const { return dialog.items[Index(id)].style; }
};

bool IsFrame(const DialogTemplate::Item& item) {
  return item.class_name.number == ITEM_BUTTON && (item.style & BS_TYPEMASK) == BS_GROUPBOX;
}

const DialogTable kMailbox{
    0,
    "Alter mailbox",
    {.resizable = true},
    Row{Icon{32516}, Label{"Here you say who may read this mailbox, and what becomes of mail that nobody has asked "
                           "for. Changes are carried out when you press OK."}},
    Group{
        "Mailbox",
        Row{Label{"&Name"}, Edit{100}},
        Row{Label{"&Keep mail for"}, Edit{101}.Width(4), Label{"days"}},
        Row{Label{"&Folder"}, Edit{102}, Button{103, "&Browse..."}},
        Check{104, "&Tell me when new mail arrives"},
    },
    Row{List{105}, Buttons{Button{106, "&Add..."}, Button{107, "&Remove"}}.Stacked()},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

TEST(DialogTable, CutsNothingOffAndCoversNothing) {
  for (SIZE client : {SIZE{}, SIZE{700, 600}, SIZE{10, 10}}) {
    const Placed placed(kMailbox, client);
    const auto& places = placed.layout.places;
    HDC dc = CreateDC(nullptr);
    Font font;
    SelectObject(dc, font.handle);
    for (size_t i = 0; i < places.size(); i++) {
      const DialogTemplate::Item& item = placed.dialog.items[i];
      SCOPED_TRACE(item.title.text + " " + std::to_string(item.id));
      EXPECT_GE(places[i].left, 5);
      EXPECT_LE(places[i].right, placed.layout.client.cx - 5);
      EXPECT_LE(places[i].bottom, placed.layout.client.cy - 5);
      RECT text{0, 0, Width(places[i]), 0};
      DrawText(dc, item.title.text, &text, DT_CALCRECT | DT_WORDBREAK);
      EXPECT_LE(text.right, Width(places[i]));
      EXPECT_LE(text.bottom, Height(places[i]));
      for (size_t j = 0; j < i; j++)
        if (!IsFrame(item) && !IsFrame(placed.dialog.items[j])) {
          EXPECT_TRUE(IsRectEmpty(IntersectRect(places[i], places[j]))) << placed.dialog.items[j].title.text;
        }
    }
    DeleteDC(dc);
  }
}

TEST(DialogTable, AlignsFieldsAndLetsThemGrow) {
  const Placed small(kMailbox), large(kMailbox, {700, 600});
  EXPECT_EQ(small[100].left, small[101].left);
  EXPECT_EQ(small[100].left, small[102].left);
  EXPECT_EQ(small[100].right, small[103].right);
  EXPECT_EQ(Width(large[101]), Width(small[101]));  // has a width of its own
  EXPECT_EQ(large[100].right, large[103].right);
  EXPECT_EQ(Width(large[100]) - Width(small[100]), 700 - small.layout.client.cx);
  EXPECT_EQ(Height(large[105]) - Height(small[105]), 600 - small.layout.client.cy);
  EXPECT_EQ(small.layout.client.cy - small[IDOK].bottom, 600 - large[IDOK].bottom);

  // On a low screen, the list leaves room for the buttons.
  const Placed low(kMailbox, {700, small.layout.client.cy - 20});
  EXPECT_EQ(Height(small[105]) - Height(low[105]), 20);
  EXPECT_EQ(small[IDOK].bottom - low[IDOK].bottom, 20);
}

TEST(DialogTable, BreaksLongTextsEvenlyAndKeepsLongWordsWhole) {
  const std::string sentence =
                        "Do you want to keep the changes? If you press No, the message stays in the tray as it was",
                    word(100, 'w');
  const DialogTable table{0, "", Label{1, sentence}, Label{2, "Cannot open " + word}};
  const DialogTable alone{0, "", Row{Label{3, sentence}}};
  EXPECT_EQ(Height(Placed(alone)[3]), 2 * 13);
  EXPECT_LT(Width(Placed(alone)[3]), 300);
  EXPECT_EQ(Height(Placed(table)[2]), 2 * 13);
  EXPECT_GE(Width(Placed(table)[2]), 100 * 7);
}

TEST(DialogTable, GroupsRadioButtonsAndPicksTheDefault) {
  const DialogTable table{
      0,
      "",
      Radio{1001, "a"},
      Radio{1002, "b"},
      Check{1003, "c"},
      Radio{1004, "d"},
      Radio{1005, "e"}.NewGroup(),
      Buttons{Button{1006, "Other"}}.Stacked(),
      Buttons{IDYES, IDNO},
  };
  const Placed placed(table);
  std::vector<unsigned> starts;
  for (const auto& item : placed.dialog.items)
    if (item.style & WS_GROUP) starts.push_back(item.id);
  EXPECT_EQ(starts, (std::vector<unsigned>{1001, 1003, 1004, 1005, 1006}));
  EXPECT_TRUE(placed.Style(1001) & WS_TABSTOP);
  EXPECT_FALSE(placed.Style(1002) & WS_TABSTOP);
  for (unsigned id : {1006u, unsigned{IDYES}, unsigned{IDNO}})
    EXPECT_EQ(placed.Style(id) & BS_TYPEMASK, id == IDYES ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON) << id;
  EXPECT_EQ(placed.dialog.items.back().title.text, "&No");
}

TEST(DialogTable, KeepsFixedPlaces) {
  const DialogTable table{
      0,
      "",
      {.width = 184, .height = 71},
      List{3571}.At(12, 16, 100, 52),
      Group{5, "Frame"}.At(120, 0, 60, 40),
      Button{1, "OK"},
  };
  const Placed placed(table);
  EXPECT_EQ(placed[3571], (RECT{18, 26, 168, 111}));
  EXPECT_EQ(placed[5], (RECT{180, 0, 270, 65}));
  EXPECT_EQ(placed.layout.client, (SIZE{276, 115}));
  const auto& item = placed.dialog.items[0];
  EXPECT_EQ((RECT{item.x, item.y, item.cx, item.cy}), (RECT{12, 16, 100, 52}));
}

TEST(DialogTable, IsFoundByItsNumber) {
  EXPECT_EQ(DialogTable::Find(4711), nullptr);
  {
    const DialogTable table{4711, "", Label{"x"}};
    EXPECT_EQ(DialogTable::Find(4711), &table);
  }
  EXPECT_EQ(DialogTable::Find(4711), nullptr);
}

}  // namespace
