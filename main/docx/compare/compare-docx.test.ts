// What a comparison shows, and what the document that it makes must have. That nothing is lost or added is held by real documents
// (`test/corpus/docx-comparison.test.ts`).

import { expect, test } from 'vitest'
import { openFile } from '../../../test/fakes/docs-file'
import { shownText } from '../../../test/fakes/docs-document'
import { docxBytes } from '../../../test/fakes/docx'
import { ZipArchive } from '../../files/zip'
import { compareDocx } from './compare-docx'

const CHANGE = { author: 'Ana', date: '2027-01-01T09:00:00Z' }

/**
 * The text goes into the XML as it stands, so it must not hold markup characters. `preserve` keeps
 * spaces at its ends, which some of the expected results show.
 */
const paragraph = (text: string, properties = ''): string => `<w:p>${properties}<w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
/**
 * Makes a document of lines: each is a paragraph, or a table row if it starts with "|". Rows that
 * follow each other are then wrapped in one table, so '|a|b|\nEnd' gives a table with two cells
 * and a paragraph behind it.
 */
const body = (text: string): string =>
  text
    .split('\n')
    .map(line => (line.startsWith('|') ? `<w:tr>${cells(line)}</w:tr>` : paragraph(line)))
    .join('')
    .replace(/(?:<w:tr>.*?<\/w:tr>)+/g, rows => `<w:tbl><w:tblPr/><w:tblGrid/>${rows}</w:tbl>`)
/**
 * A row has to end with "|" too, because the first and the last character are cut off before
 * splitting: '|Water|20,00|' gives the cells 'Water' and '20,00'. Each cell holds a paragraph,
 * without which it would not be valid.
 */
const cells = (line: string): string =>
  line
    .slice(1, -1)
    .split('|')
    .map(text => `<w:tc><w:tcPr/>${paragraph(text)}</w:tc>`)
    .join('')

/**
 * Opens the result as a document and shows its text with the changes: [-gone-], [+new+], and ¶- or
 * ¶+ where the end of a paragraph is deleted or inserted.
 */
const compared = async (old: string, now: string): Promise<string> => {
  const { bytes } = await compareDocx(await docxBytes(old), await docxBytes(now), CHANGE)
  return shownText({ doc: (await openFile(bytes)).state.doc })
}

test('changes are told as somebody would have made them', async () => {
  // Both sentences are long enough to hold the alignment and to count as split off: `blocks.ts`
  // asks for 12 and 15 letters, and these have 44 and 37.
  const clause = 'The lessee pays the rent on the first day of each month.'
  const other = 'Works of repair are borne by the lessor alone.'
  // Where the last paragraph goes, it is the end of the one before that is marked as deleted,
  // since the final end of a document cannot be. A cut paragraph keeps its words unmarked: only
  // the space at the cut is deleted and an end inserted, and joining is the reverse.
  for (const [old, now, expected] of [
    // Whole words, and numbers as one.
    ['a rent of 1.250,00 euros', 'a rent of 1.180,50 euros', 'a rent of [-1.250,00-][+1.180,50+] euros'],
    // What happens to stay between other words goes with them.
    ['the old house in a small town', 'the new flat in a large city', 'the [-old house in a small town-][+new flat in a large city+]'],
    [`${clause}\n${other}`, `${clause}\nIt may be paid in cash.\n${other}`, `${clause}\n[+It may be paid in cash.+]¶+\n${other}`],
    [`${clause}\n${other}`, other, `[-${clause}-]¶-\n${other}`],
    // The last paragraph stays one.
    [`${clause}\n${other}`, clause, `${clause}¶-\n[-${other}-]`],
    [clause, `${clause}\n${other}`, `${clause}¶+\n[+${other}+]`],
    // Cut in two, and joined.
    [`${clause} ${other}\nEnd`, `${clause}\n${other}\nEnd`, `${clause}[- -]¶+\n${other}\nEnd`],
    [`${clause}\n${other}\nEnd`, `${clause} ${other}\nEnd`, `${clause}¶-\n[+ +]${other}\nEnd`],
  ] as const)
    expect(await compared(body(old), body(now)), now).toBe(expected)
})

test('rows and columns of a table are new or gone as such, and all other cells are compared', async () => {
  const old = '|Item|Who pays|Euros|\n|Water|the lessee|20,00|\n|Power|the lessee|60,00|\nEnd'
  // The second entry names the mark that the XML must have: 'del' for a row, 'cellDel' for the
  // cells of a column, nothing where only words differ. The expected text is a part of the whole,
  // with each cell on a line of its own.
  for (const [now, rows, expected] of [
    [
      '|Item|Who pays|Euros|\n|Water|the lessor|25,00|\n|Power|the lessee|60,00|\nEnd',
      '',
      'Water\nthe [-lessee-][+lessor+]\n[-20,00-][+25,00+]\nPower',
    ],
    ['|Item|Who pays|Euros|\n|Power|the lessee|60,00|\nEnd', 'del', '[-Water-]¶-\n[-the lessee-]¶-\n[-20,00-]¶-\nPower'],
    ['|Item|Euros|\n|Water|20,00|\n|Power|60,00|\nEnd', 'cellDel', 'Item\n[-Who pays-]¶-\nEuros\nWater\n[-the lessee-]¶-\n20,00'],
  ] as const) {
    const { bytes } = await compareDocx(await docxBytes(body(old)), await docxBytes(body(now)), CHANGE)
    const { state, xml } = await openFile(bytes)
    expect(shownText({ doc: state.doc })).toContain(expected)
    // The text alone cannot tell a deleted row from one whose cells were emptied; the mark in the
    // row's properties does.
    if (rows === 'del') expect(xml).toMatch(/<w:trPr><w:del /)
    // Checked for all three, so that a changed word or a deleted row must not mark cells as
    // deleted.
    expect(xml.includes('<w:cellDel ')).toBe(rows === 'cellDel')
  }
})

test('a bookmark where somebody has written last parts no word', async () => {
  const run = (text: string): string => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
  // Word leaves the bookmark `_GoBack` at the place of the last edit, which may be inside a word.
  const mark = '<w:bookmarkStart w:id="0" w:name="_GoBack"/><w:bookmarkEnd w:id="0"/>'
  // "paragraph" is spread over two runs with the bookmark between them. It still has to be
  // compared as one word, so that only "short" is gone.
  const now = `<w:p>${run('A para')}${mark}${run('graph')}</w:p>`
  expect(await compared(body('A short paragraph'), now)).toBe('A [-short -]paragraph')
})

test('a clause that stands elsewhere was moved', async () => {
  // Each has more than the 20 letters that `findMoves` asks for; shorter ones would be shown as
  // deleted and inserted.
  const clauses = [
    'Disputes belong before the courts of Lisbon.',
    'The rent is due on the first day.',
    'No works without consent of the lessor.',
  ]
  // The first clause goes behind the third. 'End' closes both versions, so that the move does not
  // touch the last paragraph, which has rules of its own.
  const [old, now] = [clauses, [...clauses.slice(1), clauses[0]!]].map(lines => body([...lines, 'End'].join('\n')))
  const { bytes } = await compareDocx(await docxBytes(old!), await docxBytes(now!), CHANGE)
  const { xml } = await openFile(bytes)
  const moves = Array.from(xml.matchAll(/<w:(moveFrom|moveTo)RangeStart [^>]*w:name="(\w+)"/g), ([, way, name]) => [way, name])
  // The name is made from a running number, so the test takes it from the result. What counts is
  // that there are two marks, first the place left and then the new one, and that they share a
  // name.
  expect(moves).toEqual([
    ['moveFrom', moves[0]![1]],
    ['moveTo', moves[0]![1]],
  ])
  // Moved words must not be told a second time as deleted and inserted. The space in the pattern
  // keeps `w:delText` out of it.
  expect(xml).not.toMatch(/<w:(?:ins|del) /)
})

test('formats are told apart by what they say, and the old ones are kept', async () => {
  const run = (properties: string): string => `<w:p><w:r><w:rPr>${properties}</w:rPr><w:t>Rent</w:t></w:r></w:p>`
  // `w:b` without a value means the same as "true", and the language is no visible format. A value
  // of "0" turns bold off, which is a change.
  for (const [old, now, isSame] of [
    ['<w:b/><w:sz w:val="22"/>', '<w:b w:val="true"/><w:sz w:val="22"/><w:lang w:val="pt-PT"/>', true],
    ['<w:b/>', '<w:b w:val="0"/>', false],
  ] as const) {
    const compared = await compareDocx(await docxBytes(run(old)), await docxBytes(run(now)), CHANGE)
    expect(compared.isSame).toBe(isSame)
    const { xml } = await openFile(compared.bytes)
    // A change of format carries the old properties whole, so that rejecting it can bring them
    // back.
    expect(xml.includes(`<w:rPr>${old}</w:rPr></w:rPrChange>`)).toBe(!isSame)
  }
})

test('what another program writes once more beside the style is no change', async () => {
  const properties = '<w:keepNext/><w:spacing w:before="240" w:after="120"/><w:jc w:val="center"/>'
  const style = (id: string, name: string, rest: string): string =>
    `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/>${rest}</w:style>`
  // The default size of 22 half-points, which is 11 pt, comes from the document and not from the
  // style. The first case below repeats it on the run.
  const styles = `<w:styles><w:docDefaults><w:rPrDefault><w:rPr><w:sz w:val="22"/></w:rPr></w:rPrDefault></w:docDefaults>${style(
    'T',
    'Title',
    `<w:pPr>${properties}</w:pPr><w:rPr><w:b/></w:rPr>`,
  )}</w:styles>`
  const title = (pPr: string, rPr: string): Promise<Uint8Array> =>
    docxBytes(`<w:p><w:pPr><w:pStyle w:val="T"/>${pPr}</w:pPr><w:r><w:rPr>${rPr}</w:rPr><w:t>Lease</w:t></w:r></w:p>`, {
      'word/styles.xml': styles,
    })
  // The old version leaves everything to the style. The first case repeats the style and the
  // defaults, with zero indent, no italics and no underline, and so changes nothing. The others go
  // against the style: left instead of centred, and bold turned off.
  for (const [pPr, rPr, isSame] of [
    [`${properties}<w:ind w:left="0"/>`, '<w:b/><w:i w:val="false"/><w:sz w:val="22"/><w:u w:val="none"/>', true],
    ['<w:jc w:val="left"/>', '', false],
    ['', '<w:b w:val="0"/>', false],
  ] as const)
    expect((await compareDocx(await title('', ''), await title(pPr, rPr), CHANGE)).isSame, pPr + rPr).toBe(isSame)
})

test('references, pictures, controls, contents and tables that another program has written in its own words are no changes', async () => {
  const run = (content: string, format = ''): string => `<w:r>${format}${content}</w:r>`
  // An empty element may be written with an end tag or without; both are the same XML.
  const mark = (type: string, isLong: boolean): string => `<w:fldChar w:fldCharType="${type}"${isLong ? '></w:fldChar>' : '/>'}`
  // A given format also switches to the long form of the first marks. The shown part stands
  // between the runs and not in one, as it consists of runs itself and may hold another field.
  const field = (instruction: string, shown: string, format = ''): string =>
    [mark('begin', format !== ''), `<w:instrText xml:space="preserve">${instruction}</w:instrText>`, mark('separate', format !== '')]
      .map(content => run(content, format))
      .join('') +
    shown +
    run(mark('end', false), format)
  // Sizes are in EMU, 914,400 to the inch. The two versions differ by a single unit, as rounding
  // in another program would leave it.
  const picture = (size: number, more: string): string =>
    run(
      `<w:drawing><wp:inline><wp:extent cx="${size}" cy="914400"/>${more}<pic:pic><a:blip r:embed="rId1"/></pic:pic></wp:inline></w:drawing>`,
    )
  const control = (names: string): string =>
    `<w:sdt><w:sdtPr>${names}</w:sdtPr><w:sdtContent>${run('<w:t>Ana</w:t>')}</w:sdtContent></w:sdt>`
  // Puts the contents into a control as a block, where the old version has a bare paragraph.
  const inContents = (content: string): string =>
    `<w:sdt><w:sdtPr><w:docPartObj><w:docPartGallery w:val="Table of Contents"/></w:docPartObj></w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`
  const table = (tblPr: string, tcPr: string): string =>
    `<w:tbl><w:tblPr>${tblPr}</w:tblPr><w:tblGrid/><w:tr><w:tc><w:tcPr>${tcPr}</w:tcPr>${paragraph('900')}</w:tc></w:tr></w:tbl>`
  const text = (clause: string): string => run(`<w:t>${clause}</w:t>`)
  const [words, tab, page] = [run('<w:t>Rent</w:t>'), run('<w:tab/>'), run('<w:t>1</w:t>')]
  // Says nothing about the format, but is not an empty string, and so makes `field` write its long
  // form.
  const plain = '<w:rPr></w:rPr>'
  // Here the page field holds only the number. In the new version it encloses the whole line of
  // the contents, with the same words shown.
  const old = [
    `<w:p>${field(' TOC \\o "1-1" ', `${words}${tab}${field(' PAGEREF _Toc1 \\h ', page)}`)}</w:p>`,
    `<w:p>${text('See clause ')}${field(' REF _Ref1 \\r \\h ', text('2.1'))}${picture(914_400, '')}${control('<w:alias w:val="Client"/><w:tag w:val="c"/>')}</w:p>`,
    table('<w:tblW w:w="0"/><w:tblBorders><w:left w:val="single"/></w:tblBorders>', ''),
  ]
  // Differs from the old version in wording: spaces in the instructions, "start" for "left", a
  // border on the only cell instead of the table, a control without its tag. Only `clause`, the
  // shown result of the reference, can be a real change.
  const now = (clause: string): string[] => [
    inContents(
      `<w:p><w:pPr><w:tabs><w:tab w:val="right" w:pos="9000"/></w:tabs></w:pPr>${field(' TOC \\o "1-1" ', field('PAGEREF _Toc1 \\h', `${words}${tab}${page}`, plain), plain)}</w:p>`,
    ),
    `<w:p>${text('See clause ')}${field(' REF _Ref1  \\r \\h', text(clause), plain)}${picture(914_399, '<wp:effectExtent l="0"/>')}${control('<w:alias w:val="Client"/>')}</w:p>`,
    table('<w:tblW w:w="0"/><w:jc w:val="start"/>', '<w:tcBorders><w:start w:val="single"/></w:tcBorders>'),
  ]
  const end = paragraph('End')
  // Lists the marks of change in the order of the document. An empty list means that nothing was
  // found to differ.
  const changes = async (clause: string): Promise<string[]> => {
    const { bytes } = await compareDocx(await docxBytes([...old, end].join('')), await docxBytes([...now(clause), end].join('')), CHANGE)
    return Array.from((await openFile(bytes)).xml.matchAll(/<w:(ins|del|\w+Change) /g), ([, name]) => name!)
  }
  expect(await changes('2.1')).toEqual([])
  // The counterpart to the empty list: among all the differences in writing, one changed number
  // must still be found, and nothing besides it.
  expect(await changes('2.2')).toEqual(['del', 'ins'])
})

test('what only the old version has comes along: its styles, lists, notes, pictures and addresses', async () => {
  // Ids follow the order of the targets, from rId1 on. A target with a colon is an address outside
  // of the package and needs the external mode.
  const rels = (...targets: [kind: string, target: string][]): string =>
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${targets
      .map(([kind, target], index) => {
        const mode = target.includes(':') ? ' TargetMode="External"' : ''
        const type = `http://schemas.openxmlformats.org/officeDocument/2006/relationships/${kind}`
        return `<Relationship Id="rId${index + 1}" Type="${type}" Target="${target}"${mode}/>`
      })
      .join('')}</Relationships>`
  // Ids are positions, so the first style has id 1 in both versions while its name differs.
  const styles = (...names: string[]): string =>
    `<w:styles>${names.map((name, index) => `<w:style w:type="paragraph" w:styleId="${index + 1}"><w:name w:val="${name}"/></w:style>`).join('')}</w:styles>`
  const numbering = (text: string): string =>
    `<w:numbering><w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:lvlText w:val="${text}"/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`
  const notes = (text: string): string => `<w:footnotes><w:footnote w:id="1">${paragraph(text)}</w:footnote></w:footnotes>`
  const types =
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="png" ContentType="image/png"/></Types>'
  // rId4 is the picture because three relationships of `structure` come before it; the link that
  // follows is rId5.
  const picture = '<w:r><w:drawing><wp:inline><wp:docPr id="1" name="a"/><a:blip r:embed="rId4"/></wp:inline></w:drawing></w:r>'
  const list = '<w:pPr><w:pStyle w:val="1"/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr></w:pPr>'
  // Both versions use the same ids and paths for different contents. Whatever comes from the old
  // one therefore cannot simply keep its id, or it would point to the new one's style, list or
  // note.
  const common = (style: string, number: string, note: string) => ({
    '[Content_Types].xml': types,
    'word/styles.xml': styles(style),
    'word/numbering.xml': numbering(number),
    'word/footnotes.xml': notes(note),
  })
  const structure: [string, string][] = [
    ['styles', 'styles.xml'],
    ['numbering', 'numbering.xml'],
    ['footnotes', 'footnotes.xml'],
  ]
  const old = await docxBytes(
    `<w:p>${list}${picture}<w:r><w:t>Only the old version says this.</w:t></w:r><w:r><w:footnoteReference w:id="1"/></w:r><w:hyperlink r:id="rId5"><w:r><w:t>here</w:t></w:r></w:hyperlink></w:p>${paragraph('End')}`,
    {
      ...common('Old clause', '%1)', 'An old note'),
      'word/_rels/document.xml.rels': rels(...structure, ['image', 'media/image1.png'], ['hyperlink', 'https://old.example/']),
      'word/media/image1.png': new Uint8Array([1, 2, 3]),
    },
  )
  // Has a picture at the same path with other bytes, and no link.
  const now = await docxBytes(
    `<w:p>${list}<w:r><w:t>Something else stands there now, in other words.</w:t></w:r><w:r><w:footnoteReference w:id="1"/></w:r></w:p>${paragraph('End')}`,
    {
      ...common('New clause', '%1.', 'A new note'),
      'word/_rels/document.xml.rels': rels(...structure, ['image', 'media/image1.png']),
      'word/media/image1.png': new Uint8Array([4, 5, 6]),
    },
  )

  const { bytes } = await compareDocx(old, now, CHANGE)
  const zip = ZipArchive.open(bytes)
  const text = async (path: string): Promise<string> => (await zip.text(path)) ?? ''
  // Finds the one paragraph with the old sentence; the lookahead stops the match from starting in
  // an earlier paragraph. The ids below are read from it, so the test does not depend on how new
  // ones are chosen.
  const [deleted = ''] = /<w:p>(?:(?!<\/w:p>).)*Only the old.*?<\/w:p>/.exec(await text('word/document.xml')) ?? []
  const valueIn = (xml: string, pattern: RegExp): string => pattern.exec(xml)?.[1] ?? 'nothing'
  const relationships = await text('word/_rels/document.xml.rels')
  const targetOf = (id: string): string => valueIn(relationships, new RegExp(`Id="${id}"[^>]*Target="([^"]*)"`))

  expect(await text('word/styles.xml')).toContain(
    `w:styleId="${valueIn(deleted, /<w:pStyle w:val="([\w-]+)/)}"><w:name w:val="Old clause"/>`,
  )
  // A list is reached in two steps: the paragraph names a `w:num`, and that names the definition
  // with the text of its numbers, here '%1)' and not the new '%1.'.
  const number = new RegExp(`<w:num w:numId="${valueIn(deleted, /<w:numId w:val="(\d+)/)}"><w:abstractNumId w:val="([0-9]+)"`)
  const definition = valueIn(await text('word/numbering.xml'), number)
  expect(await text('word/numbering.xml')).toContain(
    `<w:abstractNum w:abstractNumId="${definition}"><w:lvl w:ilvl="0"><w:lvlText w:val="%1)"/>`,
  )
  // The bytes 1, 2, 3 show that the old picture has a part of its own and did not end up at the
  // new version's 4, 5, 6.
  expect(await zip.bytes(`word/${targetOf(valueIn(deleted, /r:embed="(\w+)/))}`)).toEqual(new Uint8Array([1, 2, 3]))
  expect(targetOf(valueIn(deleted, /<w:hyperlink r:id="(\w+)/))).toBe('https://old.example/')
  const note = new RegExp(`<w:footnote w:id="${valueIn(deleted, /<w:footnoteReference w:id="(\d+)/)}">.*?An old note`)
  expect(await text('word/footnotes.xml')).toMatch(note)
})

test('who has signed a version has not signed the result, and its protection does not hold back decisions', async () => {
  // The same bytes serve as both versions, so no text changes and what is missing afterwards was
  // taken out of the package itself.
  const bytes = await docxBytes(paragraph('Rent'), {
    '_rels/.rels': '<Relationships><Relationship Id="rId9" Type="origin" Target="_xmlsignatures/origin.sigs"/></Relationships>',
    '_xmlsignatures/origin.sigs': '',
    'word/settings.xml': '<w:settings><w:zoom/><w:documentProtection w:edit="readOnly" w:enforcement="1"/></w:settings>',
  })
  const zip = ZipArchive.open((await compareDocx(bytes, bytes, CHANGE)).bytes)
  expect(zip.entries().filter(({ path }) => path.startsWith('_xml'))).toEqual([])
  // The relationship has to go with the parts, or it would lead to nothing.
  expect((await zip.text('_rels/.rels')) ?? '').not.toContain('origin')
  // Only the protection is removed; other settings, such as the zoom, stay.
  expect(await zip.text('word/settings.xml')).toBe('<w:settings><w:zoom/></w:settings>')
})
