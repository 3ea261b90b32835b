/*
 * Saves a document in nested steps. SaveWith refuses documents that lack something, keeps the
 * document alive and clears its modified state after success; Write inside it turns attributes
 * into settings, lets the pages be chosen, starts the signatures, prepares the content and calls
 * the step that writes. A claim to PDF/A or PDF/UA that doesn't hold is lowered or dropped with a
 * warning in the attribute "Log", and the save goes on. WriteCopy is a shorter way into memory,
 * without choice of pages, signatures or conversion.
 */
#include "report/document/saving/document_saver.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "core/streams/stream.h"
#include "pdf/document/catalog.h"
#include "pdf/document/conformance/accessibility.h"
#include "pdf/document/conformance/conformance.h"
#include "pdf/document/conformance/embed_fonts.h"
#include "pdf/document/conformance/forbidden.h"
#include "pdf/document/saving/save_pass.h"
#include "report/document/files/document_file.h"
#include "report/document/hand_over.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/saving/missing_looks.h"
#include "report/document/saving/stand_in_tags.h"
#include "report/fields/old_description.h"
#include "report/pages/report_page.h"
#include "report/signing/document_signatures.h"

void qvAddToLog(qvReportDoc& document, std::string_view text) {
  if (text.empty()) return;
  qvString log = document.GetSetting(u"Log").ToString();
  log.Append(qvString::FromUTF8(text));
  document.KeepSetting(u"Log", std::move(log));
}

qvPDFSaveSettings qvDocumentSaver::MakeSettings() {
  qvPDFSaveSettings settings;
  // A value out of range takes the nearer end, so that the cast gets 0 to 2: 7 becomes 2, and -1
  // becomes 0.
  settings.xref = static_cast<XrefMode>(
      std::clamp(document_.GetSetting(u"SaveCompressedPDF").ToInteger(), 0, 2));
  // Who asks for an old version has a reader that knows no streams of objects.
  if (document_.FindSetting(u"PdfVersion") && document_.Pdf().GetVersion() < "1.5")
    settings.xref = XrefMode::Table;
  settings.linearized = document_.GetSetting(u"Linearized").ToInteger() != 0;
  // The attribute asks the opposite question, so 0 turns sharing on.
  settings.shares_equal_resources =
      document_.GetSetting(u"SaveDuplicateResources").ToInteger() == 0;
  settings.compresses_content = document_.GetSetting(u"PageContentCompression").ToInteger() != 0;
  settings.extra_metadata = document_.GetSetting(u"ExtraXMPMetadata").ToString().ToUTF8();
  // The attribute wins when it is set, even to 0; without it, extra metadata is enough to ask for
  // XMP.
  if (document_.FindSetting(u"Metadata")) {
    settings.conformance = static_cast<PDFConformance>(
        std::clamp(document_.GetSetting(u"Metadata").ToInteger(), 0, 6));
  } else if (!settings.extra_metadata.empty()) {
    settings.conformance = PDFConformance::XMP;
  }
  settings.claim.part = document_.GetSetting(u"PDFALevel").ToInteger();
  // The attribute holds a character code: 65 gives the level "A", and 0 leaves the level as it is.
  if (const int letter = document_.GetSetting(u"PDFAConformance").ToInteger())
    settings.claim.level.assign(1, static_cast<char>(letter));
  return settings;
}

// One save can come here three times, for the fonts of PDF/A, from CheckClaim and from CheckTags,
// so PrepareContent has to bear being repeated.
void qvDocumentSaver::PreparePages() {
  for (const qvRef<qvReportPage>& page : document_.GetKnownPages())
    page->Pdf()->PrepareContent();
}

// They stay in the document, for pages that may still come.
static void NameLostLinks(qvReportDoc& document) {
  if (!document.File().has_page_links) return;
  const auto is_lost = [&](const qvString& link) {
    // Pages count from 0 here: with 3 pages, a link to 3 is lost and one to 2 is not. A link
    // without a page number counts as 0, and so isn't lost while the document has a page.
    return qvFindLinkedPage(link).value_or(0) >= document.GetPageCount();
  };
  if (const std::size_t count = qvFindLinked(document, is_lost).size())
    qvAddToLog(document, "Warning: The links of " + std::to_string(count) +
                             " objects lead to pages that aren't there\r\n");
}

void qvDocumentSaver::AddLinksOfObjects() {
  NameLostLinks(document_);
  qvLinkStandIns stand_ins;
  for (const qvRef<qvReportPage>& page : document_.GetKnownPages()) {
    const std::vector<qvRef<qvPDFAnnot>> links = qvMakeLinks(*page, &stand_ins);
    if (links.empty()) continue;
    // The annotations go into the save settings, so the request must be laid before this runs.
    document_.Pdf().GetSaveSettings().alternates.Add(*page->Pdf(), {links.begin(), links.end()});
  }
  qvTagStandIns(document_, stand_ins, nullptr);
}

// Answers NotConverted when the conversion to PDF/A fails; what the other branches find ends up as
// text in the log. CheckTags comes after the switch because the branches still change the
// conformance and the claim that it reads.
qvPDFSaveResult qvDocumentSaver::ApplySaveOptions() {
  using enum Varkel::Folvane::IqvFileSaveOption;
  qvPDFSaveSettings& settings = document_.Pdf().GetSaveSettings();
  std::string log;
  bool is_done = true;
  const auto option =
      Varkel::Folvane::IqvFileSaveOption{document_.GetSetting(u"FileSaveOption").ToInteger()};
  document_.File().saves_design = option == qvFileSaveAll || option == qvFileSaveDesign;
  switch (option) {
    case qvFileSavePDFA:
    case qvFileSavePDFA_7: {
      // An invoice keeps its files when nobody asks for another part.
      if (settings.claim.part == 0)
        settings.claim.part = qvReadClaim(document_.Pdf().GetCatalog()).part;
      PreparePages();  // for their fonts
      const bool is_drawn = qvDrawMissingLooks(document_);
      for (const qvRef<qvPDFFont>& font : document_.CollectFonts()) {
        if (font->TakesText()) qvEmbedForSave(document_.Pdf(), *font);
      }
      const std::uint32_t options = (document_.HasOwnerAccess() ? ConvertAnyway : 0u) |
                                    (option == qvFileSavePDFA_7 ? ConvertToNewerForm : 0u);
      is_done = document_.Pdf().ConvertToPdfA(options, log) == 0;
      if (is_done) {
        // A claim without a part is checked as part 1. Looks that couldn't be drawn cost the claim
        // even when nothing else is forbidden.
        CheckClaim(std::max(settings.claim.part, 1), false, log,
                   is_drawn ? "" : "fields that readers have to draw");
      }
      break;
    }
    case qvFileSavePDF14:
      document_.Pdf().ConvertToPdf14(log);
      break;
    case qvFileSavePDFUA:
      // This is only the wish; CheckTags below does the work and may lower it to XMP.
      settings.conformance = PDFConformance::PDFUA;
      break;
    default:
      // A document that is no longer as it was opened has the claim in its catalog checked again,
      // this time for new findings. Encryption alone is enough to lose it.
      if (settings.conformance == PDFConformance::External &&
          !document_.AsItsFileSays().IsAsOpened())
        CheckClaim(qvReadClaim(document_.Pdf().GetCatalog()).part, true, log,
                   document_.Pdf().GetEncryption() ? "passwords" : "");
      break;
  }
  CheckTags(log);
  qvAddToLog(document_, log);
  return {is_done ? PDFSaveError::None : PDFSaveError::NotConverted};
}

// Part 0 means that there is no claim to check. The reason in known joins what the search finds,
// and by itself suffices to drop the claim.
void qvDocumentSaver::CheckClaim(int part, bool only_new, std::string& log,
                                 std::string_view known) {
  if (part == 0) return;
  PreparePages();
  std::string forbidden = qvFindForbidden(document_.Pdf(), part, only_new);
  if (!known.empty()) forbidden.append(forbidden.empty() ? "" : ", ").append(known);
  if (forbidden.empty()) return;
  qvDropArchiveClaim(document_.Pdf());
  log += "Warning: The file doesn't claim PDF/A-" + std::to_string(part) + ", which forbids " +
         forbidden + "\r\n";
}

// Whoever relies on a screen reader relies on what the file claims.
void qvDocumentSaver::CheckTags(std::string& log) {
  qvPDFSaveSettings& settings = document_.Pdf().GetSaveSettings();
  const bool claims_access = settings.conformance == PDFConformance::PDFUA;
  const bool is_archive = settings.conformance == PDFConformance::PDFA ||
                          settings.conformance == PDFConformance::PDFA_7;
  if (!claims_access && !(is_archive && settings.claim.level == "A")) return;
  PreparePages();
  const std::string missing =
      claims_access ? qvMakeAccessible(document_.Pdf()) : qvFindUntagged(document_.Pdf());
  if (missing.empty()) return;
  // PDF/UA falls back to plain XMP, while an archive keeps its part and steps down from level A to
  // B.
  if (claims_access)
    settings.conformance = PDFConformance::XMP;
  else
    settings.claim.level = "B";
  log += "Warning: The file doesn't claim " +
         std::string(claims_access ? "PDF/UA" : "the level A of PDF/A") + ", which needs " +
         missing + "\r\n";
}

// The host hears of each page before a byte is written, and may leave it out or end there.
qvPDFSaveResult qvDocumentSaver::ChoosePages() {
  auto wanted = document_.GetSetting(u"PageSequence").Take<AttributeValue::Integers>();
  const bool wants_all = wanted.empty();
  if (wants_all) {
    wanted.resize(document_.GetPageCount());
    std::iota(wanted.begin(), wanted.end(), 1);
  }
  std::vector<std::uint32_t> chosen;
  for (std::size_t done = 0; done < wanted.size(); ++done) {
    if (!document_.GetContainer()->Fire_ProcessingProgress(&document_, std::ssize(wanted),
                                                           std::int64_t(done) + 1))
      return {PDFSaveError::Cancelled};
    const std::int32_t number = wanted[done];
    // The page count is read anew each time, so numbers stay in range even if the host removes
    // pages during an event.
    if (number < 1 || static_cast<std::size_t>(number) > document_.GetPageCount()) continue;
    // Below 0 ends the choice but keeps the pages taken so far, 0 leaves this page out, and above
    // 0 takes it: the answers 1, 0, 1 for three pages choose 1 and 3.
    const int answer = document_.GetContainer()->Fire_SavePage(number);
    if (answer < 0) break;
    if (answer > 0) chosen.push_back(static_cast<std::uint32_t>(number));
  }
  const bool goes_on = document_.GetContainer()->Fire_ProcessingProgress(&document_, -1, 0);
  if (!goes_on || chosen.empty()) return {PDFSaveError::Cancelled};
  // A list from PageSequence is kept even at full length, as it may order or repeat pages
  // differently.
  if (!wants_all || chosen.size() < wanted.size()) document_.Pdf().GetSaveSettings().pages = chosen;
  return {};
}

// Each step runs only while result is still good, so the first error is the one that is returned.
qvPDFSaveResult qvDocumentSaver::Write(const Step& choose, const Step& write) {
  document_.KeepSetting(u"Log", qvString());
  qvPDFSaveSettings request = MakeSettings();
  const qvLaidRequest laid(document_, request);
  qvPDFSaveSettings& settings = document_.Pdf().GetSaveSettings();
  qvPDFSaveResult result = choose();
  if (result && !document_.GetSignatures().BeginSave(settings)) result = {PDFSaveError::NotSigned};
  // With a finished file there is nothing left to prepare or convert, and write follows at once.
  if (result && !settings.finished_file) {
    if (!document_.PrepareSave()) {
      result = {PDFSaveError::CannotWrite};
    } else {
      if (settings.copies.empty()) AddLinksOfObjects();  // copies have theirs already
      qvLeaveOutDescriptionOfLostWords(document_);
      result = ApplySaveOptions();
    }
  }
  if (result) result = write();
  qvAddToLog(document_, std::exchange(settings.log, {}));
  // Reached after every outcome, also when choose was cancelled and BeginSave didn't run.
  document_.GetSignatures().EndSave(settings, bool(result));
  return result;
}

qvPDFSaveResult qvDocumentSaver::SaveWith(const Step& choose, const Step& write,
                                          std::optional<qvDocumentEvent> event) {
  // Reading the flag clears it, so it refuses one save and not the next.
  if (std::exchange(document_.File().lacks_change, false)) return {PDFSaveError::CannotRead};
  // Host code runs during the save and may let go of the document; this reference keeps it until
  // the end.
  const qvRef<qvReportDoc> alive(&document_);
  std::optional<qvHandOver> hand_over(std::in_place, document_, event);
  const qvPDFSaveResult result =
      qvLacksParts(document_) ? qvPDFSaveResult{PDFSaveError::CannotRead} : Write(choose, write);
  // Ended before the modified state is cleared and DidSave is fired, and on failure too. A failed
  // save leaves the document modified.
  hand_over.reset();
  if (!result) return result;
  document_.SetModified(false);
  document_.FireDocumentEvent(qvDocumentEvent::DidSave);
  return result;
}

qvPDFSaveResult qvDocumentSaver::Save(const Step& write) {
  return SaveWith([this] { return ChoosePages(); }, write);
}

std::shared_ptr<qvIOBasic> qvDocumentSaver::WriteCopy() {
  const qvHandOver hand_over(document_);
  if (qvLacksParts(document_)) return nullptr;
  if (document_.Pdf().AreAttachmentsLocked() || !document_.PrepareSave()) return nullptr;
  document_.File().saves_design = true;
  // Made from defaults and not by MakeSettings, so the attributes for conformance, pages and
  // compression don't affect the copy.
  qvPDFSaveSettings request;
  const qvLaidRequest laid(document_, request);
  AddLinksOfObjects();
  qvLeaveOutDescriptionOfLostWords(document_);
  auto copy = std::make_shared<qvBasicStream>();
  StreamWrapper stream(copy);
  const PDFSaveError error = qvPDFSavePass(document_.Pdf(), stream, XrefMode::Table, nullptr).Run();
  return error == PDFSaveError::None ? copy : nullptr;
}

void qvStopSavingArchives(qvReportDoc& document) {
  using enum Varkel::Folvane::IqvFileSaveOption;
  const auto option =
      Varkel::Folvane::IqvFileSaveOption{document.GetSetting(u"FileSaveOption").ToInteger()};
  // Other options stay as they are.
  if (option == qvFileSavePDFA || option == qvFileSavePDFA_7)
    document.KeepSetting(u"FileSaveOption", static_cast<std::int32_t>(qvFileSaveView));
}
