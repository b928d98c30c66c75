// A small provider on the loopback address: one POP3 mailbox, an SMTP server that answers every message, and a news
// server. All that it holds lies in one folder, so that it is still there at its next start:
//
//   mailbox/   what waits to be fetched         news/   the articles
//   sent/      what it was sent                 ports   the three ports, in one line: POP3, SMTP, NNTP
#pragma once

#include "samples/provider/connection.h"
#include "samples/provider/listener.h"
#include "samples/provider/message_folder.h"

namespace samples {

struct ProviderPorts {
  static ProviderPorts Read(const std::filesystem::path& folder);  // All are 0 if the provider never ran there.

  std::uint16_t pop3 = 0, smtp = 0, nntp = 0;
};

class Provider {
 public:
  enum class Contents { kSamples, kNothing };  // What a new folder is filled with.

  explicit Provider(const std::filesystem::path& folder, Contents contents = Contents::kSamples,
                    const std::vector<Fault>& faults = {});

  bool IsListening() const { return pop3_.port() && smtp_.port() && nntp_.port(); }
  ProviderPorts ports() const { return {pop3_.port(), smtp_.port(), nntp_.port()}; }

  void AddFault(Fault fault) { faults_.Add(std::move(fault)); }
  void EndFaults() { faults_.Clear(); }
  MessageFolder& mailbox() { return mailbox_; }
  MessageFolder& sent() { return sent_; }
  MessageFolder& news() { return news_; }

 private:
  ProviderPorts Prepare(const std::filesystem::path& folder, Contents contents, const std::vector<Fault>& faults);

  MessageFolder mailbox_, sent_, news_;
  Faults faults_;
  const ProviderPorts former_ports_;
  Listener pop3_, smtp_, nntp_;
};

}  // namespace samples
