#include "frame/deviceMemory.h"
#include "frame/platform.h"

#include <gtest/gtest.h>

TEST(DeviceMemory, MapsWholePagesThatCanBeWritten)
{
    nmb::DeviceMemory block;
    ASSERT_EQ(nmb::allocateDeviceMemory(block, 4097, {1, 0xC0084904}).failed, nmb::DeviceStep::done);
    EXPECT_EQ(block.length, 8192u);
    static_cast<char*>(block.mapped)[8191] = 1;
    EXPECT_TRUE(nmb::releaseDeviceMemory(block));
    EXPECT_EQ(nmb::allocateDeviceMemory(block, 0xFFFFF001, {1, 0xC0084904}).failed, nmb::DeviceStep::size);
}
