#include "uikit/settings/date_page.h"

#include "platform/dialogs/dialog_table.h"

namespace uikit {
namespace {

using namespace layout;

enum : unsigned {
  kOrder = 341,
  kDateOrder = 347,
  kShowDay = 350,
  kShowTime = 351,
  kHours24 = 352,
  kMonthText = 353,
  kExample = 354,
};

const DialogTable kPage{DatePage::kDialog, "Dates", {.page = true}, DatePage::Fields()};

}  // namespace

Part DatePage::Fields() {
  return Column{
      Row{Group{"Display &order:", Radio{kOrder, "Date Day Time"}, Radio{kOrder + 1, "Date Time Day"},
                Radio{kOrder + 2, "Day Time Date"}, Radio{kOrder + 3, "Day Date Time"},
                Radio{kOrder + 4, "Time Date Day"}, Radio{kOrder + 5, "Time Day Date"}},
          Column{
              Group{"Date order:", Radio{kDateOrder, "&DD MM YY"}, Radio{kDateOrder + 1, "&MM DD YY"},
                    Radio{kDateOrder + 2, "&YY MM DD"}},
              Check{kShowTime, "Show &time"},
              Check{kShowDay, "Show d&ay"},
              Check{kMonthText, "Months as te&xt"},
              Check{kHours24, "&24 hour clock"},
          }},
      Row{Label{"Example:"}, Edit{kExample}.ReadOnly()},
  };
}

DatePage::DatePage(FieldOwner& page, const DateDisplay& display)
    : XEdit(page, kExample, {.grey_read_only = true}),
      order_(page, kOrder, display.order),
      date_order_(page, kDateOrder, display.date_order),
      show_day_(page, kShowDay, display.show_day),
      show_time_(page, kShowTime, display.show_time),
      hours24_(page, kHours24, display.hours24),
      month_text_(page, kMonthText, display.month_text) {}

const MessageMap& DatePage::Messages() {
  static const MessageMap map{XEdit::Messages(), {OnCommandRange(kOrder, kMonthText, &DatePage::Refresh)}};
  return map;
}

void DatePage::Attach() {
  XEdit::Attach();
  Refresh();
}

DateDisplay DatePage::Collect() {
  return {.order = order_.GetValue(),
          .date_order = date_order_.GetValue(),
          .show_time = show_time_.GetCheck() != 0,
          .show_day = show_day_.GetCheck() != 0,
          .hours24 = hours24_.GetCheck() != 0,
          .month_text = month_text_.GetCheck() != 0};
}

void DatePage::Refresh() { SetText(Collect().Format(TimeValue::FromFields(1997, 4, 23, 13, 5, 42), ' ', 0)); }

}  // namespace uikit
