// Measures the tracker beside OpenCV's, which run on one thread: time per frame and overlap with the true
// box. The object moves, turns, grows, is hidden for 20 frames, and comes back where it was expected or
// elsewhere.
#include "tests/engine/movingObject.h"

#ifdef HAS_OPENCV
#    include <opencv2/imgproc.hpp>
#    include <opencv2/tracking.hpp>
#    include <opencv2/tracking/tracking_legacy.hpp>
#endif

#include <chrono>
#include <cstdio>
#include <ctime>
#include <functional>
#include <thread>

namespace {

using TARU::ObjectTrackerResult;

// The object is hidden in frames 100 to 119 and visible again from 120 on.
constexpr int frames = 200, hidden = 100, shown = 120;

void drawFrame(MovingObject& scene, int frame, bool elsewhere)
{
    const float t = float(frame) / frames, jump = elsewhere && frame >= shown ? 0.3f : 0;
    // The position is a share of the picture's size. In frame 120 t is 0.6, so x is 0.3 + 0.21 =
    // 0.51 of the width, or 0.21 after a jump. The scale grows from 1 to nearly 1.5.
    scene.draw(float(scene.width) * (0.3f + 0.35f * t - jump),
               float(scene.height) * (0.4f + 0.2f * std::sin(8 * t) + jump / 2), 1 + 0.5f * t,
               0.1f * std::sin(6 * t), frame < hidden || frame >= shown);
}

// Shows a frame to the tracker every 33 ms, as a camera does, and prints the mean overlap and time: how long
// track() takes, and how long all threads work until the next frame, as ours learns meanwhile. prepare()
// isn't timed.
void measure(const char* name, MovingObject& scene, bool elsewhere, const std::function<void()>& prepare,
             const std::function<ObjectTrackerResult()>& track)
{
    using Clock = std::chrono::steady_clock;
    double milliseconds = 0, work = 0, before = 0, after = 0;
    // Frame 0 is left out, as the callers have drawn it and given it to the tracker with the true
    // box.
    for (int frame = 1; frame < frames; ++frame) {
        drawFrame(scene, frame, elsewhere);
        prepare();
        // std::clock counts the processor time of the whole process, so it includes threads that
        // go on after track() returns. The steady clock measures only how long the caller waits.
        const std::clock_t startOfWork = std::clock();
        const auto start = Clock::now();
        const ObjectTrackerResult found = track();
        milliseconds += std::chrono::duration<double, std::milli>(Clock::now() - start).count();
        // Counts from the start of track(), so a fast tracker leaves more time for work in the
        // background. If track() took longer than 33 ms, this returns at once.
        std::this_thread::sleep_until(start + std::chrono::milliseconds(33));
        work += double(std::clock() - startOfWork) * 1000 / CLOCKS_PER_SEC;
        (frame < hidden ? before : after) += frame < hidden || frame >= shown ? scene.overlap(found) : 0;
    }
    // The divisors are the numbers of frames added up: 199 for the times, 99 for the overlap
    // before hiding (1 to 99) and 80 for that after it (120 to 199). Hidden frames count for
    // neither overlap.
    std::printf("%4u x %-4u  %-12s %7.2f ms (all threads %7.2f ms)  overlap %.2f, back %s %.2f\n",
                scene.width, scene.height, name, milliseconds / (frames - 1), work / (frames - 1),
                before / (hidden - 1), elsewhere ? "elsewhere" : "as expected", after / (frames - shown));
}

#ifdef HAS_OPENCV
void measurePeer(const char* name, MovingObject& scene, bool elsewhere,
                 const cv::Ptr<cv::legacy::Tracker>& tracker)
{
    // Wraps the scene's pixels, so each frame drawn later shows up here without a copy. convert()
    // must still run after each drawing to bring it to colours, and measure() does this through
    // prepare().
    cv::Mat luma(int(scene.height), int(scene.width), CV_8U, scene.pixels.data());
    // The measurement before left the scene at its last frame, so the start is drawn again before
    // the true box is read.
    drawFrame(scene, 0, elsewhere);
    const TARU::_Rect& object = scene.truth;
    cv::Mat colours;
    const auto convert = [&] { cv::cvtColor(luma, colours, cv::COLOR_GRAY2BGR); };
    convert();
    tracker->init(colours, cv::Rect2d(object.x, object.y, object.width, object.height));
    measure(name, scene, elsewhere, convert, [&]() -> ObjectTrackerResult {
        cv::Rect2d box;
        // A lost object gives an empty result. So does a box that begins outside the picture, as a
        // negative number can't be converted to the unsigned fields.
        if (!tracker->update(colours, box) || box.x < 0 || box.y < 0)
            return {};
        return {uint32_t(box.x), uint32_t(box.y), uint32_t(box.width), uint32_t(box.height), 0, 0};
    });
}
#endif

bool measureAll(TARU::Context* context, MovingObject& scene, bool elsewhere)
{
    TARU::ObjectTracker* const tracker =
        TARU::ObjectTracker::newInstance(context, scene.image.dimension, scene.image.format, nullptr, nullptr,
                                         TARU::TARU_OT_PRECISION_NORMAL, nullptr);
    unsigned handle = 0;
    drawFrame(scene, 0, elsewhere);
    // RegisterObject returns 0 on success. Any failure here ends the program with 1.
    if (!tracker || tracker->RegisterObject(&scene.image, scene.truth, &handle, 0))
        return false;
    measure(
        "nimbro", scene, elsewhere, [] {},
        [&] {
            ObjectTrackerResult found;
            tracker->TrackObjects(&scene.image, &found, 1);
            return found;
        });
    // Deleted before the peers run, since std::clock would add any work it still did to their
    // times.
    TARU::ObjectTracker::deleteInstance(tracker);
#ifdef HAS_OPENCV
    measurePeer("median flow", scene, elsewhere, cv::legacy::TrackerMedianFlow::create());
    measurePeer("TLD", scene, elsewhere, cv::legacy::TrackerTLD::create());
    measurePeer("KCF", scene, elsewhere, cv::legacy::TrackerKCF::create());
    measurePeer("CSRT", scene, elsewhere, cv::legacy::TrackerCSRT::create());
#endif
    return true;
}

} // namespace

int main()
{
#ifdef HAS_OPENCV
    cv::setNumThreads(1);
#endif
    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_CPU);
    for (const auto& [width, height] : {std::pair(640u, 480u), {1366u, 768u}, {1920u, 1080u}}) {
        MovingObject scene(width, height);
        if (!measureAll(context, scene, false) || !measureAll(context, scene, true))
            return 1;
    }
    TARU::Context::deleteInstance(context);
}
