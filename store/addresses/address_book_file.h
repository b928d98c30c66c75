// The installation's address book: persons with their addresses, and lists of persons (address_entry.h).
//
//   Person ben{.name = "Ben Harlow", .addresses = {{"ben@example.org"}}};
//   if (book.WritePerson(ben).outcome != AddressBookFile::Written::kDone) ...     ben.number is set now
//
// The mail base lists each message under the numbers of the addresses that it names, so an address keeps its number as
// long as its person has it, and one that replaces it takes over its number. The file belongs to a mail base, and its
// lock comes after those of the bases and spools. Each change is stored whole or not at all.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "message/header/mailbox.h"
#include "store/addresses/address_entry.h"
#include "store/records/address_book.h"
#include "store/records/base_file.h"

namespace store {

enum class ReadsMime { kYes, kNo, kUnknown };

struct Person {
  static constexpr std::size_t kLongestNotes = 8000, kMostAddresses = 100;

  struct Address {
    std::string text;  // "ann@example.com"
    ReadsMime mime = ReadsMime::kUnknown;
    std::uint32_t number = 0;  // The book sets it.
  };

  std::uint32_t number = 0;  // 0 for one that is not in the book yet
  std::string name;          // If it is empty, the first address is taken.
  std::string notes;
  std::vector<Address> addresses;  // The first one is written to.
  bool is_automatic = false;

  std::optional<NamedAddress> Mailbox() const;  // Nothing without an address.
  std::vector<std::uint32_t> AddressNumbers() const;
};

struct PersonList {
  static constexpr std::size_t kMostPersons = 4000;

  std::uint32_t number = 0;
  std::string name;
  std::vector<std::uint32_t> persons;
};

// The bare address in "Ann <ann@example.com>" or "ann@example.com"; nothing unless the text is one whole mailbox.
std::optional<std::string> ParseBookAddress(std::string_view text);

class AddressBookFile : public RecordFile, public AddressBook {
 public:
  using RecordFile::RecordFile;

  // ---- The file

  [[nodiscard]] bool Create(std::string_view path, BaseFile& mail_base);
  [[nodiscard]] bool Open(std::string_view path, std::uint16_t flags, BaseFile& mail_base, bool* not_found = nullptr);
  // Opens a sound file that belonged to a former mail base: from now on it belongs to this one.
  [[nodiscard]] bool Attach(std::string_view path, BaseFile& mail_base, std::uint16_t flags = kCommit);

  [[nodiscard]] std::optional<std::uint32_t> GetChangeStamp();  // It changes whenever an entry does.

  // ---- Reading

  [[nodiscard]] Found FindEntry(std::uint32_t number, AddressEntry& entry);
  [[nodiscard]] Found FindAddress(std::string_view address, AddressEntry& entry);  // Without regard to case.
  // The person or list that somebody means by the beginning of a name: the first one that a user made, or else the one
  // that has been in the book longest. Strangers choose their names themselves.
  [[nodiscard]] Found FindByBeginning(std::string_view beginning, AddressEntry& entry);
  [[nodiscard]] Found ReadPerson(std::uint32_t number, Person& person);
  [[nodiscard]] Found ReadList(std::uint32_t number, PersonList& list);
  // In the order of their names. `visit` must not change the book.
  [[nodiscard]] bool VisitPersons(const std::function<void(const Person&)>& visit);
  // Returns the mailboxes of these persons and lists, without duplicates. Deleted entries are skipped.
  [[nodiscard]] std::optional<Mailboxes> ReadMailboxes(const std::vector<std::uint32_t>& entries);

  // ---- Changing. An entry with number 0, or one that was removed meanwhile, is added and gets its number.

  struct Written {
    enum Outcome { kDone, kAddressTaken, kFailed };
    Outcome outcome = kFailed;
    std::string address, holder;  // The address that is taken, and the name of the person who has it.
  };
  [[nodiscard]] Written WritePerson(Person& person);
  [[nodiscard]] bool WriteList(PersonList& list);        // Numbers that are no persons are dropped.
  [[nodiscard]] bool RemoveEntry(std::uint32_t number);  // A person also leaves all lists.

  // ---- Mail

  [[nodiscard]] std::optional<std::vector<std::uint32_t>> ExpandRecipients(const MessageHeader& header,
                                                                           Learn learn) override;
  [[nodiscard]] Found FindReadsMime(std::string_view address, ReadsMime& mime);
  [[nodiscard]] bool RecordReadsMime(const NamedAddress& mailbox);  // An unknown one is added.

  // ---- Checking and repair

  std::vector<std::string> Check();  // One line for each fault in the entries and their keys.
  // Opens a damaged book, reads the entries that can still be read, and closes it.
  std::vector<AddressEntry> ReadRemains(std::string_view path, std::uint16_t flags);
  // Fills a new book with what was read from a damaged one, under the old numbers, and mends what no longer fits
  // together. Returns the number of persons and lists.
  [[nodiscard]] std::optional<unsigned> Restore(const std::vector<AddressEntry>& found);

 protected:
  void CompleteHeader() override;
  void DeclareIndexes() override;

 private:
  // Counters in the header.
  static constexpr std::size_t kLastNumberAt = 28, kChangeStampAt = 32;

  bool SkipListedNumbers();
  Found FindStored(std::uint32_t number, StoredRecord& record, AddressEntry& entry);
  Found FindOfKind(std::uint32_t number, EntryKind kind, AddressEntry& entry);
  std::optional<std::vector<AddressEntry>> ReadLists();
  bool Put(AddressEntry& entry);
  bool Drop(std::uint32_t number);
  Written FindOtherHolder(const Person& person);
  bool PutPerson(Person& person);
  // Visits the persons and lists that share so many first letters with a name, until `visit` returns true.
  Found VisitNames(std::string_view name, std::size_t letters, const std::function<bool(AddressEntry&)>& visit);
  Found FindName(std::string_view name);  // Of a person or a list that looks the same, without regard to case.
  bool AddUnknown(const Mailboxes& recipients);

  BaseFile* base_ = nullptr;
};

}  // namespace store
