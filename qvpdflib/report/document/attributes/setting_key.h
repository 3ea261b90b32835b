// The attributes of the document that the engine itself reads or sets, by names that the compiler
// checks: document.GetSetting(u"ZoomFactor"), document.SetAttribute(qvSettingKey(u"Title"), text).
// A name that isn't in this list doesn't compile. The rows themselves stand in
// document_attributes.cpp, which refuses an id here that isn't the row's.
#pragma once

#include <cstdint>
#include <string_view>

#include "report/model/attributes/attribute.h"

struct qvSettingId {
  std::u16string_view name;
  std::uint16_t id;
};
// clang-format off
inline constexpr qvSettingId qvSettingIds[] = {
    {u"ActivateObjects", 53},
    {u"AllowScriptPrinting", 2042},
    {u"AllowedActionCategories", 2003},
    {u"AppendMergeOptions", 311},
    {u"Author", 29},
    {u"AutoAdjustFontSize", 91},
    {u"AutoTabOrder", 64},
    {u"BackColor", 11},
    {u"BlackAndWhiteImageInterpolation", 921},
    {u"CellWidth", 8},
    {u"CertificationContext", 410},
    {u"CheckBoxSize", 65},
    {u"CheckboxDrawsX", 2021},
    {u"ClipToBoundaries", 63},
    {u"CreationDate", 2022},
    {u"Creator", 31},
    {u"DataSource", 20},
    {u"DataTableOrView", 21},
    {u"DefaultFont", 23},
    {u"DefaultFormat", 19},
    {u"DefaultImageCompression", 218},
    {u"DefaultTitleFont", 24},
    {u"DeleteBookmarksOfDeletedPages", 202},
    {u"DestinationFile", 33},
    {u"DocumentLanguage", 407},
    {u"DrawAsImage", 215},
    {u"DrawObjectSizingGrips", 400},
    {u"DuplexPrinting", 25},
    {u"EditBackColor", 4},
    {u"ExtraXMPMetadata", 93},
    {u"FileSaveOption", 22},
    {u"FooterHeight", 2},
    {u"ForceImageReencoding", 2014},
    {u"ForceNewNameWhenConflicting", 312},
    {u"ForeColor", 10},
    {u"FormToBinMap", 49},
    {u"HeaderHeight", 1},
    {u"HideAnnotations", 62},
    {u"HorzAlign", 15},
    {u"HttpPassword", 2013},
    {u"HttpUsername", 2012},
    {u"IgnoreAnnotationsPrintFlag", 331},
    {u"IgnoreDesignInformationOnOpen", 207},
    {u"IgnoreStructElements", 302},
    {u"IgnoreTransparencies", 56},
    {u"InterPageXGap", 70},
    {u"InterPageYGap", 71},
    {u"Keywords", 30},
    {u"LimitPageSizeToDOCXMax", 2007},
    {u"Linearized", 308},
    {u"LockLastSelectedTool", 52},
    {u"Log", 87},
    {u"MeasurementUnit", 46},
    {u"MediaMap", 83},
    {u"Metadata", 85},
    {u"MetadataStream", 86},
    {u"MinimumGap", 18},
    {u"ModDate", 2023},
    {u"OCRDataDownloadURI", 405},
    {u"OCRDataDownloadURI305", 406},
    {u"OCRDataFilesLocation", 304},
    {u"OCRDataFilesLocation305", 401},
    {u"OCRLanguage", 404},
    {u"OCRMissingLangFilesAction", 403},
    {u"OCRWithTesseract305", 402},
    {u"ObfuscateFonts", 303},
    {u"OpenOtherThanPDF", 217},
    {u"OptimizationLevel", 88},
    {u"OwnerPassword", 58},
    {u"PDFAConformance", 329},
    {u"PDFALevel", 328},
    {u"PageBackDropLevel", 409},
    {u"PageContentCompression", 307},
    {u"PageLayout", 324},
    {u"PageMode", 325},
    {u"PageNumbers", 47},
    {u"PageSequence", 94},
    {u"PagesInCache", 166},
    {u"PdfVersion", 84},
    {u"PrintAsImage", 57},
    {u"PrintJobID", 89},
    {u"PrintMultipleSheets", 90},
    {u"PrintSequence", 50},
    {u"PrintTransparenciesAsPNG", 316},
    {u"PrinterName", 54},
    {u"Producer", 38},
    {u"ReadOnly", 6},
    {u"RowHeight", 9},
    {u"SaveCompressedPDF", 2011},
    {u"SaveDuplicateResources", 306},
    {u"ScaleToPrinter", 36},
    {u"ScaleToWindow", 35},
    {u"ScreenRenderer", 314},
    {u"ScriptMemoryLimit", 2041},
    {u"ScriptTimeLimit", 2040},
    {u"ScrollThroughPages", 323},
    {u"Security", 61},
    {u"SetMostlyVisiblePageAsCurrentPage", 210},
    {u"ShowObjectsBorders", 51},
    {u"SizeableCells", 13},
    {u"SizeableRows", 14},
    {u"SpoolerFontManagement", 330},
    {u"StitchPagesInContinuousPageMode", 206},
    {u"Subject", 27},
    {u"TextAntiAliasing", 204},
    {u"TextColor", 12},
    {u"Title", 26},
    {u"ToolTips", 7},
    {u"TraySelection", 48},
    {u"UndoRedoEnabled", 2005},
    {u"UseHTTPForOpenOrSave", 2006},
    {u"UseImageBrushForXPSImageBrushFills", 2017},
    {u"UseSystemFonts", 66},
    {u"UserPassword", 59},
    {u"VertAlign", 16},
    {u"ViewerPreferences", 408},
    {u"XAML", 65523},
    {u"XPagesPerSheet", 68},
    {u"YPagesPerSheet", 69},
    {u"ZoomFactor", 34},
    {u"ZoomWithCtrlPlusMinusZero", 320},
};
// clang-format on

struct qvSettingKey {
  consteval qvSettingKey(std::u16string_view name) : id(Find(name)) {}
  consteval qvSettingKey(const char16_t* name) : id(Find(name)) {}
  constexpr qvSettingKey(const Attribute& row) : id(row.Id) {}
  constexpr operator AttributeKey() const { return id; }

  std::uint16_t id;

 private:
  static consteval std::uint16_t Find(std::u16string_view name) {
    for (const qvSettingId& known : qvSettingIds) {
      if (known.name == name) return known.id;
    }
    throw "no setting of that name";
  }
};
