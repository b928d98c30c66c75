/*
 * Owns one listening socket and passes its clients on to a list of connections, up to the limit in
 * the settings. A socket event sets client_waits_, and ServeWaitingClient takes that client at
 * once or, if the list is full, on a later call: from the list's callback or from Listen with new
 * settings.
 */
#include "duvariv/net/servers/local_server.h"

#include <algorithm>

#include "duvariv/net/servers/strings.h"
#include "duvariv/net/session/socket_texts.h"

namespace duvariv {

namespace {

constexpr std::uint16_t kPatience = 10;  // seconds

}  // namespace

LocalServer::LocalServer(Reporter& reporter, std::string name)
    : reporter_(reporter),
      name_(std::move(name)),
      status_(reporter, Service::kMailIn, name_),
      clients_(reporter, [this] { ServeWaitingClient(); }) {}

void LocalServer::Listen(Settings settings) {
  const bool stays = listener_ && settings.address == settings_.address && settings.port == settings_.port;
  settings_ = std::move(settings);
  // The new settings may allow more clients, so one that waits is tried again.
  if (stays) return ServeWaitingClient();
  StopListening();
  listener_ = std::make_unique<SocketSession>(
      SocketTarget{settings_.address, std::to_string(settings_.port)},
      SocketHandlers{.readable = [this] { OnClient(); }, .event = [this](SessionEvent event) { OnEvent(event); }});
  listener_->Listen();
}

void LocalServer::StopListening() {
  listener_.reset();
  // ServeWaitingClient dereferences listener_ when this is set, so it must not outlast the socket.
  client_waits_ = false;
  patience_.Stop();
  status_.Forget();
}

void LocalServer::OnEvent(SessionEvent event) {
  if (event != SessionEvent::kFailed) return;
  // Read first, because the next line destroys the listener that holds it.
  const int error = listener_->last_error();
  listener_.reset();
  std::string reason = SocketErrorReason(error);
  if (error == WSAEACCES) reason = core::FormatRes(text::kUseHighPort, reason);
  reporter_.Log(text::kCannotListen, name_, settings_.address, settings_.port, reason);
  status_.Fail(reason);
}

// Whoever only holds a place must not keep others out, however much he talks.
void LocalServer::OnClient() {
  client_waits_ = true;
  patience_.Start(kPatience, [this] { clients_.StopUseless(); });
  ServeWaitingClient();
}

// The listener tells of the next one only after this one was taken.
void LocalServer::ServeWaitingClient() {
  // A limit of 0 counts as 1.
  if (!client_waits_ || clients_.size() >= std::max(settings_.most_clients, 1u)) return;
  client_waits_ = false;
  patience_.Stop();
  const int error = clients_.Accept(settings_.description, *listener_, settings_.make);
  // WSAEWOULDBLOCK only means that nobody was left to accept.
  if (error != 0 && error != WSAEWOULDBLOCK) reporter_.LogText(SocketErrorText(text::kFailedToAccept, error));
}

}  // namespace duvariv
