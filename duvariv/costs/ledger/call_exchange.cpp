/*
 * Writes call records as rows of a CSV file and reads such rows back. ImportCallRecords has
 * ReadFile turn the whole file into records through ParseRow, reports the counts and only then
 * looks up the carriers; ExportCallRecords sends each record through FormatRow and reports once
 * the file is finished. Carriers travel by name, since an id means something only within its own
 * table. FormatRow and ParseRow have to agree on the columns and the words.
 */
#include "duvariv/costs/ledger/call_exchange.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/file/csv_file.h"
#include "core/file/saved_file.h"
#include "duvariv/costs/ledger/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

using Fields = std::vector<std::string>;
using State = CallRecord::State;

// The order is that of the columns. FormatRow fills the dates as runs of neighbours, so day to
// second and first day to first year must stay together. The last five columns are empty for a
// call.
enum Field {
  kDay,
  kMonth,
  kYear,
  kHour,
  kMinute,
  kSecond,
  kNumber,
  kDuration,
  kCost,
  kCarrier,
  kSeat,
  kState,
  kKind,
  kFirstDay,
  kFirstMonth,
  kFirstYear,
  kBound,
  kFieldCount,
};

// In the order of the states. The second word is the one that the window shows, and is only read.
constexpr unsigned kStateWords[][2] = {{text::kDialedWord, text::kShownDialledWord},
                                       {text::kIncompleteWord, text::kShownIncompleteWord},
                                       {text::kCompletedWord, text::kShownCompletedWord},
                                       {text::kNoChargeWord, text::kShownNoChargeWord}};

bool IsWord(std::string_view field, unsigned word) { return EqualsNoCase(field, LoadString(word)); }

// ---- Rows

State ParseState(std::string_view field) {
  // The index in the table is the value of the state. An empty or unknown word gives kClosed, and
  // FormatRow leaves the field empty for a state without a word.
  for (std::size_t state = 0; state < std::size(kStateWords); ++state)
    if (IsWord(field, kStateWords[state][0]) || IsWord(field, kStateWords[state][1])) return static_cast<State>(state);
  return State::kClosed;
}

// An empty field is a valid row without a cost, while no result makes the row invalid.
std::optional<double> ParseCost(std::string_view field) {
  if (field.empty()) return kNoCost;
  // from_chars doesn't accept a plus sign. It does accept "inf" and "nan", which is why the result
  // must be finite.
  if (field.starts_with('+')) field.remove_prefix(1);
  double cost = 0;
  const auto result = std::from_chars(field.data(), field.data() + field.size(), cost);
  return result.ec == std::errc() && std::isfinite(cost) && cost >= 0 ? std::optional(cost) : std::nullopt;
}

// All but the carrier.
std::optional<CallRecord> ParseRow(const Fields& fields) {
  constexpr int kLastSeat = 255;
  const auto number = [&](Field field) { return static_cast<std::int32_t>(ParseNumber(fields[field])); };
  const std::optional<double> cost = ParseCost(fields[kCost]);
  if (!cost || number(kDuration) < 0 || number(kSeat) < 1 || number(kSeat) > kLastSeat) return std::nullopt;
  // The rows hold local times without their zone. With zone 0 the record shows the same clock time
  // again: a call at 9:00 with a zone of 3600 is written as 10:00 and read as 10:00 with zone 0.
  CallRecord record{.start_zone = 0,
                    .duration = number(kDuration),
                    .cost = *cost,
                    .seat = static_cast<std::uint16_t>(number(kSeat)),
                    .number = fields[kNumber]};
  if (fields[kKind].empty()) {
    record.start = TimeValue::FromFields(number(kYear), number(kMonth), number(kDay), number(kHour), number(kMinute),
                                         number(kSecond));
    record.state = ParseState(fields[kState]);
  } else {
    // A summary covers its last day to the end, so its start becomes 23:59:59, which is 86399
    // seconds after midnight. The row's own hour, minute and second aren't used.
    record.start = TimeValue::FromFields(number(kYear), number(kMonth), number(kDay), 0, 0, 0) + (kSecondsPerDay - 1);
    record.period_start = TimeValue::FromFields(number(kFirstYear), number(kFirstMonth), number(kFirstDay), 0, 0, 0);
    // FormatRow writes one word for all kinds of summary, so a summary that was made here also
    // comes back as an imported one.
    record.kind = CallRecord::Kind::kImportedSummary;
    record.state = fields[kBound].empty() ? State::kCostedSummary : State::kPartlyCostedSummary;
    // Any text in the bound column has set the partly costed state above, but only the proper word
    // is accepted; another one makes the whole row invalid.
    if (!IsWord(fields[kKind], text::kSummaryWord) || !record.period_start.IsSet() ||
        !(fields[kBound].empty() || IsWord(fields[kBound], text::kMinimumWord)))
      return std::nullopt;
  }
  return record.start.IsSet() ? std::optional(std::move(record)) : std::nullopt;
}

Fields FormatRow(const CallRecord& record, const CarrierTable& carriers) {
  Fields fields(kFieldCount);
  // Writes the numbers into neighbouring columns, beginning at field.
  const auto put = [&](int field, std::initializer_list<int> numbers) {
    for (const int number : numbers) fields[field++] = std::to_string(number);
  };
  const DateFields start = record.LocalStart().Split().value_or(DateFields());
  put(kDay, {start.day, start.month, start.year, start.hour, start.minute, start.second});
  fields[kNumber] = record.number;
  put(kDuration, {record.duration});
  // One decimal is kept, so 12.34 is written as 12.3. Without a cost the field stays empty, which
  // ParseCost turns back into kNoCost.
  if (record.HasCost()) fields[kCost] = FormatStr("%1!#.1f!", record.cost);
  fields[kCarrier] = carriers.NameOf(record.carrier);
  put(kSeat, {record.seat});
  if (record.IsCall()) {
    // Only the first four states have words; the check keeps the others from reading past the
    // table.
    if (const auto state = static_cast<std::size_t>(record.state); state < std::size(kStateWords))
      fields[kState] = LoadString(kStateWords[state][0]);
    return fields;
  }
  const DateFields first = record.LocalPeriodStart().Split().value_or(DateFields());
  fields[kKind] = LoadString(text::kSummaryWord);
  put(kFirstDay, {first.day, first.month, first.year});
  if (record.state == State::kPartlyCostedSummary) fields[kBound] = LoadString(text::kMinimumWord);
  return fields;
}

// ---- What the user sees

class RowProgress {
 public:
  RowProgress(unsigned title, unsigned count_text)
      : count_text_(count_text), box_(GetPrompts().ShowProgress(LoadString(title), FormatRes(count_text, 0))) {}

  // Serving the windows takes longer than a row does, so it isn't done for each.
  bool IsCancelledAt(std::size_t count) {
    constexpr std::size_t kRowsPerLook = 64;
    // Looks at the first row, the 65th, the 129th and so on, so a cancellation can go unnoticed
    // for some rows. rows_ counts the calls of this method, while the number shown is the caller's
    // and leaves out invalid rows during an import.
    if (rows_++ % kRowsPerLook) return false;
    box_->SetText(FormatRes(count_text_, count));
    return box_->IsCancelled();
  }

 private:
  const unsigned count_text_;
  const std::unique_ptr<Progress> box_;
  std::size_t rows_ = 0;
};

struct Counted {
  std::string operator()(std::size_t count) const { return FormatRes(count == 1 ? one : many, count); }
  unsigned one, many;
};

Alert Report(unsigned title, std::span<const CallRecord> records, Counted calls_text, Counted summaries_text) {
  const std::size_t calls = std::ranges::count_if(records, &CallRecord::IsCall), summaries = records.size() - calls;
  Alert report{.icon = Alert::Icon::kInformation, .title = LoadString(title)};
  // With no records at all this still gives a line, for 0 calls, so the report is never blank.
  if (calls || !summaries) report.lines.push_back(calls_text(calls));
  if (summaries) report.lines.push_back(summaries_text(summaries));
  return report;
}

// ---- Files

struct ReadRows {
  std::vector<CallRecord> records;
  // Kept as names until the whole file is read, so that an import which fails or is cancelled adds
  // nothing to the carrier table.
  std::vector<std::string> carriers;  // one for each record
  std::size_t invalid = 0;
};

std::optional<ReadRows> ReadFile(std::string_view path) {
  CsvFile file;
  if (!file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING)) return std::nullopt;
  RowProgress progress(text::kImportingTitle, text::kImportProgress);
  ReadRows read;
  Fields fields;
  XFile::LineResult result;
  while ((result = file.ReadRow(fields)) == XFile::LineResult::kLine) {
    // Short rows are filled up with empty fields and long ones cut, so ParseRow can index each
    // column without checking.
    fields.resize(kFieldCount);
    if (std::optional<CallRecord> record = ParseRow(fields)) {
      read.records.push_back(std::move(*record));
      // Moved only after ParseRow has read the row. The two lists must grow together, as they are
      // matched by index later.
      read.carriers.push_back(std::move(fields[kCarrier]));
    } else {
      ++read.invalid;
    }
    if (progress.IsCancelledAt(read.records.size())) return std::nullopt;
  }
  // A read error ends the loop as well, and then the rows read so far are dropped.
  return result == XFile::LineResult::kEnd && file.Close() ? std::optional(std::move(read)) : std::nullopt;
}

bool WriteFile(std::string_view path, std::span<const CallRecord> records, const CarrierTable& carriers) {
  CsvFile file;
  SavedFile saved(file);
  if (!saved.Open(std::string(path), SaveMode::kReplace)) return false;
  RowProgress progress(text::kExportingTitle, text::kExportProgress);
  std::size_t count = 0;
  // A failed write or a cancellation returns before Finish, which is reached only when all rows
  // are written.
  for (const CallRecord& record : records)
    if (!file.WriteRow(FormatRow(record, carriers)) || progress.IsCancelledAt(++count)) return false;
  return saved.Finish();
}

}  // namespace

std::vector<CallRecord> ImportCallRecords(std::string_view path, CarrierTable& carriers) {
  std::optional<ReadRows> read = ReadFile(path);
  // The caller gets an empty list for a failure, a cancellation and a file without valid rows
  // alike; only the last of these shows the report.
  if (!read) return {};
  Alert report = Report(text::kImportedTitle, read->records, {text::kCallImported, text::kCallsImported},
                        {text::kSummaryImported, text::kSummariesImported});
  if (read->invalid) report.lines.push_back(Counted{text::kRowIgnored, text::kRowsIgnored}(read->invalid));
  GetPrompts().Show(report);
  // FindOrAdd turns the names of the free and the unknown carrier back into their fixed ids and
  // adds other new names to the caller's table.
  for (std::size_t i = 0; i < read->records.size(); ++i)
    read->records[i].carrier = carriers.FindOrAdd(read->carriers[i]);
  // A member of a local object isn't moved by a plain return, so without the move all records
  // would be copied.
  return std::move(read->records);
}

bool ExportCallRecords(std::string_view path, std::span<const CallRecord> records, const CarrierTable& carriers) {
  if (!WriteFile(path, records, carriers)) return false;
  GetPrompts().Show(Report(text::kExportedTitle, records, {text::kCallExported, text::kCallsExported},
                           {text::kSummaryExported, text::kSummariesExported}));
  return true;
}

}  // namespace duvariv
