#include "arguments.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <stdexcept>
#include <sys/mman.h>
#include <unistd.h>

namespace variants {
namespace {

// Fills the memory before and between the rows of a buffer. Any other value there shows that a
// function wrote outside the rows.
constexpr uint8_t untouched = 0xA5;

// Memory that ends directly before a page without access, so that a function that reads or writes past a
// buffer crashes. The memory is kept for the next call.
class Guarded {
public:
    uint8_t* end(size_t size)
    {
        if (size + margin > size_)
            map(size + margin);
        return start_ + size_;
    }

    static constexpr size_t margin = 64;

private:
    void map(size_t size)
    {
        if (start_)
            munmap(start_, size_ + page);
        size_ = (size + page - 1) / page * page;
        void* memory =
            mmap(nullptr, size_ + page, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (memory == MAP_FAILED)
            throw std::runtime_error("no memory for a test buffer");
        start_ = static_cast<uint8_t*>(memory);
        mprotect(start_ + size_, page, PROT_NONE);
    }

    static constexpr size_t page = 65536;
    uint8_t* start_ = nullptr;
    size_t size_ = 0;
};

double between(Random& random, double low, double high)
{
    return low + (high - low) * (random() - random.min()) / double(random.max() - random.min());
}

void put(uint8_t* to, Type type, double number)
{
    if (type.kind == Type::real) {
        if (type.size == 4) {
            const float value = static_cast<float>(number);
            memcpy(to, &value, 4);
        } else {
            memcpy(to, &number, 8);
        }
    } else {
        const int64_t value = static_cast<int64_t>(std::floor(number));
        memcpy(to, &value, type.size);
    }
}

double get(const uint8_t* from, Type type)
{
    if (type.kind == Type::real) {
        float single;
        double value;
        memcpy(&single, from, 4);
        if (type.size == 8)
            memcpy(&value, from, 8);
        return type.size == 4 ? single : value;
    }
    uint64_t bits = 0;
    memcpy(&bits, from, type.size);
    const int unused = 64 - 8 * type.size;
    return type.kind == Type::integer ? double(int64_t(bits << unused) >> unused) : double(bits);
}

struct Bounds {
    bool given = false;
    double low = 0, high = 0;

    explicit Bounds(const std::string& text)
    {
        const size_t dots = text.find("..");
        if (dots == text.npos)
            return;
        given = true;
        low = atof(text.substr(0, dots).c_str());
        high = atof(text.substr(dots + 2).c_str());
    }

    void fill(uint8_t* to, Type type, Random& random) const
    {
        if (type.kind == Type::real)
            put(to, type, given ? between(random, low, high) : between(random, -1000, 1000));
        else if (given)
            put(to, type, std::min(high, std::floor(between(random, low, high + 1))));
        else
            for (int i = 0; i < type.size; ++i)
                to[i] = static_cast<uint8_t>(random() >> 8);
    }
};

// The text between two marks, cut out of the word; empty when the word has no such part.
std::string cut(std::string& word, char open, char close)
{
    const size_t from = word.find(open), to = word.find(close, from);
    if (from == word.npos)
        return "";
    const std::string inside = word.substr(from + 1, to - from - 1);
    word.erase(from, to == word.npos ? word.npos : to - from + 1);
    return inside;
}

std::vector<double> numbersOf(const std::string& list)
{
    std::vector<double> numbers;
    std::istringstream text(list);
    for (std::string number; std::getline(text, number, ',');)
        numbers.push_back(atof(number.c_str()));
    return numbers;
}

uint32_t evaluate(const std::string& expression, const Sizes& sizes)
{
    uint32_t value = 0;
    char operation = '+';
    for (size_t at = 0; at < expression.size();) {
        const size_t end = std::min(expression.find_first_of("*/+-", at), expression.size());
        const std::string term = expression.substr(at, end - at);
        const uint32_t operand = term == "w"   ? sizes.width
                                 : term == "h" ? sizes.height
                                 : term == "n" ? sizes.count
                                               : static_cast<uint32_t>(atoi(term.c_str()));
        value = operation == '*'   ? value * operand
                : operation == '/' ? (value + operand - 1) / operand
                : operation == '-' ? value - operand
                                   : value + operand;
        operation = end < expression.size() ? expression[end] : 0;
        at = end + 1;
    }
    return value;
}

// Changes a size as a word of the row demands: "w%8" rounds the width up to a multiple of 8, "w>=5" makes it
// at least 5.
void limit(const std::string& word, Sizes& sizes)
{
    uint32_t* size = word[0] == 'w' ? &sizes.width : word[0] == 'h' ? &sizes.height : &sizes.count;
    const size_t number = word.find_first_of("0123456789");
    if (number == word.npos)
        return;
    const uint32_t by = static_cast<uint32_t>(atoi(word.c_str() + number));
    if (word[1] == '%')
        *size = (*size + by - 1) / by * by;
    else if (word[0] == sizes.tooSmall && word[1] == '>')
        *size = by - 1;
    else
        *size = word[1] == '>' ? std::max(*size, by) : std::min(*size, by);
}

// If the word allows several numbers, such as "0..15" or "1|3", returns the first or the last of them.
std::string chosenFrom(const std::string& word, Choice choice)
{
    const std::string between = word.find("..") != word.npos ? ".." : "|";
    const size_t first = word.find(between);
    if (choice == Choice::any || first == word.npos || !strchr("-0123456789", word[0]))
        return word;
    return choice == Choice::first ? word.substr(0, first)
                                   : word.substr(word.rfind(between) + between.size());
}

bool isSize(const std::string& word)
{
    return (word[0] == 'w' || word[0] == 'h' || word[0] == 'n') &&
           (word.size() == 1 || strchr("%<>", word[1]));
}

bool isExpression(const std::string& word)
{
    return strchr("whn", word[0]) && word.size() > 1 && strchr("*/+", word[1]);
}

bool isBuffer(const std::string& word)
{
    const std::string kind = word.substr(0, word.find_first_of("([{@="));
    return kind == "in" || kind == "out" || kind == "inout" || kind == "rows" || kind == "mask" ||
           kind == "dominant" || kind == "work" || kind == "fits";
}

// Makes a matrix symmetric, with a diagonal that outweighs the other elements.
void makeDominant(const Buffer& matrix)
{
    float* const a = reinterpret_cast<float*>(matrix.data);
    for (uint32_t y = 0; y < matrix.rows; ++y) {
        a[y * matrix.rows + y] = float(matrix.rows);
        for (uint32_t x = 0; x < y; ++x)
            a[y * matrix.rows + x] = a[x * matrix.rows + y];
    }
}

// Whether a pixel lies in the ellipse in the middle of an image that covers half of it. Masks for benchmarks
// are such ellipses.
bool inDisc(const Buffer& image, uint32_t x, uint32_t y)
{
    const double u = (x + 0.5) / image.columns * 2 - 1, v = (y + 0.5) / image.rows * 2 - 1;
    return u * u + v * v < 0.64;
}

// Slanted blocks of different brightness with soft shading and a little noise, as a camera sees them.
uint8_t shapes(uint32_t x, uint32_t y, Random& random)
{
    const uint32_t block = (x + y / 3) / 37 * 7919 + (y + x / 5) / 29 * 104729;
    const double shade = 20 * std::sin(x * 0.02) + 15 * std::cos(y * 0.03);
    return static_cast<uint8_t>(50 + block % 150 + shade + random() % 5);
}

Guarded& memoryFor(int lane, size_t buffer)
{
    static Guarded memory[3][16];
    return memory[lane][buffer];
}

} // namespace

// The description of one buffer in a function's row, kept until there is memory for the buffer.
struct Call::Plan {
    size_t argument;
    Bounds bounds;
    uint32_t alignment = 1;
    bool hasStride = false;
    char kind; // the word's first letter
    std::vector<double> numbers = {};
};

// Chooses the strides of a call one after the other, each with a new gap after the rows, as Sizes::gaps
// demands.
class Call::Strides {
public:
    Strides(const Sizes& sizes, unsigned seed) : sizes_(sizes), random_(seed) { next(); }

    // Sets the stride of the first buffer that has none yet, or of all such buffers if "all" is true. Returns
    // the stride argument of the call, which may also be 0 or too short if Sizes::gaps demands it. With
    // "neverZero" it isn't 0.
    uint32_t take(std::vector<Buffer>& buffers, std::vector<Plan>& plans, bool all, bool neverZero)
    {
        uint32_t stride = 0, element = 1;
        for (size_t b = 0; b < buffers.size(); ++b) {
            if (plans[b].hasStride)
                continue;
            if (!stride) {
                const uint32_t alignment = plans[b].alignment;
                element = buffers[b].type.size;
                stride = (buffers[b].stride + gap_ * element + alignment - 1) / alignment * alignment;
            }
            buffers[b].stride = stride;
            plans[b].hasStride = true;
            if (!all)
                break;
        }
        const bool isZero =
            !neverZero && (sizes_.gaps == Gaps::defaults || (sizes_.gaps == Gaps::onlyFirst && count_ > 1));
        const bool isShort = sizes_.gaps == Gaps::tooShort && count_ == sizes_.stride + 1;
        next();
        return isZero ? 0 : isShort ? stride - element : stride;
    }

    // The number of unused elements after each row of a buffer whose stride is no argument of the function,
    // but a member of its record of correspondences.
    uint32_t gap() const { return gap_; }

private:
    void next()
    {
        const uint32_t any = 1 + random_() % 9;
        const bool has = sizes_.gaps == Gaps::equal || sizes_.gaps == Gaps::different ||
                         (sizes_.gaps == Gaps::onlyFirst && !count_) ||
                         (sizes_.gaps == Gaps::onlyOne && count_ == sizes_.stride);
        if (!has)
            gap_ = 0;
        else if (sizes_.gaps != Gaps::equal || !count_)
            gap_ = any;
        ++count_;
    }

    const Sizes& sizes_;
    Random random_; // its own, so that images have the same pixels whatever the gaps
    uint32_t gap_ = 0;
    uint32_t count_ = 0; // strides chosen so far; the last one is still to be taken
};

Call::Call(const Function& function, const Sizes& sizes, unsigned seed, int lane)
    : function_(function), sizes_(sizes), values_(function.types.size()), takesNull_(function.types.size())
{
    Random random(seed + 1);
    random.discard(1); // The first number of a small seed is near the lower bound.
    const std::vector<std::string> words = parse();
    std::vector<Plan> plans;
    Strides strides(sizes_, seed + 2);
    for (size_t i = 0; i < words.size(); ++i) {
        const std::string word = chosenFrom(words[i], sizes_.choice);
        if (word != words[i])
            chosen_ += ' ' + word;
        if (word.starts_with("corrs"))
            planMatch(word, i, plans, strides.gap());
        else if (isBuffer(word))
            planBuffer(word, i, plans);
        else if (word.starts_with("stride"))
            values_[i] = strides.take(buffers_, plans, word.starts_with("strides"), word.back() == '+');
        else
            values_[i] = numberFrom(word, i, random);
    }
    fill(plans, random, lane);
}

// Splits the function's row into words, and returns those for the arguments. Marks and tolerances, which
// follow them, go to marks_, absolute_ and relative_.
std::vector<std::string> Call::parse()
{
    std::istringstream text(function_.arguments);
    std::vector<std::string> words;
    for (std::string word; text >> word;)
        words.push_back(word);
    for (; words.size() > function_.types.size(); words.pop_back()) {
        const std::string& mark = words.back();
        const size_t digits = std::min(mark.find_first_of("0123456789"), mark.size());
        if (mark[0] == '~')
            (mark.back() == 'r' ? relative_ : absolute_) = atof(mark.c_str() + 1);
        else
            marks_[mark.substr(0, digits)] = atoi(mark.c_str() + digits);
    }
    if (words.size() != function_.types.size())
        throw std::runtime_error(std::string(function_.name) + " needs a word for each argument");
    for (size_t i = 0; i < words.size(); ++i) {
        if (isSize(words[i]))
            limit(words[i], sizes_);
        if (words[i].starts_with("stride")) {
            if (words[i].back() == '-')
                words[i].pop_back();
            else
                checkedStrides_.push_back(strideCount_);
            ++strideCount_;
        }
        takesNull_[i] = words[i].back() == '?' || words[i] == "null";
        if (words[i].back() == '?')
            words[i].pop_back();
    }
    return words;
}

void Call::planBuffer(std::string word, size_t argument, std::vector<Plan>& plans)
{
    const bool isAsBefore = word.back() == '=';
    if (isAsBefore)
        word.pop_back();
    const Bounds bounds(cut(word, '[', ']'));
    const std::vector<double> numbers = numbersOf(cut(word, '{', '}'));
    const std::string shape = numbers.empty() ? cut(word, '(', ')') : std::to_string(numbers.size());
    const size_t comma = shape.find(',');
    Buffer buffer = {};
    buffer.type = function_.types[argument];
    buffer.columns = shape.empty() ? sizes_.width : evaluate(shape.substr(0, comma), sizes_);
    buffer.rows = shape.empty()         ? sizes_.height
                  : comma == shape.npos ? 1
                                        : evaluate(shape.substr(comma + 1), sizes_);
    if (word[0] == 'd')
        buffer.rows = buffer.columns;
    buffer.stride = buffer.columns * buffer.type.size;
    buffer.written = word[0] == 'o' || word[0] == 'd' || word.starts_with("inout");
    buffer.compared = !word.starts_with("work");
    if (isAsBefore)
        buffer.stride = buffers_.back().stride;
    const size_t at = word.find('@');
    const bool isVector = !shape.empty() && comma == shape.npos;
    plans.push_back({.argument = argument,
                     .bounds = bounds,
                     .alignment = at == word.npos ? 1u : uint32_t(atoi(word.c_str() + at + 1)),
                     .hasStride = isVector || isAsBefore,
                     .kind = word[0],
                     .numbers = numbers});
    buffers_.push_back(buffer);
}

// Plans the three buffers of a record of correspondences: points, their counterparts, and indices.
void Call::planMatch(std::string word, size_t argument, std::vector<Plan>& plans, uint32_t gap)
{
    const std::string shape = cut(word, '(', ')');
    const uint32_t dimensions = evaluate(shape.substr(0, 1), sizes_);
    const uint32_t n = std::max(sizes_.count, evaluate(shape.substr(2), sizes_));
    const auto add = [&](char kind, Type element, uint32_t columns, uint32_t rows, uint32_t between) {
        Buffer buffer = {};
        buffer.type = element;
        buffer.columns = columns;
        buffer.rows = rows;
        buffer.stride = (columns + between) * element.size;
        plans.push_back({.argument = argument, .bounds = Bounds("0..1"), .hasStride = true, .kind = kind});
        buffers_.push_back(buffer);
    };
    add('c', typeOf<float>(), dimensions, n, gap);
    add('i', typeOf<float>(), 2, n, gap / 2);
    add('i', typeOf<uint16_t>(), n, 1, 0);
}

Value Call::numberFrom(const std::string& word, size_t argument, Random& random) const
{
    if (word == "same")
        return values_[argument - 1];
    if (isSize(word))
        return evaluate(word.substr(0, 1), sizes_);
    if (isExpression(word))
        return evaluate(word, sizes_);
    if (word == "null")
        return 0;
    Value value = 0;
    const Type type = function_.types[argument];
    uint8_t bytes[sizeof value] = {};
    if (word == "any" || word.find("..") != word.npos) {
        Bounds(word).fill(bytes, type, random);
    } else {
        if (!strchr("-.0123456789", word[0]))
            throw std::runtime_error(std::string(function_.name) + " has an unknown word: " + word);
        std::vector<std::string> choices;
        std::istringstream list(word);
        for (std::string choice; std::getline(list, choice, '|');)
            choices.push_back(choice);
        put(bytes, type, atof(choices[random() % choices.size()].c_str()));
    }
    memcpy(&value, bytes, sizeof value);
    return value;
}

void Call::fill(const std::vector<Plan>& plans, Random& random, int lane)
{
    for (size_t b = 0; b < buffers_.size(); ++b) {
        Buffer& buffer = buffers_[b];
        const Plan& plan = plans[b];
        buffer.size = buffer.rows ? buffer.stride * (buffer.rows - 1) + buffer.columns * buffer.type.size : 0;
        buffer.data = memoryFor(lane, b).end(buffer.size + plan.alignment) - buffer.size;
        buffer.data -= reinterpret_cast<uintptr_t>(buffer.data) % plan.alignment;
        memset(buffer.data - Guarded::margin, untouched, buffer.size + Guarded::margin);
        for (uint32_t y = 0; y < buffer.rows; ++y)
            for (uint32_t x = 0; x < buffer.columns; ++x) {
                uint8_t* const element = buffer.data + size_t(y) * buffer.stride + x * buffer.type.size;
                if (!plan.numbers.empty())
                    put(element, buffer.type, plan.numbers[x]);
                else if (plan.kind == 'm')
                    *element = sizes_.picture ? inDisc(buffer, x, y) : random() >> 8 & 1;
                else if (sizes_.picture && buffer.type.size == 1 && !plan.bounds.given)
                    *element = shapes(x, y, random);
                else
                    plan.bounds.fill(element, buffer.type, random);
            }
        const void* pointer = buffer.data;
        if (plan.kind == 'd')
            makeDominant(buffer);
        if (plan.kind == 'r') {
            std::vector<const void*>& rows = rowPointers_.emplace_back();
            for (uint32_t y = 0; y < buffer.rows; ++y)
                rows.push_back(buffer.data + size_t(y) * buffer.stride);
            pointer = rows.data();
        }
        if (plan.kind == 'i' && buffer.written && buffer.rows == 1)
            first_.emplace_back(buffer.data, std::vector(buffer.data, buffer.data + buffer.size));
        memcpy(&values_[plan.argument], &pointer, sizeof pointer);
    }
    for (size_t b = 0; b < buffers_.size(); ++b)
        if (plans[b].kind == 'c') {
            match(b);
            const void* const record = correspondences_.get();
            memcpy(&values_[plans[b].argument], &record, sizeof record);
        } else if (plans[b].kind == 'f') {
            fitHalf(buffers_[b]);
        }
}

void Call::restore() const
{
    for (const auto& [data, first] : first_)
        memcpy(data, first.data(), first.size());
}

// Makes a record of correspondences from three buffers. The first has random points. The second gets their
// counterparts, with a little noise: x / (2 + z) and y / (2 + z), where z is the last coordinate. The third
// gets the points' numbers, from the last to the first.
void Call::match(size_t first)
{
    const Buffer &from = buffers_[first], &to = buffers_[first + 1];
    uint16_t* const indices = reinterpret_cast<uint16_t*>(buffers_[first + 2].data);
    for (uint32_t i = 0; i < from.rows; ++i) {
        const float* const point = reinterpret_cast<const float*>(from.data + size_t(i) * from.stride);
        float* const seen = reinterpret_cast<float*>(to.data + size_t(i) * to.stride);
        for (int c = 0; c < 2; ++c)
            seen[c] = point[c] / (2 + point[from.columns - 1]) + seen[c] / 1000;
        indices[i] = static_cast<uint16_t>(from.rows - 1 - i);
    }
    correspondences_ = std::make_shared<nmbCorrespondences>(
        nmbCorrespondences{reinterpret_cast<const float*>(from.data), reinterpret_cast<const float*>(to.data),
                           from.stride / 4, to.stride / 4, from.rows, indices, from.rows});
}

// Makes the transform, or pose, fit half of the correspondences: moves the counterparts of the points 0, 2, 4
// and so on to where it takes these points.
void Call::fitHalf(const Buffer& transform) const
{
    const Buffer &from = buffers_[0], &to = buffers_[1];
    const float* const matrix = reinterpret_cast<const float*>(transform.data);
    for (uint32_t i = 0; i < from.rows; i += 2) {
        const float* const point = reinterpret_cast<const float*>(from.data + size_t(i) * from.stride);
        double result[3];
        for (uint32_t row = 0; row < 3; ++row) {
            const float* const factors = matrix + row * (from.columns + 1);
            result[row] = factors[from.columns];
            for (uint32_t c = 0; c < from.columns; ++c)
                result[row] += factors[c] * point[c];
        }
        float* const seen = reinterpret_cast<float*>(to.data + size_t(i) * to.stride);
        for (int c = 0; c < 2; ++c)
            seen[c] = static_cast<float>(result[c] / result[2]);
    }
}

int Call::number(const std::string& mark, int otherwise) const
{
    const auto found = marks_.find(mark);
    return found == marks_.end() ? otherwise : found->second;
}

namespace {

uint8_t* elementOf(const Buffer& buffer, uint32_t x, uint32_t y)
{
    return buffer.data + size_t(y) * buffer.stride + size_t(x) * buffer.type.size;
}

// Compares the elements (x, y) for which counts(x, y) is true, with those at (left + x, top + y) of the other
// buffer. Returns a text about the first that differs by more than the tolerance; empty if there is none.
template <class Rule>
std::string firstDifference(size_t number, const Buffer& mine, const Buffer& other, uint32_t left,
                            uint32_t top, Rule counts, double tolerance = 0)
{
    char text[120] = "";
    for (uint32_t y = 0; y < mine.rows; ++y)
        for (uint32_t x = 0; x < mine.columns; ++x) {
            const uint8_t *const a = elementOf(mine, x, y), *const b = elementOf(other, left + x, top + y);
            if (!memcmp(a, b, mine.type.size) || !counts(x, y) ||
                std::abs(get(a, mine.type) - get(b, mine.type)) <= tolerance)
                continue;
            snprintf(text, sizeof text, "buffer %zu, column %u, row %u: %.9g, not %.9g", number, x, y,
                     get(a, mine.type), get(b, mine.type));
            return text;
        }
    return text;
}

} // namespace

std::string Call::writtenOutside() const
{
    if (marks_.contains("!gaps"))
        return "";
    for (size_t b = 0; b < buffers_.size(); ++b) {
        const Buffer& buffer = buffers_[b];
        const uint8_t* from = buffer.data - Guarded::margin;
        for (uint32_t y = 0; y <= buffer.rows; ++y) {
            const uint8_t* const end = y < buffer.rows ? elementOf(buffer, 0, y) : buffer.data + buffer.size;
            if (std::any_of(from, std::max(from, end), [](uint8_t byte) { return byte != untouched; }))
                return "buffer " + std::to_string(b) + ": wrote before row " + std::to_string(y);
            from = y < buffer.rows ? elementOf(buffer, buffer.columns, y) : end;
        }
    }
    return "";
}

std::string Call::differenceInLayout(Value result, const Call& other, Value otherResult) const
{
    if (function_.result.kind != Type::none && result != otherResult)
        return "result " + std::to_string(get(reinterpret_cast<uint8_t*>(&result), function_.result));
    for (size_t b = 0; b < buffers_.size(); ++b)
        if (buffers_[b].compared) {
            const auto all = [](uint32_t, uint32_t) { return true; };
            const std::string found = firstDifference(b, buffers_[b], other.buffers_[b], 0, 0, all);
            if (!found.empty())
                return found;
        }
    return writtenOutside();
}

Call::Place Call::placeIn(const Call& whole, size_t buffer, uint32_t x, uint32_t y) const
{
    const Buffer &part = buffers_[buffer], &all = whole.buffers_[buffer];
    return {x * (all.columns - part.columns) / (whole.sizes_.width - sizes_.width),
            y * (all.rows - part.rows) / std::max(whole.sizes_.height - sizes_.height, 1u)};
}

void Call::cutFrom(const Call& whole, uint32_t x, uint32_t y) const
{
    for (size_t b = 0; b < buffers_.size(); ++b) {
        const Place from = placeIn(whole, b, x, y);
        for (uint32_t row = 0; row < buffers_[b].rows; ++row)
            memcpy(elementOf(buffers_[b], 0, row), elementOf(whole.buffers_[b], from.column, from.row + row),
                   buffers_[b].columns * buffers_[b].type.size);
    }
}

std::string Call::differenceFromWhole(const Call& whole, uint32_t x, uint32_t y, uint32_t near) const
{
    for (size_t b = 0; b < buffers_.size(); ++b) {
        const Buffer &part = buffers_[b], &all = whole.buffers_[b];
        const Place from = placeIn(whole, b, x, y);
        const uint32_t perPixel = (part.columns + sizes_.width - 1) / sizes_.width;
        const auto inside = [](uint32_t at, uint32_t size, uint32_t begin, uint32_t wholeSize,
                               uint32_t reach) {
            return (at >= reach || begin == 0) && (at + reach < size || begin + size == wholeSize);
        };
        const auto counts = [&](uint32_t column, uint32_t row) {
            return inside(column, part.columns, from.column, all.columns, near * perPixel) &&
                   inside(row, part.rows, from.row, all.rows, near);
        };
        const std::string found =
            part.compared ? firstDifference(b, part, all, from.column, from.row, counts, absolute_) : "";
        if (!found.empty())
            return found;
    }
    return "";
}

std::string Call::difference(Value result, const Call& other, Value otherResult, bool exact) const
{
    const auto close = [&](const uint8_t* a, const uint8_t* b, Type type) {
        if (!memcmp(a, b, type.size))
            return true;
        const double x = get(a, type), y = get(b, type);
        return !exact && std::abs(x - y) <= absolute_ + relative_ * std::max(std::abs(x), std::abs(y));
    };
    const auto bytes = [](const Value& value) { return reinterpret_cast<const uint8_t*>(&value); };
    char text[160];
    if (function_.result.kind != Type::none && !close(bytes(result), bytes(otherResult), function_.result)) {
        snprintf(text, sizeof text, "result %g, not %g", get(bytes(otherResult), function_.result),
                 get(bytes(result), function_.result));
        return text;
    }
    for (size_t b = 0; b < buffers_.size(); ++b) {
        const Buffer &mine = buffers_[b], &theirs = other.buffers_[b];
        const size_t size = mine.size + Guarded::margin;
        if (!mine.compared || !memcmp(mine.data - Guarded::margin, theirs.data - Guarded::margin, size))
            continue;
        for (size_t i = 0; i < size; ++i) {
            const ptrdiff_t at = ptrdiff_t(i) - ptrdiff_t(Guarded::margin);
            if (mine.data[at] == theirs.data[at])
                continue;
            const size_t y = at < 0 ? 0 : at / mine.stride,
                         x = at < 0 ? 0 : at % mine.stride / mine.type.size;
            if (at < 0 || x >= mine.columns) {
                snprintf(text, sizeof text, "buffer %zu: wrote outside the row at byte %td", b, at);
                return text;
            }
            const size_t element = y * mine.stride + x * mine.type.size;
            if (!close(mine.data + element, theirs.data + element, mine.type)) {
                snprintf(text, sizeof text, "buffer %zu, column %zu, row %zu: %.9g, not %.9g", b, x, y,
                         get(theirs.data + element, mine.type), get(mine.data + element, mine.type));
                return text;
            }
        }
    }
    return "";
}

} // namespace variants
