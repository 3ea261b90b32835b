/*
 * Holds the settings of a data section and offers them as attributes: each row of the table joins
 * an Id and a name to a member of the section or of one of its two groups. Reading and writing by
 * attribute goes straight to these members, and nothing is computed or checked here.
 */
#include "report/objects/containers/section.h"

#include "report/model/object_rows.h"

qvSection::qvSection(qvReportDoc* document) : qvObject(qvObjectTypeSection, document) {
  // Called here because virtual calls made in the base class's constructor don't reach this class
  // yet.
  qvSection::Init();
}

// Makes the access to one field of one group: InGroup<1, &Group::filter>() reads and writes
// groups_[1].filter. Index and field are template arguments, so the lambdas capture nothing and
// the rows can be constant expressions.
template <int Index, auto Member>
constexpr AttributeAccess qvSection::InGroup() {
  return qvAccess<qvSection>(
      [](const qvSection& section) { return AttributeValue(section.groups_[Index].*Member); },
      [](qvSection& section, AttributeValue&& value) {
        auto& member = section.groups_[Index].*Member;
        // The type of member is a reference, hence the comparison with bool&. Any number but 0
        // becomes true; every other field is taken to be a string, so a field of a third type
        // would need a branch of its own.
        if constexpr (std::is_same_v<decltype(member), bool&>) {
          member = value.ToInteger() != 0;
        } else {
          member = value.ToString();
        }
      });
}

// Ids 1 to 5 are those of the section, 6 to 9 those of the first group and 10 to 13 those of the
// second. The number in a name is one more than the index, so GroupBy2 belongs to groups_[1]. A
// third group would need four more rows and a larger groups_.
const AttributeTable& qvSection::GetAttributeTable() const {
  using This = qvSection;
  using enum AttributeType;
  // These texts are named once since several rows share them.
  constexpr std::u16string_view table_help = u"Secondary table name";
  constexpr std::u16string_view group_help = u"Group by clause";
  constexpr std::u16string_view filter_help = u"Data filter for secondary table";
  constexpr std::u16string_view page_help = u"Page break before group";
  constexpr std::u16string_view section_page_help = u"Page break before the section";
  // clang-format off
  static constexpr Attribute rows[] = {
      qvObjectRows::Name,
      {.Id = 1, .Category = 'S', .Name = u"MainTable", .Type = String, .HelpString = u"Main table", .Access = qvAccessMember<&This::main_table_>()},
      {.Id = 2, .Category = 'S', .Name = u"Groups", .Type = Int16, .HelpString = u"Group count", .Access = qvAccessMember<&This::group_count_>()},
      {.Id = 3, .Category = 'S', .Name = u"Filter", .Type = String, .HelpString = u"Data filter for main table", .Access = qvAccessMember<&This::filter_>()},
      {.Id = 4, .Category = 'S', .Name = u"NewPageBefore", .Type = Boolean, .HelpString = section_page_help, .Access = qvAccessMember<&This::on_new_page_>()},
      {.Id = 5, .Category = 'S', .Name = u"DeleteEmpty", .Type = Boolean, .Default = 1, .HelpString = section_page_help, .Access = qvAccessMember<&This::deletes_empty_>()},
      {.Id = 6, .Category = 'G', .Name = u"Secondary1", .Type = String, .HelpString = table_help, .Access = InGroup<0, &Group::table>()},
      {.Id = 7, .Category = 'G', .Name = u"GroupBy1", .Type = String, .HelpString = group_help, .Access = InGroup<0, &Group::group_by>()},
      {.Id = 8, .Category = 'G', .Name = u"Filter1", .Type = String, .HelpString = filter_help, .Access = InGroup<0, &Group::filter>()},
      {.Id = 9, .Category = 'G', .Name = u"NewPageBefore1", .Type = Boolean, .HelpString = page_help, .Access = InGroup<0, &Group::on_new_page>()},
      {.Id = 10, .Category = 'G', .Name = u"Secondary2", .Type = String, .HelpString = table_help, .Access = InGroup<1, &Group::table>()},
      {.Id = 11, .Category = 'G', .Name = u"GroupBy2", .Type = String, .HelpString = group_help, .Access = InGroup<1, &Group::group_by>()},
      {.Id = 12, .Category = 'G', .Name = u"Filter2", .Type = String, .HelpString = filter_help, .Access = InGroup<1, &Group::filter>()},
      {.Id = 13, .Category = 'G', .Name = u"NewPageBefore2", .Type = Boolean, .HelpString = page_help, .Access = InGroup<1, &Group::on_new_page>()},
      qvObjectRows::ObjectTypeOf(qvObjectTypeSection)};
  // clang-format on
  static const AttributeTable table(rows);
  // Made at the first call and shared by all sections, so the reference stays valid after a
  // section is gone.
  return table;
}
