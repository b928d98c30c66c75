/*
 * Keeps the program's factory as a plain pointer that it doesn't own, with a local base-class
 * factory standing in for null.
 */
#include "mailapp/editor/model/object_factory.h"

#include <utility>

namespace mailapp {
namespace {

ObjectFactory* program_factory = nullptr;

}  // namespace

ObjectFactory& GetObjectFactory() {
  static ObjectFactory makes_nothing;
  return program_factory ? *program_factory : makes_nothing;
}

ObjectFactory* SetObjectFactory(ObjectFactory* factory) { return std::exchange(program_factory, factory); }

}  // namespace mailapp
