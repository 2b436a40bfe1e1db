/*
 * Turns the added nodes into a compiled graph. Compiling matches the pins that name the same
 * channel, lists for each node the inputs that are written and the outputs that are read, sorts
 * writers before readers, and then ranks the nodes from the end backwards. The steps build on each
 * other, and adding a node makes the next run repeat them all.
 */
#include "engine/graph/graph.h"

#include "engine/graph/jumboRunner.h"

#include <algorithm>

namespace zun::graph {

Graph::~Graph()
{
    wait();
    // Gives back what compile() reserved, or the shared pool would go on counting these tasks.
    pool.makeRoom(-ptrdiff_t(room));
}

NodeBase* Graph::addNode(std::unique_ptr<NodeBase>&& node)
{
    if (findNode(node->name()))
        throw std::runtime_error("Graph::addNode() : node already exists: " + node->name());
    nodes.push_back(std::move(node));
    changed = true;
    return nodes.back().get();
}

NodeBase* Graph::findNode(const std::string& nodeName) const
{
    for (const auto& node : nodes)
        if (node->name() == nodeName)
            return node.get();
    return nullptr;
}

void Graph::compileIfChanged()
{
    if (changed)
        compile();
}

void Graph::compile()
{
    // run() increments this first, so the first frame after a compile has number 0.
    frameNumber = -1;
    finishQueue.reset(1200);
    graphNodes.clear();
    connections.clear();
    connectionByChannel.clear();
    sources.clear();
    sinks.clear();
    order.clear();

    for (const auto& node : nodes)
        connectPins(*node);
    // Needs the pins of all nodes connected, since a node may be added before the one that writes
    // its input.
    for (const auto& node : graphNodes) {
        for (uint32_t i = 0; i < node->pinConnections.size(); ++i) {
            const PinRef pin{node.get(), i, node->pinConnections[i]};
            const bool isOutput = node->node->getPins()[i].direction == ChannelDirection::output;
            (isOutput ? node->outputs : node->inputs).push_back(pin);
            if (isOutput && !pin.connection->sinks.empty())
                node->outList.push_back(pin);
            // A channel that no node writes is left out: makeTask() waits for as many writes as
            // inList has entries, and this one would never come.
            if (!isOutput && pin.connection->source)
                node->inList.push_back(pin);
        }
        if (node->inList.empty())
            sources.push_back(node.get());
        if (node->outList.empty())
            sinks.push_back(node.get());
    }
    order = sortTopological();
    computeUpwardRanks();
    pool.makeRoom(ptrdiff_t(nodes.size()) - ptrdiff_t(room));
    room = nodes.size();
    // Cleared last, so that the next run compiles again when a step above has thrown.
    changed = false;
}

void Graph::connectPins(NodeBase& node)
{
    GraphNode& graphNode =
        *graphNodes.emplace_back(std::make_unique<GraphNode>(GraphNode{&node, graphNodes.size()}));
    const std::vector<Pin>& pins = node.getPins();
    for (uint32_t i = 0; i < pins.size(); ++i) {
        Connection*& connection = connectionByChannel[pins[i].channel];
        if (!connection)
            connection =
                connections.emplace_back(std::make_unique<Connection>(Connection{pins[i].channel})).get();
        if (pins[i].direction == ChannelDirection::input) {
            connection->sinks.emplace_back(&graphNode, i);
        } else {
            if (connection->source)
                throw std::runtime_error("connection cannot have multiple source pins.");
            connection->source = &graphNode;
            connection->sourcePin = i;
        }
        graphNode.pinConnections.push_back(connection);
    }
}

std::vector<GraphNode*> Graph::sortTopological() const
{
    std::vector<GraphNode*> sorted; // entries from `next` on are also the queue of this breadth-first search
    std::unordered_map<const GraphNode*, size_t> missing; // number of inputs whose writer isn't sorted yet
    for (const auto& node : graphNodes) {
        if (node->inList.empty())
            sorted.push_back(node.get());
        else
            missing[node.get()] = node->inList.size();
    }
    // A sink is listed once for each pin that reads the channel, just as in inList. A node that
    // reads one channel twice starts at 2 and is counted down twice.
    for (size_t next = 0; next < sorted.size(); ++next)
        for (const PinRef& output : sorted[next]->outList)
            for (const auto& [sink, pin] : output.connection->sinks)
                if (--missing[sink] == 0) {
                    missing.erase(sink);
                    sorted.push_back(sink);
                }

    std::string names;
    for (const auto& node : graphNodes)
        if (missing.count(node.get()))
            names += (names.empty() ? "" : ", ") + node->node->name();
    // What remains are the nodes of a loop and also those that depend on one, since their count
    // can't reach zero.
    if (!missing.empty())
        throw std::runtime_error("Graph::sortTopological(): loop(s) found involving nodes: " + names);
    return sorted;
}

// Also called after a successful frame, with updated estimates. For estimates of 5 on the CPU and
// 2 on the GPU, and a reader of rank 7, the minimum is 2, the excess 3 and 0, and the rank 7 + 2 =
// 9.
void Graph::computeUpwardRanks()
{
    // Goes backwards, so that the rank of each sink is final before its writer uses it.
    for (auto next = order.rbegin(); next != order.rend(); ++next) {
        GraphNode& node = **next;
        INode::Estimates& estimates = node.node->estimates();
        node.minEstimate = estimates.empty() ? 0 : ~uint64_t{0};
        for (const auto& [kind, entry] : estimates)
            node.minEstimate = std::min(node.minEstimate, entry.estimate);
        for (auto& [kind, entry] : estimates)
            entry.excess = entry.estimate - node.minEstimate;

        node.maxSuccessorRank = 0;
        for (const PinRef& output : node.outList)
            for (const auto& [sink, pin] : output.connection->sinks)
                node.maxSuccessorRank = std::max(node.maxSuccessorRank, sink->rank);
        node.rank = node.maxSuccessorRank + node.minEstimate;
    }
}

} // namespace zun::graph
