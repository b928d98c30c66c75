// For tests: a text that shows a message with its real parts, without a window.
//
//   Read(kMessage);
//   Press("Hide");
//   EXPECT_EQ(Shown(), "Hello\n[attached text: a.txt]");
#pragma once

#include <gmock/gmock.h>

#include "core/base/testing/scripted_prompts.h"
#include "mailapp/display/display_objects.h"
#include "mailapp/display/display_part_factory.h"
#include "mailapp/display/part_host.h"
#include "mailapp/display/parts/line_part.h"
#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/model/undo_log.h"
#include "message/body/base64_encoder.h"
#include "message/mime/mime_message.h"
#include "testkit/scripted_dialogs.h"
#include "testkit/test_folder.h"

namespace mailapp {

inline std::string Base64Lines(std::string_view bytes) {
  std::string lines;
  // 57 bytes make a line of 76 characters, as every 3 bytes become 4. So 100 bytes give one line
  // of 76 characters and one of 60, for the 43 bytes left.
  for (std::size_t at = 0; at < bytes.size(); at += 57)
    lines += message::Base64Encoder::EncodeToString(bytes.substr(at, 57)) + "\n";
  return lines;
}

// Each part is its header lines, an empty line and its body.
inline std::string Multipart(const std::string& subtype, const std::vector<std::string>& parts) {
  std::string text = "From: Ann <ann@example.com>\nSubject: Parts\nMIME-Version: 1.0\nContent-Type: multipart/" +
                     subtype + "; boundary=next\n\n";
  // The line end added here belongs to the boundary after it. A part from FilePartOf already ends
  // its last line, so an empty line follows it.
  for (const std::string& part : parts) text += "--next\n" + part + "\n";
  return text + "--next--\n";
}

inline std::string FilePartOf(const std::string& type, const std::string& name, std::string_view bytes,
                              const std::string& disposition = "inline") {
  // Gives the form that Multipart takes: header lines, an empty line, the body. The name is put
  // between the quotes as it is, so it must not hold a quote itself.
  return "Content-Type: " + type + "\nContent-Transfer-Encoding: base64\nContent-Disposition: " + disposition +
         "; filename=\"" + name + "\"\n\n" + Base64Lines(bytes);
}

// Splits at line feeds and drops a carriage return before them. A last line needs no line end, and
// a line end at the very end adds no empty line.
inline message::TextBlocks StoredLines(std::string_view text) {
  message::TextBlocks lines;
  while (!text.empty()) {
    const std::size_t size = std::min(text.find('\n'), text.size());
    // For "ab\r\ncd" the size is 3 at first and "ab" is stored; then "cd" follows with size 2. The
    // check for size > 0 keeps an empty line from looking before its start.
    lines.Append(text.substr(0, size - (size > 0 && text[size - 1] == '\r')));
    text.remove_prefix(std::min(size + 1, text.size()));
  }
  return lines;
}

inline std::string JoinedLines(message::ChunkList& lines) {
  std::string text;
  message::ChunkReader reader(lines);
  // Each line gets a line end, the last one too. Reading stops at the first result that is not
  // kLine, whatever it is.
  for (std::string_view line; reader.Next(line) == message::ChunkReader::kLine;) text.append(line).append("\n");
  return text;
}

// Writes down what the parts ask for.
class RecordingHost : public PartHost, public message::MimeDocument {
 public:
  message::ReadPurpose Purpose() const override { return purpose; }
  bool OffersBodyRequest() const override { return is_article; }
  bool HasBody() const override { return has_body; }
  message::DisplayText::Kind StyleForLine(std::string_view, bool) override {
    // The purpose alone decides the style; what the line says is not looked at.
    return purpose == message::ReadPurpose::kQuoting ? message::DisplayText::kQuotedInReply
                                                     : message::DisplayText::kPlain;
  }

  std::string GetExportPath() const override { return folder; }
  void ForwardEnclosed(const EnclosedMessage& message, Then then) override { Note("forward", message, then); }
  void ReplyToEnclosed(const EnclosedMessage& message, const message::Mailboxes& people, Then then) override {
    // Needs at least one mailbox, as at(0) throws on an empty list.
    Note("reply to " + people.at(0).address, message, then);
  }
  std::vector<std::string> AttributionLines(const message::MessageHeader& header) override {
    return {header.Author().name + " writes"};
  }
  bool AddAttachmentRemoval(const items::RemovedPart& part) override {
    removals.push_back(part);
    return true;
  }
  void CancelAttachmentRemoval(std::size_t line) override {
    // A removal is known by its first line, so cancelling drops every noted removal that starts
    // there.
    std::erase_if(removals, [line](const items::RemovedPart& part) { return part.first_line == line; });
  }
  LinkOrigin GetLinkOrigin() const override { return origin; }
  void OpenNewMail(const NewMail& mail) override { mails.push_back(mail); }
  void OpenServerMessage(const NewMail& mail) override { mails.push_back(mail); }
  GroupResult OpenGroup(const std::string& name) override {
    calls.push_back("open " + name);
    return GroupResult::kOpened;
  }

  // What the parts are told, for a test to change before it calls Read; Read itself sets the
  // purpose. The lists further down collect what the parts asked for.
  message::ReadPurpose purpose = message::ReadPurpose::kReading;
  bool is_article = false, has_body = true;
  std::string folder;
  LinkOrigin origin;
  std::vector<std::string> calls;
  std::vector<items::RemovedPart> removals;
  std::vector<NewMail> mails;

 private:
  void Note(const std::string& action, const EnclosedMessage& message, Then then) {
    calls.push_back(action + " " + std::to_string(message.lines.begin) + "-" + std::to_string(message.lines.end) +
                    (then == Then::kClose ? " and close" : ""));
  }
};

// Each part stands in brackets with its first line, without the sizes; a link in angle brackets.
inline std::string Describe(const TextModel& text) {
  std::string shown;
  for (const TextRecord& record : text.Records()) {
    // Asked first, as a line part is shown by its label. Of the other objects only a link is told
    // apart; whatever remains is written as a picture.
    if (const auto* part = dynamic_cast<const LinePart*>(record.object)) {
      const std::string line = part->GetLabel().lines.at(0);
      // A label without a size stays whole, since find() then returns npos and substr() takes
      // everything.
      shown += "[" + line.substr(0, line.find(" : actual size")) + "]";
    } else if (record.object) {
      shown += record.object->type() == ObjectType::kLink ? "<" + record.object->GetText().text + ">" : "[picture]";
    } else {
      shown += record.text == "\r" ? "\n" : record.text;
    }
  }
  return shown;
}

class PartTest : public testing::Test {
 protected:
  PartTest() {
    InstallDisplayObjects();
    host_.folder = folder_.path();
    NewText(false);
  }

  void NewText(bool is_writer) {
    // The undo log was made for the old text, so it has to go before that text is replaced.
    undo_.reset();
    text_ = std::make_unique<DocumentText>();
    text_->settings() = {.writer_text = is_writer, .read_only = !is_writer};
    // Only a writer's text has an undo log; for a reader undo_ stays null, and so does the pointer
    // in Context().
    if (is_writer) undo_ = std::make_unique<UndoLog>(*text_);
  }

  void Read(std::string_view message, message::ReadPurpose purpose = message::ReadPurpose::kReading) {
    // Every purpose but kReading fills a writer's text. The old text is gone after this, and with
    // it any reference that Part() has returned.
    NewText(purpose != message::ReadPurpose::kReading);
    host_.purpose = purpose;
    message::TextBlocks lines = StoredLines(message);
    message::ChunkReader reader(lines);
    DisplayPartFactory parts;
    EXPECT_TRUE(message::MimeMessage({.lines = reader}, {text_.get(), &parts, &host_}).Read());
    // Otherwise the first undo in a test would take back the reading of the message.
    if (undo_) undo_->Clear();
  }

  void Attach(const std::string& name, std::string_view bytes) {
    folder_.Write(name, bytes);
    EXPECT_TRUE(text_->InsertFileObject(folder_.Path(name)));
  }

  std::string Shown() const { return Describe(*text_); }
  // The index must exist. An object that is not a PartView makes the cast throw std::bad_cast,
  // also when Press comes across it.
  PartView& Part(std::size_t index) const { return dynamic_cast<PartView&>(*text_->objects()[index]); }
  // There is no view, so commands that need one, such as fitting a picture to the window, have
  // nothing to work with.
  PartContext Context() { return {host_, nullptr, undo_.get()}; }

  // "Save..., (Show)": the one in parentheses is disabled.
  std::string Buttons(std::size_t part) const {
    std::string all;
    for (const ButtonInfo& button : Part(part).GetButtons())
      all += (all.empty() ? "" : ", ") + (button.enabled ? button.caption : "(" + button.caption + ")");
    return all;
  }

  // The first such button, from that object on.
  void Press(std::string_view caption, std::size_t first_part = 0) {
    for (std::size_t index = first_part; index < text_->objects().size(); ++index)
      for (const ButtonInfo& button : Part(index).GetButtons())
        if (button.caption == caption && button.enabled) return void(Part(index).RunCommand(button.command, Context()));
    ADD_FAILURE() << "no button " << caption << " in " << Shown();
  }

  // Takes the name that is proposed, and returns it.
  std::string Save(std::size_t first_part = 0) {
    std::string name;
    // Has to exist before the button is pressed, as the dialog is answered while the command runs.
    // If no dialog comes up, the returned name is empty.
    testkit::ScriptedDialogs user;
    user.file = {[&](FileDialogState& state) {
      name = state.name;
      state.path = state.folder + name;
      return DialogEvent::kAccepted;
    }};
    Press("Save...", first_part);
    return name;
  }

  // The messages that the writer's text is posted as.
  std::vector<std::string> Post(bool in_sections = false) {
    const message::WrittenText written = text_->GetWrittenText();
    const bool is_mime = text_->settings().is_mime;
    message::HeaderFields fields;
    fields.from = "ann@example.com";
    message::PostingConverter posting(written, fields, {.is_mime = is_mime, .domain = "example.com"});
    posting.CheckCharacters(text_->ScanForSending(is_mime), true);
    // The answer must be in place before CheckSize, which is where the question about sections may
    // come up.
    if (in_sections) prompts_.answers = {core::kFirstOwn};
    EXPECT_TRUE(posting.CheckSize(!in_sections));
    std::vector<message::TextBlocks> sections = posting.Build({}).value();
    std::vector<std::string> messages;
    for (message::TextBlocks& section : sections) {
      posting.SetSectionContentType(messages.size() + 1, sections.size());
      // This message is not in the list yet, so the size plus one is its number: the second of
      // three gets "Files [2/3]", and a single one "Files [1/1]".
      fields.subject = "Files [" + std::to_string(messages.size() + 1) + "/" + std::to_string(sections.size()) + "]";
      std::string& message = messages.emplace_back();
      for (const std::string& line : fields.WriteHeaderLines({.mime = is_mime})) message += line + "\n";
      message += "\n" + JoinedLines(section);
    }
    return messages;
  }

  bool RunInFolder(const std::string& command) const {
    // The braces send the output of all the commands to the file "log", which is made in the
    // folder because cd has run by then. The last command decides the result.
    return std::system(("cd " + folder_.path() + " && { " + command + "; } > log 2>&1").c_str()) == 0;
  }

  core::ScriptedPrompts prompts_;
  TestFolder folder_;
  RecordingHost host_;
  // Declared before undo_, so that the undo log, which refers to the text, is destroyed first.
  std::unique_ptr<DocumentText> text_;
  std::unique_ptr<UndoLog> undo_;
};

}  // namespace mailapp
