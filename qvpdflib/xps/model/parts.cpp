/*
 * Writes pages, documents and their sequence into a package as markup. WriteMarkupPart lends each
 * a MarkupWriter whose text goes on to the zip output, and WriteLinks puts a part's relationships
 * beside it. A FixedDocument also hands out the names of its pages, images and fonts, counting up
 * as it goes. Writing a document or the sequence doesn't write what it lists; those parts have a
 * Write of their own.
 */
#include "xps/model/parts.h"

#include "core/packages/zip_package.h"
#include "platform/other_page_work.h"

namespace xps {
namespace {

constexpr std::string_view kXmlDeclaration = R"(<?xml version="1.0" encoding="utf-8"?>)";

// Takes the relationships as they are at this moment, so all of them must have been added before.
bool WriteLinks(opc::ZipWriter& writer, opc::MetroPart& part) {
  return writer.WritePart(part.GetName().GetRelationshipsPartName(),
                          opc::MetroData(part.GetRelationships().Write()));
}

bool WriteMarkupPart(opc::ZipWriter& writer, const PartName& name, const auto& write) {
  return writer.WritePieces(name, [&](const qvZipOutput::Sink& sink) {
    const auto take = [&](const MetroString& markup) {
      sink({reinterpret_cast<const std::uint8_t*>(markup.data()), markup.size()});
    };
    MetroString markup;
    MarkupWriter out(markup, take);
    write(out);
    // EndElement hands over and clears the text whenever it has grown to a piece; this passes on
    // what is left since then, or the whole text if it was never called.
    take(markup);
  });
}

}  // namespace

// ---- Pages ----

void FixedPage::WriteMarkup(MarkupWriter& out) const {
  // The fraction is cut off, not rounded: 595.9 becomes 595. The boxes below use the same whole
  // numbers and so match the page.
  const auto width = static_cast<std::int32_t>(Width);
  const auto height = static_cast<std::int32_t>(Height);
  out.Raw(is_xaml ? "<Canvas " : "<FixedPage ").Value("Height", height).Value(" Width", width);
  if (is_xaml) {
    out.Value(" xmlns", "http://schemas.microsoft.com/client/2007");
    out.Value(" xmlns:x", "http://schemas.microsoft.com/winfx/2006/xaml");
  } else {
    const Rect all{0, 0, static_cast<float>(width), static_cast<float>(height)};
    out.Value(" xmlns", kXpsNamespace).Value(" xml:lang", "en-US");
    out.Raw(" BleedBox=\"").Put(all, 6).Raw("\" ContentBox=\"").Put(all, 6).Raw("\"");
  }
  out.NonEmpty(" Name", ST_Name(Name)).Line(">").Line("");
  for (const ElementRef& element : Elements) {
    is_xaml ? element->XAMLWrite(out) : element->XMLWrite(out);
    // When time is over the other elements are left out, but the end tag below still follows, so
    // the markup stays well formed.
    if (!out.EndElement()) break;
  }
  out.Line("").Raw(is_xaml ? "</Canvas>" : "</FixedPage>");
}

bool FixedPage::Write(opc::ZipWriter& writer) {
  {
    // To pack what was drawn in a page's time can take many times as long.
    const qvOtherPageWork packing;
    if (!WriteLinks(writer, *this) ||
        !WriteMarkupPart(writer, GetName(), [&](MarkupWriter& out) { WriteMarkup(out); }))
      return false;
    // Asked while packing is still in force, whereas LeaveOut comes after its scope has ended.
    // Running out of time is no failure to write, so the answer is true either way.
    if (!qvPageWork::IsOver()) return true;
  }
  qvPageWork::LeaveOut();
  return true;
}

// ---- Documents ----

FixedDocument::FixedDocument(PartName name)
    : MetroPart(std::nullopt, opc::ContentType::FixedDocument) {
  SetName(std::move(name));
}

PageContent& FixedDocument::AddPage(int width, int height) {
  // Counted before the page is added, so the first is 1: "/Pages/page_1.fpage", with the name
  // "Page1".
  const MetroString number = std::to_string(Pages.size() + 1);
  const auto page = std::make_shared<FixedPage>();
  page->SetName(PartName("/Pages/page_" + number + ".fpage"));
  page->Name = "Page" + number;
  page->Width = width;
  page->Height = height;
  // The reference points into the vector, so the next AddPage may make it invalid. Source is a
  // copy of the name, and giving the page another name later doesn't change it.
  return Pages.emplace_back(PageContent{page->GetName(), width, height, {}, page});
}

PartName FixedDocument::NextImageName(opc::ContentType type) {
  // Every type but JPEG and TIFF gets ".png". The types share one counter, so image1.jpeg may be
  // followed by image2.png.
  const char* const extension = type == opc::ContentType::Jpeg   ? ".jpeg"
                                : type == opc::ContentType::Tiff ? ".tiff"
                                                                 : ".png";
  return PartName("/Resources/image" + std::to_string(++images_) + extension);
}

PartName FixedDocument::NextFontName() {
  return PartName("/Resources/font" + std::to_string(++fonts_) + ".otf");
}

PartName FixedDocument::ObfuscatedFontName(std::string_view guid_name) {
  return PartName("/Resources/" + MetroString(guid_name) + ".odttf");
}

void FixedDocument::WriteMarkup(MarkupWriter& out) const {
  out.Line(kXmlDeclaration).Raw("<FixedDocument").Value(" xmlns", kXpsNamespace).Line(">");
  for (const PageContent& page : Pages) {
    out.Raw("\t<PageContent").Value(" Source", page.Source.GetValue());
    if (page.LinkTargets.empty()) {
      out.Raw(" />\r");
      continue;
    }
    out.Raw(" >\r\t\t<PageContent.LinkTargets>\r");
    for (const MetroString& target : page.LinkTargets)
      out.Raw("\t\t\t<LinkTarget").Value(" Name", ST_Name(target)).Raw(" />\r");
    out.Line("\t\t</PageContent.LinkTargets>\r\t</PageContent>");
  }
  out.Raw("</FixedDocument>");
}

bool FixedDocument::Write(opc::ZipWriter& writer) {
  if (!Structure.Outline.empty()) {
    const MetroString& own = GetName().GetValue();
    // Cut at the first dot: "/a.fdoc" gives "/a.struct".
    const PartName name(own.substr(0, own.find('.')) + ".struct");
    // Has to come before WriteLinks below, or the document's relationships would be written
    // without this one.
    GetRelationships().Add(name, opc::RelationshipType::DocumentStructure);
    if (!WriteMarkupPart(writer, name, [&](MarkupWriter& out) { Structure.XMLWrite(out); }))
      return false;
  }
  return WriteLinks(writer, *this) &&
         WriteMarkupPart(writer, GetName(), [&](MarkupWriter& out) { WriteMarkup(out); });
}

// ---- The sequence ----

FixedDocumentSequence::FixedDocumentSequence()
    : MetroPart(opc::RelationshipType::FixedRepresentation,
                opc::ContentType::FixedDocumentSequence) {
  SetName(PartName("/fixedDocumentSequence.fdseq"));
}

bool FixedDocumentSequence::Write(opc::ZipWriter& writer) {
  // Without documents nothing is written, and that counts as success.
  return Documents.empty() || WriteMarkupPart(writer, GetName(), [&](MarkupWriter& out) {
           out.Line(kXmlDeclaration);
           out.Raw("<FixedDocumentSequence").Plain(" xmlns", kXpsNamespace).Line(">");
           for (const auto& document : Documents) {
             out.Raw("\t<DocumentReference");
             out.Plain(" Source", document->GetName().GetValue()).Line("/>");
           }
           out.Raw("</FixedDocumentSequence>");
         });
}

}  // namespace xps
