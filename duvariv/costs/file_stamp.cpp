/*
 * Puts a stamp with fixed columns before a text and reads it back. The digest covers everything
 * after itself, so a change to the name, the time, the identity or the text leaves a file that
 * counts as unstamped. Moving a column would do the same to files that are stamped already.
 */
#include "duvariv/costs/file_stamp.h"

#include "core/base/md5.h"
#include "core/base/text.h"
#include "core/text/header_dates.h"
#include "message/body/base64_encoder.h"

namespace duvariv {
namespace {

constexpr std::string_view kStampMark = ";==";
constexpr std::size_t kDigestLength = 24, kNameLength = kInstalledNameLength, kTimeLength = 20;
// This puts the end of the digest at 27, the name at 28 and the time at 41, in a line of 61
// characters.
constexpr std::size_t kDigestEnd = kStampMark.size() + kDigestLength, kNameAt = kDigestEnd + 1,
                      kTimeAt = kNameAt + kNameLength + 1, kStampLength = kTimeAt + kTimeLength;
constexpr std::size_t kLongestStampedFile = 64'512;

std::string DigestOf(std::string_view text) {
  Md5Digest digest;
  digest.Update(text);
  const Md5Digest::Bytes bytes = digest.Final();
  return message::Base64Encoder::EncodeToString(std::string(bytes.begin(), bytes.end()));
}

}  // namespace

std::optional<FileStamp> ReadStamp(std::string_view contents) {
  // Finding the first carriage return at 61 also shows that the text is long enough for the substr
  // calls further on.
  if (contents.size() > kLongestStampedFile || contents.find('\r') != kStampLength ||
      !contents.starts_with(kStampMark) ||
      contents.substr(kStampMark.size(), kDigestLength) != DigestOf(contents.substr(kDigestEnd)))
    return std::nullopt;
  // The hour is padded with a blank, and a header's date wants two digits.
  std::string time(contents.substr(kTimeAt, kTimeLength));
  if (char& tens = time[time.size() - std::string_view("hh:mm:ss").size()]; tens == ' ') tens = '0';
  const FileStamp stamp{std::string(Trim(contents.substr(kNameAt, kNameLength))),
                        ParseDateText(std::string(Trim(time)) + " +0000")};
  return stamp.time.IsSet() ? std::optional(stamp) : std::nullopt;
}

std::string StampedText(const BundleEntry& entry, std::string_view text) {
  std::string name = entry.file_name;
  // A longer name is cut and a shorter one padded, so that the time keeps its column.
  name.resize(kNameLength, ' ');
  const std::string rest = " " + name + " " + entry.time.Format("%3!2lu! %9 %1!04lu! %4!2lu!:%5!02lu!:%6!02lu!", 0) +
                           "\r\nIDENT\t" + entry.identity + "\r\n" + std::string(text);
  return std::string(kStampMark) + DigestOf(rest) + rest;
}

}  // namespace duvariv
