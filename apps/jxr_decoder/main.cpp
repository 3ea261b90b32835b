// Decodes a JPEG XR picture for the engine, which gives it as standard input and takes a TIFF file
// from standard output. The decoder is old and was written for pictures of friends. So it runs in a
// process of its own, with the memory (MB) and the time (seconds) that the arguments grant, and may
// do nothing else than compute: no file, no network and no other process is within its reach.
#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <initializer_list>
#include <vector>

#include <JXRGlue.h>
#undef max
#undef min

namespace {

// ---- Nothing but computing ----

#if defined(__x86_64__)
constexpr std::uint32_t machine = AUDIT_ARCH_X86_64;
#elif defined(__aarch64__)
constexpr std::uint32_t machine = AUDIT_ARCH_AARCH64;
#else
constexpr std::uint32_t machine = 0;  // refuses all
#endif

// Sets the soft and the hard limit to the same value, so that a process without privileges cannot
// raise it again later.
bool Limit(__rlimit_resource resource, std::uint64_t most) {
  const rlimit limit{most, most};
  return setrlimit(resource, &limit) == 0;
}

// Builds a filter program that the kernel runs at each system call, and installs it. The program
// loads one field of the call at a time and compares it, so the order of the rules is their
// meaning. Allowed calls leave early, and whatever is left reaches the last rule.
bool LockIn() {
  const auto load = [](std::size_t offset) -> sock_filter {
    return BPF_STMT(BPF_LD | BPF_W | BPF_ABS, static_cast<std::uint32_t>(offset));
  };
  const auto answer = [](std::uint32_t what) -> sock_filter {
    return BPF_STMT(BPF_RET | BPF_K, what);
  };
  // Goes on with the next rule if the loaded value is this call, and otherwise skips the given
  // number of rules. A wrong count would land in the middle of another check.
  const auto unless = [](long call, std::uint8_t skipped) -> sock_filter {
    return BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, static_cast<std::uint32_t>(call), 0, skipped);
  };
  // The architecture is checked first because call numbers mean different calls on different ones.
  // On a match the jump skips the kill, and the call number is loaded for the comparisons that
  // follow.
  std::vector<sock_filter> rules{
      load(offsetof(seccomp_data, arch)), BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, machine, 1, 0),
      answer(SECCOMP_RET_KILL_PROCESS), load(offsetof(seccomp_data, nr))};
  for (const long call : {SYS_read, SYS_write, SYS_brk, SYS_munmap, SYS_mremap, SYS_futex, SYS_exit,
                          SYS_exit_group}) {
    // Each allowed call is a pair: compare, then allow. Another call skips one rule, the allowing
    // one, and meets the next pair.
    rules.push_back(unless(call, 1));
    rules.push_back(answer(SECCOMP_RET_ALLOW));
  }
  // Memory, but none that holds code.
  rules.push_back(unless(SYS_mmap, 3));
  // From here the loaded value is the protection argument and no longer the call number, so no
  // comparison with a call may follow on this path.
  rules.push_back(load(offsetof(seccomp_data, args[2])));
  // With PROT_EXEC set, the jump skips the allowing rule and lands on the refusal. Without it the
  // mapping is allowed.
  rules.push_back(BPF_JUMP(BPF_JMP | BPF_JSET | BPF_K, PROT_EXEC, 1, 0));
  rules.push_back(answer(SECCOMP_RET_ALLOW));
  // Serves two cases: a mapping that asks for executable memory, and any call that matched nothing
  // above, whose skip of three rules ends here. The caller sees an ordinary EPERM and the process
  // lives on.
  rules.push_back(answer(SECCOMP_RET_ERRNO | EPERM));
  const sock_fprog program{static_cast<unsigned short>(rules.size()), rules.data()};
  // The kernel takes a filter from an unprivileged process only after it has given up gaining
  // privileges, so this call must come first. The filter cannot be removed afterwards.
  return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
         prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}

// ---- Standard input and output ----

std::vector<std::uint8_t> ReadAll() {
  std::vector<std::uint8_t> bytes;
  for (std::size_t length = 0;;) {
    // Keeps a megabyte of room behind what has been read. After a first read of 64 KB from a pipe,
    // the buffer is 64 KB and a megabyte long.
    bytes.resize(length + (std::size_t{1} << 20));
    const ssize_t got = read(STDIN_FILENO, bytes.data() + length, bytes.size() - length);
    if (got > 0) length += static_cast<std::size_t>(got);
    // A read may give less than was asked for, so only 0 means the end. A read that a signal
    // interrupted is tried again.
    if (got > 0 || (got < 0 && errno == EINTR)) continue;
    // Cuts off the unused room at the end of input. A failed read gives an empty result instead of
    // half a file.
    bytes.resize(got == 0 ? length : 0);
    return bytes;
  }
}

// A pipe may take fewer bytes than offered, so this goes on behind what was taken until nothing is
// left. Answers false on an error other than an interruption.
bool WriteAll(const std::vector<std::uint8_t>& bytes) {
  for (std::size_t done = 0; done < bytes.size();) {
    const ssize_t put = write(STDOUT_FILENO, bytes.data() + done, bytes.size() - done);
    if (put < 0 && errno != EINTR) return false;
    if (put > 0) done += static_cast<std::size_t>(put);
  }
  return true;
}

// ---- The picture ----

struct Picture {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  float x_density = 0;
  float y_density = 0;
  std::uint32_t components = 0;  // 8 bits each; gray, RGB or CMYK, and behind them the opacity
  bool is_cmyk = false;
  // Rows from top to bottom without padding: width times height times components bytes.
  std::vector<std::uint8_t> samples;

  // Four components mean RGB with opacity, unless the picture is CMYK, where they are the four
  // inks and a fifth is the opacity.
  bool HasOpacity() const { return components == (is_cmyk ? 5 : 4); }
};

// CMYK with opacity. It sizes the pixel buffer in TakeSamples and the table of bit depths in the
// header, so both follow when it grows.
constexpr std::uint32_t most_components = 5;

// Tells TakeSamples how a pixel lies in a decoded row. A pixel may be longer than its components,
// as with RGB in 4 bytes, and the rest is skipped.
struct Layout {
  std::uint32_t components;
  std::uint32_t bytes;  // of a pixel
  bool is_cmyk = false;
  bool has_blue_first = false;
  bool is_multiplied = false;  // with the opacity
  std::uint32_t sample = 1;    // bytes; the last one is the highest
};

// Packs the rows, which have room for more than they hold.
void TakeSamples(Picture& picture, std::vector<std::uint8_t> rows, std::size_t stride,
                 const Layout& layout) {
  picture.components = layout.components;
  picture.is_cmyk = layout.is_cmyk;
  // Input and output share one buffer, which saves a second picture in memory. This works because
  // a packed pixel is no longer than the one it comes from, so the writing never overtakes the
  // reading.
  std::uint8_t* out = rows.data();
  for (std::uint32_t y = 0; y < picture.height; ++y) {
    const std::uint8_t* in = rows.data() + y * stride;
    for (std::uint32_t x = 0; x < picture.width; ++x, in += layout.bytes) {
      // The pixel is gathered here before it is written, since its output place may overlap its
      // input.
      std::uint8_t pixel[most_components] = {};
      // Picks the highest byte of each sample. With 2 bytes a sample, components 0 and 1 come from
      // bytes 1 and 3; with 1 byte, from bytes 0 and 1.
      for (std::uint32_t i = 0; i < layout.components; ++i)
        pixel[i] = in[(i + 1) * layout.sample - 1];
      if (layout.has_blue_first) std::swap(pixel[0], pixel[2]);
      // Divides the opacity back out: a colour of 100 at opacity 200 becomes 100 * 255 / 200 =
      // 127. Opacity 0 is left alone, as it would divide by zero, and a colour above its opacity
      // stops at 255.
      for (int i = 0; layout.is_multiplied && pixel[3] != 0 && i < 3; ++i)
        pixel[i] = static_cast<std::uint8_t>(std::min(pixel[i] * 255 / pixel[3], 255));
      out = std::copy_n(pixel, layout.components, out);
    }
  }
  rows.resize(static_cast<std::size_t>(out - rows.data()));
  picture.samples = std::move(rows);
}

// Opens the picture, learns its pixel format, and then takes one of two ways: plain 8 or 16 bit
// samples are copied as they are, and others go through the library's converter. On false the
// picture may be partly filled. The library's objects are not released, as main ends the process
// right after.
bool Decode(std::vector<std::uint8_t>& file, Picture& picture) {
  PKFactory* streams = nullptr;
  PKCodecFactory* codecs = nullptr;
  WMPStream* stream = nullptr;
  PKImageDecode* decoder = nullptr;
  PKFormatConverter* converter = nullptr;
  PKPixelFormatGUID format;
  I32 width = 0, height = 0;
  // Each step needs what the one before has made, and the chain stops at the first failure.
  if (PKCreateFactory(&streams, PK_SDK_VERSION) < 0 ||
      PKCreateCodecFactory(&codecs, WMP_SDK_VERSION) < 0 ||
      streams->CreateStreamFromMemory(&stream, file.data(), file.size()) < 0 ||
      codecs->CreateCodec(&IID_PKImageWmpDecode, reinterpret_cast<void**>(&decoder)) < 0 ||
      decoder->Initialize(decoder, stream) < 0 || decoder->GetSize(decoder, &width, &height) < 0 ||
      decoder->GetPixelFormat(decoder, &format) < 0 ||
      decoder->GetResolution(decoder, &picture.x_density, &picture.y_density) < 0)
    return false;
  // The format's identifier is the key of the lookup, which fills in the other fields: bits,
  // samples, interpretation and flags.
  PKPixelInfo info{};
  info.pGUIDPixFmt = &format;
  if (PixelFormatLookup(&info, LOOKUP_FORWARD) < 0 || width <= 0 || height <= 0) return false;
  const bool has_alpha = (info.grBit & PK_pixfmtHasAlpha) != 0;
  // Has to be set before the pixels are copied: 2 asks for the colours together with the opacity,
  // 0 for the colours alone.
  decoder->WMP.wmiSCP.uAlphaMode = has_alpha ? 2 : 0;
  picture.width = static_cast<std::uint32_t>(width);
  picture.height = static_cast<std::uint32_t>(height);

  // Pixels are turned into others in their place, and whole blocks are written.
  constexpr std::size_t widest_pixel = 16, block = 16;
  // At least 4 bytes a pixel, since a conversion to RGBA in place may need more than the source
  // does. A row of 100 pixels at 24 bits gets (100 + 16) * 4 = 464 bytes.
  const std::size_t stride = (picture.width + block) * std::max<std::size_t>(info.cbitUnit / 8, 4);
  if (info.cbitUnit > widest_pixel * 8) return false;
  std::vector<std::uint8_t> rows(stride * (picture.height + block));
  const PKRect all{0, 0, width, height};
  const std::uint32_t colours = info.uSamplePerPixel - (has_alpha ? 1 : 0);
  // Channels without names are taken for what their number is usual for.
  const bool has_names = info.uInterpretation != PK_PI_NCH;
  const bool is_cmyk = has_names ? info.uInterpretation == PK_PI_CMYK : colours == 4;
  // The forms that TakeSamples can read directly. Other depths, such as floating point or packed
  // bits, need the converter below.
  const bool is_plain = (info.bdBitDepth == BD_8 || info.bdBitDepth == BD_16) &&
                        (is_cmyk || (!has_names && colours == 3) ||
                         info.uInterpretation == PK_PI_RGB || info.uInterpretation == PK_PI_B0);
  if (is_plain) {
    if (decoder->Copy(decoder, &all, rows.data(), static_cast<U32>(stride)) < 0) return false;
    TakeSamples(picture, std::move(rows), stride,
                {.components = info.uSamplePerPixel,
                 .bytes = info.cbitUnit / 8,
                 .is_cmyk = is_cmyk,
                 .has_blue_first = (info.grBit & PK_pixfmtBGR) != 0,
                 .is_multiplied = (info.grBit & PK_pixfmtPreMul) != 0,
                 .sample = info.bdBitDepth == BD_16 ? 2u : 1u});
    return true;
  }
  struct Target {
    const PKPixelFormatGUID& format;
    Layout layout;
  };
  // Tried in this order, so that opacity is kept where there is some, and colour is preferred to
  // gray.
  const Target targets[] = {{GUID_PKPixelFormat32bppRGBA, {4, 4}},
                            {GUID_PKPixelFormat24bppRGB, {3, 3}},
                            {GUID_PKPixelFormat8bppGray, {1, 1}}};
  for (const Target& target : targets) {
    if (target.layout.components == 4 && !has_alpha) continue;
    if (codecs->CreateFormatConverter(&converter) < 0) return false;
    // A refusal here means that the library knows no way from this format to the target, so the
    // next one is tried with a new converter. A failure of the copy itself ends the decoding.
    if (converter->Initialize(converter, decoder, nullptr, target.format) < 0) continue;
    if (converter->Copy(converter, &all, rows.data(), static_cast<U32>(stride)) < 0) return false;
    TakeSamples(picture, std::move(rows), stride, target.layout);
    return true;
  }
  return false;
}

// ---- As a TIFF file ----

std::vector<std::uint8_t> WriteHeader(const Picture& picture) {
  // Little endian mark, the number 42 of TIFF, and the offset of the directory, which follows at
  // byte 8. The result holds all but the samples, which main writes directly behind it.
  std::vector<std::uint8_t> file{'I', 'I', 42, 0, 8, 0, 0, 0};
  const auto put = [&](std::uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i)
      file.push_back(static_cast<std::uint8_t>(value >> 8 * i));
  };
  enum Type { Short = 3, Long = 4, Rational = 5 };
  const bool has_alpha = picture.HasOpacity();
  const std::uint32_t entries = has_alpha ? 13 : 12;
  // Six numbers of 2 bytes, whatever the picture has, so the offsets depend on nothing but the
  // number of entries.
  constexpr std::uint32_t bits_size = 2 * (most_components + 1);
  // Offsets from the start of the file, in the order in which the parts are written below. With
  // opacity they are 170, 182, 190 and 198; without it 158, 170, 178 and 186. A new entry or part
  // has to be counted here too.
  const std::uint32_t bits = 8 + 2 + entries * 12 + 4, x_density = bits + bits_size,
                      y_density = x_density + 8, samples = y_density + 8;
  // TIFF's photometric values: 5 for CMYK, 1 for gray with 0 as black, 2 for RGB.
  const std::uint32_t colours = picture.is_cmyk ? 5 : picture.components == 1 ? 1 : 2;
  // A Short is written in 4 bytes as well. In little endian order its value comes first and the
  // rest is zero, as TIFF wants it.
  const auto entry = [&](std::uint32_t tag, Type type, std::uint32_t count, std::uint32_t value) {
    put(tag, 2);
    put(type, 2);
    put(count, 4);
    put(value, 4);
  };
  // TIFF requires the entries in ascending order of their tags.
  put(entries, 2);
  entry(256, Long, 1, picture.width);
  entry(257, Long, 1, picture.height);
  // The one number of a gray picture stands in the entry itself. For three and more it does not
  // fit, and the entry holds the offset of the table.
  entry(258, Short, picture.components, picture.components == 1 ? 8 : bits);
  entry(259, Short, 1, 1);
  entry(262, Short, 1, colours);
  // The whole picture is a single strip, so the rows per strip are the height and the strip's
  // length is that of all samples.
  entry(273, Long, 1, samples);
  entry(277, Short, 1, picture.components);
  entry(278, Long, 1, picture.height);
  entry(279, Long, 1, static_cast<std::uint32_t>(picture.samples.size()));
  entry(282, Rational, 1, x_density);
  entry(283, Rational, 1, y_density);
  entry(296, Short, 1, 2);
  // 2 says that the colours are not multiplied with the opacity, which TakeSamples has seen to.
  if (has_alpha) entry(338, Short, 1, 2);
  put(0, 4);
  for (std::uint32_t i = 0; i < bits_size; i += 2)
    put(8, 2);
  // Densities are written as hundredths: 96.5 becomes 9650 / 100. The clamp keeps zero and absurd
  // values out and the product within 32 bits.
  for (const float density : {picture.x_density, picture.y_density}) {
    put(static_cast<std::uint32_t>(std::lround(std::clamp(density, 1.0f, 1e5f) * 100)), 4);
    put(100, 4);
  }
  return file;
}

}  // namespace

// Exits with 0 for a written picture, 1 if it could not be decoded or written, 2 for wrong
// arguments and 3 if the process could not be confined.
int main(int count, char** arguments) {
  if (count != 3) return 2;
  const std::uint64_t memory = std::strtoull(arguments[1], nullptr, 10) << 20;
  const std::uint64_t seconds = std::strtoull(arguments[2], nullptr, 10);
  close(STDERR_FILENO);  // a host has no use for what a damaged picture makes the library say
  // The limits come before LockIn, whose filter refuses the calls that set them. No byte of the
  // picture is read until all of this has succeeded.
  if (!Limit(RLIMIT_AS, memory) || !Limit(RLIMIT_CPU, seconds) || !Limit(RLIMIT_CORE, 0) ||
      !LockIn())
    return 3;
  std::vector<std::uint8_t> file = ReadAll();
  Picture picture;
  // TIFF holds the length of the strip in 32 bits. _exit leaves at once, without destructors or
  // exit handlers.
  if (!Decode(file, picture) || picture.samples.size() > UINT32_MAX) _exit(1);
  _exit(WriteAll(WriteHeader(picture)) && WriteAll(picture.samples) ? 0 : 1);
}
