// The graphics state, and the stack of the saved ones. A state is a plain value whose larger
// parts are shared and immutable, so a saved one never changes.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "psinterpreter/graphics/path.h"
#include "psinterpreter/objects/object.h"
#include "psinterpreter/output/paints.h"

// Parameters that are rarely set; of them only the transfer procedures act, on images.
struct psRendering {
  struct Screen {
    double frequency = 60;
    double angle = 0;
    psObject spot;  // a procedure or a halftone dictionary; null for the default
  };
  // Both for red, green, blue and gray; a null procedure is the empty one.
  std::array<psObject, 4> transfer;
  std::array<Screen, 4> screens;
  psObject black_generation;
  psObject undercolor_removal;
  psObject color_rendering;
};

struct psPageDevice {
  psObject parameters;  // a dictionary that never changes; null before the first request
  double width = 612;
  double height = 792;
  bool size_was_set = false;
  qvMatrix shift;           // of the page on its paper
  qvMatrix default_matrix;  // with what "Install" has added
};

struct psGState {
  explicit psGState(psMemory& memory) : path(memory) {}
  void Trace(psTracer& tracer) const;

  qvMatrix ctm;
  qvMatrix to_page;  // from device space, which inside a pattern's cell is the pattern's
  psPath path;
  psClipRef clip;
  struct SavedClip;
  std::shared_ptr<const SavedClip> saved_clips;  // by `clipsave`

  psColorRef color;  // as records get it; null in a Pattern space without a pattern
  // The colour as the program sees it.
  psColorSpaceRef color_space;
  psColorRef given_color;      // in a Pattern space that of an uncoloured pattern, or null
  psObject color_space_array;  // null for a device space that was never named
  psObject pattern;            // the dictionary
  // Inside an uncoloured pattern or a cached glyph: colour operators change nothing.
  bool color_is_fixed = false;

  psObject font;       // a dictionary, or null
  psObject root_font;  // what `setfont` was given, while a descendant of it is current

  psPen pen;
  float flatness = 1;
  float smoothness = 0;
  bool stroke_adjust = false;
  bool overprint = false;
  bool null_device = false;  // nothing reaches the client
  std::shared_ptr<const psRendering> rendering;
  std::shared_ptr<const psPageDevice> device;
};

struct psGState::SavedClip {
  psClipRef clip;
  std::shared_ptr<const SavedClip> below;
  int depth;
  psCharge charge;
};

// The storage of a gstate object.
struct psGStateStorage : psStorage {
  explicit psGStateStorage(psGState initial) : state(std::move(initial)) {}
  void Trace(psTracer& tracer) const override { state.Trace(tracer); }
  psGState state;
};

class psGraphics {
 public:
  explicit psGraphics(psMemory& memory);
  void Trace(psTracer& tracer) const;

  // Always the same object, whose content is exchanged.
  psGState& State() { return state_; }
  // What `initgraphics` does.
  void InitGraphics();
  // Puts the matrix in front of the CTM; undefinedresult when that overflows.
  void Concat(const qvMatrix& matrix);
  // Narrows the clip; the path is in points.
  void Clip(qvPathRef path, FillRule rule);
  // For 1, 3 or 4 components.
  const psColorSpaceRef& DeviceSpace(std::size_t components) const;
  // In DeviceGray, DeviceRGB or DeviceCMYK, by the number of values.
  void SetDeviceColor(std::span<const float> values);

  void GSave();
  void GRestore();
  void GRestoreAll();
  // The state that the next GRestore would bring back; null when there is none.
  const psGState* Saved() const { return stack_.empty() ? nullptr : &stack_.back().state; }
  // Saves the state as a floor, which GRestore doesn't take away. Answers what Unwind needs.
  std::uint64_t PushFloor(std::uint32_t save = 0);
  // Brings that state back, and drops it with all above; nothing when it is gone already.
  void Unwind(std::uint64_t floor);
  void UnwindSave(std::uint32_t save);

  // For operators that call a procedure: the state is as before when this goes, whatever the
  // procedure has saved, restored or thrown.
  class Scope {
   public:
    explicit Scope(psGraphics& graphics) : graphics_(graphics), floor_(graphics.PushFloor()) {}
    ~Scope() { graphics_.Unwind(floor_); }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    psGraphics& graphics_;
    std::uint64_t floor_;
  };

  int page_count = 0;   // complete pages
  int shown_count = 0;  // times that `showpage` or `copypage` has run
  // From a "%PS_PenDashPhase" comment: the phase of all later dashes, in line widths.
  std::optional<double> pen_dash_phase;

 private:
  struct SavedState {
    psGState state;
    std::uint64_t floor;  // 0 for `gsave`
    std::uint32_t save;   // the number of the `save` that made the floor, or 0
  };
  void Push(std::uint64_t floor, std::uint32_t save);

  psMemory& memory_;
  std::array<psColorSpaceRef, 3> device_spaces_;
  psGState state_;
  std::vector<SavedState> stack_;
  std::uint64_t last_floor_ = 0;
};
