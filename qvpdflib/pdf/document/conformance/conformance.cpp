/*
 * Sets up the next save of a document as PDF/A or as PDF 1.4. The way to PDF/A leads from the
 * version and the identifier through encryption, the output intent and forbidden things to the
 * fonts, while failures gather as bits in the result. Without ConvertAnyway a failure ends the
 * work early, and what earlier steps have set remains. Both conversions change the alternate of
 * the catalog in the save settings, and they share the helpers for the version and the
 * cross-reference table.
 */
#include "pdf/document/conformance/conformance.h"

#include "fonts/subset_lists.h"
#include "pdf/document/catalog.h"
#include "pdf/document/conformance/agreeing_programs.h"
#include "pdf/document/conformance/embed_fonts.h"
#include "pdf/document/conformance/forbidden.h"
#include "pdf/document/conformance/output_intent.h"
#include "pdf/document/document.h"
#include "pdf/document/encryption/encryption.h"

namespace {

// Appends a line for each thing that was changed or can't be.
class Log {
 public:
  explicit Log(std::string& text) : text_(text) {}
  void Say(std::string_view line) { (text_ += line) += "\r\n"; }

 private:
  std::string& text_;
};

void ChangeVersion(qvPDFDocument& document, std::string_view version, Log& log) {
  document.GetSaveSettings().version = version;
  // It would go before the header's.
  document.GetSaveSettings().alternates.Of(document.GetCatalog()).Version = {};
  log.Say("Info: File header set to PDF-" + std::string(version));
}

void UseClassicTable(qvPDFDocument& document, Log& log) {
  // A reference, so that the assignment below reaches the settings.
  XrefMode& mode = document.GetSaveSettings().xref;
  if (mode == XrefMode::Table) return;
  mode = XrefMode::Table;
  log.Say("Info: Removing compressed object streams and XRefs");
}

// Leaves only what tells of the one device that the colours are made for, first in the words of the
// standard, and in the oldest part in no others. False when the document has no profile of one, or
// none that the part allows.
bool KeepOutputIntent(qvPDFCatalog& catalog, int part) {
  const auto& intents = catalog.OutputIntents;
  const auto is_usable = [&](const qvPDFOutputIntent* intent) {
    return intent && intent->DestOutputProfile.Get() &&
           qvIsProfileOfDevice(*intent->DestOutputProfile.Get(), part);
  };
  // The first usable intent wins. With none the list stays untouched, and the caller replaces or
  // empties it.
  std::size_t index = 0;
  while (index < intents.GetCount() && !is_usable(intents.Get(index)))
    ++index;
  if (index == intents.GetCount()) return false;
  // Held here because the list is emptied below, while its profile is still needed for the
  // comparison.
  const qvRef<qvPDFOutputIntent> kept(intents.Get(index));
  const auto own = qvMakeRef<qvPDFOutputIntent>();
  // The new S goes to a copy, so that the kept intent still has its own and can be listed again
  // under it.
  own->CopyFrom(*kept);
  own->S = "GTS_PDFA1";
  std::vector<qvRef<qvPDFOutputIntent>> others;
  // For part 1 the loop doesn't run, which leaves a single intent. Later parts also keep intents
  // with another S, but only those that share the kept profile. If the kept one had another S
  // itself, it is among them and follows its own copy.
  for (std::size_t i = 0; part > 1 && i < intents.GetCount(); ++i) {
    qvPDFOutputIntent* const other = intents.Get(i);
    if (other && other->S != "GTS_PDFA1" &&
        other->DestOutputProfile.Get() == kept->DestOutputProfile.Get())
      others.emplace_back(other);
  }
  catalog.OutputIntents.RemoveAll();
  catalog.OutputIntents.Add(own);
  for (const qvRef<qvPDFOutputIntent>& other : others)
    catalog.OutputIntents.Add(other);
  return true;
}

// False when the next file can't show its glyphs by itself. The names of fonts that stay as they
// are, and keep the file from claiming the standard, are added to the list.
bool PrepareFont(qvPDFDocument& document, qvPDFFont& font, const qvPDFFont::ShownCodes& shown,
                 std::string& lacking, Log& log) {
  // A font that the next save wouldn't embed gets its program here. This is the only case that can
  // return false.
  if (!qvIsEmbeddedInSave(font)) {
    const bool is_embedded = qvEmbedForSave(document, font, shown);
    log.Say(is_embedded ? "Info: Changed the embedding of font " + font.GetBaseName() +
                              " from Not Embedded to Partially Embedded"
                        : "Error: No font program for " + font.GetBaseName());
    return is_embedded;
  }
  qvPDFSaveSettings& settings = document.GetSaveSettings();
  const qvAgreement agreement = qvMakeProgramAgree(document, font, shown, settings.archive_part);
  // A font that can't be made to agree is only listed: it costs the file its claim later, but it
  // doesn't count as a failure.
  if (agreement == qvAgreement::Lacking) {
    lacking.append(lacking.empty() ? "" : ", ").append(font.GetBaseName());
  } else if (agreement == qvAgreement::Mended) {
    log.Say("Info: Drew the font " + font.GetBaseName() +
            " anew, which has other glyphs or widths than the document says");
  } else if (qvHasWrongList(font, settings.archive_part == 1)) {
    const qvRef<qvPDFFontDescriptor> descriptor(font.GetDescendant().FontDescriptor.Get());
    if (font.StandsInPlace()) settings.alternates.Of(font);  // what holds it is written
    qvListSubset(font, settings.alternates.Of(*descriptor));
  }
  return true;
}

}  // namespace

std::uint32_t qvPDFDocument::ConvertToPdfA(std::uint32_t options, std::string& log_text) {
  const bool goes_on = options & ConvertAnyway;
  std::uint32_t result = 0;
  Log log(log_text);
  const bool is_third_part = save_settings_.claim.part == 3;
  // A claim of part 0 counts as part 1. PrepareFont reads this number from the settings, so it has
  // to be there before the fonts come.
  save_settings_.archive_part = std::max(save_settings_.claim.part, 1);
  ChangeVersion(*this, is_third_part ? "1.7" : "1.4", log);
  if (!is_third_part) UseClassicTable(*this, log);
  // An identifier that is empty or consists of zero bytes alone finds no other character and
  // counts as missing.
  if (GetFileIdentifier(0).find_first_not_of('\0') == std::string::npos) {
    MakeFileIdentifier();
    log.Say("Info: Generated new document unique ID");
  }

  if (encryption_ && !encryption_->HasOwnerAccess()) {
    result |= ConvertEncrypted;
    log.Say(
        "Error: PDF file is encrypted and owner password not supplied. Cannot decrypt file for "
        "PDF/A compatbility");
    if (!goes_on) return result;
  } else if (encryption_) {
    save_settings_.encrypts = false;
    log.Say("Info: Encryption removed from PDF file");
  }

  qvPDFCatalog& catalog = save_settings_.alternates.Of(GetCatalog());
  if (KeepOutputIntent(catalog, save_settings_.archive_part)) {
    log.Say("Info: OutputIntent of the document kept");
  } else if (auto intent = qvCreateDefaultOutputIntent()) {
    catalog.OutputIntents.RemoveAll();
    catalog.OutputIntents.Add(std::move(intent));
    log.Say("Info: OutputIntent created with default ICC profile");
  } else {
    catalog.OutputIntents.RemoveAll();
    result |= ConvertWithoutProfile;
    log.Say("Error: Cannot locate default ICC profile needed to create OutputIntent object");
    if (!goes_on) return result;
  }
  save_settings_.conformance =
      options & ConvertToNewerForm ? PDFConformance::PDFA_7 : PDFConformance::PDFA;
  log.Say("Info: PDF/A metadata stream created");

  qvLeaveOutForbidden(*this, std::max(save_settings_.claim.part, 1), log_text);

  // The codes are gathered once for all fonts, since both embedding a font and comparing its
  // program with the document depend on which ones are shown.
  qvShownCodes shown(*this, qvShownCodes::Fonts::All);
  std::string lacking;
  for (const qvRef<qvPDFFont>& font : qvCollectFonts(*this)) {
    if (PrepareFont(*this, *font, shown.Of(*font), lacking, log)) continue;
    result |= ConvertFontFailed;
    // The first failure ends the loop unless the caller wants to go on. Fonts that were listed as
    // lacking before it still take the claim away below.
    if (!goes_on) break;
  }
  // No bit is set in the result for this, so only the log tells the caller that the claim is gone.
  if (!lacking.empty()) {
    qvDropArchiveClaim(*this);
    log.Say("Warning: The file doesn't claim PDF/A-" + std::to_string(save_settings_.archive_part) +
            ", which forbids fonts whose letters not every reader finds: " + lacking);
  }
  return result;
}

void qvPDFDocument::ConvertToPdf14(std::string& log_text) {
  Log log(log_text);
  ChangeVersion(*this, "1.4", log);
  UseClassicTable(*this, log);
  save_settings_.conformance = PDFConformance::PDF14;
  log.Say("Info: Metadata stream created");
  qvLeaveOutLayers(*this, log_text);
  qvPDFCatalog& catalog = save_settings_.alternates.Of(GetCatalog());
  // MarkInfo tells readers about the structure, so it goes together with the tree.
  catalog.StructTreeRoot.Clear();
  catalog.MarkInfo = {};
}
