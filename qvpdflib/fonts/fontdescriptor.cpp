/*
 * Lists the keys of a font descriptor with their types and rules, and opens the font program that
 * is embedded through it. GetFace gets its bytes from GetProgram. Each of the two does its work
 * once and keeps the result, even an empty one, so entries that change after the first call have
 * no effect on it.
 */
#include "fonts/fontdescriptor.h"

std::span<const DictionaryEntries> qvPDFFontDescriptor::GetKeyTable() const {
  using enum KeyType;
  using Font = qvPDFFontDescriptor;
  // The span that is returned points into this table, so it must stay static.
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

qvFontFace::Data qvPDFFontDescriptor::GetProgram() {
  // The flag is set before the work, so a search that found nothing isn't repeated either: later
  // calls return the same null pointer.
  if (std::exchange(is_read_, true)) return program_;
  // The first entry that is a stream with data wins. An empty FontFile therefore doesn't hide a
  // good FontFile3.
  for (const auto* link : {&FontFile, &FontFile2, &FontFile3}) {
    qvPDFCoreObject* const file = link->Get();
    if (!file || !file->IsStream()) continue;
    if (auto data = file->GetBody().GetData(); data && !data->empty()) {
      // The bytes are moved, not copied, into a shared buffer that lives as long as anyone holds
      // the pointer.
      program_ = std::make_shared<const std::vector<std::uint8_t>>(std::move(*data));
      break;
    }
  }
  return program_;
}

std::shared_ptr<const qvFontFace> qvPDFFontDescriptor::GetFace() {
  if (!std::exchange(is_opened_, true)) face_ = qvFontFace::FromMemory(GetProgram());
  return face_;
}
