/*
 * Keeps the font program that is embedded with a font: reads, opens, replaces and removes it, and
 * fills in the metrics beside it. GetFace gets its bytes from GetProgram, which takes the first
 * usable one of three streams through ReadProgram, where documents share unpacked copies. Both
 * keep their answer in the descriptor until ForgetProgram drops it, so SetProgram and
 * RemoveProgram end with that call. SetFace only describes a face; embedding its bytes takes a
 * separate call of SetProgram.
 */
#include "fonts/font_descriptor.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "fonts/writers/sfnt.h"
#include "pdf/syntax/reading/source.h"
#include "platform/lasting_work.h"
#include "platform/page_work.h"

std::span<const DictionaryEntries> qvPDFFontDescriptor::GetKeyTable() const {
  using enum KeyType;
  using Font = qvPDFFontDescriptor;
  // Static, because the returned span points into this table after the call. CharSet and CIDSet
  // have no entry here, so ForgetProgram removes them by name.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &Font::Type>(1, "Type", {.standard = "FontDescriptor", .always = true}),
      Key<Name, &Font::FontName>(2, "FontName", {.help = u"PostScript name"}),
      Key<String, &Font::FontFamily>(3, "FontFamily", {.since = 15, .help = u"Family"}),
      Key<Name, &Font::FontStretch>(4, "FontStretch", {.since = 15, .help = u"Width of the style"}),
      Key<Real, &Font::FontWeight>(5, "FontWeight",
                                   {.since = 15, .help = u"400 regular, 700 bold"}),
      Key<Integer, &Font::Flags>(6, "Flags", {.always = true, .help = u"Kind of the font"}),
      Key<Reals, &Font::FontBBox>(7, "FontBBox", {.count = 4, .help = u"Box around all glyphs"}),
      Key<Real, &Font::ItalicAngle>(8, "ItalicAngle", {.always = true, .help = u"Slant, degrees"}),
      Key<Real, &Font::Ascent>(9, "Ascent", {.help = u"Height above the baseline"}),
      Key<Real, &Font::Descent>(10, "Descent", {.help = u"Depth below the baseline"}),
      Key<Real, &Font::Leading>(11, "Leading", {.help = u"Distance of lines"}),
      Key<Real, &Font::CapHeight>(12, "CapHeight", {.help = u"Height of capital letters"}),
      Key<Real, &Font::XHeight>(13, "XHeight", {.help = u"Height of small letters"}),
      Key<Real, &Font::StemV>(14, "StemV", {.help = u"Width of upright stems"}),
      Key<Real, &Font::StemH>(15, "StemH", {.help = u"Width of level stems"}),
      Key<Real, &Font::AvgWidth>(16, "AvgWidth", {.help = u"Average width"}),
      Key<Real, &Font::MaxWidth>(17, "MaxWidth", {.help = u"Greatest width"}),
      Key<Real, &Font::MissingWidth>(18, "MissingWidth", {.help = u"Width of unlisted codes"}),
      Key<Object, &Font::FontFile>(19, "FontFile", {.object_type = "PDFCoreObject"}),
      Key<Object, &Font::FontFile2>(20, "FontFile2", {.object_type = "PDFCoreObject", .since = 11}),
      Key<Object, &Font::FontFile3>(21, "FontFile3", {.object_type = "PDFCoreObject", .since = 12}),
  };
  return keys;
}

// Any number of fonts, in any number of documents, may have the same program: it is unpacked once,
// for as long as one of them uses it.
static qvFontFace::Data ReadProgram(const qvPDFStreamBody& file) {
  static std::mutex mutex;
  // Weak pointers let a program go with its last user. The map itself is never destroyed, so it
  // can still be used while the process ends.
  static auto& in_use = *new std::map<std::string, std::weak_ptr<const Bytes>>;
  const auto unpack = [&file] {
    const qvLastingWork lasting;
    std::optional<Bytes> program = file.GetData();
    return program ? std::make_shared<const Bytes>(std::move(*program)) : nullptr;
  };
  // Only a stream with a single named filter and no parameters can be shared: its key is the
  // filter's name and the digest of its body. Anything else is unpacked for each caller.
  const bool is_packed = file.GetFilter().IsName() && file.GetDecodeParms().IsEmpty();
  const auto digest = is_packed ? file.MakeDigest() : std::nullopt;
  if (!digest) return unpack();

  // The filter belongs to the key because the same stored bytes unpack differently under another
  // one.
  std::string key(file.GetFilter().Bytes());
  key.append(digest->begin(), digest->end());
  std::unique_lock lock(mutex);
  if (const auto known = in_use.find(key); known != in_use.end()) {
    if (auto program = known->second.lock()) return program;
  }
  // Unpacking may take long, so other fonts aren't kept waiting for it. Two threads may then
  // unpack the same program; the later entry replaces the earlier, and both copies stay valid for
  // their holders.
  lock.unlock();
  auto program = unpack();
  lock.lock();
  static std::size_t room = 64;
  // Expired entries are swept out only when the map is full. If 50 of 64 are still in use, the
  // next sweep comes at 100 entries; if 10 are, it comes at 64 again.
  if (in_use.size() >= room) {
    std::erase_if(in_use, [](const auto& entry) { return entry.second.expired(); });
    room = std::max(room, 2 * in_use.size());
  }
  in_use[std::move(key)] = program;
  return program;
}

qvFontFace::Data qvPDFFontDescriptor::GetProgram() {
  if (is_read_) return program_;
  const qvLostReads lost(GetSource());
  for (const auto* link : {&FontFile, &FontFile2, &FontFile3}) {
    qvPDFCoreObject* const file = link->Get();
    if (!file || !file->IsStream()) continue;
    qvFontFace::Data data = ReadProgram(file->GetBody());
    // A stream that can't be unpacked or is empty doesn't end the search; the next key may still
    // have a program.
    if (!data || data->empty()) continue;
    // A file may unpack to many times its size. Who shares it with others needs no more memory.
    qvPDFSource* const source = data.use_count() == 1 ? file->GetSource() : nullptr;
    // Only the first holder counts the size against its source. On refusal the other keys aren't
    // tried, and null stays the answer until ForgetProgram.
    if (source && !source->Hold(data->size())) {
      qvPageWork::LeaveOut();
      break;
    }
    program_ = std::move(data);
    break;
  }
  // When reads were lost meanwhile, the result is not final, and the next call tries again.
  is_read_ = !lost;
  return program_;
}

std::shared_ptr<const qvFontFace> qvPDFFontDescriptor::GetFace() {
  if (!is_opened_) {
    face_ = qvFontFace::FromMemory(GetProgram());
    // Must come after GetProgram, which sets is_read_. A face made from an incomplete read is thus
    // made again next time.
    is_opened_ = is_read_;
  }
  return face_;
}

// Goes by the first four bytes alone. 00 01 00 00 gives TrueType, 01 00 04 02 gives CFF by its
// first byte, and whatever isn't recognized counts as Type1. CIDKeyedCFF is never the answer, so a
// caller of SetProgram has to know that kind by itself.
FontFileKind qvDetectFontFile(ByteView program) {
  const std::uint32_t mark = qvGet32(program, 0);
  if (mark == 0x4F54544F) return FontFileKind::OpenType;  // "OTTO"
  if (mark == 0x00010000 || mark == 0x74727565 || mark == 0x74746366) return FontFileKind::TrueType;
  return mark >> 24 == 1 ? FontFileKind::CFF : FontFileKind::Type1;
}

namespace {

// A Type 1 program has three parts: readable text, encrypted text, and closing zeros.
struct Type1Parts {
  Bytes program;
  std::size_t lengths[3] = {};
};

// Files for other systems (PFB) have a mark and a length before each part, which PDF leaves out.
Type1Parts SplitType1(Bytes program) {
  Type1Parts parts;
  if (!program.empty() && program[0] == 0x80) {
    for (std::size_t at = 0; at + 6 <= program.size() && program[at] == 0x80;) {
      const int kind = program[at + 1];
      if (kind != 1 && kind != 2) break;
      // The length has its lowest byte first: 10 02 00 gives 0x0210, or 528 bytes. A part that
      // claims more than there is gets cut at the end of the data.
      const std::size_t length = program[at + 2] | program[at + 3] << 8 | program[at + 4] << 16;
      const std::size_t begin = at + 6;
      const std::size_t end = std::min(begin + length, program.size());
      // Text before the encrypted part counts as the first length, text after it as the third.
      // Several blocks of one kind in a row add up.
      const int part = kind == 2 ? 1 : parts.lengths[1] ? 2 : 0;
      parts.lengths[part] += end - begin;
      parts.program.insert(parts.program.end(),
                           program.begin() + static_cast<std::ptrdiff_t>(begin),
                           program.begin() + static_cast<std::ptrdiff_t>(end));
      at = end;
    }
    return parts;
  }
  const std::string_view text(reinterpret_cast<const char*>(program.data()), program.size());
  const std::size_t eexec = text.find("eexec");
  // The first part includes "eexec" and the one byte after it: found at 1000, it ends at 1006.
  // Without the word, everything is the first part.
  const std::size_t clear = eexec == text.npos ? text.size() : std::min(eexec + 6, text.size());
  std::size_t end = text.rfind("cleartomark");
  if (end == text.npos || end < clear) end = text.size();
  // Moves back from "cleartomark" over the zeros and line ends before it, so that they count as
  // the third part. Without that word, end is the size of the text, the loop doesn't run and the
  // third length is 0.
  while (end > clear && end < text.size() &&
         (text[end - 1] == '0' || text[end - 1] == '\n' || text[end - 1] == '\r')) {
    --end;
  }
  parts.lengths[0] = clear;
  parts.lengths[1] = end - clear;
  parts.lengths[2] = text.size() - end;
  parts.program = std::move(program);
  return parts;
}

}  // namespace

void qvPDFFontDescriptor::SetFace(const qvFontFace& face) {
  // Descriptors count in thousandths of an em: with 2048 units per em, an ascent of 1900 becomes
  // about 928.
  const double scale = 1000.0 / face.UnitsPerEm();
  const qvRect box = face.BoundingBox();
  FontName = std::string_view(face.PostScriptName());
  FontFamily = qvString::FromUTF8(face.FamilyName());
  FontWeight = face.IsBold() ? 700 : 400;
  Flags = (face.IsFixedPitch() ? FixedPitch : 0) | (face.IsItalic() ? Italic : 0) |
          (face.IsSymbolic() ? Symbolic : Nonsymbolic);
  // Heights grow upwards in a face, so the rectangle's top is the lower edge and comes first, as
  // PDF wants it. CapHeight takes bottom for the same reason.
  FontBBox = {box.left * scale, box.top * scale, box.right * scale, box.bottom * scale};
  ItalicAngle = face.IsItalic() ? -12 : 0;
  Ascent = face.Ascent() * scale;
  Descent = face.Descent() * scale;
  const qvPathRef capital = face.Outline(face.GlyphOfCharacter('H'));
  CapHeight = capital->IsEmpty() ? Ascent : capital->Bounds().bottom * scale;
  StemV = face.IsBold() ? 140 : 80;
}

void qvPDFFontDescriptor::SetProgram(Bytes program, FontFileKind kind) {
  using enum FontFileKind;
  auto& link = kind == Type1 ? FontFile : kind == TrueType ? FontFile2 : FontFile3;
  // GetProgram takes the first usable stream in this order, so an old FontFile left here would
  // hide a new FontFile3.
  for (auto* other : {&FontFile, &FontFile2, &FontFile3}) {
    if (other != &link) other->Clear();
  }
  // The object stays the same when a program takes the place of another of its kind.
  if (!link) link.Set(qvMakeRef<qvPDFCoreObject>());
  qvPDFCoreObject& file = *link.Get();
  const auto length = [](std::size_t bytes) {
    return qvVariant::Integer(static_cast<std::int64_t>(bytes));
  };
  if (kind == Type1) {
    Type1Parts parts = SplitType1(std::move(program));
    file.Set("Length1", length(parts.lengths[0]));
    file.Set("Length2", length(parts.lengths[1]));
    file.Set("Length3", length(parts.lengths[2]));
    // The marks between the parts are gone now, so the three lengths add up to the stored program.
    program = std::move(parts.program);
  } else if (kind == TrueType) {
    file.Set("Length1", length(program.size()));
  } else {
    file.Set("Subtype", qvVariant::Name(kind == CFF           ? "Type1C"
                                        : kind == CIDKeyedCFF ? "CIDFontType0C"
                                                              : "OpenType"));
  }
  file.GetBody().SetData(std::move(program));
  ForgetProgram();
}

void qvPDFFontDescriptor::RemoveProgram() {
  for (auto* link : {&FontFile, &FontFile2, &FontFile3})
    link->Clear();
  ForgetProgram();
}

// With the lists of its glyphs.
void qvPDFFontDescriptor::ForgetProgram() {
  // These lists name the glyphs of the old program and would be wrong for another.
  Remove("CharSet");
  Remove("CIDSet");
  is_read_ = is_opened_ = false;
  // Drops only this descriptor's share; whoever still holds the program or the face can go on
  // using it.
  program_.reset();
  face_.reset();
}
