// Printing what a view shows.
#include <algorithm>
#include <utility>

#include "platform/frame/dialog.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/preview_view.h"
#include "platform/frame/strings.h"
#include "platform/frame/win_app.h"
#include "platform/window/run_beside.h"

namespace {

enum : unsigned { kCancelWindow = 30722, kDocumentName = 101, kPrinterName, kPageNumber };

using namespace layout;
const DialogTable kPrinting{kCancelWindow,
                            "",
                            {.width = 180},
                            Label{kDocumentName, ""}.Center().Plain(),
                            Label{kPrinterName, ""}.Center().Plain(),
                            Label{kPageNumber, ""}.Center().Plain(),
                            Buttons{IDCANCEL}.Centered()};

enum class Job { kNone, kRunning, kCancelled };
// Cancel sets this and AfxAbortProc reads it, so both have to run on the printing thread.
thread_local Job job = Job::kNone;

class CancelWindow : public CDialog {
 public:
  // The base isn't called, so the window stays until OnFilePrint destroys it.
  void OnCancel() override { job = Job::kCancelled; }
};

// Puts the value where the text says "%1".
std::string Fill(unsigned number, const std::string& value) {
  std::string text = LoadString(number);
  // The first %1 is replaced; a text without one stays as it is.
  if (const size_t at = text.find("%1"); at != std::string::npos) text.replace(at, 2, value);
  return text;
}

std::optional<PrinterSettings> program_printer;

}  // namespace

bool AfxAbortProc() {
  // Serving messages lets a click on Cancel arrive while OnFilePrint is busy. A false result
  // counts as cancelling too.
  if (job == Job::kRunning && !AfxServeWaitingMessages()) job = Job::kCancelled;
  return job != Job::kCancelled;
}

// A printer that has gone since it was chosen is replaced by the system's.
PrinterSettings GetProgramPrinter() {
  if (!program_printer) return GetDefaultPrinter();
  const std::vector<std::string> printers = GetPrinters();
  const std::string& chosen = program_printer->printer;
  // An empty name stands for printing into a PDF file and needs no installed printer.
  const bool exists = chosen.empty() || std::ranges::find(printers, chosen) != printers.end();
  return exists ? *program_printer : GetDefaultPrinter();
}

void SetProgramPrinter(const PrinterSettings& settings) { program_printer = settings; }

bool CView::DoPreparePrinting(CPrintInfo* info) {
  CPrintDialog& dialog = *info->m_pPD;
  // Settings that still equal the defaults count as not chosen.
  if (dialog.settings == PrinterSettings()) dialog.settings = GetProgramPrinter();
  if (!info->m_bPreview && !info->m_bDirect) {
    if (!dialog.owner) dialog.owner = GetTopLevelWindow(m_hWnd);
    if (dialog.DoModal() != IDOK) return false;
  }
  // The DC passes to the caller through info; OnFilePrint deletes it at the end.
  info->m_hDC = CreatePrinterDC(dialog.settings);
  return info->m_hDC;
}

// When GetMaxPage gives 0xFFFF, page 1 is printed and page 2 ends the loop in OnFilePrint.
void CView::OnPrepareDC(HDC, CPrintInfo* info) {
  // A view that knows nothing of pages has one.
  if (info) info->m_bContinuePrinting = info->GetMaxPage() != 0xFFFF || info->m_nCurPage == 1;
}

// Prints page by page while a cancel window shows the progress. Messages are served between pages,
// so the view may be destroyed and deleted meanwhile; what is needed afterwards is kept in locals,
// and the view's methods are called again after IsWindow(view) has confirmed that it is still
// there.
void CView::OnFilePrint() {
  CPrintInfo info;
  if (!OnPreparePrinting(&info) || !info.m_hDC) return;
  const std::string title = m_pDocument && !m_pDocument->GetTitle().empty()
                                ? m_pDocument->GetTitle()
                                : ::GetWindowText(GetTopLevelWindow(m_hWnd));
  const PrinterSettings settings = info.m_pPD->settings;  // the view may take its dialog away at the end
  OnBeginPrinting(info.m_hDC, &info);

  const HWND main = GetTopLevelWindow(m_hWnd), view = m_hWnd;  // The program may close them meanwhile.
  CancelWindow window;
  job = Job::kRunning;
  ::EnableWindow(main, false);
  window.Create(kCancelWindow, main);
  if (AfxGetApp()) window.SetWindowText(AfxGetApp()->m_pszAppName);
  SetDlgItemText(window, kDocumentName, Fill(text::kPrintingDocument, title));
  SetDlgItemText(
      window, kPrinterName,
      settings.printer.empty() ? LoadString(text::kPrintingIntoPdf) : Fill(text::kPrintingOn, settings.printer));
  window.ShowWindow(SW_SHOW);

  bool done = StartDoc(info.m_hDC, title);
  const auto [from, to, step] = info.GetPages();
  // Comparing with to + step ends the loop in either direction: from 3 to 1 with a step of -1 it
  // stops at 0.
  for (info.m_nCurPage = from; done && info.m_nCurPage != to + step; info.m_nCurPage += step) {
    OnPrepareDC(info.m_hDC, &info);
    if (!info.m_bContinuePrinting) break;
    SetDlgItemText(window, kPageNumber, Fill(text::kPrintingPage, std::to_string(info.m_nCurPage)));
    info.m_rectDraw = {0, 0, GetDeviceCaps(info.m_hDC, HORZRES), GetDeviceCaps(info.m_hDC, VERTRES)};
    done = StartPage(info.m_hDC);
    if (!done) break;
    OnPrint(info.m_hDC, &info);
    done = EndPage(info.m_hDC);
    // Must stand right after the page, before the loop calls the view's methods again.
    if (!AfxAbortProc() || !IsWindow(view)) break;
  }
  const bool cancelled = std::exchange(job, Job::kNone) == Job::kCancelled || !IsWindow(view);
  if (done && !cancelled) {
    // The printer may be far away, or not answer, and can't be stopped any more.
    ::EnableWindow(window.GetDlgItem(IDCANCEL), false);
    done = RunBeside([&] { return EndDoc(info.m_hDC); });
    // Cancel may still have set the job while EndDoc ran; left so, AfxAbortProc would go on
    // answering false.
    job = Job::kNone;
  } else {
    AbortDoc(info.m_hDC);
  }
  ::EnableWindow(main, true);
  // The main window is enabled first, because Windows passes over a disabled window when it hands
  // on the activation.
  window.DestroyWindow();
  if (IsWindow(view)) OnEndPrinting(info.m_hDC, &info);
  DeleteDC(info.m_hDC);
  // Cancelling isn't a failure and gets no message.
  if (!done && !cancelled) AfxMessageBox(LoadString(text::kPrintingFailed));
}

bool CView::DoPrintPreview(CPreviewView* preview) {
  CFrameWnd* frame = GetParentFrame();
  return preview->Show(frame && !frame->IsIconic() ? frame : GetTopLevelFrame(), this);
}

void CView::OnFilePrintPreview() {
  if (!DoPrintPreview(new CPreviewView)) AfxMessageBox(LoadString(text::kNoPreview));
}
