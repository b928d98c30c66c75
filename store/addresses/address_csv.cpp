#include "store/addresses/address_csv.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "core/base/text.h"
#include "core/file/csv_file.h"
#include "core/file/saved_file.h"
#include "core/records/file_transaction.h"
#include "platform/base/host_text.h"
#include "store/addresses/address_book_file.h"
#include "store/records/name_hash.h"

namespace store {
namespace {

enum Column { kName, kAddresses, kNotes, kOrigin, kColumns };
using Row = std::vector<std::string>;

constexpr char kAutomatic[] = "automatic";  // The program has added the person by itself.

std::string ScreenText(std::string_view field) {
  if (!IsUtf8(field)) return std::string(field);
  std::string text;
  while (!field.empty()) {
    std::size_t length = 1;
    while (length < field.size() && (field[length] & 0xC0) == 0x80) ++length;
    std::string character;
    text += Windows1252FromUtf8(field.substr(0, length), &character) ? character : "?";
    field.remove_prefix(length);
  }
  return text;
}

// At the commas that stand outside quotes.
std::vector<std::string> SplitAddresses(std::string_view field) {
  std::vector<std::string> texts(1);
  bool is_quoted = false, is_escaped = false;
  for (char c : field) {
    if (c == '"' && !is_escaped) is_quoted = !is_quoted;
    is_escaped = c == '\\' && !is_escaped;
    if (c == ',' && !is_quoted)
      texts.emplace_back();
    else
      texts.back() += c;
  }
  return texts;
}

// Spreadsheets write it in front of the first field, which may begin with a quote.
bool SkipByteOrderMark(CsvFile& file) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  const std::optional<std::uint32_t> length = file.GetLength();
  std::string start(std::min<std::size_t>(length.value_or(0), kByteOrderMark.size()), '\0');
  if (!length || !file.Read(start.data(), static_cast<std::uint32_t>(start.size()))) return false;
  if (start != kByteOrderMark) file.SetPosition(0);
  return true;
}

// An export that was added to an older one has the same persons again, as they were later. The first row of an address
// counts.
void PutOutdatedLast(std::vector<Row>& rows) {
  std::vector<Row> newest, outdated;
  std::set<std::string> seen;
  for (Row& row : rows | std::views::reverse) {
    const std::string address = row.size() > kAddresses ? FoldCase(SplitAddresses(row[kAddresses]).front()) : "";
    (address.empty() || seen.insert(address).second ? newest : outdated).push_back(std::move(row));
  }
  std::ranges::reverse(newest);
  rows = std::move(newest);
  std::ranges::move(outdated, std::back_inserter(rows));
}

std::optional<std::vector<Row>> ReadRows(const std::string& path) {
  CsvFile file;
  if (!file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING) || !SkipByteOrderMark(file)) return std::nullopt;
  std::vector<Row> rows;
  Row row;
  XFile::LineResult result;
  while ((result = file.ReadRow(row)) == XFile::LineResult::kLine) {
    if (row.empty()) continue;
    for (std::string& field : row) field = ScreenText(field);
    rows.push_back(row);
  }
  if (!file.Close() || result != XFile::LineResult::kEnd) return std::nullopt;
  PutOutdatedLast(rows);
  return rows;
}

// Who was in the book before the file came.
class FormerPersons {
 public:
  [[nodiscard]] bool Read(AddressBookFile& book) {
    return book.VisitPersons([this](const Person& person) {
      if (person.addresses.empty()) known_.insert(FoldCase(person.name));
      if (!person.is_automatic) made_.insert(FoldCase(person.name));
    });
  }
  // Whether a user has made a person of that name.
  bool HasMade(std::string_view name) const { return made_.contains(FoldCase(name)); }
  // For one without an address, such as a plumber with a phone number in the notes. Nothing but the name tells whether
  // the book has him already; two rows of the same name may still be two persons.
  bool IsNew(const Person& person) {
    const std::string name = FoldCase(person.name);
    return !known_.contains(name) && known_.insert(name + '\n' + person.notes).second;
  }

 private:
  std::set<std::string> known_, made_;
};

Row RowOf(const Person& person) {
  std::string addresses;
  for (const Person::Address& address : person.addresses) addresses += (addresses.empty() ? "" : ", ") + address.text;
  Row row{Utf8FromWindows1252(person.name), Utf8FromWindows1252(addresses), Utf8FromWindows1252(person.notes)};
  if (person.is_automatic) row.emplace_back(kAutomatic);
  return row;
}

bool HasVisibleText(std::string_view text) {
  return std::ranges::any_of(text, [](char c) { return static_cast<unsigned char>(c) > ' '; });
}

bool ImportRow(AddressBookFile& book, Row row, FormerPersons& former, ImportedAddresses& counts) {
  // Other programs write more columns, and have the addresses further behind.
  const bool has_own_columns = row.size() > kAddresses && row.size() <= kColumns;
  row.resize(kColumns);
  Person person{.name = row[kName], .notes = row[kNotes]};
  if (has_own_columns && row[kAddresses].empty() && HasVisibleText(person.name)) {
    const bool is_new = former.IsNew(person);
    ++(is_new ? counts.added : counts.known);
    return !is_new || book.WritePerson(person).outcome == AddressBookFile::Written::kDone;
  }
  for (const std::string& text : SplitAddresses(row[kAddresses])) {
    const std::optional<std::string> address = ParseBookAddress(Trim(text));
    if (!address || person.addresses.size() == Person::kMostAddresses) {
      ++counts.invalid;
      continue;
    }
    AddressEntry known;
    const Found found = book.FindAddress(*address, known);
    if (found == Found::kFailed) return false;
    if (found == Found::kFound)
      ++counts.known;
    else
      person.addresses.push_back({*address});
  }
  if (person.addresses.empty()) return true;
  // The beginning of a name must go on meaning whom the user has made, and not a namesake from the file.
  person.is_automatic = row[kOrigin] == kAutomatic || former.HasMade(person.name);
  ++counts.added;
  return book.WritePerson(person).outcome == AddressBookFile::Written::kDone;
}

}  // namespace

std::optional<unsigned> ExportAddresses(AddressBookFile& book, const std::string& path, bool append) {
  std::vector<Person> persons;
  const bool is_read = book.VisitPersons([&](const Person& person) { persons.push_back(person); });
  // Of those whom the program has added, the beginning of a name means the one who came first.
  std::ranges::stable_sort(persons, {}, [](const Person& person) { return person.is_automatic ? person.number : 0; });
  CsvFile file;
  SavedFile saved(file);
  if (!is_read || !saved.Open(path, append ? SaveMode::kAppend : SaveMode::kReplace)) return std::nullopt;
  if (append) file.SetPosition(XFile::kEnd);
  for (const Person& person : persons)
    if (!file.WriteRow(RowOf(person))) return std::nullopt;
  return saved.Finish() ? std::optional(static_cast<unsigned>(persons.size())) : std::nullopt;
}

std::optional<ImportedAddresses> ImportAddresses(AddressBookFile& book, const std::string& path) {
  const std::optional<std::vector<Row>> rows = ReadRows(path);
  if (!rows) return std::nullopt;
  ImportedAddresses counts;
  FormerPersons former;
  FileTransaction change({&book});
  if (!change || !former.Read(book)) return std::nullopt;
  for (const Row& row : *rows)
    if (!ImportRow(book, row, former, counts)) return std::nullopt;
  return change.Commit() ? std::optional(counts) : std::nullopt;
}

}  // namespace store
