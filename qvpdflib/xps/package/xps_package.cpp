/*
 * Holds what both ways of reading an XPS package share, and chooses between them. OpenDocuments
 * follows the start link to the sequence, from there to the documents, and collects their pages in
 * one flat list that page indices count into. Pages are then read by ReadPage and turned into
 * objects by Convert, with dictionaries, fonts and pictures shared between them. A common
 * allowance limits how much markup may unfold, and a Conversion has to surround the work on each
 * page to keep that account.
 */
#include "xps/package/xps_package.h"

#include <set>

#include "core/streams/stream.h"
#include "platform/system/settings.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "xps/package/om_package.h"
#include "xps/package/reach_package.h"

namespace xps {

std::shared_ptr<IqvExternalDocument> CreatePackageForImport(qvReportDoc& owner) {
  // The lenient road is the default; setting this to 0 picks the strict one.
  if (qvGetSetting("Default", "useMSXpsOMPackage", 1) == 0)
    return std::make_shared<ReachPackage>(&owner);
  return std::make_shared<zwXpsOMPackage>(owner);
}

// The complaint function holds this object's address, so a package must not be copied or moved.
XpsPackage::XpsPackage(qvReportDoc* owner, const ReadingRules& rules)
    : owner_(owner),
      rules_(rules),
      complain_([this](const MetroString& text) {
        // Complaints are dropped without an owner, and while a page is converted again, so that
        // they aren't repeated.
        if (owner_ && !is_silent_) qvAddPackageError(*owner_.get(), text);
      }),
      sequence_(std::make_shared<FixedDocumentSequence>()) {}

XpsPackage::~XpsPackage() = default;

// The order matters: the reader comes first, then the relationships that show whether this is a
// package at all, then the types, and the resources last since they refer to the reader.
void XpsPackage::OpenDocuments(qvIOBasic& stream) {
  const Limits::Settings limits = owner_->Pdf().GetLimits().Get();
  // A small file may unpack to millions of elements, and each takes far more room than its markup.
  constexpr std::int64_t weight_of_any_package = 64 << 20, weight_per_byte = 128;
  // A file of 10,000 bytes gets 67,108,864 + 1,280,000 = 68,388,864.
  allowance_ = weight_of_any_package + weight_per_byte * stream.GetLength();
  // The lists draw on a copy, so long lists take nothing away from the pages.
  std::int64_t allowance_of_lists = allowance_;
  // What becomes of an element takes so many times its weight.
  constexpr std::uint64_t memory_per_weight = 16;
  // A memory limit of 1 GiB allows one part a weight of 67,108,864.
  most_weight_of_part_ = limits.memory / memory_per_weight;
  reader_.emplace(stream, limits);
  if (!ReadPackageRelationships(*reader_))
    throw MetroException("Not an XPS stream!", ErrorType::PartNotFound);
  const auto starts = GetRelationships().GetByType(opc::RelationshipType::FixedRepresentation);
  // None and several are both refused, for there would be no telling where to begin.
  if (starts.size() != 1) {
    throw MetroException("Package does not have one start part.",
                         starts.empty() ? ErrorType::PartNotFound : ErrorType::GenericError);
  }
  ReadContentTypes(*reader_);
  resources_.emplace(*this, *reader_, complain_, limits);

  // A list that is missing, or breaks off before its first entry, leaves nothing to open.
  const auto read_list = [&](const PartName& name, const auto& read) {
    MetroString problem = "A part is missing: " + name.GetValue();
    const opc::MetroData data = reader_->ReadPart(name);
    bool is_sound = !data.IsEmpty();
    const Complaints note = [&](const MetroString& text) {
      is_sound = false;
      // For an empty part the message that it is missing stays, rather than what the parser says
      // of empty text.
      if (!data.IsEmpty()) problem = text;
    };
    auto list = read({name, data.Bytes(), note, &allowance_of_lists});
    // A list that breaks off after five entries still gives those five, with a complaint; one
    // without entries throws.
    if (!is_sound && list.empty()) throw MetroException(problem, ErrorType::ParserError);
    if (!is_sound) complain_(problem);
    return list;
  };
  sequence_->SetName(starts.front().target);
  for (PartName& name : read_list(sequence_->GetName(), ReadFixedDocumentSequenceMarkup))
    sequence_->Documents.push_back(std::make_shared<FixedDocument>(std::move(name)));
  // Without its first document there is nothing to show; what a later one lacks is said.
  std::set<MetroString> names;
  for (const std::shared_ptr<FixedDocument>& document : sequence_->Documents) {
    const PartName& name = document->GetName();
    // The second mention stays among the documents but gets no pages, so no page is listed twice
    // through it.
    if (!names.insert(name.GetValue()).second) {
      complain_("A document is named twice: " + name.GetValue());
      continue;
    }
    try {
      document->Pages = read_list(name, ReadFixedDocumentMarkup);
    } catch (const MetroException& problem) {
      // One name in the set means that the first document has failed. The strict road passes on
      // the failure of a later one too.
      if (names.size() == 1 || !rules_.forgives) throw;
      complain_(problem.what());
    }
    // These pointers lead into the documents' own lists, which must not grow or shrink from here
    // on.
    for (PageContent& page : document->Pages)
      pages_.push_back(&page);
  }
}

// False means that the part is missing or empty; faults in its markup reach the caller as
// complaints or exceptions. The bytes live only as long as this call, so the reading function must
// not keep the source.
bool XpsPackage::ReadMarkup(const PartName& name,
                            const std::function<void(const MarkupSource&)>& read) {
  const opc::MetroData data = reader_->ReadPart(name);
  if (data.IsEmpty()) {
    complain_("A part is missing: " + name.GetValue());
    return false;
  }
  read({name, data.Bytes(), complain_, &allowance_, most_weight_of_part_});
  return true;
}

std::shared_ptr<const ResourceDictionary> XpsPackage::LoadDictionary(const PartName& name) {
  // The entry exists before the part is read. If reading fails it stays null, and later pages get
  // null without a second attempt.
  const auto [known, is_new] = dictionaries_.try_emplace(name.GetValue());
  std::shared_ptr<const ResourceDictionary>& dictionary = known->second;
  if (!is_new) return dictionary;
  ReadMarkup(name, [&](const MarkupSource& source) {
    dictionary =
        std::make_shared<ResourceDictionary>(PageMarkupReader(source, rules_).ReadDictionaryPart());
  });
  return dictionary;
}

// The answer is not null even for a missing part: it is then a page with a name and nothing read
// into it.
std::shared_ptr<FixedPage> XpsPackage::ReadPage(const PartName& name) {
  const auto page = std::make_shared<FixedPage>();
  page->SetName(name);
  ReadMarkup(name, [&](const MarkupSource& source) {
    // The loader lets pages share dictionaries that are parts of their own. The reader for such a
    // dictionary is given none, so loading can't go round in circles.
    PageMarkupReader reader(source, rules_, [&](const auto& part) { return LoadDictionary(part); });
    if (!reader.ReadPage(*page)) complain_("Not a page: " + name.GetValue());
  });
  return page;
}

void XpsPackage::ApplySize(double width, double height, qvPageFormat& format) const {
  const auto twips = [](double units) {
    // The upper bound lies below 2,147,483,647, so the cast can't overflow; a negative size
    // becomes 0.
    return static_cast<std::int32_t>(std::clamp(units * XpsTwipsPerUnit, 0.0, 2e9));
  };
  std::int32_t across = twips(width);
  std::int32_t down = twips(height);
  // The format keeps the size it had.
  if (!qvReportPage::IsPossibleSize(across, down)) return complain_("No page can have this size");
  // The box describes the page before it is turned, so at a quarter turn width and height change
  // places.
  if (format.IsQuarterTurn()) std::swap(across, down);
  // At 20 twips to the point, 12240 by 15840 twips become 612 by 792 points.
  format.SetMediaBox(0, 0, across / qvTwipsPerPoint, down / qvTwipsPerPoint);
}

// Notes the allowance before the page is read, so that the destructor can give it back.
XpsPackage::Conversion::Conversion(XpsPackage& package, std::size_t index)
    : package_(package), allowance_(package.allowance_) {
  package.is_converted_.resize(package.pages_.size());
  // Has to be read before the mark is set, or the first conversion would count as a repeat.
  is_repeated_ = package.is_converted_[index];
  package.is_converted_[index] = true;
  package.is_silent_ = is_repeated_;
  package.resources_->BeginPage();
}

XpsPackage::Conversion::~Conversion() {
  package_.is_silent_ = false;
  // The first conversion of a page is paid for; repeats are free, or showing one page often enough
  // would use up the allowance of the others.
  if (is_repeated_) package_.allowance_ = allowance_;
}

// Needs the resources that OpenDocuments has made. Callers choose the other options, while the one
// for system fonts is filled in here for both roads.
std::vector<qvRef<qvPDFObject>> XpsPackage::Convert(const FixedPage& source, qvReportPage& page,
                                                    ConversionOptions options) {
  qvReportDoc& document = *page.GetDocument();
  options.system_fonts = document.GetSetting(u"UseSystemFonts").ToInteger() != 0;
  return PageConversion(document, *resources_, options).Convert(source, page.GetPage());
}

}  // namespace xps
