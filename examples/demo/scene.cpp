#include "panel.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float shore = 182;

struct Colour {
    float red, green, blue;
};

Colour mix(Colour a, Colour b, float share)
{
    return {a.red + share * (b.red - a.red), a.green + share * (b.green - a.green),
            a.blue + share * (b.blue - a.blue)};
}

Colour lit(Colour colour, float light)
{
    return mix({0, 0, 0}, colour, light);
}

float fraction(float value)
{
    return value - std::floor(value);
}

struct House {
    float left, width, eaves, ridge; // the last two are rows of the picture
    Colour wall;
};
constexpr House houses[] = {
    {10, 40, 128, 102, {176, 58, 48}},   {54, 34, 140, 118, {226, 170, 74}},
    {92, 46, 118, 92, {236, 226, 206}},  {142, 32, 142, 122, {70, 112, 138}},
    {178, 42, 130, 104, {200, 92, 52}},  {224, 36, 138, 114, {120, 146, 110}},
    {264, 44, 122, 96, {232, 190, 120}}, {312, 30, 146, 128, {168, 52, 56}},
};

// Sets the colour of the house at this point. Returns false when there is none.
bool house(float x, float y, Colour& colour)
{
    for (const House& house : houses) {
        const float across = (x - house.left) / house.width, fromMiddle = std::abs(2 * across - 1);
        const float roof = house.ridge + fromMiddle * (house.eaves - house.ridge);
        if (across < -0.06f || across > 1.06f || y < roof - 3)
            continue;
        if (y < roof + 1.5f) {
            colour = {62, 52, 66};
            return true;
        }
        if (across < 0 || across > 1)
            continue;
        const float columns = std::floor(house.width / 11), column = fraction(across * columns);
        const float row = (y - house.eaves - 2) / 17;
        const bool frame = row > 0 && house.eaves + 17 * (std::floor(row) + 1) < shore &&
                           std::abs(column - 0.5f) < 0.32f && fraction(row) < 0.66f;
        const bool pane = std::abs(column - 0.5f) < 0.2f && fraction(row) > 0.09f && fraction(row) < 0.57f;
        const bool dark = int(std::floor(across * columns) + 2 * std::floor(row) + house.left) % 3 == 0;
        colour = !frame  ? lit(house.wall, 0.86f - 0.12f * across)
                 : !pane ? Colour{240, 232, 220}
                 : dark  ? Colour{66, 74, 100}
                         : Colour{255, 214, 110};
        return true;
    }
    return false;
}

Colour land(float x, float y, float time)
{
    Colour colour;
    if (house(x, y, colour))
        return colour;
    if (y > shore - 5)
        return {92, 80, 84};
    const float sunX = 396, sunY = 84 + 44 * time;
    const float glow = 40 / (40 + std::max(0.f, std::hypot(x - sunX, y - sunY) - 20));
    colour = mix({70, 96, 170}, {255, 170, 120}, y / 140);
    colour = mix(colour, {255, 244, 190}, glow);
    // Three ranges of mountains, each nearer, darker and with mist at its foot.
    for (int range = 0; range < 3; ++range) {
        const float far = float(2 - range), at = x * (0.011f + 0.004f * float(range)) + 2.1f * float(range);
        const float slope = std::abs(std::sin(at)) + 0.4f * std::abs(std::sin(2.3f * at + 1)) +
                            0.12f * std::abs(std::sin(7.1f * at));
        const float top = 108 - 16 * far + 36 * slope * (0.55f + 0.25f * far) + 10 * float(range);
        if (y > top)
            colour = mix(mix({78, 74, 118}, {188, 148, 172}, far / 2.4f), {236, 178, 156},
                         std::clamp((y - top) / 130 + 0.12f * glow, 0.f, 1.f));
    }
    return colour;
}

Colour view(float x, float y, float time)
{
    if (y < shore)
        return land(x, y, time);
    const float depth = y - shore;
    const float wave = std::sin(0.9f * depth - 0.00035f * depth * depth * depth / 9 + 0.05f * x) +
                       std::sin(0.37f * depth + 0.021f * x);
    const Colour mirrored =
        land(x + wave * (0.6f + 0.03f * depth), shore - 6 - depth * 1.6f + wave * 1.5f, time);
    return lit(mix(mirrored, {58, 84, 128}, 0.25f + depth / 320), 0.9f);
}

uint8_t level(float value)
{
    return uint8_t(std::clamp(value + 0.5f, 0.f, 255.f));
}

// Sets each pixel to the mean colour of nine points in it. colourAt(x, y, colour) gets the pixel's colour and
// may change it.
template <typename ColourAt>
void paint(Picture& picture, ColourAt colourAt)
{
    for (uint32_t y = 0; y < Picture::height; ++y)
        for (uint32_t x = 0; x < Picture::width; ++x) {
            uint8_t* const pixel = picture.at(x, y);
            Colour sum{};
            for (int place = 0; place < 9; ++place) {
                Colour colour{float(pixel[0]), float(pixel[1]), float(pixel[2])};
                colourAt(float(x) + float(place % 3) / 3, float(y) + float(place / 3) / 3, colour);
                sum = {sum.red + colour.red / 9, sum.green + colour.green / 9, sum.blue + colour.blue / 9};
            }
            pixel[0] = level(sum.red);
            pixel[1] = level(sum.green);
            pixel[2] = level(sum.blue);
        }
}

// Sets the balloon's colour at this point, which is given in radii from the envelope's centre. Returns false
// beside it.
bool balloon(float x, float y, Colour& colour)
{
    const float width = y < 0.4f ? std::sqrt(std::max(0.f, 1 - y * y)) : 0.917f - 0.78f * (y - 0.4f);
    const float light = 1.08f - 0.12f * x - 0.15f * y - 0.15f * x * x;
    if (y < 1.24f && std::abs(x) < width) {
        const int stripe = int(std::floor(std::asin(x / width) * 2.23f + 8.5f));
        const bool band = y > 0.12f && y < 0.34f;
        colour = lit(band         ? Colour{44, 74, 120}
                     : stripe % 2 ? Colour{214, 52, 44}
                                  : Colour{252, 226, 178},
                     light);
    } else if (y > 1.5f && y < 1.76f && std::abs(x) < 0.2f)
        colour = lit({136, 88, 46}, light + 0.3f);
    else if (y > 1.2f && y < 1.5f && std::abs(std::abs(x) - 0.19f) < 0.03f)
        colour = {80, 60, 56};
    else
        return false;
    return true;
}

} // namespace

Picture scene(float time)
{
    Picture picture;
    paint(picture, [=](float x, float y, Colour& colour) { colour = view(x, y, time); });
    return picture;
}

void Balloon::draw(Picture& picture) const
{
    paint(picture, [this](float atX, float atY, Colour& colour) {
        balloon((atX - x) / radius, (atY - y) / radius, colour);
    });
}

void Balloon::drawWithDay(Picture& picture) const
{
    paint(picture, [this](float atX, float atY, Colour& colour) {
        if (at(uint32_t(atX), uint32_t(atY)) != Outside &&
            !balloon((atX - x) / radius, (atY - y) / radius, colour))
            colour = mix({140, 172, 212}, {196, 204, 212}, (atY - y + radius) / (3 * radius));
    });
}

Balloon::Part Balloon::at(uint32_t atX, uint32_t atY) const
{
    Colour colour;
    const auto covers = [&](float dx, float dy) {
        return balloon((float(atX) + 0.5f + dx - x) / radius, (float(atY) + 0.5f + dy - y) / radius, colour);
    };
    if (covers(0, 0))
        return Inside;
    for (float angle = 0; angle < 6.2f; angle += 0.4f)
        for (float away = 2; away <= 6; away += 2)
            if (covers(away * std::cos(angle), away * std::sin(angle)))
                return Surroundings;
    return Outside;
}
