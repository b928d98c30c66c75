/*
 * Times the reading of headers and the merging of recipients with Google Benchmark. One case reads
 * a typical header and gives its speed in bytes; the other two run at 10000 and 40000 entries to
 * show how the time grows. With four times the entries, linear work takes about 4 times as long
 * and quadratic work 16 times. Input is built before the timed loops, so that only the calls under
 * test and what they need afresh are measured.
 */
#include <benchmark/benchmark.h>

#include "message/header/message_header.h"
#include "message/header/recipients.h"

namespace message {
namespace {

// 2 KB, as mail arrives.
const std::vector<std::string>& Sample() {
  // Built at the first call and kept. Folded headers stay folded: a continuation is an entry of
  // its own that begins with a tab or blanks.
  static const std::vector<std::string> lines{
      "Return-Path: <owner-list@lists.example.org>",
      "Received: from mx.example.org (mx.example.org [192.0.2.10])",
      "\tby mail.example.com (8.9.1/8.9.1) with ESMTP id NAA12345",
      "\tfor <ann@example.com>; Tue, 15 Dec 1998 13:45:10 +0100 (MET)",
      "Received: from lists.example.org (IDENT:root@lists.example.org [192.0.2.20])",
      "\tby mx.example.org (8.8.8/8.8.8) with SMTP id MAA23456;",
      "\tTue, 15 Dec 1998 12:44:59 GMT",
      "Received: (from majordom@localhost) by lists.example.org (8.8.5/8.8.5)",
      "\tid MAA34567 for list-outgoing; Tue, 15 Dec 1998 12:40:03 GMT",
      "Received: from dialup-17.example.net (dialup-17.example.net [198.51.100.17])",
      "\tby lists.example.org (8.8.5/8.8.5) with SMTP id MAA45678",
      "\tfor <list@lists.example.org>; Tue, 15 Dec 1998 12:39:58 GMT",
      "Received: from desk (desk.example.net [198.51.100.18]) by dialup-17.example.net (8.9.1/8.9.1)",
      "\twith SMTP id LAA56789 for <list@lists.example.org>; Tue, 15 Dec 1998 12:39:41 GMT",
      "Message-ID: <36765A1B.4F2D1C3E@example.net>",
      "Date: Tue, 15 Dec 1998 12:39:39 +0000",
      "From: =?iso-8859-1?Q?Andr=E9?= Example <andre@example.net>",
      "Organization: Example Widgets, Research",
      "X-Mailer: Mozilla 4.5 [en] (Win98; I)",
      "X-Accept-Language: en,fr",
      "MIME-Version: 1.0",
      "To: List members <list@lists.example.org>",
      "CC: \"Example, Ann\" <ann@example.com>, bob@example.com (Bob), carol@example.com,",
      "        Dave Example <dave@example.com>",
      "Subject: Re: [list] Widgets and how to turn them =?iso-8859-1?Q?(na=EFvely)?=",
      "References: <19981214101010.12345@example.com> <3675FFFF.1A2B3C4D@example.net>",
      "  <19981214223344.AAA1234@dialup.example.com> <3676AAAA.5E6F7A8B@example.org>",
      "In-Reply-To: <3676AAAA.5E6F7A8B@example.org>",
      "Content-Type: multipart/mixed; boundary=\"------------1A2B3C4D5E6F7A8B9C0D1E2F\"",
      "Sender: owner-list@lists.example.org",
      "Precedence: bulk",
      "Reply-To: list@lists.example.org",
      "List-Help: <mailto:majordomo@lists.example.org?body=help>",
      "List-Post: <mailto:list@lists.example.org>",
      "X-Mailing-List: <list@lists.example.org> archive/latest/4711",
  };
  return lines;
}

void ParseHeaders(benchmark::State& state) {
  MessageHeader header;
  std::size_t bytes = 0;
  // The strings have no line ends, so two bytes are added to each for the CRLF it has in a mail.
  for (const std::string& line : Sample()) bytes += line.size() + 2;
  // DoNotOptimize makes the result count as used, so that the compiler can't drop the work. The
  // same header object is filled again in each round.
  for (auto _ : state) benchmark::DoNotOptimize(header.ParseHeaders(Sample()));
  state.SetBytesProcessed(state.iterations() * bytes);
}
BENCHMARK(ParseHeaders)->Name("reading a header of 2 KB");

// Twice the size must not take four times as long.
void ParseManyParameters(benchmark::State& state) {
  std::string line = "Content-Type: text/plain";
  // Gives "; p0*0=x; p1*0=x" and so on: each parameter is the first section of a name of its own,
  // so none can be joined with another. Comparing each with all the earlier ones would show as
  // quadratic time.
  for (int i = 0; i < state.range(0); ++i) line += "; p" + std::to_string(i) + "*0=x";
  MessageHeader header;
  for (auto _ : state) benchmark::DoNotOptimize(header.ParseHeaders({&line, 1}));
}
BENCHMARK(ParseManyParameters)->Name("reading a header line with # parameters")->Arg(10000)->Arg(40000);

void MergeManyRecipients(benchmark::State& state) {
  Mailboxes source;
  // No two addresses are the same, so the merged list can't stay short.
  for (int i = 0; i < state.range(0); ++i) source.push_back({"", std::to_string(i) + "@example.com"});
  for (auto _ : state) {
    // Must be new in each round; otherwise the later rounds would start with a list that is
    // already full.
    Mailboxes recipients;
    // The source is passed twice, so each address has its equal in the other list.
    benchmark::DoNotOptimize(MergeRecipients(recipients, source, source));
  }
}
BENCHMARK(MergeManyRecipients)->Name("merging # recipients")->Arg(10000)->Arg(40000);

}  // namespace
}  // namespace message
