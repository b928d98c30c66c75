// A proposed game with its locker room: who is there, who has challenged, the parameters, the chat and the match.
//
// Requests throw Refusal. Those that a client sends as messages of their own also send their answers and notices.
#pragma once

#include <deque>
#include <map>
#include <vector>

#include "games/service/match.h"
#include "games/service/proposal_time.h"
#include "games/service/roster.h"
#include "games/service/service_settings.h"

namespace games::service {

class Proposal {
 public:
  enum Status : char { kOpen = 'L', kRunning = 'R', kPlayed = 'C', kExpired = 'E', kWithdrawn = 'W' };
  enum OfferStatus : char { kProposer = '*', kLooking = 'L', kPending = 'P', kAccepted = 'A', kRejected = 'R' };
  static constexpr char kOrdinaryGame = 'N', kWorldGame = 'X';

  // The places of the details count all players, the proposer too.
  Proposal(const Roster& roster, const GameRules& game, const ProposalRecord& details, ProposalTime time);

  const ProposalRecord& details() const { return details_; }
  const ProposalTime& time() const { return time_; }
  ProposalRecord Record(const Visitor& reader) const;
  bool IsWorldGame() const { return details_.type == kWorldGame; }
  bool IsOnBoard() const { return details_.status == kOpen || details_.status == kRunning; }
  const std::vector<Visitor*>& room() const { return room_; }
  OfferStatus StatusOf(std::string_view nickname) const;

  void SetStatus(const Visitor& asker, char status);
  void Cancel(const Visitor& asker);
  void Withdraw();

  void Enter(Visitor& visitor);
  void Leave(Visitor& visitor);
  // Tells only those who stay.
  void Remove(Visitor& visitor);
  ChatRecord RecordChat(const Visitor& speaker, std::string_view text);
  void Say(const Visitor& speaker, std::string_view text) const;
  const std::deque<ChatRecord>& chat() const { return chat_; }  // the newest first

  // In proposal_offers.cpp. A client first changes the offer as an object, then asks for the notices.
  OfferRecord AddOffer(const Visitor& challenger);
  OfferRecord DecideOffer(const Visitor& asker, std::string_view challenger, char status);
  OfferRecord RemoveOffer(const Visitor& challenger);
  OfferRecord FindOffer(std::string_view challenger) const;
  std::vector<OfferRecord> Offers() const;
  void Offer(const Visitor& challenger);
  void Decide(const Visitor& asker, std::string_view challenger, OfferStatus status);
  void Retract(const Visitor& challenger);

  const std::vector<ParameterRecord>& parameters() const { return parameters_; }
  ParameterRecord FindParameter(std::string_view name) const;
  ParameterRecord ChangeParameter(const Visitor& asker, std::string_view name, std::string_view value);
  void SetParameter(const Visitor& asker, std::string_view name, std::string_view value);

  // In proposal_play.cpp.
  void Start(const Visitor& asker);
  enum class Entry { kPlay, kJoin };
  void Play(Visitor& player, Entry entry);
  void Route(const Visitor& sender, outside::GameFrame frame) { match_.Route(sender, std::move(frame)); }
  void ReturnFromGame(Visitor& player);  // to the locker room
  InstancePlayerRecord StoreResult(const Visitor& player, const InstancePlayerRecord& result);
  InstancePlayerRecord FindResult(std::string_view nickname) const;

 private:
  void LeaveGame(Visitor& player);
  int FreePlaces() const;
  void RequireProposer(const Visitor& asker) const;
  void RequireInRoom(const Visitor& visitor) const;
  // To the room, and to those others who are elsewhere. Null stands for one who is off line.
  void Tell(const ServerMessage& message, std::initializer_list<const Visitor*> others = {}) const;
  ServerMessage Choice(ServerCode code, std::string_view nickname) const;

  const Roster& roster_;
  const GameRules& game_;
  ProposalRecord details_;
  const ProposalTime time_;
  std::vector<Visitor*> room_;
  std::vector<OfferRecord> offers_;
  std::vector<ParameterRecord> parameters_;
  std::deque<ChatRecord> chat_;
  Match match_;
  std::map<std::string, InstancePlayerRecord, core::LessNoCase> results_;  // of all who have played
};

}  // namespace games::service
