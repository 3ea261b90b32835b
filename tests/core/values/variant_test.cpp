/*
 * Checks the values that can hold a number, a text, an array, a dictionary or a shared object. The
 * tests read them as other types, copy and move them, and change the source afterwards to see what
 * a copy owns. An object that reports its own end shows when the last reference is gone.
 */
#include "core/values/variant.h"

#include <gtest/gtest.h>

namespace {

class CountedObject : public qvPDFObjBase {
 public:
  // The flag belongs to the test and has to outlive the object, whose destructor still writes to
  // it.
  explicit CountedObject(bool& alive) : alive_(alive) { alive_ = true; }
  ~CountedObject() override { alive_ = false; }
  int GetObjectType() const override { return 2; }

 private:
  bool& alive_;
};

TEST(Variant, NumbersAreReadFromWhateverHoldsOne) {
  CVariantArray values;
  values.Add(qvVariant::Integer(3));
  values.AddFloat(0.5f);
  values.Add(qvVariant::ByteString("1.5"));
  values.Add(qvVariant::WideText(u"-2"));
  values.Add(qvVariant::Boolean(true));
  values.Add(qvVariant::Name("DeviceRGB"));
  values.Add(qvVariant::Double(1e300));
  // The Boolean and the name are no numbers, so they give the fallback of 9, as index 99 does
  // below.
  const float expected[] = {3, 0.5f, 1.5f, -2, 9, 9};
  for (std::size_t i = 0; i < std::size(expected); ++i)
    EXPECT_EQ(values.GetFloat(i, 9), expected[i]);
  EXPECT_EQ(values.GetFloat(99, 9), 9);
  // The text "1.5" loses its fraction, and 1e300 stops at the largest int.
  EXPECT_EQ(values.GetInteger(2), 1);
  EXPECT_EQ(values.GetInteger(6), 0x7FFFFFFF);
  EXPECT_EQ(values[5].Text().Bytes(), "DeviceRGB");
}

TEST(Variant, CopiesOwnTheirArraysAndShareTheirObjects) {
  bool alive = false;
  {
    CVariantArray inner;
    // The length is given because the text has a zero inside, where a plain literal would end.
    inner.Add(qvVariant::ByteString(std::string_view("a\0b", 3)));
    inner.Add(qvVariant::Object(qvMakeRef<CountedObject>(alive)));
    CVariantArray outer;
    outer.Add(qvVariant::Array(std::move(inner)));
    CVariantArray copy;
    copy.Copy(outer);
    // Emptying the source drops its reference to the object, so from here on the copy alone keeps
    // it alive.
    outer[0].GetArray()->RemoveAll();
    ASSERT_EQ(copy[0].GetArray()->GetCount(), 2u);
    EXPECT_EQ(copy[0].GetArray()->GetAt(0).Text().GetLength(), 3);
    EXPECT_TRUE(alive);
    qvVariant moved = std::move(copy[0]);
    EXPECT_TRUE(copy[0].IsEmpty());
    EXPECT_TRUE(qvVariant(copy[0]).IsEmpty());
    EXPECT_EQ(moved.GetArray()->GetAt(1).GetObject()->GetObjectType(), 2);
  }
  EXPECT_FALSE(alive);
}

TEST(Variant, HoldsTextsOfAnyLength) {
  for (const std::size_t length : {0, 1, 12, 13, 300}) {
    const std::string text(length, 'x');
    qvVariant name = qvVariant::Name(text);
    const qvVariant copy = name;
    // A new text in the source must not reach the copy; the zero at its end counts as one more
    // byte.
    name = qvVariant::ByteString(text + '\0');
    EXPECT_EQ(copy.Bytes(), text);
    EXPECT_EQ(name.Bytes().size(), length + 1);
    EXPECT_FALSE(copy == name);
    EXPECT_EQ(qvName(text), copy.Bytes());
    EXPECT_EQ(qvVariant::WideText(std::u16string(length, u'\u0416')).Wide().size(), length);
  }
}

TEST(Variant, DictionariesKeepTheirOrder) {
  qvDictionary keys{{"B", qvVariant::Integer(1)}, {"A", qvVariant::Reference(7, 2)}};
  keys.Set("B", qvVariant::Decimal(250, 2));
  // The dictionary gets a copy of itself as it is now, so the inner one still has "A" after the
  // outer one gives it away.
  keys.Set("C", qvVariant::Dictionary(keys));
  EXPECT_EQ(keys["B"].ToDouble(), 2.5);
  EXPECT_EQ(keys.Take("A").GetNumber(), 7u);
  // Looking up a missing name gives an empty value and adds no entry: the count below is still 2.
  EXPECT_TRUE(keys["A"].IsEmpty());
  EXPECT_FALSE(keys.Remove("A"));
  ASSERT_EQ(keys.GetCount(), 2u);
  EXPECT_EQ(keys.begin()->name, "B");
  EXPECT_EQ((*keys["C"].GetDictionary())["A"].GetGeneration(), 2);
}

}  // namespace
