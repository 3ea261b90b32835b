// What a save asks of a signature. It vouches for all bytes of the file but its own, so it can
// only be made when everything else is written.
#pragma once

#include <cstdint>

class qvIOBasic;

class IqvPDFSignature {
 public:
  // The whole file stands in the stream, from position 0 on, with room for the signature where its
  // object wrote itself. Fills that room, and what the object says about the signed bytes, in
  // place. False when it can't be signed; the save fails then.
  virtual bool Sign(qvIOBasic& file) = 0;
  // Its object, byte for byte the same, now stands so much further behind.
  virtual void MovePlaces(std::int64_t by) = 0;

 protected:
  ~IqvPDFSignature() = default;
};
