// Begins a transaction on all files that mail is stored in, taking their locks in the right order.
#pragma once

#include "core/records/file_transaction.h"
#include "items/namespace.h"
#include "store/news/news_base.h"
#include "store/records/installation.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_spool.h"

namespace items {

inline FileTransaction BeginStoring(const Installation& installation) {
  if (installation.news && installation.news_spool)
    return FileTransaction({installation.mail, installation.news, installation.mail_spool, installation.news_spool});
  return FileTransaction({installation.mail, installation.mail_spool});
}

}  // namespace items
