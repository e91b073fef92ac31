// @vitest-environment happy-dom
import { DOMParser as EditorParser } from 'prosemirror-model'
import { expect, test } from 'vitest'
import { copiedChartHtml } from '../../../../main/charts/edit'
import type { DocRun, PassthroughBlock } from '../../../../main/docx'
import { testDocument } from '../../../../test/fakes/docs-document'
import { runsOf } from '../../records/runs'
import { readableHtml, type OwnStyle } from './pasted-html'

const { schema } = await testDocument()

/** Each paragraph as its list or style, and its runs; other blocks by their name. */
function pasted(html: string): unknown[] {
  const element = document.createElement('div')
  // The styles that this document has. `Clause 2` brings a list of its own, so its paragraphs show
  // as `clauses 1`, while `Quote` shows by its id. Other names, as `Fee head` or `Unknown`, give
  // undefined, and what the paragraph looked like, or its number, must then stay in it.
  const styles: Record<string, OwnStyle> = {
    'Clause 2': { styleId: 'Clause2', list: { numId: 'clauses', ilvl: 1 } },
    Quote: { styleId: 'Quote' },
  }
  element.innerHTML = readableHtml(html, {
    // What the list callbacks answer ends up as `numId`, so an expected row tells which of them
    // was asked: plain `ordered` comes from here, `new ordered` or `ordered from 3` from newList.
    listOf: sort => sort,
    tableIndent: 0,
    textTwips: 9000,
    // Puts its arguments into the name, so that rows can tell lists apart: start 3 gives `ordered
    // from 3`, and start 1 with letters gives `new ordered in lowerLetter`. Two paragraphs with
    // the same name were given lists by the same arguments, which does not prove that newList was
    // called just once.
    newList: (sort, start = 1, letters) => `${start === 1 ? `new ${sort}` : `${sort} from ${start}`}${letters ? ` in ${letters}` : ''}`,
    headingStyle: level => `Heading${level}`,
    styleNamed: name => styles[name],
    newBookmark: name => name,
  })
  // With `full` the parser keeps spaces and line breaks as they stand, so the rows about
  // whitespace test what readableHtml left and not what the parser would have collapsed.
  const doc = EditorParser.fromSchema(schema).parse(element, { preserveWhitespace: 'full' })
  const shown: unknown[] = []
  // Parents come before their children, so a table is named first and the paragraphs of its cells
  // follow it.
  doc.descendants(node => {
    const { list, styleId, format } = node.attrs
    // A list hides the style in what is shown. Nothing is added for an alignment or indent that is
    // not set, so an empty array stands for an empty paragraph without either.
    if (node.isTextblock)
      shown.push([
        ...(list ? [`${list.numId} ${list.ilvl}`] : styleId ? [styleId] : []),
        ...(format.align ? [format.align] : []),
        ...(format.indentLeft ? [`indent ${format.indentLeft}`] : []),
        ...runsOf(node.content).map(shownRun),
      ])
    else if (node.type.name === 'kept') {
      // The rows hold no other kept blocks than charts; one without `chartDisplay` would throw
      // here. The chart of 1240 x 300 shows the fitting: 9000 twips are 600 pixels at 15 each, and
      // 300 * 600 / 1240 is 145.
      const { widthPx, heightPx } = (node.attrs.block as PassthroughBlock).chartDisplay!
      shown.push(`chart ${widthPx} x ${heightPx}`)
    } else if (['table', 'picture'].includes(node.type.name)) shown.push(node.type.name)
    // Text blocks are not entered, since runsOf has already listed their pieces, pictures in the
    // line among them. Everything else is, or the paragraphs in table cells would be lost.
    return !node.isTextblock
  })
  return shown
}

/**
 * A document without styles, for tests that look at the HTML itself or at single attributes. Tests
 * that need another answer spread this and replace one callback.
 */
const PLAIN = {
  listOf: (sort: string) => sort,
  tableIndent: 0,
  textTwips: 9000,
  // Drops the start and the letters, so a test that checks those has to use the callbacks in
  // `pasted`.
  newList: (sort: string) => sort,
  headingStyle: () => undefined,
  styleNamed: () => undefined,
  newBookmark: (name: string) => name,
}

// Silence means lines. A table that says `none`, or whose cells all do, has none, but a cell with
// a solid line outweighs the table. `border="0"` counts as none only by itself: together with
// `cellspacing="0"` the lines stay.
test.each([
  ['<table><tr><td>a</td></tr></table>', true],
  ['<table style="width:100%;border:none"><tr><td>a</td></tr></table>', false],
  ['<table border="0"><tr><td>a</td></tr></table>', false],
  ['<table><tr><td style="border: none">a</td><td style="border: none">b</td></tr></table>', false],
  // Word processors and spreadsheets.
  ['<table style="border:none"><tr><td style="border:solid black 1pt">a</td></tr></table>', true],
  ['<table border="0" cellspacing="0"><tr><td>a</td></tr></table>', true],
])('a table has lines unless it says that there are none: %s', (html, hasLines) => {
  const element = document.createElement('div')
  element.innerHTML = readableHtml(html, PLAIN)
  const { firstChild } = EditorParser.fromSchema(schema).parse(element)
  // The line between columns is the sample here; the other borders of the table are not looked at.
  expect(firstChild!.attrs.model.borders.insideV.style).toBe(hasLines ? 'single' : 'none')
})

test('a table keeps the lines that its cells tell', () => {
  const linesOf = (rows: string): unknown => {
    const element = document.createElement('div')
    element.innerHTML = readableHtml(`<table>${rows}</table>`, PLAIN)
    const table = EditorParser.fromSchema(schema).parse(element).firstChild!
    // The first entry is the line between rows that the whole table has, and behind it comes the
    // bottom line of each cell. Undefined means that the cell tells nothing of its own and the
    // line of the table holds.
    const told: unknown[] = [table.attrs.model.borders.insideH]
    table.descendants(({ type, attrs }) => {
      if (type.name === 'table_cell') told.push(attrs.model.borders?.bottom)
    })
    return told
  }
  // CSS counts both strokes and the gap in the width of a double line. A third of 2.25pt is
  // 0.75pt, which makes 6 eighths of a point.
  const double = { style: 'double', szEighths: 6, color: '808080' }
  // Three values stand for top, sides and bottom, so only the bottom has a line, of 1pt or 8
  // eighths. The cell below says `none`, yet the line has to survive: it is kept on the upper
  // cell, while the table has none between its rows.
  const below = '<td style="border-style:none none solid;border-width:0 0 1pt">'
  for (const [rows, told] of [
    // One line between two cells is told by one of them.
    [
      '<tr><td style="border:2.25pt double #808080">a</td></tr><tr><td style="border:2.25pt double #808080;border-top:0 none">b</td></tr>',
      [double, undefined, undefined],
    ],
    [
      `<tr>${below}a</td></tr><tr><td style="border:none">b</td></tr>`,
      [{ style: 'none' }, { style: 'single', szEighths: 8 }, { style: 'none' }],
    ],
    ["<tr><td style='border:solid windowtext 1.0pt'>a</td></tr>", [{ style: 'single', szEighths: 4 }, undefined]],
    ['<tr><td style="border:1px solid">a</td><td>b</td></tr>', [{ style: 'single', szEighths: 4 }, undefined, undefined]],
  ] as const)
    expect(linesOf(rows), rows).toEqual(told)
})

test('a table of another document is as wide as it was there, unless its words need more', () => {
  const measured = (width: number, text: string): unknown => {
    // The width has the form `calc(… + var(--sides, 0px))` and the margins are custom properties,
    // so a parser that only takes plain lengths would miss both.
    const style = `width:calc(${width}pt + var(--sides, 0px));--margin-left:1.4pt;--margin-right:1.4pt`
    const element = document.createElement('div')
    element.innerHTML = readableHtml(`<table style="${style}"><tr><td>${text}</td></tr></table>`, PLAIN)
    const { columns, model } = EditorParser.fromSchema(schema).parse(element).firstChild!.attrs
    return [columns, model.cellMarTwips]
  }
  // 1.4pt at 20 twips a point.
  const cellMarTwips = { left: 28, right: 28 }
  // 200pt are 4000 twips and stay. 20pt would be 400, too narrow for the long word, so the column
  // grows to 1855. 900pt would be 18000 and is held at the 9000 of the text.
  expect([measured(200, 'Fee'), measured(20, 'Disbursements'), measured(900, 'Fee')]).toEqual([
    [[4000], cellMarTwips],
    [[1855], cellMarTwips],
    [[9000], cellMarTwips],
  ])
})

test('a table with many columns gets smaller letters before its numbers break', () => {
  const sizeIn = (columns: number, text = '1.240,50'): string | undefined => {
    const row = `<tr>${`<td>${text}</td>`.repeat(columns)}</tr>`
    // The attributes are JSON within an HTML attribute, so the quotation marks are turned back
    // before the search. Undefined means that no size was set at all.
    return /"sizeHalfPoints":(\d+)/.exec(readableHtml(`<table>${row}</table>`, PLAIN).replaceAll('&quot;', '"'))?.[1]
  }
  // Sizes are in half points: nine columns get 9pt, and thirty, with 300 twips for each, get 7pt.
  // Long addresses in three columns do not make the letters smaller, however little they fit.
  expect([sizeIn(7), sizeIn(9), sizeIn(30), sizeIn(3, 'https://a.example/'.repeat(9))]).toEqual([undefined, '18', '14', undefined])
})

test('tables that follow each other stay two', () => {
  // The empty entry between the tables is a paragraph that the source does not have; it is what
  // keeps them apart.
  expect(pasted('<table><tr><td>a</td></tr></table> <table><tr><td>b</td></tr></table>')).toEqual([
    'table',
    ['left', 'a'],
    [],
    'table',
    ['left', 'b'],
  ])
})

test('cells keep the colours that they showed, whatever element says so', () => {
  // A translucent colour is worked out over white: 5% of black leaves 255 * 0.95, about 242 or F2.
  // A cell that is fully transparent shows what lies behind it, here the colour of the table head.
  const rows: [html: string, fill: string | null, color?: string][] = [
    ['<tr><td style="background:#4472c4;color:#fff">a</td></tr>', '4472C4', 'FFFFFF'],
    // Spreadsheets.
    ['<tr><td bgcolor="#4472C4"><b><font color="#FFFFFF">a</font></b></td></tr>', '4472C4', 'FFFFFF'],
    // Striped rows of web pages: a trace of black on white.
    ['<tr style="background-color: rgba(0, 0, 0, 0.05)"><td>a</td></tr>', 'F2F2F2'],
    ['<thead style="background-color: rgb(32, 64, 96)"><tr><td style="background-color: rgba(0, 0, 0, 0)">a</td></tr></thead>', '204060'],
    ['<tr><td>a</td></tr>', null],
  ]
  for (const [html, fill, color] of rows) {
    // The red around the table must not get into the cells. The row without colours expects null
    // for that reason, and the striped one a grey without any red.
    const text = readableHtml(`<div style="background-color: red"><table>${html}</table></div>`, PLAIN).replaceAll('&quot;', '"')
    expect(/"fill":("\w+"|null)/.exec(text)![1], html).toBe(JSON.stringify(fill))
    // Where no colour is expected, none may stand anywhere in the result, borders included.
    expect(/"color":"(\w+)"/.exec(text)?.[1], html).toBe(color)
  }
})

test('rows that begin further in than others get no cell there', () => {
  const text = readableHtml('<table><tr><td data-gap><p></p></td><td>a</td></tr><tr><td colspan="2">b</td></tr></table>', PLAIN)
  // The marks are still escaped in this text, hence `&quot;` in the pattern. One answer for each
  // cell in order: the gap, `a`, and `b`, which spans both columns and is no gap.
  expect(text.match(/(?<=isGap&quot;:)\w+/g)).toEqual(['true', 'false', 'false'])
})

test('a heading looks like one also where the document has no style for it', () => {
  // PLAIN answers undefined for heading styles, so the look has to come as formats on the
  // paragraph and its text.
  const text = readableHtml('<h2>Scope</h2><p>All</p>', PLAIN).replaceAll('&quot;', '"')
  // Headings come out as `p` elements too, so the first end tag parts the heading from the body.
  // The second half shows that its formats do not run on into the next paragraph.
  const [heading, body] = text.split('</p>')
  expect(heading).toMatch(/"keepNext":true.*"bold":true.*Scope/)
  expect(body).not.toMatch(/keepNext|bold/)
})

function shownRun({ text, image, ...format }: DocRun): unknown {
  // Other formats of a picture are not shown. One that does not tell its size is expected as 320 x
  // 240.
  if (image) return `picture ${image.widthPx} x ${image.heightPx}`
  // The text becomes the key and its formats the value, so a piece without words, as a formula,
  // has the key `''`.
  return Object.keys(format).length > 0 ? { [text]: format } : text
}

test('texts of word processors and web pages arrive with formats, lists and tables', () => {
  // A list paragraph as word processors write it: the level counts from 1, and the span marked
  // `Ignore` holds the number. `item(2, '·', 'b')` therefore shows as `bullet 1`, and the marker
  // must not be left in the text.
  const item = (level: number, marker: string, text: string): string =>
    `<p class=MsoListParagraph style='margin-left:36pt;mso-list:l0 level${level} lfo1'><span style='mso-list:Ignore'>${marker}<span>&nbsp;</span></span>${text}</p>`
  // Lengths are turned into the units of the file: 12pt become 24 half points, and a raised
  // position of 3.5pt becomes 7. A quotation is indented by 720 twips. Further paragraphs of a
  // list item get 720 at the first level and 1080 at the second, and a quotation within an item
  // gets 1440.
  const rows: [html: string, expected: unknown[]][] = [
    [
      '<p>Due: <span data-formula="<math><mi>a</mi></math>">a</span></p>',
      [['Due: ', { '': { math: { omml: '<m:oMath><m:r><m:t xml:space="preserve">a</m:t></m:r></m:oMath>' } } }]],
    ],
    [
      '<p>one <b>two <i>three</i></b></p>\n<p>four</p>',
      [['one ', { 'two ': { bold: true } }, { three: { bold: true, italic: true } }], ['four']],
    ],
    [
      '<p>The law says:</p><blockquote>Rent is due.</blockquote><p>So it is.</p>',
      [['The law says:'], ['indent 720', 'Rent is due.'], ['So it is.']],
    ],
    [
      '<ul><li style="list-style-type:none">☐ a</li><li>b</li></ul>',
      [
        ['indent 720', '☐ a'],
        ['bullet 0', 'b'],
      ],
    ],
    // Of another document of ours, whose styles this one may have, too.
    [
      '<p data-style="Fee head" style="font-weight:bold">a</p><p data-style="Quote" style="font-weight:bold">b</p>',
      [[{ a: { bold: true } }], ['Quote', 'b']],
    ],
    ['m<span style="vertical-align:3.5pt">2</span>', [['m', { 2: { rawRPr: '<w:rPr><w:position w:val="7"/></w:rPr>' } }]]],
    ["<span style='color:red;mso-x:1'>due</span>", [[{ due: { color: 'FF0000' } }]]],
    ['<b style="font-weight:normal"><p>all <span style="font-weight:700">due</span></p></b>', [['all ', { due: { bold: true } }]]],
    // Open points of a draft; the ground of a web page is none.
    [
      '<span style="background:yellow;mso-highlight:yellow">[date]</span> <mark>x</mark><span style="background-color:#eee">y</span>',
      [[{ '[date]': { highlight: 'yellow' } }, ' ', { x: { highlight: 'yellow' } }, 'y']],
    ],
    ['<p>Sir</p><p><o:p>&nbsp;</o:p></p><p>We</p>', [['Sir'], [], ['We']]],
    ['plain\n text', [['plain text']]],
    // Words that somebody has placed with spaces.
    ['<p style="white-space:pre-wrap"><span>  </span>For  A</p> <p> For  B</p>', [['  For  A'], ['For B']]],
    ['<p>&nbsp;&nbsp;<b>For A</b></p><p> \u2002\u2002</p>', [['\u00a0\u00a0', { 'For A': { bold: true } }], ['\u2002\u2002']]],
    // Lines to sign on, of our own documents and of word processors.
    ['<p><span style="white-space:pre">\t</span>For A<span style="white-space:pre">\t\t</span>For B</p>', [['\tFor A\t\tFor B']]],
    ["<p>For A<span style='mso-tab-count:2'>         \n </span>For B</p>", [['For A\t\tFor B']]],
    [copiedChartHtml({ xml: '<c:chartSpace xmlns:c="c"/>', widthPx: 1240, heightPx: 300 })!, ['chart 600 x 145']],
    // No document holds letters of such sizes.
    ['<p style="font-size:0">a<span style="font-size:99999px">b</span></p>', [['ab']]],
    // Wider than the tables of documents can be.
    [`<table><tr><td></td>${'<td>x</td>'.repeat(63)}</tr></table>`, [['\tx'.repeat(63)]]],
    ['<h2>Scope</h2><div>a<p>b</p>c</div>', [['Heading2', 'Scope'], ['a'], ['b'], ['c']]],
    [
      '<span style="font-size:12pt;font-family:\'Arial\',sans-serif;color:#FF0000">x</span>',
      [[{ x: { sizeHalfPoints: 24, font: 'Arial', fontAscii: 'Arial', color: 'FF0000' } }]],
    ],
    // Below its own heading it does not go on with the numbers at the cursor.
    ['<p>To do</p><ol><li>a</li></ol>', [['To do'], ['new ordered 0', 'a']]],
    [
      '<ul><li>a<ol><li>b</li></ol></li><li>c</li></ul>',
      [
        ['bullet 0', 'a'],
        ['ordered 1', 'b'],
        ['bullet 0', 'c'],
      ],
    ],
    [
      item(1, '1.', 'a') + item(2, '·', 'b'),
      [
        ['ordered 0', 'a'],
        ['bullet 1', 'b'],
      ],
    ],
    ['<a href="https://a.example">a</a><a href="javascript:alert(1)">b</a>', [[{ a: { link: { href: 'https://a.example' } } }, 'b']]],
    ['<table><tr><th>a</th><td></td></tr></table>', ['table', ['left', { a: { bold: true } }], ['left']]],
    ['<table><tr><td style="text-align:right">1<p align=center>2</p></td></tr></table>', ['table', ['right', '1'], ['center', '2']]],
    [
      '<style>.xl65 {font-weight:700; color:white}</style><table><tr><td class=xl65>a</td></tr></table>',
      ['table', ['left', { a: { bold: true, color: 'FFFFFF' } }]],
    ],
    ['a<script>b</script><img src="https://spy.example/x.png" onerror="c"><img src="data:image/png;base64,AA==">', [['a'], 'picture']],
    [
      '<p>Plan <img src="data:image/png;base64,AA==" width="9" height="4"> here</p><table><tr><td><img src="data:image/png;base64,AA=="></td></tr></table>',
      [['Plan ', 'picture 9 x 4', ' here'], 'table', ['left', 'picture 320 x 240']],
    ],
    ['a<br>\nb', [['a\nb']]],
    [
      '<ol><li>a<ol><li>b</li></ol></li></ol>c<ol><li>d<ol><li>e</li></ol></li></ol>f<ol start="2"><li>g</li></ol>',
      [['ordered 0', 'a'], ['ordered 1', 'b'], ['c'], ['new ordered 0', 'd'], ['new ordered 1', 'e'], ['f'], ['new ordered 0', 'g']],
    ],
    [
      '<ol type="a"><li>a</li><li>b</li></ol><ol><li>c</li></ol><ol style="list-style-type: upper-roman"><li>d</li></ol>',
      [
        ['new ordered in lowerLetter 0', 'a'],
        ['new ordered in lowerLetter 0', 'b'],
        ['new ordered 0', 'c'],
        ['new ordered in upperRoman 0', 'd'],
      ],
    ],
    [
      '<ol start="3"><li>a</li><li>b</li></ol>c<ol start="5"><li>d</li></ol>e<ol start="9"><li>f</li></ol>',
      [['ordered from 3 0', 'a'], ['ordered from 3 0', 'b'], ['c'], ['ordered from 3 0', 'd'], ['e'], ['ordered from 9 0', 'f']],
    ],
    [
      ['Clause 2', 'Quote', 'Unknown'].map(style => `<p data-style="${style}"><span data-number>3.2 </span>a</p>`).join(''),
      [['clauses 1', 'a'], ['Quote', '3.2 a'], ['3.2 a']],
    ],
    ['<p data-clause="1"><span data-number>3.2 </span>a</p>', [['legal 1', 'a']]],
    // Only the first paragraph of an item has its number: the next item would else have another one.
    [
      '<ol><li><p>a</p><p>more</p><blockquote>law</blockquote><ul><li>b<p>c</p></li></ul></li><li>d</li></ol>',
      [
        ['ordered 0', 'a'],
        ['indent 720', 'more'],
        ['indent 1440', 'law'],
        ['bullet 1', 'b'],
        ['indent 1080', 'c'],
        ['ordered 0', 'd'],
      ],
    ],
    // What no list of HTML counts, from another document of ours.
    [
      ['a)', 'b)'].map(number => `<p data-list="4 0"><span data-number>${number}&nbsp;</span>x</p>`).join(''),
      [
        ['ordered 0', 'x'],
        ['ordered 0', 'x'],
      ],
    ],
    ['<ol><li data-list="4 0">x</li></ol><p data-list="4 1"><span data-number>(a) </span>y</p>', [['ordered 0', 'x'], ['(a) y']]],
    // In a column of numbers.
    ['<p data-list="4 0"><span data-number>1&nbsp;</span><span></span></p><p></p>', [['ordered 0'], []]],
    // Contracts from word processors.
    [
      item(1, '4.', 'a') + item(2, '4.1', 'b'),
      [
        ['legal 0', 'a'],
        ['legal 1', 'b'],
      ],
    ],
    [
      item(1, '4.', 'a').replaceAll(/(?<=<\/?)p\b/g, 'h1') + item(1, '5.', 'b'),
      [
        ['legal 0', 'a'],
        ['legal 0', 'b'],
      ],
    ],
    [
      '<ol start="4"><li><h1>a</h1><ol><li><p>b</p></li></ol></li></ol>',
      [
        ['legal 0', 'a'],
        ['legal 1', 'b'],
      ],
    ],
  ]
  // A list that starts where the last one ended goes on with it: after 3 and 4, `start="5"` stays
  // in `ordered from 3`, but `start="9"` gets a list of its own. The HTML is the message, so a
  // failure names its row.
  for (const [html, expected] of rows) expect(pasted(html), html).toEqual(expected)
})

test('clauses keep the numbers by which a contract speaks of them', () => {
  // Unlike the helper above it takes the name of the list, by which markClauses tells which
  // paragraphs are counted together.
  const item = (list: string, level: number, marker: string): string =>
    `<p style='mso-list:${list} level${level} lfo1'><span style='mso-list:Ignore'>${marker}<span>&nbsp; </span></span>text</p>`
  // Expected are the list, the level from 0 and the pattern of the number. For `1.1` at the second
  // level both parts are counted, which gives `%1.%2`; `(a)` at the third gives `(%3)`. One number
  // in parts makes its whole list clauses, down to the bullet.
  const rows: [items: [list: string, level: number, marker: string][], expected: string[]][] = [
    // The contract's own clauses go on, and its points are no clauses.
    [
      [
        ['l0', 1, '1.'],
        ['l0', 2, '1.1'],
        ['l0', 3, '(a)'],
        ['l0', 4, '(i)'],
        ['l0', 5, '·'],
      ],
      ['legal 0 %1.', 'legal 1 %1.%2', 'legal 2 (%3)', 'legal 3 (%4)', 'legal 4 •'],
    ],
    // Points below further paragraphs begin anew.
    [
      [
        ['l1', 1, 'a)'],
        ['l1', 1, 'b)'],
        ['l1', 1, 'a)'],
        ['l2', 1, 'Article 1'],
        ['l2', 1, 'Article 2'],
      ],
      ['l1/1 0 %1)', 'l1/1 0 %1)', 'l1/2 0 %1)', 'l2/1 0 Article %1', 'l2/1 0 Article %1'],
    ],
    [
      [
        ['l1', 1, 'IV.'],
        ['l1', 1, 'V.'],
        ['l2', 1, 'h)'],
        ['l2', 1, 'i)'],
      ],
      ['l1/0 0 %1.', 'l1/0 0 %1.', 'l2/0 0 %1)', 'l2/0 0 %1)'],
    ],
    // A number in words is part of the text.
    [[['l1', 1, 'Cláusula Primeira']], ['Cláusula Primeira text']],
  ]
  // The digit behind the slash counts how often a list began anew, which a first number at the top
  // level tells: `a)`, `b)`, `a)` give 1, 1, 2, while `IV.` begins nothing and leaves 0. `i)`
  // after `h)` is a letter and no Roman one, because the first form found for a level holds.
  for (const [items, expected] of rows) {
    const html = readableHtml(items.map(one => item(...one)).join(''), {
      ...PLAIN,
      // Packs the patterns of all levels into the name of the list, since only that name comes
      // back in the attributes. Clauses drop the name they had and share `legal`.
      listOf: (sort, found) => (sort === 'legal' ? sort : found!.list) + JSON.stringify(found!.forms.map(form => form?.lvlText)),
    })
    // This is the parser of the browser; that of the editor is imported under another name. The
    // attributes are read from the page itself, without the schema.
    const page = new DOMParser().parseFromString(html, 'text/html')
    const shown = Array.from(page.querySelectorAll('p'), ({ dataset, textContent }) => {
      const { list } = JSON.parse(dataset.attrs!) as { list: { numId: string; ilvl: number } | null }
      // `Cláusula Primeira` is no usual number, so its paragraph has no list and the words must
      // stand in the text.
      if (!list) return textContent
      // Parts the name before the bracket where the patterns begin. A pattern that held a bracket
      // itself would be cut as well, so no row may use one.
      const [name, forms] = list.numId.split(/(?=\[)/)
      return `${name} ${list.ilvl} ${JSON.parse(forms!)[list.ilvl]}`
    })
    expect(shown, JSON.stringify(items)).toEqual(expected)
  }
})

test('a pasted table stands within the margins, as the file will have it', () => {
  const html = readableHtml(`<table><tr>${'<td>Consideration</td>'.repeat(12)}</tr></table>`, PLAIN)
  const { columns, model } = JSON.parse(/data-attrs="([^"]*)"/.exec(html)![1]!.replaceAll('&quot;', '"'))
  // Twelve columns leave 750 twips for each, and still the sum must be exactly that of the text.
  // The fixed layout belongs to it: with a free one the words could push the table past the
  // margin.
  expect([columns.length, columns.reduce((sum: number, width: number) => sum + width), model.isFixedLayout]).toEqual([12, 9000, true])
  // Columns of a spreadsheet are as wide as its own letters need.
  const cells = '<td>05/01/2026</td><td>Silva &amp; Costa</td><td></td>'
  // The widths that the spreadsheet tells add up to 860 pixels, more than the 600 of the text.
  const copied = `<table><colgroup><col width="60"><col width="400"><col width="400"></colgroup><tr>${cells}</tr></table>`
  const widths = JSON.parse(/data-attrs="([^"]*)"/.exec(readableHtml(copied, PLAIN))![1]!.replaceAll('&quot;', '"')).columns as number[]
  // 60 pixels would be only 900 twips, too little for the date in the letters used here.
  expect(widths[0]).toBeGreaterThan(1400)
  // The sum is not compared with 9000 itself, which leaves room for rounding each column.
  expect(widths[0]! + widths[1]! + widths[2]!).toBeGreaterThan(8990)
  // Tables of our own documents and of word processors keep theirs.
  for (const own of [
    '<table><colgroup><col style="width: 20%"><col style="width: 80%"></colgroup><tr><td>a</td><td>b</td></tr></table>',
    '<table><tr><td colspan="2" width="500">a</td></tr><tr><td width="100">a</td><td width="400">b</td></tr></table>',
  ]) {
    // Both come to a fifth and four fifths of 9000. In the second table the upper row tells only
    // the sum of 500, so the columns have to be found from the row below, as 100 and 400.
    expect(JSON.parse(/data-attrs="([^"]*)"/.exec(readableHtml(own, PLAIN))![1]!.replaceAll('&quot;', '"')).columns).toEqual([1800, 7200])
  }
  // In a column neither it nor a picture is wider than that.
  const inColumn = readableHtml(`${copied}<img src="data:image/png;base64,AA==" width="600" height="400">`, { ...PLAIN, textTwips: 4500 })
  // Finds tables and pictures by the first key of their attributes, so the order in which
  // readableHtml writes the keys matters here.
  const [table, picture] = Array.from(inColumn.replaceAll('&quot;', '"').matchAll(/data-attrs="(\{"(?:columns|url).*?\})"/g), ([, attrs]) =>
    JSON.parse(attrs!),
  )
  // The table is compared in hundreds of twips, again for the rounding. 4500 twips are 300 pixels,
  // so the picture of 600 is halved.
  expect([Math.round(table.columns.reduce((sum: number, width: number) => sum + width) / 100), picture.widthPx]).toEqual([45, 300])
})

test('quotations and lines for signatures stand as where they come from', () => {
  const indents = (html: string): unknown[] => {
    const element = document.createElement('div')
    // Only `Normal` is a style of this document; a paragraph that names it takes its indents from
    // there and loses those it came with, unless `data-placed` says that they were its own.
    element.innerHTML = readableHtml(html, { ...PLAIN, styleNamed: name => (name === 'Normal' ? { styleId: 'Normal' } : undefined) })
    return EditorParser.fromSchema(schema)
      .parse(element)
      .children.map(({ attrs }) => attrs.format)
  }
  const far = 'margin-left:36pt;margin-right:1cm;text-indent:-18pt'
  // 36pt are 720 twips, 18pt are 360, and a centimetre is 1440 / 2.54, rounded to 567.
  const quoted = { indentLeft: 720, indentRight: 567, indentFirstLine: -360 }
  expect(indents(`<p style="${far}">a</p><p>b</p>`)).toEqual([quoted, {}])
  // Those of a style that this document has, too, are its own.
  expect(indents(`<p data-style="Normal" style="${far}">a</p><p data-style="Normal" data-placed style="${far}">b</p>`)).toEqual([
    {},
    quoted,
  ])
  // Up to them the line for a signature is drawn.
  expect(indents('<p data-tabs="3969,left,underscore 5102,right, x,left,">a</p>')).toEqual([
    {
      tabStops: [
        { pos: 3969, val: 'left', leader: 'underscore' },
        { pos: 5102, val: 'right' },
      ],
    },
  ])
  // The indent of a list item comes from its list, so the margin inside is dropped. So is one of
  // 400 pixels, or 6000 twips, which would leave a third of the line.
  expect(indents('<ul><li><p style="margin-left:36pt">a</p></li></ul><p style="margin-left:400px">b</p>')).toEqual([{}, {}])
})

test('notes of word processors come with their numbers, and links inside a page are none', () => {
  const office =
    `<p>rent<a style='mso-footnote-id:ftn1' href="#_ftn1" name="_ftnref1"><span>[1]</span></a> due</p>` +
    `<div style='mso-element:footnote-list'><br><hr><div style='mso-element:footnote' id=ftn1>` +
    `<p><a style='mso-footnote-id:ftn1' href="#_ftnref1" name="_ftn1"><span>[1]</span></a> As <i>agreed</i>.</p><p>Twice.</p></div></div>`
  // noteLink and noteBodies give the notes of our own copies names of this form, `sdendnote1anc`
  // in the text and `sdendnote1sym` at the note, so this case stands for them too.
  const writer =
    `<p>rent<a class="sdendnoteanc" name="sdendnote1anc" href="#sdendnote1sym"><sup>i</sup></a> due</p>` +
    `<div id="sdendnote1"><p class="sdendnote"><a class="sdendnotesym" name="sdendnote1sym" href="#sdendnote1anc">i</a>As agreed.</p></div>`
  const numbers = (html: string): unknown[] =>
    Array.from(
      readableHtml(html, PLAIN).matchAll(/data-attrs="([^"]*noteRef[^"]*)"/g),
      ([, attrs]) => JSON.parse(attrs!.replaceAll('&quot;', '"')).fields,
    )
  // The notes behind the text must not stay as paragraphs: their words go into the piece that
  // refers to them.
  expect(pasted(office)).toHaveLength(1)
  // A note is a list of paragraphs, each a list of runs. Its own number and the space behind that
  // are gone, as `As ` shows. Fields that are not named here are not compared.
  expect(numbers(office)).toMatchObject([
    { pastedNote: [[{ text: 'As ' }, { text: 'agreed', italic: true }, { text: '.' }], [{ text: 'Twice.' }]] },
  ])
  // The note gets an id for the paste, and its kind is told by the names in the HTML. This
  // comparison is exact, so a further field would fail it.
  expect(numbers(writer)).toEqual([{ text: 'i', noteRef: { kind: 'endnote', id: 'pasted-1' }, pastedNote: [[{ text: 'As agreed.' }]] }])
  // Links with a name and a `#` target look much like those of notes, but without the marks of one
  // they leave only their words.
  expect(pasted('<p><a name="top" href="#end">Go on</a></p><p><a name="end">End</a></p>')).toEqual([['Go on'], ['End']])
})
