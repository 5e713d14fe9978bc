// An atn in the bracketed form of its file, for traces. It is for people, and cannot always be read back:
// casts, the actions of states and some marks are left out, and the names of types are not quoted.
#pragma once

#include "uic/machines/atn.h"
#include "uic/values/text_forms.h"

namespace kavit::uic {

std::string UICatnWrite(const atn_t& atn, const text_forms_t& forms);
// The event's name and its variables: "click where".
std::string UICmatchText(const atn_event_match_t& match, const atn_t& atn);
// The same as a clause: "( event click where )".
std::string UICmatchWrite(const atn_event_match_t& match, const atn_t& atn);

}  // namespace kavit::uic
