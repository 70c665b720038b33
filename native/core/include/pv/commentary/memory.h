#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"

// What the commentary remembers from race to race: what the rider did, how hard the others rode, and which
// lines were heard.
namespace pv::commentary {

// A highlight of the rider's own race.
struct Move {
  std::string kind;  // "attack", "break", "summit", "sprint", "dropped", "bridge", "win"
  double at = 0;     // metres along the stage
  std::optional<std::string> climb = {};
  double lastedM = 0;
  bool caught = false;
};
std::string moveText(const Move& move,
                     bool imperial);  // "attacked on Old Hill and was caught after 2 kilometres"

// How hard somebody rode in a stage.
struct Effort {
  std::string name;
  double hardS = 0;
  int attacks = 0;
  double breakM = 0;

  bool isBig() const { return breakM >= 5000 || attacks > 1 || hardS >= 240; }
};
std::string effortText(const Effort& effort, bool imperial);  // "attacked twice"; "" for nothing worth a word

// One stage of a tour as the rider rode it.
struct TourHistoryStage {
  std::string tour;
  int stage = 0;  // from 0
  std::string world;
  int place = 0, of = 0;
  double gapS = 0, timeS = 0;
  std::vector<std::string> jerseys;
  std::optional<std::string> winner;
  std::vector<Move> moves;
  double at = 0;  // seconds since 1970
  std::optional<std::vector<Effort>> efforts;
};
TourHistoryStage readHistoryStage(const Json& object);
Json writeHistoryStage(const TourHistoryStage& stage);

// The two documents that keep it. What isn't there or is damaged counts as nothing.
std::vector<TourHistoryStage> readTourHistory(const Json& document);
Json writeTourHistory(const std::vector<TourHistoryStage>& stages);
// Takes the place of the same stage ridden before; the oldest beyond 400 are forgotten.
void addToHistory(std::vector<TourHistoryStage>& stages, TourHistoryStage stage);

using HeardLines = std::map<std::string, int>;  // how often, by a line's id
HeardLines readHeardLines(const Json& document);
Json writeHeardLines(const HeardLines& heard);

}  // namespace pv::commentary
