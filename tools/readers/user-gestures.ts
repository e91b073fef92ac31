// What a user may do next on a slide, as the operations that the page would send. Each text that is typed holds a word of its own.

import type { DeckState, EditOp, OfferedLayout, ShownSlide, SlideBundle } from '../../main/hosts/slides/channels'
import type { RenderNode } from '../../main/slides/render/channels'
import type { Random } from './random'

/**
 * Gestures only describe a change and carry nothing out, so `deck` and `shown` have to be renewed
 * before the next one. `layouts` must not be empty: a pick from an empty list is undefined, and
 * reading its `path` throws.
 */
export interface Desk {
  random: Random
  deck: DeckState
  /** The slide that the user sees, drawn with one pixel for 9525 EMU. */
  shown: ShownSlide
  layouts: readonly OfferedLayout[]
  /** Copied in other decks, whose slides have other sizes. */
  copied: readonly SlideBundle[]
  /**
   * `figures` takes it off the desk and calls it bare, so it must work without `this`.
   */
  newWord: () => string
}

/**
 * An inch has 914,400 EMU and 96 pixels, hence 9525 to a pixel: a slide 960 pixels wide measures
 * 9,144,000.
 */
const EMU_PER_PX = 9525
const SIZES = [
  [12_192_000, 6_858_000],
  [9_144_000, 6_858_000],
  [9_906_000, 6_858_000],
] as const
/** Other programs show no words in a place for a film. */
const FILM = 'media'
const CHARTS = ['bar', 'barStacked', 'line', 'area', 'pie', 'doughnut', 'radar']

type Gesture = (desk: Desk) => EditOp[]

/** Several times where people do it more often. Nothing comes of one for which the slide has no use. */
const GESTURES: readonly Gesture[] = [
  ...Array<Gesture>(6).fill(type),
  ...Array<Gesture>(4).fill(move),
  ...Array<Gesture>(2).fill(addText),
  ...Array<Gesture>(2).fill(fillCell),
  ...Array<Gesture>(2).fill(pasteSlide),
  ...Array<Gesture>(2).fill(addSlide),
  desk => onText(desk, node => ({ op: 'setFont', ...at(desk, node), font: { bold: true, fontSizePt: 10 + desk.random.below(20) } })),
  desk => onText(desk, node => ({ op: 'setParagraphFormat', ...at(desk, node), format: { bullet: 'number', align: 'center' } })),
  group,
  desk =>
    on(
      desk,
      ({ type: kind }) => kind === 'group',
      node => ({ op: 'ungroupElement', ...at(desk, node) }),
    ),
  desk =>
    on(desk, canTurn, node => ({
      op: 'flipElements',
      target: { slide: desk.shown.id },
      els: [nameOf(node)],
      axis: desk.random.pick(['h', 'v']),
    })),
  desk =>
    on(
      desk,
      () => true,
      node => ({ op: 'reorderElement', ...at(desk, node), dir: desk.random.pick(['front', 'back']) }),
    ),
  desk => [{ op: 'setSlideLayout', target: { slide: desk.shown.id }, layoutPath: desk.random.pick(desk.layouts).path }],
  desk => [{ op: 'duplicateSlide', target: { slide: desk.shown.id } }],
  desk => [{ op: 'moveSlide', target: { slide: desk.shown.id }, to: desk.random.below(desk.deck.slides.length) }],
  desk => (desk.deck.slides.length > 3 ? [{ op: 'deleteSlide', target: { slide: desk.shown.id } }] : []),
  desk => [{ op: 'addTable', target: { slide: desk.shown.id }, rows: 2, cols: 3, offset: place(desk, 0.5, 0.2) }],
  changeTable,
  desk => [
    { op: 'addChart', target: { slide: desk.shown.id }, kind: desk.random.pick(CHARTS), ...figures(desk), offset: place(desk, 0.5, 0.5) },
  ],
  desk =>
    on(
      desk,
      ({ type: kind }) => kind === 'chart',
      node => ({ op: 'setChart', ...at(desk, node), patch: figures(desk) }),
    ),
  connect,
  desk => [{ op: 'setNotes', target: { slide: desk.shown.id }, text: desk.newWord() }],
  desk => {
    const [cx, cy] = desk.random.pick(SIZES)
    return cx === desk.deck.size.cx && cy === desk.deck.size.cy ? [] : [{ op: 'setSlideSize', cx, cy }]
  },
]

/**
 * The list has 35 entries, 6 of them for typing, which therefore comes up in about 17 of 100
 * draws. The answer may be empty. The same seed on the same desk repeats the gesture, as long as
 * `newWord` repeats its words too.
 */
export function randomGesture(desk: Desk): EditOp[] {
  return desk.random.pick(GESTURES)(desk)
}

function type(desk: Desk): EditOp[] {
  return onText(desk, node => {
    // One or two lines. Both name paragraph 0 and run 0 as their source, however many the node
    // has.
    const lines = Array.from({ length: 1 + desk.random.below(2) }, () => ({
      srcPara: 0,
      runs: [{ text: `${desk.newWord()} of the claim`, srcRun: 0 }],
    }))
    return { op: 'setText', ...at(desk, node), paragraphs: lines }
  })
}

function addText(desk: Desk): EditOp[] {
  const paragraphs = [{ runs: [{ text: desk.newWord(), fontSize: 18 }] }]
  const kind = desk.random.pick(['textbox', 'rect', 'ellipse', 'rightArrow'])
  return [{ op: 'addElement', target: { slide: desk.shown.id }, kind, offset: place(desk, 0.25, 0.12), paragraphs }]
}

function move(desk: Desk): EditOp[] {
  return on(desk, canTurn, node => {
    const { w, h } = node.box
    const { widthPx, heightPx } = desk.shown.slide
    // The position is drawn from the room that the present size leaves: on 960 pixels, a node 200
    // wide gets an x from 0 to 759. The width changes only after that, so at 1.2 times it may
    // reach past the right edge. `Math.max` keeps the limit from being 0, whose remainder is NaN;
    // a node as wide as the slide lands at 0.
    const box = {
      x: emu(desk.random.below(Math.max(1, widthPx - w))),
      y: emu(desk.random.below(Math.max(1, heightPx - h))),
      cx: emu(w * desk.random.pick([1, 1, 0.8, 1.2])),
      cy: emu(h),
    }
    return { op: 'setTransform', ...at(desk, node), box, rotDeg: desk.random.pick([node.box.rotationDeg, 0, 15, 90]) }
  })
}

function group(desk: Desk): EditOp[] {
  const nodes = own(desk).filter(node => ['text', 'shape', 'picture'].includes(node.type) && !('placeholder' in node && node.placeholder))
  return nodes.length < 2 ? [] : [{ op: 'groupElements', target: { slide: desk.shown.id }, els: nodes.slice(0, 3).map(nameOf) }]
}

function addSlide(desk: Desk): EditOp[] {
  return [{ op: 'addSlideWithLayout', target: { slide: desk.shown.id }, layoutPath: desk.random.pick(desk.layouts).path }]
}

function pasteSlide(desk: Desk): EditOp[] {
  // The index is -1 when the deck doesn't list the slide in view, so `deck` and `shown` must
  // belong together.
  const afterIndex = desk.deck.slides.findIndex(({ id }) => id === desk.shown.id)
  return [{ op: 'pasteSlide', afterIndex, bundle: desk.random.pick(desk.copied), mode: desk.random.pick(['deck', 'source']) }]
}

function fillCell(desk: Desk): EditOp[] {
  return on(
    desk,
    ({ type: kind }) => kind === 'table',
    node => {
      // Only tables get this far; asking again is for the type checker. The table needs at least
      // one cell, or there is no `row` to take out of the pick.
      const { row, col } = desk.random.pick(node.type === 'table' ? node.cells : [])
      return { op: 'setTableCell', ...at(desk, node), row, col, paragraphs: [{ runs: [{ text: desk.newWord() }] }] }
    },
  )
}

function changeTable(desk: Desk): EditOp[] {
  // Drawn before the nodes are filtered, because the filter depends on it: a row is deleted only
  // where some cell stands below row 0, so that the table isn't left without rows.
  const kind = desk.random.pick(['insert-row', 'insert-col', 'delete-row'])
  return on(
    desk,
    node => node.type === 'table' && (kind !== 'delete-row' || node.cells.some(({ row }) => row > 0)),
    node => ({
      op: 'tableStructure',
      ...at(desk, node),
      kind,
      index: 0,
    }),
  )
}

/**
 * Takes two turns on a slide without a line: the first adds a bent one, and a later one ties it to
 * the first and the last shape. Lines can be of type shape too, so they are kept out of what is
 * tied.
 */
function connect(desk: Desk): EditOp[] {
  const shapes = own(desk).filter(node => node.type === 'shape' && !node.line)
  const line = own(desk).find(node => 'line' in node && node.line)
  if (shapes.length < 2) return []
  if (!line) return [{ op: 'addElement', target: { slide: desk.shown.id }, kind: 'lineBent', offset: place(desk, 0.2, 0.2) }]
  const [start, end] = [shapes[0]!, shapes.at(-1)!].map(node => ({ targetId: nameOf(node), idx: desk.random.below(4) }))
  const [p1, p2] = [shapes[0]!, shapes.at(-1)!].map(({ box }) => ({ x: emu(box.centerX), y: emu(box.centerY) }))
  return [{ op: 'setConnectorEndpoints', ...at(desk, line), p1, p2, start, end }]
}

/**
 * Without a fitting node, `make` isn't called and no random number is drawn, so the numbers that
 * later gestures get depend on what the slide holds.
 */
function on(desk: Desk, isMeant: (node: RenderNode) => boolean, make: (node: RenderNode) => EditOp): EditOp[] {
  const nodes = own(desk).filter(isMeant)
  return nodes.length === 0 ? [] : [make(desk.random.pick(nodes))]
}

function onText(desk: Desk, make: (node: RenderNode) => EditOp): EditOp[] {
  return on(desk, node => (node.type === 'shape' || node.type === 'text') && !node.line && node.placeholder !== FILM, make)
}

/**
 * Decides which nodes a gesture may touch. `group` and `connect` use it directly and the others
 * through `on`, so a kind shut out here is out of reach for all of them.
 */
function own({ shown }: Desk): RenderNode[] {
  return shown.slide.nodes.filter(node => !node.decoration && !node.background && node.type !== 'placeholder-chip')
}

/**
 * Shared by moving and flipping, since `move` sets an angle along with the box. Tables and charts
 * are thus not moved either.
 */
function canTurn({ type: kind }: RenderNode): boolean {
  return kind !== 'table' && kind !== 'chart'
}

function at({ shown }: Desk, node: RenderNode): Pick<EditOp, 'target'> {
  return { target: { slide: shown.id, el: nameOf(node) } }
}

function nameOf({ durableId, sourceId }: RenderNode): string {
  return durableId ?? sourceId
}

/** Somewhere on the slide, as large as these shares of it. */
function place({ random, shown: { slide } }: Desk, width: number, height: number): unknown {
  // Both shares must lie below 1, or no room is left to draw from. On 960 by 720 pixels, 0.25 and
  // 0.12 give a box of 240 by 86.4, with x below 720 and y below 633.6, so it stays inside the
  // slide.
  const [cx, cy] = [slide.widthPx * width, slide.heightPx * height]
  return { x: emu(random.below(slide.widthPx - cx)), y: emu(random.below(slide.heightPx - cy)), cx: emu(cx), cy: emu(cy) }
}

function figures({ newWord, random }: Desk) {
  return { categories: [newWord(), newWord()], series: [{ name: newWord(), values: [1 + random.below(9), 2] }] }
}

function emu(px: number): number {
  return Math.round(px * EMU_PER_PX)
}
