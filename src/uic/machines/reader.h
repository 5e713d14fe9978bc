// Reads a file of state machines. The interpreter does so when it starts; checkAtnText does it for a build or
// a test, with nothing running.
//
//   ( atn NAME ( in TYPE NAME ) ( out TYPE NAME ) ( var TYPE NAME [VALUE] ) ( const TYPE NAME VALUE )
//       ( prolog CALL... ) ( epilog CALL... ) ( start STATE ) ( end STATE ) ( disableEvents )
//       ( state STATE ( prolog CALL... ) ( epilog CALL... ) ( at X Y )
//           ( transition ( event EVENT [( out )] VARIABLE... ) ( action CALL... ) ( newstate STATE )
//               ( name NAME ) ( corners X Y... ) ( uncoverable ) ) ) )
//
// A CALL is ( CALLBACK ARGUMENT... ), and an argument a variable, a number or a "constant". There are no
// comments.
#pragma once

#include "uic/application.h"
#include "uic/callbacks/registry.h"
#include "uic/machines/atn.h"
#include "uic/output.h"

namespace kavit::uic {

struct reader_setup_t {
  const registry_t& registry;  // must outlive the atns
  const resource_names_t& names;
  const output_t& errors;
  bool debug = false;  // tell each step, and dump each atn
};

// Adds the atns of a text to the list, and then runs the static check. What was read before a failure stays.
bool readAtnText(std::string_view text, atn_list_t& atns, const reader_setup_t& setup);
// The same for the file that UICfindResourceFile finds.
bool UICreadFile(const std::string& name, atn_list_t& atns, const reader_setup_t& setup);
// The name itself, or else below HOME, or else below vmr_programs: wherever there is such a file. Of the
// first two only one that isTrusted takes.
std::string UICfindResourceFile(const std::string& name);

struct atn_problem_t {
  int line;  // where the reader stood, from 1; 0 for what the static check says of the whole
  std::string message;
};

// All that reading the text would print, also the warnings that do not fail it. Nothing for a clean text.
std::vector<atn_problem_t> checkAtnText(std::string_view text, const registry_t& registry,
                                        const resource_names_t& names);

}  // namespace kavit::uic
