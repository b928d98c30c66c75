// What the user has set for mail, news and the time, with the defaults. Every server is "host" or "host:port".
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace duvariv {

// One mailbox on a POP3 server.
struct MailboxAccount {
  enum class LeaveMode {
    kDelete = 0,       // after fetching
    kKeep = 1,         // until it is deleted here
    kHeaderFirst = 3,  // the same, and each header is looked at before the text is fetched
  };

  std::string host, user, password;
  std::string known_host;  // the server's former name, by which its messages are known; empty if it has had only one
  std::string known_user;  // the former login, likewise
  std::vector<std::string> all_users;  // the logins of all mailboxes that are collected
  bool use_apop = false;               // if the server offers it
  LeaveMode leave_mode = LeaveMode::kDelete;
  std::string service = "pop3";
  std::uint16_t connect_timeout = 60, command_timeout = 60, data_timeout = 60;  // seconds

  // For the schedule.
  std::uint16_t interval = 900;  // seconds
  bool is_scheduled = true;

  bool operator==(const MailboxAccount&) const = default;
};

// The twelve numbers of "ClientTiming", in their order. All but `passes` are seconds.
struct ClientTiming {
  std::uint16_t connect_direct = 20, connect_gateway = 300;
  std::uint16_t helo = 300, mail = 300, rcpt = 300, data = 120, text = 180, end_of_text = 600, rset = 300, quit = 300;
  std::uint16_t passes = 3, pass_interval = 1800;  // over all hosts of a recipient
};

struct SendSettings {
  bool is_enabled = true;  // "Send"
  std::string gateway;
  bool gate_only = true;
  std::uint16_t gate_failures = 4, gate_retry_seconds = 5;  // "GateRetry"
  std::uint32_t post_delay = 60, send_check_seconds = 40;
  std::uint32_t max_client = 5;
  ClientTiming timing;
  // The names, by number, of those that are switched off or belong to another connection.
  std::map<std::uint32_t, std::string> idle_news_servers;
};

struct LocalServerSettings {
  bool pop3_server = false, smtp_server = false;  // the latter only while "Receive" is on, too
  std::uint16_t pop3_port = 110, smtp_port = 25;
  std::string listen_address = "127.0.0.1";
  std::uint32_t max_pop3_server = 5, max_server = 5;  // connections at a time
  std::uint32_t max_size = 0;                         // of a message in bytes; 0 for no limit
  bool offer_dsn = false;                             // "Delivery-Status-Notification"
  bool return_receipts = false;                       // "Return-Receipt-To"
};

// What a session with a news server is to do.
struct NewsWork {
  bool collect = true, post = true;
  bool user_asked = false;  // articles don't wait for the post delay
};

struct NetSettings {
  SendSettings sending;
  LocalServerSettings servers;
  bool mail_debug = false, news_debug = false;  // the conversations go into the log, too
  bool expire = true;
  std::string time_server;
  bool set_clock = false;
};

}  // namespace duvariv
