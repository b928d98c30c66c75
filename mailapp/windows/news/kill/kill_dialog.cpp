/*
 * Runs a modal dialog that kills or removes selected articles, or adds rules against later ones.
 * KillArticles checks the user's right first and then opens it. The article buttons narrow the
 * selection to the items they can act on, may ask for confirmation, make the change and close the
 * dialog. The rule buttons work through GroupKillRules for the list's id, taking author and
 * subject from the current article.
 */
#include "mailapp/windows/news/kill/kill_dialog.h"

#include <algorithm>

#include "core/app/user_rights.h"
#include "core/base/format.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/operation_list.h"
#include "mailapp/windows/news/group/article_actions.h"
#include "mailapp/windows/news/kill/group_kill_rules.h"
#include "mailapp/windows/news/kill/kill_rule_editor.h"
#include "mailapp/windows/news/kill/kill_rules_dialog.h"
#include "mailapp/windows/news/kill/strings.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace kill_dialog;
using store::KillRule;

constexpr unsigned kKillDialog = 2600, kNoId = 0xFFFF;

// For a text that is known only at run time, pass an empty meaning and a label id; OnInitDialog
// then fills that label, which gets two lines instead of one.
layout::Row Choice(unsigned button, std::string_view caption, std::string_view meaning, unsigned label = kNoId) {
  const int lines = meaning.empty() ? 2 : 1;  // A text that comes later names an author or a subject.
  return {layout::Button{button, caption}.Width(16), layout::Label{label, meaning}.Plain().Width(62).Lines(lines)};
}

const DialogTable kKillTable{
    kKillDialog,
    "'Kill' articles and threads",
    layout::Group{
        "The selected articles",
        Choice(kKillArticle, "&Kill article", "Remove their bodies from the disk. Their headers stay in the list."),
        Choice(kRemoveArticle, "&Remove article", "Remove their headers and their bodies."),
        Choice(kKillThread, "Kill &thread", "Remove the bodies of their threads, and fetch no more of them."),
        layout::Label{"Articles that are kept, or that somebody else here reads, keep their bodies."}},
    layout::Group{"Articles that are yet to come", Choice(kKillAuthor, "Kill &author", "", kAuthorText),
                  Choice(kKillSubject, "Kill &subject", "", kSubjectText),
                  Choice(kCustomRule, "&Custom rule", "Write a rule of your own for this newsgroup."),
                  Choice(kReviewRules, "Re&view rules", "See and change the rules of this newsgroup."),
                  layout::Label{"These rules hold for everybody here who reads the newsgroup."}},
    layout::Buttons{IDCANCEL, ID_HELP},
};

// A kept article passes this test but not the next: it can be killed, which may just mark it read,
// but it can't be removed.
bool CanBeKilled(const ItemNode* item) { return item->Is(ItemNode::kPresent) && !item->Is(ItemNode::kKilled); }
bool CanBeRemoved(const ItemNode* item) { return item->Is(ItemNode::kPresent) && !item->Is(ItemNode::kKept); }

// Works on its own copy of the pointers, so the dialog's full selection stays as it was.
std::vector<ItemNode*> Only(std::vector<ItemNode*> items, bool (*test)(const ItemNode*)) {
  std::erase_if(items, [test](const ItemNode* item) { return !test(item); });
  return items;
}

// An article that keeps its body is at least done with.
bool KillArticle(ItemNode& item) { return item.KillBody() && (!item.HasText() || item.SetRead(true, false)); }

// Copies the pointers to the items, not the items, so these must stay alive while it is open. The
// ListOperation in KillArticles covers that time.
class KillDialog : public uikit::XModalDialog {
 public:
  KillDialog(HWND owner, ItemList& list, const std::vector<ItemNode*>& items, const ItemNode* current)
      : XModalDialog(kKillDialog, owner), list_(list), items_(items) {
    // Without a current article the author and subject stay empty, and OnInitDialog then disables
    // the two buttons that make rules from them. A sender or subject that can't be had ends the
    // same way.
    if (!current) return;
    const store::TextPair sender = current->GetSender().value_or(store::TextPair());
    author_ = {sender.first, sender.second};
    subject_ = current->GetSubject().value_or("");
  }

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnCommand(kKillArticle, &KillDialog::OnKillArticle),
                                    OnCommand(kRemoveArticle, &KillDialog::OnRemoveArticle),
                                    OnCommand(kKillThread, &KillDialog::OnKillThread),
                                    OnCommand(kKillAuthor, &KillDialog::OnKillAuthor),
                                    OnCommand(kKillSubject, &KillDialog::OnKillSubject),
                                    OnCommand(kCustomRule, &KillDialog::OnCustomRule),
                                    OnCommand(kReviewRules, &KillDialog::OnReviewRules),
                                }};
    return map;
  }

 private:
  // A button is enabled as soon as one item passes its test, so a mixed selection leaves it on and
  // the handlers have to filter the items again.
  bool OnInitDialog() override {
    XModalDialog::OnInitDialog();
    SetDlgItemText(m_hWnd, kAuthorText,
                   LoadString(text::kKillAuthorText) + DecodeNames(message::FormatMailbox(author_)));
    SetDlgItemText(m_hWnd, kSubjectText, LoadString(text::kKillSubjectText) + subject_);
    ::EnableWindow(GetDlgItem(kKillArticle), std::ranges::any_of(items_, CanBeKilled));
    ::EnableWindow(GetDlgItem(kRemoveArticle), std::ranges::any_of(items_, CanBeRemoved));
    ::EnableWindow(GetDlgItem(kKillThread), std::ranges::any_of(items_, CanBeKilled));
    ::EnableWindow(GetDlgItem(kKillAuthor), !author_.address.empty());
    ::EnableWindow(GetDlgItem(kKillSubject), !subject_.empty());
    return true;
  }

  // ---- Articles

  bool Confirm(unsigned title, unsigned question, std::size_t count) {
    // Only a plain yes counts; any other way of closing the question means no.
    return uikit::AlertAskId(m_hWnd, title, core::FormatRes(question, count)) == IDYES;
  }

  // EndDialog only marks the modal loop to end, so a caller's code after Apply still runs.
  void Apply(unsigned title, const std::vector<ItemNode*>& items, const std::function<bool(ItemNode&)>& change) {
    ChangeArticles(list_, title, items, change);
    EndDialog(IDOK);
  }

  void OnKillArticle() {
    // The question counts what is left after filtering: of five selected articles with two already
    // killed, it names three. A single article is killed without asking.
    const std::vector<ItemNode*> items = Only(items_, CanBeKilled);
    if (items.size() < 2 || Confirm(text::kKillArticleTitle, text::kKillArticlesQuestion, items.size()))
      Apply(text::kKillingArticles, items, KillArticle);
  }

  void OnRemoveArticle() {
    // Kept articles drop out here, so they survive even when selected along with others.
    const std::vector<ItemNode*> items = Only(items_, CanBeRemoved);
    if (items.size() >= 2 && !Confirm(text::kRemoveArticleTitle, text::kRemoveArticlesQuestion, items.size())) return;
    Apply(text::kRemovingArticles, items, &ItemNode::Remove);
    // Threads are rebuilt once, after all the removals, as these can take articles out of the
    // middle of a thread.
    list_.Rethread();
  }

  void OnKillThread() {
    // Works on whole threads, whichever of their articles were selected.
    const std::vector<ItemNode*> heads = HeadsOf(items_);
    std::size_t count = 0;
    // Counts the articles in the threads that can still be killed, not the selected ones: one
    // selected article in a thread with four such articles makes 4.
    for (const ItemNode* head : heads) count += std::ranges::count_if(head->thread->items(), CanBeKilled);
    const unsigned question = count == 1 ? text::kKillOneThreadQuestion : text::kKillThreadsQuestion;
    // Unlike for single articles, a count of 1 is asked about too, as the effect reaches beyond
    // the selection. With a count of 0 there is no question, but the threads are still killed.
    if (count > 0 && !Confirm(text::kKillThreadTitle, question, count)) return;
    // One ChangeFile call spans all the threads, instead of one for each.
    list_.ChangeFile(
        [&] { ApplyToArticles(text::kKillingThreads, heads, [](ItemNode& head) { return head.thread->Kill(); }); });
    EndDialog(IDOK);
  }

  // ---- Rules. The dialog stays when they couldn't be stored.

  void AddRule(const std::optional<KillRule>& rule) {
    // No rule could be made if `rule` is empty; the dialog then stays open, and nothing is stored.
    if (rule && rules_.Add(*rule)) EndDialog(IDOK);
  }
  void OnKillAuthor() { AddRule(RuleAgainstAuthor(list_.id(), author_)); }
  void OnKillSubject() { AddRule(RuleAgainstSubject(list_.id(), subject_)); }

  void OnCustomRule() {
    KillRuleEditor editor(m_hWnd, {.group = list_.id(), .kind = KillRule::kExpression});
    // Cancelling the editor closes this dialog as well. The test order matters: Add runs only
    // after OK, when the editor's rule is valid.
    if (editor.DoModal() != IDOK || rules_.Add(editor.rule())) EndDialog(IDOK);
  }

  void OnReviewRules() {
    // Nullopt is a failed load, not an empty list. Going on with an empty list instead would let
    // OK wipe out the group's rules.
    const std::optional<store::KillRules::List> stored = rules_.Load();
    if (!stored) return;
    KillRulesDialog dialog(m_hWnd, list_.id(), *stored);
    // Save puts the dialog's whole list in place of the group's rules, so removals and a new order
    // are stored too.
    if (dialog.DoModal() != IDOK || rules_.Save(dialog.rules())) EndDialog(IDOK);
  }

  ItemList& list_;
  const std::vector<ItemNode*> items_;
  message::NamedAddress author_;
  std::string subject_;
  // Its initializer reads list_, so it must stay declared after it: members are initialized in
  // order of declaration.
  GroupKillRules rules_{*GetApp().installation().news, GetApp().files().kill_rules(), list_.id()};
};

}  // namespace

// Returns once the dialog has closed. If the right is refused, no dialog opens and nothing
// changes.
void KillArticles(HWND owner, ItemList& list, const std::vector<ItemNode*>& items, const ItemNode* current) {
  const ListOperation running;  // The list isn't loaded anew meanwhile.
  if (core::GetUserRights().Check(core::kKillArticles, text::kKillArticlesTitle))
    KillDialog(owner, list, items, current).DoModal();
}

}  // namespace mailapp
