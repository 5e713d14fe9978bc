// From a call in an action list to the call of a C++ function. It is compiled once for each signature, not
// for each callback. Only callback.h uses the templates.
#pragma once

#include <array>
#include <span>
#include <utility>

#include "uic/callbacks/context.h"
#include "uic/values/native_types.h"

namespace kavit::uic {

// An argument as the file gives it: a variable of the calling atn, or a constant.
struct uic_action_arg_t {
  std::optional<size_t> variable;
  type_t type;
  value_t constant;
};

// A call that is being made.
struct call_t {
  const context_t& context;
  std::span<value_t> frame;
  std::span<uic_action_arg_t> arguments;

  size_t size() const { return arguments.size(); }
  value_t& UICargValue(size_t index) const {
    uic_action_arg_t& argument = arguments[index];
    return argument.variable ? frame[*argument.variable] : argument.constant;
  }
  const std::string& text(size_t index) const { return held<std::string>(UICargValue(index)); }
  call_t withoutFirst(size_t count) const { return {context, frame, arguments.subspan(count)}; }
};

enum class argument_mode_t { in, out, result };

struct UICcallbackArg {
  type_t type;
  argument_mode_t mode;
};

using any_function_t = void (*)();

struct signature_t {
  std::span<const UICcallbackArg> arguments;
  std::span<const need_t> needs;
  bool variadic;
  void (*marshal)(any_function_t, const call_t&);
};

namespace marshalling {

// What is passed for a parameter of type P. This one is a thing of the context.
template <class P>
struct passed_t {
  static_assert(
      std::is_lvalue_reference_v<P> && std::is_class_v<std::remove_reference_t<P>>,
      "a parameter has one of the types of native_types.h, or is a reference to a thing of the context");
  using thing_t = std::remove_reference_t<P>;
  static constexpr need_t need = needOf<thing_t>();

  passed_t(const call_t& call, size_t) : thing(static_cast<thing_t*>(call.context.find(need))) {}
  bool present() const { return thing; }
  P get() const { return *thing; }
  void deliver() {}

  thing_t* thing;
};

template <>
struct passed_t<const call_t&> {
  passed_t(const call_t& whole, size_t) : call(whole) {}
  bool present() const { return true; }
  const call_t& get() const { return call; }
  void deliver() {}

  const call_t& call;
};

// A value. The function works on a copy, because a nested loop may change the variable under it.
template <native P>
struct passed_t<P> {
  using plain_t = std::remove_cvref_t<P>;
  static constexpr bool isOut = std::is_same_v<P, plain_t&>;
  static constexpr bool isText = native_t<plain_t>::type == type_t::text;
  static constexpr UICcallbackArg argument{native_t<plain_t>::type,
                                           isOut ? argument_mode_t::out : argument_mode_t::in};
  using copy_t = std::conditional_t<isText, std::string, plain_t>;

  passed_t(const call_t& call, size_t index)
      : variable(call.UICargValue(index)), copy(fromValue<copy_t>(variable)) {}
  bool present() const { return true; }
  P get() {
    if constexpr (std::is_same_v<plain_t, const char*>)
      return copy.c_str();
    else
      return copy;
  }
  void deliver() {
    if constexpr (isOut) variable = toValue(std::move(copy));
  }

  value_t& variable;
  copy_t copy;
};

template <class R, class... P>
struct marshaller_t {
  static constexpr bool hasResult = !std::is_void_v<R>;
  static_assert(!hasResult || native<R>, "a result has one of the types of native_types.h");
  static constexpr size_t valueCount = (native<P> + ... + 0);
  static constexpr size_t leadingCount = sizeof...(P) - valueCount;
  static constexpr bool takesCall = (std::is_same_v<P, const call_t&> || ...);

  struct parameters_t {
    std::array<UICcallbackArg, valueCount + hasResult> arguments{};
    std::array<need_t, leadingCount - takesCall> needs{};
    size_t argumentCount = 0, needCount = 0;
    bool needsComeFirst = true;

    template <class One>
    constexpr void add() {
      if constexpr (native<One>) {
        arguments[argumentCount++] = passed_t<One>::argument;
      } else {
        needsComeFirst = needsComeFirst && argumentCount == 0;
        if constexpr (!std::is_same_v<One, const call_t&>) needs[needCount++] = passed_t<One>::need;
      }
    }
  };
  static constexpr parameters_t parameters = [] {
    parameters_t all;
    (all.template add<P>(), ...);
    if constexpr (hasResult)
      all.arguments.back() = {native_t<std::remove_cvref_t<R>>::type, argument_mode_t::result};
    return all;
  }();
  static_assert(parameters.needsComeFirst, "the things of the context stand before the values");

  static void callWith(R (*function)(P...), [[maybe_unused]] const call_t& call, passed_t<P>&&... passed) {
    const bool callable = (passed.present() && ...);
    if constexpr (hasResult) {
      value_t result =
          callable ? toValue(function(passed.get()...)) : UICtypeInit(parameters.arguments.back().type);
      (passed.deliver(), ...);
      call.UICargValue(valueCount) = std::move(result);
    } else {
      if (callable) function(passed.get()...);
      (passed.deliver(), ...);
    }
  }

  static void marshal(any_function_t function, const call_t& call) {
    [&]<size_t... I>(std::index_sequence<I...>) {
      callWith(reinterpret_cast<R (*)(P...)>(function), call, passed_t<P>(call, I - leadingCount)...);
    }
    (std::index_sequence_for<P...>());
  }

  static constexpr signature_t signature{parameters.arguments, parameters.needs, takesCall&& valueCount == 0,
                                         marshal};
};

template <auto Method>
struct method_t;

template <class R, class C, class... P, R (C::*Method)(P...)>
struct method_t<Method> {
  static R call(C& object, P... arguments) { return (object.*Method)(std::forward<P>(arguments)...); }
};

template <class R, class C, class... P, R (C::*Method)(P...) const>
struct method_t<Method> {
  static R call(const C& object, P... arguments) { return (object.*Method)(std::forward<P>(arguments)...); }
};

}  // namespace marshalling

}  // namespace kavit::uic
