/*
 * Loads fonts and pictures by the names that pages use and keeps them for the life of the package.
 * A request goes from the cache to the part, then through decoding, and the result is stored even
 * when it is a failure, so a bad part isn't read again for the same request. The pointers handed
 * out lead into these caches and stay valid while the package does. BeginPage has to run before
 * the pictures of a page are loaded, for it sets the time that an outside decoder may take.
 */
#include "xps/package/package_resources.h"

#include <algorithm>
#include <filesystem>

#include "core/packages/zip_package.h"
#include "fonts/font_export.h"
#include "imaging/jpeg/jpeg_segments.h"
#include "platform/page_work.h"
#include "platform/system/process.h"
#include "platform/system/shared_library.h"
#include "platform/text.h"

namespace xps {

// ---- One font ----

std::uint32_t EmbeddedFont::GlyphOf(char32_t character) const {
  // Glyph 0 stands for a missing character, so zero means to look further.
  if (const std::uint32_t glyph = face_->GlyphOfCharacter(character)) return glyph;
  // Fonts of signs keep their 8-bit codes in a private area.
  for (const char32_t code : {character, char32_t{0xF000 | (character & 0xFF)}}) {
    // In the symbol table of a font (platform 3, encoding 0) the letter A, 0x41, may be found as
    // 0xF041.
    if (const std::uint32_t glyph = face_->GlyphOfCode(3, 0, code)) return glyph;
  }
  // The last resort is the old Macintosh table; if that has nothing either, the answer is 0.
  return face_->GlyphOfCode(1, 0, character);
}

// Gives the variant as many of the meanings as fit, from the first on, and answers their number.
// It stops at a glyph that already has another text: glyph 5 as "a" and then again as "b" counts
// 1. What was claimed up to there stays claimed.
std::size_t EmbeddedFont::Claim(Variant& variant, std::span<const Meaning> meanings) {
  std::size_t count = 0;
  for (const auto& [glyph, text] : meanings) {
    if (text) {
      // An existing text is left as it is, so the comparison below sees the earlier one; for a new
      // entry it can't fail.
      const auto [known, is_new] = variant.texts.try_emplace(glyph, *text);
      if (known->second != *text) break;
      if (is_new) variant.font->SetGlyphText(glyph, *text);
    }
    ++count;
  }
  return count;
}

// Takes the first variant that accepts at least the first glyph, and makes a new one when none
// does. The list must not be empty, because a count of 0 is taken for a refusal.
EmbeddedFont::Choice EmbeddedFont::Choose(std::span<const Meaning> meanings) {
  constexpr std::size_t most_variants = 16;
  for (std::size_t i = 0; i < most_variants; ++i) {
    if (i == variants_.size()) variants_.push_back({qvMakeRef<qvFaceFont>(face_, options_), {}});
    if (const std::size_t count = Claim(variants_[i], meanings)) return {*variants_[i].font, count};
  }
  // With sixteen variants used up the glyph still shows correctly but keeps the text of its first
  // meaning. The count is 1 so that the caller moves on.
  return {*variants_.front().font, 1};
}

// ---- Those of a package ----

PackageResources::PackageResources(const opc::MetroPackage& package, opc::ZipReader& reader,
                                   Complaints complain, const Limits::Settings& limits)
    : package_(package), reader_(reader), complain_(std::move(complain)), limits_(limits) {}

// Turns an exception into empty data, so that callers have one kind of failure to deal with.
opc::MetroData PackageResources::ReadPart(const opc::PartName& name) {
  try {
    return reader_.ReadPart(name);
  } catch (const MetroException& problem) {
    complain_(problem.what());
    return {};
  }
}

qvFontFace::Data PackageResources::LoadProgram(const opc::PartName& name) {
  // Programs are kept apart from faces and styles, so a collection used as "#0" and "#1", or in
  // bold and plain, is held once.
  qvFontFace::Data& known = programs_[opc::FoldPartName(name.GetValue())];
  // Null means not yet asked for. A part that failed is stored as an empty program, which isn't
  // null and so isn't read again.
  if (known) return known;
  const opc::MetroData data = ReadPart(name);
  Bytes program(data.Bytes().begin(), data.Bytes().end());
  // The declared type decides; the extension counts only when there is none.
  const auto type = package_.GetContentType(name);
  if (type ? type == opc::ContentType::ObfuscatedOpenType
           : IsEqualIgnoringCase(name.GetExtension(), "odttf")) {
    // The name without folder and extension is the key of a scrambled font, and the same step that
    // scrambles also restores.
    qvObfuscateFont(program, std::filesystem::path(name.GetValue()).stem().native());
  }
  return known = std::make_shared<const Bytes>(std::move(program));
}

std::shared_ptr<const qvFontFace> PackageResources::LoadFace(const MetroString& uri) {
  const std::size_t hash = uri.find('#');
  // A name that is empty or begins with "#" has no part to load.
  if (uri.empty() || hash == 0) return nullptr;
  // "a.ttc#2" means face 2 of that file, and a name without a number means face 0.
  const int index = hash == uri.npos ? 0 : ReadInteger(std::string_view(uri).substr(hash + 1));
  return qvFontFace::FromMemory(LoadProgram(opc::PartName(uri.substr(0, hash))),
                                std::clamp(index, 0, 0xFFFF));
}

EmbeddedFont* PackageResources::LoadFont(const MetroString& uri, ST_StyleSimulations style) {
  // The entry is made before loading. A failure leaves it null, and later requests complain again
  // without another attempt.
  const auto [known, is_new] = fonts_.try_emplace({uri, style});
  if (auto face = is_new ? LoadFace(uri) : nullptr) {
    // A face that is already italic or bold is not changed a second time. This is settled before
    // the face is replaced by its thickened form.
    const qvFaceFont::Options options{.codes = qvFaceFont::Codes::Glyphs,
                                      .slant = SimulatesItalic(style) && !face->IsItalic(),
                                      .thickened = SimulatesBold(style) && !face->IsBold()};
    constexpr int thickened_by = 50;  // a hundredth of the em on each side, as all readers do it
    if (options.thickened) face = face->Emboldened(thickened_by);
    if (face) known->second = std::make_unique<EmbeddedFont>(std::move(face), options);
  }
  if (!known->second) complain_("A font is missing or can't be read: " + uri);
  return known->second.get();
}

// Until this has run the time left is zero, and no JPEG XR picture is decoded.
void PackageResources::BeginPage() {
  time_outside_ = qvPageWork::GetLimit();
}

// A JPEG XR file becomes a TIFF file, by a program that can do no harm (apps/jxr_decoder).
opc::MetroData PackageResources::ReadPictureFile(const opc::PartName& name) {
  constexpr std::string_view jpeg_xr = "II\xBC";
  const opc::MetroData file = ReadPart(name);
  const ByteView bytes = file.Bytes();
  // A file shorter than the mark is unequal and comes back as it is. The bytes are cast because
  // 0xBC may be negative as a char.
  if (!std::ranges::equal(bytes.first(std::min(bytes.size(), jpeg_xr.size())), jpeg_xr, {},
                          [](std::uint8_t byte) { return static_cast<char>(byte); }))
    return file;
  using namespace std::chrono;
  // Rounded up, so a fifth of a second still counts as one second, while nothing left gives 0 and
  // no start.
  const auto seconds_left = ceil<seconds>(time_outside_).count();
  if (seconds_left <= 0) return {};
  constexpr std::uint64_t megabytes_of_program = 64;
  const std::uint64_t most = limits_.Get().single;
  // The first number is in megabytes: a limit of 256 << 20 bytes gives 256 + 64 = 320.
  const std::string arguments[] = {qvEngineFolder() / "folvane-jxr",
                                   std::to_string((most >> 20) + megabytes_of_program),
                                   std::to_string(seconds_left)};
  const auto begun = steady_clock::now();
  auto decoded = qvAskProgram(arguments, bytes, most);
  // Failed attempts cost their time too. The rest may fall below zero, which the check above takes
  // as used up.
  time_outside_ -= steady_clock::now() - begun;
  return decoded ? opc::MetroData(std::move(*decoded)) : opc::MetroData();
}

const qvPictureFromFile* PackageResources::LoadPicture(const MetroString& uri) {
  const auto [known, is_new] = pictures_.try_emplace(opc::FoldPartName(uri));
  // Entries of an unordered_map don't move when others are added, so the pointer returned below
  // survives later pictures.
  std::optional<qvPictureFromFile>& picture = known->second;
  if (is_new && !uri.empty()) {
    const opc::MetroData file = ReadPictureFile(opc::PartName(uri));
    picture = qvReadStoredPicture(file.Bytes(), limits_);
    // A picture that is refused here stays missing for later pages as well.
    if (picture && !limits_.Take(picture->size)) picture.reset();
    // A Viewbox counts by this resolution, where the file has two.
    if (const auto density = picture ? img_jpeg_noted_density(file.Bytes()) : std::nullopt) {
      picture->x_density = density->x;
      picture->y_density = density->y;
    }
  }
  if (!picture) complain_("A picture is missing or can't be read: " + uri);
  return picture ? &*picture : nullptr;
}

}  // namespace xps
