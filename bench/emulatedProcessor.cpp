// A plugin for qemu-arm that simulates an ARM processor: it counts the cycles that a program would take on an
// in-order core with the memory of emulatedMemory.h. bench_variants reads the count as its clock.
//
//     qemu-arm -plugin emulatedProcessor.so,counters=FILE[,core=a7][,memory=off][,list=on][,all=on] program
//
// Instructions cost what ARM's manual for the Cortex-A9 says. Two can be issued in a cycle, but only one of
// them may be a vector instruction, a load or a store. With core=a7 the vector unit has half the width, and
// its instructions are issued alone. With list=on a list of the code blocks that took most of the time
// follows at the end. Cycles are counted while the program sets Processor::on, or with all=on from the start.
// With memory=off all data lie in the L1 cache, and memory=NAME takes a variation of emulatedMemory.h.
//
// With core=any, which runs under qemu-aarch64, too, each instruction counts as a cycle.
#include "emulatedMemory.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <sys/mman.h>
#include <unistd.h>
#include <utility>
#include <vector>

// The part of QEMU's plugin interface, version 1, that is used here. Debian has no package with its header.
#define EXPORT extern "C" __attribute__((visibility("default")))
struct qemu_plugin_tb;
struct qemu_plugin_insn;
extern "C" {
void qemu_plugin_register_vcpu_tb_trans_cb(uint64_t id, void (*translate)(uint64_t id, qemu_plugin_tb*));
void qemu_plugin_register_atexit_cb(uint64_t id, void (*end)(uint64_t id, void* data), void* data);
void qemu_plugin_register_vcpu_tb_exec_cb(qemu_plugin_tb*, void (*run)(unsigned cpu, void* data), int flags,
                                          void* data);
void qemu_plugin_register_vcpu_tb_exec_inline(qemu_plugin_tb*, int operation, void* to, uint64_t amount);
size_t qemu_plugin_tb_n_insns(const qemu_plugin_tb*);
qemu_plugin_insn* qemu_plugin_tb_get_insn(const qemu_plugin_tb*, size_t index);
char* qemu_plugin_insn_disas(const qemu_plugin_insn*);
uint64_t qemu_plugin_insn_vaddr(const qemu_plugin_insn*);
size_t qemu_plugin_insn_size(const qemu_plugin_insn*);
const char* qemu_plugin_insn_symbol(const qemu_plugin_insn*); // null outside the program's functions
void qemu_plugin_register_vcpu_mem_cb(qemu_plugin_insn*,
                                      void (*access)(unsigned cpu, uint32_t info, uint64_t address,
                                                     void* data),
                                      int flags, int accesses, void* data);
unsigned qemu_plugin_mem_size_shift(uint32_t info);
bool qemu_plugin_mem_is_store(uint32_t info);
}
EXPORT int qemu_plugin_version;
int qemu_plugin_version = 1;

namespace {

struct Counters {
    std::atomic<uint64_t> on, instructions, cycles;
};
Counters* counters;
bool narrow; // core=a7: the vector unit is 64 bits wide
bool hasMemory = true;
Memory memory;

// How registers are numbered here: r0 to r15, the flags, then d0 to d31.
constexpr int flags = 16, vectors = 17, registers = 49;

struct Use {
    uint8_t reg;
    uint8_t stage; // cycles from issue until the register is read
};

using Registers = std::vector<uint8_t>;

struct Instruction {
    std::vector<Use> reads;
    Registers writes;
    Registers updated;    // base registers of loads and stores, written in the next cycle
    uint8_t port = 1;     // cycles for which the instruction occupies the port of vector unit and memory
    uint8_t alu = 0;      // cycles for which the instruction occupies one of the two integer units
    uint8_t result = 1;   // cycles from issue until the next instruction can read the result
    uint8_t stored = 0;   // double words that go to the store buffer
    bool vector = false;  // runs in the vector unit
    bool request = false; // tells only which address the pld before it has requested: see lanes/prefetch.h
    uint64_t cycles = 0;  // total delay between the instruction before and this one
    std::string text;

    void read(const Registers& registers, int stage = 0)
    {
        for (const uint8_t r : registers)
            reads.push_back({r, uint8_t(stage)});
    }
};

// ---- Parsing the disassembler's text

// The number of a core register; -1 for any other word.
int core(std::string_view name)
{
    static constexpr std::string_view others[] = {"sb", "sl", "fp", "ip", "sp", "lr", "pc"};
    for (int i = 0; i < 7; ++i)
        if (name == others[i])
            return 9 + i;
    if (name.size() > 1 && name[0] == 'r' && isdigit(name[1]))
        return atoi(name.data() + 1);
    return -1;
}

// Appends all registers that an operand names.
void collect(std::string_view text, Registers& to)
{
    for (size_t i = 0, end; i < text.size(); i = end + 1) {
        end = i;
        while (end < text.size() && isalnum(text[end]))
            ++end;
        const std::string word(text.substr(i, end - i));
        const int number = word.size() > 1 && isdigit(word[1]) ? atoi(word.c_str() + 1) : -1;
        if (const int r = core(word); r >= 0)
            to.push_back(r);
        else if (number >= 0 && word[0] == 'q')
            to.push_back(vectors + 2 * number), to.push_back(vectors + 2 * number + 1);
        else if (number >= 0 && word[0] == 'd')
            to.push_back(vectors + number);
        else if (number >= 0 && word[0] == 's' && number < 32)
            to.push_back(vectors + number / 2);
    }
}

bool starts(std::string_view text, std::initializer_list<std::string_view> any)
{
    return std::any_of(any.begin(), any.end(), [=](auto one) { return text.substr(0, one.size()) == one; });
}

bool contains(std::string_view text, std::string_view part)
{
    return text.find(part) != text.npos;
}

// An instruction's name and operands, such as "vld1.8", "{d0,d1}", "[r0]!".
struct Source {
    std::string name;
    std::vector<std::string> operands;

    explicit Source(std::string_view text)
    {
        size_t i = std::min(text.find(' '), text.size());
        name = text.substr(0, i);
        int depth = 0;
        std::string operand;
        for (; i < text.size(); ++i) {
            const char c = text[i];
            depth += (c == '[' || c == '{') - (c == ']' || c == '}');
            if (c == ',' && !depth)
                operands.push_back(std::exchange(operand, {}));
            else if (c != ' ')
                operand += c;
        }
        if (!operand.empty())
            operands.push_back(operand);
    }

    bool is(std::initializer_list<std::string_view> any) const { return starts(name, any); }

    bool names(std::string_view part) const
    {
        return std::any_of(operands.begin(), operands.end(), [=](auto& one) { return contains(one, part); });
    }

    // The registers of the operands "from" to "to" - 1.
    Registers registers(size_t from, size_t to = SIZE_MAX) const
    {
        Registers all;
        for (size_t i = from; i < std::min(to, operands.size()); ++i)
            collect(operands[i], all);
        return all;
    }

    // Whether a load or store with "!" changes its base register.
    bool writesBack() const { return operands.back().back() == '!'; }
};

// ---- The vector unit

struct Timing {
    int port, result, read, accumulate;
};

// All in cycles from issue: "port" until the next vector instruction can be issued, "result" until the result
// is complete, "read" until the operands are read. "accumulate" is "read" for the register to which the
// instruction adds.
Timing vectorTiming(std::string_view name, bool quad)
{
    const bool f32 = name.find(".f32") != name.npos;
    const bool w32 = name.find("32") != name.npos;
    const auto is = [=](std::initializer_list<std::string_view> any) { return starts(name, any); };
    if (is({"vcvt", "vrecp", "vrsqrt"}) ||
        (f32 && is({"vadd", "vsub", "vabd", "vmax", "vmin", "vc", "vabs", "vneg"})))
        return {quad ? 2 : 1, quad ? 6 : 5, 2, 2};
    if (f32 && is({"vmla", "vmls", "vfma", "vfms"}))
        return {quad ? 4 : 2, quad ? 11 : 9, 2, quad ? 4 : 3};
    if (f32 && is({"vmul"}))
        return {quad ? 2 : 1, quad ? 6 : 5, 1, 1};
    if (f32)
        return {1, 5, 1, 1}; // vpadd.f32
    if (is({"vmull", "vqdmull"}))
        return {w32 ? 2 : 1, w32 ? 7 : 6, 2, 2};
    if (is({"vmlal", "vmlsl", "vqdmlal"}))
        return {w32 ? 2 : 1, w32 ? 7 : 6, 2, 3};
    if (is({"vmul", "vqdmulh", "vqrdmulh", "vmla", "vmls"})) {
        const int cycles = (quad ? 2 : 1) * (w32 ? 2 : 1);
        return {cycles, 5 + cycles, w32 ? 1 : 2, 3};
    }
    if (is({"vzip", "vuzp"}))
        return {quad ? 3 : 1, quad ? 4 : 2, 1, 1};
    if (is({"vtrn", "vswp", "vext"}))
        return {quad ? 2 : 1, quad ? 3 : 2, 1, 1};
    if (is({"vtbl", "vtbx"}))
        return {2, 4, 1, 1};
    if (is({"vrev", "vdup"}))
        return {1, 2, 1, 1};
    if (is({"vaba", "vpadal"}))
        return {quad ? 2 : 1, 6, 2, 3};
    if (is({"vsra", "vrsra"}))
        return {1, 6, 1, 3};
    if (is({"vcnt"}))
        return {quad ? 2 : 1, quad ? 4 : 3, 2, 2};
    if (is({"vq", "vabd", "vh", "vr", "vceq", "vcg", "vcl", "vtst", "vaddl", "vaddw", "vsubl", "vsubw",
            "vshll"}))
        return {1, 4, is({"vqmov", "vqsh", "vqrsh", "vrsh"}) ? 1 : 2, 2};
    if (is({"vsh", "vsli", "vsri", "vmovn", "vmovl", "vpadd"}))
        return {1, 3, 1, 2};
    return {1, 3, 2, 2};
}

// For how many cycles vld1 to vst4 occupy the port. "regs" counts the registers in braces, and "lane" says
// that only one lane of each is loaded or stored.
int structured(std::string_view name, int regs, bool lane)
{
    const char elements = name[3];
    const bool load = name[1] == 'l';
    if (lane)
        return load ? (elements == '1'   ? 1
                       : elements == '2' ? 2
                       : elements == '3' ? 5
                                         : 4)
                    : (elements == '3' ? 3 : 2);
    if (elements == '1')
        return (regs + 1) / 2;
    if (elements == '2')
        return regs <= 2 ? 1 : load ? 2 : 3;
    return load ? 3 : 2;
}

// The cost and the registers of vector loads and stores, also of single lanes: vld1 to vst4, and for
// "multiple" vldm, vstm, vpush and vpop. vldr and vstr are in vectorWord().
Instruction vectorMemory(const Source& source, bool multiple)
{
    Instruction in;
    const bool stack = source.is({"vpush", "vpop"}), load = source.name[1] == 'l' || source.is({"vpop"});
    const size_t at = multiple && !stack ? 1 : 0; // the operand that lists the registers
    const std::string& operand = source.operands[at];
    const Registers list = source.registers(at, at + 1), base = source.registers(at + 1);
    const bool lane = contains(operand, "[");
    const int count = int(list.size());
    in.port = multiple ? (count + 1) / 2 : structured(source.name, count, lane);
    if (narrow)
        in.port = std::max<int>(in.port, count);
    in.read(source.registers(0, at));
    in.read(base);
    if (!base.empty() && (source.writesBack() || base.size() > 1))
        in.updated = {base[0]};
    if (load) {
        in.writes = list;
        in.result = in.port + 2;
    } else {
        in.stored = lane ? 1 : count;
    }
    if (!load || (lane && !contains(operand, "[]")))
        in.read(list, 1);
    return in;
}

// The cost and the registers of vldr and vstr, which load and store a single register.
Instruction vectorWord(const Source& source)
{
    Instruction in;
    in.read(source.registers(1));
    if (source.name[1] == 'l') {
        in.writes = source.registers(0, 1);
        in.result = 3;
    } else {
        in.stored = 1;
        in.read(source.registers(0, 1), 1);
    }
    return in;
}

// The cost and the registers of vector arithmetic, and of scalar floating point, which takes as long.
Instruction vectorArithmetic(const Source& source)
{
    Instruction in;
    const auto& operands = source.operands;
    const bool quad = source.names("q") && !source.is({"vmovn", "vqmov", "vshrn", "vrshrn", "vqshrn",
                                                       "vqrshrn", "vqshrun", "vmull", "vmlal"});
    const bool toLane = contains(operands[0], "[");
    const bool toCore = source.is({"vmov"}) && core(operands[0]) >= 0;
    const bool fromCore = !toCore && operands.size() > 1 && core(operands.back()) >= 0;
    Timing t = vectorTiming(source.name, quad);
    if (toCore)
        t = {1, 5, 1, 1};
    else if (fromCore)
        t = {toLane ? 2 : 1, 3, 0, 0};
    if (narrow && quad && t.port < (contains(source.name, ".f32") ? 4 : 2))
        t.result += t.port, t.port *= 2;
    in.port = t.port;
    in.result = t.result + 1;

    const size_t results = toCore && operands.size() == 3 ? 2 : 1;
    in.writes = source.registers(0, results);
    in.read(source.registers(results), t.read);
    if (source.is({"vzip", "vuzp", "vtrn", "vswp"})) {
        in.writes = source.registers(0, 2);
        in.read(in.writes, t.read);
    } else if (toLane || source.is({"vmla", "vmls", "vfma", "vfms", "vsra", "vrsra", "vpadal", "vaba", "vsri",
                                    "vsli", "vbsl", "vbit", "vbif", "vtbx", "vqdmlal"})) {
        in.read(in.writes, t.accumulate);
    }
    if (source.is({"vcmp"}))
        in.writes.clear();
    return in;
}

// The cost of vmrs, which copies the flags of a floating-point comparison to the core's flags.
Instruction statusRead()
{
    Instruction in;
    in.writes = {flags};
    in.result = 4;
    return in;
}

// ---- The core

// The cost and the registers of push, pop, ldm and stm.
Instruction coreRegisters(const Source& source)
{
    Instruction in;
    const size_t at = source.is({"push", "pop"}) ? 0 : 1;
    const Registers list = source.registers(at, at + 1);
    in.port = std::max<int>(1, (list.size() + 1) / 2);
    if (at) {
        const uint8_t base = source.registers(0, 1)[0];
        in.read({base});
        if (source.operands[0].back() == '!')
            in.updated = {base};
    }
    if (source.is({"pop", "ldm"})) {
        in.writes = list;
        in.result = in.port + 2;
    } else {
        in.read(list, 1);
    }
    return in;
}

Instruction coreMemory(const Source& source)
{
    Instruction in;
    const size_t values = source.is({"pld"}) ? 0 : source.is({"ldrd", "strd"}) ? 2 : 1;
    const Registers address = source.registers(values);
    in.read(address);
    if (source.name[0] == 's')
        in.read(source.registers(0, values), 1);
    else
        in.writes = source.registers(0, values);
    in.result = source.is({"ldrb", "ldrh", "ldrs", "strb", "strh"}) ? 4 : 3;
    if (!address.empty() && (source.writesBack() || source.operands.size() > values + 1))
        in.updated = {address[0]};
    return in;
}

Instruction branch(const Source& source)
{
    Instruction in;
    in.port = 0, in.alu = 1;
    in.read(source.registers(0));
    const std::string_view name = source.name;
    if (name[0] == 'b' && name != "b" && name != "bl" && name != "blx" && name != "bx" && name != "b.w")
        in.read({flags});
    return in;
}

Instruction coreArithmetic(const Source& source)
{
    Instruction in;
    in.port = 0, in.alu = 1;
    const auto& operands = source.operands;
    if (source.is({"cmp", "cmn", "tst", "teq"})) {
        in.read(source.registers(0));
        in.writes = {flags};
        return in;
    }
    const bool wide = source.is({"umull", "smull", "umlal", "smlal", "umaal"});
    const size_t results = wide ? 2 : 1;
    in.writes = source.registers(0, results);
    // "add r0, r1" stands for "add r0, r0, r1".
    const bool isShort =
        operands.size() == 2 && !source.is({"mov", "mvn", "uxt", "sxt", "clz", "rbit", "rev"});
    in.read(source.registers(isShort ? 0 : results));
    if (source.is({"movt", "bfi", "umlal", "smlal"}))
        in.read(in.writes);

    if (wide || source.is({"mul", "mla", "mls", "smla", "smul", "smmul", "smmla", "muls"}))
        in.alu = wide ? 3 : 2, in.result = 4;
    else if (source.is({"udiv", "sdiv"}))
        in.alu = 10, in.result = 10;
    else if (operands.size() > 3 || source.is({"bfi", "ubfx", "sbfx", "uxta", "sxta"}))
        in.result = 2;
    const std::string plain = source.name.substr(0, source.name.find('.'));
    if (plain.back() == 's' && plain != "mls" && plain.size() > 3)
        in.writes.push_back(flags);
    return in;
}

Instruction decode(const Source& source)
{
    if (source.operands.empty() || source.is({"nop", "it", "dmb", "svc"})) {
        Instruction in;
        in.port = 0, in.alu = 1;
        return in;
    }
    const char first = source.name[0];
    const bool multiple = source.is({"push", "pop", "vpush", "vpop", "ldm", "stm", "vldm", "vstm"});
    const bool memory =
        source.names("[") && (source.is({"vld", "vst", "pld"}) || first == 'l' || first == 's');
    if (first == 'v') {
        Instruction in = multiple || (memory && !source.is({"vldr", "vstr"})) ? vectorMemory(source, multiple)
                         : source.is({"vldr", "vstr"})                        ? vectorWord(source)
                         : source.is({"vmrs"})                                ? statusRead()
                                                                              : vectorArithmetic(source);
        in.vector = true;
        return in;
    }
    if (multiple)
        return coreRegisters(source);
    if (memory)
        return coreMemory(source);
    if ((first == 'b' && !source.is({"bic", "bfi", "bfc"})) || source.is({"cbz", "cbnz", "tbb", "tbh"}))
        return branch(source);
    return coreArithmetic(source);
}

// ---- The pipeline

uint64_t now;              // the cycle of the last instruction's issue
uint64_t port, units[2];   // from when on the port and the two integer units are free
uint64_t buffer;           // when the store buffer will be empty
uint64_t ready[registers]; // from when on each register can be read
int issued;                // instructions issued in this cycle; 2: no more can follow

struct Access {
    uint32_t address, bytes;
    size_t instruction; // its place in the block
    bool isStore;
};

// Issues an instruction in the first cycle in which its operands and units are ready. The accesses to memory
// from "first" to before "last" are its own.
void run(const Instruction& in, const Access* first, const Access* last)
{
    if (in.request) {
        for (; first < last; ++first)
            port = std::max(port, memory.request(first->address, now));
        return;
    }
    const bool alone = narrow && in.vector;
    uint64_t at = issued == 2 || (alone && issued) ? now + 1 : now;
    for (const Use use : in.reads)
        if (ready[use.reg] > at + use.stage)
            at = ready[use.reg] - use.stage;
    if (in.port)
        at = std::max(at, port);
    // The store buffer holds four double words.
    const int write = narrow ? 2 : 3; // cycles to write one
    if (in.stored && buffer > at + 4 * write)
        at = buffer - 4 * write;
    uint64_t& unit = units[0] <= units[1] ? units[0] : units[1];
    if (in.alu)
        at = std::max(at, unit);
    issued = at == now ? issued + 1 : 1;
    now = at;
    if (alone)
        issued = 2;
    if (in.stored)
        buffer = std::max(buffer, at) + in.stored * write;
    if (in.port)
        port = at + in.port;
    if (in.alu)
        unit = at + in.alu;
    uint64_t late = 0;
    for (; first < last; ++first) {
        const Memory::Access access = memory.access(first->address, first->bytes, first->isStore, at);
        if (first->isStore) {
            buffer = std::max(buffer, access.blocked);
        } else {
            late = std::max(late, access.done - at);
            port = std::max(port, access.blocked);
        }
    }
    for (const uint8_t r : in.writes)
        ready[r] = at + in.result + late;
    for (const uint8_t r : in.updated)
        ready[r] = at + 1;
}

// Instructions up to the next branch, which the emulator runs as a whole.
struct Block {
    std::vector<Instruction> instructions;
    std::string function;
    uint64_t address = 0, runs = 0, cycles = 0;
};
std::vector<Block*> blocks;
bool listing, always;

// A thread's block, and the block's accesses so far. All threads share the one simulated processor.
struct Thread {
    Block* running = nullptr;
    std::vector<Access> accesses;
};
Thread threads[256];
std::mutex processor;

Thread& threadOf(unsigned cpu)
{
    return threads[cpu % std::size(threads)];
}

void finish(Block& block, std::vector<Access>& accesses)
{
    const std::lock_guard lock(processor);
    const Access *access = accesses.data(), *const end = access + accesses.size();
    const uint64_t before = now;
    for (size_t i = 0; i < block.instructions.size(); ++i) {
        const Access* const first = access;
        while (access < end && access->instruction == i)
            ++access;
        const uint64_t last = now;
        run(block.instructions[i], first, access);
        block.instructions[i].cycles += now - last;
    }
    accesses.clear();
    ++block.runs;
    block.cycles += now - before;
    const auto add = [](std::atomic<uint64_t>& to, uint64_t more) {
        to.store(to.load(std::memory_order_relaxed) + more, std::memory_order_relaxed);
    };
    add(counters->instructions, block.instructions.size());
    add(counters->cycles, now - before);
}

// The emulator calls this before a block runs. Its accesses are known only when the next block follows.
void execute(unsigned cpu, void* data)
{
    Thread& thread = threadOf(cpu);
    if (thread.running)
        finish(*thread.running, thread.accesses);
    thread.running = counters->on.load(std::memory_order_relaxed) ? static_cast<Block*>(data) : nullptr;
}

void recordAccess(unsigned cpu, uint32_t info, uint64_t address, void* instruction)
{
    if (Thread& thread = threadOf(cpu); thread.running)
        thread.accesses.push_back({uint32_t(address), 1u << qemu_plugin_mem_size_shift(info),
                                   reinterpret_cast<uintptr_t>(instruction), qemu_plugin_mem_is_store(info)});
}

void translate(uint64_t, qemu_plugin_tb* code)
{
    // Every pld, by the address of the next instruction. Blocks end where a page does: the load that shows
    // what a pld has requested may begin the next block.
    static std::map<uint64_t, Source> prefetches;
    const qemu_plugin_insn* const first = qemu_plugin_tb_get_insn(code, 0);
    const std::lock_guard lock(processor);
    const auto prefetch = prefetches.find(qemu_plugin_insn_vaddr(first));
    Source before = prefetch == prefetches.end() ? Source("") : prefetch->second;
    auto* block = new Block; // never deleted: it may run until the program ends
    for (size_t i = 0; i < qemu_plugin_tb_n_insns(code); ++i) {
        qemu_plugin_insn* const instruction = qemu_plugin_tb_get_insn(code, i);
        if (hasMemory)
            qemu_plugin_register_vcpu_mem_cb(instruction, recordAccess, 0, 3, reinterpret_cast<void*>(i));
        char* text = qemu_plugin_insn_disas(instruction);
        const Source source(text);
        Instruction decoded = decode(source);
        decoded.request =
            before.is({"pld"}) && source.is({"ldrb"}) && source.operands[1] == before.operands[0];
        decoded.text = text;
        block->instructions.push_back(decoded);
        before = source;
        free(text);
        if (source.is({"pld"}))
            prefetches.insert_or_assign(
                qemu_plugin_insn_vaddr(instruction) + qemu_plugin_insn_size(instruction), source);
    }
    block->address = qemu_plugin_insn_vaddr(first);
    if (const char* function = qemu_plugin_insn_symbol(first))
        block->function = function;
    blocks.push_back(block);
    qemu_plugin_register_vcpu_tb_exec_cb(code, execute, 0, block);
}

void countInstructions(uint64_t, qemu_plugin_tb* code)
{
    constexpr int add = 0;
    qemu_plugin_register_vcpu_tb_exec_inline(code, add, &counters->cycles, qemu_plugin_tb_n_insns(code));
}

// Prints the blocks that took 90 % of the time. In front of each instruction stands how many cycles after the
// previous one it was issued, on average.
void list(uint64_t, void*)
{
    std::sort(blocks.begin(), blocks.end(), [](Block* a, Block* b) { return a->cycles > b->cycles; });
    uint64_t all = 0, listed = 0;
    for (const Block* block : blocks)
        all += block->cycles;
    for (const Block* block : blocks) {
        if (listed >= all * 0.9)
            break;
        listed += block->cycles;
        fprintf(stderr, "\n%llx %s: %.0f%% of the cycles, %llu runs of %.1f cycles\n",
                (unsigned long long)block->address, block->function.c_str(), 100. * block->cycles / all,
                (unsigned long long)block->runs, double(block->cycles) / block->runs);
        for (const Instruction& instruction : block->instructions)
            fprintf(stderr, "%6.1f  %s\n", double(instruction.cycles) / block->runs,
                    instruction.text.c_str());
    }
}

} // namespace

EXPORT int qemu_plugin_install(uint64_t id, const void*, int count, char** arguments)
{
    const char *file = nullptr, *variation = "";
    bool onlyCounts = false;
    for (int i = 0; i < count; ++i) {
        if (!strncmp(arguments[i], "counters=", 9))
            file = arguments[i] + 9;
        narrow |= !strcmp(arguments[i], "core=a7");
        onlyCounts |= !strcmp(arguments[i], "core=any");
        listing |= !strcmp(arguments[i], "list=on");
        always |= !strcmp(arguments[i], "all=on");
        if (!strncmp(arguments[i], "memory=", 7))
            variation = arguments[i] + 7;
    }
    hasMemory = strcmp(variation, "off") != 0;
    memory = Memory(narrow, variation);
    const int shared = file ? open(file, O_RDWR | O_CREAT | O_TRUNC, 0600) : -1;
    if (shared < 0 || ftruncate(shared, 4096))
        return fprintf(stderr, "emulatedProcessor: give a writable counters=\n"), 1;
    void* memory = mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED, shared, 0);
    if (memory == MAP_FAILED)
        return 1;
    counters = static_cast<Counters*>(memory);
    counters->on = always;
    qemu_plugin_register_vcpu_tb_trans_cb(id, onlyCounts ? countInstructions : translate);
    if (listing)
        qemu_plugin_register_atexit_cb(id, list, nullptr);
    return 0;
}
