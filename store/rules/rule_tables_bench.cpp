// What it costs to find the seats and boxes of a message.
#include <benchmark/benchmark.h>

#include "store/records/id_list.h"
#include "store/rules/rule_tables.h"

namespace store {
namespace {

// 40 header lines; 200 rules, all of which are tried, 20 of them on the header lines.
void BM_RouteMail(benchmark::State& state) {
  constexpr std::uint8_t kUser = 2, kAddress = 3, kSubject = 4, kExpression = 5;
  std::vector<std::string> header{
      "Return-Path: <bob@mail.example.com>", "To: Ann Example <ann@example.com>, Dan Example <dan@example.org>",
      "Cc: traders@lists.example.com, Cat Example <cat@example.net>", "Subject: Re: the plan for next week",
      "Message-ID: <19990304113656.12345@mail.example.com>"};
  while (header.size() < 20)
    header.push_back("Received: from relay" + std::to_string(header.size()) +
                     ".example.com (relay.example.com [192.0.2.1]) by mail.example.com; Thu, 4 Mar 1999 11:36:56");
  while (header.size() < 40) header.push_back("X-Option-" + std::to_string(header.size()) + ": some value or other");

  SeatTables seats;
  seats.Replace({.users = {{1, "ann", "Ann Example", 0}},
                 .email_names = {{"ann", 1, {1}}},
                 .workgroups = {},
                 .dead_letter_recipients = {}});
  RuleTables rules(seats);
  rules.BeginRules();
  // Each pass adds one routeing rule and one box rule. None of them matches the message, so no
  // early match cuts the search short.
  for (int i = 0; i < 100; ++i) {
    std::string number = std::to_string(i);
    std::string line = "/^(resent-)?(to|cc|bcc)\\s*:.*[,\\s<]list" + number + "@example\\.com([>,\\s]|$)/h";
    RuleText route{i % 10 == 0 ? kExpression : kUser, 0, 0, i % 10 == 0 ? line : "sales" + number + "*"};
    // One seat, number 1, in the form that AddSeatRule reads. The length of 4 is needed because
    // the string would otherwise end at its first NUL.
    route.text.insert(0, std::string("\1\0\1\0", 4));
    rules.AddRule(RuleSink::kRouteing, 0, route);
    RuleText box{kSubject, 1, 0, "*project " + number + "*"};
    if (i % 10 == 0) box = {kExpression, 1, 0, "/^received:.*(spam|junk)" + number + "?\\.example/h"};
    if (i % 10 == 1) box = {kAddress, 1, 0, "*@host" + number + ".example.com"};
    rules.AddRule(100 + std::uint32_t(i), 1, box);
  }
  // With no rule matching, the name "ann" leads to seat 1 and from there to this box, which the
  // loop expects.
  rules.AddDefaultBox(1, 7);
  rules.EndRules();

  MailTraits mail;
  mail.user = "ann";
  mail.to = "ann@example.com";
  mail.from = "bob@example.com";
  mail.subject = "Re: the plan for next week";
  mail.envelope_from = "<bob@example.com>";
  for (auto _ : state) {
    // Made anew in each round because it remembers its lines and what patterns found. A shared one
    // would make all rounds after the first look too cheap.
    RuleHeader fields(header);
    mail.header = &fields;
    if (rules.Route(mail, true).boxes != std::vector<std::uint32_t>{7}) state.SkipWithError("wrong box");
  }
}
BENCHMARK(BM_RouteMail)->Name("routing a message by 200 rules");

}  // namespace
}  // namespace store
