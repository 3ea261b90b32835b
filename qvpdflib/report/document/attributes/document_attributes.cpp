// The attributes of documents. Those that the engine itself works with have their members; the
// others are kept here for whoever asks, in the document or, where one value counts for all
// documents, in the engine's state.
#include <algorithm>
#include <mutex>

#include "core/text/dates.h"
#include "pdf/document/metadata/metadata.h"
#include "platform/system/settings.h"
#include "report/document/actions/document_actions.h"
#include "report/document/attributes/file_attributes.h"
#include "report/document/engine_state.h"
#include "report/document/files/attachment.h"
#include "report/document/host/document_services.h"
#include "report/document/report_doc.h"
#include "report/document/report_font.h"
#include "report/layers/document_layers.h"
#include "report/model/attributes/row_makers.h"
#include "report/model/factory.h"
#include "report/model/object_rows.h"
#include "report/objects/page_numbers.h"
#include "report/pages/report_page.h"

namespace {

// Several names can lead to one value.
std::uint16_t StoredId(std::uint16_t id) {
  constexpr std::uint16_t interpolation = 921, interpolation_with_blank = 321;
  constexpr std::uint16_t renderer = 314, use_gdi_plus = 214;
  return id == interpolation_with_blank ? interpolation : id == use_gdi_plus ? renderer : id;
}

using Settings = std::map<std::uint16_t, AttributeValue>;

AttributeValue Find(const Settings& settings, const Attribute& row) {
  const auto found = settings.find(StoredId(row.Id));
  return found == settings.end() ? qvDefaultValue(row) : found->second;
}

std::mutex settings_of_all_documents;

constexpr AttributeAccess stored{
    [](const qvObject& object, const Attribute& row) {
      if (!row.Is(AttributeIsGlobal))
        return Find(static_cast<const qvReportDoc&>(object).GetSettings(), row);
      const std::lock_guard lock(settings_of_all_documents);
      return Find(qvEngineState().document_settings, row);
    },
    [](qvObject& object, const Attribute& row, AttributeValue&& value) {
      if (!row.Is(AttributeIsGlobal)) {
        static_cast<qvReportDoc&>(object).GetSettings()[StoredId(row.Id)] = std::move(value);
        return;
      }
      const std::lock_guard lock(settings_of_all_documents);
      qvEngineState().document_settings[StoredId(row.Id)] = std::move(value);
    },
    nullptr};

using File = qvFileAttributes;

template <auto Get, auto Set = nullptr>
constexpr AttributeAccess InFile() {
  return qvAccess<qvReportDoc>(
      [](const qvReportDoc& document) { return Get(const_cast<qvReportDoc&>(document)); },
      []([[maybe_unused]] qvReportDoc& document, [[maybe_unused]] AttributeValue&& value) {
        if constexpr (!std::is_null_pointer_v<decltype(Set)>) Set(document, value);
      });
}

// Where fonts find the maps that documents only name.
constexpr std::uint16_t cmap_location = 205;
constexpr AttributeAccess cmap_place{
    stored.get,
    [](qvObject& object, const Attribute& row, AttributeValue&& value) {
      qvOverrideSetting("Fonts", row.Id == cmap_location ? "CMapFolder" : "CMapAddress",
                        value.ToString().ToUTF8());
      stored.set(object, row, std::move(value));
    },
    nullptr};

// ---- Values with members of their own ----

constexpr AttributeAccess state =
    qvAccess<qvReportDoc>([](const qvReportDoc& document) { return document.GetChosenState(); });
constexpr AttributeAccess page_count = qvAccess<qvReportDoc>(
    [](const qvReportDoc& document) { return static_cast<std::int32_t>(document.GetPageCount()); });
constexpr AttributeAccess current_page = qvAccess<qvReportDoc>([](const qvReportDoc& document) {
  return document.HasPdf() ? static_cast<std::int32_t>(document.Pdf().GetCurrentPageIndex()) : 0;
});
constexpr AttributeAccess pages = qvAccess<qvReportDoc>([](const qvReportDoc& document) {
  AttributeValue::Objects all;
  for (std::size_t i = 0; i < document.GetPageCount(); ++i) {
    all.emplace_back(const_cast<qvReportDoc&>(document).GetPage(i));
  }
  return all;
});
constexpr AttributeAccess form_fields = qvAccess<qvReportDoc>(
    [](const qvReportDoc& document) { return const_cast<qvReportDoc&>(document).GetFormFields(); });
constexpr AttributeAccess xfa = qvAccess<qvReportDoc>(
    [](const qvReportDoc& document) { return const_cast<qvReportDoc&>(document).GetXFA(); });
constexpr AttributeAccess calculation_order = qvAccess<qvReportDoc>(
    [](const qvReportDoc& document) {
      return const_cast<qvReportDoc&>(document).GetCalculationOrder();
    },
    [](qvReportDoc& document, AttributeValue&& value) {
      document.SetCalculationOrder(value.Take<AttributeValue::Strings>());
    });
constexpr AttributeAccess attachments = qvAccess<qvReportDoc>([](const qvReportDoc& document) {
  return qvReportAttachment::List(const_cast<qvReportDoc&>(document));
});
constexpr AttributeAccess errors =
    qvAccess<qvReportDoc>([](const qvReportDoc& document) { return document.GetErrors(); });
constexpr AttributeAccess layers = qvAccess<qvReportDoc>([](const qvReportDoc& document) {
  return const_cast<qvReportDoc&>(document).GetLayers().ListLayers();
});
constexpr AttributeAccess layer_configurations =
    qvAccess<qvReportDoc>([](const qvReportDoc& document) {
      return const_cast<qvReportDoc&>(document).GetLayers().ListConfigurations();
    });
constexpr AttributeAccess fonts = qvAccess<qvReportDoc>([](const qvReportDoc& document) {
  return qvReportFont::List(const_cast<qvReportDoc&>(document));
});
constexpr AttributeAccess page_numbers = qvAccess<qvReportDoc>(
    [](const qvReportDoc& document) {
      return qvRef<qvObject>(&const_cast<qvReportDoc&>(document).GetPageNumbers());
    },
    [](qvReportDoc& document, AttributeValue&& value) {
      document.SetPageNumbers(value.Take<qvRef<qvObject>>());
    });
constexpr AttributeAccess allowed_actions = qvAccess<qvReportDoc>(
    [](const qvReportDoc& document) { return document.GetAllowedActions(); },
    [](qvReportDoc& document, AttributeValue&& value) {
      document.SetAllowedActions(qvReportDoc::ActionCategories(value.ToInteger()));
    });
constexpr AttributeAccess raises_events = qvAccess<qvReportDoc>(
    [](const qvReportDoc& document) { return document.RaisesAttributeEvents(); },
    [](qvReportDoc& document, AttributeValue&& value) {
      document.SetRaisesAttributeEvents(value.ToInteger() != 0);
    });

template <auto Member>
constexpr AttributeAccess Engine() {
  return qvAccess<qvReportDoc>(
      [](const qvReportDoc&) { return static_cast<bool>(qvEngineState().*Member); },
      [](qvReportDoc&, AttributeValue&& value) {
        qvEngineState().*Member = value.ToInteger() != 0;
      });
}

// Of selected text, and of what a search has found.
constexpr AttributeAccess selection_color{
    stored.get,
    [](qvObject& object, const Attribute& row, AttributeValue&& value) {
      qvEngineState().selection_color = static_cast<std::uint32_t>(value.ToInteger());
      stored.set(object, row, std::move(value));
    },
    nullptr};

// Kept by the document, but the last one that was set counts for all texts.
constexpr AttributeAccess minimum_fit_size{
    stored.get,
    [](qvObject& object, const Attribute& row, AttributeValue&& value) {
      qvEngineState().minimum_fit_size = value.ToFloat();
      stored.set(object, row, std::move(value));
    },
    nullptr};

// What the file says about the document. The names of the programs are ours until it does.
template <auto Member>
constexpr AttributeAccess Info() {
  return {[](const qvObject& object, const Attribute& row) -> AttributeValue {
            auto& pdf = static_cast<const qvReportDoc&>(object).Pdf();
            const qvString text = qvGetInfoText(pdf, Member);
            return text.IsEmpty() ? qvDefaultValue(row) : AttributeValue(text);
          },
          [](qvObject& object, const Attribute&, AttributeValue&& value) {
            auto& pdf = static_cast<qvReportDoc&>(object).Pdf();
            qvSetInfoText(pdf, Member, value.ToString());
          },
          nullptr};
}

// As files write them; empty for none. Each save sets the date of the last change.
template <auto Member>
constexpr AttributeAccess Date() {
  return qvAccess<qvReportDoc>(
      [](const qvReportDoc& document) {
        const auto* const info = dynamic_cast<qvPDFDocInfo*>(&document.Pdf().GetInfo());
        const std::int64_t moment = info ? info->*Member : 0;
        return moment == 0 ? qvString() : qvString::FromBytes(qvFormatPDFDate(moment));
      },
      [](qvReportDoc& document, AttributeValue&& value) {
        auto* const info = dynamic_cast<qvPDFDocInfo*>(&document.Pdf().GetInfo());
        if (info) info->*Member = qvParsePDFDate(value.ToString().ToUTF8());
      });
}

template <std::size_t Index>
constexpr AttributeAccess Action() {
  return qvAccessReference<qvReportDoc>(
      [](qvReportDoc& document, bool) { return &document.GetActions().GetActionReference(Index); });
}

// ---- Rows ----

using Type = AttributeType;

struct Row : Attribute {
  constexpr Row(int id, char category, std::u16string_view name, AttributeType type,
                AttributeDefault usual, std::uint32_t options, std::u16string_view values = {},
                std::u16string_view help = {})
      : Attribute{.Id = static_cast<std::uint16_t>(id),
                  .Category = category,
                  .Name = name,
                  .Type = type,
                  .Default = usual,
                  .Options = options,
                  .HelpString = help,
                  .Values = values,
                  .Access = stored} {}
};

constexpr Attribute At(const AttributeAccess& access, Row row) {
  row.Access = access;
  return row;
}

// clang-format off
constexpr Attribute rows[] = {
    At(qvObjectRows::Name.Access, {65535, 0, u"Name", Type::String, {}, 0x3}),
    Row{1, 0, u"HeaderHeight", Type::Int32, 0, 0},
    Row{2, 0, u"FooterHeight", Type::Int32, 0, 0},
    Row{3, 0, u"Editable", Type::Boolean, 1, 0x1},
    Row{23, '*', u"DefaultFont", Type::Font, u"Times New Roman,12,400,0,0,0,0", 0, {}, u"Of texts and cells without one of their own"},
    Row{24, '*', u"DefaultTitleFont", Type::Font, u"Times New Roman,9,700,0,0,0,0", 0x1, {}, u"Of titles without one of their own"},
    Row{4, '*', u"EditBackColor", Type::Color, -1, 0x8c},
    At(selection_color, {5, '*', u"EditBackColor2", Type::Color, 0, 0x8d}),
    Row{6, 0, u"ReadOnly", Type::Boolean, 0, 0, {}, u"Users can change nothing"},
    Row{7, 0, u"ToolTips", Type::Boolean, 1, 0x1, {}, u"The view shows where links lead, and what fields ask for"},
    Row{8, 0, u"CellWidth", Type::Int32, 1000, 0x1, {}, u"Of new columns in twips"},
    Row{9, 0, u"RowHeight", Type::Int32, 200, 0x1, {}, u"Of new rows in twips"},
    Row{10, 0, u"ForeColor", Type::Color, 0, 0},
    Row{11, 0, u"BackColor", Type::Color, 16777215, 0x1},
    Row{12, 0, u"TextColor", Type::Color, 0, 0},
    Row{13, 0, u"SizeableCells", Type::Boolean, 1, 0x1},
    Row{14, 0, u"SizeableRows", Type::Boolean, 1, 0x1},
    Row{15, 0, u"HorzAlign", Type::Enum, 1, 0x1, u"/1Left/2Center/3Right/4Justify"},
    Row{16, 0, u"VertAlign", Type::Enum, 1, 0x1, u"/1Top/2Center/3Bottom"},
    At(state, {17, 'A', u"ReportState", Type::Enum, 0, 0x3, u"/0Run/1Design/2Loading/3PrintPreview/4Annotate"}),
    Row{18, 0, u"MinimumGap", Type::Int32, 30, 0x1, {}, u"Minimum gap around page"},
    Row{19, 0, u"DefaultFormat", Type::Format, {}, 0x2},
    Row{20, 0, u"DataSource", Type::String, {}, 0},
    Row{21, 0, u"DataTableOrView", Type::String, {}, 0},
    Row{22, 'A', u"FileSaveOption", Type::Enum, 1, 0x4, u"/0View and design/1View only/2Design only/3PDF-A1b Acrobat 7/4PDF-A1b", u"What saves write that are told nothing else"},
    At(InFile<File::GetDuplex, File::SetDuplex>(), {25, 'A', u"DuplexPrinting", Type::Enum, 0, 0x4, u"/0Printer default/1No duplex/2Vertical duplex/3Horizontal duplex"}),
    At(Info<&qvPDFDocInfo::Title>(), {26, 'X', u"Title", Type::QVString, {}, 0}),
    At(Info<&qvPDFDocInfo::Subject>(), {27, 'X', u"Subject", Type::QVString, {}, 0}),
    At(Info<&qvPDFDocInfo::Author>(), {29, 'X', u"Author", Type::QVString, {}, 0}),
    At(Info<&qvPDFDocInfo::Keywords>(), {30, 'X', u"Keywords", Type::QVString, {}, 0}),
    At(Info<&qvPDFDocInfo::Creator>(), {31, 'A', u"Creator", Type::QVString, u"Varkel Folvane", 0}),
    Row{33, 'A', u"DestinationFile", Type::File, {}, 0x1, u"*.*", u"Print jobs become this PDF file"},
    At(Info<&qvPDFDocInfo::Producer>(), {38, 'A', u"Producer", Type::QVString, u"Varkel Folvane 6.0.2.9", 0x2, {}, u"Document creator"}),
    Row{34, '*', u"ZoomFactor", Type::Int32, 140, 0, {}, u"Default Zoom Factor"},
    Row{35, '*', u"ScaleToWindow", Type::Enum, 0, 0, u"/0None/1Horizontal/2Vertical/3Both"},
    Row{36, '*', u"ScaleToPrinter", Type::Enum, 0, 0, u"/0None/1Horizontal/2Vertical/3Both"},
    At(InFile<File::GetRotation>(), {37, '*', u"Rotate", Type::Enum, 0, 0x7, u"/0None/90 90 degrees"}),
    At(qvObjectRows::ObjectType.Access, {65527, 0, u"ObjectType", Type::Enum, 30, 0xb}),
    At(page_count, {39, 0, u"PageCount", Type::Int32, 0, 0xe}),
    At(current_page, {40, 0, u"CurrentPage", Type::Int32, 0, 0xe}),
    At(pages, {44, 0, u"Pages", Type::ObjArray, {}, 0x4f}),
    At(fonts, {45, 0, u"Fonts", Type::ObjArray, {}, 0x9}),
    Row{46, 'A', u"MeasurementUnit", Type::Int16, 0, 0x8d},
    At(page_numbers, {47, 0, u"PageNumbers", Type::Object, 35, 0x1, {}, u"qvPageNumbers object"}),
    Row{48, 0, u"TraySelection", Type::Int32, 0, 0, {}, u"Above 0, \"FormToBinMap\" chooses the tray"},
    Row{49, 0, u"FormToBinMap", Type::String, {}, 0, {}, u"(Name of a printer), then paper and tray by their numbers: (Office) 1 2 9 261"},
    At(InFile<File::GetPrintSequence, File::SetPrintSequence>(), {50, 0, u"PrintSequence", Type::Array, {}, 0x1, {}, u"Sequence of pages to print or preview"}),
    Row{51, 'A', u"ShowObjectsBorders", Type::Enum, 0, 0, u"/0None/1Template Document/2Main Document/3Both"},
    Row{52, 'A', u"LockLastSelectedTool", Type::Boolean, 1, 0x8c},
    Row{53, 0, u"ActivateObjects", Type::Boolean, 0, 0, {}, u"Also figures are activated as soon as they are drawn"},
    Row{54, 0, u"PrinterName", Type::NarrowString, {}, 0x1, {}, u"Empty for the default printer"},
    At(InFile<File::GetDevMode, File::SetDevMode>(), {55, 0, u"PrinterDevMode", Type::Data, {}, 0x1}),
    Row{56, 0, u"IgnoreTransparencies", Type::Boolean, 0, 0, {}, u"All is drawn opaque"},
    Row{57, 0, u"PrintAsImage", Type::Boolean, 0, 0, {}, u"Printers get pictures of the pages"},
    At(InFile<File::GetOwnerPassword, File::SetOwnerPassword>(), {58, 0, u"OwnerPassword", Type::NarrowString, {}, 0x9, {}, u"Of the files that are saved from now on; it permits all"}),
    At(InFile<File::GetUserPassword, File::SetUserPassword>(), {59, 0, u"UserPassword", Type::NarrowString, {}, 0x9, {}, u"Of the files that are saved from now on"}),
    At(InFile<File::GetPermissions>(), {60, 0, u"Permissions", Type::Int32, -64, 0x3, {}, u"What the user's password permits: the sum of 4 print, 8 change, 16 copy, 32 annotate"}),
    At(InFile<File::GetKeyLength>(), {61, 0, u"Security", Type::Int16, 0, 0x3, {}, u"Bits of the key; 0 without encryption"}),
    Row{62, 0, u"HideAnnotations", Type::Int32, 0, 0, {}, u"The sum of 1 in Run, 2 in Design, 8 in PrintPreview, 16 in Annotate; 255 always"},
    Row{63, 'A', u"ClipToBoundaries", Type::Boolean, 1, 0, {}, u"Nothing shows beyond the edges of a page"},
    Row{64, 'A', u"AutoTabOrder", Type::Enum, 0, 0x1, u"/0None/1Horizontal/2Vertical"},
    Row{65, 'A', u"CheckBoxSize", Type::Int32, -1, 0x1},
    At(Engine<&EngineState::use_system_fonts>(), {66, 'A', u"UseSystemFonts", Type::Boolean, 0, 0x8c}),
    Row{166, 'A', u"PagesInCache", Type::Int32, 0, 0x8c},
    Row{67, 0, u"DefaultFontApplyToAll", Type::Boolean, 0, 0},
    Row{68, 0, u"XPagesPerSheet", Type::Int32, 1, 0, {}, u"How many pages a printed sheet has side by side"},
    Row{69, 0, u"YPagesPerSheet", Type::Int32, 1, 0, {}, u"How many pages a printed sheet has below each other"},
    Row{70, 0, u"InterPageXGap", Type::Int32, 300, 0x1, {}, u"Between pages on one sheet, in twips"},
    Row{71, 0, u"InterPageYGap", Type::Int32, 300, 0x1, {}, u"Between pages on one sheet, in twips"},
    Row{80, 0, u"GetPagePtrNoReadContents", Type::Boolean, 0, 0},
    Row{81, 'A', u"ShowObjectsBorderMarker", Type::Boolean, 0, 0x8c},
    Row{82, 'A', u"AlwaysConfirmAttributeChanges", Type::Boolean, 1, 0x8c},
    At(InFile<File::GetMediaMap, File::SetMediaMap>(), {83, 0, u"MediaMap", Type::String, {}, 0}),
    At(InFile<File::GetVersion, File::SetVersion>(), {84, 0, u"PdfVersion", Type::NarrowString, {}, 0x5}),
    At(InFile<File::GetMetadataMode, File::SetMetadataMode>(), {85, 0, u"Metadata", Type::Enum, 0, 0x5, u"/0None/1XMP/2External/3PDFA/4PDFA_7/5PDF14/6PDFUA", u"What metadata saved files have"}),
    At(InFile<File::GetMetadata, File::SetMetadata>(), {86, 0, u"MetadataStream", Type::QVString, {}, 0, {}, u"XMP, as XML"}),
    Row{87, 0, u"Log", Type::QVString, {}, 0, {}, u"What saves, signatures and exports have to say"},
    Row{88, 0, u"OptimizationLevel", Type::Int32, 0, 0xf},
    Row{89, 0, u"PrintJobID", Type::Int32, 0, 0xf},
    Row{90, 0, u"PrintMultipleSheets", Type::Boolean, 0, 0, {}, u"A page that is larger than the paper takes several sheets"},
    Row{91, 0, u"AutoAdjustFontSize", Type::Boolean, 0, 0, {}, u"Texts get smaller until they fit into their boxes"},
    Row{92, 'A', u"UnicodeFonts", Type::Boolean, 0, 0x8c},
    Row{93, 0, u"ExtraXMPMetadata", Type::QVString, {}, 0, {}, u"XMP that saves add to their own"},
    Row{94, 0, u"PageSequence", Type::Array, {}, 0, {}, u"Numbers of the pages that saves and exports take; empty for all"},
    At(layers, {95, 0, u"Layers", Type::ObjArray, {}, 0x4e}),
    At(layer_configurations, {96, 0, u"LayerConfigs", Type::ObjArray, {}, 0x4e}),
    Row{200, 0, u"ClearImagesAfterSavePage", Type::Boolean, 0, 0},
    Row{201, 'A', u"ImageOptimization", Type::Boolean, 1, 0x8d},
    Row{65523, 0, u"XAML", Type::Data, {}, 0x1},
    Row{202, 'A', u"DeleteBookmarksOfDeletedPages", Type::Boolean, 0, 0x8, {}, u"Also those with others below them"},
    At(errors, {203, 0, u"Errors", Type::ObjArray, {}, 0x9, {}, u"What was wrong in the file, as far as it has been read"}),
    Row{204, 'A', u"TextAntiAliasing", Type::Int16, 0, 0x8d},
    At(cmap_place, {205, 'A', u"CMapLocation", Type::QVString, {}, 0x8d}),
    Row{206, 0, u"StitchPagesInContinuousPageMode", Type::Boolean, 0, 0, {}, u"No gaps between the pages of the view"},
    Row{207, 'A', u"IgnoreDesignInformationOnOpen", Type::Boolean, 1, 0x8d, {}, u"Tables, formulas and the names of objects don't come back from files"},
    At(cmap_place, {208, 'A', u"CMapWebLocation", Type::QVString, {}, 0x8d}),
    At(attachments, {209, 0, u"Attachments", Type::ObjArray, {}, 0x9}),
    Row{210, 'A', u"SetMostlyVisiblePageAsCurrentPage", Type::Boolean, 1, 0},
    Row{211, 0, u"NoResourceOptimization", Type::Boolean, 0, 0},
    At(minimum_fit_size, {212, 'A', u"AutoAdjustFontMinimumSize", Type::Single, 9, 0, {}, u"How small \"AutoAdjustFontSize\" may make them, in points"}),
    Row{213, 0, u"UseDeferredPageLoading", Type::Boolean, 0, 0},
    Row{214, 'A', u"UseGdiPlus", Type::Enum, 1, 0x8c, u"/0GDI/1GDI+/2DirectX"},
    Row{215, 'A', u"DrawAsImage", Type::Boolean, 0, 0x8c},
    At(InFile<File::GetPageSequence, File::SetPageSequence>(), {216, 'A', u"PageSequenceStr", Type::NarrowString, {}, 0x108, {}, u"\"PageSequence\" as a text: 1,3-5"}),
    Row{217, 'A', u"OpenOtherThanPDF", Type::Boolean, 1, 0x8d, {}, u"Also opens PostScript, RTF and pictures"},
    Row{218, 'A', u"DefaultImageCompression", Type::Enum, 0, 0x8c, u"/0Document default/1 256 Color Compression/2JPeg Low/7JPeg Medium/9JPeg High/10CCITT Fax/13JBIG2 Arithmetic/14JBIG2 Huffman"},
    At(Engine<&EngineState::keep_original_colors>(), {219, 'A', u"KeepOriginalColors", Type::Boolean, 1, 0x8d}),
    Row{300, 'A', u"SearchIndexes", Type::StringArray, {}, 0xc},
    Row{301, 'A', u"SaveJBIG2", Type::Boolean, 1, 0x8c},
    Row{302, 'A', u"IgnoreStructElements", Type::Boolean, 0, 0x8c},
    Row{303, 'A', u"ObfuscateFonts", Type::Boolean, 0, 0x8c},
    Row{304, 'A', u"OCRDataFilesLocation", Type::String, {}, 0x8c},
    Row{305, 'A', u"SetFocus_M", Type::Boolean, 1, 0x8d},
    Row{306, 0, u"SaveDuplicateResources", Type::Boolean, 0, 0},
    Row{307, 'A', u"PageContentCompression", Type::Boolean, 1, 0x9},
    Row{308, 0, u"Linearized", Type::Boolean, 0, 0, {}, u"Saved files show their first page while the rest is on its way"},
    Row{309, 0, u"OptimizeParams", Type::QVString, {}, 0},
    Row{310, 0, u"AutoPrint", Type::Boolean, 0, 0},
    Row{311, 'A', u"AppendMergeOptions", Type::Int32, 5, 0x408},
    Row{312, 'A', u"ForceNewNameWhenConflicting", Type::Boolean, 1, 0x8c, {}, u"A new object whose name is taken gets another; else it isn't made"},
    Row{313, 'A', u"UseCropBoxWhenExporting", Type::Boolean, 0, 0x8c},
    Row{314, 'A', u"ScreenRenderer", Type::Enum, 1, 0x8c, u"/0GDI/1GDI+/2DirectX"},
    Row{315, 'A', u"PatternFillAntiAliasing", Type::Boolean, 0, 0x8c},
    Row{316, 'A', u"PrintTransparenciesAsPNG", Type::Boolean, 0, 0x8c},
    Row{317, 'A', u"RasterizedAreaInterpolationMode", Type::Int32, 0, 0x8c},
    Row{320, 'A', u"ZoomWithCtrlPlusMinusZero", Type::Boolean, 0, 0x8c},
    Row{321, 'A', u"BlackAndWhiteImageInterpolation ", Type::Int32, 1, 0xc},
    Row{921, 'A', u"BlackAndWhiteImageInterpolation", Type::Int32, 1, 0xc},
    Row{322, 0, u"ReplaceNonSystemFontsWhenOptimizing", Type::Boolean, 0, 0},
    Row{323, 'A', u"ScrollThroughPages", Type::Boolean, 1, 0x8c},
    At(InFile<File::GetPageLayout, File::SetPageLayout>(), {324, 'A', u"PageLayout", Type::Enum, 0, 0x4, u"/1SinglePage/2OneColumn/3TwoColumnLeft/4TwoColumnRight/5TwoPageLeft/6TwoPageRight"}),
    At(InFile<File::GetPageMode, File::SetPageMode>(), {325, 'A', u"PageMode", Type::Enum, 0, 0x4, u"/1UseNone/2UseOutlines/3UseThumbs/4FullScreen/5UseOC/6UseAttachments"}),
    At(xfa, {326, 'A', u"XFADump", Type::QVString, {}, 0xe}),
    At(calculation_order, {327, 'A', u"CalculationOrder", Type::StringArray, {}, 0xc, {}, u"Names of the fields that are worked out, the first one first"}),
    Row{328, 'A', u"PDFALevel", Type::Enum, 0, 0, u"/0None/1PDFA-1/3PDFA-3", u"The part of the standard that a save with qvFileSavePDFA keeps; only 3 has attachments"},
    Row{329, 'A', u"PDFAConformance", Type::Enum, 0, 0, u"/0None/65PDFA-Na/66PDFA-Nb/85PDFA-Nu"},
    Row{330, 'A', u"SpoolerFontManagement", Type::Int32, 0, 0x8c},
    Row{331, 'A', u"IgnoreAnnotationsPrintFlag", Type::Boolean, 0, 0x8c},
    Row{400, 0, u"DrawObjectSizingGrips", Type::Boolean, 1, 0x9},
    Row{401, 'A', u"OCRDataFilesLocation305", Type::String, {}, 0x8c},
    Row{402, 'A', u"OCRWithTesseract305", Type::Boolean, 0, 0x8c},
    Row{403, 'A', u"OCRMissingLangFilesAction", Type::Enum, 0, 0x8c, u"/0None/1Download manually/2Download with Varkel OCR data downloader"},
    Row{404, 'A', u"OCRLanguage", Type::String, {}, 0x8c, {}, u"Of the words to recognise: eng, or eng+deu"},
    Row{405, 'A', u"OCRDataDownloadURI", Type::String, {}, 0x8c},
    Row{406, 'A', u"OCRDataDownloadURI305", Type::String, {}, 0x8c},
    At(InFile<File::GetLanguage, File::SetLanguage>(), {407, 0, u"DocumentLanguage", Type::QVString, {}, 0, {}, u"Such as en-GB"}),
    At(InFile<File::GetViewerPreferences, File::SetViewerPreferences>(), {408, 0, u"ViewerPreferences", Type::QVString, {}, 0, {}, u"As in the file: /HideToolbar true /DisplayDocTitle true"}),
    Row{409, 'A', u"PageBackDropLevel", Type::Enum, 3, 0x8c, u"/0None/1Only for pages containing elements with blending/2Transparency groups/3Soft mask/4All pages"},
    Row{410, 'A', u"CertificationContext", Type::Data, {}, 0x8d, {}, u"What qvFolvaneLib::MakeCertificationContext gives"},
    At(Action<0>(), {65414, 'N', u"WillClose", Type::Object, 0, 0x200}),
    At(Action<1>(), {65413, 'N', u"WillSave", Type::Object, 0, 0x200}),
    At(Action<2>(), {65412, 'N', u"DidSave", Type::Object, 0, 0x200}),
    At(Action<3>(), {65411, 'N', u"WillPrint", Type::Object, 0, 0x200}),
    At(Action<4>(), {65410, 'N', u"DidPrint", Type::Object, 0, 0x200}),
    At(Action<5>(), {65409, 'N', u"OpenAction", Type::Object, 0, 0x200}),
    At(Action<6>(), {65408, 'N', u"NamesJavascript", Type::Object, 0, 0x200}),
    At(form_fields, {2002, 0, u"FormFields", Type::ObjArray, {}, 0x4f}),
    At(allowed_actions, {2003, 'A', u"AllowedActionCategories", Type::Int32, 65535, 0, {}, u"The sum of what IqvActionCategoriesConstants lists"}),
    At(Engine<&EngineState::allow_javascript>(), {2004, 'A', u"AllowJavaScript", Type::Boolean, 1, 0x8d, {}, u"Scripts run"}),
    Row{2040, 'A', u"ScriptTimeLimit", Type::Int32, 5000, 0x409, {}, u"Milliseconds for all scripts of one call; 0 for no limit"},
    Row{2041, 'A', u"ScriptMemoryLimit", Type::Int32, 256, 0x409, {}, u"Megabytes for the scripts of the next file"},
    Row{2042, 'A', u"AllowScriptPrinting", Type::Boolean, 1, 0x409, {}, u"Scripts may print"},
    Row{2005, 'A', u"UndoRedoEnabled", Type::Boolean, 1, 0x1, {}, u"Off, changes need less time and memory, and can't be taken back"},
    Row{2006, 0, u"UseHTTPForOpenOrSave", Type::Boolean, 0, 0xd},
    Row{2007, 'A', u"LimitPageSizeToDOCXMax", Type::Boolean, 0, 0x8c, {}, u"Larger pages are opened as small as word processors want them"},
    Row{2008, 'A', u"OCRImageZoomLevel", Type::Int32, 600, 0x9},
    At(raises_events, {2009, 'A', u"RaiseObjectAttributeChangeEvents", Type::Boolean, 0, 0x109, {}, u"For the event ObjectAttributeChanged"}),
    Row{2010, 'A', u"ObjectsBorderMarkerColor", Type::Color, 0, 0x8c},
    Row{2011, 'A', u"SaveCompressedPDF", Type::Enum, 2, 0x50d, u"/0No compression of XRef table or PDF objects/1Compression of XRef table only/2Compression of XRef table and PDF objects"},
    Row{2012, 0, u"HttpUsername", Type::QVString, {}, 0xd, {}, u"For files with web addresses"},
    Row{2013, 0, u"HttpPassword", Type::QVString, {}, 0xd, {}, u"For files with web addresses"},
    Row{2014, 'A', u"ForceImageReencoding", Type::Boolean, 0, 0x8c},
    Row{2015, 'A', u"ShowObjectsBorderMarkerTemplate", Type::Boolean, 0, 0x8c},
    Row{2016, 'A', u"ObjectsBorderMarkerColorTemplate", Type::Color, 0, 0x8c},
    Row{2017, 'A', u"UseImageBrushForXPSImageBrushFills", Type::Boolean, 0, 0x8c},
    Row{2018, 'A', u"UseOldFormFieldsCopyPasteMethod", Type::Boolean, 0, 0x8},
    Row{2019, 'A', u"UsePageImageCaching", Type::Boolean, 0, 0x408},
    Row{2020, 'A', u"SendPenDataToPrinter", Type::Boolean, 0, 0x8c},
    Row{2021, 'A', u"CheckboxDrawsX", Type::Boolean, 0, 0x8},
    At(Date<&qvPDFDocInfo::CreationDate>(), {2022, 'X', u"CreationDate", Type::QVString, {}, 0xd}),
    At(Date<&qvPDFDocInfo::ModDate>(), {2023, 'X', u"ModDate", Type::QVString, {}, 0xd}),
};
// clang-format on
static_assert(qvHasUniqueIds(rows));
static_assert(std::ranges::all_of(qvSettingIds, [](const qvSettingId& setting) {
  return std::ranges::any_of(
      rows, [&](const Attribute& row) { return row.Id == setting.id && row.Name == setting.name; });
}));

}  // namespace

bool qvIsPartOfDocument(const Attribute& row) {
  // clang-format off
  constexpr std::u16string_view names[] = {
      u"Title", u"Subject", u"Author", u"Keywords", u"Creator", u"Producer", u"CreationDate",
      u"ModDate", u"MetadataStream", u"DocumentLanguage", u"PageLayout", u"PageMode",
      u"ViewerPreferences", u"PageNumbers"};
  // clang-format on
  return row.IsReference() || std::ranges::count(names, row.Name) != 0;
}

const AttributeTable& qvReportDoc::GetAttributeTable() const {
  static const AttributeTable table(rows);
  return table;
}

AttributeValue qvReportDoc::GetSetting(const qvSettingKey& key) {
  AttributeValue value;
  topDocument().GetAttribute(key.id, value);
  return value;
}

const AttributeValue* qvReportDoc::FindSetting(const qvSettingKey& key) const {
  const auto found = settings_.find(key.id);
  return found == settings_.end() ? nullptr : &found->second;
}

void qvReportDoc::KeepSetting(const qvSettingKey& key, AttributeValue value) {
  settings_[key.id] = std::move(value);
}

HRESULT qvReportDoc::OnGetAttribute(const Attribute& attribute) {
  if (attribute.Id != AttributeId::XAML) return S_OK;
  AttributeValue::Data package;
  const HRESULT result = GetServices().ExportToXaml(*this, package);
  if (SUCCEEDED(result)) KeepSetting(attribute, std::move(package));
  return result;
}

HRESULT qvReportDoc::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) {
  if (attribute.IsDynamic()) return S_OK;
  const std::u16string_view name = attribute.Name;
  // Many of them bear on how pages look. The view paints later, and follows its zoom by itself.
  if (name != u"ZoomFactor") InvalidatePageCache(*this);
  if (name == u"OwnerPassword" || name == u"UserPassword")
    return HasOwnerAccess() ? S_OK : E_ACCESSDENIED;
  if (name == u"XPagesPerSheet" || name == u"YPagesPerSheet")
    value = std::max(value.ToInteger(), 1);
  const bool is_date = name == u"CreationDate" || name == u"ModDate";
  const bool is_refused =
      (is_date && qvParsePDFDate(value.ToString().ToUTF8()) == 0) ||
      (name == u"PdfVersion" && !qvFileAttributes::IsVersion(value)) ||
      (name == u"ViewerPreferences" && !qvFileAttributes::AreViewerPreferences(value)) ||
      (name == u"PageSequenceStr" && !qvFileAttributes::IsPageSequence(value));
  if (is_refused) return E_INVALIDARG;
  if (qvIsPartOfDocument(attribute)) ObjectChanged(*this);
  return S_OK;
}

// What a host asks for counts as asked for, also where that is the usual.
bool qvReportDoc::KeepsValue(const Attribute& row, const AttributeValue& value) {
  // Two empty passwords end an encryption.
  const bool is_password = row.Name == u"OwnerPassword" || row.Name == u"UserPassword";
  return (qvIsPartOfDocument(row) || (is_password && !Pdf().IsEncrypted())) &&
         qvPDFObject::KeepsValue(row, value);
}

void qvReportDoc::HideAdvancedProperties() {
  Attribute::HideAdvanced(true);
}
