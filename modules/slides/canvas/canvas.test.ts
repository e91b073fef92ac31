import { expect, test } from 'vitest'
import { resized, rotationTo, type Handle } from './handles'
import { snap } from './snapping'

const box = { x: 100, y: 100, w: 200, h: 100 }

test('a dragged handle leaves the side across from it in its place, in turned boxes too', () => {
  for (const [rotation, handle, by, keepsShape, expected] of [
    [0, { x: 1, y: 1 }, { x: 50, y: 20 }, false, { x: 100, y: 100, w: 250, h: 120 }],
    [0, { x: -1, y: 0 }, { x: 50, y: 20 }, false, { x: 150, y: 100, w: 150, h: 100 }],
    [0, { x: 1, y: 1 }, { x: 100, y: 0 }, true, { x: 100, y: 100, w: 300, h: 150 }],
    // Standing upright, its right end is below.
    [90, { x: 1, y: 0 }, { x: 0, y: 40 }, false, { x: 80, y: 120, w: 240, h: 100 }],
  ] as const) {
    const { x, y, w, h } = resized(box, rotation, handle as Handle, by, keepsShape)
    expect([x, y, w, h].map(Math.round)).toEqual(Object.values(expected))
  }
})

test('turning holds on to right angles', () => {
  const centre = { x: 0, y: 0 }
  expect([rotationTo(centre, { x: 1, y: -100 }, false), rotationTo(centre, { x: 100, y: 50 }, false)]).toEqual([0, 117])
  expect([rotationTo(centre, { x: -100, y: 3 }, false), rotationTo(centre, { x: 100, y: -90 }, true)]).toEqual([270, 45])
})

test('edges, centres and equal gaps hold a moved element, and nothing that is further away', () => {
  const left = { x: 0, y: 0, w: 100, h: 50 }
  const middle = { x: 130, y: 0, w: 100, h: 50 }
  expect(snap({ x: 4, y: 200, w: 60, h: 50 }, [left], 6)).toEqual({
    by: { x: -4, y: 0 },
    guides: [{ from: { x: 0, y: 0 }, to: { x: 0, y: 250 } }],
  })
  expect(snap({ x: 257, y: 300, w: 60, h: 50 }, [left, middle], 6).by).toEqual({ x: 0, y: 0 })
  expect(snap({ x: 257, y: 9, w: 60, h: 20 }, [left, middle], 6).by).toEqual({ x: 3, y: -4 })
})
