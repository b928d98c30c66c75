/*
 * Builds a form whose widgets hold the user's choices, while state_ keeps the input the dialog was
 * opened with. State() lays the widgets' values over a copy of that input, so whatever has no
 * widget passes through unchanged. AddJob supplies the page and copy controls, but only for a job;
 * in setup their pointers stay null and State() returns before it touches them. accept() reads
 * State() as well, to learn whether a file would be replaced.
 */
#include "platform/display/print_window.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFile>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>

#include "platform/base/host_text.h"
#include "platform/base/resources.h"
#include "platform/display/file_window.h"
#include "platform/display/screen_text.h"
#include "platform/display/strings.h"

namespace {

constexpr int kMostCopies = 999;

QString Text(unsigned number) { return FromScreenText(LoadString(number)); }

QHBoxLayout* Row(std::initializer_list<QWidget*> widgets) {
  auto* row = new QHBoxLayout;
  for (QWidget* widget : widgets) row->addWidget(widget);
  // The stretch takes the spare width, so the widgets stay together. The layout has no parent
  // until the form's addRow takes it over.
  row->addStretch();
  return row;
}

}  // namespace

PrintWindow::PrintWindow(const PrintDialogState& state, const DialogReport<PrintDialogState>&) : state_(state) {
  auto* form = new QFormLayout(this);
  printer_ = new QComboBox(this);
  printer_->setMinimumWidth(fontMetrics().averageCharWidth() * 48);
  setWindowTitle(Text(state.setup_only ? text::kPrintSetupTitle : text::kPrintButton));
  // Has to stay the first entry: the file field is enabled only at index 0, and a printer that
  // isn't listed falls back to it.
  printer_->addItem(Text(text::kPrintToPdf), "");
  for (const std::string& name : state.printers)
    printer_->addItem(QString::fromStdString(name), QString::fromStdString(name));
  // findData gives -1 for a printer that isn't in the list, and max turns that into 0.
  printer_->setCurrentIndex(std::max(printer_->findData(QString::fromStdString(state.settings.printer)), 0));
  form->addRow(Text(text::kPrintPrinter), printer_);

  file_ = new QLineEdit(QFile::decodeName(ToHostPath(state.settings.file).c_str()), this);
  file_->setPlaceholderText(Text(text::kPrintFileHint));
  // The connection below hears only of later changes, so the choice made above is applied here.
  file_->setEnabled(printer_->currentIndex() == 0);
  connect(printer_, &QComboBox::currentIndexChanged, [this](int chosen) { file_->setEnabled(chosen == 0); });
  form->addRow(Text(text::kPrintFile), file_);

  paper_ = new QComboBox(this);
  for (const std::string& name : GetPapers()) paper_->addItem(QString::fromStdString(name));
  // A box that can't be edited ignores a text it doesn't list, which leaves the first paper
  // chosen.
  paper_->setCurrentText(QString::fromStdString(GetPaper(state.settings)));
  form->addRow(Text(text::kPrintPaper), paper_);
  auto* portrait = new QRadioButton(Text(text::kPrintPortrait), this);
  landscape_ = new QRadioButton(Text(text::kPrintLandscape), this);
  (state.settings.landscape ? landscape_ : portrait)->setChecked(true);
  // Radio buttons with the same parent exclude each other unless they are grouped. This group must
  // exist before AddJob checks a page button, or that would clear the orientation.
  auto* orientation = new QButtonGroup(this);
  orientation->addButton(portrait);
  orientation->addButton(landscape_);
  form->addRow("", Row({portrait, landscape_}));

  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
  if (!state.setup_only) {
    AddJob(*form);
    buttons->button(QDialogButtonBox::Ok)->setText(Text(text::kPrintButton));
  }
  // accept is virtual, so the button reaches the override below and its question.
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  form->addRow(buttons);
  form->setSizeConstraint(QLayout::SetFixedSize);
}

void PrintWindow::AddJob(QFormLayout& form) {
  auto* all = new QRadioButton(Text(text::kPrintAll), this);
  some_pages_ = new QRadioButton(Text(text::kPrintFrom), this);
  (state_.all_pages ? all : some_pages_)->setChecked(true);
  auto* which = new QButtonGroup(this);
  which->addButton(all);
  which->addButton(some_pages_);
  auto page = [&](int value) {
    auto* box = new QSpinBox(this);
    // A last page below the first would make an empty range: 1 and 0 give 1 to 1.
    box->setRange(state_.first_page, std::max(state_.first_page, state_.last_page));
    box->setValue(value);
    // Connected after setValue, so that filling in the first value doesn't choose the page range.
    // A later change does.
    connect(box, &QSpinBox::valueChanged, [this] { some_pages_->setChecked(true); });
    return box;
  };
  from_ = page(state_.from_page);
  to_ = page(state_.to_page);
  form.addRow(Text(text::kPrintPages), all);
  form.addRow("", Row({some_pages_, from_, new QLabel(Text(text::kPrintTo), this), to_}));
  copies_ = new QSpinBox(this);
  copies_->setRange(1, kMostCopies);
  copies_->setValue(state_.settings.copies);
  collate_ = new QCheckBox(Text(text::kPrintCollate), this);
  collate_->setChecked(state_.settings.collate);
  form.addRow(Text(text::kPrintCopies), Row({copies_, collate_}));
}

void PrintWindow::accept() {
  const PrinterSettings settings = State().settings;
  const QString path = QFile::decodeName(ToHostPath(GetNamedPdfPath(settings)).c_str());
  // Only a job that would overwrite a file has to ask. Otherwise the dialog ends at once; after a
  // question it ends only if AskToReplace calls back.
  if (state_.setup_only || path.isEmpty() || !QFile::exists(path)) return QDialog::accept();
  AskToReplace(*this, path, [this] { QDialog::accept(); });
}

PrintDialogState PrintWindow::State() const {
  PrintDialogState now = state_;
  now.settings.printer = printer_->currentData().toString().toStdString();
  now.settings.file = FromHostPath(QFile::encodeName(file_->text().trimmed()).toStdString());
  now.settings.paper = paper_->currentText().toStdString();
  now.settings.landscape = landscape_->isChecked();
  if (state_.setup_only) return now;
  now.all_pages = !some_pages_->isChecked();
  // With all pages chosen, the boxes don't count: for a document of pages 1 to 9 the answer is 1
  // to 9, even if they show 2 and 5.
  now.from_page = now.all_pages ? state_.first_page : from_->value();
  now.to_page = now.all_pages ? state_.last_page : to_->value();
  now.settings.copies = copies_->value();
  now.settings.collate = collate_->isChecked();
  return now;
}
