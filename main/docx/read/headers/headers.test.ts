/*
 * Checks the reading of headers and footers from small packages built in memory, from the choice
 * of a part to its text, paragraphs, cells and pictures. Short helpers write the markup, contextOf
 * wraps it into parts with relationships, and most tests pass it through readHeader and compare
 * the resulting part info. Parsed parts are remembered per context object, so readHeader makes a
 * new context for each call, while the test that chooses between parts shares one on purpose. A
 * few tests lean on values set far above them, such as the tab stop of the style and the bytes of
 * the picture.
 */
import { expect, test } from 'vitest'
import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../../common'
import { runContext } from '../../../../test/fakes/docx'
import { ZipArchive } from '../../../files/zip'
import type { BuildContext, HfPartInfo, StyleInfo } from '../../model'
import { mergeTabStops } from './header-paragraphs'
import { parseAllHfParts, readHeaderFooterPart } from './header-parts'

/**
 * The stop at 4680 is the one that the tab test clears, and the alignment is the one a paragraph
 * without its own inherits.
 */
const STYLE: StyleInfo = {
  styleId: 'H',
  name: 'H',
  type: 'paragraph',
  display: { align: 'center', tabStops: [{ pos: 4680, val: 'center' }] },
}
/**
 * Neither reference has a type, so both count as default. Their ids are the part names header1 and
 * footer1, which tests must use to be found through them.
 */
const REFERENCES = (['header', 'footer'] as const).map(kind => `<w:${kind}Reference r:id="${kind}1"/>`).join('')

/** Parts by their file names, which without the extension are their relationship ids. */
function contextOf(parts: Record<string, string>): BuildContext {
  const zip = new ZipArchive()
  const rels: BuildContext['rels'] = new Map()
  for (const [name, content] of Object.entries(parts)) {
    // Any name that does not begin with footer makes a header.
    const kind = name.startsWith('footer') ? 'footer' : 'header'
    zip.set(`word/${name}.xml`, `<w:${kind === 'header' ? 'hdr' : 'ftr'}>${content}</w:${kind === 'header' ? 'hdr' : 'ftr'}>`)
    // Every part gets its own relationship p to the same picture, since pictures are looked up in
    // the relationships of the part and not in those of the document.
    zip.set(`word/_rels/${name}.xml.rels`, '<Relationships><Relationship Id="p" Target="media/p.png"/></Relationships>')
    // The start of the type does not matter; the reader looks only at its ending, /header or
    // /footer.
    rels.set(name, { target: `${name}.xml`, type: `http://x/${kind}` })
  }
  // These three bytes are what DATA_URL holds in base64.
  zip.set('word/media/p.png', 'PNG')
  return { ...runContext({ rels, styles: new Map([['H', STYLE]]) }), zip } as unknown as BuildContext
}
const readHeader = async (content: string): Promise<HfPartInfo> =>
  (await readHeaderFooterPart(REFERENCES, contextOf({ header1: content }), 'header'))!
const texts = ({ paras }: HfPartInfo) => paras.map(({ runs }) => runs.map(run => run.text).join(''))

const run = (content: string, format = '') => `<w:r>${format && `<w:rPr>${format}</w:rPr>`}${content}</w:r>`
const text = (words: string, format = '') => run(`<w:t xml:space="preserve">${words}</w:t>`, format)
const paragraph = (content: string, properties = '') => `<w:p>${properties && `<w:pPr>${properties}</w:pPr>`}${content}</w:p>`
const char = (type: string) => `<w:fldChar w:fldCharType="${type}"/>`
/**
 * Only the instruction is bold, so a test can tell whether a page mark takes its format from there
 * or from the result that it replaces.
 */
const field = (instruction: string, result: string) =>
  run(char('begin')) + run(`<w:instrText>${instruction}</w:instrText>`, '<w:b/>') + run(char('separate')) + result + run(char('end'))

test('page numbers become marks, other fields their result', async () => {
  const simple = (instruction: string, content = '') => `<w:fldSimple w:instr="${instruction}">${content}</w:fldSimple>`
  // Each case gives the content of one paragraph, the text expected from it, and whether it counts
  // as having a page number. NUMPAGES alone does not show in the flag, as it stands beside PAGE in
  // these cases.
  for (const [content, shown, hasPageNumber] of [
    [
      text('Page ') + field(' PAGE ', text('7')) + text(' of ') + field(' NUMPAGES \\* MERGEFORMAT ', text('9')),
      `Page ${PAGE_MARK} of ${TOTAL_PAGES_MARK}`,
      true,
    ],
    [field(' PAGEREF x ', text('7')), '7', false],
    [simple(' page ') + simple('NUMPAGES', text('9')) + simple('TITLE', text('T')), `${PAGE_MARK}${TOTAL_PAGES_MARK}T`, true],
    [run('<w:pgNum/>'), PAGE_MARK, true],
    // A result may hold another field; an instruction that does is not shown.
    [field(' IF 1 = 1 ', text('p. ') + field(' PAGE ', text('7'))), `p. ${PAGE_MARK}`, true],
    [
      run(char('begin') + '<w:instrText> = </w:instrText>') +
        field(' PAGE ', text('7')) +
        run(`<w:instrText> + 1 </w:instrText>${char('separate')}<w:t>8</w:t>${char('end')}`),
      '8',
      false,
    ],
    // Without its end, a field must not swallow the rest.
    [run(char('begin')) + run('<w:instrText> PAGE </w:instrText>') + text('rest'), 'rest', false],
    [
      `<mc:AlternateContent><mc:Choice>${text('new')}</mc:Choice><mc:Fallback>${text('old')}</mc:Fallback></mc:AlternateContent>`,
      'new',
      false,
    ],
  ] as const) {
    const header = await readHeader(paragraph(content))
    // The content is passed as the message, so a failure names its case.
    expect([header.text, header.hasPageNumber], content).toEqual([shown, hasPageNumber])
    if (!content.includes('AlternateContent')) expect(texts(header), content).toEqual([shown])
  }
  // The result 7 has no format of its own here, so the bold can only come from the run of the
  // instruction.
  expect((await readHeader(paragraph(field(' PAGE ', text('7'))))).paras[0]!.runs).toMatchObject([{ text: PAGE_MARK, bold: true }])
})

test('which part is whose', async () => {
  const context = contextOf({ header1: paragraph(text('one')), header2: paragraph(text('two')), footer1: '' })
  // With no type given, the attribute is left out and not written empty, because a missing type is
  // what makes a reference the default one.
  const reference = (id: string, type = '') => `<w:headerReference ${type && `w:type="${type}"`} r:id="${id}"/>`
  // In turn: a missing type is the default, the first of two equals wins, odd goes before a
  // missing type, a first page is found when asked for, it does not stand in for the default, and
  // an id without a relationship gives nothing.
  for (const [xml, type, expected] of [
    [reference('header2', 'first') + reference('header1'), 'default', 'one'],
    [reference('header1', 'default') + reference('header2', 'default'), 'default', 'one'],
    [reference('header2', 'odd') + reference('header1'), 'default', 'two'],
    [reference('header2', 'first'), 'first', 'two'],
    [reference('header2', 'first'), 'default', undefined],
    [reference('none', 'even'), 'even', undefined],
  ] as const)
    expect((await readHeaderFooterPart(xml, context, 'header', type))?.text, xml).toBe(expected)
  // Finds all three without any reference, in the order in which the relationships were added.
  const all = await parseAllHfParts(context)
  expect([...all].map(([id, part]) => [id, part.text])).toEqual([
    ['header1', 'one'],
    ['header2', 'two'],
    ['footer1', ''],
  ])
  // An empty part is still a part. It has no paragraphs, because nothing in it is filled.
  expect(all.get('footer1')).toEqual({ text: '', hasPageNumber: false, watermark: null, paras: [] })
})

test('paragraphs with the tabs and the place that their style and frame give', async () => {
  // Gives three tab characters in the text. The plain tab has no alignment of its own, and the
  // unknown alignment x falls back to left.
  const tabs = run('<w:tab/><w:ptab w:alignment="center"/><w:ptab w:alignment="x"/>')
  // The clear stop removes the style's centre stop at 4680, which leaves the one at 9360. There is
  // no w:jc, so the centring comes from the style.
  const framed =
    '<w:pStyle w:val="H"/><w:framePr w:xAlign="outside"/><w:tabs><w:tab w:val="clear" w:pos="4680"/><w:tab w:val="right" w:pos="9360"/></w:tabs>'
  // The second paragraph inside the box is empty and must not appear. The alignment comes from the
  // paragraph in the box, not from the one around it.
  const box = run(
    `<w:pict><v:rect><w:txbxContent>${paragraph(text('boxed'), '<w:jc w:val="right"/>')}<w:p/></w:txbxContent></v:rect></w:pict>`,
  )
  // The last paragraph is empty but stays, because others in the part are filled. A part with
  // nothing but an empty paragraph gives none at all, as checked below.
  const { paras } = await readHeader(paragraph(text('a') + tabs, framed) + paragraph(box) + paragraph('', '<w:jc w:val="left"/>'))
  expect(paras).toEqual([
    {
      styleId: 'H',
      align: 'center',
      tabStops: [{ pos: 9360, val: 'right' }],
      ptabAligns: [undefined, 'center', 'left'],
      frameXAlign: 'right',
      runs: [{ text: 'a\t\t\t' }],
    },
    { align: 'right', runs: [{ text: 'boxed' }] },
    { align: 'left', runs: [] },
  ])
  expect((await readHeader(paragraph(''))).paras).toEqual([])
  // The paragraph's own stop at 1 replaces the style's and is then dropped as cleared. The
  // remaining 3 and 5 come from different lists and must be sorted.
  expect(
    mergeTabStops(
      [
        { pos: 1, val: 'left' },
        { pos: 5, val: 'left' },
      ],
      [
        { pos: 3, val: 'right' },
        { pos: 1, val: 'clear' },
      ],
    ),
  ).toEqual([
    { pos: 3, val: 'right' },
    { pos: 5, val: 'left' },
  ])
})

/**
 * A pixel is 9525 EMU, so this picture is 1 wide and 2 high.
 */
const inline = '<w:drawing><wp:inline><wp:extent cx="9525" cy="19050"/><a:blip r:embed="p"/></wp:inline></w:drawing>'
/**
 * Has no extent, so no size is expected of it. Its offset of 19050 EMU makes 2 pixels.
 */
const floating = `<w:drawing><wp:anchor behindDoc="1"><wp:positionH relativeFrom="column"><wp:posOffset>19050</wp:posOffset></wp:positionH><wp:positionV relativeFrom="page"><wp:align>top</wp:align></wp:positionV><wp:wrapTopAndBottom/><a:blip r:embed="p"/></wp:anchor></w:drawing>`
const DATA_URL = 'data:image/png;base64,UE5H'

test('tables as rows of cells', async () => {
  const cell = (content: string, properties = '') => `<w:tc><w:tcPr>${properties}</w:tcPr>${content}</w:tc>`
  const table = (rows: string, properties = '') =>
    `<w:tbl><w:tblPr>${properties}</w:tblPr><w:tblGrid><w:gridCol w:w="3000"/><w:gridCol w:w="1000"/></w:tblGrid>${rows}</w:tbl>`
  // The text, alignment and fill of this inner table must all pass to the cell that holds it.
  const nested = table(`<w:tr>${cell(paragraph(text('in'), '<w:jc w:val="right"/>'), '<w:shd w:fill="#00FF00"/>')}</w:tr>`)
  // The first cell says 2000 and the second says nothing, so both widths come from the grid: 3000
  // and 1000 of 4000 make 75 and 25 percent. The empty paragraph after the nested table must not
  // become a line.
  const row = `<w:tr>${cell(`${nested}<w:p/>`, '<w:tcW w:w="2000" w:type="dxa"/>')}${cell(paragraph(run(inline) + run(floating)), '<w:shd w:fill="auto"/>')}</w:tr>`
  // The w:tblpPr makes the table float, so its rows come after the paragraph that follows it. The
  // second row has nothing in it and is dropped.
  const header = await readHeader(table(`${row}<w:tr>${cell('<w:p/>')}</w:tr>`, '<w:tblpPr/>') + paragraph(text('first')))
  expect(header.paras).toMatchObject([
    { runs: [{ text: 'first' }] },
    {
      runs: [],
      cells: [
        { paras: [[{ text: 'in' }]], align: 'right', fill: '00FF00', widthPct: 75 },
        { paras: [[{ text: '', image: { dataUrl: DATA_URL, widthPx: 1 } }]], widthPct: 25 },
      ],
    },
  ])
  expect(header.paras).toHaveLength(2)
  // The cell has the one picture, the page the other.
  expect(header.images).toEqual([
    { dataUrl: DATA_URL, floating: true, behind: true, wrap: 'topBottom', posXPx: 2, posHRel: 'margin', posV: 'top', posVRel: 'page' },
  ])
})

test('pictures and the watermark', async () => {
  const shape = (style: string, inside: string) => run(`<w:pict><v:shape style="${style}">${inside}</v:shape></w:pict>`)
  // The width of 72 points is one inch, or 96 pixels. The negative z-index puts the picture behind
  // the text, and gain marks it as washed out.
  const washed = shape('position:absolute;width:72pt;z-index:-5;mso-position-vertical:center', '<v:imagedata r:id="p" gain="1"/>')
  // The string is escaped twice, and the reader must undo just one level.
  const watermark = shape('position:absolute', '<v:textpath string="A &amp;amp; B"/>')
  // Both branches hold the same picture; it must be counted once.
  const choice = `<mc:AlternateContent><mc:Choice>${inline}</mc:Choice><mc:Fallback><w:pict><v:shape><v:imagedata r:id="p"/></v:shape></w:pict></mc:Fallback></mc:AlternateContent>`
  // The first paragraph is aligned right to show that the picture in the second does not pick that
  // up. The third names a relationship that does not exist, so its picture is left out.
  const header = await readHeader(
    paragraph(text('x'), '<w:jc w:val="right"/>') +
      paragraph(run(choice) + washed + watermark, '<w:jc w:val="center"/>') +
      paragraph(run(inline.replace('"p"', '"none"'))),
  )
  expect(header.watermark).toBe('A &amp; B')
  // The second picture has no align although its paragraph is centred, because it floats.
  expect(header.images).toEqual([
    { dataUrl: DATA_URL, widthPx: 1, heightPx: 2, align: 'center' },
    { dataUrl: DATA_URL, widthPx: 96, floating: true, behind: true, posV: 'center', washout: true },
  ])
})

test('a part that does not parse still gives its text', async () => {
  // The open paragraph at the end keeps the part from being parsed to a root element. The text is
  // then taken from the markup itself, and there are no paragraphs.
  const context = contextOf({ header1: `${paragraph(text('x'))}<w:p>` })
  expect(await readHeaderFooterPart(REFERENCES, context, 'header')).toMatchObject({ text: 'x', paras: [] })
})
