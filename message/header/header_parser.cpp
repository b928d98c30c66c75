/*
 * Turns the raw lines of a header into the fields of a MessageHeader. ParseHeaders resets the
 * header and has ParseAll walk the lines; each name is looked up in a sorted table, whose function
 * reads value_ into a field. Such a reader typically checks for a repeated line, starts the
 * scanner with Begin and takes tokens up to kEnd. Problems raise errors(), and readers compare
 * that count before and after a step to decide whether to keep a result. Flags carry over from
 * line to line, so the order of lines can matter. When reporting, missing lines are looked for at
 * the end.
 */
#include "message/header/header_parser.h"

#include <algorithm>
#include <utility>

#include "core/base/format.h"
#include "core/base/text.h"
#include "core/kit/message_id.h"
#include "core/text/header_dates.h"
#include "message/header/encoded_words.h"
#include "message/header/strings.h"

namespace message {
namespace {

constexpr std::size_t kMostGroups = 255;
constexpr std::size_t kMostReferences = 20;
constexpr std::size_t kMostParameters = 200;
constexpr std::size_t kMostParsed = 2 << 20;  // bytes of a header; a hostile one would become gigabytes of addresses

bool IsExtensionHeader(std::string_view name) { return EqualsNoCase(name, "Path") || StartsWithNoCase(name, "X-"); }

// Stops at a blank as well as at the colon, so "Subject : x" gives "Subject" and the caller finds
// the colon behind the blank. A line with neither is a name as a whole.
std::string_view HeaderName(std::string_view line) {
  const auto end = std::ranges::find_if(line, [](char c) { return IsBlank(c) || c == ':'; });
  return line.substr(0, std::size_t(end - line.begin()));
}

// How long the "Re:", "Re^2:", "Re[2]:" or "Re(2):" is that the subject begins with.
std::size_t ReplyPrefixLength(std::string_view subject) {
  if (!StartsWithNoCase(subject, "re") || subject.size() < 3) return 0;
  std::size_t at = 2;
  const char mark = subject[2];
  if (mark == '^' || mark == '(' || mark == '[') {
    if (subject.size() < 5 || !IsDigit(subject[3])) return 0;
    at = 4;
    // In "Re[2]:" the bracket at 4 is passed and the colon is found at 5, so the length is 6;
    // "Re^2:" has its colon at 4. One digit is all that is allowed: "Re[12]:" is no prefix.
    if (mark != '^' && subject[at++] != (mark == '(' ? ')' : ']')) return 0;
  }
  return at < subject.size() && subject[at] == ':' ? at + 1 : 0;
}

// Returns whether there were any.
bool SkipReplyPrefixes(std::string_view& subject) {
  bool skipped = false;
  // "Re: Re[2]: Plan" loses one prefix per turn and becomes "Plan". The loop ends because each
  // turn shortens the subject.
  while (const std::size_t prefix = ReplyPrefixLength(subject)) {
    subject = Trim(subject.substr(prefix));
    skipped = true;
  }
  return skipped;
}

// Without its quotes. Some mailers send a Windows path as it is, and nobody escapes a letter.
std::string QuotedValue(std::string_view raw) {
  std::string value;
  for (std::size_t at = 1; at < raw.size() && raw[at] != '"'; ++at) {
    if (raw[at] == '\\' && at + 1 < raw.size()) {
      const char next = raw[++at];
      // A backslash before a quote or another backslash is an escape and goes; before a letter or
      // digit it stays, so "C:\temp\1.txt" comes through unchanged.
      if (IsDigit(next) || (ToLower(next) >= 'a' && ToLower(next) <= 'z')) value += '\\';
    }
    value += raw[at];
  }
  return value;
}

}  // namespace

// In the order of their names.
constexpr HeaderParser::Entry HeaderParser::kHeaders[53] = {
    {"Also-Control", [](HeaderParser& p) { p.ReadControl(); }},
    {"Apparently-To", [](HeaderParser& p) { p.ReadRepeatable(p.header_.apparently_to); }},
    {"Approved", [](HeaderParser& p) { p.ReadApproved(); }},
    {"Article-Names", [](HeaderParser& p) { p.ReadArticleNames(); }},
    {"Article-Updates", [](HeaderParser& p) { p.CheckIds(); }},
    {"Bcc", [](HeaderParser& p) { p.ReadRepeatable(p.header_.bcc); }},
    {"Cc", [](HeaderParser& p) { p.ReadRepeatable(p.header_.cc); }},
    {"Comments", [](HeaderParser& p) { p.ReadText(p.header_.comments); }},
    {"Content-Base", [](HeaderParser& p) { p.ReadRaw(p.header_.content_base); }},
    {"Content-Description", [](HeaderParser& p) { p.ReadText(p.header_.content.description); }},
    {"Content-Disposition", [](HeaderParser& p) { p.ReadDisposition(); }},
    {"Content-ID", [](HeaderParser& p) { p.ReadMessageId(p.header_.content.id, Mode::kNormal); }},
    {"Content-Location", [](HeaderParser& p) { p.ReadRaw(p.header_.content_location); }},
    {"Content-MD5", [](HeaderParser& p) { p.ReadToken(p.header_.content.md5, Mode::kNormal); }},
    {"Content-Transfer-Encoding",
     [](HeaderParser& p) { p.ReadToken(p.header_.content.transfer_encoding, Mode::kMime); }},
    {"Content-Type", [](HeaderParser& p) { p.ReadContentType(); }},
    {"Control",
     [](HeaderParser& p) {
       // The flag must follow the call: ReadControl takes a set flag for a repeated line and would
       // read nothing.
       p.ReadControl();
       p.header_.has_control = true;
     }},
    {"Date", [](HeaderParser& p) { p.ReadDate(p.header_.date, p.header_.date_zone); }},
    {"Disposition-Notification-To",
     [](HeaderParser& p) {
       p.ReadMailboxes(p.header_.notification);
       p.header_.flags |= MessageHeader::kWantsNotification;
     }},
    {"Distribution", [](HeaderParser& p) { p.ReadDistribution(); }},
    {"Expires",
     [](HeaderParser& p) {
       int zone;
       p.ReadDate(p.header_.expires, zone);
       if (p.header_.expires.IsSet()) p.header_.flags |= MessageHeader::kHasExpires;
     }},
    {"Followup-To",
     [](HeaderParser& p) { p.ReadGroups(p.header_.followup_to, p.header_.local_followups, true); }},
    {"From", [](HeaderParser& p) { p.ReadFrom(); }},
    {"In-Reply-To", [](HeaderParser& p) { p.ReadInReplyTo(); }},
    {"Keywords", [](HeaderParser& p) { p.ReadKeywords(); }},
    {"Lines", [](HeaderParser& p) { p.ReadLines(); }},
    {"Message-ID", [](HeaderParser& p) { p.ReadMessageId(p.header_.message_id, Mode::kRaw); }},
    {"MIME-Version", [](HeaderParser& p) { p.ReadMimeVersion(); }},
    {"Newsgroups", [](HeaderParser& p) { p.ReadGroups(p.header_.newsgroups, p.header_.local_groups, false); }},
    {"Organization", [](HeaderParser& p) { p.ReadText(p.header_.organization); }},
    {"Read-Receipt-To", [](HeaderParser& p) { p.ReadRecipients(p.header_.read_receipt); }},
    {"Received", [](HeaderParser& p) { p.ReadReceived(); }},
    {"References", [](HeaderParser& p) { p.ReadReferences(); }},
    {"Reply-To", [](HeaderParser& p) { p.ReadReplyTo(); }},
    {"Resent-Bcc",
     [](HeaderParser& p) {
       // From here on ReadReceived takes neither ids nor recipients from the Received lines
       // further down.
       p.header_.has_resent_recipients = true;
       p.ReadRecipients(p.header_.resent.bcc);
     }},
    {"Resent-Cc",
     [](HeaderParser& p) {
       p.header_.has_resent_recipients = true;
       p.ReadRecipients(p.header_.resent.cc);
     }},
    {"Resent-Date", [](HeaderParser& p) { p.ReadDate(p.header_.resent.date, p.header_.resent.date_zone); }},
    {"Resent-From", [](HeaderParser& p) { p.ReadMailboxes(p.header_.resent.from); }},
    {"Resent-Message-ID", [](HeaderParser& p) { p.ReadMessageId(p.header_.resent.message_id, Mode::kNormal); }},
    {"Resent-Reply-To", [](HeaderParser& p) { p.ReadRecipients(p.header_.resent.reply_to); }},
    {"Resent-Sender", [](HeaderParser& p) { p.ReadSingle(p.header_.resent.sender); }},
    {"Resent-To",
     [](HeaderParser& p) {
       p.header_.has_resent_recipients = true;
       p.ReadRecipients(p.header_.resent.to);
     }},
    {"Return-Path",
     [](HeaderParser& p) {
       if (p.CheckDuplicate(!p.header_.return_path.empty())) return;
       p.Begin(Mode::kNormal);
       p.header_.return_path = FormatRouteAddr(p.AngleAddrOrEmpty());
       p.Expect(kEnd);
     }},
    {"Return-Receipt-To", [](HeaderParser& p) { p.ReadRecipients(p.header_.return_receipt); }},
    {"See-Also", [](HeaderParser& p) { p.CheckIds(); }},
    {"Sender", [](HeaderParser& p) { p.ReadSingle(p.header_.sender); }},
    {"Subject", [](HeaderParser& p) { p.ReadSubject(); }},
    {"Summary",
     [](HeaderParser& p) {
       p.ReadText(p.header_.summary);
       p.header_.flags |= MessageHeader::kHasSummary;
     }},
    {"Supersedes",
     [](HeaderParser& p) {
       // The ids share a list with those of a cancel, so this line is refused once a Control line
       // was read.
       if (p.CheckDuplicate(!p.header_.cancelled_ids.empty() || p.header_.has_control)) return;
       p.Begin(Mode::kRaw);
       p.ReadIds(p.header_.cancelled_ids);
     }},
    {"To",
     [](HeaderParser& p) {
       if (!p.options_.ignore_to) p.ReadRepeatable(p.header_.to);
     }},
    {"X-Mailer", [](HeaderParser& p) { p.ReadMailer(true); }},
    {"X-Mailing-Lists",
     [](HeaderParser& p) {
       p.header_.has_mailing_lists = true;
       p.ReadGroups(p.header_.newsgroups, p.header_.local_groups, false);
     }},
    {"X-Newsreader", [](HeaderParser& p) { p.ReadMailer(false); }},
};

const HeaderParser::Entry* HeaderParser::FindEntry(std::string_view name) {
  constexpr auto kSortsBefore = [](std::string_view a, std::string_view b) {
    constexpr auto kFold = [](char c) { return ToLower(c); };
    return std::ranges::lexicographical_compare(a, b, {}, kFold, kFold);
  };
  // The binary search below misses a name that stands out of order, so a misplaced entry fails to
  // compile. The check needs a comparison that works at compile time, and its order must agree
  // with LessNoCase.
  static_assert(std::ranges::is_sorted(kHeaders, kSortsBefore, &Entry::name));
  const Entry* found = std::ranges::lower_bound(kHeaders, name, LessNoCase(), &Entry::name);
  return found != std::end(kHeaders) && EqualsNoCase(found->name, name) ? found : nullptr;
}

bool IsKnownHeaderLine(std::string_view line) {
  line = Trim(line);
  const std::string_view name = HeaderName(line);
  const std::string_view colon = Trim(line.substr(name.size()));
  if (name.empty() || !colon.starts_with(':') || Trim(colon.substr(1)).empty()) return false;
  return IsExtensionHeader(name) || HeaderParser::FindEntry(name);
}

HeaderParser::HeaderParser(MessageHeader& header, const ParseOptions& options) : header_(header), options_(options) {
  SetReporting(options.title);
}

bool MessageHeader::ParseHeaders(std::span<const std::string> header_lines, const ParseOptions& options) {
  // Without this, the duplicate checks would take values from an earlier header for repeated
  // lines.
  Reset();
  return HeaderParser(*this, options).ParseAll(header_lines);
}

bool HeaderParser::ParseAll(std::span<const std::string> lines) {
  HeaderLines source(lines);
  bool clean = true;
  int count = 0;
  int with_colon = 0;
  std::size_t room = kMostParsed;
  for (; source.Next(); ++count) {
    const std::string_view line = Trim(source.text());
    // An oversized header is passed over whole and takes no room, so smaller ones behind it are
    // still read. It does add to count, and so lowers the share of lines with a colon.
    if (line.size() > room) continue;
    room -= line.size();
    const std::string_view name = HeaderName(line);
    SetContext(name, line);
    if (name.empty()) Report(text::kBadHeaderName);
    value_ = Trim(line.substr(name.size()));
    if (value_.starts_with(':')) {
      ++with_colon;
      value_ = Trim(value_.substr(1));
      if (const Entry* entry = FindEntry(name)) {
        entry->read(*this);
      } else {
        BeginValue(value_, Mode::kNone);
        if (!IsExtensionHeader(name)) Confirm(text::kUnknownHeader);
      }
    } else {
      Report(text::kHeaderColonMissing);
      // HasBlankContinuation stays true once such a line was seen, so a later line without a colon
      // can't take the suspicion back.
      header_.is_suspect = source.HasBlankContinuation();
    }
    clean = clean && errors() == 0;
  }
  // Whole percents: one of three headers with a colon gives 33 and is suspect, one of two gives 50
  // and isn't.
  if (count > 0 && with_colon * 100 / count < 50) header_.is_suspect = true;
  if (!clean || !IsReporting()) return clean;
  TestRequired();
  return errors() == 0;
}

void HeaderParser::TestRequired() {
  // A subject of just "Re:" is stored empty but sets kIsReply, so it doesn't count as missing.
  // In-Reply-To and References set the flag as well.
  const bool needs_subject = !options_.ignore_subject && header_.subject.empty() && !(header_.flags & header_.kIsReply);
  auto missing = [&](const char* name) {
    SetContext(name, {});
    Report(text::kHeaderLineMissing);
  };
  if (header_.from.empty()) return missing("From");
  if (header_.IsNews()) {
    if (header_.newsgroups.empty()) return missing("Newsgroups");
    if (needs_subject) return missing("Subject");
    return;
  }
  const Correspondence& resent = header_.resent;
  if (!options_.ignore_to && header_.to.empty() && header_.cc.empty() && header_.bcc.empty() && resent.to.empty() &&
      resent.cc.empty() && resent.bcc.empty())
    return missing("To");
  SetContext("Subject", {});
  if (needs_subject) Confirm(text::kHeaderLineMissing);
}

void HeaderParser::Begin(Mode mode) {
  // Raw mode is kept only for articles while reporting. In other cases the scanner gets normal
  // mode, so readers ask IsRawMode() instead of relying on the mode they passed.
  if (mode == Mode::kRaw && !(IsReporting() && header_.IsNews())) mode = Mode::kNormal;
  BeginValue(value_, mode);
}

// Tells the caller to leave, so that the first value stays. Where the test looks at the stored
// field, a first line with an empty value doesn't count.
bool HeaderParser::CheckDuplicate(bool is_set) {
  if (is_set) Report(text::kDuplicatedHeaderLine);
  return is_set;
}

void HeaderParser::ReadText(std::string& text) {
  if (CheckDuplicate(!text.empty())) return;
  BeginValue(value_, Mode::kNone);
  text = DecodeWords(value_);
}

void HeaderParser::ReadRaw(std::string& text) {
  if (CheckDuplicate(!text.empty())) return;
  BeginValue(value_, Mode::kNone);
  text = value_;
}

std::string HeaderParser::TakeWord() {
  // Copied before Expect, which moves on to the next token. If there is no word, the result is
  // empty and Expect counts the error.
  std::string word(IsWord() ? value() : "");
  Expect(kWord);
  return word;
}

void HeaderParser::ReadToken(std::string& text, Mode mode) {
  if (CheckDuplicate(!text.empty())) return;
  Begin(mode);
  text = TakeWord();
  Expect(kEnd);
}

void HeaderParser::ReadDate(TimeValue& time, int& zone) {
  if (CheckDuplicate(time.IsSet())) return;
  const HeaderDate date = ParseDateValue(*this, value_);
  time = date.time;
  zone = date.zone;
  Expect(kEnd);
}

void HeaderParser::ReadMessageId(std::string& id, Mode mode) {
  if (CheckDuplicate(!id.empty())) return;
  Begin(mode);
  const int before = errors();
  id = MessageId();
  if (errors() != before) {
    // Messages are told apart by their ids, so a malformed one counts as it is written.
    id = value_.substr(value_.starts_with('<'));
    // "<a b@c> x" has lost its opening bracket, is cut at the ">" to "a b@c", and ends as
    // "<ab@c>". Without a ">" the whole rest counts.
    id.resize(std::min(id.size(), id.find('>')));
    CollapseBlanks(id, Blanks::kRemove);
    if (id.empty()) return;
    id = "<" + id + ">";
  }
  Expect(kEnd);
  using Source = MessageHeader::IdSource;
  // The first header that can name the message wins, be it Message-ID, Resent-Message-ID or a
  // Received line. Comparing addresses tells which field is being read; Content-ID makes no claim.
  if (header_.primary_id_ != Source::kNone) return;
  if (&id == &header_.message_id) header_.primary_id_ = Source::kMessage;
  if (&id == &header_.resent.message_id) header_.primary_id_ = Source::kResent;
}

void HeaderParser::ReadMailboxes(Mailboxes& list) {
  if (CheckDuplicate(!list.empty())) return;
  Begin(Mode::kNormal);
  MailboxList(list);
  Expect(kEnd);
}

void HeaderParser::ReadRecipients(Mailboxes& list) {
  if (!CheckDuplicate(!list.empty())) ReadRepeatable(list);
}

void HeaderParser::ReadRepeatable(Mailboxes& list) {
  // A repeated line is reported, but its addresses are still added. An empty value is accepted, as
  // in the bare "Bcc:" that PrepareForSending leaves.
  CheckDuplicate(!list.empty());
  Begin(Mode::kNormal);
  if (!Is(kEnd)) AddressList(list);
  Expect(kEnd);
}

void HeaderParser::ReadSingle(NamedAddress& mailbox) {
  if (CheckDuplicate(!mailbox.address.empty())) return;
  Begin(Mode::kRaw);
  mailbox = ReadMailbox();
  Expect(kEnd);
}

void HeaderParser::ReadFrom() {
  if (CheckDuplicate(!header_.from.empty())) return;
  Begin(header_.IsNews() ? Mode::kRaw : Mode::kNormal);
  if (Is(kEnd)) return;
  const int before = errors();
  SetInList(true);
  header_.from.push_back(ReadMailbox());
  const bool is_sound = errors() == before;
  // An article is read for one author; what follows is left for Expect(kEnd) to refuse.
  const bool has_more = !header_.IsNews() && NextEntry(before);
  SetInList(false);
  if (has_more) MailboxList(header_.from);
  // In "Example, Ann <ann@example.com>" the first entry is only the beginning of a name.
  if (!is_sound && header_.from.size() > 1) header_.from.erase(header_.from.begin());
  Expect(kEnd);
}

void HeaderParser::ReadReplyTo() {
  if (!header_.IsNews()) return ReadRecipients(header_.reply_to);
  if (CheckDuplicate(!header_.reply_to.empty())) return;
  Begin(Mode::kRaw);
  const int before = errors();
  NamedAddress mailbox = ReadMailbox();
  if (errors() == before) header_.reply_to.push_back(std::move(mailbox));
  Expect(kEnd);
}

void HeaderParser::ReadApproved() {
  if (CheckDuplicate(header_.has_approved)) return;
  // Set before the kind of message is looked at, so mail also notes the line, but no addresses are
  // read from it.
  header_.has_approved = true;
  if (!header_.IsNews()) return;
  Begin(Mode::kRaw);
  do {
    Accept(kWhitespace);
    const int before = errors();
    NamedAddress mailbox = ReadMailbox();
    if (errors() == before) header_.approved.push_back(std::move(mailbox));
    Accept(kWhitespace);
  } while (SkipCommas());
  Expect(kEnd);
}

void HeaderParser::ReadSubject() {
  if (options_.ignore_subject || CheckDuplicate(!header_.subject.empty())) return;
  // Prefixes go before and after decoding: in "Re: =?iso-8859-1?q?Re:_Plan?=" the first pass takes
  // the plain "Re:" and the second the one that decoding brings out, leaving "Plan".
  header_.has_reply_prefix = SkipReplyPrefixes(value_);
  if (!header_.has_reply_prefix && !(header_.flags & MessageHeader::kIsReply)) BeginValue(value_, Mode::kNone);
  const std::string decoded = DecodeWords(value_);
  std::string_view subject = decoded;
  if (SkipReplyPrefixes(subject)) header_.has_reply_prefix = true;  // many mailers encode it with the rest
  if (header_.has_reply_prefix) header_.flags |= MessageHeader::kIsReply;
  header_.subject = subject;
}

void HeaderParser::ReadMailer(bool is_mail) {
  BeginValue(value_, Mode::kNone);
  if (!StartsWithNoCase(value_, "Larkmoor")) return;
  if (is_mail)
    header_.flags |= MessageHeader::kIsMail;
  else
    header_.flags &= ~MessageHeader::kIsMail;
}

void HeaderParser::ReadIds(std::vector<std::string>& ids) {
  do {
    const int before = errors();
    std::string id = MessageId();
    if (errors() == before) ids.push_back(std::move(id));
    if (IsRawMode() && !Is(kEnd)) Expect(kWhitespace);
  } while (!Is(kEnd));
}

// The ids are read for their errors and then dropped.
void HeaderParser::CheckIds() {
  std::vector<std::string> ids;
  Begin(Mode::kRaw);
  ReadIds(ids);
}

void HeaderParser::ReadControl() {
  if (CheckDuplicate(header_.has_control)) return;
  Begin(Mode::kRaw);
  const bool is_cancel = EqualsNoCase(raw(), "cancel");
  Expect(kWord);
  if (!is_cancel) return;
  if (IsRawMode()) Expect(kWhitespace);
  ReadIds(header_.cancelled_ids);
}

// People write names between the ids. When errors are being reported, these must be valid phrases.
void HeaderParser::SkipToId() {
  while (!Is('<') && !Is(kEnd)) {
    if (!IsReporting())
      Next();
    else if (IsWord())
      Phrase();
    else
      return;
  }
}

// Malformed ids are common, and only serve to find the message that has the same one. Whoever answers it can't mend
// them, so they are no errors. `last_end` is the place of the value's last ">": a hostile one has thousands of "<" and
// no end to look for.
std::string HeaderParser::IdOfOther(std::size_t last_end) {
  // From the current token to the end of the value. This needs raw() and rest() to lie next to
  // each other in value_.
  const std::string_view text(raw().data(), raw().size() + rest().size());
  // Past the last ">" the ordinary reader takes over. Up to there a ">" is sure to be found, so
  // the search below can't fail.
  if (!Is('<') || last_end == value_.npos || text.data() > value_.data() + last_end) return MessageId();
  const std::size_t end = text.find('>');
  while (!Is(kEnd) && raw().data() <= text.data() + end) Next();
  // "<a b@c>" becomes "<ab@c>". An empty pair of brackets gives no id.
  std::string id(text.substr(0, end + 1));
  CollapseBlanks(id, Blanks::kRemove);
  return id == "<>" ? "" : id;
}

void HeaderParser::ReadInReplyTo() {
  if (CheckDuplicate(!header_.in_reply_to.empty())) return;
  header_.flags |= MessageHeader::kIsReply;
  Begin(Mode::kNormal);
  const std::size_t last_end = value_.rfind('>');
  for (SkipToId(); !Is(kEnd); SkipToId()) {
    const int before = errors();
    std::string id = IdOfOther(last_end);
    if (errors() == before && header_.in_reply_to.empty()) header_.in_reply_to = std::move(id);
  }
}

void HeaderParser::ReadReferences() {
  if (CheckDuplicate(!header_.references.empty())) return;
  header_.flags |= MessageHeader::kIsReply;
  Begin(header_.IsNews() ? Mode::kRaw : Mode::kNormal);
  if (!IsRawMode()) SkipToId();
  const std::size_t last_end = value_.rfind('>');
  while (!Is(kEnd)) {
    const int before = errors();
    std::string id = IdOfOther(last_end);
    if (errors() == before && !id.empty()) {
      auto& references = header_.references;
      // The first reference and the latest ones stay: of 22 ids, the second and third are dropped,
      // which leaves 20.
      if (references.size() == kMostReferences) references.erase(references.begin() + 1);
      references.push_back(std::move(id));
    }
    if (!IsRawMode())
      SkipToId();
    else if (!Is(kEnd))
      Expect(kWhitespace);
  }
}

void HeaderParser::ReadGroups(std::vector<std::string>& groups, int& local, bool is_followup) {
  // "Followup-To: poster" leaves the list empty, so the flag has to show that such a line was
  // read.
  if (CheckDuplicate(!groups.empty() || (is_followup && header_.flags & MessageHeader::kFollowupToPoster))) return;
  Begin(Mode::kRaw);
  bool to_poster = false;
  do {
    const int before = errors();
    std::string name = NewsgroupName();
    const bool clean = errors() == before;
    const bool is_poster = EqualsNoCase(name, "poster");
    // Goes on to the condition below, and with it to the next name. For Followup-To a faulty name
    // is still compared with "poster" and the groups, but not stored.
    if (!clean && !is_followup) continue;
    if (is_poster && is_followup) {
      if (std::exchange(to_poster, true)) Report(text::kRepeatedPoster);
    } else if (is_poster) {
      Report(text::kPosterIsNoNewsgroup);
    } else if (groups.size() == kMostGroups) {
      Report(text::kTooManyNewsgroups);
    } else if (std::ranges::any_of(groups, [&](const std::string& group) { return EqualsNoCase(group, name); })) {
      Report(FormatRes(text::kRepeatedNewsgroup, name));
    } else if (clean) {
      if (name.starts_with('!')) ++local;
      groups.push_back(std::move(name));
    }
  } while (SkipSeparators());
  Expect(kEnd);
  if (to_poster) {
    header_.flags |= MessageHeader::kFollowupToPoster;
    if (!groups.empty()) Report(text::kPosterWithNewsgroups);
    // "poster" wins over groups named beside it. With local at 0 the last check has nothing to
    // report.
    groups.clear();
    local = 0;
  }
  // Groups must be all local or all not: one local group among two is reported.
  if (local > 0 && local != int(groups.size())) Report(text::kLocalAndGlobalGroups);
}

// The first separator must be a comma; after it, further commas and semicolons count as one, so
// "a.b,;c.d" has two names.
bool HeaderParser::SkipSeparators() {
  if (!Accept(',')) return false;
  while (Accept(',') || Accept(';')) {
  }
  return true;
}

void HeaderParser::ReadDistribution() {
  if (CheckDuplicate(!header_.distribution.empty())) return;
  Begin(Mode::kRaw);
  do {
    std::string word(raw());
    if (!Expect(kWord)) continue;
    if ((Is(kWhitespace) || Is(',') || Is(kEnd)) && header_.distribution.size() < kMostGroups)
      header_.distribution.push_back(std::move(word));
    Accept(kWhitespace);
  } while (Accept(','));
  Expect(kEnd);
}

// Checks pairs like "a.b:12" and stores nothing.
void HeaderParser::ReadArticleNames() {
  Begin(Mode::kRaw);
  do {
    NewsgroupName();
    Expect(':');
    Expect(kWord);
    if (IsRawMode() && !Is(kEnd)) Expect(kWhitespace);
  } while (!Is(kEnd));
}

void HeaderParser::ReadKeywords() {
  Begin(header_.IsNews() ? Mode::kRaw : Mode::kNormal);
  do {
    // Phrases are checked and thrown away; no field takes the keywords.
    Phrase();
  } while (SkipCommas());
  Expect(kEnd);
}

void HeaderParser::ReadLines() {
  // Zero means unset, so a second line after "Lines: 0" is read as if it were the first.
  if (CheckDuplicate(header_.lines != 0)) return;
  Begin(Mode::kNumbers);
  if (Is(kNumber)) header_.lines = ParseNumber(raw());
  Expect(kNumber);
  Expect(kEnd);
}

void HeaderParser::ReadMimeVersion() {
  if (CheckDuplicate(header_.has_mime_version)) return;
  header_.has_mime_version = true;
  Begin(Mode::kNumbers);
  Expect(kNumber);
  Expect('.');
  Expect(kNumber);
  Expect(kEnd);
}

Parameters HeaderParser::ReadParameters() {
  auto skip = [&] {
    while (!Is(';') && !Is(kEnd)) Next();
  };
  // Some mailers forget the semicolon, and a boundary would be lost.
  auto begins_without_mark = [&] { return !IsReporting() && Is(kWord) && Trim(rest()).starts_with('='); };
  Parameters written;
  // Without reporting, "text/plain charset=utf-8" is read as if the semicolon were there; with
  // reporting it is an error.
  while (Accept(';') || begins_without_mark()) {
    Parameter parameter;
    parameter.name = raw();
    if (!Expect(kWord) || !Expect('=')) {
      // Gives up this parameter alone; the next ";" starts a new one.
      skip();
      continue;
    }
    // Taken before the value is consumed, because the repair below needs the text from its first
    // character on.
    const std::string_view text(raw().data(), raw().size() + rest().size());
    const bool is_quoted = Is(kQuotedString);
    parameter.value = is_quoted ? QuotedValue(raw()) : std::string(value());
    const bool clean = is_quoted ? Accept(kQuotedString) : Expect(kWord);
    // In "name=my file.txt; size=3" the scanner takes "my", and "file.txt" is left over. The value
    // then becomes the text up to the ";", which is "my file.txt". A quoted value stays as its
    // quotes had it.
    if (!Is(';') && !Is(kEnd) && !begins_without_mark()) {
      if (clean) Expect(kEnd);
      skip();
      // A boundary with "=", a path or a name with blanks, all without the quotes that they need.
      if (!is_quoted) parameter.value = Trim(text.substr(0, text.find(';')));
    }
    if (written.size() < kMostParameters) written.push_back(std::move(parameter));
  }
  Expect(kEnd);
  return AssembleParameters(written);
}

void HeaderParser::ReadDisposition() {
  ContentFields& content = header_.content;
  if (CheckDuplicate(!content.disposition.empty())) return;
  Begin(Mode::kMime);
  content.disposition = TakeWord();
  content.disposition_parameters = ReadParameters();
}

void HeaderParser::ReadContentType() {
  ContentFields& content = header_.content;
  if (CheckDuplicate(!content.type.empty())) return;
  Begin(Mode::kMime);
  content.type = TakeWord();
  if (Expect('/')) content.subtype = TakeWord();
  content.type_parameters = ReadParameters();

  if (!EqualsNoCase(content.type, "message") || !EqualsNoCase(content.subtype, "partial")) return;
  if (const std::string* id = FindParameter(content.type_parameters, "id")) header_.partial_id = "<\"" + *id + "\">";
  auto count = [&](const char* name) {
    const std::string* text = FindParameter(content.type_parameters, name);
    const std::uint32_t number = text ? ParseNumber(*text) : 0;
    // Too large a number becomes 0; cut to 16 bits, 65537 would pass for part 1.
    return std::uint16_t(number <= 0xFFFF ? number : 0);
  };
  header_.partial_number = count("number");
  header_.partial_total = count("total");
}

// "from host by host with protocol id <id> for <address>", up to the ";" before the date. Returns false for any other
// form.
bool HeaderParser::ReadStation(ReceivedStamp& stamp) {
  while (!Is(';') && !Is(kEnd)) {
    const std::string_view clause = raw();
    if (!Expect(kWord)) return false;
    // An error in a clause makes the whole line an unknown form; what was read into stamp before
    // stays there.
    const int before = errors();
    if (EqualsNoCase(clause, "from")) {
      stamp.host = Domain(Strictness::kLoose);
    } else if (EqualsNoCase(clause, "by")) {
      Domain(Strictness::kLoose);
    } else if (EqualsNoCase(clause, "via")) {
      Expect(kWord);
    } else if (EqualsNoCase(clause, "with")) {
      stamp.protocol = TakeWord();
    } else if (EqualsNoCase(clause, "id")) {
      if (IsWord()) {
        LocalPart();  // not a message's id
      } else if (std::string id = MessageId(); errors() == before) {
        stamp.id = std::move(id);
      }
    } else if (EqualsNoCase(clause, "for")) {
      do {
        // A bare "a@b" gets brackets, so both forms end up written alike. More addresses may
        // follow if they are in brackets.
        const std::string address = Is('<') ? FormatRouteAddr(RouteAddr()) : "<" + ReadMailbox().address + ">";
        if (errors() == before) stamp.recipients.push_back(address);
      } while (Is('<'));
    } else {
      // An unknown word passes only as the last one of the value; otherwise this counts an error
      // and the line is refused.
      Expect(kEnd);
    }
    if (errors() != before) return false;
  }
  return true;
}

void HeaderParser::ReadReceived() {
  ++header_.received_count;
  Begin(Mode::kNormal);
  if (Is(kEnd)) return;
  ReceivedStamp stamp;
  // rest() begins behind the current token, so with "by b; today" and the scanner at ";" the place
  // is 11 - 6 - 1 = 4. In other forms the last ";" is taken; if there is none, no date is read.
  const std::size_t date_mark = ReadStation(stamp) ? value_.size() - rest().size() - Is(';') : value_.rfind(';');
  const bool is_import = EqualsNoCase(stamp.protocol, "IMPORT");
  header_.is_imported |= is_import;
  if (date_mark < value_.size()) {
    const HeaderDate date = ParseDateValue(*this, value_.substr(date_mark + 1));
    Expect(kEnd);
    // The first line with a date gives the time of arrival, except an import, which is passed
    // over.
    if (!header_.received_time.IsSet() && date.time.IsSet() && !is_import) {
      header_.received_time = date.time;
      header_.received_zone = date.zone;
    }
  }

  if (header_.has_resent_recipients) return;
  const bool is_pop3 = EqualsNoCase(stamp.protocol, "POP3");
  // Among lines with an id, the first that came by POP3 or whose id DecodeOwnMessageId accepts
  // becomes own_received.
  if (header_.own_received.id.empty() && !stamp.id.empty() && (is_pop3 || DecodeOwnMessageId(stamp.id))) {
    // The address in a POP3 line can be the mailbox's login, so it doesn't count as a recipient.
    if (is_pop3) stamp.recipients.clear();
    header_.own_received = std::move(stamp);
    if (header_.primary_id_ == MessageHeader::IdSource::kNone) header_.primary_id_ = MessageHeader::IdSource::kReceived;
  } else if (!is_pop3 && header_.foreign_recipients.empty()) {
    header_.foreign_recipients = std::move(stamp.recipients);
  }
}

}  // namespace message
