/*
 * Judges an attachment by its first bytes, its name and counts over all its bytes. The constructor
 * that gets a PartData runs Count over everything and Examine on the first segment, while the one
 * for plain bytes runs only Examine. Examine asks KindOf for a signature, then looks up the MIME
 * type and the usual extension in kContentTypes, using the name where the bytes say nothing. The
 * remaining methods only read these results: some choose an encoding, others decide which types
 * may be offered.
 */
#include "message/body/content_sniffer.h"

#include <algorithm>
#include <array>
#include <limits>

#include "core/base/text.h"
#include "core/file/path_names.h"

namespace message {
namespace {

// Ties a kind to a MIME type and one extension. A kind with several extensions, such as JPEG and
// JPG, has a row for each.
struct KnownType {
  ContentKind kind;
  std::string_view type, subtype, extension;
  bool by_extension;   // the name is enough
  bool has_signature;  // what can't be recognised isn't of this type
};

// In the order of the look-up: for one kind, the first row is the usual one.
constexpr KnownType kContentTypes[] = {
    {KindUnknown, "application", "octet-stream", "", false, false},
    {KindUnknown, "application", "pdf", "PDF", true, false},
    {KindBmp, "image", "x-bmp", "BMP", true, false},
    {KindEps, "application", "postscript", "EPS", true, false},
    {KindExcel, "application", "vnd.ms-excel", "XLS", true, true},
    {KindExecutable, "application", "octet-stream", "", false, false},
    {KindGif, "image", "gif", "GIF", true, true},
    {KindIef, "image", "ief", "IEF", true, false},
    {KindIges, "model", "iges", "IGS", true, false},
    {KindJpeg, "image", "jpeg", "JPEG", true, true},
    {KindJpeg, "image", "jpeg", "JPG", true, true},
    {KindMesh, "model", "mesh", "MSH", true, false},
    {KindMidi, "audio", "x-midi", "", false, false},
    {KindMpeg, "video", "mpeg", "MPEG", true, false},
    {KindMpeg, "video", "mpeg", "MPG", true, false},
    {KindWord, "application", "msword", "DOC", false, true},
    {KindProject, "application", "vnd.ms-project", "MPP", true, true},
    {KindOfficeOther, "application", "octet-stream", "", false, false},
    {KindOda, "application", "oda", "ODA", true, false},
    {KindPcx, "image", "x-pcx", "PCX", true, false},
    {KindPng, "image", "png", "PNG", true, true},
    {KindPostScript, "application", "postscript", "PS", true, false},
    {KindPowerPoint, "application", "vnd.ms-powerpoint", "PPT", true, true},
    {KindQuickTime, "video", "quicktime", "MOOV", true, true},
    {KindQuickTime, "video", "quicktime", "MOV", true, true},
    {KindQuickTime, "video", "quicktime", "QT", true, true},
    {KindRtf, "application", "rtf", "RTF", true, false},
    {KindSgml, "application", "sgml", "", false, true},
    {KindTiff, "image", "tiff", "TIFF", true, true},
    {KindTiff, "image", "tiff", "TIF", true, true},
    {KindTnef, "application", "vnd.ms-tnef", "", false, true},
    {KindVCard, "text", "x-vcard", "VCF", true, false},
    {KindVrml, "model", "vrml", "WRL", true, false},
    {KindWave, "audio", "basic", "WAV", true, false},
    {KindWordPerfect, "application", "wordperfect5.1", "", false, true},
    {KindZip, "application", "zip", "ZIP", true, true},
};

constexpr std::size_t kSmallestFile = 128;  // The first bytes of shorter data match too easily by chance.

ContentKind KindOf(std::string_view bytes, std::string_view extension) {
  using namespace std::string_view_literals;
  auto at = [&](std::size_t offset, std::string_view pattern) { return bytes.substr(offset).starts_with(pattern); };
  auto is_extension = [&](std::string_view known) { return EqualsNoCase(extension, known); };

  // This also keeps all the offsets below in range, as substr throws when it starts behind the
  // end.
  if (bytes.size() < kSmallestFile) return KindUnknown;
  if (at(0, "MZ")) return KindExecutable;
  // The name of the first segment stands behind two markers and a length of two bytes each, thus
  // at 6.
  if (at(0, "\xFF\xD8") && (at(6, "JFIF") || at(6, "JFXX") || at(6, "Exif"))) return KindJpeg;
  if (at(0, "GIF")) return KindGif;
  // The patterns contain a NUL. Without the "sv" suffix they would end there, and "MM" alone would
  // pass for a TIFF.
  if (at(0, "II\x2A\0"sv) || at(0, "MM\0\x2A"sv)) return KindTiff;
  if (at(0, "BM")) return KindBmp;
  if (at(8, "WAVE")) return KindWave;
  if (at(4, "moov")) return KindQuickTime;
  if (at(0, "MThd")) return KindMidi;
  if (at(0, "PK")) return KindZip;
  if (at(0, "<!SGML")) return KindSgml;
  if (at(0, "{\\rtf")) return KindRtf;
  if (at(0, "\x89PNG\r\n\x1A\n")) return KindPng;
  if (at(0, "\x78\x9F\x3E\x22")) return KindTnef;
  if (at(0, "%!")) return at(0, "%!PS-Adobe-3.0 EPSF-3.0") ? KindEps : KindPostScript;
  // A 10 is also a line feed, which may well start a text, so two more bytes have to fit.
  if (bytes[0] == 10 && "\0\2\3\5"sv.find(bytes[1]) != bytes.npos && (bytes[2] == 0 || bytes[2] == 1)) return KindPcx;
  // Several office programs share these signatures, so only the extension can tell them apart.
  // "xl" covers all names that begin so, such as xls and xlt; an unknown extension gives
  // KindOfficeOther.
  if (at(0, "\x31\xBE\0\0"sv) || at(0, "\x9B\xA5") || at(0, "\xDB\xA5") || at(0, "\xD0\xCF")) {
    if (StartsWithNoCase(extension, "xl")) return KindExcel;
    if (is_extension("ppt")) return KindPowerPoint;
    if (is_extension("doc")) return KindWord;
    return is_extension("mpp") ? KindProject : KindOfficeOther;
  }
  return at(0, "\xFFWPC") ? KindWordPerfect : KindUnknown;
}

// kPlainByte must stay 0, because the table below starts out filled with it, and kByteClasses must
// stay last, as it is the number of counters.
enum ByteClass : std::uint8_t { kPlainByte, kNulByte, kControlByte, kHighControlByte, kEightBitByte, kByteClasses };

constexpr std::array<ByteClass, 256> kClassOfByte = [] {
  std::array<ByteClass, 256> classes{};
  for (unsigned byte = 0; byte < 256; ++byte) {
    // This test has to come before the one for 128 and above, or the two curly quotes 0x91 and
    // 0x92 would be counted as control characters.
    if (byte >= 160 || byte == 0x91 || byte == 0x92)
      classes[byte] = kEightBitByte;
    else if (byte >= 128)
      classes[byte] = kHighControlByte;
    else if (byte < 32 && byte != '\t' && byte != '\n' && byte != '\f' && byte != '\r')
      classes[byte] = byte == 0 ? kNulByte : kControlByte;
  }
  return classes;
}();

// The ends of lines of one sort.
class LineEndCounter {
 public:
  // Positions must come in rising order. Ends at 10, 50 and 70 make 40 the longest distance; the
  // first one is measured from the start of the data.
  void Add(std::size_t position) {
    longest_ = std::max(longest_, position - last_);
    last_ = position;
    ++count_;
  }
  // Both return kEndless if there is no such line.
  std::size_t Longest() const { return count_ ? longest_ : kEndless; }
  std::size_t Average(std::size_t size) const { return count_ ? size / count_ : kEndless; }

 private:
  // As the largest number, it loses each comparison with a sort that does occur and fails every
  // limit in Count.
  static constexpr std::size_t kEndless = std::numeric_limits<std::size_t>::max();
  std::size_t count_ = 0, longest_ = 0, last_ = 0;
};

ContentSniffer::Statistics Count(PartData& data) {
  std::array<std::size_t, kByteClasses> counts{};
  LineEndCounter crlf, cr, lf;
  std::size_t position = 0;
  bool after_cr = false;
  // The caller's place in the data is put back after the count.
  const std::size_t read_position = data.position();
  data.Seek(0);
  for (std::string_view segment; !(segment = data.NextSegment()).empty();) {
    for (char byte : segment) {
      ++counts[kClassOfByte[std::uint8_t(byte)]];
      // A CR can be judged only when the next byte is known, hence position - 1. `after_cr`
      // outlives the segment, so a CR LF that is split between two segments still counts as one
      // end.
      if (after_cr)
        (byte == '\n' ? crlf : cr).Add(position - 1);
      else if (byte == '\n')
        lf.Add(position);
      after_cr = byte == '\r';
      ++position;
    }
  }
  data.Seek(read_position);
  // In UTF-8 and Windows-1252 the high ones belong to letters, dashes and quotes. Binary data has the low ones, too.
  const bool are_letters = counts[kNulByte] + counts[kControlByte] == 0;
  counts[are_letters ? kEightBitByte : kControlByte] += counts[kHighControlByte];
  ContentSniffer::Statistics result{position, counts[kNulByte], counts[kControlByte], counts[kEightBitByte]};
  // The percentages below would divide by zero.
  if (position == 0) return result;

  const std::size_t odd = (result.nuls + result.controls + result.eight_bit) * 100 / position;
  const std::size_t crlf_average = crlf.Average(position), cr_average = cr.Average(position),
                    lf_average = lf.Average(position);
  auto choose = [](std::size_t length, std::size_t limit, ContentSniffer::LineEnds ends) {
    return length < limit ? ends : ContentSniffer::kNoLines;
  };
  // Frequent CR LFs settle it, even in data with NULs. After that, NULs rule out lines from 2
  // percent on, since the division rounds down: 19 in 1000 bytes pass, 20 don't. With few odd
  // bytes the average length decides. With many, CR and LF also turn up by chance, so the longest
  // line must stay below 128. If no sort occurs, all are kEndless and `choose` gives kNoLines.
  if (crlf_average < 128)
    result.line_ends = ContentSniffer::kCrLf;
  else if (result.nuls * 100 / position > 1)
    result.line_ends = ContentSniffer::kNoLines;
  else if ((crlf_average <= cr_average && crlf_average <= lf_average) ||
           (crlf.Longest() <= cr.Longest() && crlf.Longest() <= lf.Longest()))
    result.line_ends = choose(crlf_average, 1024, ContentSniffer::kCrLf);
  else if (odd <= 20)
    result.line_ends = cr_average < lf_average ? choose(cr_average, 1024, ContentSniffer::kCr)
                                               : choose(lf_average, 1024, ContentSniffer::kLf);
  else
    result.line_ends = cr.Longest() < lf.Longest() ? choose(cr.Longest(), 128, ContentSniffer::kCr)
                                                   : choose(lf.Longest(), 128, ContentSniffer::kLf);
  return result;
}

}  // namespace

ContentSniffer::ContentSniffer(PartData* data, std::string_view file_name, std::string_view type,
                               std::string_view subtype)
    : declared_type_(type), declared_subtype_(subtype), has_data_(data != nullptr) {
  // Without data the kind stays KindUnknown, the types stay empty and IsText says yes.
  if (!data) return;
  statistics_ = Count(*data);
  const std::size_t position = data->position();
  data->Seek(0);
  // Signatures are sought in the first segment alone, so it needs kSmallestFile bytes for a match.
  const std::string_view start = data->NextSegment();
  Examine(start, file_name);
  const bool is_pdf = start.starts_with("%PDF-");  // It may consist of plain lines, but names their places in bytes.
  data->Seek(position);
  // Only the type changes here; `kind_` stays KindUnknown. Bytes above 127 are allowed, but lines
  // that end with a bare CR are not enough.
  if (kind_ == KindUnknown && !is_pdf && statistics_.nuls + statistics_.controls == 0 &&
      (statistics_.line_ends == kCrLf || statistics_.line_ends == kLf)) {
    type_ = "text";
    subtype_ = "plain";
  }
}

ContentSniffer::ContentSniffer(std::string_view bytes, std::string_view file_name, std::string_view type,
                               std::string_view subtype)
    : declared_type_(type), declared_subtype_(subtype) {
  if (!bytes.empty()) Examine(bytes, file_name);
}

void ContentSniffer::Examine(std::string_view start, std::string_view file_name) {
  const std::string extension = SplitPath(file_name).extension;
  kind_ = KindOf(start, extension);
  // This tells only of the contents. A kind that is found by the extension below leaves it false,
  // and the filters then trust it less.
  recognised_ = kind_ != KindUnknown;

  const KnownType* found = nullptr;
  // The first row of the kind is taken unless a later one has the file's extension: JPEG data in
  // "photo.jpg" starts with the JPEG row and ends with JPG. Each kind that KindOf returns needs a
  // row, or `found` would be null below.
  for (const KnownType& known : kContentTypes)
    if (known.kind == kind_ && (!found || EqualsNoCase(known.extension, extension))) found = &known;
  // Rows without `by_extension` are passed over, so a "doc" file with unknown contents remains
  // application/octet-stream.
  if (!recognised_ && !extension.empty())
    for (const KnownType& known : kContentTypes)
      if (known.by_extension && EqualsNoCase(known.extension, extension)) {
        found = &known;
        break;
      }
  kind_ = found->kind;
  // Today's office files are ZIP archives, too. Their own names say what opens them.
  if (kind_ == KindZip && !extension.empty() && !EqualsNoCase(extension, found->extension)) found = kContentTypes;
  // For a ZIP archive named "report.docx" this is now application/octet-stream with no extension,
  // while `kind_` is still KindZip.
  type_ = found->type;
  subtype_ = found->subtype;
  extension_ = found->extension;
}

std::size_t ContentSniffer::Percent(std::size_t count) const {
  // Rounds down, and calls empty data 100 percent of anything.
  return statistics_.size ? count * 100 / statistics_.size : 100;
}

std::size_t ContentSniffer::OddPercent() const {
  return Percent(statistics_.nuls + statistics_.controls + statistics_.eight_bit);
}

bool ContentSniffer::IsText() const {
  if (!has_data_) return true;
  if (statistics_.size == 0) return false;
  // Beyond this limit a text may still be in a language written mostly with bytes above 127. With
  // 60 percent of these, no NULs and no controls, the last line accepts it.
  if (OddPercent() < 30) return true;
  if (Percent(statistics_.nuls) > 1) return false;
  return Percent(statistics_.controls) <= 15 || statistics_.line_ends != kNoLines;
}

bool ContentSniffer::HasBareLineEnds() const {
  // Recognised formats are left out, as a CR or LF in them need not end a line.
  return statistics_.size > 0 && Percent(statistics_.nuls) <= 1 && !recognised_ &&
         (statistics_.line_ends == kCr || statistics_.line_ends == kLf);
}

bool ContentSniffer::PrefersQuotedPrintable() const {
  const std::size_t encoded = statistics_.nuls + statistics_.controls + statistics_.eight_bit;
  // Quoted-printable writes an odd byte as three characters, Base64 turns each 3 bytes into 4. Of
  // 900 bytes, 149 odd ones make 1198 against 1200, which is shorter; 150 make 1200, which is not.
  // Line breaks and equals signs are left out of this estimate.
  return statistics_.size + 2 * encoded < statistics_.size * 4 / 3;
}

bool ContentSniffer::IsSignatureType(std::string_view type, std::string_view subtype) {
  return std::ranges::any_of(kContentTypes, [&](const KnownType& known) {
    return known.has_signature && EqualsNoCase(known.type, type) && EqualsNoCase(known.subtype, subtype);
  });
}

bool ContentSniffer::IsAcceptable(std::string_view type, std::string_view subtype) const {
  auto are = [&](std::string_view known_type, std::string_view known_subtype) {
    return EqualsNoCase(type, known_type) && EqualsNoCase(subtype, known_subtype);
  };
  if (are(declared_type_, declared_subtype_) || are(type_, subtype_) || are("application", "octet-stream")) return true;
  if (IsText() && are("text", "plain")) return true;
  // Unrecognised data may be called anything but a type that its signature would have given away:
  // video/mpeg passes, image/png does not.
  if (!recognised_ && !IsSignatureType(type, subtype)) return true;
  const bool is_office = kind_ == KindExcel || kind_ == KindWord || kind_ == KindProject || kind_ == KindOfficeOther ||
                         kind_ == KindPowerPoint;
  // The office types pass for one another, because the shared signature doesn't say which program
  // is meant.
  return is_office && (are("application", "msword") || are("application", "vnd.ms-excel") ||
                       are("application", "vnd.ms-powerpoint") || are("application", "vnd.ms-project") ||
                       are("application", "vnd.ms-works"));
}

void ContentSniffer::FilterTypes(std::vector<std::string>& types) const {
  // Without a signature there is no ground to exclude a main type.
  if (!recognised_) return;
  std::erase_if(types, [&](const std::string& type) {
    // "application" always stays, since IsAcceptable allows application/octet-stream for any data.
    return !EqualsNoCase(type, declared_type_) && !EqualsNoCase(type, type_) && !EqualsNoCase(type, "application") &&
           !(EqualsNoCase(type, "text") && IsText());
  });
}

std::string ContentSniffer::FilterSubtypes(std::string_view type, std::vector<std::string>& subtypes) const {
  std::erase_if(subtypes, [&](const std::string& subtype) { return !IsAcceptable(type, subtype); });
  // The default depends on the main type alone, not on what is left in the list; types other than
  // these two have none.
  if (EqualsNoCase(type, "text")) return "plain";
  return EqualsNoCase(type, "application") ? "octet-stream" : "";
}

}  // namespace message
