// The games that the client knows, from the games list file and from the user's selection.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "games/client/base/string_array.h"

namespace games {

struct CTSGame {
  void ResetSelection();
  void SetSelection();  // at the default path

  std::string code;          // the name that the service knows
  std::string default_path;  // from the games list file
  std::string path;          // where the user has it; empty when it is not selected
  std::string launcher;      // the name of the launcher that starts it, or empty
  bool selected = false;
  bool supported = false;  // the server accepted its registration
  unsigned rating = 0;     // the minimum age
  bool proposable = true;
};

// In ascending order of their codes. Pointers and references are valid until a game is inserted or removed.
class CTSGameArray : public std::vector<CTSGame> {
 public:
  CTSGame& SortInsert(CTSGame game);          // after equal codes; code and launcher are turned to capitals
  int GetIndex(std::string_view code) const;  // -1 when there is none
  CTSGame* GetGame(std::string_view code);
  const CTSGame* GetGame(std::string_view code) const;
  CTSGame& GetOrAddGame(std::string_view code);  // the code may be in either case
  void RemoveGame(std::string_view code);

  void ResetSelection();
  int GetSelectionCount() const;
  int GetSupportedCount() const;
  void LoadSelection(const CTSStringArray& codes, const CTSStringArray& paths);
  void SaveSelection(CTSStringArray& codes, CTSStringArray& paths) const;
};

// Selects those of the games that the registry has a path for. Returns the number of values there, or -1 without the
// key.
int ReadTessarilGames(CTSGameArray& games);

}  // namespace games
