/*
 * Ties three message folders to three listeners, each of which serves a client with its own
 * Connection over the shared faults. The order of the members in the class matters: Prepare runs
 * while former_ports_ is initialized, so the folders and faults_ must be declared before it and
 * the listeners after it. The listeners ask for the former ports, and the ports they really got
 * are then written for the next start.
 */
#include "samples/provider/provider.h"

#include <fstream>

#include "samples/provider/sample_messages.h"
#include "samples/provider/sessions.h"

namespace samples {

ProviderPorts ProviderPorts::Read(const std::filesystem::path& folder) {
  ProviderPorts ports;
  // Without the file each extraction fails and leaves its port at 0.
  std::ifstream(folder / "ports") >> ports.pop3 >> ports.smtp >> ports.nntp;
  return ports;
}

Provider::Provider(const std::filesystem::path& folder, Contents contents, const std::vector<Fault>& faults)
    : mailbox_(folder / "mailbox"),
      sent_(folder / "sent"),
      news_(folder / "news"),
      former_ports_(Prepare(folder, contents, faults)),
      pop3_(former_ports_.pop3,
            [this](SOCKET socket) {
              Connection connection(socket, faults_);
              ServePop3(connection, mailbox_);
            }),
      smtp_(former_ports_.smtp,
            [this](SOCKET socket) {
              Connection connection(socket, faults_);
              ServeSmtp(connection, sent_, mailbox_);
            }),
      nntp_(former_ports_.nntp, [this](SOCKET socket) {
        Connection connection(socket, faults_);
        ServeNntp(connection, news_);
      }) {
  std::ofstream(folder / "ports") << pop3_.port() << ' ' << smtp_.port() << ' ' << nntp_.port() << '\n';
}

// What must be ready before the first client comes.
ProviderPorts Provider::Prepare(const std::filesystem::path& folder, Contents contents,
                                const std::vector<Fault>& faults) {
  const ProviderPorts former = ProviderPorts::Read(folder);
  // A former port marks a used folder. Filling that again would bring back mail that a client has
  // deleted.
  if (former.pop3 == 0 && contents == Contents::kSamples) {
    for (const std::string& message : SampleMail()) mailbox_.Add(message);
    for (const std::string& article : SampleArticles()) news_.Add(article);
  }
  for (const Fault& fault : faults) faults_.Add(fault);
  return former;
}

}  // namespace samples
