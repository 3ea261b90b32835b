/*
 * Stands between a host and the window that shows a document. The members for layout, scrolling
 * and aids run a lambda on the window through link_, so the values they read and set live there.
 * The object itself keeps raw pointers to what the host lends: for a bar the window also gets the
 * bar's own window, while the two controls are looked up again through the session when the window
 * needs them. Those calls go the other way, from the window through the session to this view and
 * out to the host by CallHost.
 */
#include "managed/report_view.h"

#include "managed/inside/window_link.h"
#include "view/window/report_view_wnd.h"

namespace Varkel::Folvane {

using namespace Inside;

namespace {

using ViewWindow = qvReportViewWnd;

// It finds the control through the document each time: the host may take that away at any call.
class qvPropertiesManaged final : public IqvProperties {
 public:
  explicit qvPropertiesManaged(Session& session) : session_(session) {}

  void SetObject(qvObject& object) override {
    // The handle is made before the host is called, so that nothing after this line touches the
    // engine's object again. The document goes to the control ahead of the object, and each Tell
    // looks the control up anew because the first call may have removed it.
    const IqvObject handle = Link::Handle(session_, &object);
    Tell([&](IqvPropertiesCtrl& control) { control.SetDocument(*session_.Owner()); });
    Tell([&](IqvPropertiesCtrl& control) { control.SetObject(handle); });
  }
  bool GetAlwaysVisible() override {
    // This stays the answer when Tell finds no control to ask.
    bool is_visible = false;
    Tell([&](IqvPropertiesCtrl& control) { is_visible = control.AlwaysVisible(); });
    return is_visible;
  }
  void DoModal() override { Tell(std::mem_fn(&IqvPropertiesCtrl::DoModal)); }
  void DoModeless() override { Tell(std::mem_fn(&IqvPropertiesCtrl::DoModeless)); }
  void InitObjectList() override { Tell(std::mem_fn(&IqvPropertiesCtrl::InitObjectList)); }
  void AddObject(const qvString& name) override {
    Tell([&](IqvPropertiesCtrl& control) { control.AddObject(name.ToUTF8()); });
  }
  void AnnounceCommand(IqvCommandTool command) override {
    Tell([&](IqvPropertiesCtrl& control) { control.AnnounceCommand(command); });
  }

 private:
  template <class Work>
  void Tell(Work work) {
    // Work is dropped silently once the document or the view is gone. SetObject relies on this
    // check, since its lambda dereferences Owner().
    if (!session_.Owner() || !session_.view) return;
    if (IqvPropertiesCtrl* const control = session_.view->PropertiesCtrlInterface())
      CallHost([&] { work(*control); });
  }

  Session& session_;  // owns the view that owns this
};

// Shows the host's grid dialog and returns the step chosen there. Nothing comes back when there is
// no control, when DoModal answers false, or when the control was taken away while the dialog was
// open.
std::optional<int> AskForGridStep(Session& session) {
  // This is a lambda and not a stored pointer because DoModal runs code of the host, after which
  // the view or its control may be another one or none.
  const auto control = [&] { return session.view ? session.view->GridCtrlInterface() : nullptr; };
  return CallHost([&]() -> std::optional<int> {
    // The last test repeats the first on purpose: it guards the GridSteps call below against a
    // control that went away during DoModal.
    if (!control() || !control()->DoModal() || !control()) return std::nullopt;
    return control()->GridSteps();
  });
}

}  // namespace

// ---- Life ------------------------------------------------------------------------------

IqvReportView::IqvReportView(IqvPanel& parent, IqvDocument& document)
    : link_(std::make_unique<WindowLink>(parent, document, [](qvReportDoc& shown) {
        // The link takes a maker instead of a finished window, which lets the same WindowLink
        // serve other kinds of window, such as the one of IqvTextEdit.
        return std::make_shared<ViewWindow>(shown);
      })) {}

IqvReportView::~IqvReportView() {
  try {
    // The document is released only if it still names this view. If another view has taken over in
    // the meantime, that one stays in place.
    if (IqvDocument* const document = GetDocument(); document && document->GetView() == this)
      document->SetView(nullptr);
  } catch (...) {  // of a handler; a destructor has nobody to hand it to
  }
}

IqvDocument* IqvReportView::GetDocument() const {
  // The local shared_ptr keeps the session alive while its owner is read.
  const std::shared_ptr<Session> session = link_->FindSession();
  return session ? session->Owner() : nullptr;
}

// ---- The window ------------------------------------------------------------------------

void IqvReportView::Create(const IqvRectangle& rect) {
  link_->Create(rect);
}

void IqvReportView::MoveWindow(int x, int y, int width, int height) {
  link_->MoveWindow(x, y, width, height);
}

void IqvReportView::SetFocus() {
  link_->SetFocus();
}

void IqvReportView::SetToolTipText(std::string_view text) {
  link_->With<ViewWindow>(
      [&](ViewWindow& view) { view.GetHover().SetUsualToolTip(std::string(text)); });
}

// ---- Layout ----------------------------------------------------------------------------

IqvReportViewType IqvReportView::ReportView() const {
  return link_->With<ViewWindow>([](ViewWindow& view) { return view.GetReportView(); });
}

void IqvReportView::SetReportView(IqvReportViewType type) {
  link_->With<ViewWindow>([&](ViewWindow& view) { view.SetReportView(type); });
}

void IqvReportView::ComputeLayout() {
  link_->With<ViewWindow>([](ViewWindow& view) { view.ComputeLayout(); });
}

IqvReportView::Size IqvReportView::LogicalViewSize() const {
  const qvPoint size =
      link_->With<ViewWindow>([](ViewWindow& view) { return view.GetLogicalViewSize(); });
  return {size.x, size.y};
}

int IqvReportView::Rel2AbsX(int x) const {
  // The window converts whole points, so the coordinate that isn't asked for goes in as 0 and is
  // dropped from the result: Rel2AbsX(40) converts {40, 0} and returns its x. The three members
  // below work alike.
  return link_->With<ViewWindow>([&](ViewWindow& view) { return view.Rel2Abs({x, 0}).x; });
}

int IqvReportView::Rel2AbsY(int y) const {
  return link_->With<ViewWindow>([&](ViewWindow& view) { return view.Rel2Abs({0, y}).y; });
}

int IqvReportView::Abs2RelX(int x) const {
  return link_->With<ViewWindow>([&](ViewWindow& view) { return view.Abs2Rel({x, 0}).x; });
}

int IqvReportView::Abs2RelY(int y) const {
  return link_->With<ViewWindow>([&](ViewWindow& view) { return view.Abs2Rel({0, y}).y; });
}

IqvRectangle IqvReportView::GetScreenCoordinates(std::string_view object_name) const {
  const auto rect = link_->With<ViewWindow>([&](ViewWindow& view) -> std::optional<qvRect> {
    // The cast gives null both for an unknown name and for an object of another kind, so one test
    // below covers the two. It must come before the page is read from the object.
    const auto* const object =
        dynamic_cast<qvPDFObject*>(view.GetDocument().FindObject(qvString::FromUTF8(object_name)));
    if (!object || !view.GetLayout().Shows(static_cast<std::size_t>(object->GetPage())))
      return std::nullopt;
    return view.GetScreenCoordinates(*object);
  });
  return rect ? IqvRectangle{rect->left, rect->top, rect->right, rect->bottom}
              : IqvRectangle{-1, -1, -1, -1};
}

// ---- Scrolling -------------------------------------------------------------------------

int IqvReportView::Scroll(int x, int y) {
  const qvPoint moved = link_->With<ViewWindow>([&](ViewWindow& view) {
    return view.Scroll({x, y});
  });
  // Only one direction is reported. Scroll(10, 30) may move both ways but returns the vertical
  // distance, while Scroll(10, 0) returns the horizontal one.
  return y != 0 ? moved.y : moved.x;
}

void IqvReportView::ScrollRectIntoView(const IqvRectangle& rect) {
  link_->With<ViewWindow>([&](ViewWindow& view) {
    view.ScrollIntoView({rect.left, rect.top, rect.right, rect.bottom});
  });
}

void IqvReportView::Navigate(IqvNavigateOption option) {
  link_->With<ViewWindow>([&](ViewWindow& view) { view.Navigate(option); });
}

// ---- Aids ------------------------------------------------------------------------------

IqvGridViewType IqvReportView::GridView() const {
  return link_->With<ViewWindow>([](ViewWindow& view) { return view.grid_view; });
}

void IqvReportView::SetGridView(IqvGridViewType type) {
  link_->With<ViewWindow>([&](ViewWindow& view) {
    // The exchange stores the new type and yields the old one, so setting the same type again
    // causes no refresh.
    if (std::exchange(view.grid_view, type) != type) view.GetDocument().RefreshContainerEx({});
  });
}

int IqvReportView::GridStep() const {
  return link_->With<ViewWindow>([](ViewWindow& view) { return view.GetGridStep(); });
}

void IqvReportView::SetGridStep(int step) {
  link_->With<ViewWindow>([&](ViewWindow& view) { view.SetGridStep(step); });
}

bool IqvReportView::ShowMargins() const {
  return link_->With<ViewWindow>([](ViewWindow& view) { return view.shows_margins; });
}

void IqvReportView::SetShowMargins(bool show) {
  link_->With<ViewWindow>([&](ViewWindow& view) {
    view.shows_margins = show;
    view.GetDocument().RefreshContainerEx({});
  });
}

// ---- What the host lends it ------------------------------------------------------------

template <class Bar, class Member>
void IqvReportView::Lend(Bar* bar, Bar*& kept, Member member) {
  // The host's pointer is kept for FindLent, while the window gets the bar's own window. A null
  // bar clears both.
  kept = bar;
  link_->With<ViewWindow>([&](ViewWindow& view) {
    using Window = std::remove_pointer_t<decltype((view.bars.*member).get())>;
    // Window is the type that the chosen member of Bars points to, so that one template serves
    // scroll bars and rulers. The layout is computed after this assignment in order to see the new
    // set of bars.
    view.bars.*member = bar ? bar->link_->template Find<Window>() : nullptr;
    view.ComputeLayout();
  });
}

// A bar that the host has disposed of has no window any more.
template <class Bar, class Member>
Bar* IqvReportView::FindLent(Bar* kept, Member member) const {
  // The kept pointer is not dereferenced here, because the bar behind it may be gone. The window's
  // own pointer decides: after a lent bar's window is destroyed, IsWindow is false and the answer
  // is null, though the field still holds the old address.
  const ViewWindow* const view = link_->Find<ViewWindow>();
  return view && view->bars.*member && (view->bars.*member)->IsWindow() ? kept : nullptr;
}

// A getter and its setter must name the same field and the same member of Bars. Otherwise FindLent
// would test one bar and hand back another.
IqvScrollBar* IqvReportView::GetHorzScrollBar() const {
  return FindLent(horizontal_bar_, &ViewWindow::Bars::horizontal);
}

IqvScrollBar* IqvReportView::GetVertScrollBar() const {
  return FindLent(vertical_bar_, &ViewWindow::Bars::vertical);
}

IqvRulerBar* IqvReportView::GetHorzRulerBar() const {
  return FindLent(horizontal_ruler_, &ViewWindow::Bars::horizontal_ruler);
}

IqvRulerBar* IqvReportView::GetVertRulerBar() const {
  return FindLent(vertical_ruler_, &ViewWindow::Bars::vertical_ruler);
}

void IqvReportView::SetHorzScrollBar(IqvScrollBar* bar) {
  Lend(bar, horizontal_bar_, &ViewWindow::Bars::horizontal);
}

void IqvReportView::SetVertScrollBar(IqvScrollBar* bar) {
  Lend(bar, vertical_bar_, &ViewWindow::Bars::vertical);
}

void IqvReportView::SetHorzRulerBar(IqvRulerBar* ruler) {
  Lend(ruler, horizontal_ruler_, &ViewWindow::Bars::horizontal_ruler);
}

void IqvReportView::SetVertRulerBar(IqvRulerBar* ruler) {
  Lend(ruler, vertical_ruler_, &ViewWindow::Bars::vertical_ruler);
}

void IqvReportView::SetPropertiesCtrlInterface(IqvPropertiesCtrl* control) {
  // The adapter made below gets the session and not this pointer. It reads properties_ through
  // PropertiesCtrlInterface at each call, so this field decides which control is reached.
  properties_ = control;
  link_->With<ViewWindow>([&](ViewWindow& view) {
    view.properties =
        control ? std::make_shared<qvPropertiesManaged>(*link_->FindSession()) : nullptr;
  });
}

void IqvReportView::SetGridCtrlInterface(IqvGridCtrl* control) {
  grid_ = control;
  link_->With<ViewWindow>([&](ViewWindow& view) {
    // The callback is installed for a null control too, and AskForGridStep then returns nothing.
    // It holds the session by reference, so the session must outlive the window's use of it.
    view.ask_grid_step = [&session = *link_->FindSession()] { return AskForGridStep(session); };
  });
}

}  // namespace Varkel::Folvane
