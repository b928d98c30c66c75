// Keeps the news base's list of groups up to date: the whole list the first time and on request, else what is new.
#pragma once

#include "duvariv/net/news/id_news.h"
#include "store/records/installation.h"

namespace duvariv {

// False when the news base fails.
[[nodiscard]] bool FetchGroupList(const store::Installation& home, Reporter& reporter, const store::NewsServer& server,
                                  IdNews& link);

}  // namespace duvariv
