// A stored message without some of its attachments: where each one was, a note tells what it was and where it went.
#pragma once

#include <string>
#include <vector>

#include "items/namespace.h"
#include "message/body/text_blocks.h"
#include "message/mime/part_factory.h"
#include "store/spool/spool_file.h"

namespace items {

// An attachment by its place in the stored text, whose lines count from 0 with the header. In a message that came in
// sections, they are counted through all of them.
struct RemovedPart {
  std::size_t first_line = 0, last_line = 0;
  bool wide_spacing = false;  // two empty lines around the note
  std::string summary;        // "image/gif, 34 KB"
  std::string saved_path;     // the note names the first of these that isn't empty
  std::string description, file_name;
  std::vector<LineRange> further_lines;  // of a file that was cut into several sections
};

struct RewrittenText {
  std::vector<std::string> header;
  TextBlocks body;
};

// Concatenates the texts of `messages`, which is one message or all its fragments in order. `removed` is sorted by
// line. An article keeps its header, so for it only the body is built.
[[nodiscard]] std::optional<RewrittenText> RewriteText(SpoolFile& spool, const std::vector<std::uint32_t>& messages,
                                                       const std::vector<RemovedPart>& removed, bool with_header);

}  // namespace items
