// The commands of the buttons and context menus of part views.
#pragma once

namespace mailapp::part_command {

enum : unsigned {
  // Pictures. Each has a text of the same number.
  kSavePicture = 3800,
  kHidePicture = 3801,
  kViewPicture = 3802,
  kViewPictureCustom = 3803,
  kFitPicture = 3806,
  kRestorePicture = 3807,
  kRemovePicture = 3808,
  kRotateLeft = 3811,
  kRotateHalf = 3812,
  kRotateRight = 3813,
  kZoom50 = 3815,
  kZoom75 = 3816,
  kZoom150 = 3818,
  kZoom200 = 3819,

  // Sections of any kind.
  kSave = 3901,
  kShow = 3902,
  kHide = 3903,
  kHeader = 3907,
  kMerge = 3918,

  // Files.
  kProperties = 3900,
  kViewer = 3904,
  kCustomViewer = 3905,
  kToggleDisposition = 3906,
  kTreatAsForwarded = 3909,
  kRemove = 3910,
  kCancelRemove = 3911,
  kRemoveNow = 3912,

  // Enclosed messages.
  kForward = 3915,
  kNextEntry = 3919,
  kPreviousEntry = 3920,
  kReply = 3921,
  kTreatAsFile = 3924,
  kRepost = 3925,
  kQuote = 3926,
  kFindMessage = 3927,

  kFetch = 3930,
  kExtractUrl = 3933,
  kReveal = 3935,
  kRevealAll = 3936,
  kFollowLink = 3945,
  kSelectAlternative = 3960,
  kFirstAlternative = 3961,  // and the two after it
  kRequestArticle = 3966,
  kRequestThread = 3967,
};

}  // namespace mailapp::part_command
