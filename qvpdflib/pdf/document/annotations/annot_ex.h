// Comments and drawings on a page: everything that markup annotations have beyond others. This
// class serves all subtypes that have none of their own.
#pragma once

#include "pdf/document/annotations/annot.h"
#include "pdf/document/back_link.h"

class qvPDFFileSpecification;

// How a field or a button looks when its appearance is made anew.
class qvPDFAppearanceMK : public qvPDFCoreObject {
 public:
  qvPDFAppearanceMK() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::int32_t R = 0;  // turned by so many degrees
  qvArray<double> BC;  // border and background: 0, 1, 3 or 4 colour components
  qvArray<double> BG;
  qvString CA;  // its text; that under the mouse, with the button down
  qvString RC;
  qvString AC;
  qvPDFLink<qvPDFResource> I;  // the same as pictures
  qvPDFLink<qvPDFResource> RI;
  qvPDFLink<qvPDFResource> IX;
  qvVariant IF;         // how they fit into it
  std::int32_t TP = 0;  // where the text stands beside the picture
};

class qvPDFAnnotEx : public qvPDFAnnot {
 public:
  explicit qvPDFAnnotEx(std::string_view subtype = {}) : qvPDFAnnot(subtype) {
    SetDefaults();
    Subtype = subtype;
  }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  double CA = 1;  // opacity

  // What comments have, but no simple shape.
  struct Comment {
    CVariantArray InkList;  // one array of numbers for each stroke
    std::int64_t CreationDate = 0;
    qvString Subj;
    qvVariant RC;               // Contents as rich text, or a stream with it
    qvPDFLink<qvPDFAnnot> IRT;  // the comment that it answers
    qvName RT;                  // R reply, Group
    qvName IT;                  // what it is meant for: "LineArrow", "FreeTextCallout"
    qvArray<double> IC;         // colour inside
    qvArray<double> RD;         // distances of the drawing from Rect
    qvVariant LE;               // line endings: a name, or two
    CVariantArray CL;           // line of a callout
    qvVariant BE;               // border effect: clouds
    qvPDFLink<qvPDFAppearanceMK> MK;
    qvPDFLink<qvPDFFileSpecification> FS;
    qvPDFBackLink<qvPDFAnnot> Parent;  // of a pop-up window: the annotation that it belongs to
  };
  qvOnDemand<Comment> comment;

 protected:
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;
};

// Makes each know the other; null takes the window away.
void qvSetPopup(qvPDFAnnot& annotation, qvRef<qvPDFAnnot> popup);
