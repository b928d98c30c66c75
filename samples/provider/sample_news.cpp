/*
 * Builds the sample articles from a table that holds each header field by itself, unlike the
 * sample mail, whose texts contain most of their headers. SampleArticles joins the fields to one
 * text per row, and IdsOf turns the short names of the table into message ids, both for an article
 * and for its parents, so that the two always match.
 */
#include "samples/provider/sample_messages.h"

namespace samples {
namespace {

struct Sample {
  int hours_ago;
  std::string_view id, parents;  // The parents are parted by blanks, the oldest first.
  std::string_view groups, author, subject, body;
};

constexpr std::string_view kBirds = "rec.birds.moorland", kBaking = "rec.food.baking";
constexpr std::string_view kBen = "Ben Harlow <ben@example.org>", kCleo = "Cleo Marsh <cleo@example.net>",
                           kDora = "Dora Finch <dora@example.net>", kEdgar = "Edgar Pike <edgar@example.org>",
                           kFay = "Fay Osgood <fay@example.net>", kGil = "Gil Tranter <gil@example.org>";

// The rows are grouped by newsgroup and thread, not by date: "sour-1" is older than "crumbs"
// before it. Some threads are broken within the data. "lark-5" has a reply's subject but no
// parents, and "owl-2" names a parent that has no row. "crumbs" is one article in two groups,
// which are parted by a comma without a blank.
constexpr Sample kArticles[] = {
    {40, "lark-1", "", kBirds, kFay, "Skylark or meadow pipit?",
     "A small brown bird rose from the heather, sang, and came down like a\nparachute. Which was it?\n"},
    {38, "lark-2", "lark-1", kBirds, kBen, "Re: Skylark or meadow pipit?",
     "Fay Osgood wrote:\n> sang, and came down like a parachute\n\nA pipit. A lark stays up until your neck hurts.\n"},
    {36, "lark-3", "lark-1 lark-2", kBirds, kFay, "Re: Skylark or meadow pipit?",
     "Ben Harlow wrote:\n> A lark stays up until your neck hurts.\n\nMy neck is fine, so a pipit it was. Thank you.\n"},
    {35, "lark-4", "lark-1", kBirds, kEdgar, "Re: Skylark or meadow pipit?",
     "Next time look at the head. The lark has a small crest.\n"},
    {30, "lark-5", "", kBirds, kGil, "Re: Skylark or meadow pipit?",
     "My news program has lost the thread, but I vote for the pipit, too.\n"},
    {28, "curlew-1", "", kBirds, kCleo, "The curlews are back", "Three pairs by the reservoir this morning.\n"},
    {25, "curlew-2", "curlew-1", kBirds, kBen, "Re: The curlews are back",
     "> Three pairs by the reservoir this morning.\n\nA week earlier than last year. Please keep dogs on the lead.\n"},
    {22, "owl-2", "owl-1", kBirds, kEdgar, "Re: Owl by daylight",
     "The question has not reached my server, but that will be a short-eared owl.\n"},
    {20, "quiz", "", kBirds, kGil, "A riddle", "Which bird says its own name and builds no nest?\n\f\nThe cuckoo.\n"},
    {18, "crumbs", "", "rec.birds.moorland,rec.food.baking", kDora, "Is stale bread bad for birds?",
     "I bake more than we eat. May the rest go on the bird table?\n"},
    {39, "sour-1", "", kBaking, kEdgar, "My sourdough is a brick",
     "The third loaf in a row. It would stop a door. What am I doing wrong?\n"},
    {37, "sour-2", "sour-1", kBaking, kDora, "Re: My sourdough is a brick",
     "Edgar Pike wrote:\n> It would stop a door.\n\nHow warm is your kitchen? Below twenty degrees it needs all "
     "night.\n"},
    {33, "sour-3", "sour-1 sour-2", kBaking, kEdgar, "Re: My sourdough is a brick",
     "> How warm is your kitchen?\n\nFourteen. I see.\n"},
    {12, "sour-4", "sour-1 sour-2 sour-3", kBaking, kEdgar, "Re: My sourdough is a brick",
     "Fifteen hours in the airing cupboard, and it has holes in it. Holes!\n"},
    {8, "scone-1", "", kBaking, kCleo, "Jam first or cream first?", "I ask only for information.\n"},
    {6, "scone-2", "scone-1", kBaking, kFay, "Re: Jam first or cream first?",
     "One half each way, and nobody need fall out.\n"},
};

std::string IdsOf(std::string_view names) {
  std::string ids = "<";
  for (char c : names) ids += c == ' ' ? "@news.example> <" : std::string(1, c);
  return ids + "@news.example>";
}

}  // namespace

std::vector<std::string> SampleArticles() {
  std::vector<std::string> articles;
  for (const Sample& sample : kArticles) {
    std::string text = "Path: news.example!not-for-mail\nFrom: " + std::string(sample.author) +
                       "\nNewsgroups: " + std::string(sample.groups) + "\nSubject: " + std::string(sample.subject) +
                       "\n" + DateLine(sample.hours_ago) + "Message-ID: " + IdsOf(sample.id) + "\n";
    // The first article of a thread has no parents. IdsOf would make the id "<@news.example>" of
    // the empty list.
    if (!sample.parents.empty()) text += "References: " + IdsOf(sample.parents) + "\n";
    // The LF in between gives the blank line that ends the header.
    articles.push_back(text + "\n" + std::string(sample.body));
  }
  return articles;
}

}  // namespace samples
