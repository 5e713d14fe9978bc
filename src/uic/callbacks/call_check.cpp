/*
 * Decides whether a call may stand as it is written. UICcheckCallArgs compares the arguments with
 * the row's signature and then asks the row's own checker, for which checkAssignment is an
 * example. Conversions change the arguments in place, so the call keeps the converted constant
 * when it runs later.
 */
#include "uic/callbacks/call_check.h"

namespace kavit::uic {

namespace {

bool fitsSignature(const UICcallbackEntry& entry, const checked_call_t& call) {
  const std::span<const UICcallbackArg> wanted = entry.signature->arguments;
  // A wrong count ends the check here, because the loop below uses one index for both lists.
  if (wanted.size() != call.arguments.size()) {
    call.errors.print("**Error: callback %s has %zu arguments, but is called with %zu arguments\n",
                      entry.name, wanted.size(), call.arguments.size());
    return false;
  }
  // The loop goes on after an error, so that one reading reports all constants in output places. A
  // type that does not fit is printed but leaves the result alone.
  bool fits = true;
  for (size_t i = 0; i < wanted.size(); ++i) {
    const uic_action_arg_t& given = call.arguments[i];
    if (!given.variable && UICcallbackArgIsOutput(entry, i)) {
      call.errors.print("Error: call to %s uses a constant value as an output argument\n", entry.name);
      fits = false;
    } else if (!UICtypesCompatible(given.type, wanted[i].type)) {
      call.errors.print("Warning: callback %s argument %zu has type %s, but is called with type %s\n",
                        entry.name, i, UICtypeName(wanted[i].type), UICtypeName(given.type));
    }
  }
  return fits;
}

}  // namespace

bool UICcheckCallArgs(const UICcallbackEntry& entry, const checked_call_t& call) {
  // A variadic row has no list to compare with, so its checker is all that can refuse the call.
  if (!entry.signature->variadic && !fitsSignature(entry, call)) return false;
  return !entry.notes.checker || entry.notes.checker(call);
}

bool UICcallbackArgIsOutput(const UICcallbackEntry& entry, size_t index) {
  const std::span<const UICcallbackArg> arguments = entry.signature->arguments;
  // An index beyond the signature, as in a variadic call, is no output.
  return index < arguments.size() && arguments[index].mode != argument_mode_t::in;
}

bool checkAssignment(const checked_call_t& call) {
  if (call.arguments.size() != 2) {
    call.errors.write("Error : assignment requires 2 arguments\n");
    return false;
  }
  if (!call.arguments[0].variable) {
    call.errors.write("Error : cannot assign to a constant\n");
    return false;
  }
  const type_t to = call.arguments[0].type;
  // The result can be ignored: a text that does not convert stays a text, and the comparison of
  // types below reports it.
  convertConstant(call.arguments[1], to, call.forms);
  const type_t from = call.arguments[1].type;
  if (from == to) return true;

  // Equal size alone is not enough: the initial values of both types must also be held as the same
  // alternative of value_t.
  const bool sameSize = UICtypeSize(from) == UICtypeSize(to);
  // A text is as long as a number, and a point as a real, but neither can stand for the other.
  const bool accepted = sameSize && UICtypeInit(from).index() == UICtypeInit(to).index();
  call.errors.print("%s : type %smismatch in assignment at line %d pos %d\n", accepted ? "Warning" : "Error",
                    sameSize ? "" : "length ", call.line, call.column);
  return accepted;
}

bool convertConstant(uic_action_arg_t& argument, type_t type, const text_forms_t& forms) {
  if (argument.variable || argument.type != type_t::text) return true;
  std::optional<value_t> value = forms.UICtypeFromText(type, held<std::string>(argument.constant));
  // Nothing has been changed yet, so a failure leaves the argument whole. Type and constant must
  // change together, since the type tells how the constant is read.
  if (!value) return false;
  argument.type = type;
  argument.constant = std::move(*value);
  return true;
}

}  // namespace kavit::uic
