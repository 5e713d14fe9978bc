/*
 * Sets up the interpreter and starts its first etn. The constructor puts the interpreter's parts
 * into the context and makes the main process. Reading from a file or from a text then fills the
 * list of atns, and either way goes on to startMain only when the reading has succeeded.
 */
#include "uic/interpreter.h"

#include "uic/machines/reader.h"

namespace kavit::uic {

interpreter_t::interpreter_t(std::string programName, application_t& application, registry_t registry)
    : programName_(programName.empty() ? "<unset>" : std::move(programName)),
      application_(application),
      registry_(std::move(registry)),
      processes_(outputs_, [this](uic_etn_t& etn, int code) { UICetnDoTry(etn, {code}); }),
      macros_(application, outputs_, [this](std::string_view text) { return UICpushTextEvent(text); }) {
  context_.provideAlways(*this);
  context_.provideAlways(application_);
  context_.provideAlways(outputs_);
  context_.provideAlways(coverage_);
  context_.provideAlways(printer_);
  context_.provideAlways(processes_);
  context_.provideAlways(macros_);
  context_.provideAlways(macroLog_);
  context_.provideAlways(mirror_);
  processes_.UICsetProcess(std::string(MAIN_NAME));
}

bool interpreter_t::UICread(const std::string& fileName) {
  return UICreadFile(fileName, atns_, {registry_, application_, outputs_.errors, debugReader_}) &&
         startMain();
}

bool interpreter_t::readText(std::string_view text) {
  return readAtnText(text, atns_, {registry_, application_, outputs_.errors, debugReader_}) && startMain();
}

bool interpreter_t::startMain() {
  const std::string main(MAIN_NAME);
  // An atn that is absent or has ended while starting leaves no etn to find, so the result is
  // false.
  const etn_ptr_t etn = findEtn(UICstartEtnIn(main, main, main));
  if (etn) etn->waitLoop = MAIN_LOOP;
  return etn != nullptr;
}

}  // namespace kavit::uic
