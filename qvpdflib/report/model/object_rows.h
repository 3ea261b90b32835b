// Rows that stand in the tables of all classes.
#pragma once

#include "report/model/attributes/access.h"
#include "report/model/attributes/row_makers.h"

// Gives rows that class tables can share because they reach the value through qvObject alone, not
// through a derived class. They are compile-time constants, with lambdas that read the object and,
// for the name, move a new value into it as a string.
struct qvObjectRows : qvRowMakers {
  static constexpr Attribute Name{
      .Id = AttributeId::Name,
      .Category = 'A',
      .Name = u"Name",
      .Type = AttributeType::String,
      .HelpString = u"Object reference",
      .Access = qvAccess<qvObject>(
          [](const qvObject& object) { return object.GetName(); },
          [](qvObject& object, AttributeValue&& value) { object.SetName(value.ToString()); })};

  // Its accessor has no setter, and AttributeIsNotSaved makes the record writer skip the row: a
  // record carries the type in its header, where the reader needs it before an object exists.
  static constexpr Attribute ObjectType{
      .Id = AttributeId::ObjectType,
      .Category = 'A',
      .Name = u"ObjectType",
      .Type = AttributeType::Enum,
      .Options = AttributeIsReadOnly | AttributeIsNotSaved,
      .Values =
          u"/1qvObjectTypeLine/2qvObjectTypeFrame/5qvObjectTypeText/6qvObjectTypeField"
          u"/7qvObjectTypePicture/8qvObjectTypePolygon/16qvObjectTypeTable/17qvObjectTypeExcel"
          u"/18qvObjectTypeWord/19qvObjectTypeGraph/20qvObjectTypeOLE/21qvObjectTypeCheckBox"
          u"/22qvObjectTypeStickyNote/23qvObjectTypeHighlight/24qvObjectTypeSelection"
          u"/30qvObjectTypeDocument/31qvObjectTypePage/33qvObjectTypeCell/36qvObjectTypeArrow"
          u"/38qvObjectTypeExternal/39qvObjectTypeSignature/45qvObjectTypeBarcode"
          u"/46qvObjectTypeActionGoTo/47qvObjectTypeActionLaunch/48qvObjectTypeActionThread"
          u"/49qvObjectTypeActionURI/50qvObjectTypeActionHide/51qvObjectTypeActionOCGState"
          u"/52qvObjectTypeActionJavaScript/53qvObjectTypeActionForm/54qvObjectTypeDestination"
          u"/55qvObjectTypeInternalField",
      .Access = qvAccess<qvObject>([](const qvObject& object) { return object.GetType(); })};
  // With the number that the objects of a class have.
  static constexpr Attribute ObjectTypeOf(ObjectTypeConstants type) {
    // The common row states no default, so each type gets its own copy: for qvObjectTypeTable the
    // default becomes 16.
    return WithDefault(ObjectType, static_cast<std::int32_t>(type));
  }
};
