// The route control file: which job a batch run does, and on which part of the design.
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace kavit {

class token_file_t;

struct rcf_job_t {
  // F route, M route in passes, S smooth, O optimum spacing, E memory routing, C mitre, W widen tracks, D
  // fix, U unfix, N unroute.
  char letter = 'F';
  int effort = 0;
  int passes = 0, smoothPasses = 0, ospPasses = 0;
  char fixLetter = 'U';  // F: the nets of the run are stored as fixed
};

struct route_control_t {
  rcf_job_t job;
  std::string area;                        // empty: as in the design
  std::optional<std::vector<int>> layers;  // 0 is every layer; absent: as in the design
  std::vector<std::string> nets;           // patterns
};

// A file that is malformed, or of another version than 2, throws.
route_control_t readRouteControlFile(const std::string& path, int errorBase);

// Sections as the reader takes them. A whole file has `.rcf 2` in front and `.eof` behind.
void writeControlJob(token_file_t& file, const rcf_job_t& job);
void writeControlArea(token_file_t& file, const std::string& area);
void writeControlLayers(token_file_t& file, const std::vector<int>& layers);
void writeControlNets(token_file_t& file, const std::vector<std::string>& nets);

}  // namespace kavit
