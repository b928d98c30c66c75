/*
 * Builds the text of each request as a list of lines, and leads the keys in the server's replies
 * back to the wizard's fields. A factory starts the request and appends its fields, mostly through
 * Add, which cleans a value and drops an empty one; Bytes then joins the lines. ProblemWith goes
 * the other way, so it has to undo the choices of prefix and number that AddDetails and
 * AddContactNumbers make. MaskSecrets shares SentCardNumber and SentExpiry with the request, and
 * so looks for both in the form in which they were sent.
 */
#include "duvariv/signup/sign_up_request.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/signup/field_checks.h"
#include "duvariv/signup/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

using namespace trial_ac;

// Where the wizard asks for the value of a key, so that a refused field can be shown on its page
// and given the focus.
struct FieldPlace {
  std::string_view key;
  DataPage page;
  unsigned control;
  bool is_card_holders = false;  // the subscriber's field has the same key, with "S" for "C"
};
// The key of an address's first line stands for all its lines.
constexpr FieldPlace kFields[] = {
    {"SVCT", DataPage::kProduct, kProductCode},
    {"CPYN", DataPage::kUser, kOrganisation},
    {"STTL", DataPage::kUser, kTitle},
    {"SFOR", DataPage::kUser, kForenames},
    {"SSUR", DataPage::kUser, kSurname},
    {"SAD1", DataPage::kUser, kAddress},
    {"SPCO", DataPage::kUser, kPostcode},
    {"CREF", DataPage::kPayment, kReference},
    {"CCNU", DataPage::kPayment, kCardNumber},
    {"CCEX", DataPage::kPayment, kExpiryMonth},
    {"CCOW", DataPage::kPayment, kCompanyCard},
    {"PAYF", DataPage::kPayment, kMonthly},
    {"CTTL", DataPage::kCardAddress, kHolderTitle, true},
    {"CFOR", DataPage::kCardAddress, kHolderForenames, true},
    {"CSUR", DataPage::kCardAddress, kHolderSurname, true},
    {"CAD1", DataPage::kCardAddress, kHolderAddress, true},
    {"CPCO", DataPage::kCardAddress, kHolderPostcode, true},
    {"TN1N", DataPage::kSecurity, kDaytimeNumber},
    {"TN1X", DataPage::kSecurity, kDaytimeExtension},
    {"TN2N", DataPage::kSecurity, kEveningNumber},
    {"TN2X", DataPage::kSecurity, kEveningExtension},
    {"SECR", DataPage::kSecurity, kSecurityPhrase},
    {"PWDP", DataPage::kHostnames, kPassword},
};

std::string Without(std::string text, std::string_view characters) {
  std::erase_if(text, [&](char c) { return characters.find(c) != characters.npos; });
  return text;
}

// Blanks are dropped wherever they stand: "1234 5678" goes out as "12345678".
std::string SentCardNumber(const SignUpDetails& details) { return Without(details.card_number, " \t"); }

std::string SentExpiry(const SignUpDetails& details) {
  constexpr unsigned kFirstOldYear = 50;
  // Two digits are expected: 49 becomes 2049, while 50 becomes 1950.
  const unsigned year = details.expiry_year + (details.expiry_year < kFirstOldYear ? 2000 : 1900);
  // Both numbers are padded with zeros, so month 3 of year 7 gives "2007-03".
  return FormatStr("%1!.4lu!-%2!.2lu!", year, details.expiry_month);
}

}  // namespace

SignUpRequest::SignUpRequest(std::string_view key, std::string_view subject) {
  // This first line also keeps last_line() valid, which takes the back of the list without a
  // check.
  Add(key, LoadString(text::kLanguageCode) + " " + std::string(subject));
}

SignUpRequest SignUpRequest::Update(const SignUpFile& file, std::string_view local_version) {
  SignUpRequest request("UPDT", file.update_code);
  // An empty version sends no VRSN line at all, since Add drops it.
  request.Add("VRSN", local_version);
  return request;
}

SignUpRequest SignUpRequest::Check(const SignUpDetails& details) {
  SignUpRequest request("INFO", "CHEK");
  request.AddDetails(details);
  return request;
}

SignUpRequest SignUpRequest::Hostnames(const SignUpDetails& details) {
  SignUpRequest request("INFO", "HSTN");
  for (const std::string& name : details.suggestions) request.AddHost(name);
  return request;
}

SignUpRequest SignUpRequest::Commit(const SignUpDetails& details, const std::string& host_name) {
  SignUpRequest request("INFO", "REGC");
  request.AddDetails(details);
  // The name comes after all the details, so last_line() is then its HOST line, unless the name is
  // empty.
  request.AddHost(host_name);
  return request;
}

// Every line begins with its key, so none can be taken for the end.
std::string SignUpRequest::Bytes() const {
  std::string bytes;
  for (const std::string& line : lines_) bytes += line + "\r\n";
  return bytes + ".\r\n";
}

// A line end within a value would begin another field.
void SignUpRequest::Add(std::string_view key, std::string_view value) {
  // Line ends are deleted, not turned into blanks: "a\r\nb" becomes "ab".
  const std::string one_line = Without(std::string(value), "\r\n");
  // A value of nothing but blanks leaves out the key as well, so a field that wasn't filled in
  // doesn't appear in the request.
  if (!Trim(one_line).empty()) lines_.push_back(std::string(key) + " " + std::string(Trim(one_line)));
}

void SignUpRequest::AddHost(const std::string& name) {
  // The name is tested before the suffix is added, because Add would take " 3 3" alone for a value
  // and send it.
  if (!name.empty()) Add("HOST", name + " 3 3");
}

void SignUpRequest::AddDetails(const SignUpDetails& details) {
  Add("CPYN", details.organisation);
  Add("CREF", details.reference);
  AddPerson("C", details.CardHolder());
  if (details.has_other_card_holder) {
    // These keys stand without a value, so they go straight into the list; Add would drop them.
    lines_.insert(lines_.end(), {"SISD", "SISI"});
    AddPerson("S", details.subscriber);
  } else {
    lines_.insert(lines_.end(), {"CISS", "CISD", "CISI"});
  }
  AddContactNumbers(details);
  Add("CCNU", SentCardNumber(details));
  Add("CCEX", SentExpiry(details));
  Add("CCOW", details.is_company_card ? "CMPY" : "PERS");
  Add("PAYF", details.pays_annually ? "ANNL" : "MNTH");
  Add("SECR", details.security_phrase);
  Add("PWDP", details.password);
  Add("SVCT", details.product_code);
}

void SignUpRequest::AddPerson(const std::string& prefix, const SignUpPerson& person) {
  Add(prefix + "TTL", person.title);
  Add(prefix + "FOR", person.forenames);
  Add(prefix + "SUR", person.surname);
  // Lines are numbered from 1, and those beyond kMostAddressLines are not sent. A blank line is
  // left out but keeps its number: if the second of three is blank, AD1 and AD3 go out.
  for (std::size_t line = 0; line < std::min(person.address.size(), kMostAddressLines); ++line)
    Add(prefix + "AD" + std::to_string(line + 1), person.address[line]);
  Add(prefix + "PCO", person.postcode);
}

// Numbers are counted as they are sent, not by their kind. With an evening number alone, that one
// goes out as TN1N, with "Home/Evening" in TN1T; ProblemWith has to turn such a key back into TN2N
// to find the right control.
void SignUpRequest::AddContactNumbers(const SignUpDetails& details) {
  int count = 0;
  for (const auto& [kind, contact] : {std::pair{"Work/Daytime", details.daytime}, {"Home/Evening", details.evening}}) {
    // Blanks within the number stay: "(01) 23-45" goes out as "01 2345".
    const std::string number = Without(contact.number, "()-");
    if (Trim(number).empty()) continue;
    const std::string prefix = "TN" + std::to_string(++count);
    Add(prefix + "T", kind);
    Add(prefix + "N", number);
    Add(prefix + "X", Without(contact.extension, " +-"));
  }
}

std::optional<SignUpProblem> ProblemWith(std::string_view key, std::string text, const SignUpDetails& details) {
  std::string wanted = ToUpper(key);
  // CAD3 is looked up as CAD1, for instance. The test of the prefix comes first, so back() is not
  // called on an empty key.
  if ((wanted.starts_with("CAD") || wanted.starts_with("SAD")) && wanted.back() >= '1' && wanted.back() <= '5')
    wanted.back() = '1';
  // Without a daytime number, the evening's was sent as the first.
  if (wanted.starts_with("TN1") && Trim(details.daytime.number).empty()) wanted.replace(0, 3, "TN2");
  const FieldPlace* field = std::ranges::find(kFields, wanted, &FieldPlace::key);
  if (field == std::end(kFields)) return std::nullopt;
  // Without another card holder, the card's pages don't apply and the subscriber's field is meant:
  // CSUR is looked up again as SSUR. The second call goes no deeper, since the rows with "S" are
  // not marked as the card holder's.
  if (field->is_card_holders && !details.has_other_card_holder)
    return ProblemWith("S" + wanted.substr(1), std::move(text), details);
  return SignUpProblem{field->page, field->control, std::move(text)};
}

std::string MaskSecrets(std::string line, const SignUpDetails& details) {
  constexpr std::string_view kMask = "*****";
  std::vector secrets{SentCardNumber(details), SentExpiry(details), std::string(Trim(details.security_phrase)),
                      details.password};
  // If "rose" were masked before "rose garden", the longer one would become "***** garden" and no
  // longer be found, so the longest goes first.
  std::ranges::sort(secrets, std::greater(), &std::string::size);  // one may be a part of another
  // The search goes on behind each mask, or a secret of asterisks would be found in it again
  // without end. An empty secret is skipped, since find reports it at every place.
  for (const std::string& secret : secrets)
    for (std::size_t at = 0; !secret.empty() && (at = line.find(secret, at)) != line.npos; at += kMask.size())
      line.replace(at, secret.size(), kMask);
  return line;
}

}  // namespace duvariv
