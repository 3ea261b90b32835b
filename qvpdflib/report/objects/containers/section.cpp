#include "report/objects/containers/section.h"

#include "report/model/object_rows.h"

qvSection::qvSection(qvReportDoc* document) : qvObject(qvObjectTypeSection, document) {
  qvSection::Init();
}

template <int Index, auto Member>
constexpr AttributeAccess qvSection::InGroup() {
  return qvAccess<qvSection>(
      [](const qvSection& section) { return AttributeValue(section.groups_[Index].*Member); },
      [](qvSection& section, AttributeValue&& value) {
        auto& member = section.groups_[Index].*Member;
        if constexpr (std::is_same_v<decltype(member), bool&>) {
          member = value.ToInteger() != 0;
        } else {
          member = value.ToString();
        }
      });
}

const AttributeTable& qvSection::GetAttributeTable() const {
  using This = qvSection;
  using enum AttributeType;
  constexpr std::u16string_view table_help = u"Secondary table name";
  constexpr std::u16string_view group_help = u"Group by clause";
  constexpr std::u16string_view filter_help = u"Data filter for secondary table";
  constexpr std::u16string_view page_help = u"Page break before group";
  constexpr std::u16string_view section_page_help = u"Page break before the section";
  // clang-format off
  static constexpr Attribute rows[] = {
      qvObjectRows::Name,
      {1, 'S', u"MainTable", String, {}, 0, u"Main table", {}, qvAccessMember<&This::main_table_>()},
      {2, 'S', u"Groups", Int16, 0, 0, u"Group count", {}, qvAccessMember<&This::group_count_>()},
      {3, 'S', u"Filter", String, {}, 0, u"Data filter for main table", {}, qvAccessMember<&This::filter_>()},
      {4, 'S', u"NewPageBefore", Boolean, 0, 0, section_page_help, {}, qvAccessMember<&This::on_new_page_>()},
      {5, 'S', u"DeleteEmpty", Boolean, 1, 0, section_page_help, {}, qvAccessMember<&This::deletes_empty_>()},
      {6, 'G', u"Secondary1", String, {}, 0, table_help, {}, InGroup<0, &Group::table>()},
      {7, 'G', u"GroupBy1", String, {}, 0, group_help, {}, InGroup<0, &Group::group_by>()},
      {8, 'G', u"Filter1", String, {}, 0, filter_help, {}, InGroup<0, &Group::filter>()},
      {9, 'G', u"NewPageBefore1", Boolean, 0, 0, page_help, {}, InGroup<0, &Group::on_new_page>()},
      {10, 'G', u"Secondary2", String, {}, 0, table_help, {}, InGroup<1, &Group::table>()},
      {11, 'G', u"GroupBy2", String, {}, 0, group_help, {}, InGroup<1, &Group::group_by>()},
      {12, 'G', u"Filter2", String, {}, 0, filter_help, {}, InGroup<1, &Group::filter>()},
      {13, 'G', u"NewPageBefore2", Boolean, 0, 0, page_help, {}, InGroup<1, &Group::on_new_page>()},
      qvObjectRows::ObjectTypeOf(qvObjectTypeSection)};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}
