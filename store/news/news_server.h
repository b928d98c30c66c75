// The servers that news comes from, numbered from 0 to 7.
#pragma once

#include <cstdint>
#include <string>

#include "core/base/time_value.h"
#include "store/namespace.h"

namespace store {

struct NewsServer {
  std::uint32_t number = 0;
  std::string host;
  bool refresh_groups = false;  // fetch the whole list of groups next time
  bool use_newnews = true, use_xover = true, use_xhdr = true;
  std::uint16_t interval = 600;  // seconds between two runs
  std::uint16_t max_back = 50;   // articles to take from a group whose position is unknown
  std::uint16_t max_queue = 20;  // commands under way at once
  TimeValue last_group_list;
  std::uint16_t connect_timeout = 600, command_timeout = 600;  // seconds
  bool is_enabled = true;
  std::string account, password;
  std::string connection;  // the dial-up connection that it belongs to; "" for any
  std::string port = "NNTP";

  // Nothing uses these, but they are kept as they were stored.
  bool reserved_flag = true;
  std::uint16_t reserved_timeout = 600;
};

}  // namespace store
