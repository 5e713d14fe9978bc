/*
 * Reads and writes the sections of a control file. The reader goes through them once in a fixed
 * order: version, job, then area, layers and nets, which may each be missing, and the end mark.
 * What the job section holds depends on its letter, and the same conditions stand in readJob() and
 * writeControlJob(), so the two have to be changed together.
 */
#include "batch/route_control_file.h"

#include <array>

#include "runtime/failures/failure.h"
#include "runtime/files/token_file.h"

namespace kavit {

namespace {

constexpr int VERSION = 2;

// Sections and job parts are tried one after another, which relies on a word that does not match
// staying unread for the next attempt.
bool takeWord(token_file_t& file, const char* word) {
  const tf_keyword_t keyword{word, 1};
  return tfReadKeyword(file, {&keyword, 1}, OPTIONAL) == 1;
}

void requireWord(token_file_t& file, const char* word) {
  if (!takeWord(file, word)) file.fail(ERROR_READING_TOKEN);
}

rcf_job_t readJob(token_file_t& file) {
  constexpr std::array LETTERS = {
      tf_keyword_t{"F", 'F'}, tf_keyword_t{"M", 'M'}, tf_keyword_t{"S", 'S'}, tf_keyword_t{"O", 'O'},
      tf_keyword_t{"E", 'E'}, tf_keyword_t{"C", 'C'}, tf_keyword_t{"W", 'W'}, tf_keyword_t{"D", 'D'},
      tf_keyword_t{"U", 'U'}, tf_keyword_t{"N", 'N'},
  };
  rcf_job_t job;
  // The value of each keyword is its own letter, so the result can be cast straight to the job
  // letter.
  job.letter = static_cast<char>(tfReadKeyword(file, LETTERS));
  // The numbers have no names, so their order decides. `M 3 5 2 O 4 F` gives effort 3, 5 passes, 2
  // smoothing passes, 4 spacing passes and fixLetter F. Parts that a letter does not take keep
  // their defaults.
  const bool isRouting = job.letter == 'F' || job.letter == 'M';
  if (isRouting) job.effort = tfReadLong(file);
  if (job.letter == 'M') job.passes = tfReadLong(file);
  if (job.letter == 'M' || job.letter == 'S') {
    job.smoothPasses = tfReadLong(file);
    if (takeWord(file, "O")) job.ospPasses = tfReadLong(file);
  }
  if (job.letter == 'O') job.ospPasses = tfReadLong(file);
  if ((isRouting || job.letter == 'E') && takeWord(file, "F")) job.fixLetter = 'F';
  return job;
}

std::vector<int> readLayers(token_file_t& file) {
  std::vector<int> layers;
  read_status_t status = read_status_t::ok;
  while (true) {
    const int layer = tfReadLong(file, OPTIONAL, &status);
    // The list has no count or end mark: the first token that is not read as a number ends it.
    if (status != read_status_t::ok) return layers;
    layers.push_back(layer);
  }
}

std::vector<std::string> readNets(token_file_t& file) {
  std::vector<std::string> nets;
  read_status_t status = read_status_t::ok;
  while (true) {
    std::string net = tfReadString(file, OPTIONAL, &status);
    if (status != read_status_t::ok) return nets;
    nets.push_back(std::move(net));
  }
}

}  // namespace

route_control_t readRouteControlFile(const std::string& path, int errorBase) {
  token_file_t file(path, "r", errorBase);
  requireWord(file, ".rcf");
  if (const int version = tfReadLong(file); version != VERSION)
    fatalError(INCOMPATIBLE_PROGRAM, path + ": control file version " + std::to_string(version));
  route_control_t control;
  requireWord(file, ".job");
  control.job = readJob(file);
  // A section out of this order is not skipped: with `.lay` behind `.sig`, the `.lay` is not taken
  // here any more and the file does not reach its `.eof`.
  if (takeWord(file, ".ran")) control.area = tfReadString(file);
  // A `.lay` without numbers gives a list that is present but empty, which differs from having no
  // such section.
  if (takeWord(file, ".lay")) control.layers = readLayers(file);
  if (takeWord(file, ".sig")) control.nets = readNets(file);
  requireWord(file, ".eof");
  return control;
}

void writeControlJob(token_file_t& file, const rcf_job_t& job) {
  const bool isRouting = job.letter == 'F' || job.letter == 'M';
  tfWriteToken(file, "\n.job\n");
  tfWriteChar(file, job.letter);
  if (isRouting) tfWriteLong(file, job.effort);
  if (job.letter == 'M') tfWriteLong(file, job.passes);
  if (job.letter == 'M' || job.letter == 'S') {
    tfWriteLong(file, job.smoothPasses);
    // With 0 passes the O is left out, and the reader's default gives the 0 back.
    if (job.ospPasses > 0) {
      tfWriteChar(file, 'O');
      tfWriteLong(file, job.ospPasses);
    }
  }
  // Written even when it is 0, since the reader demands a number after this letter.
  if (job.letter == 'O') tfWriteLong(file, job.ospPasses);
  if ((isRouting || job.letter == 'E') && job.fixLetter == 'F') tfWriteChar(file, 'F');
}

void writeControlArea(token_file_t& file, const std::string& area) {
  tfWriteToken(file, "\n.ran\n");
  tfWriteQuoted(file, area);
}

void writeControlLayers(token_file_t& file, const std::vector<int>& layers) {
  tfWriteToken(file, "\n.lay\n");
  for (const int layer : layers) tfWriteLong(file, layer);
  tfWriteNewlines(file);
}

void writeControlNets(token_file_t& file, const std::vector<std::string>& nets) {
  tfWriteToken(file, "\n.sig\n");
  // Quoted, one to a line. An empty list still writes the section, which reads back the same as a
  // missing one.
  for (const std::string& net : nets) {
    tfWriteQuoted(file, net);
    tfWriteNewlines(file);
  }
}

}  // namespace kavit
