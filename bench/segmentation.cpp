// Times ObjectSegmentation and its superpixels, and compares the masks with the true object. Where OpenCV is
// installed, its grabCut gets the same strokes, and its SLIC finds superpixels too.
#include "engine/segmentation/segContext.h"
#include "taru.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <random>

#ifdef HAS_OPENCV
#    include <opencv2/imgproc.hpp>
#    include <opencv2/ximgproc/slic.hpp>
#endif

namespace {

using Bytes = std::vector<uint8_t>;

// Smooth noise with details of all sizes. Most values lie between -1 and 1.
class Texture {
public:
    Texture(std::mt19937& random, double size) : size(size)
    {
        // The values come from the generator that the caller shares, so the order in which
        // textures are made decides what they look like.
        std::normal_distribution<float> normal(0, 1);
        for (float& value : grid)
            value = normal(random);
    }

    double operator()(double x, double y) const
    {
        double sum = 0, weight = 0.8;
        // Adds layers of ever finer cells, each with 0.6 of the weight of the one before. A size
        // of 80 gives cells of 80, 40, 20, 10, 5 and 2.5 pixels. The weights add up to less than
        // 0.8 / (1 - 0.6) = 2.
        for (double cell = size; cell > 2; cell /= 2, weight *= 0.6)
            sum += weight * between(x / cell, y / cell);
        return sum;
    }

private:
    static constexpr int side = 64; // the texture repeats after so many cells

    double between(double x, double y) const
    {
        // The coordinates must not be negative: int() rounds towards zero, and % would give a
        // negative index into the grid.
        const int left = int(x), top = int(y);
        // The curve is flat at 0 and 1, so that the borders of cells don't show as creases. A
        // quarter of the way, for example, it gives 0.0625 * 2.5 = 0.156.
        const auto smooth = [](double t) { return t * t * (3 - 2 * t); };
        const auto row = [&](int y) {
            const auto at = [&](int x) { return grid[size_t(y % side * side + x % side)]; };
            return std::lerp(at(left), at(left + 1), smooth(x - left));
        };
        return std::lerp(row(top), row(top + 1), smooth(y - top));
    }

    // The width of the coarsest cells, in pixels.
    double size;
    float grid[side * side];
};

// A picture of an object with a wavy outline in front of a background. Each has a texture of two colours;
// uneven light and noise are added. One stroke marks the object and one, above it, the background.
struct Scene {
    int width, height;
    // The order of the members matters: the sizes of these vectors come from width and height, and
    // strokes starts as a copy of the zeros in object.
    Bytes picture = Bytes(size_t(4) * width * height), object = Bytes(size_t(width) * height),
          strokes = object;

    Scene(int width, int height, uint32_t seed) : width(width), height(height)
    {
        std::mt19937 random(seed);
        // Lengths are given for a picture of 720 rows and scaled by this, so 480 rows show the
        // object at two thirds of the size.
        const double size = height / 720.;
        const Texture textures[] = {{random, 120 * size}, {random, 80 * size}}, light(random, 400 * size);
        std::uniform_real_distribution<double> uniform(-1, 1);
        const double ground[] = {140, 110, 80}, reddish[] = {60, 110, 170};
        double colours[2][2][3];
        for (int i = 0; i < 2; ++i)
            for (int c = 0; c < 3; ++c) {
                // The first index is 0 for the background and 1 for the object, the second chooses
                // one of its two colours. Channels are in the order blue, green, red.
                colours[i][0][c] = (i ? reddish : ground)[c] + 40 * uniform(random);
                colours[i][1][c] = colours[i][0][c] + 50 * uniform(random);
            }
        const double turn = 3 * uniform(random);
        std::normal_distribution<double> noise(0, 4);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const double dx = (x - width / 2) / size, dy = (y - height / 2) / size;
                const double angle = std::atan2(dy, dx) + turn;
                // The outline stays between 200 - 70 = 130 and 200 + 70 = 270 from the middle. The
                // strokes below rely on this: one reaches about 100 to each side and so lies
                // within the object, the other is more than 306 above the middle and so outside.
                const double outline = 200 + 45 * std::sin(3 * angle) + 25 * std::cos(7 * angle);
                const double inside = (outline - std::hypot(dx, dy)) * size; // in pixels
                // The share of the object in this pixel, which softens the edge over one pixel:
                // 0.2 pixels inside the outline gives 0.7.
                const double part = std::clamp(inside + 0.5, 0., 1.);
                const double mixture[] = {0.5 + 0.5 * textures[0](x, y), 0.5 + 0.5 * textures[1](x, y)};
                const double shade = 12 * light(x, y);
                const size_t at = size_t(y) * width + x;
                for (int c = 0; c < 3; ++c) {
                    const auto colour = [&](int i) {
                        // The mixture may leave the range from 0 to 1, and lerp then goes beyond
                        // the two colours. The sum is therefore clamped before the cast to a byte.
                        return std::lerp(colours[i][0][c], colours[i][1][c], mixture[i]);
                    };
                    const double value = std::lerp(colour(0), colour(1), part) + shade + noise(random);
                    picture[4 * at + c] = uint8_t(std::clamp(value, 0., 255.));
                }
                // In object and strokes, 2 stands for the object and 1 for the background. Strokes
                // also have 0, for pixels without a mark.
                object[at] = inside > 0 ? 2 : 1;
                strokes[at] = std::abs(dy) < 4 && std::abs(dx) < 100 ? 2 : std::abs(dy + 310) < 4 ? 1 : 0;
            }
    }

    // The intersection of the true object and the found one, divided by their union.
    template <class IsFound>
    double overlap(IsFound isFound) const
    {
        // If object and result have 100 pixels each and share 80, this gives 80 / 120 = 0.67.
        // Extra pixels thus cost as well as missing ones.
        size_t both = 0, any = 0;
        for (size_t i = 0; i < object.size(); ++i) {
            both += object[i] == 2 && isFound(i);
            any += object[i] == 2 || isFound(i);
        }
        return double(both) / double(any);
    }

    // Wraps the bytes without a copy, so they must outlive the image and must not be reallocated.
    // The number of channels follows from the sizes: 4 for the picture, 1 for strokes and masks.
    TARU::_Image image(const Bytes& pixels) const
    {
        TARU::_Image image{};
        image.data = const_cast<uint8_t*>(pixels.data());
        image.dimension.width = uint32_t(width);
        image.dimension.height = uint32_t(height);
        image.channels = uint32_t(pixels.size() / object.size());
        return image;
    }
};

// The least time of "runs" calls of run(), in milliseconds.
template <class Run>
double measure(int runs, Run run)
{
    using Clock = std::chrono::steady_clock;
    double least = 1e9;
    for (int i = 0; i < runs; ++i) {
        const auto start = Clock::now();
        run();
        least = std::min(least, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    }
    return least;
}

// Owns a context and a segmentation for one scene, which it only refers to and which must outlive
// it. Call init() before run(); run() may then be repeated. The mask wraps found, which overlap()
// reads. The order of the members matters, as mask needs found, and segmentation needs context.
class Segmentation {
public:
    explicit Segmentation(const Scene& scene)
        : scene(scene), found(scene.object.size()), picture(scene.image(scene.picture)),
          strokes(scene.image(scene.strokes)), mask(scene.image(found)),
          context(TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT)),
          segmentation(TARU::ObjectSegmentation::newInstance(context, nullptr, nullptr))
    {
    }
    ~Segmentation()
    {
        TARU::ObjectSegmentation::deleteInstance(segmentation);
        TARU::Context::deleteInstance(context);
    }
    // A copy would delete the same instances a second time, and its mask would point to the found
    // of the source.
    Segmentation(const Segmentation&) = delete;
    Segmentation& operator=(const Segmentation&) = delete;

    void init() { segmentation->init(&picture); }
    void run() { segmentation->Run_Sync(&strokes, &mask); }
    double overlap() const
    {
        return scene.overlap([this](size_t i) { return found[i] == 2; });
    }

private:
    const Scene& scene;
    Bytes found;
    const TARU::_Image picture, strokes;
    TARU::_Image mask;
    TARU::Context* const context;
    TARU::ObjectSegmentation* const segmentation;
};

#ifdef HAS_OPENCV
cv::Mat threeChannels(const Scene& scene)
{
    const cv::Mat bgra(scene.height, scene.width, CV_8UC4, const_cast<uint8_t*>(scene.picture.data()));
    cv::Mat bgr;
    cv::cvtColor(bgra, bgr, cv::COLOR_BGRA2BGR);
    return bgr;
}

// Returns how well the object that grabCut finds overlaps with the true one, from 0 to 1.
double grabCut(const Scene& scene)
{
    cv::Mat found(scene.height, scene.width, CV_8UC1), models[2];
    // Pixels without a stroke start as probable background, which grabCut may change. Those under
    // strokes are fixed.
    for (size_t i = 0; i < scene.strokes.size(); ++i)
        found.data[i] = scene.strokes[i] == 2   ? cv::GC_FGD
                        : scene.strokes[i] == 1 ? cv::GC_BGD
                                                : cv::GC_PR_BGD;
    cv::grabCut(threeChannels(scene), found, {}, models[0], models[1], 5, cv::GC_INIT_WITH_MASK);
    // The constants for certain and probable foreground are 1 and 3, those for background 0 and 2,
    // so odd values are the object.
    return scene.overlap([&](size_t i) { return found.data[i] % 2 == 1; });
}
#endif

void compareTimes(int width, int height)
{
    const Scene scene(width, height, 1);
    constexpr int step = 10;
    const double superpixels = measure(5, [&] {
        TARU::SlicState state;
        std::unique_ptr<int32_t[]> labels;
        TARU::slicSetGrid(width, height, uint32_t(4 * width), step * step, state);
        TARU::slicConvertToLab(scene.picture.data(), state.l.get(), state.a.get(), state.b.get(), state);
        TARU::slicRun(state, 16, labels);
    });
    Segmentation segmentation(scene);
    const double whole = measure(5, [&] {
        segmentation.init();
        segmentation.run();
    });
    // Without init(), this leaves out the work that depends on the picture alone.
    const double again = measure(5, [&] { segmentation.run(); });
    std::printf("%d x %d: superpixels %.1f ms; cut-out %.1f ms, with other strokes %.1f ms\n", width, height,
                superpixels, whole, again);

#ifdef HAS_OPENCV
    if (width > 2000) // OpenCV takes minutes
        return;
    const double slic = measure(2, [&] {
        cv::Mat lab;
        cv::cvtColor(threeChannels(scene), lab, cv::COLOR_BGR2Lab);
        const auto superpixels = cv::ximgproc::createSuperpixelSLIC(lab, cv::ximgproc::SLIC, step, 16);
        superpixels->iterate(10);
        superpixels->enforceLabelConnectivity(25);
    });
    std::printf("    OpenCV: superpixels %.1f ms; cut-out %.1f ms\n", slic,
                measure(1, [&] { grabCut(scene); }));
#endif
}

void compareOverlaps()
{
    for (uint32_t seed = 1; seed <= 8; ++seed) {
        // The seed fixes the scene, so the overlaps can be compared from run to run with the same
        // standard library.
        const Scene scene(640, 480, seed);
        Segmentation segmentation(scene);
        segmentation.init();
        segmentation.run();
        std::printf("Scene %u: overlap %.4f", seed, segmentation.overlap());
#ifdef HAS_OPENCV
        std::printf(" (OpenCV: %.4f)", grabCut(scene));
#endif
        std::printf("\n");
    }
}

} // namespace

int main()
{
    compareTimes(640, 480);
    compareTimes(1280, 720);
    compareTimes(4000, 3000);
    compareOverlaps();
}
