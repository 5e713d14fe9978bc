/*
 * Asks the questions of a table one by one, turns each answer from 0 to 100 into a cost on that
 * question's own scale, and collects the lines for the cost file. The file name is asked last, and
 * again until the file can be written. Every reply is read through reply(), which fails at the end
 * of the input.
 */
#include "costing/ask_costs.h"

#include <cstdio>
#include <istream>
#include <optional>
#include <ostream>
#include <sstream>
#include <string>

#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "runtime/files/replaced_file.h"
#include "runtime/text/characters.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

// The usual answers stand for the router's own costs. It reads via.cost and does nothing with it.
struct cost_question_t {
  const char* text;
  const char* key;  // in the cost file
  // The costs that the answers 0 and 100 stand for.
  double lowest, highest;
  // An answer from 0 to 100, not a cost.
  int usual;
};
constexpr cost_question_t COST_QUESTIONS[] = {
    {"minimum cost of vias", "via.cost", 0.1, 9.0, 3},
    {"Smoothing via cost", "via.smoothing", 0.45, 4.14, 33},
    {"Power Plane via cost", "via.pp", 0.0, 0.5, 0},
    {"Wrong Way track cost", "wrong_way.cost", 1.5, 30.0, 2},
    {"AntiTrack layer cost", "atblay", 1.0, 50.0, 8},
};

// Nothing for a reply that is not one number of the scale.
std::optional<int> answerIn(const std::string& reply, int usual) {
  constexpr int HIGHEST_ANSWER = 100;
  std::istringstream words(reply);
  // An empty or blank reply takes the usual answer.
  if ((words >> std::ws).eof()) return usual;
  int answer = 0;
  std::string more;
  // Refuses "12 x" and also "12.5", where ".5" is left over after the 12.
  if (!(words >> answer) || words >> more || answer < 0 || answer > HIGHEST_ANSWER) return std::nullopt;
  return answer;
}

class cost_dialogue_t {
 public:
  cost_dialogue_t(std::istream& keyboard, std::ostream& screen) : keyboard_(keyboard), screen_(screen) {}

  void run() {
    const std::string line(60, '-');
    screen_ << "Router cost utility\n"
               "\nEnter costings as numbers between 0 and 100.\n"
               "To select the default value as indicated in []'s, press Enter.\n"
            << line << "\n";
    std::string costs;
    for (const cost_question_t& question : COST_QUESTIONS) costs += readCostValue(question);
    screen_ << line << "\n";
    // The costs are kept, so a failed attempt asks only for another name.
    while (!writeFile(askFileName(), costs)) {
    }
  }

 private:
  std::string reply() {
    screen_.flush();
    std::string line;
    // Without this, askFileName() would go on asking for ever once the input has ended.
    if (!std::getline(keyboard_, line)) fatalError(ERROR_READING_FILE, "\nThe answers ended too early.");
    return line;
  }

  // The line for the cost file; empty for the usual answer.
  std::string readCostValue(const cost_question_t& question) {
    for (;;) {
      screen_ << "   Enter the " << question.text << ": \t[" << question.usual << "] >  ";
      const std::optional<int> answer = answerIn(reply(), question.usual);
      // Typing the usual number has the same effect as pressing Enter: no line is written.
      if (answer == question.usual) return {};
      // For wrong_way.cost, 50 gives 1.5 + 28.5 * 0.5 = 15.75.
      if (answer)
        return formatted("%s %f\n", question.key,
                         question.lowest + (question.highest - question.lowest) * 0.01 * *answer);
      screen_ << "   Error in reply, try again.\n";
    }
  }

  std::string askFileName() {
    for (;;) {
      screen_ << "Enter the costing file name: ";
      std::string name;
      // Takes the first word of the reply. A blank reply, or a refusal to overwrite, asks again.
      if (std::istringstream(reply()) >> name && (!fileExists(name) || confirmOverwriteFile(name)))
        return name;
    }
  }

  bool confirmOverwriteFile(const std::string& name) {
    for (;;) {
      screen_ << "OK to overwrite file '" << name << "' ? [y/n] ";
      const std::string answer = reply();
      // An empty reply or another letter means no; anything else, such as a digit, repeats the
      // question.
      if (answer.empty() || isLetter(answer[0])) return answer.starts_with('y') || answer.starts_with('Y');
    }
  }

  // False when the file cannot be opened.
  bool writeFile(const std::string& name, const std::string& costs) {
    try {
      replaced_file_t replacement(name, 0);
      replacement.write(costs);
      replacement.commit();
      return true;
    } catch (const failure_t& failure) {
      // Only a file that cannot be created is worth another name; other failures end the dialogue.
      if (failure.code() != ERROR_CREATING_FILE) throw;
      screen_ << "Cannot open output file '" << name << "', try again.\n";
      return false;
    }
  }

  std::istream& keyboard_;
  std::ostream& screen_;
};

}  // namespace

void askCosts(std::istream& keyboard, std::ostream& screen) {
  cost_dialogue_t(keyboard, screen).run();
}

}  // namespace kavit
