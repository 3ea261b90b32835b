// A layer of the document, as hosts see and change it: what is drawn on it is shown, printed or
// exported only while the layer says so. The document keeps its layers in its attribute "Layers".
// Layers are objects for the sake of their attributes; they lie on no page and are never drawn.
#pragma once

#include "report/objects/pdf_object.h"

class qvLayer : public qvPDFObject {
 public:
  explicit qvLayer(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;

  // By which objects and configurations name the layer.
  const qvString& GetLayerID() const { return id_; }
  void SetLayerID(const qvString& id) { id_ = id; }

  const qvString& GetDisplayName() const { return display_name_; }
  void SetDisplayName(const qvString& name) { display_name_ = name; }

  // When the document is opened. While it is open, the layer is shown unless it IsHidden().
  bool OpensShown() const { return view_state_.IsEqualA("ON"); }
  void SetOpensShown(bool shown);
  bool IsPrinted() const { return print_state_.IsEqualA("ON"); }
  bool IsExported() const { return export_state_.IsEqualA("ON"); }
  // Has a host set these? Layers of files may be printed and exported just as they are shown.
  bool HasOwnPrintState() const { return has_own_print_state_; }
  bool HasOwnExportState() const { return has_own_export_state_; }

 protected:
  void OnValueKept(const Attribute& attribute) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  void OnAttributeLoaded(const Attribute& attribute) override;
  void postLoad() override;

 private:
  void Settle(const Attribute& attribute);

  qvString id_;
  qvString display_name_;
  qvString creator_;
  qvString creator_subtype_;
  qvString export_state_;
  qvString view_state_;
  qvString current_view_state_;  // until the document is closed
  qvString language_;
  qvString is_preferred_language_;
  float least_zoom_ = 0;
  float greatest_zoom_ = 0;
  qvString print_subtype_;
  qvString print_state_;
  qvString user_type_;
  qvString user_name_;
  qvString page_element_;
  bool has_own_print_state_ = false;
  bool has_own_export_state_ = false;
};

// For attributes whose row lists the texts that make sense: is it one of them? Case counts.
bool qvIsListedValue(const Attribute& row, const qvString& text);
// Any other text becomes the attribute's default.
void qvKeepListedValue(qvObject& object, const Attribute& row);
