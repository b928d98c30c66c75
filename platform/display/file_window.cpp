/*
 * Lets the user choose a file or folder in Qt's own dialog on behalf of a program. The constructor
 * fills the dialog from the program's state, State() reads the present choice back, and Update()
 * takes over what the program has changed meanwhile. Entering a folder or picking a type goes to
 * the program through report_. accept() decides what the typed name means: a filter, another
 * folder, a warning, or a result, which Choose() stores before it ends the dialog.
 */
#include "platform/display/file_window.h"

#include <QAction>
#include <QCompleter>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QLineEdit>
#include <QMessageBox>
#include <QShortcut>
#include <QTreeView>

#include "platform/base/host_text.h"
#include "platform/base/resources.h"
#include "platform/display/screen_text.h"
#include "platform/display/strings.h"

namespace {

QString HostPath(const std::string& path) { return QFile::decodeName(ToHostPath(path).c_str()); }
std::string ProgramPath(const QString& path) { return FromHostPath(QFile::encodeName(path).toStdString()); }

bool IsPattern(const QString& name) { return name.contains('*') || name.contains('?'); }

// Puts the last part of the path in place of %1: for "/mail/letter.txt" the message names
// "letter.txt".
QString Text(unsigned number, const QString& path) {
  return FromScreenText(LoadString(number)).replace("%1", QFileInfo(path).fileName());
}

// By itself the dialog deletes what is selected, whole folders for good, renames it, and moves it into the folder onto
// which the mouse slips: a wrong key or press while a file is chosen could cost years of mail. New folders get a name.
void ForbidChanges(QFileDialog& dialog) {
  for (QShortcut* shortcut : dialog.findChildren<QShortcut*>())
    if (shortcut->key() == QKeySequence(Qt::Key_Delete)) shortcut->setEnabled(false);
  for (const char* name : {"qt_delete_action", "qt_rename_action"})
    if (auto* action = dialog.findChild<QAction*>(name)) action->setVisible(false);
  // These are the names that Qt gives the views of its own dialog. The constructor sets
  // DontUseNativeDialog before it calls this, as a native dialog would have no such children.
  for (const char* name : {"listView", "treeView"}) {
    auto* const files = dialog.findChild<QAbstractItemView*>(name);
    files->setDragDropMode(QAbstractItemView::NoDragDrop);
    files->setEditTriggers(QAbstractItemView::NoEditTriggers);
  }
}

}  // namespace

// Returns at once; `replace` runs later, when the box is closed with Yes. The box belongs to the
// dialog and deletes itself on closing. No is the default, so a hasty Enter replaces nothing.
void AskToReplace(QWidget& dialog, const QString& path, std::function<void()> replace) {
  auto* box = new QMessageBox(QMessageBox::Question, dialog.windowTitle(), Text(text::kReplaceChosenFile, path),
                              QMessageBox::Yes | QMessageBox::No, &dialog);
  box->setDefaultButton(QMessageBox::No);
  box->setAttribute(Qt::WA_DeleteOnClose);
  QObject::connect(box, &QDialog::finished, [replace](int answer) {
    if (answer == QMessageBox::Yes) replace();
  });
  box->open();
}

FileWindow::FileWindow(const FileDialogState& state, DialogReport<FileDialogState> report)
    : state_(state), report_(std::move(report)) {
  // Qt's own question about overwriting is off because accept() asks it, and just when the
  // program's flags want it.
  setOptions(DontUseNativeDialog | DontConfirmOverwrite);
  setAcceptMode(state.save ? AcceptSave : AcceptOpen);
  setFileMode(state.choose_folder ? Directory : AnyFile);
  setOption(ShowDirsOnly, state.choose_folder);
  if (state.choose_folder) setLabelText(QFileDialog::Accept, "OK");
  if (!state.types.empty()) {
    QStringList labels;
    for (const FileDialogState::Type& type : state.types) labels << FromScreenText(type.label);
    setNameFilters(labels);
    // value() gives an empty label for a number out of range, where indexing would fail. The
    // pattern further down is clamped for the same reason.
    selectNameFilter(labels.value(state.type));
  }
  ForbidChanges(*this);
  name_ = findChild<QLineEdit*>("fileNameEdit");
  // By itself the list cuts off sizes and dates, and leaves room beside them.
  QHeaderView* const columns = findChild<QTreeView*>("treeView")->header();
  // First all columns, then the name's column on its own: in the other order this call would undo
  // the stretching.
  columns->setSectionResizeMode(QHeaderView::ResizeToContents);
  columns->setSectionResizeMode(0, QHeaderView::Stretch);

  // For "/mail/out/letter.txt" the last slash is at 9, so the folder is "/mail/out/" and the name
  // becomes "letter.txt". Without a slash, state.folder counts.
  const std::size_t slash = state.name.rfind('/');  // a whole path names its folder too
  const QString folder = HostPath(slash == std::string::npos ? state.folder : state.name.substr(0, slash + 1));
  // The current folder is often the program's own, which can't be written to.
  setDirectory(!folder.isEmpty() && QFileInfo(folder).isDir() ? folder : QDir::homePath());
  if (slash != std::string::npos) state_.name.erase(0, slash + 1);
  name_->setText(FromScreenText(state_.name));
  name_->selectAll();
  if (!state.types.empty())
    ShowOnly(FromScreenText(state.types[std::clamp(state.type, 0, int(state.types.size()) - 1)].pattern));

  // Connected after the starting folder and type are set, so that the reports tell of later
  // changes.
  connect(this, &QFileDialog::directoryEntered, [this] { report_(DialogEvent::kFolderChanged, State()); });
  if (state.types.empty()) return;  // The only type to choose is then "All Files", of the dialog's own.
  connect(this, &QFileDialog::filterSelected, [this](const QString& label) {
    // indexOf gives -1 for an unknown label, which then counts as the first type.
    state_.type = std::max(int(nameFilters().indexOf(label)), 0);
    ShowOnly(FromScreenText(state_.types[state_.type].pattern));
    report_(DialogEvent::kTypeChanged, State());
  });
}

// The patterns in the labels are only shown; these do the filtering.
void FileWindow::ShowOnly(const QString& patterns) {
  // "*.txt; *.*" becomes "*.txt" and "*". Qt takes the dot in "*.*" literally and would leave out
  // names without one.
  QStringList wanted = patterns.split(';', Qt::SkipEmptyParts);
  for (QString& pattern : wanted)
    if ((pattern = pattern.trimmed()) == "*.*") pattern = "*";
  if (auto* model = findChild<QFileSystemModel*>()) model->setNameFilters(wanted);
}

// The path stays empty until Choose() has run, so reports made while the dialog is open carry
// none.
FileDialogState FileWindow::State() const {
  FileDialogState now = state_;
  now.folder = ProgramPath(directory().absolutePath());
  now.name = ToScreenText(name_->text());
  now.path = ProgramPath(chosen_);
  return now;
}

void FileWindow::Update(const FileDialogState& state) {
  // Set only if it differs, since setting it again would move the cursor and selection while the
  // user types.
  if (state.name != ToScreenText(name_->text())) {
    name_->setText(FromScreenText(state.name));
    name_->selectAll();
  }
  if (!state.folder.empty() && HostPath(state.folder) != directory().absolutePath())
    setDirectory(HostPath(state.folder));
  state_.default_extension = state.default_extension;
}

// Doesn't wait for the answer. The file dialog stays open beneath, so accept() can return with
// this and the user can try again.
void FileWindow::Say(const QString& text) {
  auto* box = new QMessageBox(QMessageBox::Warning, windowTitle(), text, QMessageBox::Ok, this);
  box->setAttribute(Qt::WA_DeleteOnClose);
  box->open();
}

void FileWindow::Choose(const QString& path) {
  chosen_ = path;
  // Not accept(), which would examine the name all over again.
  done(QDialog::Accepted);
}

void FileWindow::accept() {
  const QString name = name_->text().trimmed();
  if (name.isEmpty() && !state_.choose_folder) return;
  // An absolute name stays as it is, and "../b.txt" in "/mail/in" becomes "/mail/b.txt". An empty
  // name gives the current folder, which is how a folder is chosen without typing.
  const QString typed = QDir::cleanPath(directory().absoluteFilePath(name));
  // Typing "*.txt" filters the list and keeps the dialog open, unless a file really has that name.
  if (IsPattern(name) && !QFileInfo::exists(typed)) return ShowOnly(name);
  if (QFileInfo(typed).isDir()) {
    if (state_.choose_folder) return Choose(typed);
    setDirectory(typed);
    name_->clear();
    name_->completer()->popup()->hide();  // It would take the next click.
    // Reported by hand, as Qt emits directoryEntered for the user's own steps and not for
    // setDirectory.
    return report_(DialogEvent::kFolderChanged, State());
  }
  if (state_.choose_folder) return Say(Text(text::kChosenFolderMissing, typed));

  QString path = typed;
  const QString extension = FromScreenText(state_.default_extension);
  // With "txt" as the default, "letter" becomes "letter.txt", while "letter.doc" stays. When
  // opening, an existing "letter" is taken as it is. A default such as "*" is a pattern and is not
  // appended.
  if (!extension.isEmpty() && !IsPattern(extension) && QFileInfo(typed).suffix().isEmpty() &&
      (state_.save || !QFileInfo::exists(typed)))
    path += "." + extension;
  const QFileInfo file(path);
  if (!(state_.flags & OFN_NOVALIDATE)) {
    if ((state_.save || state_.flags & (OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST)) && !file.dir().exists())
      return Say(Text(text::kChosenFolderMissing, file.path()));
    if (state_.flags & OFN_FILEMUSTEXIST && !file.exists()) return Say(Text(text::kChosenFileMissing, path));
    if (state_.flags & OFN_NOREADONLYRETURN && file.exists() && !file.isWritable())
      return Say(Text(text::kChosenFileReadOnly, path));
  }
  // Stands outside the checks above, so OFN_NOVALIDATE doesn't suppress the question.
  if (state_.save && state_.flags & OFN_OVERWRITEPROMPT && file.exists())
    return AskToReplace(*this, path, [this, path] { Choose(path); });
  Choose(path);
}
