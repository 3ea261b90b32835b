// How the attributes of a class are written down: one const row for each, in the order in which
// hosts list them. A row knows its value through two functions, so reading an attribute costs
// what reading the member costs.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "platform/base.h"

class AttributeValue;
class qvObject;
class FString;
struct qvSharedReference;

// Numbers as files and hosts know them.
enum class AttributeType : std::uint16_t {
  Int16 = 2,
  Int32 = 3,
  Single = 4,
  Boolean = 11,
  String = 14,
  Format = 15,  // a mask for numbers and dates
  PlainString = 16,
  Enum = 512,
  Color = 513,  // COLORREF; -1 = none
  Font = 514,   // a font key
  File = 515,
  Object = 516,
  Data = 517,
  CLSID = 518,
  Field = 519,  // a field's name
  Points = 520,
  Array = 8192,
  ObjArray = 8193,
  FString = 8194,        // rich text as its plain text
  TaggedFString = 8195,  // the same with its tags; never stored
  QVString = 8196,
  EnumSingle = 8197,  // a float with names for some values
  StringArray = 8198,
  NarrowString = 8199,
  FloatArray = 8200,
  QVText = 8711,
};

enum AttributeOptions : std::uint32_t {
  AttributeIsHidden = 0x1,  // from property lists
  AttributeIsReadOnly = 0x2,
  AttributeHasNoDefault = 0x4,  // Init leaves the value alone
  AttributeIsNotSaved = 0x8,
  AttributeWasInteger = 0x10,        // a float that records before version 3 hold as an integer
  AttributeIsOutsideRecords = 0x20,  // neither saved nor loaded
  AttributeIsGlobal = 0x80,          // one value for all documents
  AttributeIsSharedByName = 0x200,   // of Object attributes
  AttributeOption40 = 0x40,          // these two mean something to hosts only
  AttributeOption100 = 0x100,
  AttributeKeepsUnmodified = 0x400,  // a change doesn't mark the document modified
};

// A number, or a text where the attribute is one.
struct AttributeDefault {
  constexpr AttributeDefault(std::int32_t value = 0) : number(value) {}
  constexpr AttributeDefault(std::u16string_view value) : text(value) {}
  constexpr AttributeDefault(const char16_t* value) : text(value) {}
  std::int32_t number = 0;  // of Object attributes the type of object to begin with
  std::u16string_view text;
};

struct Attribute;

// Where the value is. The row comes along for values that stand in the row itself.
struct AttributeAccess {
  AttributeValue (*get)(const qvObject&, const Attribute&) = nullptr;
  void (*set)(qvObject&, const Attribute&, AttributeValue&&) = nullptr;
  // In place of both, for references to shared objects. Null when there is none and none is to
  // be made.
  qvSharedReference* (*reference)(qvObject&, bool make) = nullptr;
  // Beside both, for rich text: records hold it with its formats.
  FString* (*text)(qvObject&) = nullptr;
};

struct Attribute {
  std::uint16_t Id = 0;  // unique in its class; from 4096 to 32767: an attribute of one object
  char Category = 0;     // group in property lists; 'A' = advanced, 'I' = added by the host
  std::u16string_view Name = {};
  AttributeType Type = AttributeType::Int32;
  AttributeDefault Default = 0;
  std::uint32_t Options = 0;
  std::u16string_view HelpString = {};
  std::u16string_view Values = {};  // "/0None/1Horizontal"; of File attributes a filter
  AttributeAccess Access = {};
  // Before anything is changed: it may settle the value, and anything but S_OK refuses it.
  HRESULT (*Check)(qvObject&, AttributeValue&) = nullptr;
  // Of object arrays whose elements only their owner can make.
  qvObject* (*NewElement)(qvObject& owner) = nullptr;

  bool Is(std::uint32_t option) const { return (Options & option) != 0; }
  // As hosts see them: the tables are constant, so advanced rows are hidden by one switch.
  std::uint32_t GetOptions() const;
  static void HideAdvanced(bool hide);
  bool IsReference() const {
    return Type == AttributeType::Object && Is(AttributeIsSharedByName) && Access.reference;
  }
  bool IsDynamic() const { return Id >= 4096 && Id < 32768; }
};

// Ids that mean the same in every class.
namespace AttributeId {
constexpr std::uint16_t Name = 65535, Left = 65534, Top = 65533, Right = 65532, Bottom = 65531,
                        Page = 65530, Locked = 65529, HyperLink = 65528, ObjectType = 65527,
                        Hidden = 65525, Annotation = 65524, XAML = 65523, StartOffset = 65522,
                        EndOffset = 65521, LeftF = 65518, TopF = 65517, RightF = 65516,
                        BottomF = 65515, StrokeColorArray = 65514, FillColorArray = 65513,
                        FillBrushRefID = 65512, Opacity = 65511;
constexpr std::uint16_t FirstDynamic = 4096, LastDynamic = 32767;
}  // namespace AttributeId

// The rows of one class with what finds them quickly. Made once, when somebody first asks; a
// class keeps it as a static const of its GetAttributeTable.
class AttributeTable {
 public:
  explicit AttributeTable(std::span<const Attribute> rows);

  std::span<const Attribute> Rows() const { return rows_; }
  // Null when there is none. Names in any case.
  const Attribute* Find(std::uint16_t id) const;
  const Attribute* Find(std::u16string_view name) const;

 private:
  std::span<const Attribute> rows_;
  std::vector<std::uint16_t> by_id_;  // places of rows
  std::vector<std::uint16_t> by_name_;
};

// By which an attribute can be asked for.
class AttributeKey {
 public:
  constexpr AttributeKey(int id) : id_(static_cast<std::uint16_t>(id)) {}
  constexpr AttributeKey(std::u16string_view name) : name_(name) {}
  constexpr AttributeKey(const char16_t* name) : name_(name) {}
  constexpr AttributeKey(const Attribute& row) : row_(&row) {}
  constexpr AttributeKey(const Attribute* row) : row_(row) {}

 private:
  friend class qvObject;
  const Attribute* row_ = nullptr;
  std::u16string_view name_;
  std::uint16_t id_ = 0;
};
