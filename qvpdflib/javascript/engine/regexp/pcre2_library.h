// What the engine calls of PCRE2, which is opened on first use.
#pragma once

// Opens the PCRE2 shared library and binds the functions the engine calls, all for 8-bit code
// units. The width must be defined before pcre2.h is included, since the header uses it to map
// plain names such as pcre2_match to those ending in _8.
#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include "platform/system/shared_library.h"

class Pcre2Library {
 public:
  // Runs after all members are set up, with library_ first among them.
  Pcre2Library() { library_.MustBeComplete(); }

 private:
  qvSharedLibrary library_{"libpcre2-8.so.0"};

 public:
  FOLVANE_FUNCTION(pcre2_code_free_8);
  FOLVANE_FUNCTION(pcre2_compile_8);
  FOLVANE_FUNCTION(pcre2_compile_context_create_8);
  FOLVANE_FUNCTION(pcre2_compile_context_free_8);
  FOLVANE_FUNCTION(pcre2_get_ovector_pointer_8);
  FOLVANE_FUNCTION(pcre2_jit_compile_8);
  FOLVANE_FUNCTION(pcre2_jit_stack_assign_8);
  FOLVANE_FUNCTION(pcre2_jit_stack_create_8);
  FOLVANE_FUNCTION(pcre2_jit_stack_free_8);
  FOLVANE_FUNCTION(pcre2_match_8);
  FOLVANE_FUNCTION(pcre2_match_context_create_8);
  FOLVANE_FUNCTION(pcre2_match_context_free_8);
  FOLVANE_FUNCTION(pcre2_match_data_create_8);
  FOLVANE_FUNCTION(pcre2_match_data_free_8);
  FOLVANE_FUNCTION(pcre2_pattern_info_8);
  FOLVANE_FUNCTION(pcre2_set_callout_8);
  FOLVANE_FUNCTION(pcre2_set_compile_extra_options_8);
  FOLVANE_FUNCTION(pcre2_set_heap_limit_8);
  FOLVANE_FUNCTION(pcre2_set_match_limit_8);
  FOLVANE_FUNCTION(pcre2_set_max_pattern_length_8);
  FOLVANE_FUNCTION(pcre2_set_parens_nest_limit_8);
};

// Throws when it isn't installed.
inline const Pcre2Library& Pcre2() {
  // Set up once, even when several threads ask first; if that throws, the next call tries again.
  static const Pcre2Library library;
  return library;
}
