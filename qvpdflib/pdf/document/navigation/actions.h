// Actions: what happens on a click, when a page opens, when a field changes. Each type has a class
// with the keys of its own; types that no class here knows stay as they are.
#pragma once

#include <vector>

#include "pdf/document/navigation/destination.h"
#include "pdf/syntax/objects/core_object.h"

class qvPDFAnnot;
class qvPDFFileSpecification;

class qvPDFAction : public qvPDFCoreObject {
 public:
  explicit qvPDFAction(std::string_view type = {}) { Begin(type); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName S;                         // "GoTo", "URI" ...
  qvPDFObjArray<qvPDFAction> Next;  // done after it

  // The action and all that follow it, in the order in which they are done.
  std::vector<qvPDFAction*> GetChain();

 protected:
  // What every constructor does last.
  void Begin(std::string_view type) {
    SetDefaults();
    S = type;
  }
};

// GoTo in this document, GoToR in another file, GoToE in an embedded one.
class qvPDFActionGoTo : public qvPDFAction {
 public:
  explicit qvPDFActionGoTo(std::string_view type = "GoTo") { Begin(type); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFDestination> D;
  qvPDFLink<qvPDFFileSpecification> F;
  qvVariant NewWindow;  // a boolean; without it the user's settings decide
  qvVariant T;          // the way to the embedded file

  // Null for other files.
  qvPDFDestination* GetDestination() const { return S == "GoTo" ? D.Get() : nullptr; }
};

class qvPDFActionLaunch : public qvPDFAction {
 public:
  qvPDFActionLaunch() { Begin("Launch"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFFileSpecification> F;
  qvVariant Win;  // more about the program, for one system
  qvVariant NewWindow;
};

class qvPDFActionThread : public qvPDFAction {
 public:
  qvPDFActionThread() { Begin("Thread"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFFileSpecification> F;
  qvVariant D;  // the thread: its object, its number or its title
  qvVariant B;  // the bead in it
};

class qvPDFActionURI : public qvPDFAction {
 public:
  qvPDFActionURI() { Begin("URI"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::string URI;
  bool IsMap = false;  // adds the place of the click
};

class qvPDFActionSound : public qvPDFAction {
 public:
  qvPDFActionSound() { Begin("Sound"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFCoreObject> Sound;
  double Volume = 1;
  bool Synchronous = false;
  bool Repeat = false;
  bool Mix = false;
};

class qvPDFActionMovie : public qvPDFAction {
 public:
  qvPDFActionMovie() { Begin("Movie"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFAnnot> Annotation;
  qvString T;        // or its title
  qvName Operation;  // Play, Stop, Pause, Resume
};

class qvPDFActionHide : public qvPDFAction {
 public:
  qvPDFActionHide() { Begin("Hide"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvVariant T;    // annotations, names of fields, or an array of them
  bool H = true;  // false shows them
};

class qvPDFActionNamed : public qvPDFAction {
 public:
  qvPDFActionNamed() { Begin("Named"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName N;  // NextPage, PrevPage, FirstPage, LastPage, or a command of the viewer
};

// Sends the values of a form, or sets them back.
class qvPDFActionForm : public qvPDFAction {
 public:
  explicit qvPDFActionForm(std::string_view type = "SubmitForm") { Begin(type); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFFileSpecification> F;  // where to
  CVariantArray Fields;                 // fields or their names
  std::int32_t Flags = 0;
};

class qvPDFActionImportData : public qvPDFAction {
 public:
  qvPDFActionImportData() { Begin("ImportData"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFFileSpecification> F;
};

class qvPDFActionJavascript : public qvPDFAction {
 public:
  qvPDFActionJavascript() { Begin("JavaScript"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvVariant JS;  // a text, or a stream with it

  qvString GetScript() const;
  void SetScript(const qvString& script) { JS = qvVariant::Text(script); }
};

class qvPDFActionSetOCGState : public qvPDFAction {
 public:
  qvPDFActionSetOCGState() { Begin("SetOCGState"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  CVariantArray State;  // ON, OFF or Toggle, each before the layers that it is for
  bool PreserveRB = true;
};

class qvPDFActionRendition : public qvPDFAction {
 public:
  qvPDFActionRendition() { Begin("Rendition"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFCoreObject> R;
  qvPDFLink<qvPDFAnnot> AN;
  qvVariant OP;  // 0 play, 1 stop, 2 pause, 3 resume, 4 play or resume
  qvVariant JS;
};

class qvPDFActionTransition : public qvPDFAction {
 public:
  qvPDFActionTransition() { Begin("Trans"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvVariant Trans;
};

class qvPDFActionGoTo3DView : public qvPDFAction {
 public:
  qvPDFActionGoTo3DView() { Begin("GoTo3DView"); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFAnnot> TA;
  qvVariant V;
};

// The actions of events, each under the name of its event. Annotations have E and X (the mouse
// comes and goes), D and U (its button), Fo and Bl (the focus), PO, PC, PV and PI (the page opens,
// closes, shows, hides); fields K, F, V and C (a key, format, validate, calculate); pages O and C;
// documents WC, WS, DS, WP and DP (before closing; before and after saving and printing).
class qvPDFAdditionalActions : public qvPDFCoreObject {
 public:
  // The events that have an action, in the order of the file.
  std::vector<std::string> GetEvents() const;
  qvPDFAction* GetAction(std::string_view event);
  // Null removes it.
  void SetAction(std::string_view event, qvRef<qvPDFAction> action);
};
