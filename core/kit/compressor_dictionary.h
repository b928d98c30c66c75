// The words in front of every text, for core/kit/compressor.cpp. Stored texts depend on each byte of it.
#pragma once

#include <string_view>

namespace core {

// clang-format off
constexpr std::string_view kDictionary =
    "From Xref: Path: Received: Newsgroups: alt.comp.misc.news.rec.sci.soc.talk.biz.ac..com!.edu!.gov!.net!.o"
    "rg!.co.uk!Apparently-Approved: BCC: BCc: Bcc: Comment: Content-Description: Content-ID: <Content-Id: <Co"
    "ntent-Transfer-Encoding: Content-Type: Date: Distribution: Expires: Followup-To: From: In-Reply-To: <In-"
    "reply-to: <Keywords: Lines: Message-Id: <Message-ID: <MIME-Version: 1.0NNTP-Posting-Host: Nntp-Posting-H"
    "ost: Organization: Originator: References: <Resent-From: Return-Path: Sender: Subject: Re: Summary: Supe"
    "rsedes: X-Mailer: X-Newsreader: PostmasterVIA via  Mon, Tue, Wed, Thu, Fri, Sat, Sun, Jan Feb Mar Apr Ma"
    "y Jun Jul Aug Sep Oct Nov Dec UT UTC GMT EST CST MST PST EDT CDT MDT PDT -0900 -0800 -0700 -0600 -0500 +"
    "0000 +0100 +0200 +0300 199 a A about after again all always am an and another any are around as ask at a"
    "way back be because before between both broad but But by call came can Can come could day did do down ea"
    "ch end even every fact father first follow for For force form from general go good great had half hand h"
    "as have he head her here high him his house how if If ill in In into is it It its just know large last l"
    "ike line little live long look made make many may me men might more most much must my name never new no "
    "not now number of old on one only or order other our out over own part people place point present public"
    " right said same say see seem self she should show side small so some still such take than that That  th"
    "e The their them then there There these they They thing this This those three through time to too turn t"
    "wo under up us use very was way we well went were what when When where which while who will with without"
    " work world would year yet you You your article University Internet writes version programmer software s"
    "upport available information hardware problems wrote files questions using something ftp-list anyone ser"
    "vices systems messages local modems computers directory Thanks access protocols server address think als"
    "o mail does networking running windows uunet zip need connections help Source following applications wan"
    "t find machine really someone different please looking used archives probably possible Alias better Usen"
    "et programs command anything compression email doesn%t read announce Administration Please users Site ge"
    "tting memory answers standard called send being folklore interested appreciated posting actually Communi"
    "cations telnet since etc things bit trying having working However tried including Technology Internation"
    "al change either interface package FTP going text error function everything found example anonymous prog"
    "ramming set mathematics best though got Does documentation already several sure wanted understand define"
    " phone Corporation suggestions original installed thought graphics configuration current performance rem"
    "ember says fax course else stuff start tell try test client rather readers advance able enough above par"
    "ticular home language implementation compatible instead speed believe environment doing experience diffe"
    "rence nothing least screen anybody print tools FAQ features type appropriate Research music www space co"
    "nnected product company Institute free haven%t isn%t won%t quite especially wrong commercial usually sim"
    "ilar default complete give offers second archive Regards written return transfer check College directly "
    "cannot characters times place library whether Computing multiple development various didn%t until recent"
    "ly required correct release although everyone price Department Engineering next Science voice interestin"
    "g solution";
// clang-format on
static_assert(kDictionary.size() == 3546);

}  // namespace core
