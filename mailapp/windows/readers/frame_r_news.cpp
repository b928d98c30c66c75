/*
 * Lays out the header fields of an article in four bars and refills them from the document's
 * summary. The summary has already emptied fields that would say nothing new, and an empty value
 * here means that its field is left out of the newsgroups and follow-up bars.
 */
#include "mailapp/windows/readers/frame_r_news.h"

#include "mailapp/windows/readers/doc_r_text.h"
#include "mailapp/windows/readers/strings.h"

namespace mailapp {
namespace {

constexpr unsigned kSubjectBar = 59400, kAuthorBar = 59401, kNewsgroupsBar = 59402, kFollowupBar = 59403;

using Fields = std::vector<SummaryBar::Field>;

Fields FollowupFields(const HeaderSummary& summary) {
  Fields fields;
  if (!summary.followup_to.empty())
    fields.push_back({text::kFollowupPane, summary.followup_to, true, text::kNewsgroupsPane});
  if (summary.reply_to.empty()) return fields;
  // Keeps Reply-To in second place when there is no follow-up field before it.
  if (fields.empty()) fields.emplace_back();
  fields.push_back({text::kReplyToPane, summary.reply_to});
  return fields;
}

}  // namespace

bool FrameRNews::CreateBars() {
  return subject_bar_.Create(m_hWnd, kSubjectBar) && author_bar_.Create(m_hWnd, kAuthorBar) &&
         newsgroups_bar_.Create(m_hWnd, kNewsgroupsBar) && followup_bar_.Create(m_hWnd, kFollowupBar);
}

void FrameRNews::FillBars() {
  const HeaderSummary& summary = text_document().summary();
  subject_bar_.Fill({{text::kSubjectPane, summary.subject, true, text::kAuthorPane}, {text::kDatePane, summary.date}});
  author_bar_.Fill(
      {{text::kAuthorPane, summary.from, true, text::kSubjectPane}, {text::kOrganizationPane, summary.organization}});
  // A single newsgroup was cleared by the summary, so the bar gets no fields at all.
  newsgroups_bar_.Fill(summary.newsgroups.empty()
                           ? Fields()
                           : Fields{{text::kNewsgroupsPane, summary.newsgroups, true, text::kFollowupPane}});
  followup_bar_.Fill(FollowupFields(summary));
}

}  // namespace mailapp
