// The conversation with the sign-up server, without socket or window. Each request gets a batch of lines in reply.
//
//   terms -> public key -> price list -> check -> host names -> commit -> welcome
//
// Refused answers lead back to the check. The first character of a reply's line says what it is:
//
//   ?  the server won't go on          "  a message, shown at once       '  a message that asks for a decision
//   #  a comment                       ~  what the server is doing       .  the end of the batch
//   0 1  the request is rejected       2 3  all is well                  4  an error
//   < = >  head, body and tail of a newer file                           otherwise a key and its value
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "duvariv/signup/sign_up_files.h"
#include "duvariv/signup/sign_up_request.h"

namespace duvariv {

// Of a question, and of the whole sign-up, where kContinue means that the account exists.
enum class SignUpOutcome {
  kContinue = 1,
  kCancel,
  kAbandon,
  kRedo,
  kInterrupted,  // by something other than the user
  kUnanswered,   // The order was sent, but not answered. The account may exist.
  kNewPrices,    // They are stored, but the user has agreed to the old ones.
};

struct MessageChoices {
  bool OffersContinue() const { return may_continue || (!may_cancel && !may_abandon); }

  bool may_continue = false, may_cancel = false, may_abandon = false;
};

// The line and the user. While a question waits for its answer, the dialogue's End may be called.
class SignUpHost {
 public:
  virtual ~SignUpHost() = default;

  virtual void Send(std::string_view bytes) = 0;
  virtual void OnEnded() = 0;  // once
  virtual void ShowStatus(std::string_view title, std::string_view text) = 0;
  virtual SignUpOutcome ShowMessage(const std::string& text, const MessageChoices& choices) = 0;
  virtual SignUpOutcome ChooseHostname(const std::vector<HostnameEntry>& entries, std::string& chosen) = 0;
  // These let the user change the details. False when he cancels.
  virtual bool ShowProblems(const std::vector<SignUpProblem>& problems) = 0;
  virtual bool RedoHostnames() = 0;
  virtual bool ConfirmAbandon() = 0;
};

class SignUpDialogue {
 public:
  // `folder` holds the sign-up files.
  SignUpDialogue(SignUpHost& host, const SignUpDetails& details, std::string folder)
      : host_(host), details_(details), folder_(std::move(folder)) {}

  void Start() { Request(Step::kTerms); }
  // Takes the whole lines from the front of `received`.
  void Receive(std::string& received, bool is_last);
  // The first call counts. Once the server has accepted the commit, every end is a success.
  void End(SignUpOutcome outcome);
  void Fail(std::string_view reason);  // logs it, and ends

  const std::optional<SignUpOutcome>& outcome() const { return outcome_; }
  const std::string& host_name() const { return host_name_; }
  bool has_heard_server() const { return has_heard_server_; }

 private:
  enum class Step { kTerms, kPublicKey, kPriceList, kCheck, kHostnames, kCommit, kWelcome, kDone };

  struct Message {
    void Add(std::string_view line);

    std::optional<MessageChoices> choices;  // from its first line
    std::string text;
  };
  struct Batch {
    Message immediate, decision;
    std::size_t size = 0;
    std::string version, head, body, tail;
    bool has_error = false, was_suggestion_taken = false;
    unsigned error_text = 0;
    std::vector<SignUpProblem> problems;
    std::vector<HostnameEntry> host_names;
  };

  const SignUpFile* FileOfStep() const;  // null in a step that updates none
  Step NextStep() const { return static_cast<Step>(static_cast<int>(step_) + 1); }
  void Request(Step step);
  void TakeLine(std::string_view line);
  void TakeFileLine(std::string_view line);
  void TakeReplyLine(std::string_view line);
  void EndBatch();
  void EndFileBatch(const Batch& batch);
  void TakePriceList(const VersionedText& list);
  void EndReplyBatch(const Batch& batch);
  SignUpOutcome Show(const Message& message);
  void GoOn(SignUpOutcome answer, Step next);

  SignUpHost& host_;
  const SignUpDetails& details_;
  const std::string folder_;
  Step step_ = Step::kTerms;
  Batch batch_;
  std::string last_sent_, host_name_;
  bool has_heard_server_ = false, shows_status_ = false, is_order_open_ = false, is_committed_ = false;
  std::optional<SignUpOutcome> outcome_;
};

}  // namespace duvariv
