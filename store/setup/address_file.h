// The file of the address book. It belongs to a mail base, and its lock comes after those of the bases and spools. The
// address book derives from it and declares the indexes of its entries.
#pragma once

#include "store/records/base_file.h"

namespace store {

class AddressFile : public RecordFile {
 public:
  using RecordFile::RecordFile;

  [[nodiscard]] bool Create(std::string_view path, BaseFile& mail_base);
  [[nodiscard]] bool Open(std::string_view path, std::uint16_t flags, BaseFile& mail_base, bool* not_found = nullptr);

  // Opens a sound file that belonged to a former mail base: from now on it belongs to this one.
  [[nodiscard]] bool Attach(std::string_view path, BaseFile& mail_base);

  bool BeginWrite() override;

 protected:
  virtual unsigned IndexCount() const { return 2; }  // with those of the free space

 private:
  BaseFile* base_ = nullptr;
};

}  // namespace store
