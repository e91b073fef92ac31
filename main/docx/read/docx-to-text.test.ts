/*
 * Builds small Word bodies out of markup strings, packs them with `docxBytes` and compares what is
 * read back with exact text. The helpers nest as the format does: runs go into paragraphs,
 * paragraphs into cells or boxes, cells into tables. Most tests go through `docxToText`, which
 * gives the words with light marks of structure; the others go through `annotatedText`, which adds
 * notes, tracked changes and comments below them. Line breaks, separators and the order of lines
 * are part of what is compared.
 */
import { expect, test } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import { annotatedText } from './docx-remarks'
import { docxToText } from './docx-to-text'

const text = (content: string): string => `<w:r><w:t xml:space="preserve">${content}</w:t></w:r>`
/**
 * `pPr` is the inside of the properties element. When it is empty the element is left out
 * altogether, since `''` falls through the `&&`.
 */
const paragraph = (content: string, pPr = ''): string => `<w:p>${pPr && `<w:pPr>${pPr}</w:pPr>`}${content}</w:p>`
/**
 * The change has an author but no date, so the lines told of it begin with "A, " and go straight
 * on to the place.
 */
const deleted = (content: string): string => `<w:del w:author="A"><w:r><w:delText>${content}</w:delText></w:r></w:del>`
const cell = (content: string, tcPr = ''): string => `<w:tc>${tcPr && `<w:tcPr>${tcPr}</w:tcPr>`}${content}</w:tc>`
/**
 * Each argument is one whole row: cells of the same row are joined with `+`, while a comma starts
 * a new row. Row properties such as `w:trPr` go in front of the cells in the same string.
 */
const table = (...rows: string[]): string => `<w:tbl>${rows.map(row => `<w:tr>${row}</w:tr>`).join('')}</w:tbl>`
/**
 * The content must be whole paragraphs, because a box holds body content and not bare runs.
 */
const box = (content: string): string =>
  `<w:r><w:drawing><wp:anchor><wps:wsp><wps:txbx><w:txbxContent>${content}</w:txbxContent></wps:txbx></wps:wsp></wp:anchor></w:drawing></w:r>`
/**
 * A drawing without words. It must add no line of its own and must not cost the paragraph its text
 * or its number.
 */
const rectangle =
  '<w:r><w:drawing><wp:anchor><wps:wsp><wps:spPr><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></wps:spPr></wps:wsp></wp:anchor></w:drawing></w:r>'
const olderBox = `<w:r><w:pict><v:shape><v:textbox><w:txbxContent>${paragraph(text('box'))}</w:txbxContent></v:textbox></v:shape></w:pict></w:r>`
/**
 * The file counts outline levels from zero: `outline(2)` writes 1 and is read as `##`.
 * `outline(8)` writes 7, which would be eight marks but is capped at six.
 */
const outline = (level: number): string => `<w:outlineLvl w:val="${level - 1}"/>`
/**
 * The letters stand in `m:t` and not in `w:t`, so a reader that looks only at the text of runs
 * would lose them.
 */
const equation = '<m:oMathPara><m:oMath><m:r><m:t>a=b</m:t></m:r></m:oMath></m:oMathPara>'
const object = '<w:r><w:object><o:OLEObject ProgID="X.1"/></w:object></w:r>'
const tocLine = `${text('1')}<w:r><w:tab/></w:r>${text('Scope')}<w:r><w:tab/></w:r>${text('7')}`

// Paragraphs of one cell are joined by a space, cells by ` | `, and a nested table follows the
// whole row that holds it: `a | b`, then `inner`. An empty paragraph or row still gives an empty
// line, hence the `\n` at the end of some results. The list item has no numbering definition here
// and falls back to `-`. A paragraph, row or cell that is itself marked as deleted goes without
// leaving a line or a separator.
test('the text of a document, with marks of its structure', async () => {
  for (const [body, expected] of [
    [
      paragraph(text('Title'), outline(2)) + paragraph(text('x'), '<w:numPr><w:numId w:val="1"/></w:numPr>') + paragraph(''),
      '## Title\n- x\n',
    ],
    [paragraph(text('Deep'), outline(8)), '###### Deep'],
    [table(cell(paragraph(text('a')) + paragraph(text('b'))) + cell(paragraph(text('c'))), cell(paragraph(''))), 'a b | c\n'],
    // Neither the number of a note nor what is struck out may join the words around it.
    [paragraph(`${text('EUR 500')}<w:r><w:footnoteReference w:id="1"/></w:r>${text('.')}`), 'EUR 500.'],
    [paragraph(`${text('EUR ')}${deleted('100')}<w:ins w:author="A">${text('120')}</w:ins>`), 'EUR 120'],
    [paragraph(deleted('gone'), '<w:rPr><w:del w:author="A"/></w:rPr>') + paragraph(text('x')), 'x'],
    [table(`<w:trPr><w:del w:author="A"/></w:trPr>${cell(paragraph(text('old')))}`, cell(paragraph(text('new')))), 'new'],
    [table(cell(paragraph(text('a')), '<w:cellDel w:author="A"/>') + cell(paragraph(text('b') + deleted('c')))), 'b'],
    [
      table(
        cell(
          paragraph(
            '<w:r><w:fldChar w:fldCharType="begin"/><w:instrText>REF x</w:instrText><w:fldChar w:fldCharType="separate"/><w:t>§ 3</w:t><w:fldChar w:fldCharType="end"/></w:r>',
          ),
        ),
      ),
      '§ 3',
    ],
    // Nothing is lost beside drawings and equations, nor inside tables.
    [paragraph(text('The Seller pays') + box(paragraph(text('box')) + paragraph(text('more')))), 'The Seller pays\nbox\nmore'],
    [paragraph(text('The Seller pays') + rectangle), 'The Seller pays'],
    [paragraph(text('beside') + olderBox), 'beside\nbox'],
    [paragraph(text('where ') + equation), 'where a=b'],
    [paragraph(text('beside') + object + box(paragraph(text('box')))), 'beside\nbox'],
    [table(cell(paragraph(text('r') + equation))), 'ra=b'],
    [paragraph(box(paragraph(equation))), 'a=b'],
    [paragraph(`<w:fldSimple w:instr="SEQ x">${text('1')}</w:fldSimple><m:oMath><m:r><m:t>a</m:t></m:r></m:oMath>`), '1a'],
    [paragraph(equation + box(paragraph(text('box')))), 'a=b\nbox'],
    [paragraph(`${text('damaged')}<w:r></w:x>`), 'damaged'],
    [table(cell(paragraph(text('a')) + table(cell(paragraph(text('inner'))))) + cell(paragraph(text('b')))), 'a | b\ninner'],
    [paragraph(tocLine, '<w:pStyle w:val="TOC1"/>'), '1\tScope\t7'],
    [`<w:ins w:author="A">${paragraph(text('one'))}${paragraph(text('two'))}</w:ins>`, 'one\ntwo'],
    [`<w:customXml>${paragraph(text('one'))}${paragraph(text('two'))}</w:customXml><w:sectPr/>`, 'one\ntwo'],
  ] as const) {
    // The body is also the message of the assertion, so that a failure in the loop shows which
    // case it was.
    expect(await docxToText(await docxBytes(body)), body).toBe(expected)
  }
})

test('clauses have the numbers by which they are cited', async () => {
  const level = (ilvl: number, sign: string, format: string) =>
    `<w:lvl w:ilvl="${ilvl}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${sign}"/></w:lvl>`
  // The third level is a bullet: its sign is dropped for `-`, as bullets are not cited.
  const numbering = `<w:numbering xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:abstractNum w:abstractNumId="0">${level(0, '%1.', 'decimal')}${level(1, '%1.%2', 'decimal')}${level(2, '\u2022', 'bullet')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`
  const clause = (ilvl: number, words: string) => paragraph(text(words), `<w:numPr><w:ilvl w:val="${ilvl}"/><w:numId w:val="1"/></w:numPr>`)
  const bytes = await docxBytes(clause(0, 'Rent') + clause(1, 'It is 900') + clause(2, 'monthly') + clause(0, 'Deposit'), {
    'word/numbering.xml': numbering,
    'word/_rels/document.xml.rels':
      '<Relationships><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/numbering" Target="numbering.xml"/></Relationships>',
  })
  // `1.1` takes its first figure from the clause above it. The bullet in between does not disturb
  // the count of the top level, so the next clause there is 2.
  expect(await docxToText(bytes)).toBe('1. Rent\n1.1 It is 900\n- monthly\n2. Deposit')
})

test('the first and the last paragraph of a content control are there, also with a field', async () => {
  // Only what stands between `separate` and `end` is the result of the field. The instruction `SEQ
  // a` must not reach the text.
  const field = (result: string): string =>
    `<w:p><w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>SEQ a</w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>${result}</w:t></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r></w:p>`
  // The opening tags of the control belong to the first paragraph and the closing tags to the
  // last, so neither is well-formed alone. `withoutShell` cuts them off before the paragraph is
  // parsed; the fields make these two take that path.
  const body = `<w:sdt><w:sdtPr/><w:sdtContent>${field('first')}<w:p><w:r><w:t>middle</w:t></w:r></w:p>${field('last')}</w:sdtContent></w:sdt>`
  expect(await docxToText(await docxBytes(body))).toBe('first\nmiddle\nlast')
})

test('a reader who does not see the pages is told of notes, changes and comments too', async () => {
  const by = 'w:author="Ana" w:date="2026-03-02T10:00:00Z"'
  // One word serves as the id, the end of the type and the name of the file.
  const relationship = (part: string) =>
    `<Relationship Id="${part}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/${part}" Target="${part}.xml"/>`
  const w = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
  // The comment spans only `EUR `, which is later quoted without its space. The reference to the
  // note comes last and must leave no figure behind 120.
  const bytes = await docxBytes(
    paragraph(
      `<w:commentRangeStart w:id="0"/>${text('EUR ')}<w:commentRangeEnd w:id="0"/><w:del ${by}><w:r><w:delText>100</w:delText></w:r></w:del><w:ins ${by}>${text('120')}</w:ins><w:r><w:footnoteReference w:id="1"/></w:r>`,
    ),
    {
      'word/footnotes.xml': `<w:footnotes ${w}><w:footnote w:id="1">${paragraph(text('A month'))}</w:footnote></w:footnotes>`,
      'word/comments.xml': `<w:comments ${w}><w:comment w:id="0" w:author="Rui">${paragraph(text('Too high?'))}</w:comment></w:comments>`,
      'word/_rels/document.xml.rels': `<Relationships>${relationship('footnotes')}${relationship('comments')}</Relationships>`,
    },
  )
  // Both changes quote the paragraph as it reads once they are accepted, so even the deletion of
  // 100 is placed in "EUR 120". Of the time of a change only the day is told.
  expect(await annotatedText(bytes)).toBe(
    'EUR 120\n\nNotes:\n- A month\n\nTracked changes, which the text has as if they were accepted:\n' +
      '- Ana, 2026-03-02, the paragraph "EUR 120": deleted "100"\n- Ana, 2026-03-02, the paragraph "EUR 120": added "120"\n\n' +
      'Comments:\n- the paragraph "EUR 120", on "EUR": Rui: Too high?',
  )
})

test('what was changed is told with its whole place, also in a table', async () => {
  const levels = ['Cláusula %1.ª', '%2.', '(%3)'].map(
    (lvlText, ilvl) =>
      `<w:lvl w:ilvl="${ilvl}"><w:start w:val="1"/><w:numFmt w:val="${ilvl < 2 ? 'decimal' : 'lowerLetter'}"/><w:lvlText w:val="${lvlText}"/></w:lvl>`,
  )
  const numbering = `<w:numbering><w:abstractNum w:abstractNumId="0">${levels.join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`
  const clause = (ilvl: number, content: string): string =>
    paragraph(content, `<w:numPr><w:ilvl w:val="${ilvl}"/><w:numId w:val="1"/></w:numPr>`)
  // The empty clauses are there to be counted. The second one makes the top level 2 and restarts
  // the level below, so both `a` and `b` are number 1 and only the whole place tells them apart.
  const body =
    clause(0, '') +
    clause(1, text('a')) +
    clause(0, '') +
    clause(1, deleted('b')) +
    clause(2, text('c') + deleted('d')) +
    table(cell(paragraph(text('e') + deleted('f'))))
  const told = await annotatedText(await docxBytes(body, { 'word/numbering.xml': numbering }))
  // The place joins the signs of all levels above: `Cláusula 2.ª`, then `1` without its full stop,
  // then `(a)`. A paragraph without a number is named by the words left in it, here `e`. The text
  // and the heading above these three lines are cut off.
  expect(told.split('\n').slice(-3)).toEqual([
    '- A, Cláusula 2.ª 1: deleted "b"',
    '- A, Cláusula 2.ª 1(a): deleted "d"',
    '- A, the paragraph "e": deleted "f"',
  ])
})

test('clauses and rows that were added or deleted whole are told as changes too', async () => {
  // Both the words and the paragraph mark carry the change. `mark` is declared further down, which
  // works because `whole` is first called after that.
  const whole = (kind: 'ins' | 'del', words: string): string =>
    paragraph(
      `<w:${kind} w:author="A">${kind === 'ins' ? text(words) : `<w:r><w:delText>${words}</w:delText></w:r>`}</w:${kind}>`,
      mark(kind),
    )
  const mark = (kind: string): string => `<w:rPr><w:${kind} w:author="A"/></w:rPr>`
  const row = (kind: string, content: string): string => `<w:trPr><w:${kind} w:author="A"/></w:trPr>${cell(content)}`
  // June is marked only on its row, while July and Annex are marked on the row and on the
  // paragraph inside it. Either way one change must come out.
  const body =
    paragraph(text('Rent')) +
    whole('ins', 'Penalty') +
    whole('del', 'Warranty') +
    table(cell(paragraph(text('May'))), row('ins', paragraph(text('June'))), row('del', whole('del', 'July'))) +
    table(row('ins', whole('ins', 'Annex')))
  const told = await annotatedText(await docxBytes(body))
  const changes = { Penalty: 'added', Warranty: 'deleted', June: 'added', July: 'deleted', Annex: 'added' }
  // The whole list is compared, so a change told twice or out of order fails too; the keys of
  // `changes` stand in the order of the document. A paragraph that is gone altogether is named by
  // its deleted words.
  expect(told.split('\n').filter(line => line.startsWith('- '))).toEqual(
    Object.entries(changes).map(([words, change]) => `- A, the paragraph "${words}": ${change} "${words}"`),
  )
})

test('clauses count whatever else they hold, also in tables', async () => {
  const numbering =
    '<w:numbering><w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>'
  const clause = (content: string): string => paragraph(content, '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>')
  const field = `<w:fldSimple w:instr="MERGEFIELD x">${text('ACME')}</w:fldSimple>`
  // A field, a table and a drawing each stand in a numbered paragraph. If one of them were passed
  // over in the count, Term would not be 5.
  const body =
    clause(text('Parties')) +
    clause(text('Paid by ') + field) +
    table(cell(clause(text('Rent')))) +
    clause(rectangle) +
    clause(text('Term'))
  const read = await docxToText(await docxBytes(body, { 'word/numbering.xml': numbering }))
  // A clause without words still has the space that follows its number, so lines are trimmed
  // before they are compared.
  expect(read.split('\n').map(line => line.trim())).toEqual(['1. Parties', '2. Paid by ACME', '3. Rent', '4.', '5. Term'])
})
