/*
 * Turns the lines of a stored message into a mailbox entry, a news batch entry or bare text, and
 * hands them to a sink in portions. Both formats begin with something taken from the text itself,
 * the sender or the byte count, so the same reader passes twice over the same range of lines. A
 * sink made from an ExportFile puts each portion at the end of that file.
 */
#include "items/transfer/message_writer.h"

#include "message/body/chunk_reader.h"

namespace items {

namespace {

constexpr std::string_view kEnvelope = "From ", kReturnPath = "Return-Path: ";

// The lines asked for, one after the other. False when the text is damaged.
bool VisitLines(ChunkReader& reader, const WrittenLines& wanted, const std::function<bool(std::string_view)>& visit) {
  reader.Rewind();
  std::string_view line;
  for (std::size_t number = 0; number <= wanted.last; ++number) {
    ChunkReader::Result result = reader.Next(line);
    if (result != ChunkReader::kLine) return result == ChunkReader::kEnd;
    // A visitor that stops early is no error here, so the caller has to remember a failed write
    // itself.
    if (number >= wanted.first && !visit(line)) break;
  }
  return true;
}

std::string EnvelopeLineOf(std::string_view return_path, TimeValue arrival) {
  std::string_view address = return_path.empty() ? "<>" : return_path;
  if (address.size() > 2 && address.starts_with('<') && address.ends_with('>'))
    address = address.substr(1, address.size() - 2);
  std::string line = std::string(kEnvelope) + std::string(address);
  if (arrival.IsSet()) line += " " + arrival.FormatMboxDate();
  return line;
}

}  // namespace

bool ExportFile::Append(std::string_view text) {
  core::Disk& disk = cache().disk();
  std::uint64_t end = 0;
  DWORD error = disk.GetLength(block().handle(), &end);
  if (error) return ReportSystemError(error);
  // The offset is taken once, before the loop, so a retry writes over what a failed attempt may
  // have left and not behind it.
  while ((error = disk.Write(block().handle(), end, text.data(), static_cast<DWORD>(text.size()))))
    if (!core::EngineRetryPrompt(block(), error)) return ReportSystemError(error);
  return true;
}

// The sink keeps a reference, so the file must outlive it.
TextSink AppendTo(ExportFile& file) {
  return [&file](std::string_view text) { return file.Append(text); };
}

bool WriteStoredMessage(const StoredMessage& stored, const WrittenLines& wanted, const TextSink& write) {
  std::optional<StoredText> text = stored.spool.ReadMessage(stored.message);
  if (!text) return false;
  if (!text->found) return true;
  ChunkReader reader(text->lines);

  // A batch counts its bytes, and other programs on this system end a line with one.
  const std::string_view line_end = wanted.separator == Separator::kNewsBatch ? "\n" : "\r\n";
  std::string output;
  if (wanted.separator == Separator::kMailbox) {
    std::string return_path;
    bool read = VisitLines(reader, wanted, [&](std::string_view line) {
      if (line.starts_with(kReturnPath)) return_path = line.substr(kReturnPath.size());
      return !line.empty() && return_path.empty();
    });
    if (!read) return false;
    output = EnvelopeLineOf(return_path, stored.arrival) + "\r\n";
  } else if (wanted.separator == Separator::kNewsBatch) {
    std::size_t bytes = 0;
    bool read = VisitLines(reader, wanted, [&](std::string_view line) {
      bytes += line.size() + 1;
      return true;
    });
    // The count needs the whole range, so damage shows here before anything is written. A
    // mailbox's first pass may stop early, and portions can be out already when damage is found.
    if (!read) return false;
    output = "#! rnews " + std::to_string(bytes) + "\n";
  }

  constexpr std::size_t kPortion = 65536;
  bool written = true;
  bool read = VisitLines(reader, wanted, [&](std::string_view line) {
    if (wanted.separator == Separator::kMailbox && line.starts_with(kEnvelope)) output += '>';
    output += line;
    output += line_end;
    if (output.size() >= kPortion) {
      written = write(output);
      output.clear();
    }
    return written;
  });
  if (wanted.separator == Separator::kMailbox) output += "\r\n";
  return read && written && (output.empty() || write(output));
}

}  // namespace items
