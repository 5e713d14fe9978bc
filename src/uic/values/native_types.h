// Which C++ type stands for which type of the interpreter, in callbacks, events and modal runs:
//
//   int, long, short, double                int, long int, short int, double
//   bool, uint8_t, point_t                  rboolean_t, layer_t, point_t
//   std::string, string_view, const char*   char *
//   layer_list_t, selection_t               list_t, lstsel_p
//   dialogue_id_t and the others below      UIFdialogueId_t and the other ids and handles
#pragma once

#include <type_traits>

#include "uic/values/value.h"

namespace kavit::uic {

// An int that a signature can tell from other ints. It is used as one, also where an int& is wanted.
template <type_t>
struct tagged_int_t {
  int value;
  constexpr tagged_int_t(int number = 0) : value(number) {}
  constexpr operator int&() { return value; }
  constexpr operator int() const { return value; }
};

using palette_id_t = tagged_int_t<type_t::paletteId>;
using dialogue_id_t = tagged_int_t<type_t::dialogueId>;
using colour_t = tagged_int_t<type_t::colour>;
using resource_id_t = tagged_int_t<type_t::resourceId>;
using window_id_t = tagged_int_t<type_t::windowId>;
using etn_id_t = tagged_int_t<type_t::etnId>;
using stream_id_t = tagged_int_t<type_t::stream>;

// The interpreter's type of a C++ type, and the alternative of value_t that holds it.
template <class T>
struct native_t {};

template <type_t Type, class Held = int32_t>
struct held_as_t {
  static constexpr type_t type = Type;
  using held_t = Held;
};

// clang-format off
template <> struct native_t<int> : held_as_t<type_t::integer> {};
template <> struct native_t<long> : held_as_t<type_t::longInt> {};
template <> struct native_t<short> : held_as_t<type_t::shortInt> {};
template <> struct native_t<bool> : held_as_t<type_t::boolean> {};
template <> struct native_t<uint8_t> : held_as_t<type_t::layer> {};
template <type_t Type> struct native_t<tagged_int_t<Type>> : held_as_t<Type> {};
template <> struct native_t<double> : held_as_t<type_t::real, double> {};
template <> struct native_t<point_t> : held_as_t<type_t::point, point_t> {};
template <> struct native_t<std::string> : held_as_t<type_t::text, std::string> {};
template <> struct native_t<std::string_view> : held_as_t<type_t::text, std::string> {};
template <> struct native_t<const char*> : held_as_t<type_t::text, std::string> {};
template <> struct native_t<selection_t> : held_as_t<type_t::selection, selection_t> {};
template <> struct native_t<layer_list_t> : held_as_t<type_t::list, layer_list_t> {};
// clang-format on

template <class T>
concept native = requires {
  native_t<std::remove_cvref_t<T>>::type;
};

template <native T>
value_t toValue(T content) {
  return static_cast<typename native_t<T>::held_t>(std::move(content));
}

// A text that is read as a view or a pointer lasts as long as the value.
template <native T>
T fromValue(const value_t& value) {
  if constexpr (std::is_same_v<T, const char*>)
    return held<std::string>(value).c_str();
  else
    return static_cast<T>(held<typename native_t<T>::held_t>(value));
}

}  // namespace kavit::uic
