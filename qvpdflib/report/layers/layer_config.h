// A way to show the document's layers: which are on, how viewers list them, which exclude each
// other, and when they are switched by what they are meant for. Lists name layers by id, as text;
// the layers themselves are looked up when somebody asks, so they may come and go.
#pragma once

#include <string>
#include <vector>

#include "report/layers/layer.h"

// Layers that are switched for an event ("View", "Print", "Export") by these of their properties.
struct qvLayerUsageApplication {
  std::string event;
  std::vector<qvString> categories;
  std::vector<qvLayer*> layers;  // the document's
};

class qvLayerConfig : public qvPDFObject {
 public:
  explicit qvLayerConfig(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;

  void SetConfigName(const qvString& name) { config_name_ = name; }

  // ---- For the default configuration, which follows the document's layers ----
  bool BeginsWithAllOn() const { return !base_state_.IsEqualA("OFF"); }
  void Switch(const qvLayer& layer, bool on);
  void AddToOrder(const qvLayer& layer);

  // What a text stands for, as far as it could be read. Ids that no layer has are passed over.
  template <class T>
  struct Reading {
    std::vector<T> items;
    bool complete = true;
  };
  using Layers = Reading<qvLayer*>;
  using UsageApplications = Reading<qvLayerUsageApplication>;
  Layers GetLayersOn() const { return ReadLayers(on_); }
  Layers GetLayersOff() const { return ReadLayers(off_); }
  Layers GetOrder() const { return ReadLayers(order_); }
  Layers GetRadioButtonGroups() const { return ReadLayers(radio_button_groups_); }
  Layers GetLockedLayers() const { return ReadLayers(locked_); }
  UsageApplications GetUsageApplications() const;

 protected:
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  void OnAttributeLoaded(const Attribute& attribute) override;
  void postLoad() override;

 private:
  Layers ReadLayers(const qvString& list) const;

  qvString config_name_;
  qvString creator_;
  qvString base_state_;
  qvString on_;  // "[(first) [(second) (third)]]"
  qvString off_;
  qvString intent_;
  qvString order_;
  qvString list_mode_;
  qvString radio_button_groups_;
  qvString locked_;
  qvString usage_applications_;  // "Event:View;Category:Zoom;Layers:first;|Event: ..."
};
