// The files and tables that one program works on. Whoever needs several of them is given this; nothing is global, so
// that two programs can run in one process.
//
// What a program hasn't opened is null.
#pragma once

#include <cstdint>
#include <string>

#include "store/namespace.h"

namespace store {

class AddressBook;
class AdminFile;
class GroupFiles;
class MailBase;
class MailSpool;
class NewsBase;
class NewsSpool;
class RecordCipher;
class RuleTables;
class SeatTables;
class SiteSettings;
class UserNewsFile;

struct Installation {
  std::string admin_path, mail_path, news_path;  // folders
  unsigned seat = 0;                             // signed on; 0 is nobody

  RecordCipher* cipher = nullptr;
  AdminFile* admin = nullptr;
  SiteSettings* site = nullptr;
  SeatTables* seats = nullptr;
  RuleTables* rules = nullptr;
  MailBase* mail = nullptr;
  MailSpool* mail_spool = nullptr;
  AddressBook* addresses = nullptr;
  NewsBase* news = nullptr;
  GroupFiles* groups = nullptr;
  NewsSpool* news_spool = nullptr;
  UserNewsFile* user_news = nullptr;
};

}  // namespace store
