/*
 * Tests integer points, rectangles, polygons and lines, with an eye on which edges belong to a
 * shape and how fractions become integers. Rectangles are built, combined and mapped with small
 * numbers that can be followed by hand, and the maps between them are checked through the matrix
 * and offset they yield. Polygons are checked for signed area, bounds and containment. Stream
 * forms include two older-looking ones for point arrays that are read but not written back.
 */
#include <cfloat>
#include <cmath>

#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "tensor/alt_type.h"
#include "tensor/float2d_alt.h"
#include "tensor/line.h"
#include "tensor/polygon.h"

namespace {

TEST(Int2DVec, Rounds) {
  const struct {
    kts_Rounding mode;
    kts_Int2DVec expected;
  } cases[] = {{kts_ROUND_NEAREST, {-1, 3}}, {kts_ROUND_DOWN, {-2, 2}}, {kts_ROUND_UP, {-1, 3}}};
  kts_Int2DVec p;
  for (const auto& c : cases) EXPECT_TRUE(p.setRounded({-1.5f, 2.5f}, c.mode) == c.expected);
  EXPECT_FATAL(p.setRounded({}, kts_Rounding(4)));
  // Here the products 1.5 and -1.5 are cut towards zero instead of rounded.
  EXPECT_TRUE((kts_Int2DVec(3, -3) *= 0.5) == kts_Int2DVec(1, -1));
  EXPECT_EQ(kts_Int2DVec(65536, 3).sqrNorm(), 9);  // the 32-bit square wraps
}

// A rectangle includes its left and top edges but not its right and bottom ones, so neighbours
// that share an edge never both cover a pixel.
TEST(Rect, CoversItsMinimumOnly) {
  const kts_IntRect rect(0, 0, 10, 20);
  EXPECT_TRUE(rect.inside(0, 0));
  EXPECT_FALSE(rect.inside(10, 5));
  EXPECT_FALSE(rect.inside(5, 20));
  EXPECT_FALSE(rect.isEmpty());
  // Zero width is enough to be empty, whatever the height.
  EXPECT_TRUE(kts_IntRect(5, 5, 5, 9).isEmpty());
}

TEST(Rect, Operations) {
  const kts_FloatRect square(0, 0, 10, 10);
  // Without overlap, the larger minimum is 20 and the smaller maximum 10; the maximum is raised to
  // the minimum, leaving an empty rectangle at (20, 20).
  EXPECT_TRUE(kts_FloatRect().intersect(square, {20, 20, 30, 30}) == kts_FloatRect(20, 20, 20, 20));
  EXPECT_TRUE(kts_FloatRect().intersect(square, {5, -5, 30, 7}) == kts_FloatRect(5, 0, 10, 7));
  // Shrinking by 6 would put the minimum at 6 and the maximum at 4. Here the minimum gives way,
  // unlike in intersect.
  EXPECT_TRUE(kts_FloatRect(square).enlarge(-6) == kts_FloatRect(4, 4, 4, 4));
  EXPECT_TRUE(kts_FloatRect(square).enlarge(1) == kts_FloatRect(-1, -1, 11, 11));
  // Scaling keeps the centre (5, 5) and doubles the half size from 5 to 10.
  EXPECT_TRUE(square.scaled(2) == kts_FloatRect(-5, -5, 15, 15));
  // This constructor takes the centre, the width and the height: 5 ± 2 and 6 ± 1.
  EXPECT_TRUE(kts_FloatRect({5, 6}, 4, 2) == kts_FloatRect(3, 5, 7, 7));
  // The second rectangle, 100 by 50, is laid onto a grid of 50 by 10. The minimum becomes (60 -
  // 10) / 100 * 50 = 25 and (45 - 20) / 50 * 10 = 5.
  EXPECT_TRUE(kts_FloatRect().mapToGrid({60, 45, 110, 70}, {10, 20, 110, 70}, 50, 10) ==
              kts_FloatRect(25, 5, 50, 10));
}

TEST(Rect, CopiesItsRelatives) {
  kts_FloatRectObj item;
  item.rect.set(1.5f, -2.5f, 3.5f, 4);
  const kts_FloatRect fromItem(static_cast<const kbs_Object&>(item));
  EXPECT_TRUE(fromItem == item.rect);
  kts_IntRect pixels;
  // Copying cuts towards zero, so -2.5 becomes -2; setRounded, further down, lets the caller
  // choose the rounding.
  pixels.copy(fromItem);
  EXPECT_TRUE(kts_FloatRect(pixels) == kts_FloatRect(1, -2, 3, 4));
  // The integer rectangle refuses the object that the float rectangle accepted above.
  EXPECT_FATAL(pixels.copy(item));
  pixels.setRounded({1.2f, -1.2f, 3.2f, 3.7f}, kts_ROUND_UP);
  EXPECT_TRUE(kts_FloatRect(pixels) == kts_FloatRect(2, -1, 4, 4));
}

TEST(Rect, AlignsToAnother) {
  const kts_FloatRect from(0, 0, 2, 2);
  const kts_FloatRect to(10, 10, 14, 14);
  const kts_Float2DAlt map = from.altTo(to, kts_TRANS_SCALE);
  EXPECT_TRUE(map.mat == kts_Float2DMat::diagonal(2));
  // The size grows from 2 to 4, a factor of 2. The centre (1, 1) must land on (12, 12), so the
  // offset is 12 - 2 * 1 = 10; without scaling it is 12 - 1 = 11.
  EXPECT_TRUE(map.vec == kts_Float2DVec(10, 10));
  EXPECT_TRUE(kts_FloatRect(from).map(map) == to);
  EXPECT_TRUE(from.altTo(to, kts_TRANS).vec == kts_Float2DVec(11, 11));
  EXPECT_TRUE(from.altTo(to, kts_IDENTITY).map({3, 4}) == kts_Float2DVec(3, 4));
  EXPECT_FATAL(from.altTo(to, kts_RIGID_L2));
}

TEST(RectForms, TextAndBinary) {
  kts_IntRect pixels;
  expectForm("kts_IntRect vecMin = ( 0, 0 ) vecMax = ( 10, 20 ) ", pixels);
  kts_FloatRect rect;
  expectForm("kts_FloatRect vecMin = ( 0, 0.5 ) vecMax = ( 10, 20 ) ", rect);
  kts_FloatRectObj item;
  expectForm("kts_FloatRectObj kts_FloatRect vecMin = ( 0, 0 ) vecMax = ( 1, 2 ) ", item);
  kts_Line line;
  expectForm("start = ( 0, 0 )\ndirection = ( 1, 0 )\n", line);
  kts_Int2DVecArr points;
  expectForm("kts_Int2DVecArr size = 2 ( ( 1, 2 ), ( 3, 4 ) )", points);
  kts_Int3DVecArr points3;
  expectForm("kts_Int3DVecArr size = 1 ( ( 1, 2, 3 ) )", points3);
}

TEST(Int2DVecArr, ReadsTheFormWithoutHeader) {
  kts_Int2DVecArr points;
  readFrom("Int2DVec array size = 1 ( ( 3, 4 ) )", points);
  EXPECT_EQ(written(points), "kts_Int2DVecArr size = 1 ( ( 3, 4 ) )");
  const int32_t old[] = {0, 1, 5, 6};
  // The length is passed along because the bytes contain zeros, where a plain C string would end.
  readFrom({reinterpret_cast<const char*>(old), sizeof old}, points, ksm_BINARY);
  EXPECT_EQ(written(points), "kts_Int2DVecArr size = 1 ( ( 5, 6 ) )");
}

kts_FloatPolygon polygon(std::initializer_list<kts_Float2DVec> points) {
  kts_FloatPolygon result;
  for (const kts_Float2DVec& p : points) result.append(p);
  return result;
}

TEST(Polygon, MeasuresItsOutline) {
  const kts_FloatPolygon square = polygon({{0, 0}, {1, 0}, {1, 1}, {0, 1}});
  EXPECT_EQ(square.area(), 1);
  // The sign gives the direction of the outline: the same square walked the other way round has
  // area -1.
  EXPECT_EQ(polygon({{0, 1}, {1, 1}, {1, 0}, {0, 0}}).area(), -1);
  EXPECT_TRUE(square.boundingRect() == kts_FloatRect(0, 0, 1, 1));
  // An empty polygon gives an inverted rectangle, whose limits any ordinary point would replace
  // when taking minimum and maximum.
  EXPECT_TRUE(kts_FloatPolygon().boundingRect() ==
              kts_FloatRect(FLT_MAX, FLT_MAX, -FLT_MAX, -FLT_MAX));
  EXPECT_EQ(written(kts_IntPolygon(kts_FloatRect(1.5f, 2, 5, 7))),
            "kts_IntPolygon size = 4 ( ( 1, 2 ), ( 5, 2 ), ( 5, 7 ), ( 1, 7 ) )");
  kts_FloatPolygon mapped;
  mapped.mapToGrid(square, {0, 0, 2, 4}, 10, 20);
  // The area of 2 by 4 is spread over a grid of 10 by 20, so the corner (1, 1) lands on (5, 5).
  EXPECT_TRUE(mapped.boundingRect() == kts_FloatRect(0, 0, 5, 5));
}

TEST(Polygon, KnowsItsInside) {
  const kts_FloatPolygon square = polygon({{0, 0}, {1, 0}, {1, 1}, {0, 1}});
  const kts_FloatPolygon triangle = polygon({{0, 0}, {2, 0}, {1, 1}});
  const struct {
    // Only a reference, so the polygons above must outlive the table.
    const kts_FloatPolygon& shape;
    float x, y;
    bool inside;
  } cases[] = {
      {square, 0.5f, 0.5f, true},
      {square, 1.5f, 0.5f, false},
      {square, -5, 0, false},
      {square, -5, 1, false},
      {triangle, 0, 1, false},
      {triangle, 1, 0.5f, true},
      {triangle, -1, 0, false},
      // Of pixels on the outline, those at the top and on the right count.
      {square, 0.5f, 0, true},
      {square, 0.5f, 1, false},
      {square, 1, 0.5f, true},
      {square, 0, 0.5f, false},
  };
  for (const auto& c : cases) EXPECT_EQ(c.shape.inside(c.x, c.y), c.inside) << c.x << " " << c.y;
  // Two points enclose nothing, not even a point on the segment between them.
  EXPECT_FALSE(polygon({{0, 0}, {1, 1}}).inside(0.5f, 0.5f));
}

TEST(Line, MeetsAnother) {
  const kts_Line axis({0, 0}, {1, 0});
  // The result is the multiple of the first line's direction at which the lines meet, not a point.
  // Parallel lines never meet and give FLT_MAX.
  EXPECT_EQ(axis.intersect({{5, 3}, {0, 1}}), 5);
  EXPECT_EQ(axis.intersect({{5, 3}, {2, 0}}), FLT_MAX);
}

}  // namespace
