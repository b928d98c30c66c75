#include "duvariv/net/session/two_task.h"

#include <malloc.h>

#include <algorithm>

#include "duvariv/net/session/socket_texts.h"

namespace duvariv {

namespace {

constexpr std::size_t kReadSize = 65536;
constexpr std::size_t kLongestTrace = 500;

unsigned g_conversations = 0;

}  // namespace

TwoTask::TwoTask(Reporter& reporter, Description description, std::function<void()> ended)
    : reporter_(reporter), description_(std::move(description)), ended_(std::move(ended)), number_(g_conversations++) {}

TwoTask::~TwoTask() = default;

SocketHandlers TwoTask::Handlers() {
  return {.readable = [this] { OnData(); },
          .sent_all = [this] { PumpOutput(); },
          .event = [this](SessionEvent event) { OnEvent(event); },
          // It may still read what we answer to its last commands.
          .peer_closed =
              [this](int) {
                peer_has_closed_ = true;
                task_->input().EndOfData();
                PumpOutput();
              },
          .closed = [this] { OnClosed(); }};
}

void TwoTask::Connect(SocketTarget target, std::shared_ptr<Conversation> conversation) {
  session_ = std::make_unique<SocketSession>(std::move(target), Handlers());
  Run(std::move(conversation));
  session_->Open();
}

int TwoTask::Accept(SocketSession& listener, const MakeServer& make) {
  session_ = std::make_unique<SocketSession>(listener, Handlers());
  if (session_->failed()) return session_->last_error();
  description_.detail = DottedText(session_->remote_address().host);
  Run(make(description_.detail, DottedText(session_->LocalAddress().host)));
  OnEvent(SessionEvent::kConnected);
  return 0;
}

void TwoTask::Run(std::shared_ptr<Conversation> conversation) {
  conversation_ = std::move(conversation);
  const auto warn = [this, source = description_.task_name + description_.detail](const core::NotedAlerts& noted) {
    reporter_.Warn(source, noted);
  };
  task_ = std::make_unique<SessionTask>(description_.task_name + "[" + std::to_string(number_) + "]", conversation_,
                                        lifetime_.poster(),
                                        SessionTask::Calls{.output_waits = [this] { PumpOutput(); },
                                                           .needs_input = [this] { OnData(); },
                                                           .show = [this](const std::string& lines) { Show(lines); },
                                                           .ended = [this] { OnTaskEnded(); },
                                                           .warn = warn,
                                                           .shows_at_once = !description_.trace_prefix.empty(),
                                                           .is_server = session_->is_served()});
  window_ = reporter_.host().OpenSessionWindow(description_.kind, description_.detail, [this] { Stop(); });
}

void TwoTask::Stop() { task_->Abort(); }

void TwoTask::OnEvent(SessionEvent event) {
  if (event != SessionEvent::kConnected && event != SessionEvent::kFailed) return;
  const bool works = event == SessionEvent::kConnected && session_->SelectEvents(SocketSession::kTransferEvents);
  std::string report = session_->TakeStatusText();
  if (works) return task_->SetConnection({});
  task_->SetConnection({Channel::Result::kClosed, std::move(report), ConnectFailureReason(session_->last_error())});
  session_->Close();
}

void TwoTask::OnData() {
  if (task_->PauseInput()) return;
  char buffer[kReadSize];
  if (const std::size_t count = session_->Receive(buffer, sizeof buffer)) task_->input().Write({buffer, count});
}

void TwoTask::OnClosed() {
  task_->input().EndOfData();
  task_->output().EndOfData();
}

void TwoTask::PumpOutput() {
  TaskPipe& output = task_->output();
  if (session_->pending_output() == 0) session_->SendText(output.Take());
  // A socket whose peer has closed doesn't tell when it has room again.
  if (session_->failed() || !session_->IsOpen() || (peer_has_closed_ && session_->pending_output() > 0))
    output.EndOfData();
  else if (session_->pending_output() == 0)
    output.Release();
}

void TwoTask::Show(const std::string& lines) {
  if (window_) window_->Append(lines);
  if (description_.trace_prefix.empty()) return;
  const std::string prefix = description_.trace_prefix + std::to_string(number_) + "] ";
  for (std::string_view rest = lines; !rest.empty();) {
    const std::string_view line = rest.substr(0, rest.find('\n'));
    reporter_.host().Log(prefix + std::string(line.substr(0, kLongestTrace)) + "\n", NetHost::Stamp::kTime);
    rest.remove_prefix(line.size() + 1);
  }
}

void TwoTask::OnTaskEnded() {
  if (session_->failed() || session_->last_error() != 0) reporter_.LogText(session_->TakeStatusText());
  session_->Close();
  std::function<void()>{ended_}();
}

// ---- TwoTaskList

TwoTask& TwoTaskList::Add(TwoTask::Description description) {
  const auto place = tasks_.emplace(tasks_.end());
  *place = std::make_unique<TwoTask>(reporter_, std::move(description), [this, place] {
    std::unique_ptr<TwoTask> ended = std::move(*place);
    tasks_.erase(place);
    ended.reset();
    malloc_trim(0);  // Without it, the program would keep the memory that a long letter took.
    if (one_ended_) one_ended_();
  });
  return **place;
}

void TwoTaskList::Connect(TwoTask::Description description, SocketTarget target,
                          std::shared_ptr<Conversation> conversation) {
  Add(std::move(description)).Connect(std::move(target), std::move(conversation));
}

int TwoTaskList::Accept(TwoTask::Description description, SocketSession& listener, const TwoTask::MakeServer& make) {
  const int error = Add(std::move(description)).Accept(listener, make);
  if (error != 0) tasks_.pop_back();
  return error;
}

void TwoTaskList::StopAll() {
  for (const auto& task : tasks_) task->Stop();
}

void TwoTaskList::StopUseless() {
  for (const auto& task : tasks_)
    if (!task->TakeUse()) task->Stop();
}

bool TwoTaskList::Contains(std::string_view identity) const {
  return std::ranges::any_of(tasks_, [&](const auto& task) { return task->description().identity == identity; });
}

}  // namespace duvariv
