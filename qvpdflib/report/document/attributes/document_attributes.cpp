// The attributes of documents. Those that the engine itself works with have their members; the
// others are kept here for whoever asks, in the document or, where one value counts for all
// documents, in the engine's state.
#include <algorithm>
#include <mutex>

#include "core/text/dates.h"
#include "pdf/document/encryption/encryption.h"
#include "pdf/document/metadata/metadata.h"
#include "platform/system/settings.h"
#include "report/document/actions/document_actions.h"
#include "report/document/attributes/file_attributes.h"
#include "report/document/engine_state.h"
#include "report/document/files/attachment.h"
#include "report/document/host/document_services.h"
#include "report/document/report_doc.h"
#include "report/document/report_font.h"
#include "report/fields/form.h"
#include "report/layers/document_layers.h"
#include "report/model/attributes/row_makers.h"
#include "report/model/factory.h"
#include "report/model/object_rows.h"
#include "report/objects/page_numbers.h"
#include "report/optimizer/document_optimizer.h"
#include "report/pages/report_page.h"

namespace {

// Several names can lead to one value.
std::uint16_t StoredId(std::uint16_t id) {
  // Rows 321 and 921 have the same name but for a blank at the end of the first, and rows 214 and
  // 314 offer the same list of renderers. Within each pair, type, options and default agree, so
  // either row can give back what was set through the other.
  constexpr std::uint16_t interpolation = 921, interpolation_with_blank = 321;
  constexpr std::uint16_t renderer = 314, use_gdi_plus = 214;
  // One step is enough, because neither target is replaced in turn: 321 gives 921, 214 gives 314,
  // and 205 stays 205. Reading and writing both have to pass through here. If only writing did, a
  // value set under 214 would be kept under 314 and then be missed when 214 is read.
  return id == interpolation_with_blank ? interpolation : id == use_gdi_plus ? renderer : id;
}

using Settings = std::map<std::uint16_t, AttributeValue>;

// Looks a value up under its stored id and falls back to the default of the row that was asked
// for. A read adds no entry, so a missing one goes on meaning that nobody has set the value. The
// result is returned by value and doesn't point into the map.
AttributeValue Find(const Settings& settings, const Attribute& row) {
  const auto found = settings.find(StoredId(row.Id));
  // With nothing stored, ScriptTimeLimit reads as the 5000 of its row. Once a value is stored it
  // wins, also when it equals the default.
  return found == settings.end() ? qvDefaultValue(row) : found->second;
}

// Guards document_settings in the engine's state, which all documents share. A std::mutex can't be
// locked twice by one thread, so nothing that runs while it is held may read or set a global row
// through "stored".
std::mutex settings_of_all_documents;

// The access of the rows that "Kept" makes, and the base of cmap_place, selection_color and
// minimum_fit_size, which do something of their own first and then pass the value on. The options
// of the row decide where a value lives: with AttributeIsGlobal in the engine's state, otherwise
// in the document. One pair of functions serves all these rows, as the row comes in as an
// argument.
constexpr AttributeAccess stored{
    [](const qvObject& object, const Attribute& row) {
      // The cast isn't checked, so a row with this access belongs into the table of qvReportDoc
      // and nowhere else. The lock isn't taken on this way, since it guards the shared map and not
      // the document's own.
      if (!row.Is(AttributeIsGlobal))
        return Find(static_cast<const qvReportDoc&>(object).GetSettings(), row);
      const std::lock_guard lock(settings_of_all_documents);
      // The result is complete before the lock is released, as a local is destroyed after the
      // returned value has been built. A reference into the map wouldn't do, because another
      // document could replace the value as soon as the lock is gone.
      return Find(qvEngineState().document_settings, row);
    },
    [](qvObject& object, const Attribute& row, AttributeValue&& value) {
      if (!row.Is(AttributeIsGlobal)) {
        // The entry is made if there is none and replaced otherwise, so there is one value at most
        // for each stored id. Setting 321 to 0 and then 921 to 1 leaves a single entry, under 921,
        // with the value 1.
        static_cast<qvReportDoc&>(object).GetSettings()[StoredId(row.Id)] = std::move(value);
        return;
      }
      const std::lock_guard lock(settings_of_all_documents);
      // From here on the value counts for documents that are already open, too, since they read
      // the same map. Nothing in this function tells them about it.
      qvEngineState().document_settings[StoredId(row.Id)] = std::move(value);
    },
    nullptr};

using File = qvFileAttributes;

// Leaves reading and writing to two functions of qvFileAttributes, such as GetDuplex and
// SetDuplex. They are template arguments, so the lambdas have nothing to capture, and the access
// can be a constant in the table.
template <auto Get, auto Set = nullptr>
constexpr AttributeAccess InFile() {
  // The access is given a const document, while Get is called with one that isn't, hence the cast.
  // A Get should still leave the content of the document as it is, since it runs whenever somebody
  // reads the row.
  return qvAccess<qvReportDoc>(
      [](const qvReportDoc& document) { return Get(const_cast<qvReportDoc&>(document)); },
      []([[maybe_unused]] qvReportDoc& document, [[maybe_unused]] AttributeValue&& value) {
        // Without a Set this call is dropped at compile time, and the setter does nothing. The
        // rows made that way are Rotate, Permissions and Security, and all three are read_only. A
        // new row without a Set needs that option as well.
        if constexpr (!std::is_null_pointer_v<decltype(Set)>) Set(document, value);
      });
}

// Where fonts find the maps that documents only name.
constexpr std::uint16_t cmap_location = 205;
// Serves two rows: CMapLocation, 205, goes to the setting "CMapFolder", and CMapWebLocation, 208,
// to "CMapAddress". Only 205 is asked for, so a third row with this access would land on
// "CMapAddress", too. Reading gives the stored value and doesn't ask the overridden setting.
constexpr AttributeAccess cmap_place{
    stored.get,
    [](qvObject& object, const Attribute& row, AttributeValue&& value) {
      // Has to come before stored.set, which is given the value to move from. Afterwards the text
      // could no longer be relied on.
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
// The optimizer, like the form, the layers and the page numbers below, is reached through a
// document that isn't const, so these getters cast the const away. They are meant for reading all
// the same.
constexpr AttributeAccess optimization_level =
    qvAccess<qvReportDoc>([](const qvReportDoc& document) {
      return const_cast<qvReportDoc&>(document).GetOptimizer().GetLevel();
    });
constexpr AttributeAccess current_page = qvAccess<qvReportDoc>([](const qvReportDoc& document) {
  // Without a PDF the answer is 0, and Pdf() isn't called. An index of 0 looks the same, so this
  // value alone doesn't tell whether there is a page.
  return document.HasPdf() ? static_cast<std::int32_t>(document.Pdf().GetCurrentPageIndex()) : 0;
});
// Asks GetPage for each index from 0 on, so the list has the order of the document, and reading it
// costs more the more pages there are. For the number alone PageCount is the cheaper row. A
// document without pages gives an empty list.
constexpr AttributeAccess pages = qvAccess<qvReportDoc>([](const qvReportDoc& document) {
  AttributeValue::Objects all;
  for (std::size_t i = 0; i < document.GetPageCount(); ++i) {
    all.emplace_back(const_cast<qvReportDoc&>(document).GetPage(i));
  }
  return all;
});
constexpr AttributeAccess form_fields = qvAccess<qvReportDoc>([](const qvReportDoc& document) {
  return const_cast<qvReportDoc&>(document).GetForm().GetFormFields();
});
constexpr AttributeAccess xfa = qvAccess<qvReportDoc>([](const qvReportDoc& document) {
  return const_cast<qvReportDoc&>(document).GetForm().GetXFA();
});
// The names are handed over as one list, whose order is the order of calculation. The setter takes
// the strings out of the value, which isn't used again after that.
constexpr AttributeAccess calculation_order = qvAccess<qvReportDoc>(
    [](const qvReportDoc& document) {
      return const_cast<qvReportDoc&>(document).GetForm().GetCalculationNames();
    },
    [](qvReportDoc& document, AttributeValue&& value) {
      document.GetForm().SetCalculationNames(value.Take<AttributeValue::Strings>());
    });
// Those that a host leaves out of the list leave the document.
constexpr std::uint16_t attachments_id = 209;
// Setting can only take attachments out. Compare finds those of the document that the new list
// lacks, and each of them is removed: with a, b and c in the document, a list of b alone removes a
// and c, and an empty list removes all three. Objects that don't belong to the document are
// ignored here; OnlyOwnAttachments, the check of the row, is what refuses them.
constexpr AttributeAccess attachments = qvAccess<qvReportDoc>(
    [](const qvReportDoc& document) {
      return qvReportAttachment::List(const_cast<qvReportDoc&>(document));
    },
    [](qvReportDoc& document, AttributeValue&& value) {
      const auto kept = value.Take<AttributeValue::Objects>();
      // The missing ones are all found before the first is removed, and their list lives until the
      // loop ends, so removing doesn't disturb the iteration. The references in it keep each
      // attachment alive while it is taken out. The undo manager goes along with each removal.
      for (const qvRef<qvObject>& one : qvReportAttachment::Compare(document, kept).missing)
        static_cast<qvReportAttachment&>(*one).Remove(document.GetUndoManager());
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
// Reading gives a reference to the document's own object and not to a copy, so what is changed
// through it is changed in the document. The setter takes the reference out of the value and
// leaves the rest to SetPageNumbers.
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
      // Any number but 0 turns the events on, so 1, 2 and -1 all mean the same.
      document.SetRaisesAttributeEvents(value.ToInteger() != 0);
    });

// For switches that are members of the engine's state. The document is ignored, so one value
// counts for all of them, and the rows that use this are marked for_all. The default of the row
// isn't asked here: what is read is what the member holds. The start value of the member and the
// default of its row should therefore be changed together.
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
      // The color goes to two places: the member of the engine's state gets it as an unsigned
      // number, and stored.set keeps the value that the getter gives back. The member has to come
      // first, because the value is moved away in the next step. A color of -1 becomes 0xFFFFFFFF
      // in the member.
      qvEngineState().selection_color = static_cast<std::uint32_t>(value.ToInteger());
      stored.set(object, row, std::move(value));
    },
    nullptr};

// Kept by the document, but the last one that was set counts for all texts.
constexpr AttributeAccess minimum_fit_size{
    stored.get,
    [](qvObject& object, const Attribute& row, AttributeValue&& value) {
      // If one document sets 6 and another one then sets 8, the first still reads 6 back, while
      // the engine's state holds 8 for both. The row isn't global, so stored.set writes to the
      // settings of the document. As with the color above, the number is read before the value is
      // moved.
      qvEngineState().minimum_fit_size = value.ToFloat();
      stored.set(object, row, std::move(value));
    },
    nullptr};

// What the file says about the document. The names of the programs are ours until it does.
template <auto Member>
constexpr AttributeAccess Info() {
  // Member picks the text, so one template serves all rows of this kind. An empty text counts as
  // not set, and the default of the row takes its place. Creator and Producer have such a default;
  // Title, Subject, Author and Keywords name none. What is read for Creator therefore doesn't tell
  // whether the file names it or the default has stepped in.
  return {[](const qvObject& object, const Attribute& row) -> AttributeValue {
            auto& pdf = static_cast<const qvReportDoc&>(object).Pdf();
            const qvString text = qvGetInfoText(pdf, Member);
            return text.IsEmpty() ? qvDefaultValue(row) : AttributeValue(text);
          },
          [](qvObject& object, const Attribute&, AttributeValue&& value) {
            auto& pdf = static_cast<qvReportDoc&>(object).Pdf();
            // The default isn't looked at here: a text that equals it is handed on like any other,
            // and from then on belongs to the document.
            qvSetInfoText(pdf, Member, value.ToString());
          },
          nullptr};
}

// As files write them; empty for none. Each save sets the date of the last change.
template <auto Member>
constexpr AttributeAccess Date() {
  // Turns the number that the info holds into the text of a PDF date and back. In the info, 0
  // stands for no date, and the getter gives an empty text for it instead of a date at the start
  // of the count.
  return qvAccess<qvReportDoc>(
      [](const qvReportDoc& document) {
        // Info of another class makes the cast give null. That reads like a date that isn't there,
        // since the moment is then 0.
        const auto* const info = dynamic_cast<qvPDFDocInfo*>(&document.Pdf().GetInfo());
        const std::int64_t moment = info ? info->*Member : 0;
        return moment == 0 ? qvString() : qvString::FromBytes(qvFormatPDFDate(moment));
      },
      [](qvReportDoc& document, AttributeValue&& value) {
        auto* const info = dynamic_cast<qvPDFDocInfo*>(&document.Pdf().GetInfo());
        // Both rows with this access name IsDate as their check, which refuses a text that parses
        // to 0. The number for "no date" is thus not meant to get in this way.
        if (info) info->*Member = qvParsePDFDate(value.ToString().ToUTF8());
      });
}

// Index is the place of the action in GetActionReference. In the table it runs against the ids: 0
// is WillClose with 65414, and 6 is NamesJavascript with 65408, so the id is 65414 less Index. If
// the order changed on one side alone, actions would move to other events, and the compiler
// wouldn't notice.
template <std::size_t Index>
constexpr AttributeAccess Action() {
  // Gives the address of the reference that the document's actions hold, not the action itself, so
  // that whoever gets it can also put another action there. The second argument makes no
  // difference to the result.
  return qvAccessReference<qvReportDoc>(
      [](qvReportDoc& document, bool) { return &document.GetActions().GetActionReference(Index); });
}

// ---- Rows ----

using Type = AttributeType;

// Short names that keep each row on one line; they are combined with |. An access that has only a
// getter goes with read_only in its row.
constexpr std::uint32_t hidden = AttributeIsHidden, read_only = AttributeIsReadOnly,
                        no_default = AttributeHasNoDefault, not_saved = AttributeIsNotSaved,
                        shared_by_name = AttributeIsSharedByName, global = AttributeIsGlobal,
                        keeps_unmodified = AttributeKeepsUnmodified;
// A setting of the process.
constexpr std::uint32_t for_all = global | no_default | not_saved;

// ---- What can't be set ----

HRESULT RefusePassword(qvReportDoc& document, std::string_view reason) {
  // An HRESULT can't say why something was refused, so the reason goes into an error of the
  // document. The code is returned as well, which lets a check refuse in a single statement.
  document.AddError(0, qvString::FromUTF8("Document"), qvString::FromUTF8("Password"),
                    E_ACCESSDENIED, qvString::FromUTF8(reason), 0);
  return E_ACCESSDENIED;
}

// The check of UserPassword and the last step of OfOwner. It refuses in two cases: the document
// wasn't opened with owner access, or the text equals password_of_file, which stands for a
// password and isn't one. Any other text passes as it is, an empty one included.
HRESULT ForOwners(qvObject& object, AttributeValue& value) {
  auto& document = static_cast<qvReportDoc&>(object);
  if (!document.HasOwnerAccess())
    return RefusePassword(document, "only who opened the document as its owner changes a password");
  if (!value.ToString().IsEqualA(qvFileAttributes::password_of_file)) return S_OK;
  return RefusePassword(document, "these signs stand for another document's password");
}

// The check of OwnerPassword. It adds one case to those of ForOwners: taking the owner's password
// away from an encrypted document whose user password isn't known. Everything else is left to
// ForOwners.
HRESULT OfOwner(qvObject& object, AttributeValue& value) {
  auto& document = static_cast<qvReportDoc&>(object);
  const qvPDFEncryptInfo* const encryption = document.Pdf().GetEncryption();
  const bool needs_user = encryption && value.ToString().IsEmpty();
  // The order matters. Without encryption needs_user is false, and the condition is settled before
  // KnowsUserPassword would be called on null. With owner access, encryption and an empty text, a
  // known user password leads to ForOwners, and an unknown one to the refusal below. Without owner
  // access ForOwners is asked at once, so that its own reason is the one reported.
  if (!document.HasOwnerAccess() || !needs_user || encryption->KnowsUserPassword())
    return ForOwners(object, value);
  return RefusePassword(document,
                        "the user's password isn't known, and would have to serve for both");
}

HRESULT AtLeastOne(qvObject&, AttributeValue& value) {
  // A check gets the value by reference and may correct it instead of refusing: 0 and -3 become 1,
  // while 2 stays 2. XPagesPerSheet and YPagesPerSheet use this, so a sheet has at least one page
  // in each direction.
  value = std::max(value.ToInteger(), 1);
  return S_OK;
}

// The check of Attachments. The setter can take attachments out but not bring any in, so a list
// with objects from elsewhere has to be refused as a whole before anything is removed.
HRESULT OnlyOwnAttachments(qvObject& object, AttributeValue& value) {
  auto& document = static_cast<qvReportDoc&>(object);
  const auto* const kept = value.As<AttributeValue::Objects>();
  // A value that isn't a list of objects gives null here, and the test for null has to come first
  // because Compare is given what it points to. An empty list isn't null and passes this line.
  if (!kept || qvReportAttachment::Compare(document, *kept).has_others) return E_INVALIDARG;
  // Asked last, so a list that is wrong in itself is reported as E_INVALIDARG even where the
  // attachments are locked.
  return document.Pdf().AreAttachmentsLocked() ? E_ACCESSDENIED : S_OK;
}

// Date uses 0 for no date, so a text that parses to 0 can't count as one.
bool IsDate(const AttributeValue& value) {
  return qvParsePDFDate(value.ToString().ToUTF8()) != 0;
}

// Makes a check out of a plain question about the value. The question is a template argument, so
// each one gives a function of its own that fits into a row. It sees the value as const; unlike
// AtLeastOne, this kind of check accepts or refuses and corrects nothing.
template <bool (*IsPossible)(const AttributeValue&)>
HRESULT OnlyIf(qvObject&, AttributeValue& value) {
  return IsPossible(value) ? S_OK : E_INVALIDARG;
}

bool IsPartOfArchives(const AttributeValue& value) {
  // Both ends belong to the range: 0 and 3 are accepted, -1 and 4 are refused.
  return value.ToInteger() >= 0 && value.ToInteger() <= 3;
}

// The level is kept as the code of its capital letter: 65 for A, 66 for B and 85 for U, which are
// also the numbers in the list of the row. 0 stands for none. A small letter, such as 97 for a, is
// refused.
bool IsLevelOfArchives(const AttributeValue& value) {
  const int letter = value.ToInteger();
  return letter == 0 || letter == 'A' || letter == 'B' || letter == 'U';
}

// Puts the access into a row that was written without one. The row comes in by value, so the copy
// can be changed and returned, and the literal in the table names only what is special about it.
// It has to be constexpr, as the table is.
constexpr Attribute At(const AttributeAccess& access, Attribute row) {
  row.Access = access;
  return row;
}

// For values that need nothing but to be remembered. A row that must also act when it is set, as
// CMapLocation does, takes "At" with an access of its own instead.
constexpr Attribute Kept(const Attribute& row) {
  return At(stored, row);
}

// clang-format off
constexpr Attribute rows[] = {
    At(qvObjectRows::Name.Access, {.Id = 65535, .Name = u"Name", .Type = Type::String, .Options = hidden | read_only}),
    Kept({.Id = 1, .Name = u"HeaderHeight", .Type = Type::Int32}),
    Kept({.Id = 2, .Name = u"FooterHeight", .Type = Type::Int32}),
    Kept({.Id = 3, .Name = u"Editable", .Type = Type::Boolean, .Default = 1, .Options = hidden}),
    Kept({.Id = 23, .Category = '*', .Name = u"DefaultFont", .Type = Type::Font, .Default = u"Times New Roman,12,400,0,0,0,0", .HelpString = u"Of texts and cells without one of their own"}),
    Kept({.Id = 24, .Category = '*', .Name = u"DefaultTitleFont", .Type = Type::Font, .Default = u"Times New Roman,9,700,0,0,0,0", .Options = hidden, .HelpString = u"Of titles without one of their own"}),
    Kept({.Id = 4, .Category = '*', .Name = u"EditBackColor", .Type = Type::Color, .Default = -1, .Options = for_all}),
    At(selection_color, {.Id = 5, .Category = '*', .Name = u"EditBackColor2", .Type = Type::Color, .Options = for_all | hidden}),
    Kept({.Id = 6, .Name = u"ReadOnly", .Type = Type::Boolean, .HelpString = u"Users can change nothing"}),
    Kept({.Id = 7, .Name = u"ToolTips", .Type = Type::Boolean, .Default = 1, .Options = hidden, .HelpString = u"The view shows where links lead, and what fields ask for"}),
    Kept({.Id = 8, .Name = u"CellWidth", .Type = Type::Int32, .Default = 1000, .Options = hidden, .HelpString = u"Of new columns in twips"}),
    Kept({.Id = 9, .Name = u"RowHeight", .Type = Type::Int32, .Default = 200, .Options = hidden, .HelpString = u"Of new rows in twips"}),
    Kept({.Id = 10, .Name = u"ForeColor", .Type = Type::Color}),
    Kept({.Id = 11, .Name = u"BackColor", .Type = Type::Color, .Default = 16777215, .Options = hidden}),
    Kept({.Id = 12, .Name = u"TextColor", .Type = Type::Color}),
    Kept({.Id = 13, .Name = u"SizeableCells", .Type = Type::Boolean, .Default = 1, .Options = hidden}),
    Kept({.Id = 14, .Name = u"SizeableRows", .Type = Type::Boolean, .Default = 1, .Options = hidden}),
    Kept({.Id = 15, .Name = u"HorzAlign", .Type = Type::Enum, .Default = 1, .Options = hidden, .Values = u"/1Left/2Center/3Right/4Justify"}),
    Kept({.Id = 16, .Name = u"VertAlign", .Type = Type::Enum, .Default = 1, .Options = hidden, .Values = u"/1Top/2Center/3Bottom"}),
    At(state, {.Id = 17, .Category = 'A', .Name = u"ReportState", .Type = Type::Enum, .Options = hidden | read_only, .Values = u"/0Run/1Design/2Loading/3PrintPreview/4Annotate"}),
    Kept({.Id = 18, .Name = u"MinimumGap", .Type = Type::Int32, .Default = 30, .Options = hidden, .HelpString = u"Minimum gap around page"}),
    Kept({.Id = 19, .Name = u"DefaultFormat", .Type = Type::Format, .Options = read_only}),
    Kept({.Id = 20, .Name = u"DataSource", .Type = Type::String}),
    Kept({.Id = 21, .Name = u"DataTableOrView", .Type = Type::String}),
    Kept({.Id = 22, .Category = 'A', .Name = u"FileSaveOption", .Type = Type::Enum, .Default = 1, .Options = no_default, .HelpString = u"What saves write that are told nothing else", .Values = u"/0View and design/1View only/2Design only/3PDF-A1b Acrobat 7/4PDF-A1b"}),
    At(InFile<File::GetDuplex, File::SetDuplex>(), {.Id = 25, .Category = 'A', .Name = u"DuplexPrinting", .Type = Type::Enum, .Options = no_default, .Values = u"/0Printer default/1No duplex/2Vertical duplex/3Horizontal duplex"}),
    At(Info<&qvPDFDocInfo::Title>(), {.Id = 26, .Category = 'X', .Name = u"Title", .Type = Type::QVString}),
    At(Info<&qvPDFDocInfo::Subject>(), {.Id = 27, .Category = 'X', .Name = u"Subject", .Type = Type::QVString}),
    At(Info<&qvPDFDocInfo::Author>(), {.Id = 29, .Category = 'X', .Name = u"Author", .Type = Type::QVString}),
    At(Info<&qvPDFDocInfo::Keywords>(), {.Id = 30, .Category = 'X', .Name = u"Keywords", .Type = Type::QVString}),
    At(Info<&qvPDFDocInfo::Creator>(), {.Id = 31, .Category = 'A', .Name = u"Creator", .Type = Type::QVString, .Default = u"Varkel Folvane"}),
    Kept({.Id = 33, .Category = 'A', .Name = u"DestinationFile", .Type = Type::File, .Options = hidden, .HelpString = u"Print jobs become this PDF file", .Values = u"*.*"}),
    At(Info<&qvPDFDocInfo::Producer>(), {.Id = 38, .Category = 'A', .Name = u"Producer", .Type = Type::QVString, .Default = u"Varkel Folvane 6.0.2.9", .Options = read_only, .HelpString = u"Document creator"}),
    Kept({.Id = 34, .Category = '*', .Name = u"ZoomFactor", .Type = Type::Int32, .Default = 140, .HelpString = u"Default Zoom Factor"}),
    Kept({.Id = 35, .Category = '*', .Name = u"ScaleToWindow", .Type = Type::Enum, .Values = u"/0None/1Horizontal/2Vertical/3Both"}),
    Kept({.Id = 36, .Category = '*', .Name = u"ScaleToPrinter", .Type = Type::Enum, .HelpString = u"How pages are fitted to the paper. 4 more turns the paper: 7 suits two pages on a sheet", .Values = u"/0None/1Horizontal/2Vertical/3Both"}),
    At(InFile<File::GetRotation>(), {.Id = 37, .Category = '*', .Name = u"Rotate", .Type = Type::Enum, .Options = hidden | read_only | no_default, .Values = u"/0None/90 90 degrees"}),
    At(qvObjectRows::ObjectType.Access, {.Id = 65527, .Name = u"ObjectType", .Type = Type::Enum, .Default = 30, .Options = hidden | read_only | not_saved}),
    At(page_count, {.Id = 39, .Name = u"PageCount", .Type = Type::Int32, .Options = read_only | no_default | not_saved}),
    At(current_page, {.Id = 40, .Name = u"CurrentPage", .Type = Type::Int32, .Options = read_only | no_default | not_saved}),
    At(pages, {.Id = 44, .Name = u"Pages", .Type = Type::ObjArray, .Options = hidden | read_only | no_default | not_saved | AttributeOption40}),
    At(fonts, {.Id = 45, .Name = u"Fonts", .Type = Type::ObjArray, .Options = hidden | read_only | not_saved}),
    Kept({.Id = 46, .Category = 'A', .Name = u"MeasurementUnit", .Type = Type::Int16, .Options = for_all | hidden}),
    At(page_numbers, {.Id = 47, .Name = u"PageNumbers", .Type = Type::Object, .Default = 35, .Options = hidden, .HelpString = u"qvPageNumbers object"}),
    Kept({.Id = 48, .Name = u"TraySelection", .Type = Type::Int32, .HelpString = u"Above 0, \"FormToBinMap\" chooses the tray"}),
    Kept({.Id = 49, .Name = u"FormToBinMap", .Type = Type::String, .HelpString = u"(Name of a printer), then paper and tray by their numbers: (Office) 1 2 9 261"}),
    At(InFile<File::GetPrintSequence, File::SetPrintSequence>(), {.Id = 50, .Name = u"PrintSequence", .Type = Type::Array, .Options = hidden, .HelpString = u"Sequence of pages to print or preview"}),
    Kept({.Id = 51, .Category = 'A', .Name = u"ShowObjectsBorders", .Type = Type::Enum, .Values = u"/0None/1Template Document/2Main Document/3Both"}),
    Kept({.Id = 52, .Category = 'A', .Name = u"LockLastSelectedTool", .Type = Type::Boolean, .Default = 1, .Options = for_all}),
    Kept({.Id = 53, .Name = u"ActivateObjects", .Type = Type::Boolean, .HelpString = u"Also figures are activated as soon as they are drawn"}),
    Kept({.Id = 54, .Name = u"PrinterName", .Type = Type::NarrowString, .Options = hidden, .HelpString = u"Empty for the default printer"}),
    At(InFile<File::GetDevMode, File::SetDevMode>(), {.Id = 55, .Name = u"PrinterDevMode", .Type = Type::Data, .Options = hidden}),
    Kept({.Id = 56, .Name = u"IgnoreTransparencies", .Type = Type::Boolean, .HelpString = u"All is drawn opaque"}),
    Kept({.Id = 57, .Name = u"PrintAsImage", .Type = Type::Boolean, .HelpString = u"Printers get pictures of the pages"}),
    At(InFile<File::GetOwnerPassword, File::SetOwnerPassword>(), {.Id = 58, .Name = u"OwnerPassword", .Type = Type::NarrowString, .Options = hidden | not_saved, .HelpString = u"Of the files that are saved from now on; it permits all", .Check = OfOwner}),
    At(InFile<File::GetUserPassword, File::SetUserPassword>(), {.Id = 59, .Name = u"UserPassword", .Type = Type::NarrowString, .Options = hidden | not_saved, .HelpString = u"Of the files that are saved from now on", .Check = ForOwners}),
    At(InFile<File::GetPermissions>(), {.Id = 60, .Name = u"Permissions", .Type = Type::Int32, .Default = -64, .Options = hidden | read_only, .HelpString = u"What the user's password permits: the sum of 4 print, 8 change, 16 copy, 32 annotate"}),
    At(InFile<File::GetKeyLength>(), {.Id = 61, .Name = u"Security", .Type = Type::Int16, .Options = hidden | read_only, .HelpString = u"Bits of the key; 0 without encryption"}),
    Kept({.Id = 62, .Name = u"HideAnnotations", .Type = Type::Int32, .HelpString = u"The sum of 1 in Run, 2 in Design, 8 in PrintPreview, 16 in Annotate; 255 always"}),
    Kept({.Id = 63, .Category = 'A', .Name = u"ClipToBoundaries", .Type = Type::Boolean, .Default = 1, .HelpString = u"Nothing shows beyond the edges of a page"}),
    Kept({.Id = 64, .Category = 'A', .Name = u"AutoTabOrder", .Type = Type::Enum, .Options = hidden, .Values = u"/0None/1Horizontal/2Vertical"}),
    Kept({.Id = 65, .Category = 'A', .Name = u"CheckBoxSize", .Type = Type::Int32, .Default = -1, .Options = hidden}),
    At(Engine<&EngineState::use_system_fonts>(), {.Id = 66, .Category = 'A', .Name = u"UseSystemFonts", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 166, .Category = 'A', .Name = u"PagesInCache", .Type = Type::Int32, .Options = for_all}),
    Kept({.Id = 67, .Name = u"DefaultFontApplyToAll", .Type = Type::Boolean}),
    Kept({.Id = 68, .Name = u"XPagesPerSheet", .Type = Type::Int32, .Default = 1, .HelpString = u"How many pages a printed sheet has side by side", .Check = AtLeastOne}),
    Kept({.Id = 69, .Name = u"YPagesPerSheet", .Type = Type::Int32, .Default = 1, .HelpString = u"How many pages a printed sheet has below each other", .Check = AtLeastOne}),
    Kept({.Id = 70, .Name = u"InterPageXGap", .Type = Type::Int32, .Default = 300, .Options = hidden, .HelpString = u"Between pages on one sheet, in twips"}),
    Kept({.Id = 71, .Name = u"InterPageYGap", .Type = Type::Int32, .Default = 300, .Options = hidden, .HelpString = u"Between pages on one sheet, in twips"}),
    Kept({.Id = 80, .Name = u"GetPagePtrNoReadContents", .Type = Type::Boolean}),
    Kept({.Id = 81, .Category = 'A', .Name = u"ShowObjectsBorderMarker", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 82, .Category = 'A', .Name = u"AlwaysConfirmAttributeChanges", .Type = Type::Boolean, .Default = 1, .Options = for_all}),
    At(InFile<File::GetMediaMap, File::SetMediaMap>(), {.Id = 83, .Name = u"MediaMap", .Type = Type::String}),
    At(InFile<File::GetVersion, File::SetVersion>(), {.Id = 84, .Name = u"PdfVersion", .Type = Type::NarrowString, .Options = hidden | no_default, .Check = OnlyIf<File::IsVersion>}),
    At(InFile<File::GetMetadataMode, File::SetMetadataMode>(), {.Id = 85, .Name = u"Metadata", .Type = Type::Enum, .Options = hidden | no_default, .HelpString = u"What metadata saved files have", .Values = u"/0None/1XMP/2External/3PDFA/4PDFA_7/5PDF14/6PDFUA"}),
    At(InFile<File::GetMetadata, File::SetMetadata>(), {.Id = 86, .Name = u"MetadataStream", .Type = Type::QVString, .HelpString = u"XMP, as XML"}),
    Kept({.Id = 87, .Name = u"Log", .Type = Type::QVString, .HelpString = u"What saves, signatures and exports have to say"}),
    At(optimization_level, {.Id = 88, .Name = u"OptimizationLevel", .Type = Type::Int32, .Options = hidden | read_only | no_default | not_saved}),
    Kept({.Id = 89, .Name = u"PrintJobID", .Type = Type::Int32, .Options = hidden | read_only | no_default | not_saved}),
    Kept({.Id = 90, .Name = u"PrintMultipleSheets", .Type = Type::Boolean, .HelpString = u"A page that is larger than the paper takes several sheets"}),
    Kept({.Id = 91, .Name = u"AutoAdjustFontSize", .Type = Type::Boolean, .HelpString = u"Texts get smaller until they fit into their boxes"}),
    Kept({.Id = 92, .Category = 'A', .Name = u"UnicodeFonts", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 93, .Name = u"ExtraXMPMetadata", .Type = Type::QVString, .HelpString = u"XMP that saves add to their own"}),
    Kept({.Id = 94, .Name = u"PageSequence", .Type = Type::Array, .HelpString = u"Numbers of the pages that saves and exports take; empty for all"}),
    At(layers, {.Id = 95, .Name = u"Layers", .Type = Type::ObjArray, .Options = read_only | no_default | not_saved | AttributeOption40}),
    At(layer_configurations, {.Id = 96, .Name = u"LayerConfigs", .Type = Type::ObjArray, .Options = read_only | no_default | not_saved | AttributeOption40}),
    Kept({.Id = 200, .Name = u"ClearImagesAfterSavePage", .Type = Type::Boolean}),
    Kept({.Id = 201, .Category = 'A', .Name = u"ImageOptimization", .Type = Type::Boolean, .Default = 1, .Options = for_all | hidden}),
    Kept({.Id = 65523, .Name = u"XAML", .Type = Type::Data, .Options = hidden}),
    Kept({.Id = 202, .Category = 'A', .Name = u"DeleteBookmarksOfDeletedPages", .Type = Type::Boolean, .Options = not_saved, .HelpString = u"Also those with others below them"}),
    At(errors, {.Id = 203, .Name = u"Errors", .Type = Type::ObjArray, .Options = hidden | read_only | not_saved, .HelpString = u"What was wrong in the file, as far as it has been read"}),
    Kept({.Id = 204, .Category = 'A', .Name = u"TextAntiAliasing", .Type = Type::Int16, .Options = for_all | hidden}),
    At(cmap_place, {.Id = 205, .Category = 'A', .Name = u"CMapLocation", .Type = Type::QVString, .Options = for_all | hidden}),
    Kept({.Id = 206, .Name = u"StitchPagesInContinuousPageMode", .Type = Type::Boolean, .HelpString = u"No gaps between the pages of the view"}),
    Kept({.Id = 207, .Category = 'A', .Name = u"IgnoreDesignInformationOnOpen", .Type = Type::Boolean, .Default = 1, .Options = for_all | hidden, .HelpString = u"Tables, formulas and the names of objects don't come back from files"}),
    At(cmap_place, {.Id = 208, .Category = 'A', .Name = u"CMapWebLocation", .Type = Type::QVString, .Options = for_all | hidden}),
    At(attachments, {.Id = attachments_id, .Name = u"Attachments", .Type = Type::ObjArray, .Options = hidden | not_saved, .HelpString = u"The files inside of the document; those that a new list lacks are taken out", .Check = OnlyOwnAttachments}),
    Kept({.Id = 210, .Category = 'A', .Name = u"SetMostlyVisiblePageAsCurrentPage", .Type = Type::Boolean, .Default = 1}),
    Kept({.Id = 211, .Name = u"NoResourceOptimization", .Type = Type::Boolean}),
    At(minimum_fit_size, {.Id = 212, .Category = 'A', .Name = u"AutoAdjustFontMinimumSize", .Type = Type::Single, .Default = 9, .HelpString = u"How small \"AutoAdjustFontSize\" may make them, in points"}),
    Kept({.Id = 213, .Name = u"UseDeferredPageLoading", .Type = Type::Boolean}),
    Kept({.Id = 214, .Category = 'A', .Name = u"UseGdiPlus", .Type = Type::Enum, .Default = 1, .Options = for_all, .Values = u"/0GDI/1GDI+/2DirectX"}),
    Kept({.Id = 215, .Category = 'A', .Name = u"DrawAsImage", .Type = Type::Boolean, .Options = for_all}),
    At(InFile<File::GetPageSequence, File::SetPageSequence>(), {.Id = 216, .Category = 'A', .Name = u"PageSequenceStr", .Type = Type::NarrowString, .Options = not_saved | AttributeOption100, .HelpString = u"\"PageSequence\" as a text: 1,3-5", .Check = OnlyIf<File::IsPageSequence>}),
    Kept({.Id = 217, .Category = 'A', .Name = u"OpenOtherThanPDF", .Type = Type::Boolean, .Default = 1, .Options = for_all | hidden, .HelpString = u"Also opens PostScript, RTF and pictures"}),
    Kept({.Id = 218, .Category = 'A', .Name = u"DefaultImageCompression", .Type = Type::Enum, .Options = for_all, .Values = u"/0Document default/1 256 Color Compression/2JPeg Low/7JPeg Medium/9JPeg High/10CCITT Fax/13JBIG2 Arithmetic/14JBIG2 Huffman"}),
    At(Engine<&EngineState::keep_original_colors>(), {.Id = 219, .Category = 'A', .Name = u"KeepOriginalColors", .Type = Type::Boolean, .Default = 1, .Options = for_all | hidden}),
    Kept({.Id = 300, .Category = 'A', .Name = u"SearchIndexes", .Type = Type::StringArray, .Options = no_default | not_saved}),
    Kept({.Id = 301, .Category = 'A', .Name = u"SaveJBIG2", .Type = Type::Boolean, .Default = 1, .Options = for_all}),
    Kept({.Id = 302, .Category = 'A', .Name = u"IgnoreStructElements", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 303, .Category = 'A', .Name = u"ObfuscateFonts", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 304, .Category = 'A', .Name = u"OCRDataFilesLocation", .Type = Type::String, .Options = for_all}),
    Kept({.Id = 305, .Category = 'A', .Name = u"SetFocus_M", .Type = Type::Boolean, .Default = 1, .Options = for_all | hidden}),
    Kept({.Id = 306, .Name = u"SaveDuplicateResources", .Type = Type::Boolean}),
    Kept({.Id = 307, .Category = 'A', .Name = u"PageContentCompression", .Type = Type::Boolean, .Default = 1, .Options = hidden | not_saved}),
    Kept({.Id = 308, .Name = u"Linearized", .Type = Type::Boolean, .HelpString = u"Saved files show their first page while the rest is on its way"}),
    Kept({.Id = 309, .Name = u"OptimizeParams", .Type = Type::QVString}),
    Kept({.Id = 310, .Name = u"AutoPrint", .Type = Type::Boolean}),
    Kept({.Id = 311, .Category = 'A', .Name = u"AppendMergeOptions", .Type = Type::Int32, .Default = 5, .Options = not_saved | keeps_unmodified}),
    Kept({.Id = 312, .Category = 'A', .Name = u"ForceNewNameWhenConflicting", .Type = Type::Boolean, .Default = 1, .Options = for_all, .HelpString = u"A new object whose name is taken gets another; else it isn't made"}),
    Kept({.Id = 313, .Category = 'A', .Name = u"UseCropBoxWhenExporting", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 314, .Category = 'A', .Name = u"ScreenRenderer", .Type = Type::Enum, .Default = 1, .Options = for_all, .Values = u"/0GDI/1GDI+/2DirectX"}),
    Kept({.Id = 315, .Category = 'A', .Name = u"PatternFillAntiAliasing", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 316, .Category = 'A', .Name = u"PrintTransparenciesAsPNG", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 317, .Category = 'A', .Name = u"RasterizedAreaInterpolationMode", .Type = Type::Int32, .Options = for_all}),
    Kept({.Id = 320, .Category = 'A', .Name = u"ZoomWithCtrlPlusMinusZero", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 321, .Category = 'A', .Name = u"BlackAndWhiteImageInterpolation ", .Type = Type::Int32, .Default = 1, .Options = no_default | not_saved}),
    Kept({.Id = 921, .Category = 'A', .Name = u"BlackAndWhiteImageInterpolation", .Type = Type::Int32, .Default = 1, .Options = no_default | not_saved}),
    Kept({.Id = 322, .Name = u"ReplaceNonSystemFontsWhenOptimizing", .Type = Type::Boolean}),
    Kept({.Id = 323, .Category = 'A', .Name = u"ScrollThroughPages", .Type = Type::Boolean, .Default = 1, .Options = for_all}),
    At(InFile<File::GetPageLayout, File::SetPageLayout>(), {.Id = 324, .Category = 'A', .Name = u"PageLayout", .Type = Type::Enum, .Options = no_default, .Values = u"/1SinglePage/2OneColumn/3TwoColumnLeft/4TwoColumnRight/5TwoPageLeft/6TwoPageRight"}),
    At(InFile<File::GetPageMode, File::SetPageMode>(), {.Id = 325, .Category = 'A', .Name = u"PageMode", .Type = Type::Enum, .Options = no_default, .Values = u"/1UseNone/2UseOutlines/3UseThumbs/4FullScreen/5UseOC/6UseAttachments"}),
    At(xfa, {.Id = 326, .Category = 'A', .Name = u"XFADump", .Type = Type::QVString, .Options = read_only | no_default | not_saved}),
    At(calculation_order, {.Id = 327, .Category = 'A', .Name = u"CalculationOrder", .Type = Type::StringArray, .Options = no_default | not_saved, .HelpString = u"Names of the fields that are worked out, the first one first"}),
    Kept({.Id = 328, .Category = 'A', .Name = u"PDFALevel", .Type = Type::Enum, .HelpString = u"The part of the standard that a save with qvFileSavePDFA keeps; only 3 has attachments", .Values = u"/0None/1PDFA-1/3PDFA-3", .Check = OnlyIf<IsPartOfArchives>}),
    Kept({.Id = 329, .Category = 'A', .Name = u"PDFAConformance", .Type = Type::Enum, .Values = u"/0None/65PDFA-Na/66PDFA-Nb/85PDFA-Nu", .Check = OnlyIf<IsLevelOfArchives>}),
    Kept({.Id = 330, .Category = 'A', .Name = u"SpoolerFontManagement", .Type = Type::Int32, .Options = for_all}),
    Kept({.Id = 331, .Category = 'A', .Name = u"IgnoreAnnotationsPrintFlag", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 400, .Name = u"DrawObjectSizingGrips", .Type = Type::Boolean, .Default = 1, .Options = hidden | not_saved}),
    Kept({.Id = 401, .Category = 'A', .Name = u"OCRDataFilesLocation305", .Type = Type::String, .Options = for_all}),
    Kept({.Id = 402, .Category = 'A', .Name = u"OCRWithTesseract305", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 403, .Category = 'A', .Name = u"OCRMissingLangFilesAction", .Type = Type::Enum, .Options = for_all, .Values = u"/0None/1Download manually/2Download with Varkel OCR data downloader"}),
    Kept({.Id = 404, .Category = 'A', .Name = u"OCRLanguage", .Type = Type::String, .Options = for_all, .HelpString = u"Of the words to recognise: eng, or eng+deu"}),
    Kept({.Id = 405, .Category = 'A', .Name = u"OCRDataDownloadURI", .Type = Type::String, .Options = for_all}),
    Kept({.Id = 406, .Category = 'A', .Name = u"OCRDataDownloadURI305", .Type = Type::String, .Options = for_all}),
    At(InFile<File::GetLanguage, File::SetLanguage>(), {.Id = 407, .Name = u"DocumentLanguage", .Type = Type::QVString, .HelpString = u"Such as en-GB"}),
    At(InFile<File::GetViewerPreferences, File::SetViewerPreferences>(), {.Id = 408, .Name = u"ViewerPreferences", .Type = Type::QVString, .HelpString = u"As in the file: /HideToolbar true /DisplayDocTitle true", .Check = OnlyIf<File::AreViewerPreferences>}),
    Kept({.Id = 409, .Category = 'A', .Name = u"PageBackDropLevel", .Type = Type::Enum, .Default = 3, .Options = for_all, .Values = u"/0None/1Only for pages containing elements with blending/2Transparency groups/3Soft mask/4All pages"}),
    Kept({.Id = 410, .Category = 'A', .Name = u"CertificationContext", .Type = Type::Data, .Options = for_all | hidden, .HelpString = u"What qvFolvaneLib::MakeCertificationContext gives"}),
    At(Action<0>(), {.Id = 65414, .Category = 'N', .Name = u"WillClose", .Type = Type::Object, .Options = shared_by_name}),
    At(Action<1>(), {.Id = 65413, .Category = 'N', .Name = u"WillSave", .Type = Type::Object, .Options = shared_by_name}),
    At(Action<2>(), {.Id = 65412, .Category = 'N', .Name = u"DidSave", .Type = Type::Object, .Options = shared_by_name}),
    At(Action<3>(), {.Id = 65411, .Category = 'N', .Name = u"WillPrint", .Type = Type::Object, .Options = shared_by_name}),
    At(Action<4>(), {.Id = 65410, .Category = 'N', .Name = u"DidPrint", .Type = Type::Object, .Options = shared_by_name}),
    At(Action<5>(), {.Id = 65409, .Category = 'N', .Name = u"OpenAction", .Type = Type::Object, .Options = shared_by_name}),
    At(Action<6>(), {.Id = 65408, .Category = 'N', .Name = u"NamesJavascript", .Type = Type::Object, .Options = shared_by_name}),
    At(form_fields, {.Id = 2002, .Name = u"FormFields", .Type = Type::ObjArray, .Options = hidden | read_only | no_default | not_saved | AttributeOption40}),
    At(allowed_actions, {.Id = 2003, .Category = 'A', .Name = u"AllowedActionCategories", .Type = Type::Int32, .Default = 65535, .HelpString = u"The sum of what IqvActionCategoriesConstants lists"}),
    At(Engine<&EngineState::allow_javascript>(), {.Id = 2004, .Category = 'A', .Name = u"AllowJavaScript", .Type = Type::Boolean, .Default = 1, .Options = for_all | hidden, .HelpString = u"Scripts run"}),
    Kept({.Id = 2040, .Category = 'A', .Name = u"ScriptTimeLimit", .Type = Type::Int32, .Default = 5000, .Options = hidden | not_saved | keeps_unmodified, .HelpString = u"Milliseconds for all scripts of one call; 0 for no limit"}),
    Kept({.Id = 2041, .Category = 'A', .Name = u"ScriptMemoryLimit", .Type = Type::Int32, .Default = 256, .Options = hidden | not_saved | keeps_unmodified, .HelpString = u"Megabytes for the scripts of the next file"}),
    Kept({.Id = 2042, .Category = 'A', .Name = u"AllowScriptPrinting", .Type = Type::Boolean, .Default = 1, .Options = hidden | not_saved | keeps_unmodified, .HelpString = u"Scripts may print"}),
    Kept({.Id = 2005, .Category = 'A', .Name = u"UndoRedoEnabled", .Type = Type::Boolean, .Default = 1, .Options = hidden, .HelpString = u"Off, changes need less time and memory, and can't be taken back"}),
    Kept({.Id = 2006, .Name = u"UseHTTPForOpenOrSave", .Type = Type::Boolean, .Options = hidden | no_default | not_saved}),
    Kept({.Id = 2007, .Category = 'A', .Name = u"LimitPageSizeToDOCXMax", .Type = Type::Boolean, .Options = for_all, .HelpString = u"Larger pages are opened as small as word processors want them"}),
    Kept({.Id = 2008, .Category = 'A', .Name = u"OCRImageZoomLevel", .Type = Type::Int32, .Default = 600, .Options = hidden | not_saved}),
    At(raises_events, {.Id = 2009, .Category = 'A', .Name = u"RaiseObjectAttributeChangeEvents", .Type = Type::Boolean, .Options = hidden | not_saved | AttributeOption100, .HelpString = u"For the event ObjectAttributeChanged"}),
    Kept({.Id = 2010, .Category = 'A', .Name = u"ObjectsBorderMarkerColor", .Type = Type::Color, .Options = for_all}),
    Kept({.Id = 2011, .Category = 'A', .Name = u"SaveCompressedPDF", .Type = Type::Enum, .Default = 2, .Options = hidden | no_default | not_saved | AttributeOption100 | keeps_unmodified, .Values = u"/0No compression of XRef table or PDF objects/1Compression of XRef table only/2Compression of XRef table and PDF objects"}),
    Kept({.Id = 2012, .Name = u"HttpUsername", .Type = Type::QVString, .Options = hidden | no_default | not_saved, .HelpString = u"For files with web addresses"}),
    Kept({.Id = 2013, .Name = u"HttpPassword", .Type = Type::QVString, .Options = hidden | no_default | not_saved, .HelpString = u"For files with web addresses"}),
    Kept({.Id = 2014, .Category = 'A', .Name = u"ForceImageReencoding", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 2015, .Category = 'A', .Name = u"ShowObjectsBorderMarkerTemplate", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 2016, .Category = 'A', .Name = u"ObjectsBorderMarkerColorTemplate", .Type = Type::Color, .Options = for_all}),
    Kept({.Id = 2017, .Category = 'A', .Name = u"UseImageBrushForXPSImageBrushFills", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 2018, .Category = 'A', .Name = u"UseOldFormFieldsCopyPasteMethod", .Type = Type::Boolean, .Options = not_saved}),
    Kept({.Id = 2019, .Category = 'A', .Name = u"UsePageImageCaching", .Type = Type::Boolean, .Options = not_saved | keeps_unmodified}),
    Kept({.Id = 2020, .Category = 'A', .Name = u"SendPenDataToPrinter", .Type = Type::Boolean, .Options = for_all}),
    Kept({.Id = 2021, .Category = 'A', .Name = u"CheckboxDrawsX", .Type = Type::Boolean, .Options = not_saved}),
    At(Date<&qvPDFDocInfo::CreationDate>(), {.Id = 2022, .Category = 'X', .Name = u"CreationDate", .Type = Type::QVString, .Options = hidden | no_default | not_saved, .Check = OnlyIf<IsDate>}),
    At(Date<&qvPDFDocInfo::ModDate>(), {.Id = 2023, .Category = 'X', .Name = u"ModDate", .Type = Type::QVString, .Options = hidden | no_default | not_saved, .Check = OnlyIf<IsDate>}),
};
// clang-format on
static_assert(qvHasUniqueIds(rows));
// Ties the list of ids and names that the engine's code uses to the rows above. Each entry needs a
// row with the same id and the same name, so renaming or renumbering on one side alone stops the
// build instead of leading to a wrong setting. Rows that the list lacks are no error.
static_assert(std::ranges::all_of(qvSettingIds, [](const qvSettingId& setting) {
  return std::ranges::any_of(
      rows, [&](const Attribute& row) { return row.Id == setting.id && row.Name == setting.name; });
}));

}  // namespace

// Tells which rows are content of the document rather than settings of how it is shown, printed or
// saved. OnBeforeSetAttribute reports a change for them, and KeepsValue compares their values. A
// new row that writes into the document has to be added to the names here, unless it is a
// reference; otherwise setting it isn't reported by OnBeforeSetAttribute.
bool qvIsPartOfDocument(const Attribute& row) {
  // clang-format off
  constexpr qvSettingKey parts[] = {
      u"Title", u"Subject", u"Author", u"Keywords", u"Creator", u"Producer", u"CreationDate",
      u"ModDate", u"MetadataStream", u"DocumentLanguage", u"PageLayout", u"PageMode",
      u"ViewerPreferences", u"PageNumbers"};
  // clang-format on
  return row.IsReference() || row.Id == attachments_id ||
         std::ranges::count(parts, row.Id, &qvSettingKey::id) != 0;
}

const AttributeTable& qvReportDoc::GetAttributeTable() const {
  // Built at the first call and shared by all documents after that; the language sees to it that
  // this happens once, even with several threads. The rows it is made from are constants and live
  // as long as the program.
  static const AttributeTable table(rows);
  return table;
}

// Asks the top document, whichever document it is called on. It goes through GetAttribute like a
// reader from outside, so the access of the row decides where the value comes from, and defaults
// count.
AttributeValue qvReportDoc::GetSetting(const qvSettingKey& key) {
  AttributeValue value;
  // The result isn't looked at. If GetAttribute fails, the caller gets what is in the value by
  // then, and isn't told.
  topDocument().GetAttribute(key, value);
  return value;
}

// Looks only into the settings of this very document, without going to the top document and
// without a default. Null means that nothing is kept here under this id, which lets a caller tell
// a value that was set from the usual one; GetSetting can't do that. The pointer leads into the
// map: it stays good while other settings are added, but not once this entry is removed.
const AttributeValue* qvReportDoc::FindSetting(const qvSettingKey& key) const {
  const auto found = settings_.find(key.id);
  return found == settings_.end() ? nullptr : &found->second;
}

// Writes straight into the settings of this document. The row's check, OnBeforeSetAttribute and
// its report of a change are all passed by, so this suits values that the engine itself works out,
// such as the package in OnGetAttribute. The id is used as it is given, just as in FindSetting.
void qvReportDoc::KeepSetting(const qvSettingKey& key, AttributeValue value) {
  settings_[key.id] = std::move(value);
}

// Runs for each row that is about to be read, and has work to do for XAML alone. The access of
// that row merely looks a value up, so the value has to be made first.
HRESULT qvReportDoc::OnGetAttribute(const Attribute& attribute) {
  if (attribute.Id != AttributeId::XAML) return S_OK;
  AttributeValue::Data package;
  const HRESULT result = GetServices().ExportToXaml(*this, package);
  // An export that fails leaves an earlier package in place, and its code is returned to the
  // caller. A good one replaces the earlier package, so each reading exports anew and a change of
  // the document shows up in the next one.
  if (SUCCEEDED(result)) KeepSetting(attribute, std::move(package));
  return result;
}

HRESULT qvReportDoc::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue&) {
  // Dynamic attributes end here: they neither drop the cached pages nor report a change from this
  // function.
  if (attribute.IsDynamic()) return S_OK;
  // Many of them bear on how pages look. The view paints later, and follows its zoom by itself.
  if (attribute.Id != qvSettingKey(u"ZoomFactor").id) InvalidatePageCache(*this);
  // ReadOnly or ZoomFactor, for instance, aren't part of the document and report nothing here,
  // while Title or PageLayout do. This happens before the value is set, so it doesn't depend on
  // how the setter ends.
  if (qvIsPartOfDocument(attribute)) ObjectChanged(*this);
  return S_OK;
}

// What a host asks for counts as asked for, also where that is the usual.
bool qvReportDoc::KeepsValue(const Attribute& row, const AttributeValue& value) {
  // Attachments are compared as a set of objects and not as values. The document is as the list
  // wants it if the list lacks none of its attachments and has no others. With a and b in the
  // document, a list of both gives true, and a list of a alone gives false, as b would have to go.
  if (const auto* const listed = value.As<AttributeValue::Objects>();
      listed && row.Id == attachments_id) {
    const qvReportAttachment::Choice choice = qvReportAttachment::Compare(*this, *listed);
    return choice.missing.empty() && !choice.has_others;
  }
  // The passwords aren't in the list of qvIsPartOfDocument, yet they are to be compared as well,
  // so they are named here.
  const bool is_password =
      row.Id == qvSettingKey(u"OwnerPassword").id || row.Id == qvSettingKey(u"UserPassword").id;
  // For other rows the answer is false without a comparison. ToolTips set to 1 thus isn't taken
  // for a value that the document has already, though 1 is its default. For the rows that are
  // compared, qvPDFObject::KeepsValue decides.
  return (qvIsPartOfDocument(row) || is_password) && qvPDFObject::KeepsValue(row, value);
}

void qvReportDoc::HideAdvancedProperties() {
  // The switch belongs to Attribute and not to this document, so calling this on one document
  // isn't limited to its own rows.
  Attribute::HideAdvanced(true);
}
