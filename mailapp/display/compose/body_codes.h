// Which element of a stored body stands for which record of a text, where the two have no data.
#pragma once

#include <utility>

#include "mailapp/editor/model/text_record.h"
#include "message/posting/compose_stream.h"
#include "message/posting/posting_converter.h"

namespace mailapp {

inline constexpr std::pair<message::BodyCode, RecordType> kPlainBodyCodes[] = {
    {message::BodyCode::kLineEnd, RecordType::kLineEnd},       {message::BodyCode::kTab, RecordType::kTab},
    {message::BodyCode::kHangingTab, RecordType::kHangingTab}, {message::BodyCode::kPageBreak, RecordType::kPageBreak},
    {message::BodyCode::kSignature, RecordType::kListEnd},     {message::BodyCode::kField, RecordType::kQuoteMark},
};

// By the text mode in the settings.
inline constexpr message::PostingConverter::Format kStoredFormats[] = {
    message::PostingConverter::kEnriched, message::PostingConverter::kPlain, message::PostingConverter::kBoth};

}  // namespace mailapp
