// What a task graph is built of: nodes, the pins through which they name their data, and running-time
// estimates.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

namespace zun::graph {

class Graph;
class KernelRegistration;

// Kinds of runners; a mask holds several.
enum HardwareType : uint32_t { hardwareCpu = 1, hardwareGpu = 2, hardwareDsp = 4, hardwareOther = 128 };

// What a node's body returns: 0 when the node is done, anything else fails the frame.
using Action = int32_t;

enum class ChannelDirection { input, output };

// A slot with data of its own.
template <class T>
struct ChannelValue {
    ChannelValue(T initial = {}) : value(std::move(initial)) {}
    ChannelValue(const ChannelValue&) = delete;
    ChannelValue& operator=(const ChannelValue&) = delete;

    T value;
    T* slot = &value;
};

// Names a channel by the address of its slot. The slot is a pointer to the data; its owner may point it
// elsewhere between frames. Nodes are connected when they name the same slot.
template <class T, ChannelDirection Direction>
struct ChannelView {
    ChannelView(T* const* slot) : slot(slot) {}
    ChannelView(ChannelValue<std::remove_const_t<T>>& value) : slot(&value.slot) {}
    template <class Writable>
    requires std::is_same_v<const Writable, T> ChannelView(ChannelView<Writable, Direction> other)
        : slot(other.slot)
    {
    }

    T* const* slot;
};
template <class T>
using Input = ChannelView<T, ChannelDirection::input>;
template <class T>
using Output = ChannelView<T, ChannelDirection::output>;

struct Pin {
    const void* channel; // the slot's address
    ChannelDirection direction;
};

// The part of a node that its kernels see.
struct NodeStub {
    std::string name;
};

// The running time of one node on one kind of hardware, in nanoseconds.
struct HardwareEstimate {
    uint32_t count = 0; // runs measured
    uint64_t lastDuration = 0;
    uint64_t estimate = 0;
    uint64_t excess = 0; // over the kind on which the node is fastest

    void update(uint64_t duration);
};

class INode {
public:
    using Estimates = std::unordered_map<HardwareType, HardwareEstimate>;
    using Times = std::unordered_map<HardwareType, uint64_t>;

    virtual ~INode() = default;
    virtual KernelRegistration& registration() const = 0;
    // Restricts the node to those of the given kinds that have a kernel, and returns them.
    virtual uint32_t mask(uint32_t kinds) = 0;
    virtual uint32_t mask(HardwareType kind) { return mask(uint32_t{kind}); }
    virtual uint32_t mask() const = 0;
    virtual void run(HardwareType kind) = 0;
    virtual const Estimates& estimates() const = 0;
    virtual void setBody(std::function<Action()> body) = 0;
    virtual NodeStub& stub() = 0;
    virtual void setEstimates(const Times& times) = 0;
    virtual Times getEstimates() const = 0;
    virtual Times getLastDurations() const = 0;
    virtual const std::string& name() { return stub().name; }
};

class NodeBase : public INode {
public:
    using INode::estimates;
    virtual Estimates& estimates() = 0;

    void setBody(std::function<Action()> newBody) override { body = std::move(newBody); }
    NodeStub& stub() override { return ownStub; }

    const std::vector<Pin>& getPins() const { return pins; }
    // Lets the node wait for another one of its graph although it names none of its data. Comes before the
    // graph's first frame.
    void runAfter(NodeBase& other)
    {
        const auto isSignal = [&](const Pin& pin) { return pin.channel == &other; };
        if (std::none_of(other.pins.begin(), other.pins.end(), isSignal))
            other.pins.push_back({&other, ChannelDirection::output});
        pins.push_back({&other, ChannelDirection::input});
    }
    // Runs the kernel, then the body if there is one.
    Action runAll(HardwareType kind)
    {
        run(kind);
        return body ? body() : 0;
    }

protected:
    NodeBase(Graph* owner, std::string name) : owner(owner), ownStub{std::move(name)} {}

    Graph* owner;
    NodeStub ownStub;
    std::function<Action()> body;
    std::vector<Pin> pins;
};

} // namespace zun::graph
