/*
 * Checks the layout of text from line breaking to turned and stacked writing, mostly by calling
 * layoutText on small paragraphs built in memory. A fake font gives each character the same width,
 * so that expected places can be worked out by hand. The helpers fill in a box of 100 by 100
 * pixels and turn the resulting lines into short strings. Only the test of list levels goes
 * through a whole slide made from XML.
 */
import { expect, test } from 'vitest'
import { shapeXml } from '../../../../test/fakes/pptx'
import { renderedSlide } from '../../../../test/fakes/rendered-slide'
import type { TextMetrics } from '../../../fonts/text-metrics'
import type { TextParagraph, TextRun } from '../../../pptx/model'
import type { TextLine } from './channels'
import { layoutText, type TextLayoutInput } from '.'

/** Every character is 10 pixels wide at 15 points, whatever it is. */
const metrics: TextMetrics = {
  // Half the font size for each code point: 15 points are 20 pixels, so a character takes 10 and a
  // box of 100 holds ten.
  measure: (text, { fontSizePx }) => (Array.from(text).length * fontSizePx) / 2,
  metrics: ({ fontSizePx }) => ({ ascent: 0.8 * fontSizePx, descent: 0.2 * fontSizePx, lineHeight: 1.2 * fontSizePx }),
  // Only this exact name counts as missing, so 'Wingdings 3' keeps its own characters while
  // 'Wingdings' is decoded into others.
  substituted: ({ fontFamily }) => fontFamily === 'Wingdings',
}
/**
 * Without these the default insets of a body would apply and take room from the ten characters.
 */
const NO_INSETS = { l: 0, t: 0, r: 0, b: 0 }

interface Options extends Partial<Omit<TextLayoutInput, 'body'>> {
  body?: Partial<TextLayoutInput['body']>
}

/** Runs of a paragraph are parted by "_"; a text alone stands for one paragraph. */
function paragraph(text: string, fields: Partial<TextParagraph> = {}, run: Partial<TextRun> = {}): TextParagraph {
  return { runs: text.split('_').map(part => ({ text: part, fontSize: 15, ...run })), ...fields }
}

/**
 * Whatever a test passes in `body` or in the options replaces the defaults, since both are spread
 * last.
 */
function layout(paragraphs: string | TextParagraph[], { body, ...options }: Options = {}) {
  const list = typeof paragraphs === 'string' ? [paragraph(paragraphs)] : paragraphs
  return layoutText({
    body: { paragraphs: list, autofit: 'none', wrap: true, insets: NO_INSETS, ...body },
    boxWidthPx: 100,
    boxHeightPx: 100,
    metrics,
    vp: { scale: 1 },
    ...options,
  })
}

/**
 * Joins the runs in the order of their array, which need not be the order on the screen.
 */
const textOf = ({ runs }: TextLine): string => runs.map(run => run.text).join('')
/** Each run with the place of its left edge. */
const placesOf = ({ runs }: TextLine): string =>
  runs
    .filter(run => run.text.trim())
    .map(run => `${Math.round(run.x)} ${run.text}`)
    .join(', ')

// Ten characters fill a line. In 'aaaaaaa bb_, c' the letters bb would just fit, but the comma of
// the next run belongs to them and would be the eleventh, so both move down. A word is cut only
// where it has no line to move to, and a closing 。 or an opening 「 takes a neighbour along rather
// than stand at the wrong end.
test('lines end where a reader expects it', () => {
  for (const [text, ...lines] of [
    ['aaa bbb ccc ddd', 'aaa bbb', 'ccc ddd'],
    ['aaaa bbbbb   cc', 'aaaa bbbbb', 'cc'],
    // A word may change its look, and what follows it may have another.
    ['aaaaa bbb_bbb', 'aaaaa', 'bbbbbb'],
    ['aaaaaaa bb_, c', 'aaaaaaa', 'bb, c'],
    ['aaaaaaaa_bbbb cc', 'aaaaaaaabb', 'bb cc'],
    ['aaaaaaaaaaaabbb cc ', 'aaaaaaaaaa', 'aabbb cc'],
    ['aaaa bbb-ccc -5', 'aaaa bbb-', 'ccc -5'],
    ['aaaa bbb\u00a0ccc', 'aaaa', 'bbb ccc'],
    ['漢字漢字漢字漢字漢字。「漢」', '漢字漢字漢字漢字漢', '字。「漢」'],
    ['漢字漢字漢字漢字漢「漢」', '漢字漢字漢字漢字漢', '「漢」'],
    ['aaa\nbbb\n', 'aaa', 'bbb', ''],
    ['', ''],
  ]) {
    const { lines: found } = layout(text!)
    expect(found.map(textOf), text).toEqual(lines)
  }
  // Seventeen characters need 170 pixels, yet stay on one line when wrapping is off.
  expect(layout('aaaaaaaa bbbbbbbb', { body: { wrap: false } }).lines).toHaveLength(1)
  // Narrower than one letter: each line still takes one, or the layout would never advance.
  expect(layout('aa', { boxWidthPx: 5 }).lines.map(textOf)).toEqual(['a', 'a'])
})

test('text stands by its margin, indent, alignment and direction', () => {
  // At 9525 EMU for a pixel these are 20 pixels, so the first line begins at 0 and the others at
  // 20.
  const margin = { marL: 190_500, indent: -190_500 }
  const bullet = { type: 'char', char: '-' } as const
  // Justified text shows the sum best: 'aaaa bb' is 70 wide, so its one blank takes the 30 left
  // over and bb moves from 50 to 80. The last line is not stretched. Text that begins with Hebrew
  // letters stands at the right edge, its bullet outermost at 90.
  for (const [text, fields, ...places] of [
    ['aaa', { align: 'center' }, '35 aaa'],
    ['aaa', { align: 'right' }, '70 aaa'],
    ['aaa', { level: 1 }, '48 aaa'],
    ['aaaa bbbb cccc', { ...margin, bullet }, '0 -, 20 aaaa', '20 bbbb', '20 cccc'],
    // Without a bullet the first line begins at its indent, and has as much more room.
    ['aaaa bbbb cccc', margin, '0 aaaa, 50 bbbb', '20 cccc'],
    ['aaaa bbbb', { indent: 190_500 }, '20 aaaa', '0 bbbb'],
    ['aaa', { ...margin, align: 'center' }, '35 aaa'],
    // The bullet pushes its line when the indent leaves no room for it.
    ['aaa', { bullet }, '0 -, 10 aaa'],
    ['aaaa bb cccc dd e', { align: 'justify' }, '0 aaaa, 80 bb', '0 cccc, 50 dd, 80 e'],
    ['אבג ab', {}, '40 ab, 70 אבג'],
    ['אבג', { ...margin, bullet }, '50 אבג, 90 -'],
    ['ab אבג דה', {}, '0 ab, 30 דה, 60 אבג'],
  ] as const) {
    const { lines } = layout([paragraph(text, fields)])
    // Sorted by left edge, so that the expected strings read from left to right even where the
    // text does not.
    expect(
      lines.map(line => placesOf({ ...line, runs: line.runs.toSorted((a, b) => a.x - b.x) })),
      text,
    ).toEqual(places)
  }
})

test('tabs lead to the stops of their paragraph, else to those that lie an inch apart', () => {
  // 571500 EMU are 60 pixels.
  const pPr = { 'a:pPr': [{ 'a:tabLst': [{ 'a:tab': [], ':@': { pos: '571500' } }] }] }
  // With the named stop, b begins at 60 and ends at 70; no named stop lies behind that, so c goes
  // on to the inch at 96. In the last case the margin at 40 is nearer than the first inch and
  // serves as the stop.
  for (const [text, fields, places] of [
    ['a\tb\tc', {}, '0 a, 96 b, 192 c'],
    ['a\tb\tc', { source: { pPr } }, '0 a, 60 b, 96 c'],
    ['1.\tb', { marL: 381_000, indent: -381_000 }, '0 1., 40 b'],
  ] as const) {
    // The third stop lies at 192, beyond the usual box of 100 pixels.
    expect(placesOf(layout([paragraph(text, fields as Partial<TextParagraph>)], { boxWidthPx: 300 }).lines[0]!)).toBe(places)
  }
})

test('a picture before a paragraph is as high as its capitals, and gives way to a point where it cannot be shown', () => {
  const item = paragraph('x', { marL: 190_500, indent: -190_500, bullet: { type: 'char', char: '•', picture: 'a.png' } })
  const media = (path: string): string => `shown:${path}`
  // The second round has no resolver for pictures, so the character of the bullet is shown
  // instead.
  for (const options of [{ media }, {}]) {
    const [marker, text] = layout([item], options).lines[0]!.runs
    expect(marker).toMatchObject(
      'media' in options ? { picture: 'shown:a.png', widthPx: expect.closeTo(14.4) } : { text: '•', widthPx: 10 },
    )
    // The margin decides where the text begins, whichever marker was drawn and however wide it is.
    expect(text!.x).toBe(20)
  }
})

test('lists are numbered by level, in the formats of presentations', () => {
  // Paragraphs without a marker give an empty string, which shows as two blanks in a row in the
  // joined result.
  const item = (level: number, numType?: string, startAt?: number): TextParagraph =>
    paragraph('x', { level, bullet: { type: 'number', numType, startAt } })
  const markers = (paragraphs: TextParagraph[]): string =>
    layout(paragraphs)
      .lines.map(({ runs }) => runs.find(run => run.isBullet)?.text ?? '')
      .join(' ')
  const point = paragraph('x', { level: 1, bullet: { type: 'char', char: '-' } })
  // A deeper list or point does not interrupt the numbers of level 0, which go on with 2 and 3. A
  // paragraph without a bullet on the same level does, and the count begins again at 1.
  expect(markers([item(0), item(1, 'alphaLcPeriod'), item(1, 'alphaLcPeriod'), item(0), point, item(0), paragraph('x'), item(0)])).toBe(
    '1. a. b. 2. - 3.  1.',
  )
  // An empty paragraph shows no number and uses none up: 5 is followed by 6.
  expect(markers([item(0, undefined, 5), paragraph('', { bullet: { type: 'number' } }), item(0, undefined, 5)])).toBe('5.  6.')
  // Letters go on after z with two of them, so 28 is 26 + 2, 'ab'. A circled 21 falls back to
  // plain digits.
  for (const [numType, value, text] of [
    ['alphaUcParenR', 3, 'C)'],
    ['alphaLcPlain', 28, 'ab'],
    ['romanLcPeriod', 4, 'iv.'],
    ['arabicParenBoth', 3, '(3)'],
    ['arabicDbPlain', 12, '１２'],
    ['ea1ChsPeriod', 21, '二十一.'],
    ['circleNumDbPlain', 20, '⑳'],
    ['circleNumWdBlackPlain', 11, '⓫'],
    ['circleNumDbPlain', 21, '21'],
    ['thaiNumPeriod', 7, '7.'],
  ] as const) {
    expect(markers([item(0, numType, value)]), numType).toBe(text)
  }
})

test('symbols are drawn in their font, or as what they show where it is missing', () => {
  // The text of the paragraph names no font, so a marker that cannot keep its own is drawn in
  // Arial.
  const bullet = (font: string) => layout([paragraph('x', { bullet: { type: 'char', char: '§', font } })]).lines[0]!.runs[0]!
  expect(bullet('Wingdings 3')).toMatchObject({ text: '\uF0A7', fontFamily: 'Wingdings 3' })
  expect(bullet('Wingdings')).toMatchObject({ text: '▪', fontFamily: 'Arial' })
  expect(bullet('Courier New')).toMatchObject({ text: '§', fontFamily: 'Courier New' })
  expect(bullet('+mj-lt')).toMatchObject({ text: '§', fontFamily: 'Arial' })
  // In Symbol both p and U+F070 stand for position 0x70, hence two times π; é has no symbol there
  // and stays.
  for (const [fontFamily, text, shown] of [
    ['Symbol', 'p\uF0701é', 'ππ1é'],
    ['Wingdings', 'à', '→'],
    ['Arial', 'à', 'à'],
  ] as const) {
    expect(textOf(layout([paragraph(text, {}, { fontFamily })]).lines[0]!), fontFamily).toBe(shown)
  }
  // The capital of ß would be two letters, so it stays as it is among the capitals.
  expect(textOf(layout([paragraph('Straße', {}, { cap: 'small' })]).lines[0]!)).toBe('STRAßE')
})

test('lines are as high as their spacing says, and raised letters are smaller', () => {
  // The bottom edge of each line, which takes in the space before it.
  const heights = (fields: Partial<TextParagraph>, body = {}) =>
    layout([paragraph('a', fields), paragraph('b', fields)], { body }).lines.map(line => line.top + line.height)
  // In the last case the space before the first paragraph is dropped, so it ends at 24. The second
  // adds 12 after, half a line, and 20 before: 24 + 12 + 20 + 24 = 80.
  for (const [fields, ...ends] of [
    [{}, 24, 48],
    [{ lineHeight: 150 }, 36, 72],
    [{ lineExact: 30 }, 40, 80],
    [{ spaceBefore: 15, spaceAfterPct: 50 }, 24, 80],
  ] as const) {
    expect(heights(fields).map(Math.round)).toEqual(ends)
  }
  const [plain, raised] = layout([
    {
      runs: [
        { text: 'a', fontSize: 15 },
        { text: 'b', fontSize: 15, baseline: 30 },
      ],
    },
  ]).lines[0]!.runs
  expect(plain).toMatchObject({ baselineY: 20, widthPx: 10 })
  // Raised by 30 percent of 20 pixels, from 20 to 14. The letters shrink to two thirds, while
  // fontSizePx keeps the size of the text around them.
  expect(raised).toMatchObject({ baselineY: 14, fontSizePx: 20, letterSizePx: expect.closeTo(13.33, 1), widthPx: expect.closeTo(6.67, 1) })
  // A line that only a break stands on is as high as the text around it.
  expect(
    layout([
      {
        runs: [
          { text: '\n', fontSize: 40 },
          { text: 'a', fontSize: 15 },
        ],
      },
    ]).lines[0]!.height,
  ).toBe(24)
})

test('text that is too long is shrunk in steps, never beyond what the file says', () => {
  const lines = (count: number) => Array.from({ length: count }, () => paragraph('a'))
  const shrunk = (count: number, body: object, refitAutofit = false) => {
    const { fontScale, lnSpcReduction } = layout(lines(count), { body: { autofit: 'shrink', ...body }, refitAutofit })
    return [fontScale, lnSpcReduction]
  }
  // Four lines are 96 pixels high.
  expect(shrunk(4, {})).toEqual([1, undefined])
  // Five lines need 120 pixels. At 0.85 the 15 points round to 13, and a line of 20.8 less a tenth
  // is 18.72, so five take 93.6.
  expect(shrunk(5, {})).toEqual([0.85, 0.1])
  // Shrinking ends here even though 200 lines are still far too high.
  expect(shrunk(200, {})).toEqual([0.25, 0.2])
  // Without a refit the scale from the file is taken as it is, whether or not the text fits.
  expect(shrunk(200, { fontScale: 0.9 })).toEqual([0.9, undefined])
  // Six lines fit at the scale of the file, and a refit does not make them larger again. Nine
  // would take 118.8 pixels, so the next expectation goes further down.
  expect(shrunk(6, { fontScale: 0.7, lnSpcReduction: 0.25 }, true)).toEqual([0.7, 0.25])
  expect(shrunk(9, { fontScale: 0.7, lnSpcReduction: 0.25 }, true)).toEqual([0.625, 0.25])
  expect(shrunk(5, { autofit: 'none' })).toEqual([1, undefined])
})

test('runs tell toolbars what the drawing hides: the size before shrinking, and whether a marker is a number', () => {
  const item = paragraph('x', { bullet: { type: 'number' } })
  item.runs[0]!.fontSize = 28
  // Drawn at 22 points, 28 times 0.78 rounded, while the run still tells the 28 of the file.
  const [marker, run] = layout([item], { body: { autofit: 'shrink', fontScale: 0.78 } }).lines[0]!.runs
  expect(marker).toMatchObject({ text: '1.', isNumber: true })
  expect(run!.srcFontSizePt).toBe(28)
})

test('text is anchored by its letters, and flows through columns', () => {
  // The space after the last paragraph does not count: two lines take 48 pixels, which leaves 52
  // above them at the bottom and 26 in the middle.
  const tops = (body: object) =>
    layout([paragraph('a'), paragraph('b', { spaceAfter: 30 })], { body }).lines.map(({ top }) => Math.round(top))
  expect(tops({ anchor: 'middle' })).toEqual([26, 50])
  expect(tops({ anchor: 'bottom' })).toEqual([52, 76])
  // A gap of 10 pixels leaves two columns of 45, the second at 55. Each has room for two lines;
  // the last column takes what is left over, so e runs out of the box.
  const { lines } = layout(
    Array.from('abcde', letter => paragraph(letter)),
    { body: { numCol: 2, spcCol: 95_250 }, boxHeightPx: 50 },
  )
  expect(lines.map(line => `${placesOf(line)} ${Math.round(line.top)}`)).toEqual(['0 a 0', '0 b 24', '55 c 0', '55 d 24', '55 e 48'])
})

test('turned text breaks along the height of its box; upright text stands in columns', () => {
  // Eleven characters need 110 pixels and break at the height of 100, not at the width of 50.
  const places = (text: string, vert: 'vert' | 'vert270' | 'eaVert' | 'wordArtVert') =>
    layout(text, { body: { vert }, boxWidthPx: 50 })
      .lines.flatMap(({ runs }) => runs)
      .filter(run => run.text.trim())
      .map(run => `${run.text} ${Math.round(run.x)} ${Math.round(run.baselineY)}`)
  // Each is turned about the point 16 pixels above its baseline.
  expect(places('aaaaaa bbbb', 'vert')).toEqual(['aaaaaa 46 16', 'bbbb 22 16'])
  expect(places('aaaaaa bbbb', 'vert270')).toEqual(['aaaaaa 4 116', 'bbbb 28 116'])
  expect(places('漢 ab', 'eaVert')).toEqual(['漢 33 16', 'ab 48 46'])
  expect(places('ab', 'wordArtVert')).toEqual(['a 7 16', 'b 7 36'])
  // Each character takes 20 pixels downwards, so five fill the column exactly and the sixth begins
  // another.
  expect(layout('漢漢漢漢漢漢', { body: { vert: 'eaVert' } }).lines.map(line => line.runs.length)).toEqual([5, 1])
})

test('the outline of a shape takes room from its text', () => {
  const margins = { l: 20, t: 10, r: 20, b: 0 }
  // The sides leave 60 pixels for a text of 70, hence two lines. Turned, it has the height of 90
  // and needs only one.
  expect(layout('aaa bbb', { margins })).toMatchObject({ insets: margins, lines: [{}, {}] })
  expect(layout('aaa bbb', { margins, body: { vert: 'vert' } })).toMatchObject({ insets: margins, lines: [{}] })
})

test('a long text in a box without width has an end, and loses no word', () => {
  const text = 'abcd '.repeat(50_000)
  // The content keeps one pixel, which would give each of the 200,000 letters a line of its own.
  // The number of lines is bounded instead, with every word still present, also when wrapping is
  // off.
  for (const wrap of [true, false]) {
    const { lines } = layout(text, { boxWidthPx: 0, body: { wrap } })
    expect(lines.length).toBeLessThan(2100)
    expect(lines.map(textOf).join('').replaceAll(' ', '')).toBe(text.replaceAll(' ', ''))
  }
})

test('a slide is drawn whatever its file says of levels', async () => {
  // Levels outside the usual range: -1 counts together with level 0, and the huge one starts a
  // list of its own.
  const at = (level: string): string => `<a:p><a:pPr lvl="${level}"><a:buAutoNum type="arabicPeriod"/></a:pPr><a:r><a:t>x</a:t></a:r></a:p>`
  const { nodes } = await renderedSlide(shapeXml({ text: at('-1') + at('0') + at('4294967295') }))
  const [node] = nodes
  const lines = node?.type === 'shape' || node?.type === 'text' ? node.text?.lines : []
  expect(lines?.map(({ runs }) => runs[0]?.text)).toEqual(['1.', '2.', '1.'])
})

test('a hostile word of many letters costs no more than a few readings of it, and an emoji at a cut stays whole', () => {
  let measured = 0
  // Adds up the length of each text that is measured, so the cost is counted in characters and not
  // in time.
  const counting: TextMetrics = { ...metrics, measure: (text, style) => ((measured += text.length), metrics.measure(text, style)) }
  const long = 'a'.repeat(100_000)
  const { lines } = layout(long, { metrics: counting })
  expect(lines.length).toBeGreaterThan(1000)
  // Compared beforehand, so that a failure does not print two texts of 100,000 letters.
  expect(lines.map(textOf).join('') === long).toBe(true)
  expect(measured).toBeLessThan(20 * long.length)
  const family = '👨‍👩‍👧'
  const words = layout(family.repeat(300)).lines.flatMap(({ runs }) => runs.map(({ text }) => text))
  // The family is one grapheme of eight UTF-16 units; a cut inside it would leave a piece whose
  // length is no multiple of eight.
  expect(words.every(text => text.length % family.length === 0)).toBe(true)
})
