/*
 * Gives each new inline object the next number as its id, beginning with 1.
 */
#include "mailapp/editor/model/inline_object.h"

namespace mailapp {
namespace {

std::uint32_t last_id = 0;

}  // namespace

InlineObject::InlineObject(ObjectType type) : type_(type), id_(++last_id) {}

}  // namespace mailapp
