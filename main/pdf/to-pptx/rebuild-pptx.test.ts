/*
 * Runs the rebuilding of presentations from end to end and checks what a reader of the finished
 * file finds. Most tests draw a small PDF with the fakes, have it analysed, rebuild it and open
 * the result again; the last two build the pages by hand, to set sizes and flags that matter to
 * them. Elements are turned into short strings or tuples, whose order is the paint order on the
 * slide. Positions in the drawings count upward from the lower edge, those in the results downward
 * from the upper one.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../test/fakes/deck-problems'
import { lines, rule, text } from '../../../test/fakes/pdf'
import { analysed } from '../../../test/fakes/pdf-layout'
import { EMU_PER_PT } from '../../office-graphics/geometry'
import { openPptx, type Deck, type SlideElement } from '../../pptx'
import type { TextBody } from '../../pptx/model'
import type { IrDocument, IrPage } from '../layout'
import { rebuildPptx } from '.'

/**
 * Answers alike on every machine: each family is there, and none tells its widths.
 */
const fonts = { isFamilyInstalled: () => true, advanceWidths: () => null }

/**
 * Each deck is checked for problems before it is read, so every test also covers the validity of
 * the file.
 */
async function rebuilt(document: IrDocument): Promise<Deck> {
  const { bytes } = await rebuildPptx(document, { fonts })
  expect(await deckProblems(bytes)).toEqual([])
  return (await openPptx(bytes)).deck
}

/** Raised text stands in "^()". */
function textOf({ paragraphs }: TextBody): string {
  // Paragraphs are joined with "¶", so an expected string also tells where one ends.
  return paragraphs.map(({ runs }) => runs.map(run => (run.baseline ? `^(${run.text})` : run.text)).join('')).join('¶')
}

/**
 * Elements without words are shown by their type alone.
 */
function shown(element: SlideElement): string {
  if (element.type === 'table') return element.rows.map(row => row.map(cell => textOf(cell.text!)).join(' | ')).join('; ')
  return element.type === 'text' ? textOf(element.text!) : element.type
}

test('texts, tables and notes stand at their places, in words that can be edited', async () => {
  // Three lines across and three down enclose two rows of two cells.
  const grid = [600, 580, 560].map(y => rule(50, y, 250, y)).concat([50, 150, 250].map(x => rule(x, 560, x, 600)))
  const cells = [text(55, 586, 'Rent'), text(155, 586, '900'), text(55, 566, 'Deposit'), text(155, 566, '1800')]
  // A short line with smaller text below it makes the note. Its mark is smaller still and stands 4
  // points higher than its words.
  const note = rule(50, 100, 200, 100) + text(50, 90, '1', 5) + text(54, 86, 'Without heating.', 8)
  const words = lines(50, 700, ['The tenant pays the rent on the first day of the', 'month.']) + text(79, 692, '1', 5)
  const { slides } = await rebuilt(await analysed([words + cells.join('') + grid.join('') + note, text(50, 700, 'Annex')]))
  // The shape after the table is painted along with the blocks; the rules of the page would come
  // before the first text. The mark of the note is plain text, while the reference to it is
  // raised.
  expect(slides.map(slide => slide.elements.map(shown))).toEqual([
    ['The tenant pays the rent on the first day of the month.^(1)', 'Rent | 900; Deposit | 1800', 'shape', '1 Without heating.'],
    ['Annex'],
  ])
  // With -1 digits, the comparison allows a difference of less than 5 points.
  const { x, y } = slides[0]!.elements[0]!.transform.offset
  expect(x / EMU_PER_PT).toBeCloseTo(50, -1)
  // The first baseline lies 100 points below the top, and letters are about 10 points high.
  expect(y / EMU_PER_PT).toBeGreaterThan(86)
  expect(y / EMU_PER_PT).toBeLessThan(93)
})

test('paragraphs that belong together share a text box, with real bullets and numbers', async () => {
  // "2.1" stands between items that do count, to show that it keeps its label as text and does not
  // part them.
  const items = [
    ['1.', 'Rent'],
    ['2.', 'Deposit'],
    ['2.1', 'In cash'],
    ['3.', 'Heating'],
  ]
  const list = items.map(([label, words], index) => text(50, 600 - index * 14, label!) + text(70, 600 - index * 14, words!)).join('')
  const bullets = ['Keys', 'Lamps'].map((words, index) => text(50, 500 - index * 14, '\x95') + text(62, 500 - index * 14, words)).join('')
  // The two words stand in panels of their own, 40 points apart. Each must get its own box, since
  // a shared one would reach across the gap.
  const panels = '0.9 g 40 340 200 30 re f 40 300 200 30 re f 0 g ' + text(50, 350, 'One') + text(50, 334 - 24, 'Two')
  const { slides } = await rebuilt(await analysed([list + bullets + panels], { areSlides: true }))
  const boxes = slides[0]!.elements.flatMap(element => (element.type === 'text' ? [element.text!.paragraphs] : []))
  // Before the colon stands the kind of number or the sign of the bullet, and nothing where the
  // mark is text.
  expect(
    boxes.map(paragraphs =>
      paragraphs.map(({ bullet, runs }) => `${bullet?.numType ?? bullet?.char ?? ''}: ${runs.map(run => run.text).join('')}`),
    ),
  ).toEqual([
    ['arabicPeriod: Rent', 'arabicPeriod: Deposit', ': 2.1\tIn cash', 'arabicPeriod: Heating'],
    ['•: Keys', '•: Lamps'],
    [': One'],
    [': Two'],
  ])
})

test('bullets keep their colour and size, and text further out than its bullet is no item', async () => {
  // A red mark of 5 points beside black words twice its size, hence the 50 percent below.
  const item = (y: number, words: string): string => `1 0 0 rg ${text(60, y, '\x95', 5)}0 g ${text(72, y, words)}`
  // "Total" begins at 50, left of the marks at 60. It shares the box with the items but must not
  // become one.
  const { slides } = await rebuilt(await analysed([item(600, 'Keys') + item(586, 'Lamps') + text(50, 572, 'Total')], { areSlides: true }))
  const [paragraphs = []] = slides[0]!.elements.flatMap(element => (element.type === 'text' ? [element.text!.paragraphs] : []))
  expect(paragraphs.map(({ bullet }) => [bullet?.color, bullet?.sizePct])).toEqual([
    ['#FF0000', 50],
    ['#FF0000', 50],
    [undefined, undefined],
  ])
})

test('page numbers of the contents stand below each other', async () => {
  const entry = (y: number, title: string, page: string): string => text(50, y, `${title} ${'.'.repeat(80)} ${page}`)
  const { slides } = await rebuilt(await analysed([entry(600, 'Rent', '3') + entry(580, 'Deposit', '12')], { areSlides: true }))
  // The dots are counted anew from the room on the line, so their number may differ from the 80
  // drawn. The tab before the page number is what aligns 3 with 12.
  expect(slides[0]!.elements.map(shown)).toEqual([expect.stringMatching(/^Rent\.{70,}\t3¶Deposit\.{70,}\t12$/)])
})

test('shapes keep their kind, their gradient and their text', async () => {
  const polygon = (points: readonly (readonly [number, number])[]): string =>
    `${points.map(([x, y], at) => `${x} ${y} ${at === 0 ? 'm' : 'l'}`).join(' ')} h `
  // In a box of 100 by 100 the slanted sides take 25 at each end, the quarter that the named
  // hexagon has.
  const hexagon = polygon([
    [50, 550],
    [75, 600],
    [125, 600],
    [150, 550],
    [125, 500],
    [75, 500],
  ])
  // Eight corners, which no named kind has, so the shape must come out as a free one.
  const star = polygon([
    [250, 600],
    [260, 560],
    [300, 550],
    [260, 540],
    [250, 500],
    [240, 540],
    [200, 550],
    [240, 560],
  ])
  // Five areas with the same lower edge, from 100 down to 20 high and from black to red. Each
  // covers the lower part of the one before, which leaves bands of 20 points that stand for a
  // gradient.
  const steps = [0, 20, 40, 60, 80].map((below, at) => `${at / 4} 0 0 rg 50 300 100 ${100 - below} re f `).join('')
  // The triangle is only a clip around the bands, so its outline has to be found from that.
  const triangle = `q ${polygon([
    [100, 400],
    [150, 300],
    [50, 300],
  ])}W n ${steps}Q `
  const words = text(80, 546, 'Buyer') + text(235, 546, 'Bank')
  const { slides } = await rebuilt(
    await analysed([`0 0 1 rg ${hexagon}f 0 g 2 w ${hexagon}S 0 1 0 rg ${star}f ${triangle}0 g ${words}`], { areSlides: true }),
  )
  const shapes = slides[0]!.elements.flatMap(element =>
    element.type === 'shape' ? [[element.presetGeometry, element.fill?.type, element.stroke !== undefined]] : [],
  )
  // The hexagon is filled and stroked by two separate paths, yet one shape with both is expected.
  expect(shapes).toEqual([
    ['hexagon', 'solid', true],
    [undefined, 'solid', false],
    ['triangle', 'gradient', false],
  ])
  expect(slides[0]!.elements.flatMap(element => (element.type === 'text' ? shown(element) : []))).toEqual(['Buyer', 'Bank'])
})

test('lines and frames stay where they are, also where frames overlap', async () => {
  // The second frame starts within the first, so their sides cross and must not be mixed up.
  const frame = (x: number, y: number): string => `${x} ${y} 120 60 re S `
  const { slides } = await rebuilt(
    await analysed(
      [`${frame(100, 500)}${frame(160, 530)}${rule(50, 300, 400, 300)}${rule(300, 100, 300, 200)}${text(110, 510, 'Buyer')}`],
      {
        areSlides: true,
      },
    ),
  )
  const places = slides[0]!.elements.map(element => {
    const { x, y, cx, cy } = element.transform.offset
    return `${shown(element)} ${[x, y, cx, cy].map(emu => Math.round(emu / EMU_PER_PT)).join(' ')}`
  })
  // The page is 800 high: a frame from 500 to 560 has its top at 800 - 560 = 240. Lines have no
  // extent across, and the text box is a line pitch of 12 high for letters of 10.
  expect(places).toEqual([
    'shape 100 240 120 60',
    'shape 160 210 120 60',
    'shape 50 500 350 0',
    'shape 300 600 0 100',
    'Buyer 111 280 29 12',
  ])
})

/**
 * An empty page that counts as readable, unless `more` says otherwise.
 */
const page = (widthPt: number, heightPt: number, more: Partial<IrPage> = {}): IrPage => ({
  index: 0,
  widthPt,
  heightPt,
  blocks: [],
  scanned: false,
  degraded: false,
  ...more,
})
const documentOf = (...irPages: IrPage[]): IrDocument => ({ irPages, warnings: [], pageResults: [], furnitureHf: [] })

test('slides have the size of the first page, within what presentations can have', async () => {
  // A document without pages still gives one slide of the usual size. The label grows until its
  // height is 72, by 72 / 57, which makes 142 into 179.4. The plan shrinks by 4032 / 4320, and its
  // height with it to 2688.
  for (const [pages, width, height] of [
    [[page(595, 842)], 595, 842],
    [[], 720, 540],
    // A label of 50 by 20 millimetres, and a plan five feet wide.
    [[page(142, 57)], 179.4, 72],
    [[page(4320, 2880)], 4032, 2688],
  ] as const) {
    const { size, slides } = await rebuilt(documentOf(...pages))
    expect([size.cx / EMU_PER_PT, size.cy / EMU_PER_PT].map(length => Math.round(length * 10) / 10)).toEqual([width, height])
    expect(slides).toHaveLength(Math.max(1, pages.length))
  }
})

test('a page of another shape is fitted into its slide, and a page that could not be read is a picture', async () => {
  // Covers its whole page, so that the place of the shape shows where the page itself ends up.
  const fill = { box: { x0: 0, y0: 0, x1: 800, y1: 400 }, color: 'FFCC00', alpha: 128 }
  const render = { data: Buffer.from(PIXEL, 'base64'), mime: 'image/png', pixelWidth: 1, pixelHeight: 1 } as const
  const { slides } = await rebuilt(
    documentOf(
      page(400, 800),
      page(800, 400, { index: 1, shapes: { strokes: [], fills: [fill], ignoredPaths: [] } }),
      page(400, 800, { index: 2, scanned: true, render }),
      page(400, 800, { index: 3, degraded: true }),
    ),
  )
  const places = slides.map(({ elements }) =>
    elements.map(({ type, transform: { offset } }) => [type, ...[offset.x, offset.y, offset.cx, offset.cy].map(emu => emu / EMU_PER_PT)]),
  )
  // The first page sets slides of 400 by 800. The second fits at half its size, 400 by 200, with
  // 300 left above and below. The last page has no picture to show and leaves its slide empty.
  expect(places).toEqual([[], [['shape', 0, 300, 400, 200]], [['picture', 0, 0, 400, 800]], []])
})

/**
 * Can stand below the test that uses it, because the tests run only after the whole module has
 * been evaluated.
 */
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNkYAAAAAYAAjCB0C8AAAAASUVORK5CYII='
