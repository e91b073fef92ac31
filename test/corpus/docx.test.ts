import { expect, test } from 'vitest'
import { parseDocx } from '../../main/docx'
import { documentText } from '../../main/docx/read/docx-to-text'
import { corpusFiles, readCorpusFile } from './files'

interface Facts {
  /** Pieces of the plain text. */
  text?: string[]
  /** Labels of blocks that are carried over. */
  labels?: string[]
  /** Fields of the parsed document. */
  document?: object
  /** Something that runs have, with how many of them do. */
  runs?: Record<string, number>
}

const FACTS: Record<string, Facts> = {
  'alternative-chunk-html.docx': { labels: ['w:altChunk'] },
  'chart.docx': { labels: ['Chart'] },
  'cjk-chinese-report.docx': { text: ['## NANDrive 微型固态硬盘设计方案\n### 产品介绍'], document: { headerText: 'NANDrive 设计方案' } },
  'cjk-ruby.docx': { text: ['東京'], runs: { ruby: 1 } },
  'comments-nested-replies.docx': {
    document: {
      comments: [
        { id: '0', text: 'Hello' },
        { text: 'World', parentId: '0' },
      ],
    },
  },
  'comments.docx': { document: { comments: [{ text: 'A tachyon walks into a bar.' }, { text: 'Fin.' }] } },
  'content-controls-data-binding.docx': { text: ['productcode | description | quantity | price', '☒  VAT applie'] },
  'content-controls.docx': {
    text: ['Rich_text_cell1 | ', 'plain_text_with_newlines2'],
    document: { headerText: 'This is a header header_rich_text' },
  },
  'embedded-document.docx': { labels: ['Embedded object'] },
  'embedded-fonts.docx': { text: ['It uses Calibri.'] },
  'endnotes.docx': { text: ['Ouch.'], document: { endnotes: [{}, {}] }, runs: { noteRef: 2 } },
  'everything-in-one.docx': {
    text: ['Heading1\t3', '1. this is a basic list 1.', 'This is a text box', 'This is the chart title', 'Embedded table r1c1'],
    labels: ['Text box', 'Chart', 'Embedded object', 'Section break paragraph'],
    document: {
      footnotes: [{}],
      endnotes: [{}],
      comments: [{}],
      sources: [{}],
      headerFirst: { text: 'First page header' },
      evenAndOddHeaders: true,
    },
  },
  'external-references.docx': { text: ['Testing LINK:[Link placeholder]'] },
  'fields-mergefield.docx': { text: ['Hallo, lower «Kundenname»'], runs: { fieldXml: 9 } },
  'fields-toc.docx': { text: ['Article 2\t27'], labels: ['TOC entry'] },
  'footnotes.docx': { text: ['Ouch.'], document: { footnotes: [{}, {}] }, runs: { noteRef: 2 } },
  'form-checkboxes-legacy.docx': { text: ['unchecked: ☐', 'within a textbox: ☐ -> ☒', '☐ | ☒', '☒☐☒'] },
  'header-footer-unicode.docx': { document: { footerText: 'The footer, with Molière, has Unicode in it.' } },
  'headers-first-even-odd.docx': {
    document: { headerText: 'Header', headerFirst: { text: 'FirstHeader' }, headerEven: { text: 'EvenHeader' } },
  },
  'headers-sections-page-numbers.docx': { document: { titlePg: true, footerHasPageNumber: true } },
  'hyperlinks-fragments.docx': { text: ['Five with link to http://foo.com#introduction.'], runs: { link: 6 } },
  'macros.docm': { text: ['This is a macro word processing document'] },
  'math-many-equations.docx': { text: ['an inline equation: A=πr2 .'] },
  'math-quadratic-formula.docx': { runs: { math: 1 } },
  'numbering-from-styles.docx': { text: ['Section 1. GENERAL.'] },
  'numbering-multilevel-mixed.docx': { text: ['1) This\na) Is\ni) A multi\nii) Level\n', 'I’m a little text box\nShort\nStout'] },
  'numbering-overrides.docx': { text: ['1 1\nB B\nC C\nA A\nB B\n4 4'] },
  'page-break-rendered.docx': { text: ['Page break in>><<this hyperlink and another one here>><<with text following'] },
  'picture-in-text-box.docx': { text: ['Hello'], labels: ['Text box'] },
  'protected-read-only.docx': { document: { protection: { edit: 'readOnly', enforced: true } } },
  'right-to-left-long-arabic.docx': { text: ['CRC/C/GC/20', 'المحتويات'], document: { footnotes: Array(40).fill({}) } },
  'smartart.docx': { text: ['From here\nTo here\nAnd then here.'], labels: ['SmartArt'] },
  'strict-ooxml.docx': { text: ['Test'] },
  'tab-stops.docx': { text: ['Assigned\tLeft\tcenter\tright'] },
  'table-huge-merged-grid.docx': { text: ['Комитет по информатизации и связи'], document: { footnotes: Array(6).fill({}) } },
  'table-merged-cells.docx': { text: ['A | B\nC | D'] },
  'table-nested.docx': { text: ['Tab1 | Tab2 | Tab3\nA | B | C\nD | E | F'] },
  'text-boxes-many.docx': { text: ['Student falls ill', 'Case closed.'], labels: ['Text box'] },
  'tracked-deletion-inside-insertion.docx': { text: ['# Hello “EWold'], runs: { ins: 4, del: 1 } },
  'tracked-insertions-deletions.docx': { text: ['- A nickname for Petrika the Albanian variation of Peter'] },
  'broken/external-entity.docx': { text: ['&testent;'] },
  'broken/several-body-elements.docx': { text: ['END BODY 1.\nSTART BODY 2', 'END BODY 3.'] },
}

test.each(corpusFiles('hostile', /^bomb.*\.docx$/))('%s, which unpacks to a huge one, is refused before that', async name => {
  await expect(parseDocx(readCorpusFile('hostile', name))).rejects.toMatchObject({ code: 'part-too-large' })
})

/** Whoever has the password unpacks such files first. */
const REFUSED: Record<string, string> = {
  'encrypted-agile-sha1.docx': 'not-a-zip',
  'encrypted-agile-sha512.docx': 'not-a-zip',
  'broken/fuzz-bad-part.docx': 'damaged',
  'broken/fuzz-central-directory-1.docx': 'damaged',
  'broken/fuzz-not-an-archive.docx': 'not-a-zip',
  'broken/truncated.docx': 'not-a-zip',
}

test.each(corpusFiles('docx', /\.doc[xm]$/))('%s is read as it is, or refused', async name => {
  const bytes = readCorpusFile('docx', name)
  const code = REFUSED[name]
  if (code) {
    await expect(parseDocx(bytes)).rejects.toMatchObject({ code })
    return
  }
  const parsed = await parseDocx(bytes)
  const { text = [], labels = [], document = {}, runs = {} } = FACTS[name] ?? {}
  expect(parsed).toMatchObject(document)
  expect(parsed.blocks.map(block => block.label)).toEqual(expect.arrayContaining(labels))
  const allRuns = parsed.blocks.flatMap(block => ('runs' in block ? block.runs : []))
  for (const [field, count] of Object.entries(runs)) expect(allRuns.filter(run => field in run)).toHaveLength(count)
  const shown = documentText(parsed)
  for (const piece of text) expect(shown).toContain(piece)
})
