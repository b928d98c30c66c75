#include "store/addresses/address_csv.h"

#include "core/base/text.h"
#include "core/file/csv_file.h"
#include "core/file/saved_file.h"
#include "core/records/file_transaction.h"
#include "platform/base/host_text.h"
#include "store/addresses/address_book_file.h"

namespace store {
namespace {

enum Column { kName, kAddresses, kNotes, kColumns };
using Row = std::vector<std::string>;

std::string ScreenText(std::string_view field) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (field.starts_with(kByteOrderMark)) field.remove_prefix(kByteOrderMark.size());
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

std::optional<std::vector<Row>> ReadRows(const std::string& path) {
  CsvFile file;
  if (!file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING)) return std::nullopt;
  std::vector<Row> rows;
  Row row;
  XFile::LineResult result;
  while ((result = file.ReadRow(row)) == XFile::LineResult::kLine) {
    if (row.empty()) continue;
    row.resize(kColumns);
    for (std::string& field : row) field = ScreenText(field);
    rows.push_back(row);
  }
  return file.Close() && result == XFile::LineResult::kEnd ? std::optional(std::move(rows)) : std::nullopt;
}

bool ImportRow(AddressBookFile& book, const Row& row, ImportedAddresses& counts) {
  Person person{.name = row[kName], .notes = row[kNotes]};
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
  ++counts.added;
  return book.WritePerson(person).outcome == AddressBookFile::Written::kDone;
}

}  // namespace

std::optional<unsigned> ExportAddresses(AddressBookFile& book, const std::string& path, bool append) {
  std::vector<Row> rows;
  const bool is_read = book.VisitPersons([&](const Person& person) {
    std::string addresses;
    for (const Person::Address& address : person.addresses) addresses += (addresses.empty() ? "" : ", ") + address.text;
    rows.push_back(
        {Utf8FromWindows1252(person.name), Utf8FromWindows1252(addresses), Utf8FromWindows1252(person.notes)});
  });
  CsvFile file;
  SavedFile saved(file);
  if (!is_read || !saved.Open(path, append ? SaveMode::kAppend : SaveMode::kReplace)) return std::nullopt;
  if (append) file.SetPosition(XFile::kEnd);
  for (const Row& row : rows)
    if (!file.WriteRow(row)) return std::nullopt;
  return saved.Finish() ? std::optional(static_cast<unsigned>(rows.size())) : std::nullopt;
}

std::optional<ImportedAddresses> ImportAddresses(AddressBookFile& book, const std::string& path) {
  const std::optional<std::vector<Row>> rows = ReadRows(path);
  if (!rows) return std::nullopt;
  ImportedAddresses counts;
  FileTransaction change({&book});
  if (!change) return std::nullopt;
  for (const Row& row : *rows)
    if (!ImportRow(book, row, counts)) return std::nullopt;
  return change.Commit() ? std::optional(counts) : std::nullopt;
}

}  // namespace store
