/*
 * Gathers what a device draws into one fixed document: pages, pictures, fonts, names and the
 * outline. Resources and names belong to the last page begun, so they are only to be asked for
 * between BeginPage and EndPage. Pictures and fonts are made once and reused, yet each use ties
 * them to the present page. A failed picture write is merely noted in has_failed_ and comes out at
 * EndPage or Complete. Outline entries first lead to pages, and TakeName redirects them once their
 * object has text.
 */
#include "xps/export/package_output.h"

#include "core/text/unique_names.h"
#include "fonts/font_export.h"
#include "report/export/picture_files.h"
#include "report/objects/pdf_object.h"

namespace xps {
namespace {

bool IsNameOfAPage(std::string_view name) {
  // "Page" and "Page12" match and "Page1a" doesn't. Objects may not take such names, since the
  // addresses of pages end in them.
  return name.starts_with("Page") && name.find_first_not_of("0123456789", 4) == name.npos;
}

}  // namespace

PackageOutput::PackageOutput(opc::ZipWriter* writer, const MetroOptions& options)
    : writer_(writer), options_(options), document_(package_.AddDocument()) {}

// ---- Pages ----

FixedPage& PackageOutput::BeginPage(int width, int height) {
  PageContent& content = document_.AddPage(width, height);
  content.page->is_xaml = options_.xaml;
  content.LinkTargets.push_back(content.page->Name);
  // An object that goes on to another page may get a name there again, which names_ keeps
  // distinct.
  named_on_page_.clear();
  return *content.page;
}

void PackageOutput::EndPage() {
  // The page is moved out of the list, so its content need not stay in memory until the package is
  // complete. Nothing may be required for it from here on.
  const std::shared_ptr<FixedPage> page = std::move(Current().page);
  if (has_failed_ || (writer_ && !page->Write(*writer_)))
    throw MetroException("Can't write " + page->GetName().GetValue(), ErrorType::WriteError);
}

bool PackageOutput::Complete() {
  return writer_ && !has_failed_ && !document_.Pages.empty() && package_.CompleteSave(*writer_);
}

// ---- Resources ----

void PackageOutput::Require(const PartName& name) {
  Current().page->GetRelationships().Add(name, opc::RelationshipType::RequiredResource);
}

PartName PackageOutput::WriteImage(opc::ContentType type, Bytes bytes) {
  const PartName name = document_.NextImageName(type);
  // Without a writer the bytes are dropped and the name is still given. JPEG and PNG are
  // compressed already, so packing them again would gain nothing.
  has_failed_ |= writer_ && !writer_->WritePart(name, opc::MetroData(std::move(bytes)),
                                                qvZipOutput::Packing::None);
  Require(name);
  return name;
}

std::optional<PackageOutput::Picture> PackageOutput::AddImage(const qvDrawnImage& drawn,
                                                              const qvMatrix& to_units,
                                                              COLORREF ink) {
  const qvDrawnImage image = qvWithEnoughPixels(drawn, to_units);
  Picture picture{{}, image.rows->Width(), image.rows->Height()};
  // One image may be needed at several pixel sizes, each with a file of its own. Ink only counts
  // for stencils; other images use 0, so that they are shared whatever the ink.
  qvExportServices& known = images_[{image.stencil ? ink : 0, picture.width, picture.height}];
  if (const std::string* const name = known.LookupImageCache(drawn)) {
    // Even a picture that is already written has to be listed as a resource of this page.
    Require(picture.name = PartName(*name));
    return picture;
  }
  std::optional<qvImageFile> file = qvMakeImageFile(image, ink);
  if (!file) return std::nullopt;
  picture.name = WriteImage(
      file->type == qvImageFile::Type::Jpeg ? opc::ContentType::Jpeg : opc::ContentType::Png,
      std::move(file->bytes));
  // Only the name is passed here; the image went to LookupImageCache of the same object above, so
  // the two calls belong together.
  known.AddImageName(picture.name.GetValue());
  return picture;
}

PackageOutput::Picture PackageOutput::AddImage(const qvCanvas& canvas) {
  return {WriteImage(opc::ContentType::Png, qvMakeImageFile(canvas).bytes), canvas.Width(),
          canvas.Height()};
}

FontPart& PackageOutput::NeedFont(std::shared_ptr<FontPart>& part,
                                  const std::shared_ptr<const qvFontFace>& face) {
  // The part is a reference to the slot of the caller, so what is made here is found there the
  // next time.
  if (!part) {
    const bool obfuscated = options_.obfuscate_fonts;
    part =
        std::make_shared<FontPart>(face,
                                   obfuscated ? FixedDocument::ObfuscatedFontName(qvNewGuidString())
                                              : document_.NextFontName(),
                                   obfuscated);
    package_.AddPart(part);
  }
  Require(part->GetName());
  return *part;
}

FontPart& PackageOutput::RegisterFont(const std::shared_ptr<const qvFontFace>& face) {
  // Faces are told apart by address: two face objects get two parts, even for the same font.
  return NeedFont(fonts_[face.get()], face);
}

FontPart* PackageOutput::RegisterDefaultFont() {
  // The default font has a slot of its own, so its stretched glyphs don't mix with those of
  // visible text in the same face.
  return default_face_ ? &NeedFont(default_font_, default_face_) : nullptr;
}

// ---- Names and the outline ----

void PackageOutput::AddOutlineEntry(MetroString title, const qvPDFObject* target, std::size_t page,
                                    int level) {
  std::vector<OutlineEntry>& outline = document_.Structure.Outline;
  // The size before the push is the index of the new entry. Indices stay right although the vector
  // grows, and EndOutlineHeading removes nothing but a last heading, which is never recorded here.
  if (target) entries_of_objects_.emplace(target, outline.size());
  outline.push_back({ST_IntGEOne(level), GetAddressOfPage(page), std::move(title)});
}

MetroString PackageOutput::GetAddressOfPage(std::size_t page) const {
  return document_.GetName().GetValue() + "#Page" + std::to_string(page);
}

std::size_t PackageOutput::BeginOutlineHeading(MetroString title, MetroString address, int level) {
  std::vector<OutlineEntry>& outline = document_.Structure.Outline;
  outline.push_back({ST_IntGEOne(level), std::move(address), std::move(title)});
  return outline.size() - 1;
}

void PackageOutput::EndOutlineHeading(std::size_t heading) {
  std::vector<OutlineEntry>& outline = document_.Structure.Outline;
  if (!outline[heading].OutlineTarget.empty()) return;
  // The entry after the heading is its first child. Headings among the children have ended by now,
  // so that child has a target to copy; with no child the heading leads nowhere and goes.
  if (heading + 1 == outline.size())
    outline.pop_back();
  else
    outline[heading].OutlineTarget = outline[heading + 1].OutlineTarget;
}

MetroString PackageOutput::TakeName(const qvPDFObject& object) {
  if (object.GetName().IsEmpty() || !named_on_page_.insert(&object).second) return {};
  const MetroString wanted = ST_Name(object.GetName().ToUTF8());
  MetroString name = wanted;
  // A second "Title" becomes "Title_2" and a third "Title_3"; a number that is taken is passed
  // over. "Page1" is refused at once and becomes "Page1_1".
  while (IsNameOfAPage(name) || !names_.try_emplace(name, 1).second)
    name = wanted + "_" + std::to_string(++names_[wanted]);

  const auto [first, end] = entries_of_objects_.equal_range(&object);
  // Only names that the outline leads to are listed as link targets.
  if (first != end) Current().LinkTargets.push_back(name);
  for (auto entry = first; entry != end; ++entry) {
    document_.Structure.Outline[entry->second].OutlineTarget =
        document_.GetName().GetValue() + "#" + name;
  }
  // The entries are settled by the first text of the object; without this, text on a later page
  // would redirect them.
  entries_of_objects_.erase(first, end);
  return name;
}

}  // namespace xps
