/*
 * Converts phone book entries between StoredEntry and the masked bytes in the registry. Read
 * fetches a value and passes it to Decode, which unmasks it and checks the offsets before it takes
 * the fields; Write lays the fields out again with Encode and stores the result. WithModem patches
 * a record in place instead, so that a layout other than Encode's survives.
 */
#include "platform/lines/stored_entry.h"

#include <cstring>

#include "platform/base/registry_key.h"
#include "platform/lines/ras.h"

namespace {

// Copied to and from the start of the plain record as it is, so the order and width of the members
// are the format.
struct Head {
  DWORD first_word, country_code, area_code_at, number_at, fifth_word, reserved_at, server_type_at, reserved_tail_at;
};
static_assert(sizeof(Head) == 32);

// The top byte of the little-endian country code. Country 44 is 2C 00 00 00 in bytes 4 to 7; under
// key 5A it is stored as 76 5A 5A 5A, and the last of these gives the key back.
constexpr std::size_t kKeyAt = 7;
constexpr DWORD kHighestCountry = 0xFFFFFF;  // the byte above is the key's
constexpr DWORD kReservedTail = 12;
// Without the ending 0. The two field sizes below include it, so a modem's name has at most 128
// characters.
constexpr std::size_t kLongestAreaCode = 21, kLongestNumber = 47, kLongestServerType = 21;
constexpr std::size_t kModemField = 129, kDeviceTypeField = 19;

// XOR undoes itself, so this both masks and unmasks.
std::string Masked(std::string_view bytes, BYTE key) {
  std::string masked(bytes);
  for (char& byte : masked) byte = char(byte ^ key);
  return masked;
}

bool ReadText(std::string_view record, std::size_t at, std::size_t longest, std::string* text) {
  if (at < sizeof(Head) || at >= record.size()) return false;
  // Looks at one byte more than the longest text, for its 0. A text that is too long or runs into
  // the record's end has none there and is refused.
  const std::size_t length = record.substr(at, longest + 1).find('\0');
  if (length == std::string_view::npos) return false;
  *text = record.substr(at, length);
  return true;
}

// A 0 inside a text is refused too, since ReadText would stop at it and give back a shorter text.
bool Fits(const std::string& text, std::size_t longest) {
  return text.size() <= longest && text.find('\0') == std::string::npos;
}

// Fills up with zeros, and cuts what is longer.
std::string Padded(std::string text, std::size_t size) {
  text.resize(size);
  return text;
}

}  // namespace

std::optional<StoredEntry> StoredEntry::Decode(std::string_view stored) {
  if (stored.size() < sizeof(Head) || stored.size() > kLongest) return std::nullopt;
  StoredEntry entry{.key = BYTE(stored[kKeyAt])};
  const std::string plain = Masked(stored, entry.key);
  Head head;
  std::memcpy(&head, plain.data(), sizeof head);
  // Widened before the sums, so that with a 64-bit size_t a huge offset can't wrap round and pass
  // the check below.
  const std::size_t modem_at = std::size_t{head.reserved_at} + kReservedSize;
  const std::size_t device_type_at = modem_at + kModemField, configuration_at = device_type_at + kDeviceTypeField;
  // The configuration takes whatever follows the fixed fields; it may be empty, so an offset equal
  // to the size is good.
  if (head.reserved_at < sizeof head || configuration_at > plain.size() ||
      !ReadText(plain, head.area_code_at, kLongestAreaCode, &entry.area_code) ||
      !ReadText(plain, head.number_at, kLongestNumber, &entry.number) ||
      !ReadText(plain, head.server_type_at, kLongestServerType, &entry.server_type) ||
      !ReadText(plain, modem_at, kModemField - 1, &entry.modem) ||
      !ReadText(plain, device_type_at, kDeviceTypeField - 1, &entry.device_type))
    return std::nullopt;
  entry.first_word = head.first_word;
  entry.fifth_word = head.fifth_word;
  entry.country_code = head.country_code;
  entry.reserved = plain.substr(head.reserved_at, kReservedSize);
  entry.configuration = plain.substr(configuration_at);
  return entry;
}

std::optional<std::string> StoredEntry::Encode() const {
  if (country_code > kHighestCountry || !Fits(area_code, kLongestAreaCode) || !Fits(number, kLongestNumber) ||
      !Fits(server_type, kLongestServerType) || !Fits(modem, kModemField - 1) ||
      !Fits(device_type, kDeviceTypeField - 1))
    return std::nullopt;
  // Room for the head comes first, so that the offsets count from the record's start. The head
  // itself is copied in at the end, when they are known.
  std::string plain(sizeof(Head), '\0');
  auto append = [&](const std::string& bytes) {
    const auto at = DWORD(plain.size());
    plain += bytes;
    return at;
  };
  Head head{.first_word = first_word, .country_code = country_code, .fifth_word = fifth_word};
  // With "171", "4960000" and "PPP" the texts start at 32, 36 and 44, the reserved block at 48,
  // the modem's name at 68, the device type at 197 and the configuration at 216.
  head.area_code_at = append(area_code + '\0');
  head.number_at = append(number + '\0');
  head.server_type_at = append(server_type + '\0');
  head.reserved_at = append(Padded(reserved, kReservedSize));
  head.reserved_tail_at = head.reserved_at + kReservedTail;
  plain += Padded(modem, kModemField) + Padded(device_type, kDeviceTypeField) + configuration;
  // The same limit as in Decode, which would refuse a longer record.
  if (plain.size() > kLongest) return std::nullopt;
  std::memcpy(plain.data(), &head, sizeof head);
  return Masked(plain, key);
}

std::optional<std::string> StoredEntry::WithModem(std::string_view stored, const std::string& modem) {
  const std::optional<StoredEntry> entry = Decode(stored);
  if (!entry || !Fits(modem, kModemField - 1)) return std::nullopt;
  // Counted from the end, where the sizes are known: 300 bytes with a configuration of 84 give 300
  // - 84 - 19 - 129 = 68. The whole field is replaced, so nothing of a longer old name remains.
  const std::size_t modem_at = stored.size() - entry->configuration.size() - kDeviceTypeField - kModemField;
  return std::string(stored).replace(modem_at, kModemField, Masked(Padded(modem, kModemField), entry->key));
}

std::string StoredEntry::Unmask(std::string_view stored) const { return Masked(stored, key); }

DWORD StoredEntry::Read(std::string_view name) {
  // On either error this entry keeps its former contents.
  const std::optional<std::string> stored = RegistryKey(HKEY_CURRENT_USER, kPhoneBookKey).Data(name);
  if (!stored) return ERROR_CANNOT_FIND_PHONEBOOK_ENTRY;
  std::optional<StoredEntry> entry = Decode(*stored);
  if (!entry) return ERROR_CORRUPT_PHONEBOOK;
  *this = std::move(*entry);
  return ERROR_SUCCESS;
}

DWORD StoredEntry::Write(std::string_view name) const {
  // Encoded before the key is opened, so a refused entry leaves the registry alone.
  const std::optional<std::string> stored = Encode();
  if (!stored) return ERROR_INVALID_PARAMETER;
  RegistryKey book(HKEY_CURRENT_USER, kPhoneBookKey, RegistryKey::Mode::kCreate);
  book.SetBinary(name, *stored);
  return book.Flush() ? DWORD{ERROR_SUCCESS} : ERROR_CANNOT_WRITE_PHONEBOOK;
}
