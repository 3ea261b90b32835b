// What the engine calls of FreeType, which is opened on first use.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include FT_ADVANCES_H
#include FT_CID_H
#include FT_FONT_FORMATS_H
#include FT_OUTLINE_H
#include FT_SYSTEM_H
#include FT_TRUETYPE_TABLES_H

#include "platform/system/shared_library.h"

// Holds the shared library and the functions taken from it. The order of members matters: library_
// is declared before the functions, so it is initialized before them, and the constructor's body
// checks for completeness after all of them are set up.
class FreeTypeLibrary {
 public:
  FreeTypeLibrary() { library_.MustBeComplete(); }

 private:
  qvSharedLibrary library_{"libfreetype.so.6"};

 public:
  FOLVANE_FUNCTION(FT_Add_Default_Modules);
  FOLVANE_FUNCTION(FT_Done_Face);
  FOLVANE_FUNCTION(FT_Get_Advance);
  FOLVANE_FUNCTION(FT_Get_CID_From_Glyph_Index);
  FOLVANE_FUNCTION(FT_Get_CID_Is_Internally_CID_Keyed);
  FOLVANE_FUNCTION(FT_Get_Char_Index);
  FOLVANE_FUNCTION(FT_Get_First_Char);
  FOLVANE_FUNCTION(FT_Get_Font_Format);
  FOLVANE_FUNCTION(FT_Get_Glyph_Name);
  FOLVANE_FUNCTION(FT_Get_Next_Char);
  FOLVANE_FUNCTION(FT_Get_Postscript_Name);
  FOLVANE_FUNCTION(FT_Load_Glyph);
  FOLVANE_FUNCTION(FT_Load_Sfnt_Table);
  FOLVANE_FUNCTION(FT_New_Face);
  FOLVANE_FUNCTION(FT_New_Library);
  FOLVANE_FUNCTION(FT_New_Memory_Face);
  FOLVANE_FUNCTION(FT_Outline_Decompose);
  FOLVANE_FUNCTION(FT_Outline_Embolden);
  FOLVANE_FUNCTION(FT_Outline_Translate);
  FOLVANE_FUNCTION(FT_Select_Charmap);
  FOLVANE_FUNCTION(FT_Set_Charmap);
  FOLVANE_FUNCTION(FT_Set_Default_Properties);
  FOLVANE_FUNCTION(FT_Set_Pixel_Sizes);
};

// Throws when it isn't installed.
inline const FreeTypeLibrary& FreeType() {
  // Built by the first call, and only once even if several threads arrive together. If the
  // constructor throws, nothing is kept and the next call tries again.
  static const FreeTypeLibrary library;
  return library;
}
