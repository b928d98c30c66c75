// The checksum that encoders write beside a file, over the data of a part.
#pragma once

#include "message/body/decode_table.h"
#include "message/body/part_data.h"

namespace message {

inline std::uint16_t PartSum(PartData& data, std::uint16_t sum = 0) {
  data.Seek(0);
  for (std::string_view bytes; !(bytes = data.NextSegment()).empty();) sum = BsdSum(bytes, sum);
  return sum;
}

}  // namespace message
