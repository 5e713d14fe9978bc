#include "router/passes/negotiation.h"

#include <algorithm>

#include "router/passes/net_order.h"
#include "router/passes/patience.h"
#include "router/passes/pending_groups.h"
#include "router/passes/sweep.h"
#include "router/passes/trials/fresh_ground.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr int MOST_ROUNDS = 20, MOST_CROWDED_ROUNDS = 60, LEAST_ROUNDS_IN_VAIN = 4;
constexpr int STEPS_BACK = 6;         // of the price of a crossing, when more begins from the best board
constexpr double CROSSING_SHARE = 1;  // of the price of a via, from the second round on
// A board is crowded when a round leaves it with so many errors, or when cheap crossings have not settled it.
constexpr int CROWD_OF_ERRORS = 40, MOST_CHEAP_ROUNDS = 10;
// A board holds more than fits when a round leaves so many of its connections with errors, and nearly as many
// as some rounds before. Where all find room, the second round leaves half of them at most.
constexpr int OVERFULL_PERCENT = 25, LEAST_SETTLED_PERCENT = 10, ROUNDS_TO_SETTLE = 5;
// A board that still has conflicts on more than half of its ways after so much work for each connection will
// not be complete.
constexpr int64_t WORK_FOR_CONNECTION = 4000;

// Where so few connections are missing, the nets around one conflict begin anew, then those around another.
constexpr int FEW_CONFLICTS = 12, MOST_STARTS = 100, ROUNDS_IN_VAIN = 8;
constexpr int64_t SOME_WORK_IN_VAIN = 300000, WORK_IN_A_PLACE = 300000;
constexpr int PERCENT_IN_VAIN = 30;  // of all work so far: the last conflicts of a large board are worth more
// A start that is so many conflicts behind the best board after so many rounds hardly ever overtakes it.
constexpr int FAR_BEHIND = 2, ROUNDS_TO_CATCH_UP = 3;
constexpr int FIRST_STEP = 20, LAST_FIRST_STEP = 40;  // of the price of a crossing, as luck has it

}  // namespace

negotiation_t::negotiation_t(router_t& router, std::vector<net_t*>& nets, best_board_t& board)
    : router_(router), nets_(nets), board_(board), workBefore_(router.search.work) {}

void negotiation_t::runPass(int effortMode) {
  const scoped_value_t passCosts(router_.costs, router_.costs);
  const pass_costs_t usual = router_.costs;
  // A search that is cut short runs across everything, and makes more work for the rounds than it saves.
  takeFirstTurn(router_.pass.isFirstRound() ? effortMode : HIGHEST_EFFORT_MODE);
  if (!runRounds() && !hasTriedBoth_ && !isHopeless()) {
    router_.costs = usual;
    tryCheapCrossings();
  }
  // A small board is not worth a long search in vain.
  const int64_t workSoFar = router_.search.work - workBefore_;
  if (mostWorkInVain_ == 0) mostWorkInVain_ = std::min(2 * workSoFar, SOME_WORK_IN_VAIN);
  mostWorkInVain_ = std::max(mostWorkInVain_, workSoFar * PERCENT_IN_VAIN / 100);
  startAnewInPlaces();
  board_.goBack();
}

// At the prices of the pass.
void negotiation_t::takeFirstTurn(int effortMode) {
  crossingStep_ = std::max(bestStep_ - STEPS_BACK, 0);
  if (isCrowded_) useCrowdedCosts();
  sweepNets(router_, nets_, effortMode);
  board_.keepIfBest();
}

// Where nets have to run along and across all layers, as on a long and narrow board, crowded prices leave no
// room that cheap crossings would find. The run goes on at the prices that led to the best board.
void negotiation_t::tryCheapCrossings() {
  board_.goBack();
  const board_score_t crowded = board_.best();
  startRound(nets_);
  hasTriedBoth_ = true;
  isCrowded_ = false;
  takeFirstTurn(HIGHEST_EFFORT_MODE);
  // Where they help, a turn of every net at its usual price does no harm.
  const int missing = board_.score().missing();
  if (missing < CROWD_OF_ERRORS || (100 - LEAST_SETTLED_PERCENT) * missing <= 100 * crowded.missing())
    runRounds();
  isCrowded_ = !board_.best().isBetterThan(crowded);
}

void negotiation_t::startRound(std::vector<net_t*>& nets) {
  ++router_.pass.round;
  orderNetsForPass(router_, nets);
}

void negotiation_t::useCrowdedCosts() {
  setCrowdedCosts(router_.costs, router_.settings, router_.design, router_.pass.passNumber, crossingStep_++);
}

// Crossings settle who gives way. Returns whether all may find room at these prices.
bool negotiation_t::runRounds() {
  const cost_settings_t& settings = router_.settings;
  route_pass_state_t& pass = router_.pass;
  setNegotiationCosts(router_.costs, settings, router_.design, pass.passNumber,
                      std::max(settings.viaBase, settings.viaSmoothing), CROSSING_SHARE);
  keepPushesShort(router_.costs, settings, pass.passNumber);
  patience_t patience(router_, LEAST_ROUNDS_IN_VAIN, MOST_ROUNDS);
  std::vector<int> missing;  // after each round
  for (int round = 1; round < (isCrowded_ ? MOST_CROWDED_ROUNDS : MOST_ROUNDS) && board_.score().errors > 0 &&
                      !checkInterrupt() && !patience.isLost();
       ++round) {
    isCrowded_ |= !hasTriedBoth_ && (board_.score().errors >= CROWD_OF_ERRORS || round > MOST_CHEAP_ROUNDS);
    if (isCrowded_) useCrowdedCosts();
    if (pass.isFirstRound())  // what a lower effort gave up
      for (const net_t* net : nets_) reopenConnections(router_.design, *net);
    pass.failedNets.clear();
    startRound(nets_);
    sweepNets(router_, nets_, HIGHEST_EFFORT_MODE);
    const board_score_t before = board_.best();
    if (board_.keepIfBest()) bestStep_ = crossingStep_;
    patience.note(board_.score().settledSince(before), isCrowded_ || hasTriedBoth_);
    missing.push_back(board_.score().missing());
    if (isHopeless() || findsNoRoom(missing)) return false;
  }
  return !isCrowded_ || !patience.isLost() || !seemsOverfull(missing.front());
}

bool negotiation_t::seemsOverfull(int errors) const {
  return errors >= CROWD_OF_ERRORS &&
         100.0 * errors > double{OVERFULL_PERCENT} * router_.pass.connectionsToRoute;
}

bool negotiation_t::isHopeless() const {
  const int connections = router_.pass.connectionsToRoute;
  return 2 * board_.best().errors > connections - board_.best().failed &&
         router_.search.work - workBefore_ > WORK_FOR_CONNECTION * connections;
}

bool negotiation_t::findsNoRoom(const std::vector<int>& missing) const {
  if (missing.size() <= ROUNDS_TO_SETTLE || !seemsOverfull(board_.score().errors)) return false;
  // Cheap crossings move up and down on their way.
  const int now = *std::min_element(missing.end() - (isCrowded_ ? 1 : ROUNDS_TO_SETTLE), missing.end());
  return 100.0 * now > (100.0 - LEAST_SETTLED_PERCENT) * missing.end()[-1 - ROUNDS_TO_SETTLE];
}

// Ways that only give way one by one come back to the same conflicts, and which are left in the end is luck
// of the order.
void negotiation_t::startAnewInPlaces() {
  const int64_t& work = router_.search.work;
  int64_t workBefore = work;
  for (int place = 0;
       place < MOST_STARTS && board_.best().errors > 0 && board_.best().missing() <= FEW_CONFLICTS &&
       work - workBefore < mostWorkInVain_ && !checkInterrupt();
       ++place) {
    board_.goBack();
    router_.pass.crossed.clear();
    crossingStep_ = FIRST_STEP + static_cast<int>(random_() % (LAST_FIRST_STEP - FIRST_STEP));
    const board_score_t before = board_.best();
    settleAmong(clearAroundConflict(router_, nets_, random_));
    if (board_.best().isBetterThan(before)) workBefore = work;
  }
}

// Whoever they cross joins them.
void negotiation_t::settleAmong(std::vector<net_t*> nets) {
  const int64_t mostWork = router_.search.work + WORK_IN_A_PLACE;
  int fewest = INT32_MAX;
  for (int round = 1, inVain = 0; inVain < ROUNDS_IN_VAIN && router_.search.work < mostWork &&
                                  board_.best().missing() > 0 && !checkInterrupt();
       ++round) {
    for (const auto& net : router_.design.nets)
      if (router_.pass.crossed.contains(net.get()) && std::ranges::find(nets, net.get()) == nets.end())
        nets.push_back(net.get());
    if (isCrowded_) useCrowdedCosts();
    startRound(nets);
    sweepNets(router_, nets, HIGHEST_EFFORT_MODE);
    if (!board_.keepIfBest()) board_.keepIfAsGood();
    const int missing = board_.score().missing();
    if (round >= ROUNDS_TO_CATCH_UP && missing >= board_.best().missing() + FAR_BEHIND) return;
    inVain = missing < fewest ? 0 : inVain + 1;
    fewest = std::min(fewest, missing);
  }
}

}  // namespace kavit
