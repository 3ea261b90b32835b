// Browsers and print drivers may put all that a page shows into forms. Where nobody else shows
// them, their own content can stand in the place of the calls: the page looks the same, and its
// words are objects like those of any other page.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "colorspace/images/image.h"
#include "report/objects/containers/members.h"

class qvFormXObject;

// What objects would show if the forms among them, and those in these, were all open. Each form is
// read only once: ten that show the next one ten times each are soon more than anybody can open.
class qvShownByForms {
 public:
  struct Count {
    std::size_t letters = 0;
    std::size_t objects = 0;
    bool has_endless = false;  // a form that shows itself, which is drawn only once
  };
  Count CountIn(const qvMembers& objects);
  Count CountIn(qvFormXObject& form);
  // Of all the forms, each once.
  std::size_t GetReadObjects() const { return read_objects_; }

 private:
  std::unordered_map<const qvPDFImage*, Count> known_;
  std::size_t read_objects_ = 0;
};

class qvOpenedForms {
 public:
  // What the content around them calls by name; the resources of the forms join these.
  explicit qvOpenedForms(qvResourceMap names) : names_(std::move(names)) {}

  // The content from which the objects were read, with all forms opened that hold words and look
  // the same then. They stood that many bytes before where they are in it now.
  Bytes Open(ByteView content, const qvMembers& objects, std::size_t shift = 0);

  const qvResourceMap& GetNames() const { return names_; }
  // The objects that gave way to theirs, and where the content of each stands now.
  struct Opened {
    const qvPDFObject* object;
    std::size_t start;
    std::size_t end;
  };
  const std::vector<Opened>& GetOpened() const { return opened_; }
  // The one whose content the structure of the document knows by its numbers; null without any.
  const qvRef<qvPDFImage>& GetTagged() const { return tagged_; }

 private:
  bool MayTakeNumbers(const qvPDFImage& form, ByteView content);
  std::optional<Bytes> Write(const qvFormXObject& form);

  qvShownByForms shown_;
  qvResourceMap names_;
  std::vector<Opened> opened_;
  qvRef<qvPDFImage> tagged_;
  bool has_numbers_ = false;  // those of one content mean nothing in another
};
