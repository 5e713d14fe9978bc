// The records of a status file, and what they say about a batch run, summed up. The router writes records of
// its own and folds the file together, and whoever waits for the run reads it. Times are in tenths of a
// second, lengths in 0.0001 inch.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kavit {

class token_file_t;

struct pass_record_t {
  bool ended = false;
  int64_t handled = 0, errors = 0, failed = 0;  // connections, or nets while tracks are widened
  int64_t tracks = 0, vias = 0, length = 0, time = 0;
  int64_t fullWidthLength = 0;  // widening: of tracks as wide as their net wants them
  int64_t clearPercent = 0;     // optimum spacing: of the length, with the spacing wanted
  bool saved = false;           // routing: the results file holds this pass
};

// A stage that runs in passes.
struct stage_record_t {
  int64_t passes = 0, firstPass = 0;
  int64_t effort = 0;
  int64_t total = 0;  // connections or nets
  std::map<int64_t, pass_record_t> byPass;
};

struct single_pass_t {
  int64_t effort = 0, total = 0;
  bool ended = false;
  int64_t handled = 0, succeeded = 0;
  int64_t tracks = 0, vias = 0, length = 0, time = 0;
};
struct memory_routing_t {
  bool ended = false;
  int64_t marked = 0, routed = 0, time = 0;
};
struct mitring_t {
  int64_t startLength = 0, currentLength = 0, endLength = 0;
  bool ended = false;
  int64_t time = 0;
};

struct rcf_status_t {
  char status = 'N';                             // R running, F finished; N: not said
  std::vector<std::pair<int64_t, char>> layers;  // with their directions; the last one of the file first
  std::array<int64_t, 3> grids{-1, -1, -1};
  bool throughVias = false;
  std::optional<std::pair<char, char>> blindVias;  // letters as in the rules of the board
  std::optional<std::array<int64_t, 4>> boardStatistics;
  std::optional<std::array<int64_t, 3>> sequence;
  std::optional<single_pass_t> single;
  std::optional<stage_record_t> multi, smoothing, widening, optimumSpacing;
  std::optional<memory_routing_t> memory;
  std::optional<mitring_t> mitring;
  std::vector<std::string> errors;  // in file order
};

// --- Reading ---

// Of the records of work in progress only the sum is kept; without `progress` they do not count.
rcf_status_t parseStatusFile(token_file_t& file, bool progress);
rcf_status_t readStatusFile(const std::string& path, bool progress, int errorBase);

// Whether a run may write its status there without harm to anything else: the file is missing, empty or the
// status file of an earlier run. Pipes and devices are taken, too.
bool isFreeForStatus(const std::string& path);

// --- Writing: each record on a line of its own ---

// All that `status` holds. A stage that has only begun is its start record.
std::string statusRecords(const rcf_status_t& status);
void writeStatusFile(const std::string& path, int errorBase, const rcf_status_t& status);

// One of the stages of rcf_status_t that run in passes.
using status_stage_t = std::optional<stage_record_t> rcf_status_t::*;

std::string endRecord(const single_pass_t& single);
std::string endRecord(status_stage_t stage, int64_t pass, const pass_record_t& end);
std::string endRecord(const memory_routing_t& memory);
std::string endRecord(const mitring_t& mitring);

// What is new since the record before it.
struct progress_t {
  int64_t completed = 0, errors = 0, failed = 0;  // connections
  int64_t time = 0;
  int64_t count() const { return completed + errors + failed; }
  // Of one connection. A count falls where errors were mended or routing was taken back.
  bool isStep() const { return count() == 1 && std::min({completed, errors, failed}) == 0; }
};
std::string singleProgressRecord(const progress_t& more);
std::string progressRecord(status_stage_t stage, int64_t pass, const progress_t& more);

}  // namespace kavit
