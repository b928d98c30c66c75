/*
 * Fills the bar of the news writer and reads it back. The base class handles the subject, and this
 * one adds the newsgroups, whose edits are reported to the document as changes.
 */
#include "mailapp/windows/writers/header/news_header_bar.h"

#include "mailapp/commands.h"
#include "mailapp/windows/writers/doc_w_text.h"
#include "platform/dialogs/dialog_table.h"

namespace mailapp {
namespace {

using namespace layout;

constexpr unsigned kNewsHeaderDialog = 1440;
constexpr int kLabelWidth = 13, kStatusWidth = 22;

const DialogTable kNewsHeader{
    kNewsHeaderDialog,
    "",
    {.page = true},
    Row{Column{Row{Label{WriterBar::kSubjectLabel, "S&ubject:"}.Width(kLabelWidth),
                   Edit{WriterBar::kSubject}.Style(ES_NOHIDESEL)},
               Row{Label{"&Newsgroups:"}.Width(kLabelWidth), Edit{NewsHeaderBar::kNewsgroups}}},
        Button{command::kEditHeader, "Edit news\nhea&der"},
        Label{WriterBar::kStatus, ""}.Plain().Lines(2).Width(kStatusWidth)}};

}  // namespace

NewsHeaderBar::NewsHeaderBar() : WriterBar(kNewsHeaderDialog) {}

const MessageMap& NewsHeaderBar::Messages() {
  static const MessageMap map{WriterBar::Messages(),
                              {OnControl(kNewsgroups, EN_CHANGE, &NewsHeaderBar::OnNewsgroupsChange)}};
  return map;
}

bool NewsHeaderBar::SetUp(const items::ReplyBuilder& header) {
  newsgroups_.SetText(header.newsgroups);
  // A document whose subject is fixed doesn't let the newsgroups be changed either.
  newsgroups_.SetReadOnly(document().HasFixedSubject());
  return true;
}

void NewsHeaderBar::ReadInto(items::ReplyBuilder& header) {
  // The base class writes its part of the header first, and the newsgroups are added to the same
  // object.
  WriterBar::ReadInto(header);
  // The text is stored collapsed, whereas Addressees returns it just as it was typed.
  header.newsgroups = newsgroups_.GetCollapsedText();
}

void NewsHeaderBar::OnNewsgroupsChange() { document().NoteChange(); }

}  // namespace mailapp
