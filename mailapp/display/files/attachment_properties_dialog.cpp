/*
 * Runs a modal dialog over one attachment. The constructor copies the attachment's values into
 * choices and fields, the message map keeps the subtype list and the disposition buttons in step
 * with the chosen type, and OK validates before it writes anything back. Type and subtype live in
 * Choice objects rather than in the controls, so a handler must first read the controls into the
 * Choice that was showing and only then show another one.
 */
#include "mailapp/display/files/attachment_properties_dialog.h"

#include <algorithm>
#include <map>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "mailapp/display/files/strings.h"
#include "message/body/media_types.h"
#include "message/header/mailbox.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {
namespace {

using message::Encoding;
using message::MediaKind;

enum : unsigned {
  kDialog = 2290,
  kType,
  kOtherType,
  kSubtype,
  kOtherSubtype,
  kDescription,
  kBase64,
  kQuotedPrintable,
  kFileName,
  kAttached,
  kInline,
};
constexpr int kNameWidth = 24;

using namespace layout;
const DialogTable kTable{
    kDialog,
    "Properties",
    Row{Label{"&Type:"}, Combo{kType}.Width(kNameWidth), Edit{kOtherType}.Width(kNameWidth)},
    Row{Label{"&Sub-type:"}, Combo{kSubtype}.Width(kNameWidth), Edit{kOtherSubtype}.Width(kNameWidth)},
    Row{Label{"&Description:"}, Edit{kDescription}},
    Row{Label{"&Filename:"}, Edit{kFileName}},
    Row{Group{"Transfer-Encoding", Radio{kBase64, "&Base 64"}, Radio{kQuotedPrintable, "&Quoted-Printable"}},
        Group{"Disposition", Radio{kAttached, "&Attachment"}.NewGroup(), Radio{kInline, "&Inline"}}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// A name from a list, or another one that the user types.
struct Choice {
  // An empty name matches the first entry, which makes the head of the list the default. A name
  // that isn't offered leaves index at names.size(), which means "other". With {"plain", "html"},
  // "HTML" gives 1 and "x-foo" gives 2. An empty list gives "other" at 0.
  Choice(std::vector<std::string> offered, const std::string& name) : names(std::move(offered)), typed(name) {
    const auto is_it = [&](const std::string& known) { return name.empty() || core::EqualsNoCase(known, name); };
    index = std::size_t(std::ranges::find_if(names, is_it) - names.begin());
  }
  bool IsOther() const { return index == names.size(); }
  const std::string& Name() const { return IsOther() ? typed : names[index]; }

  std::vector<std::string> names;
  std::size_t index;
  std::string typed;
};

// The list and the edit field that show a Choice.
struct ChoiceFields {
  ChoiceFields(uikit::FieldOwner& owner, unsigned list_id, unsigned edit_id)
      : list(owner, list_id), edit(owner, edit_id, {.grey_read_only = true}) {}

  void Show(const Choice& choice) {
    list.ResetContent();
    for (const std::string& name : choice.names) list.AddString(name);
    // Added last, so that its position is names.size() and positions in the list can serve as
    // Choice::index without conversion.
    list.AddString(LoadString(text::kOtherMediaType));
    list.SetCurSel(int(choice.index));
    ShowEdit(choice);
  }
  void Read(Choice& choice) {
    // Must come before the index changes, while IsOther still tells whether the edit field held
    // the user's own text. In the other order, a change to "other" would overwrite the remembered
    // text with the blank field, and a change away from it would lose what was typed.
    if (choice.IsOther()) choice.typed = edit.GetCollapsedText();
    // A negative result, as without a selection, counts as the first entry.
    choice.index = std::size_t(std::max(list.GetCurSel(), 0));
    ShowEdit(choice);
  }
  void ShowEdit(const Choice& choice) {
    edit.SetReadOnly(!choice.IsOther());
    // The field is blanked for an offered name, but the typed text stays in the Choice and comes
    // back when "other" is chosen again.
    edit.SetText(choice.IsOther() ? choice.typed : "");
  }

  uikit::XComboBox list;
  uikit::XEdit edit;
};

std::vector<std::string> PlausibleTypes(const message::ContentSniffer& sniffer) {
  std::vector<std::string> types = message::ListMediaTypes(MediaKind::kDiscrete);
  sniffer.FilterTypes(types);
  return types;
}

class AttachmentPropertiesDialog : public uikit::XModalDialog {
 public:
  AttachmentPropertiesDialog(HWND owner, Attachment& file, const message::ContentSniffer& sniffer, bool is_picture)
      : XModalDialog(kDialog, owner),
        file_(file),
        sniffer_(sniffer),
        is_picture_(is_picture),
        type_(PlausibleTypes(sniffer), file.type) {
    // Makes the entry for the initial type now, because only the first call for a type uses its
    // argument. Without this, OnInitDialog would create the entry from the sniffer's suggestion
    // and the attachment's own subtype would be lost.
    Subtype(file.subtype);
    description_.SetText(file.description);
    file_name_.SetText(file.file_name);
    // Every encoding but kBase64 shows as the second button, and OnOK then stores it as
    // kQuotedPrintable.
    encoding_.SetValue(file.encoding == Encoding::kBase64 ? 0 : 1);
    disposition_.SetValue(file.disposition == Attachment::Disposition::kInline ? 1 : 0);
  }

  const MessageMap& Messages() override {
    using Self = AttachmentPropertiesDialog;
    // The edit field for another subtype needs no handler: nothing depends on its text until
    // ReadSubtype fetches it.
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnControl(kType, CBN_SELCHANGE, &Self::OnTypeChosen),
                                    OnControl(kSubtype, CBN_SELCHANGE, &Self::ReadSubtype),
                                    OnControl(kOtherType, EN_CHANGE, &Self::UpdateDisposition),
                                }};
    return map;
  }

 private:
  // Each type remembers its own.
  Choice& Subtype(const std::string& initial = {}) {
    if (const auto known = subtypes_.find(type_.index); known != subtypes_.end()) return known->second;
    std::vector<std::string> names;
    std::string usual;
    if (!type_.IsOther()) {
      message::ListMediaSubtypes(type_.Name(), &names, MediaKind::kDiscrete);
      // Narrows the names in place and returns the one to preselect. If that is empty too, Choice
      // takes the first name left.
      usual = sniffer_.FilterSubtypes(type_.Name(), names);
    }
    return subtypes_.emplace(type_.index, Choice(std::move(names), initial.empty() ? usual : initial)).first->second;
  }

  bool OnInitDialog() override {
    XModalDialog::OnInitDialog();
    type_fields_.Show(type_);
    subtype_fields_.Show(Subtype());
    UpdateDisposition();
    return true;
  }

  void ReadSubtype() { subtype_fields_.Read(Subtype()); }

  // The subtype has to be stored while type_.index still means the old type. If the type were read
  // first, the old selection would land in the entry of the new type.
  void OnTypeChosen() {
    ReadSubtype();
    type_fields_.Read(type_);
    subtype_fields_.Show(Subtype());
    UpdateDisposition();
  }

  void UpdateDisposition() {
    // Runs on each change of the edit field, when type_.typed still has the older text, so the
    // field itself is asked.
    const std::string type = type_.IsOther() ? type_fields_.edit.GetCollapsedText() : type_.Name();
    const bool may_be_inline = is_picture_ || core::EqualsNoCase(type, "text");
    // Reset before the buttons are disabled, so that OnOK can't store kInline for a type that
    // doesn't allow it. Typing "text" again enables the buttons but doesn't bring an earlier
    // inline choice back.
    if (!may_be_inline) disposition_.SetValue(0);
    for (const unsigned id : {kAttached, kInline}) ::EnableWindow(GetDlgItem(id), may_be_inline);
  }

  static bool IsToken(const Choice& choice, unsigned word) {
    return !choice.IsOther() ||
           message::CheckMimeToken(choice.typed, LoadString(word), LoadString(text::kAttachmentProperties));
  }

  void GetInvalidControl(uikit::InvalidField& invalid) override {
    // OnOK takes type and subtype from the choices and not from the controls, so the last typed
    // texts must be stored here before they are checked.
    type_fields_.Read(type_);
    ReadSubtype();
    const std::string name = file_name_.GetText();
    if (!IsToken(type_, text::kMediaTypeWord)) {
      invalid.id = kOtherType;
    } else if (message::ListMediaSubtypes(type_.Name(), nullptr, MediaKind::kComposite)) {
      core::GetPrompts().Show({.title = LoadString(text::kAttachmentProperties),
                               .lines = {core::FormatRes(text::kUnfitMediaType, type_.Name())}});
      invalid.id = kOtherType;
    } else if (!IsToken(Subtype(), text::kMediaSubtypeWord)) {
      // An empty name is allowed. Any other must already equal its safe form; it is refused rather
      // than silently changed.
      invalid.id = kOtherSubtype;
    } else if (!name.empty() && core::MakeSafeFileName(name).name != name) {
      core::GetPrompts().Show(
          {.title = LoadString(text::kAttachmentProperties), .lines = {LoadString(text::kInvalidAttachmentName)}});
      invalid.id = kFileName;
    }
  }

  void OnOK() override {
    if (!Validate()) return;
    file_.type = type_.Name();
    file_.subtype = Subtype().Name();
    file_.description = description_.GetText();
    file_.file_name = file_name_.GetText();
    file_.encoding = encoding_.GetValue() == 0 ? Encoding::kBase64 : Encoding::kQuotedPrintable;
    file_.disposition =
        disposition_.GetValue() == 0 ? Attachment::Disposition::kAttachment : Attachment::Disposition::kInline;
    EndDialog(IDOK);
  }

  Attachment& file_;
  const message::ContentSniffer& sniffer_;
  const bool is_picture_;
  Choice type_;
  std::map<std::size_t, Choice> subtypes_;
  ChoiceFields type_fields_{*this, kType, kOtherType}, subtype_fields_{*this, kSubtype, kOtherSubtype};
  uikit::XEdit description_{*this, kDescription}, file_name_{*this, kFileName};
  // Each object is bound to the first button of its group, and its value counts from there: 0 for
  // kBase64 or kAttached, 1 for the button after it.
  uikit::XRadioButton encoding_{*this, kBase64}, disposition_{*this, kAttached};
};

}  // namespace

bool EditAttachmentProperties(HWND owner, Attachment& file, const message::ContentSniffer& sniffer, bool is_picture) {
  return AttachmentPropertiesDialog(owner, file, sniffer, is_picture).DoModal() == IDOK;
}

}  // namespace mailapp
