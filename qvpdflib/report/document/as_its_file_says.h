// Is the document as its file says? While it is, its signatures stay good, the title of a viewer
// has no star, and nobody is asked whether to save. A change takes that away; undoing all that was
// done since brings it back.
//
// Two files can be meant: the one that was opened or signed last, whose bytes the document still
// reads, and the one that was saved last. Each top document has one of these. It hears of every
// change, and the undo manager tells it which of them its levels take back.
#pragma once

#include <cstddef>
#include <cstdint>

class qvAsItsFileSays {
 public:
  bool IsAsOpened() const { return opened_.is_reached; }
  bool IsAsSaved() const { return saved_.is_reached; }

  void Opened() { opened_ = Here(); }  // or signed
  void Saved() { saved_ = Here(); }
  void NotSaved() { saved_ = {}; }
  void Changed();

  // ---- What the undo manager tells, with the levels that can be undone from now on ----
  void LevelAdded(std::size_t levels);
  // The newest ones have become one.
  void LevelsJoined(std::size_t levels);
  void Replayed(std::size_t levels);
  // No level leads back to what was before.
  void LevelsForgotten(std::size_t levels);

  // While it lives, something is done that levels tell as a whole, if they have grown by its end.
  // One inside of another belongs to that. There may be nobody to ask.
  class Change {
   public:
    explicit Change(qvAsItsFileSays* file);
    ~Change();
    Change(const Change&) = delete;
    Change& operator=(const Change&) = delete;

    // By now a level was added, or what is done can't be undone.
    void NeedLevel();
    // The newest level tells this, too.
    void JoinNewestLevel();
    // What is done is nothing that a file would say, or is being undone.
    void LeaveFile() { leaves_file_ = true; }

   private:
    friend class qvAsItsFileSays;
    qvAsItsFileSays* file_;
    Change* outer_ = nullptr;
    std::size_t levels_ = 0;  // when it began
    std::uint32_t count_ = 0;
    bool lacks_level_ = false;
    bool leaves_file_ = false;
  };

  // While it lives, the document does to itself what it does again the next time: to be looked at,
  // printed or saved. That leaves no mark.
  class Unasked {
   public:
    explicit Unasked(qvAsItsFileSays& file);
    ~Unasked();

   private:
    qvAsItsFileSays& file_;
    bool was_as_opened_;
    bool was_as_saved_;
    Change change_;
  };

  // While the host is asked, or a script runs. What they do meanwhile is no part of the change that
  // is going on.
  class HostTurn {
   public:
    explicit HostTurn(qvAsItsFileSays* file);
    ~HostTurn();
    HostTurn(const HostTurn&) = delete;
    HostTurn& operator=(const HostTurn&) = delete;

   private:
    qvAsItsFileSays* file_;
    Change* interrupted_ = nullptr;
  };

 private:
  // A state of the document, told by what leads to it.
  struct Place {
    bool is_reached = false;  // the document is there
    bool is_known = false;    // undo and redo can lead there
    std::size_t levels = 0;
    std::uint32_t untold = 0;
  };
  Place Here() const { return {true, change_ == nullptr, levels_, untold_}; }
  bool IsHere(const Place& place) const {
    return place.is_known && place.levels == levels_ && place.untold == untold_;
  }

  std::size_t levels_ = 0;
  std::uint32_t untold_ = 0;  // changes that no level takes back
  Change* change_ = nullptr;  // the innermost one that goes on
  Place opened_{true, true};
  Place saved_{true, true};
};
