// The words that hosts and engine share: object types, commands, options and events,
// as numbers that also stand in stored documents. They never change their value.
// Includes only the standard library, so that every host and every folder can read it.
#pragma once

#include <functional>
#include <stdexcept>
#include <string>
#include <type_traits>

namespace Varkel::Folvane {

// Where a scroll bar stands.
enum class ScrollBarPosition { POS_HORZ = 0, POS_VERT = 1 };

// Where a ruler bar stands.
enum class RulerBarPosition { POS_HORZ = 0, POS_VERT = 1, POS_CORNER = 2 };

// Type of an attribute's value.
enum class IqvAttributeType {
  // Int32, Single, Boolean and String have the same numbers as Integer, Float, Boolean and
  // ByteString in qvVariant::Tag, but the lists are not interchangeable: 2 and 15 are no tags
  // there, and its Double, 5, is missing here.
  Int16 = 2,
  Int32 = 3,
  Single = 4,
  Boolean = 11,
  String = 14,
  Format = 15,
  // From here on no number is also a value tag, so an attribute type cannot simply be cast to
  // qvVariant::Tag.
  Enum = 512,
  Color = 513,
  Font = 514,
  File = 515,
  Object = 516,
  Data = 517,
  CLSID = 518,
  Field = 519,
  Points = 520,
  Array = 8192,
  ObjArray = 8193,
  FString = 8194,
  QVString = 8196,
  EnumSingle = 8197,
};

// How a printed page is fitted to the paper; qvScaleRotatePage is a flag beside the others.
enum class IqvScaleType {
  qvScaleNone = 0,
  qvScaleHorizontal = 1,
  qvScaleVertical = 2,
  // Both directions joined: 1 | 2 = 3. To learn whether just one direction is fitted, compare the
  // two lower bits, since Has(qvScaleBoth, qvScaleHorizontal) is true.
  qvScaleBoth = 3,
  // A bit of its own, so 3 | 4 = 7 fits both directions and rotates as well.
  qvScaleRotatePage = 4,
};

// In which states annotations are not shown.
enum class IqvHideAnnotations {
  // Having no bits, this passes Has() against whatever set is given; test for it with ==.
  qvHideNever = 0,
  qvHideInRunMode = 1,
  qvHideInDesignMode = 2,
  qvHideInPrintPreviewMode = 8,
  qvHideInAnnotationMode = 16,
  // Contains the bit of each mode above, so Has(qvHideAlways, qvHideInRunMode) is true, while a
  // single mode never contains it.
  qvHideAlways = 255,
};

// Who chooses the paper tray.
enum class IqvTraySelection {
  qvPDFFileSetting = 0,
  qvDestinationPrinter = 1,
  qvSetFormToBinMap = 2,
};

// What a reader without the owner password may do.
enum class IqvPermissions {
  // The four rights are single bits and can be joined. Printing and copying with the bits that
  // files must have set is -64 | 4 | 16 = -44; all four rights give -4, the value of
  // qvAllowEverything.
  qvAllowPrint = 4,
  qvModifyDocument = 8,
  qvCopyFromDocument = 16,
  qvEditAnnotationsAndFeilds = 32,
  // All bits above these four, which files must have set. It grants none of the four.
  qvPermissionsAll = -64,
};
// What an encrypted copy permits unless the host says otherwise: all four.
inline constexpr auto qvAllowEverything = static_cast<IqvPermissions>(-64 | 4 | 8 | 16 | 32);

// Key length of password security.
enum class IqvSecurity { qvNoPasswordSecurity = 0, qv40bitSecurity = 40, qv128bitSecurity = 128 };

// Units of rulers and page sizes.
enum class IqvMeasurementUnit { Millimeters = 0, Inches = 1, Twips = 2 };

// The numbers are those that PDF itself gives its line cap styles, so their order must not change.
enum class IqvLineCap { qvLineCapFlat = 0, qvLineCapRound = 1, qvLineCapSquare = 2 };

// As with the caps, these are PDF's own numbers for line joins.
enum class IqvLineJoin { qvLineJoinMiter = 0, qvLineJoinRound = 1, qvLineJoinBevel = 2 };

// Counting starts at 1, so a zeroed variable names no direction.
enum class IqvShadeDirection {
  qvShadeBottomRight = 1,
  qvShadeBottomLeft = 2,
  qvShadeUpperRight = 3,
  qvShadeUpperLeft = 4,
};

// Here too 0 is no member, and the steps are choices, not bits: 1 and 2 do not add up to heavy.
enum class IqvShadeWidth { qvShadeLight = 1, qvShadeMedium = 2, qvShadeHeavy = 3 };

// What one vertex of a polygon does.
enum class IqvPolyOps {
  qvNoOp = 0,
  // Closing is a bit that is added to a drawing step: qvLineTo | qvCloseFigure = 3 draws the line
  // and closes the figure.
  qvCloseFigure = 1,
  qvLineTo = 2,
  qvBezierTo = 4,
  // Its bits are those of qvLineTo and qvBezierTo together, 2 | 4 = 6, so Has(qvMoveto, qvLineTo)
  // is true. To find the step, mask with 6 and compare the result with ==.
  qvMoveto = 6,
  // The clip bits lie above the drawing steps and the closing bit, so they can be joined with them
  // without changing either.
  qvClip_Winding = 16,
  qvClip_Alternate = 32,
};

// What the user is doing with the document.
enum class IqvReportState {
  // A state is a plain number, not a flag. Its counterpart in IqvHideAnnotations is 1 shifted left
  // by the state: design is 1 and its flag 2, print preview is 3 and its flag 8. Loading would
  // give 4, which has no name there.
  qvReportStateRun = 0,
  qvReportStateDesign = 1,
  qvReportStateLoading = 2,
  qvReportStatePrintPreview = 3,
  qvReportStateAnnotate = 4,
};

// What a save writes.
enum class IqvFileSaveOption {
  // The default is -1 because 0 is taken by saving all; a zeroed option therefore asks for
  // qvFileSaveAll, not for the default.
  qvFileSaveDefault = -1,
  qvFileSaveAll = 0,
  qvFileSaveView = 1,
  qvFileSaveDesign = 2,
  qvFileSavePDFA_7 = 3,
  qvFileSavePDFA = 4,
  qvFileSavePDF14 = 5,
  qvFileSavePDFUA = 6,
};

// The three alignments and justification exclude each other, and 0 is none of them.
enum class IqvHorzAlign {
  qvHorzAlignLeft = 1,
  qvHorzAlignCenter = 2,
  qvHorzAlignRight = 3,
  qvHorzJustify = 4,
};

enum class IqvVertAlign { qvVertAlignTop = 1, qvVertAlignCenter = 2, qvVertAlignBottom = 3 };

// Here a zeroed variable does have a meaning: the type is not known.
enum class IqvDataType {
  qvDataTypeUnkown = 0,
  qvDataTypeText = 1,
  qvDataTypeNumerical = 2,
  qvDataTypeDate = 3,
};

// The numbers run row by row: three times the row, plus the column, plus 1, with both counted from
// 0. Bottom right is 3 * 1 + 2 + 1 = 6.
enum class IqvTitlePosition {
  qvTitlePositionTopLeft = 1,
  qvTitlePositionTopCenter = 2,
  qvTitlePositionTopRight = 3,
  qvTitlePositionBottomLeft = 4,
  qvTitlePositionBottomCenter = 5,
  qvTitlePositionBottomRight = 6,
};

// The last value is the sum of the two sides, 1 | 2 = 3, but the enum is not marked in
// qvIsFlagSet, so the operators at the end of the list do not accept it and joining sides takes a
// cast.
enum class IqvHorzBorders {
  qvHorzBordersNone = 0,
  qvHorzbordersTop = 1,
  qvHorzbordersBottom = 2,
  qvHorzBordersTopBottom = 3,
};

// Built like the horizontal borders: left 1 and right 2 make 3, again without operators.
enum class IqvVertBorders {
  qvVertBordersNone = 0,
  qvVertBordersLeft = 1,
  qvVertBordersRight = 2,
  qvVertBordersLeftRight = 3,
};

// The number is also how many times the simple width is meant, from 0 for no border to 4.
enum class IqvBorderWidth {
  qvBorderWidthNone = 0,
  qvBorderWidthSimple = 1,
  qvBorderWidthDouble = 2,
  qvBorderWidthTriple = 3,
  qvBorderWidthQuadruple = 4,
};

enum class IqvSelectionType { qvListBox = 0, qvComboBox = 1 };

// Same numbers as IqvBorderWidth from 1 to 4, but without a value for none.
enum class IqvStrokeWidth {
  qvStrokeWidthSimple = 1,
  qvStrokeWidthDouble = 2,
  qvStrokeWidthTriple = 3,
  qvStrokeWidthQuadruple = 4,
};

enum class IqvStrokeStyle {
  qvStrokeStyleContinuous = 0,
  qvStrokeStyleDashed = 1,
  qvStrokeStyleDotted = 2,
};

enum class IqvStickyNoteBitmap {
  qvNotepad = 0,
  qvStickyNote = 1,
  qvNotepadWithPen = 2,
  qvClipboard = 3,
  qvDialogBaloon = 4,
};

// One choice, not a set of flags. The three JPEG levels stand at 2, 7 and 9, and the numbers
// between them have no name, so a switch over this enum needs a branch for unlisted values.
enum class IqvImageCompressionConstants {
  qvCompressionDefault = 0,
  qvCompression256Colors = 1,
  qvCompressionJPegLow = 2,
  qvCompressionJPegMedium = 7,
  qvCompressionJPegHigh = 9,
  qvCompressionCCITTFax = 10,
  qvCompressionPNG = 11,
  qvCompressionJPG2000 = 12,
  qvCompressionJBIG2 = 13,
  qvCompressionJBIG2Huffman = 14,
};

enum class IqvTextGap {
  qvTextGapNone = 0,
  qvTextGapThin = 1,
  qvTextGapMedium = 2,
  qvTextGapThick = 3,
};

// Starts at 1, so 0 is neither side.
enum class IqvTextPosition { qvTextPositionLeft = 1, qvTextPositionRight = 2 };

enum class IqvPolygonType { qvLinesPolygon = 0, qvFreehandDrawing = 1 };

enum class IqvButtonType { qvCheckbox = 0, qvPushButton = 1, qvRadioButton = 2 };

// The order is the reverse of the clip bits in IqvPolyOps, where winding comes first with 16 and
// alternate follows with 32; converting between them takes a mapping, not a shift.
enum class IqvFillMode { qvFillModeAlternate = 1, qvFillModeWinding = 2 };

enum class IqvFrameType {
  qvFrameTypeNone = 0,
  qvFrameTypeRectangular = 1,
  qvFrameTypeOval = 2,
  qvFrameTypeRoundedCorners = 3,
};

// Whether a hatch pattern applies is told here by qvFillStyleHatched; which one it is stands in
// IqvHatchStyle.
enum class IqvFillStyle {
  qvFillStyleNone = 0,
  qvFillStyleSolidFill = 1,
  qvFillStyleHatched = 2,
  qvfillStyleCustom = 3,
};

enum class IqvHatchStyle {
  qvHatchStyleNone = 0,
  qvHatchStyleHorizontal = 1,
  qvHatchStyleVertical = 2,
  qvHatchStyleLeftRight = 3,
  qvHatchStyleRightLeft = 4,
  qvHatchStyleSquares = 5,
  qvHatchStyleDiagonal = 6,
};

// Template 1 and main 2 add up to 3 for both, yet this is no flag set for the operators.
enum class IqvShowObjectsBorders {
  qvShowNever = 0,
  qvShowInTemplate = 1,
  qvShowInMain = 2,
  qvShowInMainAndTemplate = 3,
};

// Default and never are the same number, so a reader cannot tell them apart and a switch can list
// just one of them. The number 1 has no name.
enum class IqvDuplexPrinting {
  qvDuplexPrintingDefault = 0,
  qvDuplexPrintingNever = 0,
  qvDuplexPrintingVertical = 2,
  qvDuplexPrintingHorizontal = 3,
};

// The numbers are degrees, negative to the left and positive to the right.
enum class IqvRotatePageOption {
  qvRotatePageLeft = -90,
  qvRotatePageRight = 90,
  qvRotatePageFull = 180,
};

enum class IqvScalePageOption { qvScalePageNone = 0, qvScalePageCenter = 1, qvScalePageFit = 2 };

enum class IqvAutoTabOrder {
  qvAutoTabOrderNone = 0,
  qvAutoTabOrderHorizontal = 1,
  qvAutoTabOrderVertical = 2,
};

// State of a command tool.
enum class IqvCommandToolStatus {
  // Unknown and disabled are both 0 and thus have no bit to test: Has(status,
  // qvCommandToolStatusDisabled) is true for whatever status, so compare with ==.
  qvCommandToolStatusUnknown = 0,
  qvCommandToolStatusDisabled = 0,
  qvCommandToolStatusEnabled = 1,
  // A bit beside enabled: a tool that is enabled and pressed has 1 | 2 = 3.
  qvCommandToolStatusPressed = 2,
  qvCommandToolStatusHidden = 4,
};

// Where a text search starts, and whether case counts.
enum class IqvReachTextOption {
  // Not flags: each number names both the starting point and the treatment of case. Adding 2 to
  // one of the first two gives its partner without case, -1 to 1 and 0 to 2.
  qvReachTextOptionStart = -1,
  qvReachTextOptionCurrent = 0,
  qvReachTextOptionStartNoCase = 1,
  qvReachTextOptionCurrentNoCase = 2,
};

// As with the save options, the default is -1, and 0 is a definite choice, here not to embed.
enum class IqvEmbedFontOption {
  qvEmbedFontOptionDefault = -1,
  qvEmbedFontOptionNoEmbed = 0,
  qvEmbedFontOptionPartial = 1,
  qvEmbedFontOptionFull = 2,
};

// From 1 to 6 the places are numbered as in IqvTitlePosition; 0 additionally stands for no page
// numbers.
enum class IqvPageNumbersPosition {
  qvPageNumbersPositionNoPageNumbers = 0,
  qvPageNumbersPositionTopLeft = 1,
  qvPageNumbersPositionTopCenter = 2,
  qvPageNumbersPositionTopRight = 3,
  qvPageNumbersPositionBottomLeft = 4,
  qvPageNumbersPositionBottomCenter = 5,
  qvPageNumbersPositionBottomRight = 6,
};

enum class IqvHtmlExportOption {
  // The first three values are alternatives that share the lowest two bits: multiple pages is 3,
  // the same as layers | single page. Mask with 3 and compare with ==, because
  // Has(qvHtmlExportOptionMultiplePages, qvHtmlExportOptionLayers) is true.
  qvHtmlExportOptionLayers = 1,
  qvHtmlExportOptionSinglePage = 2,
  qvHtmlExportOptionMultiplePages = 3,
  // From here on each value has a bit of its own and can join one of the layouts: multiple pages
  // with vector graphics is 3 | 4 = 7.
  qvHtmlExportOptionVectorGraphics = 4,
  qvHtmlExportOptionForceImagesToJpg = 8,
  qvHtmlExportOptionForceImagesToPng = 16,
};

// Dots per inch in the upper 16 bits, quality 0 to 10 in the lower.
enum class IqvJPegExportOption {
  qvJPegExportOptionDefault = 0,
  // 150 * 65536 + 3, which is 150 dots per inch at quality 3.
  qvJPegExportOptionLow = 9830403,
  // 300 * 65536 + 7: 300 dots per inch at quality 7.
  qvJPegExportOptionMedium = 19660807,
  // 600 * 65536 + 9: 600 dots per inch at quality 9. Other pairs are put together in the same way,
  // so values outside this list can be meaningful.
  qvJPegExportOptionHigh = 39321609,
};

// The levels use the numbers 2, 7 and 9 like the JPEG levels of IqvImageCompressionConstants, but
// carry no resolution as the JPEG export options do.
enum class IqvTiffExportOption {
  qvTiffExportOptionDefault = 0,
  qvTiffExportOptionCCITTLow = 2,
  qvTiffExportOptionCCITTMedium = 7,
  qvTiffExportOptionCCITTHigh = 9,
};

enum class IqvExcelExportOption {
  // Has no bit; a single sheet is recognised by the missing bit of
  // qvExcelExportOptionMultipleSheets.
  qvExcelExportOptionSingleSheet = 0,
  qvExcelExportOptionMultipleSheets = 1,
  // Independent of the sheets: 1 | 2 = 3 asks for several sheets and a decimal comma.
  qvExcelExportDecimalSeparator_Comma = 2,
};

enum class IqvRtfExportOption {
  qvRtfExportOptionAdvancedRTF = 0,
  qvRtfExportOptionFullRTF = 1,
  qvRtfExportOptionRTFText = 2,
  qvRtfExportOptionText = 3,
};

enum class IqvXPSExportOptions { qvXPSExportOptionsNone = 0 };

// The first two bits choose the documents, 1 | 2 = 3 for both, and the others change how the
// search is done. With neither of the first two set, no document is named.
enum class IqvGetRectObjectsConstants {
  qvGetRectObjectsNone = 0,
  qvGetRectObjectsInMainDocument = 1,
  qvGetRectObjectsInTemplateDocument = 2,
  qvGetRectObjectsIntersecting = 4,
  qvGetRectObjectsOptimize = 8,
  qvGetRectObjectsUseOCRIfNoTextObjectsFound = 16,
};

enum class IqvRedactOptions {
  // Zero stands for no restriction, so it cannot be tested with Has(), which is true for it with
  // whatever options.
  qvRedactOptionAllObjects = 0,
  qvRedactOptionJustFields = 1,
  qvRedactOptionJustText = 2,
  qvRedactOptionIntersecting = 4,
  qvRedactOptionOptimize = 8,
  // 1 | 2 | 8 = 11: fields, text and optimizing, but without qvRedactOptionIntersecting. Changing
  // one of those three numbers means changing this one too.
  qvRedactOptionDefault = 11,
};

// The members follow the names that PDF gives its page layouts, numbered from 1, so 0 leaves the
// layout unnamed.
enum class IqvPageLayout {
  qvPageLayoutSinglePage = 1,
  qvPageLayoutOneColumn = 2,
  qvPageLayoutTwoColumnLeft = 3,
  qvPageLayoutTwoColumnRight = 4,
  qvPageLayoutTwoPageLeft = 5,
  qvPageLayoutTwoPageRight = 6,
};

// The same scheme for PDF's page modes; qvPageModeUseNone is 1, not 0.
enum class IqvPageMode {
  qvPageModeUseNone = 1,
  qvPageModeUseOutlines = 2,
  qvPageModeUseThumbs = 3,
  qvPageModeFullScreen = 4,
  qvPageModeUseOC = 5,
  qvPageModeUseAttachments = 6,
};

// Why a view is refreshed.
enum class qvRefreshEventReasons {
  qvRefreshReasonUnknown = 0,
  qvRefreshReportStateChange = 1,
  qvRefreshZoomFactorChange = 2,
  qvRefreshObjectCreated = 4,
  qvRefreshSelectedObjectChange = 8,
  // Shares its bit with qvRefreshObjectMoved, so a handler that sees 16 has to allow for both
  // reasons.
  qvRefreshObjectActiveStateChange = 16,
  qvRefreshObjectMoved = 16,
  qvRefreshCurrentPageChanged = 32,
  qvRefreshPageScrolled = 64,
  qvRefreshPageDeleted = 128,
  qvRefreshPageAdded = 256,
  qvRefreshPageScrolledIntoView = 512,
  qvRefreshObjectSetAttributeValue = 1024,
  qvRefreshObjectPasted = 2048,
  qvRefreshSelectedObjectsDeleted = 4096,
  qvRefreshDocumentOpened = 8192,
  // Rotating and scaling share one bit as well; either way the page's shape on screen may differ.
  qvRefreshPageRotated = 16384,
  qvRefreshPageScaled = 16384,
  qvRefreshBookmarkChange = 32768,
  // 65536 is left out between this and the reason before it; it has no name here.
  qvRefreshReportViewChange = 131072,
  qvRefreshPagesMoved = 262144,
};

enum class IqvOCROptions { qvOCROptionVisibleText = 1 };

enum class IqvRasterizeColorOption {
  qvColorOptionBW = 1,
  qvColorOptionGray = 2,
  qvColorOptionRGB = 3,
};

// The two encodings are separate bits, and the default already contains UTF-8. Adding UTF-16 alone
// would leave both set, 7 | 8 = 15; take UTF-8 out first: (7 & ~4) | 8 = 11.
enum class IqvHtml5ExportOptions {
  qvHtml5ExportOptionIncludeHeader = 1,
  qvHtml5ExportOptionEmbedImages = 2,
  qvHtml5ExportOptionUTF8Encoding = 4,
  qvHtml5ExportOptionUTF16Encoding = 8,
  qvHtml5ExportOptionDefault = 7,
};

// Kinds of actions that a host lets run.
enum class IqvActionCategoriesConstants {
  qvActionCategoryNone = 0,
  // From here to qvActionCategoryDestination the bits follow the action types of IqvObjectType:
  // the category is 1 shifted left by the type minus 46. JavaScript has type 52, and 1 << 6 is 64.
  // Keep both lists in step.
  qvActionCategoryGoTo = 1,
  qvActionCategoryLaunch = 2,
  qvActionCategoryThread = 4,
  qvActionCategoryURI = 8,
  qvActionCategoryShowHide = 16,
  qvActionCategoryOCGState = 32,
  qvActionCategoryJavaScript = 64,
  qvActionCategoryForm = 128,
  qvActionCategoryDestination = 256,
  // Sets 16 bits, more than the nine named categories, which together make 511. Compare with this
  // number only to find a host that allowed everything; test single categories with Has().
  qvActionCategoryAll = 65535,
};

enum class IqvReportViewType {
  qvReportViewPage = 0,
  qvReportViewTable = 1,
  qvReportViewPageContinuous = 2,
  qvReportViewFacingPages = 3,
  qvReportViewFacingPagesContinuous = 4,
};

// These are plain choices: qvGridViewBoth is 1, not the sum of vertical and horizontal, in
// contrast to the border enums.
enum class IqvGridViewType {
  qvGridViewNone = 0,
  qvGridViewBoth = 1,
  qvGridViewVertical = 2,
  qvGridViewHorizontal = 3,
  qvGridViewGrid = 4,
};

// Page numbers with a meaning of their own.
enum class IqvNavigateOption { PAGE_UP = -1, PAGE_DOWN = -2, PAGE_HOME = -3, PAGE_END = -4 };

// Types of the objects that hosts create and meet.
enum class IqvObjectType {
  // The numbering has gaps, such as 10 to 14 and 44, so neither a loop over the range nor a table
  // indexed by type can assume that each number is a type.
  qvObjectTypeUnknown = 0,
  qvObjectTypeLine = 1,
  qvObjectTypeFrame = 2,
  qvObjectTypeRoundFrame = 3,
  qvObjectTypeEllipse = 4,
  qvObjectTypeText = 5,
  qvObjectTypeField = 6,
  qvObjectTypePicture = 7,
  qvObjectTypePolygon = 8,
  qvObjectTypeFreehand = 9,
  qvObjectTypeSection = 15,
  qvObjectTypeTable = 16,
  qvObjectTypeExcel = 17,
  qvObjectTypeWord = 18,
  qvObjectTypeGraph = 19,
  qvObjectTypeOLE = 20,
  qvObjectTypeCheckBox = 21,
  qvObjectTypeStickyNote = 22,
  qvObjectTypeHighlight = 23,
  qvObjectTypeSelection = 24,
  qvObjectTypeGroup = 29,
  qvObjectTypeDocument = 30,
  qvObjectTypePage = 31,
  qvObjectTypeRow = 32,
  qvObjectTypeCell = 33,
  qvObjectTypeFont = 34,
  qvObjectTypePageNumbers = 35,
  qvObjectTypeArrow = 36,
  qvObjectTypeDefaultAttributes = 37,
  qvObjectTypeExternal = 38,
  qvObjectTypeSignature = 39,
  qvObjectTypeAnnotation = 40,
  qvObjectTypeLayer = 41,
  qvObjectTypeError = 42,
  qvObjectTypeAttachment = 43,
  qvObjectTypeBarcode = 45,
  // The actions take 46 to 53 without a gap, and the destination follows at 54; the bits of
  // IqvActionCategoriesConstants have the same order.
  qvObjectTypeActionGoTo = 46,
  qvObjectTypeActionLaunch = 47,
  qvObjectTypeActionThread = 48,
  qvObjectTypeActionURI = 49,
  qvObjectTypeActionHide = 50,
  qvObjectTypeActionOCGState = 51,
  qvObjectTypeActionJavaScript = 52,
  qvObjectTypeActionForm = 53,
  qvObjectTypeDestination = 54,
  qvObjectTypeInternalField = 55,
};

// Commands of the editor. An insertion tool is qvCommandToolSelect + object type; the range of
// external objects is free for hosts.
enum class IqvCommandTool {
  qvCommandToolUnknown = 0,
  // The base of the insertion tools: qvCommandToolBarcode is 53248 + 45, where 45 is
  // qvObjectTypeBarcode. A new tool of this kind gets its number from its object type.
  qvCommandToolSelect = 53248,
  qvCommandToolLine = 53249,
  qvCommandToolFrame = 53250,
  qvCommandToolRoundFrame = 53251,
  qvCommandToolEllipse = 53252,
  // Named differently from its type: 53253 - 53248 = 5, which is qvObjectTypeText.
  qvCommandToolLabel = 53253,
  qvCommandToolField = 53254,
  qvCommandToolPicture = 53255,
  qvCommandToolPolygon = 53256,
  qvCommandToolFreehand = 53257,
  qvCommandToolTable = 53264,
  qvCommandToolExcel = 53265,
  qvCommandToolWord = 53266,
  qvCommandToolGraph = 53267,
  qvCommandToolOLE = 53268,
  qvCommandToolCheckBox = 53269,
  qvCommandToolStickyNote = 53270,
  qvCommandToolHighlight = 53271,
  qvCommandToolSelection = 53272,
  qvCommandToolArrow = 53284,
  qvCommandToolBarcode = 53293,
  // From here on subtracting the base gives no object type: 53510 - 53248 = 262. Code that derives
  // a type from a command must exclude these first.
  qvCommandToolPrint = 53510,
  qvCommandToolCut = 53515,
  qvCommandToolCopy = 53516,
  qvCommandToolPaste = 53517,
  qvCommandToolUndo = 53519,
  qvCommandToolRedo = 53520,
  qvCommandToolDelete = 53537,
  qvCommandToolPageView = 53538,
  qvCommandToolNormalView = 53539,
  qvCommandToolViewGrids = 53540,
  qvCommandToolZoomIn = 53541,
  qvCommandToolZoomOut = 53542,
  qvCommandToolInsertPage = 53543,
  qvCommandToolAppendPage = 53544,
  qvCommandToolDuplicatePage = 53545,
  qvCommandToolDeletePage = 53546,
  qvCommandToolRotateLeft = 53547,
  qvCommandToolRotateRight = 53548,
  qvCommandToolBold = 53760,
  qvCommandToolItalic = 53761,
  qvCommandToolUnderline = 53762,
  qvCommandToolAlignLeft = 53763,
  qvCommandToolAlignCenter = 53764,
  qvCommandToolAlignRight = 53765,
  qvCommandToolAlignJustify = 53766,
  qvCommandToolProperties = 53767,
  qvCommandToolFont = 53768,
  qvCommandToolBringForward = 53769,
  qvCommandToolBringBackward = 53770,
  qvCommandToolPageUp = 53771,
  qvCommandToolPageDown = 53772,
  qvCommandToolPageHome = 53773,
  qvCommandToolPageEnd = 53774,
  qvCommandToolActivate = 53775,
  qvCommandToolRunDocument = 53776,
  qvCommandToolDesignMode = 53777,
  qvCommandToolPageProperties = 53778,
  qvCommandToolDocumentProperties = 53779,
  // The list is not in numeric order here: 53788 and 53789 stand before 53780. Look through the
  // whole list before giving a number to a new command.
  qvCommandToolAnnotationMode = 53788,
  qvCommandToolPanningMode = 53789,
  qvCommandToolAlignLeftEdges = 53780,
  qvCommandToolAlignRightEdges = 53781,
  qvCommandToolAlignTopEdges = 53782,
  qvCommandToolAlignBottomEdges = 53783,
  qvCommandToolAlignHorizontalCenters = 53784,
  qvCommandToolAlignVerticalCenters = 53785,
  qvCommandToolMakeSameWidths = 53786,
  qvCommandToolMakeSameHeights = 53787,
  qvCommandToolConvToTable = 54015,
  qvCommandToolGridSpacing = 53808,
  qvCommandToolMergeCells = 54016,
  qvCommandToolSplitCells = 54017,
  qvCommandToolInsertColumn = 54018,
  qvCommandToolRemoveColumn = 54019,
  qvCommandToolInsertRow = 54020,
  qvCommandToolRemoveRow = 54021,
  qvCommandToolSearch = 54048,
  qvCommandToolReplace = 54049,
  // The two bounds lie 100 apart. A command of the editor must not get a number between them, or
  // it could collide with one that a host has chosen.
  qvCommandToolExternalObjectLower = 54064,
  qvCommandToolExternalObjectUpper = 54164,
  qvCommandToolZoomGlass = 54176,
};

// Options that can stand side by side: a | b, a & b, ~a.
template <class E>
inline constexpr bool qvIsFlagSet = false;
// Marking an enum here is what gives it the operators and Has(). The mark has to come before the
// first use of the enum with them, and an enum without it fails to compile with |, as an enum
// class has no operators of its own for bits.
template <>
inline constexpr bool qvIsFlagSet<IqvActionCategoriesConstants> = true;
template <>
inline constexpr bool qvIsFlagSet<IqvCommandToolStatus> = true;
template <>
inline constexpr bool qvIsFlagSet<IqvExcelExportOption> = true;
template <>
inline constexpr bool qvIsFlagSet<IqvGetRectObjectsConstants> = true;
template <>
inline constexpr bool qvIsFlagSet<IqvHideAnnotations> = true;
template <>
inline constexpr bool qvIsFlagSet<IqvHtml5ExportOptions> = true;
template <>
inline constexpr bool qvIsFlagSet<IqvHtmlExportOption> = true;
template <>
inline constexpr bool qvIsFlagSet<IqvPermissions> = true;
// Marked although qvMoveto is made of two other members' bits, so Has() alone does not tell the
// steps apart.
template <>
inline constexpr bool qvIsFlagSet<IqvPolyOps> = true;
template <>
inline constexpr bool qvIsFlagSet<IqvRedactOptions> = true;
template <>
inline constexpr bool qvIsFlagSet<IqvScaleType> = true;
template <>
inline constexpr bool qvIsFlagSet<qvRefreshEventReasons> = true;

// The constraint keeps this template away from other types in the namespace. The result may be a
// number that no member names, such as 5 for print preview flags joined otherwise; that is valid,
// since an enum class has a fixed underlying type.
template <class E>
requires qvIsFlagSet<E>
constexpr E operator|(E a, E b) {
  return E(std::underlying_type_t<E>(a) | std::underlying_type_t<E>(b));
}
// Gives a set, not a truth value, and an enum class does not turn into bool by itself; conditions
// use Has() instead.
template <class E>
requires qvIsFlagSet<E>
constexpr E operator&(E a, E b) {
  return E(std::underlying_type_t<E>(a) & std::underlying_type_t<E>(b));
}
// Flips all bits of the underlying int, including those without a name: ~qvScaleBoth is -4. It is
// meant as a mask for &, to take options out of a set.
template <class E>
requires qvIsFlagSet<E>
constexpr E operator~(E a) {
  return E(~std::underlying_type_t<E>(a));
}
// True only when all bits of the flag are set: a set of 1 does not have 3. A flag of 0 is
// contained in whatever set, so members with the value 0 need ==.
template <class E>
requires qvIsFlagSet<E>
constexpr bool Has(E set, E flag) {
  return (set & flag) == flag;
}

// The error that the host API throws. Visible, so that a host can catch what the library threw.
class __attribute__((visibility("default"))) IqvException : public std::runtime_error {
 public:
  // These texts are string literals and go to the constructor for messages, not to the one for
  // ids, because a pointer does not convert to int.
  static constexpr const char* AccessDenied = "Access denied";
  static constexpr const char* InvalidObject = "Invalid object";
  static constexpr const char* OutOfRange = "Value out of range";

  // The base class keeps its own copy of the message, so the argument may be a temporary.
  explicit IqvException(const std::string& message) : std::runtime_error(message) {}
  // For hosts: with one of the library's texts (managed/exceptions.cpp); "" for an unknown id.
  explicit IqvException(int id);

  // Returns a copy, which stays valid after the exception is gone, unlike the pointer from what().
  std::string Message() const { return what(); }
};

// What an event tells its handlers stands in these classes of the host API.
// Whoever raises an event: a document, a view or a bar.
class IqvEventSender;
// Declarations suffice here because the handler types below take the arguments by reference and
// the sender by pointer. Code that reads the arguments needs the full class. The references are
// not const, so a handler can also write to what it is given.
class EventArgs;
class IqvEventArgs;
class IqvEventArgsEvaluateExpression;
class IqvEventArgsProcessingProgress;
class IqvKeyboardEventArgs;
class IqvAlertEventArgs;
class IqvEmailEventArgs;
class IqvChooseFileDialogEventArgs;
class IqvJSConsolePrintLnEventArgs;
class IqvEventArgsPDFAction;
class IqvObjectAttributeChangedEventArgs;

// Handlers of the events; those that answer a number decide what the engine does next.
using OnClickEventDelegate = std::function<void(IqvEventSender* sender, EventArgs& arguments)>;
using OnChangeEventDelegate = std::function<int(IqvEventSender* sender, EventArgs& arguments)>;
using OnZoomFactorDelegate = std::function<void(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnRefreshLowerRulersDelegate =
    std::function<void(IqvEventSender* sender, EventArgs& arguments)>;
using OnRefreshDelegate = std::function<void(IqvEventSender* sender, EventArgs& arguments)>;
using OnFireRefreshDelegate = std::function<void(IqvEventSender* sender, EventArgs& arguments)>;
using OnFireSelectedObjectChangeDelegate =
    std::function<void(IqvEventSender* sender, EventArgs& arguments)>;
using OnFireClickHyperlinkDelegate =
    std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireBeforeDeleteDelegate = std::function<int(IqvEventSender* sender, EventArgs& arguments)>;
using OnFireContextSensitiveMenuDelegate =
    std::function<int(IqvEventSender* sender, EventArgs& arguments)>;
using OnFireContextSensitiveMenu2Delegate =
    std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnScrollWindowDelegate = std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireSavePageDelegate = std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFirePrintPageDelegate = std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireSelectedObjectChange2Delegate =
    std::function<void(IqvEventSender* sender, EventArgs& arguments)>;
using OnFireLoadPageDelegate = std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireMouseDownDelegate = std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireMouseUpDelegate = std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireMouseMoveDelegate = std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireMouseRightButtonDownDelegate =
    std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireActivateObjectDelegate =
    std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireObjectTextChangeDelegate =
    std::function<void(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireNewObjectDelegate = std::function<int(IqvEventSender* sender, IqvEventArgs& arguments)>;
using OnFireEvaluateExpressionDelegate =
    std::function<int(IqvEventSender* sender, IqvEventArgsEvaluateExpression& arguments)>;
using OnFireProcessingProgressDelegate =
    std::function<int(IqvEventSender* sender, IqvEventArgsProcessingProgress& arguments)>;
using OnFireKeyDownDelegate =
    std::function<int(IqvEventSender* sender, IqvKeyboardEventArgs& arguments)>;
using OnFireKeyUpDelegate =
    std::function<int(IqvEventSender* sender, IqvKeyboardEventArgs& arguments)>;
using OnFireAlertDelegate =
    std::function<int(IqvEventSender* sender, IqvAlertEventArgs& arguments)>;
using OnFireSendEmailDelegate =
    std::function<int(IqvEventSender* sender, IqvEmailEventArgs& arguments)>;
using OnFireChooseFileDialogDelegate =
    std::function<int(IqvEventSender* sender, IqvChooseFileDialogEventArgs& arguments)>;
using OnFireJSConsolePrintLnDelegate =
    std::function<int(IqvEventSender* sender, IqvJSConsolePrintLnEventArgs& arguments)>;
using OnFirePDFActionDelegate =
    std::function<int(IqvEventSender* sender, IqvEventArgsPDFAction& arguments)>;
using OnFireObjectAttributeChangedDelegate =
    std::function<int(IqvEventSender* sender, IqvObjectAttributeChangedEventArgs& arguments)>;

}  // namespace Varkel::Folvane
