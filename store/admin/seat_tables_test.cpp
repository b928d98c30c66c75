/*
 * Checks the seat tables against one small set of lists, which Replace installs before the queries
 * run. Access is judged by way of a real UserRights that asks the same tables back, so changing
 * the lists changes what a user may do.
 */
#include "store/admin/seat_tables.h"

#include <gtest/gtest.h>

namespace store {
namespace {

UserRights SignedOn(SeatTables& tables, std::uint16_t user, std::uint32_t rights = 0) {
  UserRights signed_on;
  // Hands over a pointer, so the tables have to outlive the rights.
  signed_on.SetTables(&tables);
  signed_on.SignOn(user, rights);
  return signed_on;
}

// Seat 9 and the workgroups 0xC002 and 0xC005 don't occur here, so the tests can use them as
// deleted ones.
SeatLists Household() {
  return {.users = {{1, "ann", "Ann Example", 0}, {3, "bob", "bob", 0}, {5, "cat", "Cat", 0}, {7, "dan", "Dan", 0}},
          .email_names = {{"info", 0, {0xC001}}},
          .workgroups = {{0xC001, "sales", kAlterRatings, {3, 7}}},
          .dead_letter_recipients = {1}};
}

TEST(SeatTables, AdmitsWhoeverAListNames) {
  SeatTables tables;
  tables.Replace(Household());
  struct {
    Seats seats;
    std::uint16_t user;
    std::uint32_t rights;
    bool admitted;
  } cases[] = {
      {{0xC001}, 7, 0, true},
      {{0xC001}, 5, 0, false},
      {{0xC001}, 5, kAdministrateRouteing, false},
      {{0xC002}, 5, 0, false},  // deleted: left to who administrates the routeing
      {{0xC002}, 5, kAdministrateRouteing, true},
      {{1, 9}, 5, kAdministrateRouteing, true},
      {{kEveryone}, 5, 0, true},
      {{}, 5, kAdministrateRouteing, false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(tables.Admits(c.seats, SignedOn(tables, c.user, c.rights)), c.admitted) << &c - cases;
  EXPECT_TRUE(tables.MayUseEmailName("INFO", SignedOn(tables, 3)));
  EXPECT_FALSE(tables.MayUseEmailName("info", SignedOn(tables, 1)));
  EXPECT_FALSE(tables.IsSeatVisible(kNewsOwner, SignedOn(tables, 5)));
  EXPECT_TRUE(tables.IsSeatVisible(kNewsOwner, SignedOn(tables, 5, kAdministrateNewsgroups)));
}

TEST(SeatTables, TheFirstUserActsForAMissingAdministrator) {
  SeatTables tables;
  SeatLists lists = Household();
  tables.Replace(lists);
  EXPECT_TRUE(SignedOn(tables, 1).Has(kAlterUsers));
  EXPECT_FALSE(SignedOn(tables, 3).Has(kAlterUsers));
  EXPECT_TRUE(SignedOn(tables, 3).Has(kAlterRatings));  // by his workgroup
  // users[1] is bob, seat 3. Once he is an administrator, ann no longer stands in for one.
  lists.users[1].rights = kAdministrator;
  tables.Replace(lists);
  EXPECT_FALSE(SignedOn(tables, 1).Has(kAlterUsers));
}

TEST(SeatTables, ExpandsAndDescribes) {
  SeatTables tables;
  tables.Replace(Household());
  // 7 comes first, 0xC001 adds 3, then 1 follows. 9 and 0xC005 are unknown, everyone has no
  // members to add, and the second 7 is there already.
  EXPECT_EQ(tables.Expand({7, 0xC001, 9, 0xC005, kEveryone, 1, 7}), (Seats{7, 3, 1}));
  std::string names;
  for (std::uint16_t seat : {0, 1, 0xC001, 0xFFFE, 0xFFFF, 9}) names += tables.DescribeSeat(seat) + ",";
  EXPECT_EQ(names, "Email name,ann,sales,News,Public,,");
}

}  // namespace
}  // namespace store
