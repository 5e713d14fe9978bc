// A row of the callback table: the name that actions call, and a function whose own signature says the rest.
// Whoever has callbacks hands in a slice of rows:
//
//   uic::slice_t dragCallbacks() {
//     return {
//         {"doMoveSegment", doMoveSegment},                    // void doMoveSegment(drag_session_t&,
//         point_t)
//         {"cancelMoveItem", uic::method<&drag_session_t::cancel>},
//         {"getCurLayer", [](const design_t& design) { return design.currentLayer; }},
//         {"alert", hooksInformationShow, {.logged = false, .alias = "message_show"}},
//     };
//   }
//
// Leading references to classes are filled in from the context (context.h). The other parameters have the
// types of native_types.h: a value or a const reference is an in argument, a reference an out argument that
// arrives with the variable's value. A return value is one more argument, the last; a lambda without a
// result drops one that the callback does not have. A function that takes `const call_t&` and no values is
// variadic.
#pragma once

#include "uic/callbacks/marshalling.h"

namespace kavit::uic {

struct checked_call_t;

// What few rows have to say beyond their signature.
struct row_notes_t {
  bool logged = true;
  const char* logAs = nullptr;
  const char* alias = nullptr;
  bool loggedOut = false;                            // marks its out argument
  bool (*checker)(const checked_call_t&) = nullptr;  // may refuse a call when the file is read
};

struct UICcallbackEntry {
  template <class R, class... P>
  UICcallbackEntry(const char* callbackName, R (*body)(P...), row_notes_t rowNotes = {})
      : name(callbackName),
        signature(&marshalling::marshaller_t<R, P...>::signature),
        function(reinterpret_cast<any_function_t>(body)),
        notes(rowNotes) {}
  // A lambda that captures nothing.
  template <class Lambda>
  requires std::is_class_v<Lambda> UICcallbackEntry(const char* callbackName, Lambda body,
                                                    row_notes_t rowNotes = {})
      : UICcallbackEntry(callbackName, +body, rowNotes) {}

  // The call has as many arguments as the signature.
  void UICcallCallback(const call_t& call) const { signature->marshal(function, call); }

  const char* name;
  const signature_t* signature;
  any_function_t function;
  row_notes_t notes;
};

using slice_t = std::vector<UICcallbackEntry>;

// A member function as a callback. Its object comes from the context.
template <auto Method>
constexpr auto method = &marshalling::method_t<Method>::call;

}  // namespace kavit::uic
