/*
 * Ties the members of the usage classes to the keys of their PDF dictionaries: a row names the
 * kind of value, the member, a number, the key and its help text. The rows are data alone, and
 * nothing here switches a layer. Type and Subtype aren't declared in these classes but inherited,
 * so a change to them reaches beyond usage dictionaries.
 */
#include "pdf/document/layers/usage.h"

std::span<const DictionaryEntries> UsageCreatorInfo::GetKeyTable() const {
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::String, &UsageCreatorInfo::Creator>(2, "Creator",
                                                       {.since = 15, .help = u"Who made it"}),
      Key<KeyType::Name, &UsageCreatorInfo::Subtype>(3, "Subtype", {.since = 15, .help = u"Kind"}),
  };
  return keys;
}

std::span<const DictionaryEntries> UsageLanguage::GetKeyTable() const {
  // Preferred is a name such as ON, like the states in the other tables, and not a boolean,
  // although its help text asks a question.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::String, &UsageLanguage::Lang>(1, "Lang", {.since = 15, .help = u"Language"}),
      Key<KeyType::Name, &UsageLanguage::Preferred>(
          2, "Preferred", {.since = 15, .help = u"Also for its other kinds?"}),
  };
  return keys;
}

std::span<const DictionaryEntries> UsageExport::GetKeyTable() const {
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &UsageExport::ExportState>(1, "ExportState",
                                                    {.since = 15, .help = u"State in exports"}),
  };
  return keys;
}

std::span<const DictionaryEntries> UsageZoom::GetKeyTable() const {
  // The range includes min but not max: with 1 and 4, a zoom of 1 or 3.9 is inside and 4 is
  // outside.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Real, &UsageZoom::min>(1, "min", {.since = 15, .help = u"Least zoom"}),
      Key<KeyType::Real, &UsageZoom::max>(2, "max",
                                          {.since = 15, .help = u"Zoom from which it is hidden"}),
  };
  return keys;
}

std::span<const DictionaryEntries> UsagePrint::GetKeyTable() const {
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &UsagePrint::Subtype>(1, "Subtype",
                                               {.since = 15, .help = u"What it is on paper"}),
      Key<KeyType::Name, &UsagePrint::PrintState>(2, "PrintState",
                                                  {.since = 15, .help = u"State when printed"}),
  };
  return keys;
}

std::span<const DictionaryEntries> UsageView::GetKeyTable() const {
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &UsageView::ViewState>(1, "ViewState",
                                                {.since = 15, .help = u"State when opened"}),
  };
  return keys;
}

std::span<const DictionaryEntries> UsageUser::GetKeyTable() const {
  // Name is kept as a plain value because it can be one string or an array of them; Type tells
  // which kind of names they are.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &UsageUser::Type>(1, "Type", {.since = 15, .help = u"Kind of the names"}),
      Key<KeyType::Value, &UsageUser::Name>(2, "Name", {.since = 15, .help = u"For whom it is"}),
  };
  return keys;
}

std::span<const DictionaryEntries> UsagePageElement::GetKeyTable() const {
  // The class has no members of its own: its one key besides the object's id goes to the inherited
  // Subtype.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &UsagePageElement::Subtype>(1, "Subtype",
                                                     {.since = 15, .help = u"Part of a page"}),
  };
  return keys;
}
