// The signature at the end of a writer's text: a mark on a line of its own, and all that follows it.
#pragma once

#include <span>
#include <string>

#include "mailapp/editor/model/text_record.h"

namespace mailapp {

class DocumentText;
class TextModel;

// Puts the lines in place of the signature, as one undo step. Without lines only the mark is left.
void ReplaceSignature(TextModel& text, std::span<const std::string> lines);
// Makes the end of a text that was read from a stored message its signature.
void MarkSignature(TextModel& text, TextOffset start);
// Returns false after telling the user why the file couldn't be written.
[[nodiscard]] bool WriteSignatureFile(const DocumentText& text, const std::string& path);

}  // namespace mailapp
