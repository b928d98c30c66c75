// Looks at an attachment's bytes and name: what it is, whether it is text, and as what it may be sent.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "message/body/part_data.h"

namespace message {

enum ContentKind {
  KindBmp,
  KindEps,
  KindExcel,
  KindExecutable,
  KindGif,
  KindJpeg,
  KindMidi,
  KindWord,
  KindProject,
  KindOfficeOther,
  KindPostScript,
  KindPcx,
  KindPng,
  KindSgml,
  KindPowerPoint,
  KindQuickTime,
  KindRtf,
  KindTiff,
  KindTnef,
  KindWave,
  KindWordPerfect,
  KindZip,
  KindIef,  // from here on known by the file name only
  KindMpeg,
  KindOda,
  KindVCard,
  KindIges,
  KindMesh,
  KindVrml,
  KindUnknown,
};

class ContentSniffer {
 public:
  enum LineEnds { kCrLf, kCr, kLf, kNoLines };

  struct Statistics {
    std::size_t size = 0;
    std::size_t nuls = 0;
    std::size_t controls = 0;  // control characters that don't occur in ordinary text
    std::size_t eight_bit = 0;
    LineEnds line_ends = kNoLines;
  };

  ContentSniffer() = default;
  // The type is what the message or the user says that the attachment is; it may be left open.
  ContentSniffer(PartData* data, std::string_view file_name, std::string_view type = {}, std::string_view subtype = {});
  // The first bytes are enough to tell the kind; IsText and the like need the whole data.
  ContentSniffer(std::string_view bytes, std::string_view file_name, std::string_view type = {},
                 std::string_view subtype = {});

  ContentKind kind() const { return kind_; }
  const std::string& type() const { return type_; }
  const std::string& subtype() const { return subtype_; }
  const std::string& extension() const { return extension_; }  // the usual one, without its dot
  const Statistics& statistics() const { return statistics_; }

  bool IsText() const;
  bool HasBareLineEnds() const;         // a text whose lines don't end with CR LF
  bool PrefersQuotedPrintable() const;  // which is then shorter than Base64

  bool IsAcceptable(std::string_view type, std::string_view subtype) const;
  // These remove the types that the attachment may not be sent as.
  void FilterTypes(std::vector<std::string>& types) const;
  std::string FilterSubtypes(std::string_view type, std::vector<std::string>& subtypes) const;  // returns the default
  // Whether data of this type can always be recognised by its signature.
  static bool IsSignatureType(std::string_view type, std::string_view subtype);

 private:
  void Examine(std::string_view start, std::string_view file_name);
  std::size_t Percent(std::size_t count) const;
  std::size_t OddPercent() const;

  std::string declared_type_, declared_subtype_;
  bool has_data_ = false;
  Statistics statistics_;
  ContentKind kind_ = KindUnknown;
  bool recognised_ = false;
  std::string type_, subtype_, extension_;
};

}  // namespace message
