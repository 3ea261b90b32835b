// Named resources: for each category one dictionary of instances in local memory, which `restore`
// takes back, and one in global memory. The categories themselves are the instances of
// the category Category.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "psinterpreter/objects/object.h"

// Makes the categories, with the instances that the language has by itself.
void psCreateResourceRoots(psInterpreter& ps);

// These three neither run a category's procedures nor ask the psFontMachinery.
// In the memory that is current.
void psDefineResource(psInterpreter& ps, std::string_view category, const psObject& key,
                      const psObject& instance);
void psUndefineResource(psInterpreter& ps, std::string_view category, const psObject& key);
std::optional<psObject> psFindResource(psInterpreter& ps, std::string_view category,
                                       const psObject& key);

// The dictionaries that psFindResource searches, in that order.
std::vector<const psDict*> psVisibleInstances(psInterpreter& ps, std::string_view category);

// Defines each operator under a prefixed name, and under its own a procedure that runs it.
void psFillProcSet(psInterpreter& ps, psDict& dictionary, std::span<const psOperatorEntry> rows);
// The same in a new dictionary, which becomes a resource of the category ProcSet.
psDict& psInstallProcSet(psInterpreter& ps, std::string_view name,
                         std::span<const psOperatorEntry> rows);
