// Random operations on a presentation: most are what a user or the assistant might ask for, some are spoiled.

import { buildChartSpaceXml } from '../../main/charts/write'
import { OP_DOCS, copyElementData, type EditOp, type OpName } from '../../main/pptx/edit'
import type { OpenedDeck, Slide, SlideElement } from '../../main/pptx/model'
import { listSlideLayouts } from '../../main/pptx/reader'
import {
  ANIM_EFFECTS,
  ANIM_TRIGGERS,
  TRANSITION_KINDS,
  copySlide,
  elementDurableId,
  getSections,
  isConnectorXml,
  slideDurableId,
} from '../../main/pptx/writer'
import type { Random } from './random'

type Fields = Record<string, unknown>
/**
 * Gives only the fields that belong to the operation itself; `randomOp` adds its name and target.
 * It is called only with a deck that has at least one slide.
 */
type Maker = (random: Random, opened: OpenedDeck, slide: Slide) => Fields

/**
 * Aimed at now and then in place of a slide, to edit what lies in a layout.
 */
const LAYOUT = 'ppt/slideLayouts/slideLayout1.xml'
/**
 * In base64. It also serves as the content of videos, audio and 3D models, where it does not match
 * the extension given with it.
 */
const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC'
/**
 * Wrong types, numbers out of range and texts that do harm where they are not checked: NaN still
 * counts as a number by `typeof`, the one with markup would close an attribute if written
 * unescaped, and "constructor" is found on plain objects without having been put there.
 */
const JUNK = [null, -1, 1.5, 1e300, Number.NaN, '', '"><a:x/>', 'rect', [], {}, [null], true, 'constructor', '\u0000']
/**
 * Characters that XML must escape, an empty text, a line break, letters beyond ASCII and a script
 * that runs from right to left. "Total" and "1" are also what `findReplace` looks for, so it can
 * meet texts set by an earlier operation.
 */
const WORDS = ['Total', 'a "b" <c> & d', '', 'two\nlines', '€ 5', 'שלום', '1']
/**
 * With and without the hash, in both cases of letters, and once with eight digits.
 */
const COLORS = ['#FF0000', '00ff0080', '#123456']

/**
 * The type demands an entry for each operation, so a new one does not compile until it has a maker
 * here.
 */
const MAKERS: Record<OpName, Maker> = {
  deleteElement: () => ({}),
  // The gradient is made even when another fill is picked, so the number of draws does not depend
  // on the choice.
  setFill: random => ({ fill: random.pick<unknown>(['none', ...COLORS, gradient(random)]) }),
  setStroke: random => ({
    stroke: random.pick<unknown>([
      null,
      { color: random.pick(COLORS), widthEmu: 12_700, dash: random.pick(['solid', 'dash']), cap: 'rnd', join: 'miter' },
    ]),
  }),
  setText: random => ({ paragraphs: paragraphs(random) }),
  // Switches just one of the four styles, on or off, and leaves the others out.
  setFont: random => ({
    font: {
      [random.pick(['bold', 'italic', 'underline', 'strike'])]: random.below(2) > 0,
      fontSizePt: 1 + random.below(90),
      color: random.pick(COLORS),
    },
  }),
  setParagraphFormat: random => ({
    format: random.pick<unknown>([
      { align: 'center', rtl: true },
      { bullet: random.pick(['none', 'char', 'number']), indentDelta: random.below(5) - 2 },
      { lineSpacingPct: 120, spaceBeforePt: 6, bulletColor: '#FF0000', bulletSizePct: 80 },
    ]),
  }),
  // The angle runs from -40 to 359, so it is sometimes negative. `resizeTableGrid` is given
  // whatever the element is.
  setTransform: random => ({ box: box(random), rotDeg: random.below(400) - 40, resizeTableGrid: random.below(2) > 0 }),
  // The ends are boxes, so they carry a size besides their point. `start` may be null, left
  // undefined or name an element, which can be the connector itself.
  setConnectorEndpoints: (random, _, slide) => ({
    p1: box(random),
    p2: box(random),
    start: random.pick([null, undefined, { targetId: anyId(random, slide), idx: random.below(5) }]),
  }),
  // Both draws may give the same element, and on an empty slide both are undefined.
  flipElements: (random, _, slide) => ({ els: [anyId(random, slide), anyId(random, slide)], axis: random.pick(['h', 'v']) }),
  setPictureSrcRect: random => ({ srcRect: random.pick([null, { l: 0.1, t: 0.5 }]), box: random.pick([undefined, box(random)]) }),
  // From 0 to 1.1, so the highest value lies just above full opacity.
  setPictureOpacity: random => ({ opacity: random.below(12) / 10 }),
  reorderElement: random => ({ dir: random.pick(['front', 'back', 'forward', 'backward']) }),
  groupElements: (random, _, slide) => ({ els: [anyId(random, slide), anyId(random, slide), anyId(random, slide)] }),
  ungroupElement: () => ({}),
  // The last name is no preset shape of DrawingML.
  setShapeGeometry: random => ({ prst: random.pick(['ellipse', 'roundRect', 'nothing']) }),
  setShapeAdjust: random => ({ adjust: { adj: random.below(50_000) } }),
  setTextAnchor: random => ({ anchor: random.pick(['top', 'middle', 'bottom']) }),
  setTextBodyProps: random => ({
    props: { vert: random.pick(['horz', 'eaVert']), autofit: random.pick(['none', 'shrink', 'resize']), insets: { l: 5 }, wrap: false },
  }),
  setEffects: random => ({
    effects: random.pick<unknown>([
      { shadow: null, glow: null },
      { shadow: { color: '#00000080', blurRad: 5000, dist: 3000, dirDeg: -45, inner: random.below(2) > 0 } },
      { glow: { color: '#FF0000', radius: 1 }, softEdge: 10, reflection: { startA: 0.5 } },
    ]),
  }),
  // The address holds an ampersand and quotes, which must be escaped in an attribute. The index
  // goes up to 2, even if the deck has fewer than three slides.
  setLink: random => ({
    link: random.pick([null, { kind: 'url', url: 'https://a.example/?a=1&b="2"' }, { kind: 'slide', slideIndex: random.below(3) }]),
  }),
  setImageFill: random => ({
    source: random.pick<unknown>([{ bytes: PNG, ext: 'png' }, { mediaPath: 'ppt/media/image1.png' }]),
    tile: true,
  }),
  addElement: random => ({
    kind: random.pick(['textbox', 'rect', 'star5', 'lineArrow', 'lineBent']),
    offset: box(random),
    paragraphs: paragraphs(random),
    fill: random.pick([undefined, '#FF0000']),
  }),
  // The same picture as a data URL, where `replacePicture` gets bare base64 with its extension.
  addPicture: random => ({ bytes: `data:image/png;base64,${PNG}`, offset: box(random), name: random.pick(WORDS) }),
  replacePicture: random => ({ bytes: PNG, ext: 'png', keepSrcRect: random.below(2) > 0 }),
  addTable: random => ({ rows: 1 + random.below(4), cols: 1 + random.below(4), offset: box(random) }),
  // The null is a missing value within the series.
  addChart: random => ({
    kind: random.pick(['bar', 'line', 'pie', 'scatter', 'comboBarLine']),
    categories: ['a', 'b'],
    series: [{ name: random.pick(WORDS), values: [1, null] }],
    offset: box(random),
  }),
  pasteChart: random => ({
    xml: buildChartSpaceXml({ kind: 'line', categories: ['a'], series: [{ name: random.pick(WORDS), values: [1] }] }, 'rId1'),
    offset: box(random),
  }),
  addSmartArt: random => ({ layout: random.pick(['list', 'cycle', 'tree']), items: random.pick([WORDS, []]), offset: box(random) }),
  addMedia: random => ({ kind: random.pick(['video', 'audio']), bytes: PNG, ext: 'mp4', offset: box(random) }),
  addModel3d: random => ({ bytes: PNG, ext: 'glb', offset: box(random) }),
  // Copies up to two elements of the slide, perhaps the same one twice. The `flatMap` drops what
  // an empty slide yields, and the list of items is then empty.
  pasteElements: (random, opened, slide) => {
    const copied = [pickOrNone(random, slide.elements), pickOrNone(random, slide.elements)].flatMap(el => el ?? [])
    return { items: copied.map(el => copyElementData(opened, slide, el)), dx: 10, dy: 10 }
  },
  // Both go up to 3, while `addTable` makes one to four rows and columns, so the cell may lie
  // outside the table.
  setTableCell: random => ({ row: random.below(4), col: random.below(4), paragraphs: paragraphs(random) }),
  tableMerge: random => ({ kind: random.pick(['merge-right', 'merge-down', 'split']), row: random.below(3), col: random.below(3) }),
  tableStructure: random => ({
    kind: random.pick(['insert-row', 'delete-row', 'insert-col', 'delete-col']),
    index: random.below(3),
    before: random.below(2) > 0,
  }),
  // Always less than an inch, which is 914,400 EMU, and possibly 0.
  setTableRowHeight: random => ({ row: random.below(3), hEmu: random.below(900_000) }),
  setTableCellAnchor: random => ({ row: random.below(3), col: random.below(3), anchor: random.pick(['top', 'middle', 'bottom']) }),
  setTableColWidth: random => ({ col: random.below(3), wEmu: random.below(900_000) }),
  setTableStyle: random => ({
    edit: random.pick<unknown>([
      { firstRow: true, rtl: true },
      { shadingColor: '#FF0000', borderPreset: 'all', borderColor: '#000000', cells: [{ row: 0, col: 0 }] },
      { tblPrXml: '<a:tblPr firstRow="1"/>', clearDirectFormatting: true },
    ]),
  }),
  setChart: random => ({
    patch: random.pick<unknown>([
      { title: random.pick(WORDS), legendPos: 't', switchRowCol: true },
      { categories: ['x', 'y'], series: [{ name: 'n', values: [3, 4] }], pointColors: { 0: { 1: '#FF0000' } } },
    ]),
  }),
  deleteSlide: () => ({}),
  duplicateSlide: random => ({ clearText: random.below(2) > 0 }),
  addBlankSlide: () => ({}),
  addSlideWithLayout: (random, opened) => ({ layoutPath: anyLayout(random, opened) }),
  // The copy comes from the same deck. `afterIndex` runs from -2 to 3, so it can lie before the
  // first slide or past the last one.
  pasteSlide: (random, opened) => ({
    afterIndex: random.below(6) - 2,
    bundle: copySlide(opened, random.below(opened.deck.slides.length)),
    png: PNG,
    mode: random.pick([undefined, 'source', 'picture']),
  }),
  insertSlidePptx: (random, opened) => ({
    source: copySlide(opened, random.below(opened.deck.slides.length)),
    at: random.pick([undefined, random.below(4)]),
    replace: random.below(2) > 0,
  }),
  moveSlide: random => ({ to: random.below(6) }),
  setSlideLayout: (random, opened) => ({ layoutPath: random.pick([undefined, anyLayout(random, opened)]) }),
  // The widths of 4:3 and 16:9 slides, with a height that is up to 999 EMU more than usual.
  setSlideSize: random => ({ cx: random.pick([9_144_000, 12_192_000]), cy: 6_858_000 + random.below(1000) }),
  // The fields of all kinds are given together, so each kind also comes with some that belong to
  // others.
  setBackground: random => ({
    kind: random.pick(['solid', 'gradient', 'image', 'reset', 'graphics']),
    color: '#FF0000',
    from: '#FF0000',
    to: '#00FF00',
    angleDeg: random.below(400),
    radial: random.below(2) > 0,
    hidden: random.below(2) > 0,
    source: { bytes: PNG, ext: 'png' },
  }),
  setHidden: random => ({ hidden: random.below(2) > 0 }),
  setTransition: random => ({ kind: random.pick(TRANSITION_KINDS) }),
  // Not a whole number of milliseconds, on purpose of the range: null is the other choice.
  setAdvanceTime: random => ({ ms: random.pick([null, 1500.4]) }),
  // None to three animations; several may be on the same element.
  setAnimations: (random, _, slide) => ({
    items: Array.from({ length: random.below(4) }, () => ({
      sourceId: anyId(random, slide),
      effect: random.pick(ANIM_EFFECTS),
      trigger: random.pick(ANIM_TRIGGERS),
      durationMs: 500,
      delayMs: random.below(100),
    })),
  }),
  findReplace: random => ({ find: random.pick(['e', 'Total', '1']), replace: random.pick(WORDS), firstOnly: random.below(2) > 0 }),
  applyHeaderFooter: random => ({
    settings: { footer: random.pick([...WORDS, null]), slideNum: random.below(2) > 0, date: '1.1.2030', dateAuto: true },
  }),
  setSections: random => ({ sections: random.pick<unknown>([[], [{ id: '', name: 'One', slideIndices: [0] }]]) }),
  addSection: random => ({ atSlideIndex: random.below(4), name: random.pick(WORDS) }),
  // Undefined as long as the deck has no sections; the two operations below share this.
  renameSection: (random, opened) => ({ id: anySection(random, opened), name: random.pick(WORDS) }),
  removeSection: (random, opened) => ({ id: anySection(random, opened) }),
  moveSection: (random, opened) => ({ id: anySection(random, opened), dir: random.pick(['up', 'down']) }),
  setNotes: random => ({ text: random.pick(WORDS) }),
  addComment: random => ({ text: random.pick(WORDS), author: random.pick(['Ana', 'Rui']) }),
  deleteComment: random => ({ authorId: random.below(2), idx: 1 + random.below(3) }),
  applyTheme: random => ({
    name: random.pick(WORDS),
    colors: { lt1: '#FFFFFF', accent1: random.pick(['#FF0000', '#00FF00']) },
    majorFont: 'Arial',
  }),
}

const NAMES = Object.keys(MAKERS) as OpName[]
/**
 * `randomPlace` takes the first entry that names an operation. Charts have their own entry below,
 * so `setChart` must not be among these.
 */
const TABLE_OPS = NAMES.filter(name => OP_DOCS[name].group === 'table' && name !== 'setChart')
/**
 * Operations not named here take any element. Connectors are told by their markup, not by their
 * type.
 */
const MEANT_FOR: [names: readonly OpName[], isMeant: (element: SlideElement) => boolean][] = [
  [TABLE_OPS, ({ type }) => type === 'table'],
  [['setChart'], ({ type }) => type === 'chart'],
  [['setPictureSrcRect', 'setPictureOpacity', 'replacePicture'], ({ type }) => type === 'picture'],
  [['ungroupElement'], ({ type }) => type === 'group'],
  [['setConnectorEndpoints'], ({ anchor }) => isConnectorXml(anchor.originalXml)],
]

/**
 * One to four operations, all made for the deck as it is now. A later one may therefore name an
 * element or slide that an earlier one removes or moves.
 */
export function randomScript(random: Random, opened: OpenedDeck): EditOp[] {
  return Array.from({ length: 1 + random.below(4) }, () => randomOp(random, opened))
}

function randomOp(random: Random, opened: OpenedDeck): EditOp {
  const name = random.pick(NAMES)
  const { slides } = opened.deck
  const place = randomPlace(random, slides, name)
  // Only a deck without slides gives no place. The operation then has no target and no fields.
  if (!place) return { op: name }
  const { slide, element } = place
  // An operation on a group goes to one of its children instead, except for ungrouping. An empty
  // group is itself the target.
  const group = element?.type === 'group' && name !== 'ungroupElement' ? element : undefined
  const child = group && pickOrNone(random, group.children)
  // Slides are named by index or durable id, elements by either of their ids, each drawn apart, so
  // that the forms also come mixed. A child goes by its plain id only.
  const onSlide = {
    slide: random.pick([slides.indexOf(slide), slideDurableId(slide)]),
    el: child?.id ?? random.pick([element?.id, element && elementDurableId(element)]),
  }
  // One target in twelve is the layout, whatever was picked. `absBox` comes only with a child of a
  // group, and the fields of the maker are added last.
  const op: EditOp = {
    op: name,
    target: random.below(12) === 0 ? { part: LAYOUT, el: 'e_2' } : onSlide,
    ...(child && { group: group.id, absBox: box(random) }),
    ...MAKERS[name](random, opened, slide),
  }
  // One operation in six. It comes last, so that the target can be spoiled as well as the fields.
  if (random.below(6) === 0) spoil(random, op)
  return op
}

/** Mostly an element of the kind that the operation is for. */
function randomPlace(random: Random, slides: readonly Slide[], name: OpName): { slide: Slide; element?: SlideElement } | undefined {
  // Without an entry in `MEANT_FOR` there are no places, and any element will do.
  const isMeant = MEANT_FOR.find(([names]) => names.includes(name))?.[1]
  const places = isMeant ? slides.flatMap(slide => slide.elements.filter(isMeant).map(element => ({ slide, element }))) : []
  // One time in eight the operation goes anywhere although a fitting element exists, and so may
  // meet the wrong kind. It also goes anywhere when nothing fits.
  if (places.length > 0 && random.below(8) > 0) return random.pick(places)
  const slide = pickOrNone(random, slides)
  const element = slide && pickOrNone(random, slide.elements)
  return slide && { slide, ...(element && { element }) }
}

/** Puts something else in the place of one value, however deep. */
function spoil(random: Random, record: object): void {
  const fields = record as Fields
  // The name of the operation is kept, so that the spoiled values reach the operation meant.
  // "extra" adds an unknown field and keeps the list from being empty when an object has no keys.
  const name = random.pick(
    Object.keys(fields)
      .filter(key => key !== 'op')
      .concat('extra'),
  )
  const value = fields[name]
  // Goes deeper two times in three and otherwise replaces the whole value. Bytes are replaced
  // whole, as each byte would count as a key. Null needs its own check because its `typeof` is
  // "object".
  if (typeof value === 'object' && value !== null && !ArrayBuffer.isView(value) && random.below(3) > 0) spoil(random, value)
  else fields[name] = random.pick<unknown>(JUNK)
}

/**
 * None to three paragraphs with none to two runs each, so an empty text and an empty paragraph
 * both occur.
 */
function paragraphs(random: Random): unknown[] {
  return Array.from({ length: random.below(4) }, () => ({
    runs: Array.from({ length: random.below(3) }, () => ({
      text: random.pick(WORDS),
      ...random.pick<Fields>([
        {},
        { bold: true, fontSize: 20 },
        { color: '#FF0000', srcRun: 0 },
        { link: { kind: 'url', url: 'https://b.example' } },
      ]),
    })),
    ...random.pick<Fields>([{}, { align: 'center', level: random.below(3) }, { srcPara: 0, bullet: 'char', lineSpacingPct: 90 }]),
  }))
}

/**
 * Either linear, with a negative angle, or along a path. Both ends may get the same color.
 */
function gradient(random: Random): unknown {
  const stops = [0, 1].map(pos => ({ pos, color: random.pick(COLORS) }))
  return random.pick<unknown>([
    { stops, angle: -5_400_000 },
    { stops, path: 'circle', fillTo: { l: 0.2, t: 0.2, r: 0.8, b: 0.8 } },
  ])
}

/**
 * The left edge runs from -500,000 to 8,499,999, so a box may begin outside the slide. Width and
 * height can be 0.
 */
function box(random: Random): unknown {
  return { x: random.below(9_000_000) - 500_000, y: random.below(6_000_000), cx: random.below(5_000_000), cy: random.below(3_000_000) }
}

/**
 * Looks only at the top level of the slide, not into groups.
 */
function anyId(random: Random, { elements }: Slide): string | undefined {
  return pickOrNone(random, elements)?.id
}

function anyLayout(random: Random, { archive }: OpenedDeck): string | undefined {
  return pickOrNone(random, listSlideLayouts(archive))?.path
}

function anySection(random: Random, opened: OpenedDeck): string | undefined {
  return pickOrNone(random, getSections(opened))?.id
}

/**
 * Guards `random.pick` against empty lists, which slides, groups and sections can well be. Callers
 * pass the undefined on or leave the field out.
 */
function pickOrNone<Item>(random: Random, list: readonly Item[]): Item | undefined {
  return list.length > 0 ? random.pick(list) : undefined
}
