/*
 * Checks the arithmetic behind dragging, turning, snapping, cropping and hit testing, and which
 * elements an edit of a selection reaches. Plain objects cast to the types of slides, editors and
 * desks are enough, since the functions are called directly and nothing is painted. Where edits
 * are the result, a fake `edit` collects the operations and the test compares them. Expected
 * numbers are mostly in slide pixels; boxes that go into an edit are in EMU, 9525 to a pixel here.
 */
import { expect, test } from 'vitest'
import type { PictureNode, RenderSlide, TableNode } from '../../../main/slides/render/channels'
import type { EditOp, ShownSlide } from '../../../main/hosts/slides/channels'
import type { DeckEditor } from '../deck/deck-editor'
import { boxOnSlide, findNode, targetOf } from '../deck/nodes'
import { turned } from '../deck/places'
import { placingOps } from '../deck/scripts'
import { editSelectedTexts, restyleSelected } from '../deck/selected'
import { createCanvasState, type SlidesDesk } from '../desk/desk'
import { applyCrop, startCrop } from './cropping'
import { groupTransform, inGroup, nodeAt } from './frames'
import { resized, rotationTo, type Handle } from './handles'
import { adjustBy, handlePoints } from './shape-handles'
import { snap } from '../deck/snapping'

/**
 * Twice as wide as high, with its centre at 200, 150. Two tests below have a `box` of their own
 * that hides this one.
 */
const box = { x: 100, y: 100, w: 200, h: 100 }

// The upright case: turned by 90 degrees around 200, 150 the box covers y 50 to 250. Pulling its
// lower end down by 40 makes it 240 long with its top still at 50, so the centre moves to 200, 170
// and the unturned box begins at 80, 120.
test('a dragged handle leaves the side across from it in its place, in turned boxes too', () => {
  for (const [rotation, handle, by, keepsShape, expected] of [
    [0, { x: 1, y: 1 }, { x: 50, y: 20 }, false, { x: 100, y: 100, w: 250, h: 120 }],
    [0, { x: -1, y: 0 }, { x: 50, y: 20 }, false, { x: 150, y: 100, w: 150, h: 100 }],
    [0, { x: 1, y: 1 }, { x: 100, y: 0 }, true, { x: 100, y: 100, w: 300, h: 150 }],
    // Standing upright, its right end is below.
    [90, { x: 1, y: 0 }, { x: 0, y: 40 }, false, { x: 80, y: 120, w: 240, h: 100 }],
  ] as const) {
    const { x, y, w, h } = resized(box, rotation, handle as Handle, by, keepsShape)
    // The values are compared by position, so each expected box has to list x, y, w, h in this
    // order.
    expect([x, y, w, h].map(Math.round)).toEqual(Object.values(expected))
  }
})

// The chart covers x 50 to 150 and lies between the pictures in the order of painting. At 70 the
// picture behind is the painted hit, but the chart's box is above it and wins; at 120 the hit is
// itself above the chart and stays.
test('a press between the columns of a chart is for the chart, not for the picture behind it', () => {
  const at = (x: number) => ({ x, y: 0, w: 100, h: 100, rotationDeg: 0 })
  const slide = {
    nodes: [
      { type: 'picture', id: 'behind', box: at(0) },
      { type: 'chart', id: 'chart', box: at(50) },
      { type: 'picture', id: 'before', box: at(100) },
    ],
  } as RenderSlide
  // Has just what the search for a node's id asks of an element; the missing parent ends the way
  // up.
  const painted = (id: string): Element => ({ closest: () => ({ getAttribute: () => id, parentElement: null }) }) as unknown as Element
  for (const [x, hit, expected] of [
    [20, 'behind', 'behind'],
    [70, 'behind', 'chart'],
    [120, 'before', 'before'],
  ] as const) {
    expect(nodeAt(slide, [painted(hit)], { x, y: 50 }, 6)?.id).toBe(expected)
  }
})

test('an element in a group of a group is framed and moved where it is seen', () => {
  const at = (x: number, y: number, w: number, h: number, rotationDeg = 0) => ({ x, y, w, h, rotationDeg, flipH: false, flipV: false })
  const leaf = { type: 'text', sourceId: 'leaf', box: at(10, 20, 30, 40) }
  const inner = { type: 'group', sourceId: 'inner', box: at(100, 0, 60, 60, 180), children: [leaf] }
  const outer = { type: 'group', sourceId: 'outer', box: at(500, 300, 200, 60, 90), children: [inner] }
  const found = findNode({ nodes: [outer] } as unknown as RenderSlide, 'leaf')!
  expect(targetOf('s_1', found)).toEqual({ target: { slide: 's_1', el: 'leaf' }, group: 'outer' })
  // Only the offsets are added up, 500 + 100 + 10 and 300 + 0 + 20. The turns of the groups are
  // left to `groupTransform`.
  expect(boxOnSlide(found)).toEqual({ x: 610, y: 320, w: 30, h: 40 })
  const turns = [...groupTransform(found)!.matchAll(/translate\((\d+) (\d+)\) rotate\((\d+)\)/g)].map(([, ...numbers]) =>
    numbers.map(Number),
  )
  // The outer group comes first, each turn around the centre of its group on the unturned slide:
  // 500 + 200 / 2 for the outer one, 500 + 100 + 60 / 2 for the inner one.
  expect(turns).toEqual([
    [600, 330, 90],
    [630, 330, 180],
  ])
  const { x, y } = inGroup({ x: 0, y: 10 }, found)
  // Undoes 90 + 180 degrees, so a movement down becomes one to the left. Rounding leaves a
  // negative zero, which `toEqual` tells from zero.
  expect([x, y].map(Math.round)).toEqual([-10, -0])
})

// Elements without text get no operation, and those in the inner group name the outermost group
// too. Each call makes a single edit for all texts.
test('a selected group is written in as its texts are', async () => {
  const text = { lines: [{ runs: [{ text: 'Silva' }] }] }
  const of = (sourceId: string, more: object) => ({ type: 'shape', sourceId, box, ...more })
  const inner = of('inner', { type: 'group', children: [of('b', { text })] })
  const nodes = [of('outer', { type: 'group', children: [of('a', { text }), of('empty', {}), inner] })]
  const edits: EditOp[][] = []
  const editor = {
    shown: { id: 's_1', slide: { nodes, widthPx: 1280 } },
    selection: [{ node: nodes[0] }],
    snapshot: { deck: { size: { cx: 1280 } } },
    edit: async (ops: EditOp[]) => void edits.push(ops),
  } as unknown as DeckEditor
  await restyleSelected(editor, { kind: 'style', style: { bold: true } })
  await editSelectedTexts(editor, { op: 'setParagraphFormat', format: { align: 'left' } })
  const places = ['a', 'b'].map(el => ({ target: { slide: 's_1', el }, group: 'outer' }))
  expect(edits.map(ops => ops.map(({ target, group }) => ({ target, group })))).toEqual([places, places])
})

// Angles count clockwise from straight up. 0.6 and 268 degrees are near enough to a right angle to
// be held, 116.6 is only rounded; with the last argument true, 48 becomes 45.
test('turning holds on to right angles', () => {
  const centre = { x: 0, y: 0 }
  expect([rotationTo(centre, { x: 1, y: -100 }, false), rotationTo(centre, { x: 100, y: 50 }, false)]).toEqual([0, 117])
  expect([rotationTo(centre, { x: -100, y: 3 }, false), rotationTo(centre, { x: 100, y: -90 }, true)]).toEqual([270, 45])
})

// The neighbours are 30 apart, so an equal gap puts the third box at 230 + 30 = 260, 3 further
// than 257. That counts only beside them: at y 300 nothing holds it. At y 9 its lower edge, 29,
// goes to their centre at 25.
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

test('the handle of a shape goes where it is dragged, in mirrored and turned shapes too', () => {
  for (const presetGeometry of ['roundRect', 'triangle', 'chevron', 'rightArrow', 'downArrow', 'star5', 'can', 'wedgeRectCallout']) {
    for (const place of [
      { rotationDeg: 0, flipH: false, flipV: false },
      { rotationDeg: 90, flipH: true, flipV: true },
    ]) {
      const node = { presetGeometry, box: { x: 0, y: 0, w: 200, h: 100, centerX: 100, centerY: 50, ...place } }
      for (const [index, start] of handlePoints(node).entries()) {
        // The drag is given as seen on the slide, so it is turned along with the shape. The handle
        // points are compared unturned, where it is 5 by 5 again.
        const adjust = adjustBy(node, index, turned({ x: 5, y: 5 }, place.rotationDeg))
        const there = handlePoints({ ...node, adjust })[index]!
        // Most move in one direction only.
        const moved = new Set([there.x - start.x, there.y - start.y].map(Math.round))
        // The shape and its place are in the array only so that a failure names them.
        expect([presetGeometry, place, ...moved]).toContain(5)
        expect([0, 5]).toEqual(expect.arrayContaining([...moved]))
      }
    }
  }
})

test('the rows of a table grow with its box, and stay when it is only moved', () => {
  const box = { x: 0, y: 0, w: 200, h: 100, centerX: 100, centerY: 50, rotationDeg: 0, flipH: false, flipV: false }
  const found = { node: { type: 'table', sourceId: 't', box } as TableNode }
  // Makes a slide pixel 9525 EMU, as the shown slide is 1280 pixels wide.
  const editor = { snapshot: { deck: { size: { cx: 1280 * 9525, cy: 720 * 9525 } } } } as DeckEditor
  const shown = { id: 's', slide: { widthPx: 1280 } } as ShownSlide
  const grows = [{ x: 10 }, { h: 120 }].map(
    change => placingOps(editor, shown, [{ found, box: { ...box, ...change } }])[0]!.resizeTableGrid,
  )
  expect(grows).toEqual([undefined, true])
})

// The file's left half is cut off and, mirrored, would lie to the right, so the whole picture
// covers x 100 to 300. The new frame, 120 to 220, leaves out 20 of 200 on the seen left, which is
// the file's right (0.1), and 80 on the seen right, the file's left (0.4). Half of the height goes
// at the bottom.
test('a picture is cut where it is seen, also a mirrored one that was cut before', async () => {
  const edits: EditOp[] = []
  const box = { x: 100, y: 100, w: 100, h: 100, centerX: 150, centerY: 150, rotationDeg: 0, flipH: true, flipV: false }
  // The right half of the file's picture, which stands on the left.
  const node = { type: 'picture', id: 'p', sourceId: 'p', dataUrl: 'a', box, srcRect: { l: 0.5, t: 0, r: 0, b: 0 } } as PictureNode
  const shown = { id: 's', version: 1, slide: { nodes: [node], widthPx: 1280, heightPx: 720, scale: 1 } }
  const canvas = createCanvasState()
  const snapshot = { slideId: 's', drawings: new Map([['s', shown]]) }
  // Its first edit has given the picture a name while it was being cut.
  const slides = { nameNow: (name: string) => (name === 'p' ? 'e_1' : name) }
  const editor = { snapshot, shown, slides, edit: async (ops: EditOp[]) => void edits.push(...ops) }
  const desk = { canvas, editor } as unknown as SlidesDesk
  startCrop(desk, node)
  const { crop } = canvas.snapshot
  expect(crop!.whole).toEqual({ x: 100, y: 100, w: 200, h: 100 })
  canvas.change({ crop: { ...crop!, frame: { x: 120, y: 100, w: 100, h: 50 } } })
  // The crop was begun under the old name and has to find its picture under the new one.
  node.durableId = 'e_1'
  await applyCrop(desk)
  const [{ srcRect, box: placed }] = edits as [EditOp]
  expect([srcRect, placed]).toEqual([
    { l: 0.4, t: 0, r: 0.1, b: 0.5 },
    { x: 120 * 9525, y: 100 * 9525, cx: 100 * 9525, cy: 50 * 9525 },
  ])
})
