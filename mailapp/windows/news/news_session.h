// What the news windows share while the program runs: the open lists, and their loading in idle time.
#pragma once

#include "mailapp/windows/news/articles/news_lists.h"

namespace mailapp {

NewsLists& GetNewsLists();  // between StartNews and StopNews

// Notes in the news base that the user reads the groups of the open stands, and no others.
void SyncReaders();

}  // namespace mailapp
