#include "decoder/sandbox.h"

#include <cstddef>
#include <cstdio>
#include <iterator>
#include <vector>

#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sched.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace sandbox {
namespace {

#if defined(__x86_64__)
constexpr uint32_t MACHINE = AUDIT_ARCH_X86_64;
#elif defined(__aarch64__)
constexpr uint32_t MACHINE = AUDIT_ARCH_AARCH64;
#endif

// The sanitizers map terabytes of memory, use a pipe to test whether memory can be read, and give each thread a stack
// for signals.
#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
constexpr bool IS_SANITIZED = true;
#else
constexpr bool IS_SANITIZED = false;
#endif

// System calls for memory, threads, time, and sockets that are already open.
constexpr uint32_t ALLOWED[] = {
    SYS_read,
    SYS_write,
    SYS_recvfrom,
    SYS_sendto,
    SYS_close,
    SYS_brk,
    SYS_mmap,
    SYS_munmap,
    SYS_mremap,
    SYS_mprotect,
    SYS_madvise,
    SYS_futex,
    SYS_set_robust_list,
    SYS_rseq,
    SYS_sched_yield,
    SYS_sched_getaffinity,
    SYS_gettid,
    SYS_getpid,
    SYS_clock_gettime,
    SYS_clock_nanosleep,
    SYS_getrandom,
    SYS_rt_sigprocmask,
    SYS_rt_sigreturn,
    SYS_exit,
    SYS_exit_group,
};

void limit(decltype(RLIMIT_AS) resource, rlim_t most) {
  const rlimit both{most, most};
  setrlimit(resource, &both);
}

size_t mapped_bytes() {
  size_t pages = 0;
  if (FILE* const file = std::fopen("/proc/self/statm", "r")) {
    if (std::fscanf(file, "%zu", &pages) != 1) pages = 0;
    std::fclose(file);
  }
  return pages * size_t(sysconf(_SC_PAGESIZE));
}

// Installs a filter that the kernel runs at each system call. Calls that aren't allowed fail as if the kernel didn't
// know them.
void allow_only_computing() {
  constexpr uint32_t REFUSED = SECCOMP_RET_ERRNO | ENOSYS;
  const auto load = [](size_t place) { return sock_filter(BPF_STMT(BPF_LD | BPF_W | BPF_ABS, uint32_t(place))); };
  const auto skip_unless = [](uint32_t value, uint8_t count) {
    return sock_filter(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, value, 0, count));
  };
  const auto answer = [](uint32_t what) { return sock_filter(BPF_STMT(BPF_RET | BPF_K, what)); };

  std::vector<sock_filter> program{
      load(offsetof(seccomp_data, arch)),
      BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, MACHINE, 1, 0),  // other architectures have other call numbers
      answer(REFUSED),
      load(offsetof(seccomp_data, nr)),
  };
  const auto allow = [&](uint32_t call) {
    program.push_back(skip_unless(call, 1));
    program.push_back(answer(SECCOMP_RET_ALLOW));
  };
  for (const uint32_t call : ALLOWED) allow(call);
  if (IS_SANITIZED)
    for (const uint32_t call : {SYS_pipe2, SYS_sigaltstack}) allow(call);
  // Allows new threads, which videos need, but no new processes.
  program.push_back(skip_unless(SYS_clone, 3));
  program.push_back(load(offsetof(seccomp_data, args[0])));
  program.push_back(BPF_JUMP(BPF_JMP | BPF_JSET | BPF_K, CLONE_THREAD, 0, 1));
  program.push_back(answer(SECCOMP_RET_ALLOW));
  program.push_back(answer(REFUSED));
  const sock_fprog whole{uint16_t(program.size()), program.data()};
  if (prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &whole) == 0) return;
  std::perror("The decoder can't give up its rights");
  _exit(1);
}

}

void enter(size_t most_memory, std::optional<unsigned> most_seconds) {
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  const size_t mapped = mapped_bytes();
  if (most_seconds) limit(RLIMIT_CPU, *most_seconds);
  limit(RLIMIT_CORE, 0);
  limit(RLIMIT_FSIZE, 0);
  limit(RLIMIT_NOFILE, IS_SANITIZED ? 16 : 0);
  if (!IS_SANITIZED) limit(RLIMIT_AS, mapped + most_memory);
  allow_only_computing();
}

}
