import { expect, test } from 'vitest'
import { lines, pdfStream, text } from '../../../../test/fakes/pdf'
import { analysed, shownPage } from '../../../../test/fakes/pdf-layout'
import type { ExtractedChar } from '../records'
import { groupIntoLines } from '.'

/** As wide as the page lets text be. */
const FULL = 'the seller shall deliver to the buyer all the documents that relate to the said property within thirty days from'

test('paragraphs end where their text shows it', async () => {
  for (const [what, content, expected] of [
    ['a short line ends one', [FULL, 'Here it ends.', FULL, FULL], [`${FULL} / Here it ends.`, `${FULL} / ${FULL}`]],
    ['lines without tall letters belong to those above', [FULL, FULL, 'news'], [`${FULL} / ${FULL} / news`]],
    ['so do lines that end early for a long word', [FULL, FULL.slice(0, 95), `uncharacteristically ${FULL.slice(0, 80)}`], 1],
    ['a full line below a heading goes on', ['Delivery', FULL, 'the keys.'], ['Delivery', `${FULL} / the keys.`]],
    ['"2." begins one, also below a full line', [`1. ${FULL} in`, `${FULL} in time.`, `2. ${FULL} in`, 'time.'], 2],
    ['so does "b)"', [`a) ${FULL} in`, `${FULL} in time;`, `b) ${FULL} in`, 'time.'], 2],
    ['and "2" before a dash', [`1 – ${FULL} in`, `${FULL} in time.`, `2 – ${FULL} in`, 'time.'], 2],
    ['an abbreviation is no label', [FULL, FULL, 'pp. 12 to 18.'], 1],
    ['nor is that of a name', [FULL, `${FULL.slice(0, -5)} Mr`, 'A. Brown has it.'], 1],
    ['"b." after "a." is one', ['a. The seller delivers what is asked for', 'b. The buyer pays'], 2],
    ['an address has a paragraph for each line', ['Mr Smith', '12 High Street, Second Floor', 'London'], 3],
    [
      'also in a narrow column',
      [
        'The Harbour Street Solicitors and Notaries of Portsmouth and the Isle of Wight, with Offices in Southampton',
        '1000-100 Lisboa',
        'Tel. +351 210 000 000',
        'office@firm.example',
        'VAT 1',
      ],
      5,
    ],
    ['and where its name is as wide as the cell', ['Smith and Jones Solicitors', '12 High Street', 'London EC1A 1BB'], 3],
    ['but not in a sentence', [`${FULL.slice(0, -4)} 12,`, '1000-100 Lisboa'], 1],
    ['so has a line that reaches further than those around it', [FULL, FULL, 'It ends.', FULL.slice(0, 70), 'and so on.'], 3],
    ['so have lines as short as each other', ['First section', 'First section', 'First section', 'First section'], 4],
  ] as const) {
    const blocks = await shownPage(lines(50, 700, content))
    expect(typeof expected === 'number' ? blocks.length : blocks, what).toEqual(expected)
  }
  // A line ends early for words that stay together, such as "Article 148".
  const binding = pdfStream('1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <20> <00A0> endbfchar')
  const font = '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding/ToUnicode 7 0 R>>'
  const bound = text(50, 676, 'Article 148 of the Code', 10, 'F3') + text(160, 676, FULL.slice(0, 70))
  const { irPages } = await analysed([lines(50, 700, [FULL, FULL.slice(0, 95)]) + bound], {
    objects: [font, binding],
    resources: '/Font<</F3 6 0 R>>',
  })
  expect(irPages[0]!.blocks).toHaveLength(1)
})

test('blanks that a line begins with, as lines to write on do, are none of the line above', () => {
  const char = (letter: string, originX: number, originY: number): ExtractedChar => {
    const box = { x0: originX, y0: originY, x1: originX + 5, y1: originY + 7 }
    const look = { fontSize: 10, fontWeight: 400, fontFamily: 'Arial', italic: false, color: '000000', angle: 0, hscale: 1 }
    const code = letter.codePointAt(0)!
    return { ...look, code, text: letter, box, looseBox: box, originX, originY, script: 'latin', isGenerated: code < 32, isHyphen: false }
  }
  const chars = [char('a', 50, 700), char('\n', 55, 700), char('\u2002', 52, 680), char('b', 60, 680)]
  expect(groupIntoLines(chars).map(line => line.chars.map(({ text: letter }) => letter).join(''))).toEqual(['a', 'b'])
})

test('an indent or a gap begins a paragraph, a larger font always does', async () => {
  const indented = lines(50, 700, [FULL, FULL]) + text(68, 676, FULL.slice(0, 104)) + lines(50, 664, [FULL, FULL])
  expect(await shownPage(indented)).toHaveLength(2)
  const references = [1, 2, 3].map(at => text(50, 740 - at * 40, `[${at}] ${FULL}`) + lines(66, 728 - at * 40, [FULL, 'Lisbon, 2009.']))
  expect(await shownPage(references.join(''))).toHaveLength(3)
  // A quotation with an indent of its own.
  const quoted = text(170, 676, FULL.slice(0, 80)) + lines(150, 664, [FULL.slice(0, 84), FULL.slice(0, 50)])
  expect(await shownPage(lines(50, 700, [FULL, 'It says:']) + quoted)).toHaveLength(2)
  // Headings may stand outside the text.
  const outside = [700, 640, 580].map(
    y =>
      text(50, y, 'A heading', 10, 'F2') +
      lines(
        85,
        y - 12,
        [0, 1, 2].map(() => FULL.slice(0, 97)),
      ),
  )
  expect(await shownPage(outside.join(''))).toHaveLength(6)
  expect(await shownPage(lines(50, 700, [FULL, FULL]) + lines(50, 668, [FULL, FULL]))).toHaveLength(2)
  // Where most paragraphs have a single line, most gaps are those between them.
  const whole = `${FULL} when`
  const single = [0, 1, 2].map(at => text(50, 700 - 24 * at, whole)).join('')
  expect(await shownPage(single + text(50, 640, 'it is paid'))).toEqual([whole, whole, `${whole} / it is paid`])
  const short = [FULL.slice(0, 95), 'I like leaves', FULL.slice(0, 60), 'It ends'].map((line, at) =>
    text(at === 1 ? 70 : 50, 700 - 25 * at, line),
  )
  expect(await shownPage(short.join(''))).toHaveLength(4)
  // Text that is set wider than the rest of the page.
  const wide = lines(50, 620, [FULL, 'and so on'], 10, 15)
  expect(await shownPage(lines(50, 700, [FULL, FULL, FULL, FULL]) + wide)).toEqual([expect.any(String), `${FULL} / and so on`])
  expect(await shownPage(text(50, 700, 'Heading', 18) + lines(50, 686, [FULL, FULL]))).toEqual(['Heading', `${FULL} / ${FULL}`])
})

test('verse keeps its lines, a few short clauses do not become verse', async () => {
  const verse = [
    'The curfew tolls the knell of parting day,',
    'The lowing herd wind slowly over the lea,',
    'The ploughman homeward plods,',
    'And leaves the world to me.',
  ]
  expect(await shownPage(lines(90, 700, verse) + lines(50, 600, [FULL, FULL]))).toHaveLength(2)
  // Nor does a heading with what stands below it.
  expect(await shownPage(text(50, 700, 'Heading', 12) + lines(50, 684, [FULL, 'It ends.'], 10, 15))).toEqual([
    'Heading',
    `${FULL} / It ends.`,
  ])
  const clauses = ['1. The seller delivers.', '2. The buyer pays.', '3. Nothing else.']
  expect(await shownPage(lines(50, 700, clauses))).toHaveLength(3)
})

test('letters that are drawn after their line belong into its gaps', async () => {
  const others = 'BT /F1 10 Tf 50 700 Td [(the rent is d) -556 (e at on) -500 (e)] TJ ET'
  const [whole] = await shownPage(`${others} BT /F1 10 Tf 102.25 700 Td [(u) -3059 (c)] TJ ET`)
  expect(whole).toBe('the rent is due at once')
})

test('a line that is stretched without any spaces is one', async () => {
  const words = ['The', 'landlord', 'of', 'these', 'premises', 'agrees'].map(word => `(${word})`).join(' -1300 ')
  expect(await shownPage(`BT /F1 10 Tf 50 700 Td [${words}] TJ ET ${text(50, 688, 'to it.')}`)).toEqual([
    'The landlord of these premises agrees / to it.',
  ])
})

test('alignment and justification are told by the edges of the lines', async () => {
  // Width of a line in the test font does not matter: word spaces are stretched to the same right edge.
  const stretched = [0, 1, 2, 3].map(row => `BT /F1 10 Tf ${2 - row * 0.02} Tw 50 ${700 - row * 12} Td (${FULL}) Tj ET`).join(' ')
  expect(await shownPage(`${stretched} ${text(50, 652, 'The end.')}`)).toEqual([
    `justify: ${[FULL, FULL, FULL, FULL].join(' / ')} / The end.`,
  ])
  // The hyphen of a divided word stands at the edge, though it is no letter of the text; "r" is as wide.
  const ends = ['r', '-', 'r', '-'].map(end => `${FULL.slice(0, 100)}${end}`)
  expect((await shownPage(lines(50, 700, [...ends, 'the end.'])))[0]).toMatch(/^justify: /)
  const centered = text(50, 760, FULL) + text(280, 700, 'A title here')
  expect((await shownPage(centered)).at(-1)).toBe('center: A title here')
  // Lines of a heading that are nearly as long as each other.
  const court = text(50, 760, FULL) + text(226.4, 700, 'IN THE COURT OF LISBON') + text(231.9, 686, 'FIRST CIVIL CHAMBERS')
  expect((await shownPage(court)).at(-1)).toBe('center: IN THE COURT OF LISBON ⏎ FIRST CIVIL CHAMBERS')
  expect((await shownPage(text(50, 760, FULL) + text(530, 700, 'Lisbon'))).at(-1)).toBe('right: Lisbon')
  // The lines of a letter's head end together, the second one is shorter by five letters.
  const street = 'Street of the Old Court 12, near Porto'
  const head = text(50, 760, FULL) + text(300, 700, `0000 ${street}`) + text(325.02, 688, street)
  expect((await shownPage(head)).slice(1).map(block => block.replace(/^\w+: /, ''))).toEqual([`0000 ${street}`, street])
  const party =
    text(50, 760, FULL) + text(180, 700, 'THE MINISTER FOR EDUCATION AND THE ATTORNEY') + text(456, 688, 'Defendants/Appellants')
  expect((await shownPage(party)).slice(1).map(block => block.replace(/^\w+: /, ''))).toEqual([
    'THE MINISTER FOR EDUCATION AND THE ATTORNEY',
    'Defendants/Appellants',
  ])
})

test('a word that a line end breaks is one word', async () => {
  const [paragraph] = await shownPage(
    lines(50, 700, ['The parties hereby enter into this agree-', 'ment of their own free will and under no']),
  )
  // The document has no hyphen there, and the mark that stands for it is not shown.
  expect(paragraph).toMatch(/agree-? \/ ment/)
})

test('accents that are drawn by themselves belong to their letters, and a space that is drawn over is none', async () => {
  const accented =
    'BT /F1 10 Tf 50 700 Td (na) Tj 11.12 0 Td (\\250) Tj -0.3 0 Td (\\357) Tj 2.8 0 Td (ve Licenc) Tj 38.2 0 Td (\\270) Tj 4 0 Td (a) Tj ET'
  expect(await shownPage(accented.replace('\\357', 'i'))).toEqual(['naïve Licença'])
  expect(await shownPage(`${text(50, 700, 'sodium ni ')}${text(92.8, 700, 'trite and more')}`)).toEqual(['sodium nitrite and more'])
})

test('letters drawn twice are read once, and spaces are found where the page draws none', async () => {
  expect(await shownPage(text(50, 700, 'Heavy') + text(50.3, 700, 'Heavy'))).toEqual(['Heavy'])
  expect(await shownPage(text(50, 700, 'Two') + text(72, 700, 'words'))).toEqual(['Two words'])
  // Letters that overlap by a rounding error are not set tight, so a wide one among them ends no word.
  expect(await shownPage('BT /F1 10 Tf -0.02 Tc 50 700 Td (nanna mannan banana) Tj ET')).toEqual(['nanna mannan banana'])
  // In columns: a space without a width, and a letter that reaches back over it.
  const italics = { objects: ['<</Type/Font/Subtype/Type1/BaseFont/Times-Italic>>'], resources: '/Font<</F3 6 0 R>>' }
  const row = `(${FULL.slice(0, 40)}) Tj [-250 ()] TJ 0.01 Tz ( ) Tj 100 Tz (join) Tj`
  const column = (x: number) => Array.from({ length: 30 }, (_, at) => `BT /F3 10 Tf ${x} ${700 - 12 * at} Td ${row} ET `).join('')
  expect((await shownPage(column(50) + column(300), italics)).join(' ')).not.toMatch(/[a-z]join/)
  const wide = 'BT /F1 14 Tf 12 Tc 50 700 Td (SUMMARY) Tj ET'
  expect(await shownPage(wide)).toEqual(['SUMMARY'])
})

test('text across the lines of a page is a paragraph apart, and letters that lean are italics', async () => {
  const body = lines(50, 700, [FULL, FULL, FULL, FULL])
  const draft = 'BT /F1 30 Tf 0.7 0.7 -0.7 0.7 200 640 Tm (DRAFT) Tj ET\n'
  const stamp = 'BT /F1 6 Tf 0 1 -1 0 20 640 Tm (Filed in court) Tj ET\n'
  expect(new Set(await shownPage(stamp + body + draft))).toEqual(
    new Set(['Filed in court', 'DRAFT', `${FULL} / ${FULL} / ${FULL} / ${FULL}`]),
  )
  const leaning = 'BT /F1 10 Tf 1 0 0.33 1 50 700 Tm (Whereas) Tj ET'
  const [block] = (await analysed([leaning])).irPages[0]!.blocks
  const [span] = block?.kind === 'text' ? block.lines[0]!.spans : []
  expect([span?.text, span?.italic, span?.fontSize]).toEqual(['Whereas', true, 10])
  // PDFium's boxes of such letters overlap.
  const words = 'The assistant answers questions about the open document.'
  expect(await shownPage(`BT /F1 10 Tf 1 0 0.27 1 50 700 Tm (${words}) Tj ET`)).toEqual([words])
})

test('text from the right is read as it is written', async () => {
  // The letters from "a" on are those of the Hebrew alphabet, and "~" is the point in the letter under it.
  const codes = pdfStream(
    'begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <61> <7A> <05D0> endbfrange 1 beginbfchar <7E> <05BC> endbfchar endcmap',
  )
  const font = '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding/ToUnicode 6 0 R>>'
  const options = { objects: [codes, font], resources: '/Font<</F1 3 0 R/F3 7 0 R>>' }
  for (const [what, content, expected] of [
    ['the number keeps its order', text(400, 700, '12 (cba) fed', 10, 'F3'), 'דהו (אבג) 12'],
    ['some programs name a bracket by what it does', text(400, 700, '12 )cba( fed', 10, 'F3'), 'דהו (אבג) 12'],
    ['a gap parts words', text(400, 700, 'cba', 10, 'F3') + text(420, 700, 'fed', 10, 'F3'), 'דהו אבג'],
    [
      'a line may begin with a number',
      text(417, 700, '2006', 10, 'F3') + text(414, 700, '.', 10, 'F3') + text(394, 700, 'cba', 10, 'F3'),
      '2006. אבג',
    ],
    ['a point goes to the letter that it is drawn on', text(400, 700, 'cba', 10, 'F3') + text(405, 700, '~', 10, 'F3'), 'אב\u05BCג'],
  ] as const)
    expect(await shownPage(content, options), what).toEqual([`right: ${expected}`])
})
