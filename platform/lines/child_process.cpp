#include "platform/lines/child_process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>

#include <vector>

#include "platform/base/spawn_attributes.h"
#include "platform/lines/descriptor.h"

pid_t Spawn(std::span<const std::string> arguments, std::span<const int> descriptors) {
  if (arguments.empty()) return 0;
  std::vector<char*> pointers;
  for (const std::string& argument : arguments) pointers.push_back(const_cast<char*>(argument.c_str()));
  pointers.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  const int count = int(descriptors.size());
  std::vector<Descriptor> copies;  // above the child's numbers, so that none is overwritten before it is used
  for (int number = 0; number < count; ++number) {
    const Descriptor& copy = copies.emplace_back(fcntl(descriptors[std::size_t(number)], F_DUPFD_CLOEXEC, count));
    if (copy)
      posix_spawn_file_actions_adddup2(&actions, copy.get(), number);
    else
      posix_spawn_file_actions_addopen(&actions, number, "/dev/null", O_RDWR, 0);
  }
  posix_spawn_file_actions_addclosefrom_np(&actions, count);

  const SpawnAttributes attributes;

  pid_t id = 0;
  const int error = posix_spawnp(&id, pointers[0], &actions, attributes.get(), pointers.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  return error == 0 ? id : 0;
}
