/*
 * Prints through device contexts whose canvas writes a PDF in memory, then passes it to the lp
 * command or saves it as a file. A job runs through StartDoc, StartPage for each page and EndDoc;
 * AbortDoc drops it. An empty printer name in the settings means a PDF file, and this choice is
 * made once, in StartJob. The preview paints on a bitmap with the metrics of the printer's page,
 * so both are laid out alike.
 */
#include "platform/draw/printing.h"

#include <QBuffer>
#include <QDir>
#include <QFileInfo>
#include <QLocale>
#include <QPageSize>
#include <QPdfWriter>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryFile>

#include "platform/base/file.h"
#include "platform/base/host_text.h"
#include "platform/draw/device_context.h"
#include "platform/draw/page_canvas.h"

namespace {

// The page metrics and the PDF writer must share this, so that one canvas pixel is one unit of the
// writer.
constexpr int kDotsPerInch = 600;

// An empty or unknown paper name falls back on Letter or A4, by the system's measurement units.
QPageSize PaperOf(const PrinterSettings& settings) {
  for (int id = 0; id <= QPageSize::LastPageSize; ++id)
    if (!settings.paper.empty() && QPageSize::key(QPageSize::PageSizeId(id)).toStdString() == settings.paper)
      return QPageSize(QPageSize::PageSizeId(id));
  bool letter = QLocale::system().measurementSystem() == QLocale::ImperialUSSystem;
  return QPageSize(letter ? QPageSize::Letter : QPageSize::A4);
}

PageMetrics MetricsOf(const PrinterSettings& settings) {
  // Letter, 612 x 792 points, gives 5100 x 6600 dots, and 6600 x 5100 when turned to landscape.
  QSize dots = PaperOf(settings).sizePixels(kDotsPerInch);
  if (settings.landscape) dots.transpose();
  return {{dots.width(), dots.height()}, kDotsPerInch};
}

// What a command prints; nothing when it fails or takes too long. QProcess leaves a file open for a missing program.
std::optional<std::string> Run(const QString& program, const QStringList& arguments, int seconds) {
  if (QStandardPaths::findExecutable(program).isEmpty()) return std::nullopt;
  QProcess process;
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  // Keeps the answer from following the user's language, since GetDefaultPrinter picks it apart.
  environment.insert("LC_ALL", "C");
  process.setProcessEnvironment(environment);
  process.start(program, arguments, QIODevice::ReadOnly);
  if (!process.waitForFinished(seconds * 1000)) {
    // The short wait lets the killed process end before its QProcess is destroyed.
    process.kill();
    process.waitForFinished(1000);
    return std::nullopt;
  }
  if (process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0) return std::nullopt;
  return process.readAllStandardOutput().toStdString();
}

QDir DocumentsFolder() {
  const QDir folder(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
  return folder.exists() ? folder : QDir::home();
}

// A relative name lands in the documents folder, and an absolute one stays where it is. Only a
// name without a suffix gets one: "letter" becomes "letter.pdf", but "letter.v2" is kept.
QString NamedPdf(const PrinterSettings& settings) {
  const QString path = DocumentsFolder().absoluteFilePath(QFile::decodeName(ToHostPath(settings.file).c_str()));
  return QFileInfo(path).suffix().isEmpty() ? path + ".pdf" : path;
}

std::string ProgramPath(const QString& path) { return FromHostPath(QFile::encodeName(path).toStdString()); }

// Holds one job at a time. writer_ is set only while a job is open, and NextPage and EndJob fail
// without it.
class PrinterCanvas : public PageCanvas {
 public:
  explicit PrinterCanvas(const PrinterSettings& settings) : PageCanvas(MetricsOf(settings)), settings_(settings) {}
  // The base's painter works on writer_, which is destroyed before the base's own destructor runs,
  // so the job has to end here.
  ~PrinterCanvas() override { Abort(); }

  // On failure writer_ is still null, and what was already made is cleared by the next Abort or
  // the destructor.
  bool StartJob(const std::string& title) {
    Abort();
    title_ = QString::fromStdString(Utf8FromWindows1252(title));
    if (settings_.printer.empty()) {
      pdf_ = ProgramPath(PdfName());
      // The pages go to a temporary file in the same folder first, so a file that already has the
      // final name stays whole until the job succeeds.
      unfinished_pdf_ = GetTempFileName(pdf_.substr(0, pdf_.rfind('/') + 1), "pdf");
      if (unfinished_pdf_.empty()) return false;
    } else {
      spooled_ = std::make_unique<QTemporaryFile>();
      if (!spooled_->open()) return false;
    }
    pages_written_.setData({});
    if (!pages_written_.open(QIODevice::WriteOnly)) return false;
    writer_ = std::make_unique<QPdfWriter>(&pages_written_);
    writer_->setTitle(title_);
    writer_->setResolution(kDotsPerInch);
    // The empty margins put the origin at the corner of the sheet, as the metrics count the whole
    // paper.
    writer_->setPageLayout(
        QPageLayout(PaperOf(settings_), settings_.landscape ? QPageLayout::Landscape : QPageLayout::Portrait, {}));
    pages_ = 0;
    return true;
  }

  bool NextPage() {
    if (!writer_) return false;
    // The first page starts the painter, and later ones only turn the writer's page.
    return pages_++ ? writer_->newPage() : Start(writer_.get());
  }

  bool EndJob() {
    if (!writer_) return false;
    if (!pages_) return Abort(), true;  // nothing was printed
    Finish();
    // The bytes are read only after the painter has ended and the writer is gone, as a PDF gets
    // its closing part at the end.
    writer_.reset();
    const bool done = spooled_ ? Spool() : SavePdf();
    Abort();
    return done;
  }

  // Works in any state, also with no job. The order matters: the painter lets go of the writer,
  // then the writer of the buffer, and the buffer is closed before its data is replaced.
  void Abort() {
    Finish();
    writer_.reset();
    if (!unfinished_pdf_.empty()) DeleteFile(unfinished_pdf_);
    unfinished_pdf_.clear();
    spooled_.reset();
    pages_written_.close();
    pages_written_.setData({});
  }

 private:
  QString PdfName() const {
    // A name from the settings is taken even if the file exists; one made from the title never is.
    if (!settings_.file.empty()) return NamedPdf(settings_);
    const QDir folder = DocumentsFolder();
    QString name;
    // "Offer 3/4" becomes "Offer 3_4", so the title can't lead into another folder.
    for (QChar c : title_.left(80)) name += c == '/' || c < ' ' ? QChar('_') : c;
    // ".plan" becomes "Document.plan", which isn't a hidden file.
    if (name.isEmpty() || name.startsWith('.')) name.prepend("Document");
    for (int number = 1;; ++number) {
      // Tries "Offer.pdf", then "Offer (2).pdf", until a name is free.
      QString path = folder.filePath(number == 1 ? name + ".pdf" : QString("%1 (%2).pdf").arg(name).arg(number));
      if (!QFileInfo::exists(path)) return path;
    }
  }

  bool Spool() {
    // Another process reads the file by its name, so everything must be flushed before lp starts.
    if (spooled_->write(pages_written_.data()) != pages_written_.size() || !spooled_->flush()) return false;
    const QStringList arguments{
        "-d", QString::fromStdString(settings_.printer), "-t", title_,
        "-n", QString::number(settings_.copies),         "-o", settings_.collate ? "collate=true" : "collate=false",
        "-o", "media=" + PaperOf(settings_).key(),       "--", spooled_->fileName()};
    return Run("lp", arguments, 60).has_value();
  }

  // The platform makes it, so that it is as private as other saved letters.
  bool SavePdf() {
    // The file exists already, as GetTempFileName made it in StartJob.
    const HANDLE file = CreateFile(unfinished_pdf_, GENERIC_WRITE, 0, OPEN_EXISTING);
    DWORD written = 0;
    const bool is_complete = WriteFile(file, pages_written_.data().data(), DWORD(pages_written_.size()), &written) &&
                             written == pages_written_.size() && FlushFileBuffers(file);
    // The handle is closed first, even after a failed write, and pdf_ is replaced only when all
    // bytes were written and flushed.
    return CloseHandle(file) && is_complete && ReplaceFile(unfinished_pdf_, pdf_);
  }

  const PrinterSettings settings_;
  QString title_;
  std::string pdf_, unfinished_pdf_;         // when it isn't printed on paper
  std::unique_ptr<QTemporaryFile> spooled_;  // for the printer
  QBuffer pages_written_;                    // A writer to a file would not notice when the disk is full.
  std::unique_ptr<QPdfWriter> writer_;
  int pages_ = 0;
};

// A page that is painted straight into the pixels of a bitmap.
class PreviewCanvas : public PageCanvas {
 public:
  PreviewCanvas(const PageMetrics& metrics, std::shared_ptr<BitmapObject> picture)
      : PageCanvas(metrics), picture_(std::move(picture)) {
    Surface& surface = *picture_->surface;
    std::ranges::fill(surface.pixels, 0xFFFFFFFF);
    // The image uses the surface's pixels without copying them, so picture_ has to keep the bitmap
    // alive as long as the image.
    image_ = QImage(reinterpret_cast<uchar*>(surface.pixels.data()), surface.FineWidth(), surface.FineHeight(),
                    surface.FineWidth() * 4, QImage::Format_RGB32);
    Start(&image_,
          std::min(double(surface.FineWidth()) / metrics.pixels.cx, double(surface.FineHeight()) / metrics.pixels.cy));
  }
  // The painter must end while image_ still exists, which is no longer so in the base's
  // destructor.
  ~PreviewCanvas() override { Finish(); }

 private:
  const std::shared_ptr<BitmapObject> picture_;
  QImage image_;
};

// Null when the context draws on something other than a printer; the context itself must not be
// null.
PrinterCanvas* PrinterOf(HDC dc) { return dynamic_cast<PrinterCanvas*>(dc->canvas.get()); }

}  // namespace

// One name a line; the list is empty when lpstat is missing, fails or takes over five seconds.
std::vector<std::string> GetPrinters() {
  std::vector<std::string> printers;
  for (const QString& name :
       QString::fromStdString(Run("lpstat", {"-e"}, 5).value_or("")).split('\n', Qt::SkipEmptyParts))
    printers.push_back(name.toStdString());
  return printers;
}

std::vector<std::string> GetPapers() {
  std::vector<std::string> papers;
  for (auto id : {QPageSize::A4, QPageSize::Letter, QPageSize::Legal, QPageSize::A3, QPageSize::A5, QPageSize::A6,
                  QPageSize::B5, QPageSize::Executive, QPageSize::Tabloid})
    papers.push_back(QPageSize::key(id).toStdString());
  return papers;
}

std::string GetPaper(const PrinterSettings& settings) { return PaperOf(settings).key().toStdString(); }

PrinterSettings GetDefaultPrinter() {
  // "system default destination: NAME"
  std::string answer = Run("lpstat", {"-d"}, 5).value_or("");
  // In "system default destination: Office" the colon is at 26, so the name starts at 28 and runs
  // to the line's end. An answer without ": " gives empty settings, which mean a PDF.
  std::size_t colon = answer.find(": ");
  if (colon == std::string::npos) return {};
  return {.printer = answer.substr(colon + 2, answer.find('\n', colon) - colon - 2)};
}

std::string GetNamedPdfPath(const PrinterSettings& settings) {
  if (!settings.printer.empty() || settings.file.empty()) return {};
  return ProgramPath(NamedPdf(settings));
}

// Spool hands the number of copies to lp, while a saved PDF holds the pages just once.
bool PrinterMakesCopies(const PrinterSettings& settings) { return !settings.printer.empty(); }

HDC CreatePrinterDC(const PrinterSettings& settings) {
  return new DeviceContext(std::make_unique<PrinterCanvas>(settings));
}

bool StartDoc(HDC dc, const std::string& title) { return PrinterOf(dc) && PrinterOf(dc)->StartJob(title); }
// Other contexts succeed here, as a preview's only page was started by its constructor.
bool StartPage(HDC dc) { return !PrinterOf(dc) || PrinterOf(dc)->NextPage(); }
bool EndPage(HDC) { return true; }
bool EndDoc(HDC dc) { return PrinterOf(dc) && PrinterOf(dc)->EndJob(); }
void AbortDoc(HDC dc) {
  if (PrinterOf(dc)) PrinterOf(dc)->Abort();
}

// Gives null for a context without pages, for no picture and for a monochrome one, as the preview
// paints 32-bit colour. The new canvas shares ownership of the bitmap.
HDC CreatePreviewDC(HDC printer, HBITMAP picture) {
  auto* page = dynamic_cast<PageCanvas*>(printer->canvas.get());
  if (!page || !picture || picture->monochrome) return nullptr;
  return new DeviceContext(std::make_unique<PreviewCanvas>(page->Metrics(), picture->shared_from_this()));
}
