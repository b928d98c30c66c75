/*
 * Makes the objects that the editor asks for through its ObjectFactory: link parts for addresses
 * in the text, attachments for files, and attachments or forwarded messages for copied items. It
 * also passes URL requests on and moves a view to its next attachment. The factory has no state of
 * its own, so one instance serves all texts once InstallDisplayObjects has set it.
 */
#include "mailapp/display/display_objects.h"

#include "core/file/path_names.h"
#include "mailapp/display/files/attachment_part.h"
#include "mailapp/display/files/forwarded_part.h"
#include "mailapp/display/links/collect_urls.h"
#include "mailapp/display/links/link_part.h"
#include "mailapp/display/parts/notice_parts.h"
#include "mailapp/display/parts/part_data_text.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/editor/view/eview.h"

namespace mailapp {
namespace {

// Without the line that stands before a message in a mailbox file, or before an article in a batch.
std::string_view WithoutSeparator(std::string_view text) {
  // Without a line end find gives npos, and adding 1 wraps that to 0, so the text stays whole.
  if (text.starts_with("From ") || text.starts_with("#! rnews")) text.remove_prefix(text.find('\n') + 1);
  return text;
}

class DisplayObjects : public ObjectFactory {
 public:
  std::optional<FoundLink> FindLink(TextModel&, std::string_view characters) override {
    const std::optional<UrlPrefix> prefix = FindUrl(characters);
    if (!prefix) return std::nullopt;
    return FoundLink{prefix->start, prefix->length,
                     std::make_unique<LinkPart>(characters.substr(prefix->start, prefix->length), *prefix)};
  }

  std::unique_ptr<InlineObject> MakeLink(TextModel&, std::string_view shown,
                                         const message::SharedLink& target) override {
    return std::make_unique<LinkPart>(shown, target);
  }

  std::unique_ptr<InlineObject> MakePageBreak(TextModel&) override { return std::make_unique<FormfeedPart>(); }

  File MakeFile(TextModel&, const std::string& path) override {
    const auto data = std::make_shared<message::PartData>(true);
    // A file that can't be read gives a result without object and without is_empty, which tells it
    // from an empty file.
    if (!data->LoadFile(path)) return {};
    if (data->size() == 0) return {.is_empty = true};
    // Type and subtype stay empty here; Attachment::Complete takes them from the contents.
    return {std::make_unique<AttachmentPart>(Attachment{.data = data, .file_name = core::MakeSafeFileName(path).name})};
  }

  std::unique_ptr<InlineObject> MakeItems(TextModel&, const CopiedItems& items, bool sends_mime) override {
    const std::size_t messages = items.mailing_list_count, articles = items.other_count;
    const bool is_one = messages + articles == 1;
    // Several messages keep their separators, which tell where each one begins.
    auto data = MakePartData(is_one ? WithoutSeparator(items.text) : items.text);
    // A single item becomes a forwarded message only where no MIME is sent. One article and no
    // message, for example, gives a ForwardedPart that is not mail.
    if (is_one && !sends_mime) return std::make_unique<ForwardedPart>(std::move(data), messages == 1);
    return std::make_unique<AttachmentPart>(Attachment::OfMessages(std::move(data), articles, messages));
  }

  void RequestUrls(EView& view, TextModel& text, TextRange selection) override {
    mailapp::RequestUrls(PartContext::Of(view), text, selection);
  }

  bool GoToNextAttachment(EView& view, TextModel& text, TextOffset offset) override {
    for (const auto& object : text.objects()) {
      // An object at the offset itself is passed over, so that repeating the command moves on.
      // After the last attachment the search doesn't start again at the top.
      if (object->offset() <= offset || !dynamic_cast<const FilePart*>(object.get())) continue;
      view.ActivatePart(*object, true);
      return true;
    }
    return false;
  }
};

}  // namespace

void InstallDisplayObjects() {
  // The editor gets only a pointer, so the factory must last as long as the program.
  static DisplayObjects objects;
  SetObjectFactory(&objects);
}

}  // namespace mailapp
