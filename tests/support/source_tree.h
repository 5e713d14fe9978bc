// Where the project's own files are, for tests that read them. Only source_tree.cpp knows, so that all other
// tests compile to the same in every checkout.
#pragma once

#include <string>

namespace kavit {

std::string inSourceTree(const std::string& path);  // such as "examples/greenhouse.rif"

}  // namespace kavit
