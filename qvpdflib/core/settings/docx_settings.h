// The settings of the DOCX export and of the exports beside it. They come from an XML file of
// the host; whatever that doesn't say has its default, so exporters find every key.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "core/packages/simple_xml.h"

// What the DOCX export asks for again and again, under the names that the keys have in the file.
// Lengths are twips.
struct zwDocxOptions {
  // Standard
  std::string OutputFileName;
  std::int32_t PageWidth = 0;
  std::int32_t PageHeight = 0;
  bool Landscape = false;
  bool FontEmbeddingEnabled = false;
  bool FontEmbeddingPartial = false;
  bool FontEmbeddingEmbedSystemFonts = false;
  bool FontEmbeddingEmbedLicensedFonts = false;
  std::int32_t OCROptions = 0;
  std::int32_t OCRZoomLevel = 0;
  bool RenderAsImageShapesWithClipping = false;
  std::string OCRDataFilesLocation;
  std::string OCRLanguage;
  std::string ConvertToHyperlinks;
  std::int32_t BookMarkLevels = 0;
  bool Merge = false;
  std::uint8_t Encryption = 0;
  bool UseSystemFonts = false;
  bool UseDirectX = false;

  // Configurable
  std::int32_t Zoom = 0;
  std::int32_t TabStops = 0;
  std::int32_t HFMarginSizeHeader = 0;
  std::int32_t HFMarginSizeFooter = 0;
  std::int32_t HFAutomaticResize = 0;
  std::uint8_t HFAutoDiscoveryPages = 0;
  bool HFGenerateHeader = false;
  bool HFGenerateFooter = false;

  // Special
  bool UseOnlyAbsolutePositioning = false;
  bool UseOnlyRelativePositioning = false;
  bool AllowDecimalsInFontSize = false;
  bool UseDrawingMLForImages = false;
  bool UsePageBreaks = false;
  bool UseColumnBreaks = false;
  bool UseLineBreaks = false;
  std::int32_t OCRFromPDFRenderingMode = 0;
  bool KeepsInvisibleText() const {
    return OCRFromPDFRenderingMode == 2 || OCRFromPDFRenderingMode == 3;
  }
  bool UseFramesForShapeGroups = false;
  bool LimitBBoxToPageSize = false;
  bool EnableNumbering = false;
  bool EnableCharacterBullets = false;
  bool EnablePictureBullets = false;
  std::int32_t RenderAsImageDPI = 0;
  bool RemoveInvisibleObjects = false;
  bool MergeShapeLines = false;
  bool MergeShapeRectangles = false;
  bool GenerateUnderlinedText = false;
  bool GenerateStrikeThroughText = false;
  bool GenerateHighLightedText = false;
  bool GenerateHyperlinks = false;
  bool GenerateTableOfContent = false;
  bool GenerateTables = false;

  // Dynamic
  bool AutoHyphenation = false;
  bool HideGrammaticalErrors = false;
  bool HideSpellingErrors = false;
  bool RightToLeftText = false;
  bool DoNotDisplayPageBoundaries = false;
};

class zwDocxSettings {
 public:
  zwDocxSettings();

  const zwDocxOptions& Options() const { return options_; }
  // All settings by their keys: Document().GetInt("ExportToTIFF:Resolution").
  const qvSimpleXmlElement& Document() const { return document_; }
  // False for a key that doesn't exist. Flags are "t" and "f".
  bool SetText(std::string_view key, std::string_view text);

  // False, with the settings as they were, when the file is not well-formed.
  bool Load(std::span<const std::uint8_t> xml);
  // With everything that was loaded, known here or not.
  std::string Save() const { return document_.Save(); }

 private:
  void ReadOptions();

  qvSimpleXmlElement document_;
  zwDocxOptions options_;
};
