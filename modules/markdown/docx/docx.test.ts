/*
 * Takes Markdown texts through the conversion and looks at what Word would get. Most tests save
 * the blocks into a blank document and parse its bytes again, so they also cover what saving and
 * reading make of them; the last two look at the converter's own answers. Parsed blocks are
 * written as short lines of text, which keeps the expected results readable. The tests that save
 * know one picture, `a.png`; any other source counts as one that could not be read.
 */
import { expect, test } from 'vitest'
import { buildBlankDocx, parseDocx, saveDocx, type DocBlock, type DocRun, type SaveImage, type TableCellModel } from '../../../main/docx'
import { createMarkdown } from '../../../main/hosts/markdown/language'
import { convertText, picturesOf } from './docx-blocks'

const markdown = createMarkdown()
const image: SaveImage = {
  mime: 'image/png',
  base64: 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  widthPx: 10,
  heightPx: 10,
}

async function converted(text: string) {
  const { blocks, options } = convertText(markdown, text, new Map([['a.png', image]]))
  return parseDocx(await saveDocx(await parseDocx(await buildBlankDocx()), blocks, options))
}

/** Texts with what they are: "# " a heading, "- " and "1. " items by their depth, "**" bold, "[…]" a link. */
function outline(block: DocBlock): string {
  // The order matters: pictures and tables are answered first, and what has no runs shows only its
  // type.
  if (block.type === 'image') return 'picture'
  if (block.type === 'table') return (block.table?.rows ?? []).map(row => row.map(wordsOfCell).join(' | ')).join('\n')
  if (!('runs' in block)) return block.type
  // Tells the kind of list and not the number, so the second item of a numbered list shows "1."
  // too. Without a list the mark is missing, and the level of the heading decides below, 0 for a
  // paragraph.
  const mark = block.list && `${'  '.repeat(block.list.ilvl)}${block.list.kind === 'bullet' ? '-' : '1.'} `
  // The first that fits wins, so a bold link shows as a link. `refInstr` marks a further reference
  // to a note that has been named before: "as 1".
  const runs = block.runs.map(({ text, bold, link, math, noteRef, refInstr, image: shown }) => {
    if (math) return 'formula'
    if (shown) return 'picture'
    if (noteRef) return `note ${noteRef.id}`
    if (refInstr) return `as ${text}`
    return link ? `[${text}]` : bold && block.type !== 'heading' ? `**${text}**` : text
  })
  return (mark ?? '#'.repeat(block.level ?? 0)) + runs.join('')
}

function wordsOfCell({ richParas = [] }: TableCellModel): string {
  const wordsOf = ({ text, link, image: shown }: DocRun): string => (shown ? 'picture' : link ? `[${text}]` : text)
  // A slash would show that a cell has several paragraphs; a line break within one stays a line
  // break.
  return richParas.map(({ runs }) => runs.map(wordsOf).join('')).join('/')
}

test('a text keeps its structure in Word', async () => {
  // The '' after each table is the empty paragraph that keeps it apart from the next. Of
  // `gone.png` only its text "y" is left, and nothing where it has none. A link to another file,
  // like `other.md`, becomes plain text.
  for (const [text, expected] of [
    ['# A\n\ntext **b** [c](https://x.example) [d](other.md)', ['#A', 'text **b** [c] d']],
    ['Ana\nPorto<br>\nPortugal\n![x](a.png)', ['Ana\nPorto\nPortugal\npicture']],
    ['- a\n  1. b\n  2. c\n- [x] d', ['- a', '  1. b', '  1. c', '☒\td']],
    ['a ![x](a.png) b ![y](gone.png) ![](gone.png)\n\n![x](a.png)', ['a picture b y ', 'picture']],
    ['- a ![](a.png)\n- b', ['- a picture', '- b']],
    ['| A | B |\n|---|---|\n| 1 | **2** |', ['A | B\n1 | 2', '']],
    ['| A | B |\n|---|---|\n| 1 ![](a.png) | [c](https://x.example) |', ['A | B\n1 picture | [c]', '']],
    [
      '<table><tr><th>A</th><td rowspan="2"><p>b</p><p>c</p></td></tr>\n<tr><td>d</td></tr><tr><td colspan="2">e</td></tr></table>',
      ['A | b\nc\nd | \ne', ''],
    ],
    ['x $a^2$ y[^1]\n\n[^1]: The note.', ['x formula ynote 1']],
    ['a[^x] b[^y] c[^x]\n\n[^x]: One.\n[^y]: Two.', ['anote 1 bnote 2 cas 1']],
    ['```\na\n  b\n```', ['a\n  b']],
    ['<h2 id="x">A</h2>\n<ul><li>b<ol><li>c</li></ol></li>\n<li><a href="#x">d</a></li></ul>\n\ne', ['##A', '- b', '  1. c', '- [d]', 'e']],
    ['[a](#the-lease-1) [b](#none)\n\n## The *lease*!\n\n## The lease', ['[a] b', '##The lease!', '##The lease']],
    ['<p>a <b>c</b><br>d &amp; <script>x()</script></p>', ['a **c**\nd & ']],
    ['# a <script>x()</script>b <style>p { top: 0 }</style><i>c</i>', ['#a b c']],
  ] as const) {
    const { blocks } = await converted(text)
    // The text is given as the message, so that a failure tells which case it was.
    expect(blocks.filter(({ hidden }) => !hidden).map(outline), text).toEqual(expected)
  }
})

test('columns of a table are as wide as what stands in them, and the table as the text', async () => {
  const { blocks } = await converted('| No. | Clause |\n|--|--|\n| 1 | The tenant pays the rent. |')
  // There is one table, so the flat list holds just its two widths.
  const [number, clause] = blocks.flatMap(block => (block.type === 'table' && block.table?.colWidthsTwips) || [])
  expect(number! + clause!).toBe(9026)
  expect(clause! / number!).toBeGreaterThan(4)
})

test('no word of a crowded table is broken while there is room, and a word without end takes no room from others', async () => {
  const long = 'The tenant pays the rent for each month in advance. '.repeat(3)
  const { blocks } = await converted(
    `| Date | Responsible | Text | More | Amount |\n|-|-|-|-|-|\n| 12/01/2027 | Ana | ${long} | ${'x'.repeat(200)} | 1.234,56 |`,
  )
  const widths = blocks.flatMap(block => (block.type === 'table' && block.table?.colWidthsTwips) || [])
  // Of Calibri at 11 points a letter takes some 105 twips, and the cell's margins 216.
  const fits = ['12/01/2027', 'Responsible', 'The tenant pays', 'xxx', '1.234,56'].map((word, at) => widths[at]! > word.length * 105 + 216)
  expect(fits).toEqual(Array(5).fill(true))
})

test('signatures and dates stand on the side where HTML has put them', async () => {
  const html =
    '<center>a</center>\n<p align="right">b</p><p>c</p><div style="text-align: right"><p>d</p><p>e</p></div><h2 align="center">f</h2>'
  const { blocks } = await converted(html)
  const paragraphs = blocks.flatMap(block => (!block.hidden && 'runs' in block ? [block] : []))
  // "c" shows that a side ends with its element, "d" and "e" that it reaches into the paragraphs
  // within.
  expect(paragraphs.map(({ format, runs }) => `${runs[0]!.text} ${format?.align}`)).toEqual([
    'a center',
    'b right',
    'c undefined',
    'd right',
    'e right',
    'f center',
  ])
})

test('paragraphs run in the direction of their script', async () => {
  const { blocks } = await converted('שלום world\n\n- 1. مرحبا\n\nhello שלום')
  const paragraphs = blocks.flatMap(block => (!block.hidden && 'runs' in block ? [block] : []))
  const textsFromRight = (runs: readonly DocRun[]): string[] => runs.flatMap(({ rtl, text }) => (rtl ? text : []))
  // The last paragraph begins with Latin letters and so runs from the left, but its Hebrew word is
  // still marked as running from the right.
  expect(paragraphs.map(({ format, runs }) => [format?.bidi, ...textsFromRight(runs)])).toEqual([
    [true, 'שלום'],
    [true, 'مرحبا'],
    [undefined, 'שלום'],
  ])
})

test('columns of a table run in the direction of its first words', async () => {
  const { blocks } = await converted('| البند | A |\n|:--|--|\n| b | الأجرة |\n\ntext\n\n| A | البند |\n|--|--|\n| 1 | 2 |')
  const tables = blocks.flatMap(block => (block.type === 'table' && block.table) || [])
  // First the direction of the table, then that of each cell, row by row. The second table begins
  // with "A", so its columns run from the left although a later cell does not.
  const directions = tables.map(({ bidiVisual, rows }) => [bidiVisual, ...rows.flat().map(({ richParas }) => richParas![0]!.bidi)])
  expect(directions).toEqual([
    [true, true, undefined, undefined, true],
    [undefined, undefined, true, undefined, undefined],
  ])
})

test('notes go to the foot of the page with all that they hold, and each numbered list counts anew', async () => {
  const { stories } = await converted(
    'a[^x] b[^x] c^[d ![](a.png)]\n\n[^x]: The [first](https://x.example) note^[e].\n\n    - f ![](a.png)',
  )
  // The stories hold their pictures as XML within strings, where `JSON.stringify` puts a backslash
  // before each quote. The two pictures stand in different notes and must not share a number.
  const ids = Array.from(JSON.stringify([...stories.values()]).matchAll(/<wp:docPr id=\\"(\d+)/g), ([, id]) => id)
  expect(new Set(ids).size).toBe(2)
  // The blank in front is the one put behind the note's number. The reference to the note "e" is
  // gone, as notes have none of their own, but its text is still a story below.
  const first = [' The [first] note.', '- f picture']
  expect(Array.from(stories.values(), blocks => blocks.map(outline))).toEqual([first, [' d picture'], [' e']])
  const { blocks } = await converted('1. a\n2. b\n\ntext\n\n5. c')
  // "a" and "b" share a list and "c" has another, so two numbers are left.
  expect(new Set(blocks.flatMap(block => ('list' in block && block.list ? [block.list.numId] : []))).size).toBe(2)
})

test('every picture is known before the text is converted', () => {
  // `a.png` occurs twice and is named once. The others show that references are followed, and that
  // entities in the attributes of HTML are resolved.
  expect(picturesOf(markdown, '![a](a.png) ![a][1]\n\n<img src="c&amp;d.png">\n\n- ![](a.png)\n\n[1]: b.png')).toEqual([
    'a.png',
    'b.png',
    'c&d.png',
  ])
})

test('links lead to the headings that they name, and lines that follow each other stay apart', () => {
  const { blocks } = convertText(markdown, '[a](#the-lease-1)\n\n# The lease\n\n# The lease\n\n---\n\n---', new Map())
  const generated = blocks.flatMap(block => (block.kind === 'generated' ? [block.block] : []))
  // The blocks are the paragraph, two headings and two lines, so 2 is the second heading, the one
  // that `the-lease-1` names.
  expect(generated[0]!.runs[0]!.link).toEqual({ href: `#${generated[2]!.bookmarks![0]}` })
  // The two differ only in a shade of grey that nobody sees.
  expect(generated[3]!.format).not.toEqual(generated[4]!.format)
})
