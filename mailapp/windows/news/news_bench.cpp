// Very large newsgroups, and the list of all groups of a large server.
#include <benchmark/benchmark.h>

#include "mailapp/windows/news/group/article_actions.h"
#include "mailapp/windows/news/news_session.h"
#include "mailapp/windows/news/subscriptions/newsgroup_pick_dialog.h"
#include "mailapp/windows/news/testing/news_fixture.h"

namespace mailapp {
namespace {

// Fill turns the shape into references and subjects. With kThreadsOfTen, articles 0 to 9 form one
// chain and article 10, which has no reference, starts the next. kOneChain leaves only article 0
// without a reference, and kOneSubject sets no references at all.
enum Shape { kThreadsOfTen, kOneChain, kOneSubject };

class FullStand : public NewsFixture {
 public:
  using Action = void (FullStand::*)(benchmark::State&);

  // The stand is built and filled before the loop, so that work isn't timed. After SkipWithError
  // the function has to return, because the loop must not run on a stand that isn't there.
  static void Measure(benchmark::State& state, Shape shape, Action action) {
    FullStand news;
    if (!news.Start() || !news.OpenStand()) return state.SkipWithError("The stand did not open.");
    news.Fill(int(state.range(0)), shape);
    news.PressKey('N', MK_CONTROL);
    // Expanding gives the replies rows of their own, so FindRow and PaintScreen range over them as
    // well.
    news.RunCommand(command::kExpandAllThreads);
    for (auto _ : state) (news.*action)(state);
  }

  static void PickFrom(benchmark::State& state) {
    FullStand news;
    if (!news.Start() || !StoreGroups(state.range(0))) return state.SkipWithError("The groups could not be stored.");
    for (auto _ : state) {
      // DoModal returns only when the dialog has ended, so Cancel has to be pressed in advance.
      // Pressed afterwards, it would come too late to end the dialog.
      Press(IDCANCEL);
      NewsgroupPickDialog(NewsgroupPickDialog::kSubscription, GetApp().main_window(), {}).DoModal();
    }
  }

  void Load(benchmark::State& state) {
    // The stand's own lists stay out of this. A second NewsLists on the same installation and
    // scores is made in each round, so that UpdateNow has the reading to do again.
    NewsLists others(GetApp().installation(), GetNewsLists().scores());
    store::NewsGroup group;
    if (base().FindGroup("alt.test", group) != store::Found::kFound || !others.OpenList(group)->UpdateNow())
      state.SkipWithError("The group could not be read.");
  }
  void FindRow(benchmark::State&) { benchmark::DoNotOptimize(view().list()->ItemAtRow(NextRow())); }
  void PaintScreen(benchmark::State&) {
    view().ScrollToRow(NextRow());
    // UpdateWindow paints at once. Without it the painting would wait for the message loop and
    // escape the clock.
    view().UpdateWindow();
  }
  void MarkAllRead(benchmark::State& state) {
    if (!view().list()->MarkAllRead()) state.SkipWithError("The marks could not be stored.");
  }
  void KeepAll(benchmark::State&) {
    ItemList& list = *view().list();
    std::vector<ItemNode*> items;
    for (ItemNode* item = list.NextArticle(nullptr); item; item = list.NextArticle(item)) items.push_back(item);
    // The flag flips with each run, true first and then false, so the second run has marks to
    // change too.
    KeepArticles(list, items, is_kept_ = !is_kept_);
  }

 private:
  void TestBody() override {}
  // The long stride scatters the rows instead of visiting neighbours. With 100000 rows it gives
  // 7919, 15838 and so on to 95028, then wraps to 2947. There must be at least one row, as the
  // remainder divides by their number.
  int NextRow() { return row_ = (row_ + 7919) % view().row_count(); }

  static bool StoreGroups(std::int64_t count) {
    core::FileTransaction transaction({&base()});
    // Names that agree in their first ten letters are read together. Here these are a 25th of all.
    for (std::int64_t i = 0; i < count; i++) {
      // Number 27 becomes "alt.2.group.27". With 50000 groups, 2000 of them share each beginning.
      const std::string name = "alt." + std::to_string(i % 25) + ".group." + std::to_string(i);
      if (!base().StoreGroup({.name = name, .servers = 1})) return false;
    }
    return transaction.Commit();
  }

  void Fill(int count, Shape shape) {
    std::vector<TestArticle> articles;
    for (int i = 0; i < count; i++) {
      TestArticle& article = articles.emplace_back(TestArticle{.id = std::to_string(i), .minute = i});
      if (shape == kOneSubject)
        article.subject = i ? "Re: The same" : "The same";
      else if (shape == kOneChain ? i : i % 10)
        article.references = {std::to_string(i - 1)};
    }
    File(articles);
  }

  int row_ = 0;
  bool is_kept_ = false;
};

void Group(benchmark::State& state, Shape shape, FullStand::Action action) { FullStand::Measure(state, shape, action); }
// Real time counts waiting for the disk too, which processor time would leave out.
void Timed(benchmark::internal::Benchmark* run) { run->UseRealTime()->Unit(benchmark::kMillisecond); }
void Large(benchmark::internal::Benchmark* run) { Timed(run->Arg(2000)->Arg(100000)); }
void Odd(benchmark::internal::Benchmark* run) { Timed(run->Arg(2000)->Arg(20000)); }

BENCHMARK_CAPTURE(Group, Load, kThreadsOfTen, &FullStand::Load)
    ->Name("reading, threading and sorting # articles")
    ->Apply(Large)
    ->Iterations(3);
BENCHMARK_CAPTURE(Group, LoadOneChain, kOneChain, &FullStand::Load)
    ->Name("the same for one chain of # replies")
    ->Apply(Odd)
    ->Iterations(3);
BENCHMARK_CAPTURE(Group, LoadOneSubject, kOneSubject, &FullStand::Load)
    ->Name("the same for # articles on one subject")
    ->Apply(Odd)
    ->Iterations(3);
BENCHMARK_CAPTURE(Group, FindRow, kThreadsOfTen, &FullStand::FindRow)
    ->Name("finding a row among # articles")
    ->Apply(Large)
    ->Iterations(10000);
BENCHMARK_CAPTURE(Group, PaintScreen, kThreadsOfTen, &FullStand::PaintScreen)
    ->Name("painting a screen of # articles")
    ->Apply(Large)
    ->Iterations(200);
BENCHMARK_CAPTURE(Group, PaintOneSubject, kOneSubject, &FullStand::PaintScreen)
    ->Name("the same on one subject, with # articles")
    ->Apply(Odd)
    ->Iterations(20);
// One round only, since a second would find the articles already read.
BENCHMARK_CAPTURE(Group, MarkAllRead, kThreadsOfTen, &FullStand::MarkAllRead)
    ->Name("\"Mark all as read\" on # articles")
    ->Apply(Large)
    ->Iterations(1);
// The two rounds are a pair: the first keeps the articles and the second releases them.
BENCHMARK_CAPTURE(Group, KeepAll, kThreadsOfTen, &FullStand::KeepAll)
    ->Name("\"Keep\" on # articles")
    ->Apply(Timed)
    ->Arg(10000)
    ->Iterations(2);
BENCHMARK(FullStand::PickFrom)
    ->Name("choosing from # newsgroups: the dialog opens")
    ->Apply(Timed)
    ->Arg(2000)
    ->Arg(50000)
    ->Iterations(5);

}  // namespace
}  // namespace mailapp
