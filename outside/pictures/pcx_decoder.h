// PCX pictures.
//
//     0  u8   10
//     2  u8   1: the rows are packed
//     3  u8   bits for a pixel in each plane
//     4  u16  left, top, right, bottom, all within the picture
//    16       16 colours: red, green, blue
//    65  u8   planes
//    66  u16  bytes for a row of one plane
//   128       the rows, each plane by plane. A byte from 0xC0 on says in its low six bits how often the next one
//   stands. at the end, for 256 colours: 12, and the colours
#pragma once

#include "outside/pictures/picture_decoder.h"

namespace outside {

std::optional<PictureSize> ReadPcxSize(std::string_view bytes);
std::optional<DecodedPicture> DecodePcx(std::string_view bytes);

}  // namespace outside
