// One print job or preview, as the view that prints sees it.
//
//   OnPreparePrinting                 says how many pages there are and calls DoPreparePrinting, which asks the user
//   OnBeginPrinting
//     per page: OnPrepareDC           m_bContinuePrinting off: the page before was the last
//               OnPrint               draws m_nCurPage into m_rectDraw
//   OnEndPrinting
//
// The loop adds its step to m_nCurPage after OnPrint, so a view can print a page again.
#pragma once

#include <algorithm>

#include "platform/dialogs/common_dialogs.h"

// The printer and paper that the user has set up in this program; until then the system's. Print jobs begin with it.
PrinterSettings GetProgramPrinter();
void SetProgramPrinter(const PrinterSettings& settings);

struct CPrintInfo {
  CPrintInfo() : m_pPD(&own_dialog_) {}
  CPrintInfo(const CPrintInfo&) = delete;
  CPrintInfo& operator=(const CPrintInfo&) = delete;

  // A last page of 0xFFFF means that the number of pages isn't known yet.
  void SetMaxPage(int page) { m_pPD->last_page = page; }
  int GetMinPage() const { return m_pPD->first_page; }
  int GetMaxPage() const { return m_pPD->last_page; }
  int GetFromPage() const { return m_pPD->all_pages ? GetMinPage() : m_pPD->from_page; }
  int GetToPage() const { return m_pPD->all_pages ? GetMaxPage() : m_pPD->to_page; }
  // What the user asked for, held within the pages that there are; backwards when `to` is before `from`.
  struct Pages {
    int from = 1, to = 1, step = 1;
  };
  Pages GetPages() const {
    const int first = GetMinPage(), last = std::max(GetMaxPage(), first);
    const int from = std::clamp(GetFromPage(), first, last), to = std::clamp(GetToPage(), first, last);
    return {from, to, to < from ? -1 : 1};
  }
  // Returns how many copies the view must print itself: 1 if the printer makes the copies.
  int GetCopies() const { return PrinterMakesCopies(m_pPD->settings) ? 1 : m_pPD->settings.copies; }

  CPrintDialog* m_pPD;  // a view may put another one in its place
  bool m_bPreview = false;
  bool m_bDirect = false;  // without asking the user
  bool m_bContinuePrinting = true;
  int m_nCurPage = 1;
  int m_nNumPreviewPages = 1;
  RECT m_rectDraw;  // the whole page, again for every page
  void* m_lpUserData = nullptr;
  HDC m_hDC = nullptr;  // the printer; DoPreparePrinting makes it

 private:
  CPrintDialog own_dialog_;
};

// Whether the job may go on; serves messages, so that the user can cancel it.
bool AfxAbortProc();

// Also true for a page in the preview.
inline bool IsPrinting(HDC dc) { return GetDeviceCaps(dc, TECHNOLOGY) == 2; }
