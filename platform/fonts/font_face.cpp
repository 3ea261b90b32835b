/*
 * Opens faces through FreeType and answers questions about their glyphs. Every FreeType allocation
 * passes through counted_memory, which charges a per-thread budget; each face keeps its own
 * remainder and Lock swaps it in and out together with the face's mutex. FromMemory, FromFile and
 * Emboldened fill a State and hand it to Make, which opens it under the engine's lock. Queries
 * that change the face or may allocate take a Lock first, and what is costly to find (outlines,
 * glyph names, the file's bytes) stays in State. A thread may hold one Lock at a time, since there
 * is one budget variable per thread.
 */
#include "platform/fonts/font_face.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include FT_ADVANCES_H
#include FT_CID_H
#include FT_FONT_FORMATS_H
#include FT_OUTLINE_H
#include FT_SYSTEM_H
#include FT_TRUETYPE_TABLES_H

#include <malloc.h>

#include <cstdlib>
#include <limits>
#include <map>
#include <mutex>
#include <unordered_set>

#include "platform/page_work.h"
#include "platform/system/files.h"

namespace {

// What the engine may still take for the face that this thread uses. A program of a few kilobytes
// can ask for gigabytes, with glyphs that are made of glyphs.
constexpr std::int64_t endless_memory = std::numeric_limits<std::int64_t>::max() / 2;
// Half of the largest number, so that blocks given back while no budget is set can be added
// without overflow.
thread_local std::int64_t memory_left = endless_memory;

// A program of 10,000 bytes may take 8,388,608 + 4 * 10,000 = 8,428,608 bytes. A face opened from
// a file has no program here and gets no limit.
std::int64_t MemoryFor(const qvFontFace::Data& program) {
  constexpr std::int64_t always_allowed = 8 << 20;
  constexpr std::int64_t per_byte = 4;
  return program ? always_allowed + per_byte * std::ssize(*program) : endless_memory;
}

// Charges what malloc really reserved, which may be more than was asked, so that GiveBack can
// later return the same amount. For a failed allocation the usable size of null is 0 and nothing
// is charged.
void* Taken(void* block) {
  memory_left -= static_cast<std::int64_t>(malloc_usable_size(block));
  return block;
}

// The size has to be read before the block is freed.
void GiveBack(FT_Memory, void* block) {
  memory_left += static_cast<std::int64_t>(malloc_usable_size(block));
  std::free(block);
}

// The library keeps a pointer to this record and calls it for as long as it lives, hence a global.
FT_MemoryRec_ counted_memory{
    .user = nullptr,
    .alloc = [](FT_Memory, long size) -> void* {
      // Null makes FreeType give up with an out-of-memory error, which MakeOutline recognizes. As
      // the usable size may exceed the request, the budget can end a little below zero; then every
      // further request is refused.
      return size <= memory_left ? Taken(std::malloc(static_cast<std::size_t>(size))) : nullptr;
    },
    .free = GiveBack,
    // The engine's lists grow by a few members at a time, so a block gets room for more.
    .realloc = [](FT_Memory, long, long size, void* block) -> void* {
      // Must be read before realloc, after which the old block may be gone.
      const auto held = static_cast<std::int64_t>(malloc_usable_size(block));
      // Shrinking, or growing within the room at hand, costs nothing. A block of 300 usable bytes
      // serves requests up to 300; one for 400 then asks for 600.
      if (size <= held) return block;
      // Only the growth counts against the budget: from 300 to 600 bytes, 300 must be left. On
      // null the old block stays valid and charged, as FreeType expects of a failed realloc.
      if (size + size / 2 - held > memory_left) return nullptr;
      void* const moved = std::realloc(block, static_cast<std::size_t>(size + size / 2));
      // The old charge is returned in full before Taken charges the new block.
      if (moved) memory_left += held;
      return moved ? Taken(moved) : nullptr;
    }};

// One engine for the process. Only opening and closing faces needs its lock; each face has one
// of its own.
struct Engine {
  std::mutex mutex;
  FT_Library library = nullptr;
  // FT_New_Library, unlike FT_Init_FreeType, takes our allocator but registers no font drivers, so
  // the default modules are added by hand. If it fails, library stays null and opening a face
  // returns an error.
  Engine() {
    if (FT_New_Library(&counted_memory, &library) != 0) return;
    FT_Add_Default_Modules(library);
    FT_Set_Default_Properties(library);
  }
};

Engine& TheEngine() {
  // Never destroyed: faces that live in other globals may outlast it.
  static Engine* const engine = new Engine;
  return *engine;
}

// What FreeType's callbacks carry from one segment to the next through their user pointer. While
// open is set, a contour has been begun and not yet closed.
struct OutlineSink {
  qvPathBuilder path;
  float scale = 1;
  bool open = false;

  // With a scale of 1/64, a coordinate of 640 becomes 10.
  qvPointF Point(const FT_Vector* v) const {
    return {static_cast<float>(v->x) * scale, static_cast<float>(v->y) * scale};
  }
  static OutlineSink& Of(void* user) { return *static_cast<OutlineSink*>(user); }
};

// Replays the outline into a path builder. FreeType announces where a contour begins but not where
// it ends, so each one is closed by the beginning of the next, and the last one after the loop.
qvPathRef ReadOutline(FT_Outline& outline, float scale) {
  // The zeros matter: shift and delta would otherwise alter the coordinates before they reach the
  // callbacks.
  FT_Outline_Funcs functions{};
  functions.move_to = [](const FT_Vector* to, void* user) {
    OutlineSink& sink = OutlineSink::Of(user);
    if (sink.open) sink.path.Close();
    sink.open = true;
    sink.path.MoveTo(sink.Point(to));
    // Zero lets the decomposition go on; anything else would stop it.
    return 0;
  };
  functions.line_to = [](const FT_Vector* to, void* user) {
    OutlineSink::Of(user).path.LineTo(OutlineSink::Of(user).Point(to));
    return 0;
  };
  functions.conic_to = [](const FT_Vector* control, const FT_Vector* to, void* user) {
    OutlineSink& sink = OutlineSink::Of(user);
    sink.path.QuadTo(sink.Point(control), sink.Point(to));
    return 0;
  };
  functions.cubic_to = [](const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to,
                          void* user) {
    OutlineSink& sink = OutlineSink::Of(user);
    sink.path.CurveTo(sink.Point(control1), sink.Point(control2), sink.Point(to));
    return 0;
  };
  OutlineSink sink;
  sink.scale = scale;
  FT_Outline_Decompose(&outline, &functions, &sink);
  if (sink.open) sink.path.Close();
  return sink.path.Finish();
}

// FreeType has null for names that a font lacks, and a std::string can't be made from null.
std::string Text(const char* text) {
  return text ? text : "";
}

}  // namespace

// All that a face holds. The mutex guards the FreeType face, whose glyph slot and selected
// character map change with use, as well as the budget and the caches below.
struct qvFontFace::State {
  std::mutex mutex;
  FT_Face face = nullptr;
  // What the face may still take while no Lock is held; during a Lock the count runs in
  // memory_left.
  std::int64_t memory_left_for_face = endless_memory;
  std::filesystem::path file;  // where the program is, unless it came as bytes
  int index = 0;
  int bold = 0;  // strokes are thickened by this part of the em
  // The latest variant only, and weak, so that it closes once nobody uses it.
  std::weak_ptr<const qvFontFace> emboldened;
  // FreeType reads from these bytes without copying them, so they must outlive the face. The
  // destructor's body closes the face before the members go.
  Data program;
  // Holds empty paths too, so a glyph that failed isn't loaded again.
  std::unordered_map<std::uint32_t, qvPathRef> outlines;
  std::unordered_set<std::uint32_t> too_large;  // glyphs that the engine has no room for
  std::unordered_map<std::string, std::uint32_t> names;
  bool names_read = false;

  // A State whose opening failed has no face to close. Closing changes the library's list of faces
  // and thus needs the engine's lock.
  ~State() {
    if (!face) return;
    const std::lock_guard lock(TheEngine().mutex);
    FT_Done_Face(face);
  }
  bool Open();

  // Reads the list of maps and not which one is selected, so HasCharacterMap can call it without a
  // Lock.
  FT_CharMap FindCharacterMap(int platform, int encoding) const {
    for (int i = 0; i < face->num_charmaps; ++i) {
      const FT_CharMap map = face->charmaps[i];
      if (map->platform_id == platform && map->encoding_id == encoding) return map;
    }
    return nullptr;
  }

  // Leaves the map selected in the face, so the caller must hold the Lock. Selecting is skipped
  // when the map is already current. Without a map the answer is 0, the missing glyph.
  std::uint32_t Look(FT_CharMap map, std::uint32_t code) {
    if (!map || (face->charmap != map && FT_Set_Charmap(face, map) != 0)) return 0;
    return FT_Get_Char_Index(face, code);
  }

  void ReadNames() {
    // The flag is set before anything is read, so a face without names is asked just once.
    if (std::exchange(names_read, true) || !FT_HAS_GLYPH_NAMES(face)) return;
    // Longer names are cut to 255 characters.
    char name[256];
    for (FT_Long glyph = 0; glyph < face->num_glyphs; ++glyph) {
      if (FT_Get_Glyph_Name(face, static_cast<FT_UInt>(glyph), name, sizeof name) == 0) {
        // Where several glyphs share a name, the lowest number keeps it.
        names.try_emplace(name, static_cast<std::uint32_t>(glyph));
      }
    }
  }

  // Needs the Lock, as it loads into the face's only glyph slot. The result is never null, because
  // Outline takes null for "not made yet".
  qvPathRef MakeOutline(std::uint32_t glyph) {
    // A few old fonts assemble their glyphs by instructions, which only run at a size.
    const bool by_instructions = FT_IS_TRICKY(face);
    // With as many pixels to the em as units, one pixel is one unit. Coordinates then come in
    // 64ths of a pixel: 6400 stands for 100 units, which the scale of 1/64 below undoes.
    if (by_instructions) FT_Set_Pixel_Sizes(face, 0, face->units_per_EM);
    const FT_Int32 how = by_instructions ? FT_LOAD_NO_BITMAP : FT_LOAD_NO_SCALE;
    const FT_Error error = FT_Load_Glyph(face, glyph, how);
    // Remembered because the empty path alone couldn't tell a glyph that was refused memory from a
    // blank one.
    if (error == FT_Err_Out_Of_Memory || error == FT_Err_Array_Too_Large) too_large.insert(glyph);
    if (error != 0 || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
      return std::make_shared<const qvPath>();
    FT_Outline& outline = face->glyph->outline;
    if (bold != 0) {
      // For 2048 units and bold = 24 this is 85 units, or 5440 in 64ths of a pixel.
      const FT_Pos strength = face->units_per_EM / bold * (by_instructions ? 64 : 1);
      FT_Outline_Embolden(&outline, strength);
      // Emboldening lets the shape grow to the right and upwards; moving it back by half spreads
      // the growth evenly over both sides.
      FT_Outline_Translate(&outline, -strength / 2, -strength / 2);
    }
    return ReadOutline(outline, by_instructions ? 1.0f / 64 : 1.0f);
  }
};

qvFontFace::qvFontFace(std::unique_ptr<State> state) : state_(std::move(state)) {}
qvFontFace::~qvFontFace() = default;

// Taking the lock also builds the engine, before the budget of this face is set, so the engine's
// own memory isn't charged to it.
bool qvFontFace::State::Open() {
  const std::lock_guard lock(TheEngine().mutex);
  // The machine's own fonts are trusted.
  memory_left = MemoryFor(program);
  const FT_Error error =
      program ? FT_New_Memory_Face(TheEngine().library, program->data(),
                                   static_cast<FT_Long>(program->size()), index, &face)
              : FT_New_Face(TheEngine().library, file.c_str(), index, &face);
  // The remainder goes to the face, and the thread returns to having no limit.
  memory_left_for_face = std::exchange(memory_left, endless_memory);
  if (error) face = nullptr;
  // Where parts of a font have units of their own, FreeType 2.13 applies the size even to outlines
  // that are to have none, and it begins with 0. At this size a unit stays one.
  if (face && FT_IS_CID_KEYED(face)) FT_Set_Char_Size(face, 0, face->units_per_EM, 72, 72);
  return error == 0;
}

// A State that can't be opened is dropped here. The constructor is private, so std::make_shared
// couldn't call it.
std::shared_ptr<const qvFontFace> qvFontFace::Make(std::unique_ptr<State> state) {
  if (!state->Open()) return nullptr;
  return std::shared_ptr<const qvFontFace>(new qvFontFace(std::move(state)));
}

std::shared_ptr<const qvFontFace> qvFontFace::FromMemory(Data program, int index) {
  // Open takes a null program to mean "read the file", so it must not get that far.
  if (!program || program->empty()) return nullptr;
  auto state = std::make_unique<State>();
  state->program = std::move(program);
  state->index = index;
  return Make(std::move(state));
}

// The lock is held while the face is opened, so two threads asking for one file get one face.
// Entries are weak: a face closes with its last user and is opened anew when next asked for.
std::shared_ptr<const qvFontFace> qvFontFace::FromFile(const std::filesystem::path& file,
                                                       int index) {
  static std::mutex mutex;
  static auto& open = *new std::map<std::pair<std::string, int>, std::weak_ptr<const qvFontFace>>;
  const std::lock_guard lock(mutex);
  std::weak_ptr<const qvFontFace>& known = open[{file.native(), index}];
  if (auto face = known.lock()) return face;
  auto state = std::make_unique<State>();
  state->file = file;
  state->index = index;
  const auto face = Make(std::move(state));
  // After a failure this stores an empty pointer, and the next call tries again.
  known = face;
  return face;
}

// Opens the same program a second time with its own State. The strength is counted from the
// original design, so emboldening a bold variant doesn't add up.
std::shared_ptr<const qvFontFace> qvFontFace::Emboldened(int part_of_em) const {
  // The bare mutex instead of Lock: Open uses the thread's budget itself and leaves it endless,
  // which Lock's destructor would then store for this face.
  const std::lock_guard lock(state_->mutex);
  if (auto face = state_->emboldened.lock(); face && face->state_->bold == part_of_em) return face;
  auto state = std::make_unique<State>();
  state->file = state_->file;
  // Shares the bytes. If GetProgram has read a file by now, the variant is opened from memory and
  // gets a budget.
  state->program = state_->program;
  state->index = state_->index;
  state->bold = part_of_em;
  const auto face = Make(std::move(state));
  state_->emboldened = face;
  return face;
}

bool qvFontFace::IsEmboldened() const {
  return state_->bold != 0;
}

// ---- The face as a whole -------------------------------------------------------

qvFontFace::Format qvFontFace::GetFormat() const {
  // CFF outlines within an OpenType file are reported as CFF, too.
  const std::string_view format = FT_Get_Font_Format(state_->face);
  return format == "TrueType" ? Format::TrueType
         : format == "CFF"    ? Format::CFF
         : format == "Type 1" ? Format::Type1
                              : Format::Other;
}

// Set when the face is opened and not changed by loading glyphs, like the metrics, names and flags
// below, which are therefore read without a Lock.
int qvFontFace::GlyphCount() const {
  return static_cast<int>(state_->face->num_glyphs);
}

int qvFontFace::UnitsPerEm() const {
  // The fallback lets callers divide by the result for faces that state no units.
  return state_->face->units_per_EM ? state_->face->units_per_EM : 1000;
}

int qvFontFace::Ascent() const {
  return state_->face->ascender;
}

int qvFontFace::Descent() const {
  return state_->face->descender;
}

qvRect qvFontFace::BoundingBox() const {
  const FT_BBox& box = state_->face->bbox;
  return {static_cast<std::int32_t>(box.xMin), static_cast<std::int32_t>(box.yMin),
          static_cast<std::int32_t>(box.xMax), static_cast<std::int32_t>(box.yMax)};
}

std::string qvFontFace::FamilyName() const {
  return Text(state_->face->family_name);
}

std::string qvFontFace::StyleName() const {
  return Text(state_->face->style_name);
}

std::string qvFontFace::PostScriptName() const {
  // Locked, unlike the other names, because FreeType may look this one up and store it on the
  // first call.
  const Lock face(*this);
  return Text(FT_Get_Postscript_Name(face));
}

bool qvFontFace::IsBold() const {
  return state_->face->style_flags & FT_STYLE_FLAG_BOLD;
}

bool qvFontFace::IsItalic() const {
  return state_->face->style_flags & FT_STYLE_FLAG_ITALIC;
}

bool qvFontFace::IsFixedPitch() const {
  return FT_IS_FIXED_WIDTH(state_->face);
}

bool qvFontFace::IsSymbolic() const {
  return HasCharacterMap(3, 0);
}

// ---- Glyph numbers -------------------------------------------------------------

std::uint32_t qvFontFace::GlyphOfCharacter(char32_t character) const {
  const Lock face(*this);
  // A Unicode map has the last word: if it lacks the character, the answer is 0 and the symbol map
  // isn't tried. Without one, "A" (0x41) is looked up as 0xF041.
  if (FT_Select_Charmap(face, FT_ENCODING_UNICODE) == 0) {
    return FT_Get_Char_Index(face, character);
  }
  // Symbol fonts keep their 256 characters at F000.
  return state_->Look(state_->FindCharacterMap(3, 0),
                      character < 0x100 ? 0xF000 + character : character);
}

std::uint32_t qvFontFace::GlyphOfName(std::string_view name) const {
  const Lock face(*this);
  state_->ReadNames();
  const auto found = state_->names.find(std::string(name));
  return found == state_->names.end() ? 0 : found->second;
}

std::uint32_t qvFontFace::GlyphOfCode(int platform, int encoding, std::uint32_t code) const {
  const Lock face(*this);
  return state_->Look(state_->FindCharacterMap(platform, encoding), code);
}

bool qvFontFace::HasCharacterMap(int platform, int encoding) const {
  return state_->FindCharacterMap(platform, encoding) != nullptr;
}

std::string qvFontFace::GlyphName(std::uint32_t glyph) const {
  const Lock face(*this);
  char name[256];
  if (!FT_HAS_GLYPH_NAMES(static_cast<FT_Face>(face)) ||
      FT_Get_Glyph_Name(face, glyph, name, sizeof name) != 0) {
    return {};
  }
  return name;
}

std::unordered_map<std::uint32_t, char32_t> qvFontFace::CharactersOfGlyphs() const {
  std::unordered_map<std::uint32_t, char32_t> characters;
  const Lock face(*this);
  if (FT_Select_Charmap(face, FT_ENCODING_UNICODE) != 0) return characters;
  // A damaged map has a glyph for each of four billion codes.
  constexpr FT_ULong last_character = 0x10FFFF;
  FT_UInt glyph = 0;
  FT_ULong character = FT_Get_First_Char(face, &glyph);
  // FreeType ends the walk with glyph 0. Codes come in ascending order, so if 0x20 and 0xA0 share
  // a glyph, it is listed as 0x20.
  while (glyph && character <= last_character) {
    characters.try_emplace(glyph, static_cast<char32_t>(character));
    character = FT_Get_Next_Char(face, character, &glyph);
  }
  return characters;
}

std::unordered_map<std::uint32_t, std::uint32_t> qvFontFace::GlyphsOfCIDs() const {
  std::unordered_map<std::uint32_t, std::uint32_t> glyphs;
  const Lock face(*this);
  FT_Bool has_cids = 0;
  if (FT_Get_CID_Is_Internally_CID_Keyed(face, &has_cids) != 0 || !has_cids) return glyphs;
  const bool is_bare = !FT_IS_SFNT(static_cast<FT_Face>(face));
  for (FT_Long glyph = 0; glyph < face->num_glyphs; ++glyph) {
    FT_UInt cid = 0;
    const auto number = static_cast<FT_UInt>(glyph);
    if (FT_Get_CID_From_Glyph_Index(face, number, &cid) != 0) continue;
    // Suppose glyph 5 has CID 120. In a bare program FreeType expects 120 when it loads the glyph,
    // so 120 maps to itself; within an SFNT file it maps to 5.
    glyphs.try_emplace(cid, is_bare ? cid : number);
  }
  return glyphs;
}

// ---- Glyphs --------------------------------------------------------------------

double qvFontFace::Advance(std::uint32_t glyph) const {
  const Lock face(*this);
  FT_Fixed advance = 0;
  return FT_Get_Advance(face, glyph, FT_LOAD_NO_SCALE, &advance) == 0 ? double(advance) : 0;
}

qvPathRef qvFontFace::Outline(std::uint32_t glyph) const {
  const Lock face(*this);
  // The reference stays good during MakeOutline, which doesn't touch this map.
  qvPathRef& outline = state_->outlines[glyph];
  if (!outline) outline = state_->MakeOutline(glyph);
  // Reported each time the glyph is asked for, also when the empty path comes from the cache, so
  // that every page learns of the gap.
  if (!state_->too_large.empty() && state_->too_large.contains(glyph)) qvPageWork::LeaveOut();
  return outline;
}

// Calls nothing of FreeType, so the mutex alone will do. A file is read on the first call and its
// bytes are kept. Failures aren't kept, so a later call tries again.
qvFontFace::Data qvFontFace::GetProgram() const {
  const std::lock_guard lock(state_->mutex);
  if (!state_->program) {
    qvFile file;
    if (file.Open(state_->file, qvFile::Mode::Read) != 0) return nullptr;
    std::vector<std::uint8_t> bytes(
        static_cast<std::size_t>(std::max<std::int64_t>(file.Size(), 0)));
    if (file.ReadAt(0, bytes.data(), bytes.size()) != static_cast<std::int64_t>(bytes.size())) {
      return nullptr;
    }
    state_->program = std::make_shared<const std::vector<std::uint8_t>>(std::move(bytes));
  }
  return state_->program;
}

// The mutex comes first because it guards the budget read next. It isn't recursive: while a Lock
// is held, the same thread must not call methods of this face that lock it, such as Outline or
// Advance.
qvFontFace::Lock::Lock(const qvFontFace& face) : face_(face) {
  face_.state_->mutex.lock();
  memory_left = face_.state_->memory_left_for_face;
}

qvFontFace::Lock::~Lock() {
  // Stored before the mutex is released, or the next thread could start with an outdated budget.
  face_.state_->memory_left_for_face = std::exchange(memory_left, endless_memory);
  face_.state_->mutex.unlock();
}

FT_FaceRec_* qvFontFace::Lock::operator->() const {
  return face_.state_->face;
}

qvFontFace::Lock::operator FT_FaceRec_*() const {
  return face_.state_->face;
}
