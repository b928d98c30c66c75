/*
 * Builds the bars of a mail window and fills them from the document's header summary. The bars are
 * created once, with the window; FillBars runs again at each InitialLayout, which a change of
 * identity also triggers, since the receipt bar depends on the identity's settings.
 */
#include "mailapp/windows/readers/frame_r_mail.h"

#include "core/app/window_messages.h"
#include "mailapp/commands.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/readers/doc_r_mail.h"
#include "mailapp/windows/readers/strings.h"

namespace mailapp {
namespace {

constexpr unsigned kSenderBar = 59404, kRecipientsBar = 59405;

std::vector<SummaryBar::Field> RecipientFields(const HeaderSummary& summary) {
  std::vector<SummaryBar::Field> fields;
  if (!summary.to.empty())
    fields.push_back({.label = text::kToPane, .value = summary.to, .aligned_with = text::kFromPane});
  if (!summary.cc.empty()) fields.push_back({text::kCcPane, summary.cc});
  if (!summary.bcc.empty()) fields.push_back({text::kBccPane, summary.bcc});
  // Set before Reply-To is added, so the last recipient field stretches and not the Reply-To
  // field.
  if (!fields.empty()) fields.back().stretches = true;
  if (summary.reply_to.empty()) return fields;
  // An empty field holds the first place, so that Reply-To never comes first.
  if (fields.empty()) fields.emplace_back();
  fields.push_back({text::kReplyToPane, summary.reply_to});
  return fields;
}

}  // namespace

const MessageMap& FrameRMail::Messages() {
  static const MessageMap map{FrameText::Messages(),
                              {
                                  OnCommand(command::kDropMdnList, &FrameRMail::OnDropMdnList),
                                  On(wm::kIdentityChanged, &FrameRMail::OnIdentityChanged),
                              }};
  return map;
}

bool FrameRMail::CreateBars() {
  // The chain stops at the first bar that can't be created, and the window then fails as a whole.
  return sender_bar_.Create(m_hWnd, kSenderBar) && recipients_bar_.Create(m_hWnd, kRecipientsBar) &&
         owner_bar_.Create(m_hWnd, text::kAccessPane) && acknowledgement_bar_.Create(m_hWnd);
}

void FrameRMail::FillBars() {
  // The cast is unchecked: this frame must only be used with a DocRMail.
  auto& reader = static_cast<DocRMail&>(text_document());
  const HeaderSummary& summary = reader.summary();
  sender_bar_.Fill({{text::kFromPane, summary.from, true}, {text::kDatePane, summary.date}});
  recipients_bar_.Fill(RecipientFields(summary));
  acknowledgement_bar_.Fill(summary, reader.origin().identity().mdn_action);
  reader.FillTagsBar();
}

}  // namespace mailapp
