/*
 * Checks how a shape's outline becomes path text in a unit box, and how the guide formulas behind
 * its numbers are worked out. Small builders nest points into commands, commands into paths and
 * paths into a geometry, which parseCustGeom then reads as plain text. Those calls pass 0 for the
 * shape's width and height, so scaling rests on a path's own size or, without one, on its largest
 * coordinates. The formulas are tested directly through evalGuides, with a box of 200 by 100.
 */
import { expect, test } from 'vitest'
import { parseCustGeom } from '.'
import { evalGuides } from './guides'

const pt = (x: number | string, y: number | string) => `<a:pt x="${x}" y="${y}"/>`
const move = (x: number | string, y: number | string) => `<a:moveTo>${pt(x, y)}</a:moveTo>`
const line = (x: number | string, y: number | string) => `<a:lnTo>${pt(x, y)}</a:lnTo>`
const path = (commands: string, attributes = 'w="100" h="50"') => `<a:path ${attributes}>${commands}</a:path>`
const geometry = (paths: string, guides = '') =>
  `<p:spPr><a:custGeom><a:avLst/><a:gdLst>${guides}</a:gdLst><a:rect l="0"/><a:pathLst>${paths}</a:pathLst></a:custGeom></p:spPr>`
/**
 * The diagonal of the default path size, so it ends at 1 1 there and at 1 0.5 when the height is
 * 100.
 */
const STROKE = move(0, 0) + line(100, 50)

test('outlines are scaled to the unit box and sorted by fill and stroke', () => {
  // Where both paths lack a size, they share the largest coordinates, 100 and 50, so the point 50,
  // 10 becomes 0.5 0.2. The guide "far" overflows to infinity and is stored as 0.
  for (const [xml, expected] of [
    [geometry(path(move(0, 0) + line(100, 0) + line(100, 50) + line(0, 50) + '<a:close/>')), { path: 'M 0 0 L 1 0 L 1 1 L 0 1 Z' }],
    [
      geometry(path(STROKE) + path(STROKE, 'w="100" h="100" fill="lighten"') + path(STROKE, 'w="100" h="50" fill="none"')),
      { path: 'M 0 0 L 1 1 M 0 0 L 1 0.5', strokePath: 'M 0 0 L 1 1' },
    ],
    [geometry(path(STROKE, 'w="100" h="50" stroke="0"')), { fillPath: 'M 0 0 L 1 1' }],
    [geometry(path(STROKE, 'w="100" h="50" fill="none" stroke="false"')), undefined],
    [geometry(path(move(0, 0)) + path('') + '<a:path w="1" h="1"/>'), undefined],
    // Without a size of its own, the path is measured by the shape, which here has none either.
    [geometry(path(STROKE, '') + path(line(50, 10), '')), { path: 'M 0 0 L 1 1 L 0.5 0.2' }],
    [geometry(path(line(0, 0), '')), { path: 'L 0 0' }],
    // A curve with a point missing is no curve, and an unknown name is 0.
    [
      geometry(path(`${STROKE}<a:cubicBezTo>${pt(1, 1)}${pt(2, 2)}</a:cubicBezTo>${line('constructor', 50)}`)),
      { path: 'M 0 0 L 1 1 L 0 1' },
    ],
    [geometry(path(move('far', 0) + line('w', 0)), '<a:gd name="far" fmla="*/ 1e300 1e300 1"/>'), { path: 'M 0 0 L 0 0' }],
    [geometry(path(line('1e300', 0))), undefined],
    ['<p:spPr><a:custGeom>', undefined],
    ['<p:spPr/>', undefined],
  ] as const)
    expect(parseCustGeom(xml, 0, 0), xml).toEqual(expected)
})

test('arcs become curves of a quarter turn at most, starting at the point reached', () => {
  const arc = (swAng: string, wR = 50) => `<a:arcTo wR="${wR}" hR="50" stAng="0" swAng="${swAng}"/>`
  const curves = (commands: string) => {
    // The closing line keeps the path drawable when the arc adds nothing: a lone move yields no
    // geometry at all, and reading its path would throw.
    const text = parseCustGeom(geometry(path(move(100, 50) + commands + line(0, 0), 'w="100" h="100"')), 0, 0)!.path!
    // A cubic curve has three points; the pattern skips the two control points and keeps the end.
    const ends = [...text.matchAll(/C \S+ \S+ \S+ \S+ (\S+) (\S+)/g)].map(([, x, y]) => [Number(x), Number(y)])
    return ends
  }
  // The arc starts at angle 0 from 100, 50 with radius 50, so its centre is 50, 50. Since y grows
  // downwards, a positive quarter turn ends at the bottom, 0.5 1, and a negative one at the top.
  expect(curves(arc('0'))).toEqual([])
  expect(curves(arc('-5400000'))).toEqual([[0.5, 0]])
  expect(curves(arc('cd4'))).toEqual([[0.5, 1]])
  expect(curves(arc('16200000'))).toEqual([
    [0.5, 1],
    [0, 0.5],
    [0.5, 0],
  ])
  // A sweep beyond a full turn stops after one round: four curves, the last ending where the first
  // began.
  expect(curves(arc('99999999999999'))).toEqual([
    [0.5, 1],
    [0, 0.5],
    [0.5, 0],
    [1, 0.5],
  ])
  // On an ellipse the angles are those of rays from its centre: 45 degrees lie where x equals y.
  const [[x, y]] = curves(arc('2700000', 100)) as [[number, number]]
  // With radii 100 and 50 the centre lies at 0, 50, or 0 and 0.5 in the unit box. The ray at 45
  // degrees therefore has x equal to y less 0.5; taking the angle as the ellipse's parameter would
  // give about 0.71 and 0.85 instead.
  expect(x).toBeCloseTo(y - 0.5)
  // After a close, the arc starts where the subpath did.
  expect(curves(line(0, 0) + '<a:close/>' + arc('cd4'))).toEqual([[0.5, 1]])
})

test('guide formulas', () => {
  // Unknown names count as 0, so "later" adds nothing to 3cd4. "toString" must not be found as an
  // inherited property of the operator table, and division by zero gives 0.
  for (const [fmla, value] of [
    ['val 7', 7],
    ['*/ w 1 4', 50],
    ['*/ 5 5 0', 0],
    ['+- w h 50', 250],
    ['+/ w h 3', 100],
    ['?: 0 1 2', 2],
    ['?: 1 1 2', 1],
    ['abs -3', 3],
    ['min 1 2', 1],
    ['max 1 2', 2],
    ['pin 5 10 20', 10],
    ['pin 30 10 20', 20],
    ['pin 25 10 20', 20],
    ['mod 3 4 0', 5],
    ['sqrt 9', 3],
    ['sqrt -4', 0],
    ['at2 0 1', 5_400_000],
    ['cat2 10 3 4', 6],
    ['sat2 10 3 4', 8],
    ['cos 10 cd2', -10],
    ['sin 10 cd4', 10],
    ['tan 10 cd8', 10],
    ['  val   hd2  ', 50],
    ['+- later 3cd4 0', 16_200_000],
    ['toString 1', 0],
    ['', 0],
  ] as const)
    expect(evalGuides([{ name: 'g', fmla }], 200, 100).get('g'), fmla).toBeCloseTo(value)
  // Guides are evaluated in order in one environment, so the second sees the redefined w, 1, and
  // not the box's 200.
  expect(
    evalGuides(
      [
        { name: 'w', fmla: 'val 1' },
        { name: 'g', fmla: 'val w' },
      ],
      200,
      100,
    ).get('g'),
  ).toBe(1)
})
