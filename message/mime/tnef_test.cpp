/*
 * Builds TNEF streams byte by byte and checks what TnefReader and ShowTnefAsText make of them. The
 * small builders nest: Number makes the integers, Attribute wraps data with its header and sum,
 * and File and Receipt join attributes to whole attachments and messages. Show runs a stream
 * through to plain text. The tests compare attachments with those of the tnef program, then cover
 * receipts, damaged streams and the growth of running time.
 */
#include <gtest/gtest.h>

#include "core/base/little_endian.h"
#include "message/decode/testing/samples.h"
#include "message/mime/tnef_reader.h"
#include "message/mime/tnef_text.h"
#include "testkit/processor_time.h"

namespace message {
namespace {

template <class T>
std::string Number(T value) {
  std::string bytes(sizeof value, '\0');
  StoreLittle(bytes.data(), value);
  return bytes;
}

std::string Attribute(std::uint8_t level, std::uint32_t id, const std::string& data) {
  std::uint16_t sum = 0;
  for (char byte : data) sum = std::uint16_t(sum + std::uint8_t(byte));
  // The type of each argument sets its width in the stream: one byte for the level, four for id
  // and length, two for the sum.
  return Number(level) + Number(id) + Number(std::uint32_t(data.size())) + data + Number(sum);
}

const std::string kStart = Number(0x223E9F78u) + Number(std::uint16_t(1)) + Attribute(1, 0x00089006, Number(0x10000u)) +
                           Attribute(1, 0x00069007, Number(std::uint64_t(1252)));

std::string File(const std::string& title, const std::string& data) {
  // The first byte of the rendering is 1, which makes the attachment a file. The title follows the
  // data here, so the reader must not expect it first.
  return Attribute(2, 0x00069002, Number(std::uint16_t(1)) + std::string(12, '\0')) + Attribute(2, 0x0006800F, data) +
         Attribute(2, 0x00018010, title + '\0');
}

std::string Text(std::uint32_t tag, std::string value) {
  value += '\0';
  // The length counts the final zero but not the padding: "Lunch" has length 6 and takes 8 bytes.
  const auto length = std::uint32_t(value.size());
  value.resize((value.size() + 3) / 4 * 4);
  return Number(tag) + Number(1u) + Number(length) + value;
}

std::string Receipt(std::uint32_t count, const std::string& properties) {
  return kStart + Attribute(1, 0x00078008, std::string("IPM.Microsoft Mail.Read Receipt") + '\0') +
         Attribute(1, 0x00069003, Number(count) + properties);
}

class PlainText : public DisplayText {
 public:
  std::size_t Position() const override { return text.size(); }
  void DropFrom(std::size_t position) override { text.resize(position); }
  std::size_t AddText(std::string_view more, int, CharsetConverter&) override {
    text += more;
    return 0;
  }
  void AddRun(const HtmlRun&) override {}
  void AddHeaderLines(std::span<const std::string>, bool) override {}
  std::string text;
};

std::string Show(const std::string& bytes) {
  PartData data;
  data.Append(bytes);
  PlainText text;
  const bool shown = ShowTnefAsText(text, data);
  // Holds ShowTnefAsText to its promise in every test: it returns true exactly if it wrote
  // something.
  EXPECT_EQ(shown, !text.text.empty());
  return text.text;
}

TEST(Tnef, GivesAttachmentsAsOtherReadersDo) {
  TestFolder folder;
  const std::string report = RandomBytes(100'000), note = "note";
  const std::string bytes = kStart + File("report.doc", report) + File("note.txt", note);
  folder.Write("winmail.dat", bytes);
  OutputOf(folder, "tnef winmail.dat");
  EXPECT_TRUE(folder.Read("report.doc") == report) << "package tnef";

  PartData data;
  data.Append(bytes);
  const auto items = TnefReader(data).Items();
  ASSERT_EQ(items.size(), 2u);
  for (const auto& item : items) {
    std::string all(item.attachment->data->size(), '\0');
    item.attachment->data->Seek(0);
    item.attachment->data->Read(all.data(), all.size());
    EXPECT_TRUE(all == folder.Read(item.attachment->title)) << item.attachment->title;
  }
  EXPECT_EQ(Show(kStart + File("note.txt", note)),
            "Attachment sent in non-standard data format:\r\n\r\n"
            "\r\n[ A file (note.txt) was extracted from non-standard data here. ]\r\n");
}

TEST(Tnef, TellsOfReceipts) {
  const std::string heading = "\"Read Receipt\" sent in non-standard data format:\r\n\r\n";
  const std::string subject = Text(0x0049001E, "Lunch"), to = Text(0x0074001E, "Ann");
  // The first property is of no interest but has a 16-byte value; it must be skipped by its exact
  // size for the subject behind it to be found.
  EXPECT_EQ(Show(Receipt(3, Number(0x00010048u) + std::string(16, 'x') + subject + to)),
            heading +
                "     Original message details:\r\n          Subject:       Lunch\r\n"
                "          To:            Ann\r\n\r\n");
  // With a property tag from 0x8000 up in front, not even the subject behind it is shown, only the
  // heading.
  EXPECT_EQ(Show(Receipt(2, Text(0x8001001E, "named") + subject)), heading);
}

TEST(Tnef, StopsWhereTheDataBreaks) {
  EXPECT_EQ(Show("no such data"), "");
  // Both counts claim four billion entries while the data ends at once. The five characters
  // compared include the quotation mark.
  EXPECT_EQ(Show(Receipt(0xFFFFFFFF, Number(0x0049001Eu) + Number(0xFFFFFFFFu))).substr(0, 5), "\"Read");
  const std::string sound = Receipt(2, Text(0x0049001E, "Lunch") + Text(0x0074001E, "Ann")) + File("a", "b");
  // The fixed seed makes each run break the same bytes. Each round overwrites three, a third of
  // them with 0xFF to favour huge lengths, and one round in four also cuts the end off. Show
  // checks the result.
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    std::string broken = sound;
    for (int i = 0; i < 3; ++i) broken[random() % broken.size()] = char(random() % 3 ? random() : 0xFF);
    broken.resize(random() % 4 ? broken.size() : random() % broken.size());
    Show(broken);
  }
}

// A list of values without bytes may be said to have any length.
TEST(Tnef, TakesTimeInLineWithItsSize) {
  const double growth = testkit::GrowthOfTime(30'000, [](std::size_t size) {
    std::string properties;
    while (properties.size() < size)
      properties += Number(0x00011001u) + Number(std::uint32_t(size - properties.size()) / 2);
    // Each property takes 8 bytes and claims half as many values as bytes are still to come, so
    // stepping through the claimed values one by one would take quadratic time.
    Show(Receipt(std::uint32_t(size), properties));
  });
  EXPECT_LT(growth, testkit::kMostGrowth);
}

}  // namespace
}  // namespace message
