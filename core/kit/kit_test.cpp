/*
 * Tests the record cipher alone with a fixed key, then the sign-on on top of it. The cipher has to
 * give back what it was given and must not change its output; the sign-on has to open records only
 * with the right password, seat and installation.
 */
#include "core/kit/kit.h"

#include <gtest/gtest.h>

#include "core/base/md5.h"
#include "core/kit/record_cipher.h"

namespace core {
namespace {

RecordCipher::Key TestKey() {
  RecordCipher::Key key;
  for (std::size_t i = 0; i < key.size(); ++i) key[i] = std::uint8_t(i * 7 + 1);
  return key;
}

std::string Text(std::size_t size) {
  std::string text;
  for (std::size_t i = 0; i < size; ++i) text += char(i * i);
  return text;
}

TEST(RecordCipher, GivesBackEveryLength) {
  const RecordCipher cipher(TestKey());
  // Sealing adds 8 bytes, so 24 just fills a shuffled group of 32 and 25 is the first to need a
  // second. The sizes up to 5 try the odd bytes behind the last whole word.
  for (std::size_t size : {0, 1, 2, 3, 4, 5, 23, 24, 25, 56, 57, 1000, 65535}) {
    const std::string text = Text(size);
    std::string bytes = text;
    cipher.Encipher(bytes);
    EXPECT_EQ(bytes == text, size == 0);
    cipher.Decipher(bytes);
    EXPECT_TRUE(bytes == text) << size;

    std::string other = text;
    const std::uint32_t start = cipher.EncipherBlock(bytes), other_start = cipher.EncipherBlock(other);
    EXPECT_NE(start, other_start);
    // Shorter blocks can come out equal by chance, one byte once in 256 times.
    if (size >= 4) {
      EXPECT_FALSE(bytes == other);
    }
    cipher.DecipherBlock(bytes, start);
    EXPECT_TRUE(bytes == text) << size;

    std::string sealed = cipher.Seal(text);
    EXPECT_EQ(sealed.size(), size + 8);
    EXPECT_TRUE(cipher.Unseal(sealed) == text) << size;
    sealed[size / 2] ^= 1;
    EXPECT_EQ(cipher.Unseal(sealed), std::nullopt);
  }
  EXPECT_EQ(cipher.Unseal("short"), std::nullopt);
}

// Files that were written long ago depend on it.
TEST(RecordCipher, StaysAsItIs) {
  const RecordCipher cipher(TestKey());
  std::string bytes = Text(1001), block = Text(1001);
  cipher.Encipher(bytes);
  EXPECT_EQ(Md5Hex(bytes), "9277e492581e31ae33b7a9467bef77f2");
  // Deciphers, because EncipherBlock starts from a random word and its output is never the same.
  // 1001 bytes leave one behind the last whole word.
  cipher.DecipherBlock(block, 0x12345678);
  EXPECT_EQ(Md5Hex(block), "f33cdb69eb1d66a159dbd23b0fefb30f");
}

TEST(Kit, SignsOn) {
  const std::uint32_t installation = KitNewInstallation();
  const UserSecret first = KitMakeUserSecret("", 1), second = KitMakeUserSecret("Pass Word", 2);
  const std::string sealed = KitSeal("record");

  KitNewInstallation();
  EXPECT_EQ(KitUnseal(sealed), std::nullopt);
  EXPECT_FALSE(KitCheckUserSecret("password", 2, second)) << "it is another installation's";
  // Brings back only the word. The shared bytes are still those of the second installation until a
  // password opens the first one's.
  KitSetInstallation(installation);
  EXPECT_FALSE(KitCheckUserSecret("passwort", 2, second));
  EXPECT_FALSE(KitCheckUserSecret("password", 1, second));
  // The failed attempts have left the former sign-on in place.
  EXPECT_EQ(KitUnseal(sealed), std::nullopt);
  EXPECT_TRUE(KitCheckUserSecret("pass word", 2, second));
  EXPECT_EQ(KitUnseal(sealed), "record");
  // Another user's secret opens the same shared bytes, so it reads the same record.
  EXPECT_TRUE(KitCheckUserSecret("", 1, first));
  EXPECT_EQ(KitUnseal(sealed), "record");
}

}  // namespace
}  // namespace core
