#include "engine/segmentation/cutGraph.h"

#include "engine/base/log.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace TARU {
namespace {

// Values of Node::parent: the parent is the terminal, or the node has lost its parent.
constexpr int32_t toTerminal = -1, orphaned = -2;

bool isNode(const SegCutGraph& graph, int32_t i)
{
    return i >= 0 && size_t(i) < graph.nodes.size();
}

// The algorithm of Boykov and Kolmogorov. A search tree grows from each terminal, at its active nodes. Where
// the trees touch, flow is sent along the path between the terminals. It saturates arcs; nodes that are cut
// off from their parent look for a new one.
class MaxFlow {
public:
    explicit MaxFlow(SegCutGraph& graph) : nodes_(graph.nodes), arcs_(graph.arcs), flow_(graph.flow) {}

    void run()
    {
        for (size_t i = 0; i < nodes_.size(); ++i) {
            Node& node = nodes_[i];
            if (node.terminal == 0)
                continue;
            node.tree = node.terminal < 0 ? SegCutGraph::sink : SegCutGraph::source;
            node.parent = toTerminal;
            node.distance = 1;
            activate(int32_t(i));
        }
        while (const int32_t bridge = grow()) {
            if (!augment(bridge))
                break;
            ++time_;
            while (!orphans_.empty()) {
                const int32_t orphan = orphans_.back();
                orphans_.pop_back();
                adopt(orphan);
            }
        }
    }

private:
    using Node = SegCutGraph::Node;
    using Arc = SegCutGraph::Arc;

    void activate(int32_t i)
    {
        if (nodes_[i].next >= 0)
            return;
        nodes_[i].next = i;
        (lastActive_ < 0 ? firstActive_ : nodes_[lastActive_].next) = i;
        lastActive_ = i;
    }

    void deactivateFirst()
    {
        Node& node = nodes_[firstActive_];
        if (firstActive_ == lastActive_)
            firstActive_ = lastActive_ = -1;
        else
            firstActive_ = node.next;
        node.next = -1;
    }

    // Grows the trees until they touch. Returns the arc from the source's tree to the sink's; 0 when they
    // can't touch.
    int32_t grow()
    {
        for (; firstActive_ >= 0; deactivateFirst()) {
            const Node& node = nodes_[firstActive_];
            if (!node.parent)
                continue;
            for (int32_t e = node.first; e; e = arcs_[e].next) {
                // Needs capacity left in the direction of the flow: along e in the source's tree (number 0),
                // and along the opposite arc, e ^ 1, in the sink's (number 1).
                if (arcs_[e ^ node.tree].residual == 0)
                    continue;
                const int32_t target = arcs_[e].target;
                Node& other = nodes_[target];
                if (other.parent && other.tree != node.tree)
                    return e ^ node.tree;
                const bool isNew = !other.parent;
                if (isNew || (other.stamp <= node.stamp && other.distance > node.distance + 1)) {
                    other.tree = node.tree;
                    other.parent = e ^ 1;
                    other.stamp = node.stamp;
                    other.distance = node.distance + 1;
                }
                if (isNew)
                    activate(target);
            }
        }
        return 0;
    }

    // Follows the parents of a node to the one that is connected to the terminal, and returns that one. Calls
    // visit(node, arc) with each arc on the way, in the direction of the flow.
    template <class Visit>
    int32_t climb(int32_t i, Visit visit)
    {
        while (nodes_[i].parent != toTerminal) {
            const int32_t up = nodes_[i].parent;
            visit(i, nodes_[i].tree == SegCutGraph::source ? up ^ 1 : up);
            i = arcs_[up].target;
        }
        return i;
    }

    // Sends as much flow as possible from the source to the sink, along the path that changes from one tree
    // to the other at the arc "bridge". Returns false when there is none to send.
    bool augment(int32_t bridge)
    {
        const int32_t ends[] = {arcs_[bridge ^ 1].target, arcs_[bridge].target};
        float most = arcs_[bridge].residual;
        for (const int32_t end : ends) {
            const int32_t root =
                climb(end, [&](int32_t, int32_t e) { most = std::min(most, arcs_[e].residual); });
            most = std::min(most, std::fabs(nodes_[root].terminal));
        }
        if (!(most > 0))
            return false;

        const auto send = [&](int32_t e) {
            arcs_[e].residual -= most;
            arcs_[e ^ 1].residual += most;
            return arcs_[e].residual == 0;
        };
        send(bridge);
        flow_ += most;
        for (const int32_t end : ends) {
            std::vector<int32_t>& cut = cutOff_;
            cut.clear();
            const int32_t root = climb(end, [&](int32_t i, int32_t e) {
                if (send(e))
                    cut.push_back(i);
            });
            nodes_[root].terminal -= nodes_[root].tree == SegCutGraph::source ? most : -most;
            if (nodes_[root].terminal == 0)
                cut.push_back(root);
            for (const int32_t i : cut)
                orphan(i);
        }
        return true;
    }

    void orphan(int32_t i)
    {
        nodes_[i].parent = orphaned;
        orphans_.push_back(i);
    }

    // Returns the number of steps from a node to its terminal, and stores it in the nodes between them. 0
    // when these include an orphan.
    int32_t distanceOf(int32_t from)
    {
        int32_t steps = 0;
        int32_t i = from;
        for (; nodes_[i].stamp != time_; i = arcs_[nodes_[i].parent].target) {
            if (nodes_[i].parent == orphaned)
                return 0;
            if (nodes_[i].parent == toTerminal) {
                nodes_[i].stamp = time_;
                nodes_[i].distance = 1;
                break;
            }
            ++steps;
        }
        steps += nodes_[i].distance;
        int32_t distance = steps;
        for (i = from; nodes_[i].stamp != time_; i = arcs_[nodes_[i].parent].target) {
            nodes_[i].stamp = time_;
            nodes_[i].distance = distance--;
        }
        return steps;
    }

    // Gives an orphan the parent that is nearest to the terminal. Without one it leaves the tree, and its
    // children become orphans.
    void adopt(int32_t i)
    {
        Node& node = nodes_[i];
        // e is an arc from the node to a possible parent, e ^ 1 the reverse one. A parent needs capacity left
        // in the direction of the flow: from parent to node (e ^ 1) in the source's tree, from node to parent
        // (e) in the sink's.
        const int32_t towards = node.tree ^ 1;
        int32_t best = 0, least = std::numeric_limits<int32_t>::max();
        for (int32_t e = node.first; e; e = arcs_[e].next) {
            const Node& other = nodes_[arcs_[e].target];
            if (arcs_[e ^ towards].residual == 0 || other.tree != node.tree || !other.parent)
                continue;
            const int32_t distance = distanceOf(arcs_[e].target);
            if (distance && distance < least) {
                best = e;
                least = distance;
            }
        }
        node.parent = best;
        if (best) {
            node.stamp = time_;
            node.distance = least + 1;
            return;
        }
        node.stamp = 0;
        for (int32_t e = node.first; e; e = arcs_[e].next) {
            const int32_t target = arcs_[e].target;
            const Node& other = nodes_[target];
            if (other.tree != node.tree || !other.parent)
                continue;
            if (arcs_[e ^ towards].residual != 0)
                activate(target);
            if (other.parent > 0 && arcs_[other.parent].target == i)
                orphan(target);
        }
    }

    std::vector<Node>& nodes_;
    std::vector<Arc>& arcs_;
    double& flow_;
    int32_t firstActive_ = -1, lastActive_ = -1;
    int32_t time_ = 0;
    std::vector<int32_t> orphans_, cutOff_;
};

} // namespace

void cutGraphAddEdge(SegCutGraph& graph, int32_t i, int32_t j, float weight)
{
    if (!isNode(graph, i) || !isNode(graph, j) || i == j) {
        logFailure("%s", "wrong node index");
        return;
    }
    if (!(weight >= 0)) {
        logFailure("%s", "negative weight");
        return;
    }
    const int32_t arc = int32_t(graph.arcs.size());
    graph.arcs.push_back({j, graph.nodes[i].first, weight});
    graph.arcs.push_back({i, graph.nodes[j].first, weight});
    graph.nodes[i].first = arc;
    graph.nodes[j].first = arc + 1;
}

void cutGraphAddTermWeights(SegCutGraph& graph, int32_t i, float source, float sink)
{
    if (!isNode(graph, i)) {
        logFailure("%s", "wrong node index");
        return;
    }
    float& terminal = graph.nodes[i].terminal;
    (terminal > 0 ? source : sink) += std::fabs(terminal);
    graph.flow += std::min(source, sink);
    terminal = source - sink;
}

void cutGraphMaxFlow(SegCutGraph& graph)
{
    MaxFlow(graph).run();
}

bool cutGraphInSourceSegment(const SegCutGraph& graph, int32_t i)
{
    if (!isNode(graph, i)) {
        logFailure("%s", "wrong node index");
        return false;
    }
    return !graph.nodes[i].parent || graph.nodes[i].tree == SegCutGraph::source;
}

} // namespace TARU
