// A spool for tests of what stands above the bases: texts are plain records.
#pragma once

#include "store/records/paired_spool.h"

namespace store {

class TestSpool : public IndexedFile, public PairedSpool {
 public:
  bool Create(const std::string& path, std::uint16_t flags = 0) {
    return IndexedFile::Create(path, "Test Spool", 2, 128, flags, 4) && EndWrite();
  }
  bool Open(const std::string& path, std::uint16_t flags = 0) {
    return IndexedFile::Open(path, 2, flags, 4) && EndRead();
  }
  IndexedFile& file() override { return *this; }
  Found DeleteBlock(const TextKey& key) override { return DeleteRecord(key.record()) ? Found::kFound : Found::kFailed; }
  bool UncountMessage() override { return ++uncounted, true; }

  int uncounted = 0;
};

}  // namespace store
