// The address book with 10,000 persons.
#include <benchmark/benchmark.h>

#include "mailapp/admin/addresses/addr_book_view.h"
#include "mailapp/admin/addresses/book_access.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/shell/testing/application_fixture.h"
#include "message/header/message_header.h"
#include "store/addresses/address_csv.h"

namespace mailapp {
namespace {

constexpr unsigned kPersons = 10'000;

// The letter cycles through the alphabet and the number is scattered: person 1 is "Bnn 7919" and
// person 2 is "Cnn 5831", as 15838 - 10007 = 5831. Since 10007 is prime and larger than kPersons,
// no number occurs twice, so all names differ and the rows don't arrive sorted.
std::string NameOf(unsigned person) {
  return char('A' + person % 26) + ("nn " + std::to_string(person * 7919 % 10007));
}
std::string AddressOf(unsigned person) { return "p" + std::to_string(person) + "@example.org"; }

// An application fixture that a benchmark creates as a plain object. The using-declarations make
// the inherited helpers callable from outside.
class LargeBook : public ApplicationFixture {
 public:
  using ApplicationFixture::RunCommand;
  using ApplicationFixture::Settle;

  bool Prepare() {
    std::string rows;
    for (unsigned person = 0; person < kPersons; ++person) rows += NameOf(person) + "," + AddressOf(person) + ",\n";
    folder.Write("book.csv", rows);
    return Start();
  }
  bool Import() {
    const auto counts = store::ImportAddresses(GetAddressBook(), folder.Path("book.csv"));
    // Counts as done only if all 10,000 rows were added; a row that was skipped or merged makes it
    // fail.
    return counts && counts->added == kPersons;
  }
  bool Fill(benchmark::State& state) {
    if (!Prepare() || !Import()) state.SkipWithError("The book could not be filled.");
    return !state.error_occurred();
  }

 private:
  // Overrides the pure virtual function of testing::Test, without which no LargeBook could be
  // created.
  void TestBody() override {}
};

void ImportAddressBook(benchmark::State& state) {
  LargeBook book;
  if (!book.Prepare()) return state.SkipWithError("The program did not start.");
  // Runs once, because a second import into the same book would meet the addresses of the first.
  // Starting the program and writing the rows stay outside the measured loop.
  for (auto _ : state)
    if (!book.Import()) state.SkipWithError("The import failed.");
}
BENCHMARK(ImportAddressBook)->Name("importing 10,000 persons from comma-separated rows")->Iterations(1)->UseRealTime();

void OpenAddressWindow(benchmark::State& state) {
  LargeBook book;
  if (!book.Fill(state)) return;
  // Measured once, since nothing closes the window again and a second command would find it open.
  for (auto _ : state) book.RunCommand(command::kAddressBook);
}
BENCHMARK(OpenAddressWindow)->Name("opening the address book with them")->Iterations(1)->UseRealTime();

void OpenAddressPicker(benchmark::State& state) {
  LargeBook book;
  if (!book.Fill(state)) return;
  for (auto _ : state) {
    // Has to be queued first: PickAddresses returns only when its dialog closes, and this cancels
    // the dialog once it is idle. The time therefore includes opening and closing.
    testkit::WhenIdle([] { PostMessage(GetActiveWindow(), WM_COMMAND, IDCANCEL, 0); });
    PickAddresses(GetApp().main_window());
  }
}
BENCHMARK(OpenAddressPicker)->Name("choosing recipients from them: the dialog opens")->Iterations(10)->UseRealTime();

void FollowTypedName(benchmark::State& state) {
  LargeBook book;
  if (!book.Fill(state)) return;
  book.RunCommand(command::kAddressBook);
  const HWND find = AddressBookDoc()->frame()->GetActiveView()->GetDlgItem(AddressListBox::kFind);
  unsigned person = 0;
  for (auto _ : state) {
    // Each round types another name that exists, beginning with person 37, "Lnn 2800". After 200
    // rounds the number is 7400, still below kPersons.
    SetWindowText(find, NameOf(person += 37));
    book.Settle();
  }
}
BENCHMARK(FollowTypedName)->Name("following a name that is typed")->Iterations(200)->UseRealTime();

void ExpandFiveRecipients(benchmark::State& state) {
  LargeBook book;
  if (!book.Fill(state)) return;
  message::MessageHeader header;
  // All five are in the book, spread from its beginning to its end.
  for (unsigned person : {1, 2000, 4000, 6000, 9999}) header.to.push_back({"", AddressOf(person)});
  for (auto _ : state)
    benchmark::DoNotOptimize(GetAddressBook().ExpandRecipients(header, store::AddressBook::Learn::kNobody));
}
BENCHMARK(ExpandFiveRecipients)->Name("finding five known recipients")->Iterations(10'000)->UseRealTime();

}  // namespace
}  // namespace mailapp
