// The service's objects as the windows use them. Each class reads itself from the record that the communications API
// carries, and writes one for a request; texts that are too long for the record are cut there.
#pragma once

#include <string>
#include <string_view>
#include <tuple>

#include "games/protocol/object_records.h"

namespace games {

class CTSServerObj {
 public:
  virtual ~CTSServerObj() = default;

  virtual unsigned Name() const = 0;  // the text that names it in those about a request
  // Sets every member. A record of another type changes nothing and returns false.
  virtual bool Assign(const ObjectRecord& record) = 0;
  virtual ObjectRecord GetObject() const = 0;
};

// For a class with `kName`, and a function `Members` that ties its members in the order of the record's fields.
template <class Object, class Record>
class ServerObjectOf : public CTSServerObj {
 public:
  unsigned Name() const override { return Object::kName; }

  bool Assign(const ObjectRecord& record) override {
    const Record* mine = std::get_if<Record>(&record);
    if (!mine) return false;
    Object& self = static_cast<Object&>(*this);
    self = Object();
    Object::Members(self) = Record::Fields(*mine);
    self.AfterReading();
    return true;
  }

  ObjectRecord GetObject() const override {
    Record record;
    Record::Fields(record) = Object::Members(static_cast<const Object&>(*this));
    return record;
  }

  void AfterReading() {}
};

}  // namespace games
