/*
 * Page objects are drawn, hit, dragged, turned and exchanged with annotations, and the results are
 * compared in twentieths of a point. A recording context keeps the bounds, pen, clip and owner at
 * each path, so equal positions in its lists belong to the same call. View and HostOfView record
 * repaint requests and notices in the same way. They are attached to the document by address and
 * have to be detached before they go out of scope.
 */
#include <gmock/gmock.h>

#include "pdf/document/annotations/annot.h"
#include "report/document/showing/report_view.h"
#include "report/objects/shapes/line.h"
#include "tests/report/test_document.h"

namespace {

using Reason = Varkel::Folvane::qvRefreshEventReasons;

// Keeps what was drawn last, and with which state.
class Recorder : public qvDC {
 public:
  void DrawPath(const qvPathRef& path, FillRule) override {
    boxes.push_back(path->Bounds());
    pens.push_back(State().pen);
    clips.push_back(State().clip);
    owners.push_back(GetOwner());
    last = path;
  }
  std::vector<qvRectF> boxes;
  std::vector<qvPen> pens;
  std::vector<qvClipRef> clips;
  std::vector<IqvDrawingOwner*> owners;
  qvPathRef last;
};

TEST(Drawing, APageDrawsItsObjectsInOrderWithTheirOwnState) {
  const auto document = MakeTestDocument();
  const auto path = qvMakeRef<qvPDFObject>(qvObjectTypePolygon);
  qvPathBuilder triangle;
  triangle.MoveTo({100, 100});
  triangle.LineTo({500, 100});
  triangle.LineTo({500, 900});
  triangle.Close();
  path->SetPath(triangle.Finish(), FillRule::Winding);
  path->SetClip(qvClip::Rectangle(nullptr, {100, 100, 300, 300}));
  const auto line = qvMakeRef<qvLine>();
  // A line's rectangle holds its start and end, so left may exceed right. The bounds of the drawn
  // path are in order again, 1000 to 2000.
  line->SetBoundRect(qvRect{2000, 900, 1000, 1000});
  line->SetPen(qvPen(60, qvRGB(255, 0, 0), qvPen::Dashed));
  const auto hidden = qvMakeRef<qvLine>();
  hidden->SetHidden(-1);
  document->AddObject(path, 0);
  document->AddObject(line, 0);
  document->AddObject(hidden, 0);
  EXPECT_EQ(line->GetName().ToUTF8(), "qvLine1");

  Recorder dc;
  document->DrawPageObjects(dc, 0);
  // Two paths come from three objects, as the hidden line is skipped. The clip of the first must
  // not leak into the second, and no owner may remain once the page is done.
  ASSERT_EQ(dc.boxes.size(), 2u);
  EXPECT_EQ(dc.boxes[0], (qvRectF{100, 100, 500, 900}));
  EXPECT_EQ(dc.clips[0], path->GetClip());
  EXPECT_EQ(dc.owners[0], path.get());
  EXPECT_EQ(dc.boxes[1], (qvRectF{1000, 900, 2000, 1000}));
  EXPECT_EQ(dc.clips[1], nullptr);
  EXPECT_EQ(dc.pens[1], line->GetPen());
  EXPECT_EQ(dc.GetOwner(), nullptr);

  // What is inside of the rectangle moves with it.
  path->Move(50, -40);
  Recorder moved;
  document->DrawPageObjects(moved, 0);
  EXPECT_EQ(moved.boxes[0], (qvRectF{150, 60, 550, 860}));
  EXPECT_EQ(moved.clips[0]->GetRectangle(), (qvRectF{150, 60, 350, 260}));
  EXPECT_TRUE(document->IsModified());
  EXPECT_EQ(document->DeleteObject(*path).get(), path.get());
  EXPECT_EQ(document->GetPage(0)->GetObjects().size(), 2u);
}

TEST(Drawing, ArrowsPointFromStartToEnd) {
  const auto arrow = qvMakeRef<qvArrow>();
  arrow->SetBoundRect(qvRectF{1000, 3000, 1000, 1000});  // upwards
  arrow->SetAttribute(u"ArrowHeadWidth", 15);
  Recorder dc;
  arrow->Draw(dc);
  // A head of 15 points, two thirds of it to either side; the shaft is 3 points wide.
  const qvRectF& box = dc.boxes.at(0);
  EXPECT_NEAR(box.left, 800, 0.1);
  EXPECT_NEAR(box.right, 1200, 0.1);
  EXPECT_NEAR(box.top, 1000, 0.1);
  EXPECT_NEAR(box.bottom, 3000, 0.1);
  // The shaft reaches 30 units to either side, so 1020 is inside and 1040 is not. The head is 300
  // long and ends at y = 1300; at 1295 it reaches 200 * 295 / 300, about 197, to either side,
  // which still takes in x = 1180.
  EXPECT_TRUE(dc.last->Contains({1020, 2900}, FillRule::EvenOdd));
  EXPECT_FALSE(dc.last->Contains({1040, 2900}, FillRule::EvenOdd));
  EXPECT_TRUE(dc.last->Contains({1180, 1295}, FillRule::EvenOdd));
  EXPECT_FALSE(dc.last->Contains({1180, 1305}, FillRule::EvenOdd));
}

TEST(Mouse, HitsHandlesThenTheObject) {
  struct Case {
    qvPoint point;
    int selected;
    int unselected;
  };
  const auto object = qvMakeRef<qvPDFObject>(qvObjectTypePolygon);
  object->SetBoundRect(qvRect{1000, 1000, 3000, 2000});
  const auto line = qvMakeRef<qvLine>();
  line->SetBoundRect(qvRect{0, 0, 1000, 0});
  const auto check = [](qvPDFObject& hit, std::initializer_list<Case> cases) {
    for (const Case& c : cases) {
      hit.SetSelected(true);
      EXPECT_EQ(hit.HitTestHandle(c.point), c.selected) << c.point.x << " " << c.point.y;
      hit.SetSelected(false);
      EXPECT_EQ(hit.HitTestHandle(c.point), c.unselected) << c.point.x << " " << c.point.y;
    }
  };
  // A handle is reported by its own number, the object itself by -1 and a miss by 0. Handles
  // answer while the object is selected and go before the object. They reach 100 units, so x = 900
  // hits and 899 does not; the object reaches 40 units beyond its edge, to 960.
  check(*object, {{{900, 1100}, qvPDFObject::TopLeft, 0},
                  {{899, 1100}, 0, 0},
                  {{960, 1500}, -1, -1},
                  {{959, 1500}, 0, 0},
                  {{3000, 2000}, qvPDFObject::BottomRight, -1},
                  {{2000, 1000}, -1, -1}});
  // A flat line has no area, so the distance decides: 39 units hit and 40 miss. At x = 1050 the
  // handle still answers, but the line itself is too far away.
  check(*line, {{{500, 39}, -1, -1},
                {{500, 40}, 0, 0},
                {{0, 0}, qvPDFObject::TopLeft, 0},
                {{1050, 0}, qvPDFObject::BottomRight, 0}});

  // Dragged beyond the other end, a line only turns around.
  EXPECT_EQ(line->ResizeByHandle(qvPDFObject::TopLeft, {1500, 30}), (qvPoint{1500, 30}));
  EXPECT_EQ(line->GetIntegerRect(), (qvRect{1500, 30, 1000, 0}));
  line->SetTracking(qvPDFObject::Tracking::Constrained);
  // The point given is a distance, not a target: the end goes from (1000, 0) by (-800, 100) to
  // (200, 100). Constrained tracking then keeps the longer direction, 1300 across against 70 down,
  // and makes the line level at y = 30.
  line->ResizeByHandle(qvPDFObject::BottomRight, {-800, 100});
  EXPECT_EQ(line->GetIntegerRect(), (qvRect{1500, 30, 200, 30}));
}

TEST(Mouse, RectanglesTurnWithTheirPage) {
  const auto object = qvMakeRef<qvPDFObject>(qvObjectTypePolygon);
  const qvRect rect{100, 200, 300, 400};
  const auto turned = [&](int degrees) {
    object->SetBoundRect(rect);
    object->Rotate(degrees, 12240, 15840);
    return object->GetIntegerRect();
  };
  // The sizes passed are those of the page after the turn. At 90 degrees x becomes 12240 - y, so
  // 400 gives 11840; at -90 degrees y becomes 15840 - x, so 300 gives 15540.
  EXPECT_EQ(turned(90), (qvRect{11840, 100, 12040, 300}));
  EXPECT_EQ(turned(-90), (qvRect{200, 15540, 400, 15740}));
  EXPECT_EQ(turned(180), (qvRect{11940, 15440, 12140, 15640}));
}

struct View : qvReportView {
  using qvReportView::qvReportView;
  void InvalidatePageRect(const qvRect& rect, std::size_t) override { dirty.push_back(rect); }
  void InvalidatePage(std::optional<std::size_t>) override {}
  qvPoint GetClientSize() const override { return {}; }

  std::vector<qvRect> dirty;
};

struct HostOfView : IqvControlContainer {
  void NotifyStateChange(Reason reason, qvPDFObject*, int) override { told.push_back(reason); }

  std::vector<Reason> told;
};

TEST(Moving, TellsViewAndHost) {
  const auto document = MakeTestDocument();
  View view(*document);
  document->SetView(&view);
  HostOfView host;
  document->GetContainer().Set(&host);
  document->SetNotifyContainer(true);
  const auto line = qvMakeRef<qvLine>();
  line->SetBoundRect(qvRect{100, 100, 200, 200});
  document->AddObject(line, 0);
  view.dirty.clear();
  line->SetNotifyContainer(true);
  line->Move(1000, 0);
  // The old and the new place both need painting, with 70 units around the line: 100 - 70 = 30.
  // Further requests are allowed here, whereas the host must get exactly two notices in this
  // order.
  EXPECT_THAT(view.dirty,
              testing::IsSupersetOf({qvRect{30, 30, 270, 270}, qvRect{1030, 30, 1270, 270}}));
  line->SetSelected(true);
  EXPECT_EQ(document->GetPrimarySelectedObject(), line.get());
  EXPECT_THAT(host.told, testing::ElementsAre(Reason::qvRefreshObjectMoved,
                                              Reason::qvRefreshSelectedObjectChange));
  // View and host were declared after the document and so are destroyed before it; the document
  // must let go of them first.
  document->SetView(nullptr);
  document->GetContainer().Set(nullptr);
}

TEST(Annotations, StandWhereTurnedPagesShowThem) {
  const auto document = MakeTestDocument();
  qvPageFormat& format = document->Pdf().GetPagePtr(0)->GetPageFormat();
  format.SetMediaBox(0, 0, 500, 300);
  format.SetCropBox(100, 50, 500, 300);
  struct Case {
    int rotation;
    qvPointF place;  // of the point (110, 70): 10 from the left, 20 from the bottom
  };
  // The crop box is 400 by 250 points. Unturned, y is (250 - 20) * 20 = 4600; at 90 degrees the
  // two distances swap; at 180 degrees x is (400 - 10) * 20 = 7800.
  for (const Case& c :
       {Case{0, {200, 4600}}, {90, {400, 200}}, {180, {7800, 400}}, {270, {4600, 7800}}}) {
    format.Rotation = c.rotation;
    EXPECT_EQ(document->GetPageMatrix(0).Apply({110, 70}), c.place) << c.rotation;
  }
}

TEST(Annotations, OfLinesKeepWhatNobodyChanged) {
  const auto document = MakeTestDocument();
  const auto source = qvMakeRef<qvPDFAnnot>("Line");
  for (const float number : {72, 100, 300, 400})
    source->figure.Edit().L.AddFloat(number);
  for (const float number : {72, 100, 300, 400})
    source->Rect.AddFloat(number);
  for (const float number : {1, 0, 0})
    source->C.AddFloat(number);
  source->Contents = qvString::FromWide(u"Länge");
  source->F = 4 | 128;
  source->AP = qvVariant::Dictionary({{"N", qvVariant::Dictionary({})}});

  const auto line = qvMakeRef<qvLine>(document.get());
  line->SetPage(0);
  ASSERT_EQ(line->ReadFromPDFAnnotation(*source), S_OK);
  EXPECT_EQ(line->GetIntegerRect(), (qvRect{1440, 8000, 6000, 2000}));  // rises
  EXPECT_EQ(line->GetPen().GetColor(), qvRGB(255, 0, 0));
  EXPECT_TRUE(line->IsAnnotation());
  // Nothing was set, so the annotation comes back as it was: it gets no name in NM and keeps its
  // appearance.
  EXPECT_EQ(line->WriteToPDFAnnotation().get(), source.get());
  EXPECT_EQ(source->NM.GetLength(), 0);
  EXPECT_FALSE(source->AP.IsEmpty());

  // Top is the y of the line's start, although that lay below the end. 1000 units from the top are
  // 500 - 50 = 450 points in L, and the end stays at 400.
  line->SetAttribute(u"Top", 1000);
  const auto written = line->WriteToPDFAnnotation();
  ASSERT_EQ(written.get(), source.get());
  EXPECT_EQ(written->figure->L.GetFloat(1), 450);
  EXPECT_EQ(written->figure->L.GetFloat(3), 400);
  EXPECT_EQ(written->Contents.ToUTF8(), "Länge");
  EXPECT_EQ(written->F, 4 | 128);
  EXPECT_TRUE(written->FindAppearanceByState());

  // A flat line of its own still has a box.
  const auto flat = qvMakeRef<qvLine>(document.get());
  flat->SetBoundRect(qvRect{1440, 1440, 2880, 1440});
  const auto fresh = flat->WriteToPDFAnnotation();
  ASSERT_TRUE(fresh);
  EXPECT_GT(fresh->GetRect().Height(), 0);
}

}  // namespace
