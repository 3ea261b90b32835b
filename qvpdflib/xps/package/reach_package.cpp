/*
 * Reads a whole XPS package strictly, or gathers the parts of a new one and writes them. When
 * reading, Open takes the lists, then the package's own parts, then the pages and structure of
 * each document, so sizes and conversion later work on pages already in memory. When writing,
 * documents are added first and CompleteSave puts out everything held. The two ways don't mix:
 * once a reader exists, saving is a plain copy of what was opened.
 */
#include "xps/package/reach_package.h"

#include "report/document/report_doc.h"

namespace xps {

using opc::RelationshipType;

// The owner may be null for a package that is only written; reading pages needs one.
ReachPackage::ReachPackage(qvReportDoc* owner)
    : XpsPackage(
          owner,
          {.forgives = false, .whole_page_sizes = true, .context_colors = ContextColors::Black}) {}

// ---- Reading ----

void ReachPackage::Open(qvIOBasic& stream) {
  OpenDocuments(stream);
  // Throws where the lenient road merely complains, since a strict reading has no blank page to
  // fall back on.
  if (sequence_->Documents.empty()) {
    throw MetroException("List of documents in Document Sequence is empty!",
                         ErrorType::GenericError);
  }
  for (const RelationshipType type :
       {RelationshipType::Annotations, RelationshipType::PrintTicket, RelationshipType::Thumbnail})
    ReadPackageLevelPart(type);

  // Runs on through the documents: after one of three pages, the next begins at 3. The number
  // given to each document starts at 1.
  std::int32_t page_index = 0;
  for (std::size_t number = 0; number < sequence_->Documents.size(); ++number)
    ReadDocument(*sequence_->Documents[number], number + 1, page_index);
}

void ReachPackage::ReadDocument(FixedDocument& document, std::size_t number,
                                std::int32_t& page_index) {
  // For the second page of the first document the usual place is
  // "/Documents/1/Structure/Fragments/2.frag".
  const MetroString usual_folder = "/Documents/" + std::to_string(number) + "/Structure/";
  std::int32_t index = 0;
  for (PageContent& content : document.Pages) {
    const qvReportDoc::PageReading reading(*owner_.get(), page_index++);
    // Counted before the jump below, so a page that is named again still takes up its number.
    ++index;
    // A page that was read under the same name is shared, and its fragments with it.
    content.page = std::dynamic_pointer_cast<FixedPage>(GetPart(content.Source));
    if (content.page) continue;
    // Registered at once, which is what lets a later entry find it.
    AddPart(content.page = ReadPage(content.Source));
    ReadStructurePart(content.Source, RelationshipType::StoryFragments,
                      PartName(usual_folder + "Fragments/" + std::to_string(index) + ".frag"),
                      [&](const MarkupSource& source) {
                        content.page->Fragments = ReadStoryFragmentsMarkup(source);
                      });
  }
  // Done after the pages, though a failure here could not harm them: it ends in a complaint.
  ReadStructurePart(
      document.GetName(), RelationshipType::DocumentStructure,
      PartName(usual_folder + "DocStructure.struct"),
      [&](const MarkupSource& source) { document.Structure = ReadDocStructureMarkup(source); });
}

void ReachPackage::ReadPackageLevelPart(RelationshipType type) {
  const std::vector<opc::Relationship> links = GetRelationships().GetByType(type);
  // These parts are optional, and with several links of one type there is no telling which is
  // meant, so none is taken.
  if (links.size() != 1) return;
  const std::shared_ptr<opc::MetroPart> part = CreatePartForRelationship(links[0].target, type);
  if (!part->Read(*reader_)) return;
  AddPart(part);
  // Kept in a list as well, for the links from the package to these parts are made from it.
  package_level_parts_.push_back(part);
}

// The first link of the type wins, even over a part in the usual place. That place is tried when
// the holder has no relationships or none of this type.
std::optional<PartName> ReachPackage::FindRelated(const PartName& holder, RelationshipType type,
                                                  const PartName& usual) {
  if (const opc::MetroData data = reader_->ReadPart(holder.GetRelationshipsPartName());
      !data.IsEmpty()) {
    const auto links = opc::Relationships(data.Bytes(), holder.GetBaseURI()).GetByType(type);
    if (!links.empty()) return links.front().target;
  }
  return reader_->PartExists(usual) ? std::optional(usual) : std::nullopt;
}

// The pages look the same without it.
void ReachPackage::ReadStructurePart(const PartName& holder, RelationshipType type,
                                     const PartName& usual,
                                     const std::function<void(const MarkupSource&)>& read) {
  // The search is inside too, because the relationships may be as faulty as the part they lead to.
  try {
    if (const auto name = FindRelated(holder, type, usual)) ReadMarkup(*name, read);
  } catch (const MetroException& problem) {
    complain_(problem.what());
  }
}

void ReachPackage::ApplyPageSize(std::size_t index, qvPageFormat& format) {
  // Relies on Open having filled in the page of every entry.
  const FixedPage& page = *pages_[index]->page;
  ApplySize(page.Width, page.Height, format);
}

// Nothing is caught here, so a problem in converting goes to the caller.
std::vector<qvRef<qvPDFObject>> ReachPackage::ConvertPage(std::size_t index, qvReportPage& page) {
  const Conversion conversion(*this, index);
  return Convert(*pages_[index]->page, page, {.all_opacities = false});
}

// ---- Writing ----

FixedDocument& ReachPackage::AddDocument() {
  // Saving copies an opened package as it was read, so a document added to it would be lost.
  if (reader_)
    throw MetroException("An opened package is complete", ErrorType::UnsupportedOperation);
  // The count is taken before the new one is added: with two documents present this gives
  // "/Document/document_3.fdoc".
  const MetroString number = std::to_string(sequence_->Documents.size() + 1);
  const auto document =
      std::make_shared<FixedDocument>(PartName("/Document/document_" + number + ".fdoc"));
  // Needed in both places: the sequence gives the order of the documents, and the parts are what
  // CompleteSave writes.
  sequence_->Documents.push_back(document);
  AddPart(document);
  return *document;
}

void ReachPackage::AddPackageRelationships() {
  for (const auto& part : package_level_parts_)
    GetRelationships().Add(part->GetName(), part->GetRelationshipType());
  // A package without documents gets no start part.
  if (!sequence_->Documents.empty())
    GetRelationships().Add(sequence_->GetName(), RelationshipType::FixedRepresentation);
}

bool ReachPackage::CompleteSave(opc::ZipWriter& writer) {
  if (reader_) {
    reader_->CopyTo(writer);
    return writer.Close();
  }
  WritePackageRelationships(writer);
  // The sequence is written by itself, ahead of the parts. The first one that fails ends the save
  // with false.
  if (!sequence_->Write(writer)) return false;
  for (const auto& part : GetParts()) {
    if (!part->Write(writer)) return false;
  }
  WriteContentTypes(writer);
  return writer.Close();
}

}  // namespace xps
