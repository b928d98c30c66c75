// The base of the places on the desk that messages are read and written from: mail boxes, trays and news stands. Each
// has a section of the user's settings, such as [DESKMAIL mailbox], by which the next session restores it.
#pragma once

#include <string>

#include "mailapp/shell/frame/doc_off.h"
#include "mailapp/shell/settings/identity.h"

namespace mailapp {

// The sections of the desk. The sub key is the place's name.
inline constexpr char kMailBoxSection[] = "DESKMAIL", kNewsStandSection[] = "DESKNEWS", kMailListSection[] = "DESKLIST",
                      kMessageListSection[] = "DESKMSGS", kTagListSection[] = "DESKTAGS",
                      kOutTraySection[] = "DESKSENT", kWasteBasketSection[] = "DESKDELT",
                      kAddressBookSection[] = "DESKADDR";
inline constexpr char kStandardName[] = "standard";  // of those that exist once

class DocStand : public DocOff {
 public:
  const std::string& section() const { return section_; }
  const std::string& name() const { return name_; }
  bool IsNews() const { return section_ == kNewsStandSection; }
  bool IsDefaultBox() const;
  void Rename(const std::string& name);  // with its section and its title

  // ---- Its settings. They are loaded when it is made. kIdentityChanged tells all windows of later changes.
  const Identity& identity() const { return identity_; }
  Identity& identity() { return identity_; }  // call SaveIdentity after a change
  void LoadIdentity();
  void SaveIdentity() const;
  std::string FromAddress() const;  // Ann Example <ann@example.com>

  // These also save the settings file.
  void SetImportPath(const std::string& folder);
  void SetExportPath(const std::string& folder);
  void SetDecodePath(const std::string& folder);

  virtual DocStand& OwnerBox();  // The box that new mail is written from: the default mail box, or a box itself.
  virtual std::string CurrentGroupName() const { return {}; }

  // Closes it for good, which deletes it: its section goes, and the next session doesn't have it.
  void Shut();
  bool IsShut() const { return shut_; }

  void OnCloseDocument() override;

 protected:
  DocStand(std::string section, std::string name);
  virtual IdentityPlace GetIdentityPlace() const;

 private:
  void SetFolder(std::string& member, const char* key, const std::string& folder);

  const std::string section_;
  std::string name_;
  Identity identity_;
  bool shut_ = false;
};

IdentityDefaults GetIdentityDefaults();  // those of the signed-on user

// After a change of an identity: every place loads its own again, the settings are saved, and all windows are told.
void ReloadAllIdentities();

}  // namespace mailapp
