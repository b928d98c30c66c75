/*
 * Holds the loaded rating services as one unchanging list behind a shared pointer and a mutex.
 * Readers fetch the pointer under the lock and then work on their snapshot without it, while
 * writers put a whole new list in its place. LoadFile and Delete write the record first and change
 * the list only once they have its new id, so a refused write leaves the list as it was. A rating
 * holds one byte per category, an index into that category's labels, which Prune writes and
 * Describe turns back into a label's value.
 */
#include "store/rules/rating_services.h"

#include <algorithm>

#include "core/file/line_file.h"
#include "platform/base/resources.h"

namespace store {

namespace {

// The strongest label up to that value.
char LabelUpTo(const std::vector<RatingLabel>& labels, double value) {
  // Counts the labels that don't exceed the value, which relies on their ascending order. For 2.5
  // and the labels 0, 1, 2, 3 the count is 3 and the index 2. A value below the first label gives
  // index 0, too.
  std::size_t above = 0;
  while (above < labels.size() && labels[above].value <= value) ++above;
  return static_cast<char>(above == 0 ? 0 : above - 1);
}

}  // namespace

void RatingServices::Load(const std::vector<Record>& records) {
  List services;
  for (const Record& record : records) {
    ParsedRatingService parsed = ParseRatingService(record.text);
    if (parsed.error) continue;
    parsed.service.id = record.id;
    services.push_back(std::move(parsed.service));
  }
  auto replacement = std::make_shared<const List>(std::move(services));
  // The guard is destroyed before the replacement, so a list that nobody else holds is freed after
  // the mutex is released.
  std::lock_guard guard(mutex_);
  services_.swap(replacement);
}

std::shared_ptr<const RatingServices::List> RatingServices::services() const {
  std::lock_guard guard(mutex_);
  return services_;
}

std::optional<RatingService> RatingServices::Find(std::uint32_t id) const {
  std::shared_ptr<const List> list = services();
  auto found = std::ranges::find_if(*list, [&](const RatingService& s) { return s.id == id && !s.deleted; });
  return found == list->end() ? std::nullopt : std::optional(*found);
}

void RatingServices::Install(RatingService service, std::uint32_t replaced) {
  std::lock_guard guard(mutex_);
  // Works on a copy, since readers may still hold the current list.
  auto services = std::make_shared<List>(*services_);
  std::erase_if(*services, [&](const RatingService& other) { return other.id == replaced; });
  services->push_back(std::move(service));
  services_ = std::move(services);
}

bool RatingServices::LoadFile(std::string_view path, RatingRecords& records) {
  LineFile file(path);
  std::string text;
  while (file.NextLine()) text += file.line() + '\n';
  if (file.failed()) return false;
  ParsedRatingService parsed = ParseRatingService(text);
  if (parsed.error)
    return file.ReportErrorText(LoadString(parsed.error) +
                                (parsed.unsupported ? "\n" + LoadString(parsed.unsupported) : ""));

  std::shared_ptr<const List> list = services();
  // The search includes deleted services, so loading one again also replaces the record that marks
  // it as deleted. An old id of 0 means that there was none.
  auto old = std::ranges::find(*list, parsed.service.url, &RatingService::url);
  std::uint32_t old_id = old == list->end() ? 0 : old->id;
  std::optional<std::uint32_t> id = records.ReplaceRating(old_id, parsed.text);
  if (!id) return false;
  parsed.service.id = *id;
  Install(std::move(parsed.service), old_id);
  return true;
}

bool RatingServices::Delete(std::uint32_t id, RatingRecords& records) {
  std::optional<RatingService> service = Find(id);
  // An unknown or already deleted id counts as done, without a new record.
  if (!service) return true;
  RatingService deleted;
  deleted.deleted = true;
  deleted.url = service->url;
  std::optional<std::uint32_t> new_id = records.ReplaceRating(id, "-(rating-service \"" + service->url + "\")");
  if (!new_id) return false;
  deleted.id = *new_id;
  Install(std::move(deleted), id);
  return true;
}

void RatingServices::Prune(RatingList& list) const {
  std::shared_ptr<const List> known = services();
  std::erase_if(list.ratings(), [&](const Rating& rating) { return !Find(rating.service); });
  for (const RatingService& service : *known) {
    Rating* rating = list.Find(service.id);
    if (service.deleted || (rating && rating->has_limits)) continue;
    std::string limits, values;
    for (const RatingCategory& category : service.categories) {
      // Without a limit the highest label is allowed; without a suggestion the lowest is taken.
      // Both defaults need a category with at least one label.
      limits += LabelUpTo(category.labels, category.limit_value.value_or(category.labels.back().value));
      values += LabelUpTo(category.labels, category.suggested_value.value_or(category.labels.front().value));
    }
    if (!rating) {
      list.Add({.service = service.id, .values = values, .limits = {}});
      rating = &list.ratings().back();
    }
    rating->limits = limits;
    rating->has_limits = true;
  }
}

std::string RatingServices::Describe(const RatingList& list, std::uint32_t id) const {
  std::optional<RatingService> service = Find(id);
  if (!service) return {};
  const Rating* rating = list.Find(id);
  std::string text(service->categories.size(), rating ? '?' : '_');
  // With another number of values than categories, no value can be assigned to its category, so
  // each place stays "?".
  if (!rating || rating->values.size() != text.size()) return text;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const std::vector<RatingLabel>& labels = service->categories[i].labels;
    std::size_t label = static_cast<std::uint8_t>(rating->values[i]);
    if (label >= labels.size()) continue;
    // Only whole values from 0 to 9 have a digit: a label of -1 or 2.5 leaves the "?".
    for (char digit = '0'; digit <= '9'; ++digit)
      if (labels[label].value == digit - '0') text[i] = digit;
  }
  return text;
}

}  // namespace store
