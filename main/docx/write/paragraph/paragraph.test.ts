/*
 * Checks paragraph writing by comparing exact XML text, mostly in tables of input and expected
 * output. Most cases build a block from `BLOCK` and send it through `generateParagraphXml` with
 * the fixed `CONTEXT`; others call the property merge and the property edit directly. Some start
 * from XML that the reader turns into runs, change one word and write it back, so they cover
 * reading and writing together. Because text is compared, the order of elements and attributes
 * matters in every expected string.
 */
import { expect, test } from 'vitest'
import { docxBytes, node, runContext } from '../../../../test/fakes/docx'
import type { DocRun, ParagraphBlock, ParagraphFormat } from '../../model'
import { parseDocx } from '../../read/parse-docx'
import { extractRuns } from '../../read/runs/runs'
import { editParagraphProperties, type ParagraphEdit } from './edit-properties'
import { mergePPrFormat } from './merge-format'
import { withExplicitOff } from './whole-format'
import { generateParagraphXml, type GenerationContext } from './paragraph'

/**
 * Only levels 1 and 9 have a style, so the tests can tell a level that was clamped to the range
 * from one that merely has no style.
 */
const CONTEXT: GenerationContext = {
  headingStyleIds: new Map([
    [1, 'H1'],
    [9, 'H9'],
  ]),
  listParagraphStyleId: 'List',
  // The id is made from the target, so expected links can be spelled out: `u` gives `rId-u`.
  allocateHyperlinkRel: href => `rId-${href}`,
}
/**
 * The least a paragraph needs. Tests spread their own fields over it and never change it.
 */
const BLOCK: ParagraphBlock = { id: 'b0', docxIndex: 0, originalXml: '', type: 'paragraph', runs: [] }
const write = (fields: Partial<ParagraphBlock>): string => generateParagraphXml({ ...BLOCK, ...fields }, CONTEXT)
/**
 * Gives what is inside `w:pPr`, or an empty string when there is none. The pattern covers the
 * whole paragraph, so with any run in it there is no match and the helper throws; it suits only
 * blocks without runs.
 */
const properties = (fields: Partial<ParagraphBlock>): string => /^<w:p>(?:<w:pPr>(.*)<\/w:pPr>)?<\/w:p>$/.exec(write(fields))![1] ?? ''
const t = (text: string): string => `<w:t xml:space="preserve">${text}</w:t>`

test('a paragraph takes its style from its kind, and its own properties as the file had them', () => {
  // Level 11 is beyond the last one and has to come out as 8.
  const list = { kind: 'bullet', numId: '3', ilvl: 11 } as const
  // Level 12 falls back to the style of 9 and level 0 to that of 1, while level 2 has no entry and
  // gets no `w:pStyle`. In the last two rows `rawPPr` outranks the style and the format, even when
  // it is an empty string.
  for (const [fields, expected] of [
    [{}, ''],
    [{ type: 'heading', level: 12 }, '<w:pStyle w:val="H9"/>'],
    [{ type: 'heading', level: 0 }, '<w:pStyle w:val="H1"/>'],
    [{ type: 'heading', level: 2 }, ''],
    [{ type: 'heading', styleId: 'A&B' }, '<w:pStyle w:val="A&amp;B"/>'],
    [{ type: 'listItem', list }, '<w:pStyle w:val="List"/><w:numPr><w:ilvl w:val="8"/><w:numId w:val="3"/></w:numPr>'],
    [{ rawPPr: '<w:pPr><w:x/></w:pPr>', styleId: 'A', format: { align: 'left' } }, '<w:x/>'],
    [{ rawPPr: '', styleId: 'A' }, ''],
  ] as [Partial<ParagraphBlock>, string][])
    expect(properties(fields)).toBe(expected)
})

test('a format becomes properties in schema order', () => {
  // Rows with numbers: 719.5 rounds to 720, and 1.15 * 240 gives 276. In the border row the shared
  // width of 1 is raised to 2, the bottom side's own 0.5 points become 4 eighths, and a space of
  // 40 is cut to 31. The frame row has a drop cap as well, which has to give way.
  for (const [format, expected] of [
    [{ bidi: true, align: 'left' }, '<w:bidi/><w:jc w:val="right"/>'],
    [{ bidi: true, align: 'justify' }, '<w:bidi/><w:jc w:val="both"/>'],
    [{ indentFirstLine: -360, indentLeft: 719.5 }, '<w:ind w:left="720" w:hanging="360"/>'],
    [{ indentFirstLine: 0 }, '<w:ind w:firstLine="0"/>'],
    [{ spaceBefore: 0, spaceAfter: 0, spaceAfterAuto: false }, '<w:spacing w:after="0" w:afterAutospacing="0"/>'],
    [{ lineRule: 'exact', lineRawTwips: 0, lineSpacing: 1.15 }, '<w:spacing w:line="276" w:lineRule="auto"/>'],
    [{ lineRule: 'exact', lineRawTwips: 300, lineSpacing: 1.15 }, '<w:spacing w:line="300" w:lineRule="exact"/>'],
    [
      { borders: 'bt', borderStyle: { szEighths: 1, spacePt: 40 }, borderLines: { b: { szPt: 0.5, color: 'FF0000' } } },
      '<w:pBdr><w:top w:val="single" w:sz="2" w:space="31" w:color="auto"/><w:bottom w:val="single" w:sz="4" w:space="31" w:color="FF0000"/></w:pBdr>',
    ],
    [
      { frame: { wTwips: 9, xTwips: 1, yTwips: 2 }, dropCap: { type: 'drop', lines: 3 } },
      '<w:framePr w:w="9" w:wrap="none" w:vAnchor="page" w:hAnchor="page" w:x="1" w:y="2"/>',
    ],
    [{ tabStops: [{ pos: 50, val: 'center', rel: 'margin' }] }, ''],
    [
      { emptyRunSizeHalfPoints: 20, tabStops: [{ pos: 5, val: 'left', leader: 'dot' }], shadingFill: 'ABCDEF', pageBreakBefore: true },
      '<w:pageBreakBefore/><w:shd w:val="clear" w:color="auto" w:fill="ABCDEF"/><w:tabs><w:tab w:val="left" w:pos="5" w:leader="dot"/></w:tabs>' +
        '<w:rPr><w:sz w:val="20"/><w:szCs w:val="20"/></w:rPr>',
    ],
  ] as [ParagraphFormat, string][])
    expect(properties({ format })).toBe(expected)
})

test('a tracked change of properties is written from what the editor recorded, if that can be read', () => {
  // The record arrives as JSON text. `JSON.stringify` leaves out a key whose value is undefined,
  // so `change(undefined)` stands for a record without `old`.
  const change = (old: unknown): string => properties({ pPrChange: JSON.stringify({ author: 'A', id: 4, old }) })
  const wrapped = (content: string): string => `<w:pPrChange w:id="4" w:author="A"><w:pPr>${content}</w:pPr></w:pPrChange>`
  // Without old properties the change is still written, around an empty `w:pPr`.
  expect(change(undefined)).toBe(wrapped(''))
  // A level that is no number becomes 0. The size of the paragraph mark does not appear, since
  // `w:rPr` has no place in the old properties.
  expect(change({ styleId: 'S', type: 'docListItem', numId: '2', ilvl: 'x', align: 'left', emptyRunSizeHalfPoints: 20 })).toBe(
    wrapped('<w:pStyle w:val="S"/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="2"/></w:numPr><w:jc w:val="left"/>'),
  )
  // Fields are judged one by one: the tab stops are JSON inside JSON and are read, while a drop
  // cap that does not parse, borders of the wrong shape and a null alignment are dropped without
  // losing the rest.
  expect(change({ format: { tabStops: '[{"val":"left","pos":5}]', dropCap: '{', borderLines: [], align: null } })).toBe(
    wrapped('<w:tabs><w:tab w:val="left" w:pos="5"/></w:tabs>'),
  )
  // A record that is not JSON at all gives no change and must not throw.
  expect(properties({ pPrChange: '{' })).toBe('')
})

test('properties that say the same stay byte for byte', () => {
  // A row without a third entry expects its kept text back unchanged. The rows for tabs show the
  // difference between an absent list, which leaves them, and an empty one, which removes them.
  // `<w:spacing/>` says as little as a record without spacing, so it stays even though it is
  // empty, and `w:keepNext`, `w:numPr` and `x:own` stay because the record does not govern them.
  const rows: [kept: string, format: ParagraphFormat, expected?: string][] = [
    ['<w:jc w:val="start" w:x="1"/>', { align: 'left' }],
    ['<w:spacing w:before="240" w:after="0"/>', { spaceBefore: 240, spaceAfter: 0 }],
    ['<w:spacing w:before="240" w:after="0"/>', { spaceBefore: 240 }, '<w:spacing w:before="240"/>'],
    ['<w:spacing w:line="276" w:lineRule="auto"/>', { lineSpacing: 1.15 }],
    ['<w:spacing w:line="276" w:lineRule="exact"/>', { lineSpacing: 1.15 }, '<w:spacing w:line="276" w:lineRule="auto"/>'],
    ['<w:pageBreakBefore w:val="0"/>', {}],
    ['<w:keepNext/><w:pageBreakBefore/>', {}, '<w:keepNext/>'],
    ['<w:pageBreakBefore/>', {}, ''],
    ['<w:tabs><w:tab w:val="left" w:pos="5"/></w:tabs>', {}],
    ['<w:tabs><w:tab w:val="left" w:pos="5"/></w:tabs>', { tabStops: [{ pos: 5, val: 'left' }] }],
    ['<w:tabs><w:tab w:val="left" w:pos="5"/></w:tabs>', { tabStops: [] }, ''],
    ['<w:ind w:start="720" w:firstLine="0"/>', { indentLeft: 720, indentFirstLine: 0 }],
    ['<w:pBdr><w:top w:val="single"/><w:bottom w:val="single"/></w:pBdr>', { borders: 'bt' }],
    ['<w:pBdr><w:top w:val="single" w:sz="8"/></w:pBdr>', { borders: 't', borderLines: { t: { szPt: 1 } } }],
    ['<w:pBdr><w:top w:val="nil"/></w:pBdr>', {}],
    [
      '<w:rPr><w:ins/><w:b/><w:lang/></w:rPr>',
      { emptyRunSizeHalfPoints: 20 },
      '<w:rPr><w:ins/><w:b/><w:sz w:val="20"/><w:szCs w:val="20"/><w:lang/></w:rPr>',
    ],
    ['<w:numPr/>', { spaceAfter: 5, align: 'center' }, '<w:numPr/><w:spacing w:after="5"/><w:jc w:val="center"/>'],
    ['<w:spacing/><x:own/>', { indentLeft: 5 }, '<w:spacing/><x:own/><w:ind w:left="5"/>'],
  ]
  // The default applies only to undefined, so an expected empty string keeps its meaning: nothing
  // is left.
  for (const [kept, format, expected = kept] of rows) {
    // The attribute on `w:pPr` shows that the start tag survives. The second argument of `expect`
    // names the row that fails.
    expect(mergePPrFormat(`<w:pPr w:a="1">${kept}</w:pPr>`, format), kept).toBe(expected && `<w:pPr w:a="1">${expected}</w:pPr>`)
  }
  // A self-closing `w:pPr` has to be opened for its new children, and the indent goes before the
  // alignment whatever the order in the record.
  expect(mergePPrFormat('<w:pPr/>', { align: 'center', indentLeft: 5 })).toBe('<w:pPr><w:ind w:left="5"/><w:jc w:val="center"/></w:pPr>')
})

test('a run keeps every property that its fields do not contradict', () => {
  // As above, no third entry means unchanged. An absent `bold` counts as not bold and removes
  // `w:b`. A theme colour stays as long as `color` equals `derivedColor`, the value read from it;
  // once they differ, a plain colour without theme attributes replaces it. A new font changes the
  // names in `w:rFonts` but leaves `w:hint`.
  const rows: [kept: string, run: Partial<DocRun>, expected?: string][] = [
    ['<w:b/><w:bCs/><w:lang/>', {}, '<w:lang/>'],
    ['<w:b/>', {}, ''],
    ['<w:bCs/>', { bold: true, cs: true }],
    ['<w:rStyle w:val="Hyperlink"/><w:color w:val="auto"/>', {}],
    ['<w:color w:val="2F5496" w:themeColor="accent1" w:themeShade="BF"/>', { color: '335593', derivedColor: '335593' }],
    ['<w:color w:val="2F5496" w:themeColor="accent1"/>', { color: 'FF0000', derivedColor: '335593' }, '<w:color w:val="FF0000"/>'],
    ['<w:rFonts w:asciiTheme="minorHAnsi"/>', { font: 'T', fontAscii: 'T', themeRFonts: { font: 'T', fontAscii: 'T' } }],
    [
      '<w:rFonts w:ascii="A" w:hint="x" w:hAnsi="A"/>',
      { font: 'B & C', fontAscii: 'B & C' },
      '<w:rFonts w:ascii="B &amp; C" w:hint="x" w:hAnsi="B &amp; C" w:eastAsia="B &amp; C"/>',
    ],
    ['<w:u/>', { underline: true }, '<w:u w:val="single"/>'],
    [
      '<w:color w:val="FF0000"/><w14:glow/>',
      { color: 'FF0000', sizeHalfPoints: 22 },
      '<w:color w:val="FF0000"/><w14:glow/><w:sz w:val="22"/><w:szCs w:val="22"/>',
    ],
    ['<w:caps/><w:vertAlign w:val="baseline"/>', {}],
  ]
  for (const [kept, run, expected = kept] of rows) {
    // Empty content gives an empty string and not an empty `w:rPr`, both for the input and for the
    // expected run.
    const rPr = (content: string): string => content && `<w:rPr>${content}</w:rPr>`
    expect(write({ runs: [{ text: 'x', rawRPr: rPr(kept), ...run }] }), kept).toBe(`<w:p><w:r>${rPr(expected)}${t('x')}</w:r></w:p>`)
  }
})

test('names that are written from the right say so, and only they', () => {
  const RIGHT = '<w:rPr><w:rtl/></w:rPr>'
  const r = (text: string, rPr = ''): string => `<w:r>${rPr}${t(text)}</w:r>`
  // The first row splits one run into three, so that the Latin word, the digits and the brackets
  // are not marked along with the name. The last two rows show the limits: text that matches what
  // was read with the mark is not split, and an explicit `w:rtl` of 0 is respected.
  const rows: [run: DocRun, expected: string][] = [
    [{ text: 'Ms שרה כהן (12).' }, r('Ms ') + r('שרה כהן', RIGHT) + r(' (12).')],
    [{ text: 'محمد بن سلمان' }, r('محمد بن سلمان', RIGHT)],
    // Written on behind one that was saved.
    [{ text: 'שרה כהן, tenant', rtl: true, cs: true, rawRPr: RIGHT }, r('שרה כהן', RIGHT) + r(', tenant')],
    // As the file has it.
    [{ text: 'שרה כהן (12).', rtl: true, cs: true, rawRPr: RIGHT }, r('שרה כהן (12).', RIGHT)],
    [{ text: 'שרה כהן', rtl: false, rawRPr: '<w:rPr><w:rtl w:val="0"/></w:rPr>' }, r('שרה כהן', '<w:rPr><w:rtl w:val="0"/></w:rPr>')],
  ]
  for (const [run, expected] of rows) expect(write({ runs: [run] }), run.text).toBe(`<w:p>${expected}</w:p>`)
  // Text marked `w:rtl` takes its bold from `w:bCs`, so marking the run has to add that as well or
  // the name would lose its weight.
  const bold = write({ runs: [{ text: 'כהן', bold: true, rawRPr: '<w:rPr><w:b/><w:lang w:val="pt-PT"/></w:rPr>' }] })
  expect(bold).toContain('<w:b/><w:bCs/><w:rtl/>')
})

test('new run properties and a tracked change of them', () => {
  // `italic: false` writes nothing here; compare the test of `withExplicitOff`. The old look has
  // no `bold`, so the tracked change holds only the font and the scale.
  const run: DocRun = {
    text: 'x',
    bold: true,
    italic: false,
    color: 'FF0000',
    sizeHalfPoints: 22,
    rPrChange: { author: 'A', old: { fontAscii: 'F', charScalePct: 50 } },
  }
  expect(write({ runs: [run] })).toBe(
    '<w:p><w:r><w:rPr><w:b/><w:bCs/><w:color w:val="FF0000"/><w:sz w:val="22"/><w:szCs w:val="22"/>' +
      '<w:rPrChange w:id="0" w:author="A"><w:rPr><w:rFonts w:ascii="F" w:hAnsi="F" w:cs="F"/><w:w w:val="50"/></w:rPr></w:rPrChange>' +
      `</w:rPr>${t('x')}</w:r></w:p>`,
  )
})

test('text, breaks, links, comments, changes and fields', () => {
  const r = (text: string, rPr = ''): string => `<w:r>${rPr}${t(text)}</w:r>`
  const LINK = '<w:rPr><w:rStyle w:val="Hyperlink"/></w:rPr>'
  const mark = (type: string): string => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  // Only the beginning and the instruction. The rows add the separator and the end themselves,
  // because an index entry (`XE`) has no result and so no separator.
  const field = (instruction: string): string =>
    `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText xml:space="preserve">${instruction}</w:instrText></w:r>`
  const SEPARATE = '<w:r><w:fldChar w:fldCharType="separate"/></w:r>'
  const END = '<w:r><w:fldChar w:fldCharType="end"/></w:r>'
  // A pair of what stands before and after the text. The reference run follows directly on the end
  // of the range.
  const comment = (id: string): [string, string] => [
    `<w:commentRangeStart w:id="${id}"/>`,
    `<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`,
  ]
  const [start, end] = comment('7')
  // A checkbox that the file has as ticked; its row changes the sign in the text to an empty box.
  const box = '<w:r><w:fldChar><w:ffData><w:checkBox><w:checked/></w:checkBox></w:ffData></w:fldChar></w:r>'
  // What the rows pin down: a form feed is a page break and a vertical tab a column break, while
  // other control characters vanish. Neighbouring runs with one target share one `w:hyperlink`,
  // and a comment that begins inside a link starts before it. Quotes are taken out of field
  // instructions: `a "b"` becomes `a b`. `constructor` and `toString` are names that every plain
  // object inherits, and as text they must come out as text.
  const rows: [runs: DocRun[], expected: string][] = [
    [[{ text: 'a\tb\nc\u0001\f\v' }], `<w:r>${t('a')}<w:tab/>${t('b')}<w:br/>${t('c')}<w:br w:type="page"/><w:br w:type="column"/></w:r>`],
    [
      [{ text: 'x', fieldXml: '<w:r><w:instrText>A</w:instrText><w:t>x</w:t></w:r>', del: { author: 'A', id: '1' } }],
      '<w:del w:id="1" w:author="A"><w:r><w:delInstrText>A</w:delInstrText><w:delText>x</w:delText></w:r></w:del>',
    ],
    [[{ text: 'Donau\u00addampf' }], `<w:r>${t('Donau')}<w:softHyphen/>${t('dampf')}</w:r>`],
    // A telephone of the letterhead's own font.
    [[{ text: '\uE001' }], `<w:r>${t('\uE001')}</w:r>`],
    [[{ text: 'constructor\ttoString' }], `<w:r>${t('constructor')}<w:tab/>${t('toString')}</w:r>`],
    [
      [
        { text: 'a', link: { href: 'u' } },
        { text: 'b', link: { href: 'u' }, bold: true },
      ],
      `<w:hyperlink r:id="rId-u">${r('a', LINK)}${r('b', LINK.replace('</w:rPr>', '<w:b/><w:bCs/></w:rPr>'))}</w:hyperlink>`,
    ],
    [
      [
        { text: 'a', link: { href: '#m', tooltip: 'T' }, ins: { author: 'A' } },
        { text: 'b', link: { href: '#m' } },
      ],
      `<w:hyperlink w:anchor="m" w:tooltip="T"><w:ins w:id="9001" w:author="A">${r('a', LINK)}</w:ins>${r('b', LINK)}</w:hyperlink>`,
    ],
    [
      [{ text: 'x', fieldXml: `<w:fldSimple w:instr="A">${r('x')}</w:fldSimple>`, ins: { author: 'A' } }],
      `<w:ins w:id="0" w:author="A">${mark('begin')}<w:r><w:instrText xml:space="preserve">A</w:instrText></w:r>${mark('separate')}${r('x')}${mark('end')}</w:ins>`,
    ],
    // What the file has of a change stays where it is.
    [
      [{ text: 'x', fieldXml: `<w:fldSimple w:instr="A">${r('x')}</w:fldSimple>`, ins: { author: 'A', id: '7' } }],
      `<w:fldSimple w:instr="A"><w:ins w:id="0" w:author="A">${r('x')}</w:ins></w:fldSimple>`,
    ],
    [[{ text: 'a', link: { href: '' } }], r('a')],
    [[{ text: 'a', rawRPr: '', link: { href: 'u', rId: 'rId5' } }], `<w:hyperlink r:id="rId5">${r('a')}</w:hyperlink>`],
    [
      [
        { text: 'a' },
        { text: 'b', link: { href: 'u', rId: 'r' } },
        { text: 'c', link: { href: 'u', rId: 'r' }, commentIds: ['7'] },
        { text: 'd', commentIds: ['7'] },
      ],
      `${r('a')}${start}<w:hyperlink r:id="r">${r('b')}${r('c')}</w:hyperlink>${r('d')}${end}`,
    ],
    [
      [{ text: 'a', ins: { author: 'A', id: '1' }, del: { author: 'B', id: '2', date: 'D' } }],
      `<w:ins w:id="1" w:author="A"><w:del w:id="2" w:author="B" w:date="D"><w:r><w:delText xml:space="preserve">a</w:delText></w:r></w:del></w:ins>`,
    ],
    [
      [{ text: '1', noteRef: { kind: 'endnote', id: '4' } }],
      '<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:endnoteReference w:id="4"/></w:r>',
    ],
    [
      [{ text: '*', noteRef: { kind: 'footnote', id: '4', hasOwnMark: true } }],
      `<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:footnoteReference w:customMarkFollows="1" w:id="4"/>${t('*')}</w:r>`,
    ],
    [[{ text: 'see', refField: '_"Ref"1' }], `${field(' REF _Ref1 \\h ')}${SEPARATE}${r('see')}${END}`],
    [[{ text: '2', instrField: 'PAGE' }], `${field(' PAGE ')}${SEPARATE}${r('2')}${END}`],
    [[{ text: '', xeTerm: 'a "b"' }], `${field(' XE "a b" ')}${END}`],
    [
      [{ text: '\u2610 x', instrField: 'FORMCHECKBOX', fldBeginXml: box }],
      `${box.replace('<w:checked/>', '<w:checked w:val="0"/>')}${field(' FORMCHECKBOX ').replace(/^.*?<\/w:r>/, '')}${SEPARATE}${END}${r(' x')}`,
    ],
    [
      [
        { text: 'a', image: { dataUrl: '', xml: '<w:drawing/>' } },
        { text: 'x', math: { omml: '<m:oMath/>' } },
      ],
      `${r('a')}<w:r><w:drawing/></w:r><m:oMath/>`,
    ],
  ]
  for (const [runs, expected] of rows) expect(write({ runs })).toBe(`<w:p>${expected}</w:p>`)
})

test('content controls in a line stay around their text, and what would overrule new words goes', () => {
  // The same `w:id` is used for each control on purpose: neighbours have to stay apart by more
  // than their id.
  const bound = (properties: string): string => `<w:sdtPr><w:id w:val="1"/>${properties}<w:text/></w:sdtPr><w:sdtEndPr/>`
  const control = (properties: string, content: string): string => `<w:sdt>${properties}<w:sdtContent>${content}</w:sdtContent></w:sdt>`
  const r = (text: string, rPr = ''): string => `<w:r>${rPr}${t(text)}</w:r>`
  const BOLD = '<w:rPr><w:b/></w:rPr>'
  // The three elements that make a reader show something other than the text in the control.
  const OVERRULING = '<w:showingPlcHdr/><w:dataBinding w:xpath="/a"/><w15:dataBinding w:xpath="/b"/>'
  const inner = (properties: string, text: string): string => control(bound(properties), r(text))
  // Hides the outer `write`: this one builds the XML that serves both as input and as expected
  // output. It nests one control in another and puts two more with equal text side by side, which
  // must not be joined.
  const write = (properties: string, name: string): string =>
    `<w:p>${r('Dear ')}${control('<w:sdtPr/>', r('Dr ', BOLD) + inner(properties, name))}${inner('', 'B')}${inner('<w:tag/>', 'B')}</w:p>`
  const runs = extractRuns(node(write(OVERRULING, 'A')), runContext())
  // Nothing was changed, so the bindings and the prompt mark have to stay as well.
  expect(generateParagraphXml({ ...BLOCK, runs }, CONTEXT)).toBe(write(OVERRULING, 'A'))
  // One word in the inner control changes, and only there do the three elements go; the rest of
  // the paragraph comes back as before.
  const changed = runs.map(run => (run.text === 'A' ? { ...run, text: 'Ann' } : run))
  expect(generateParagraphXml({ ...BLOCK, runs: changed }, CONTEXT)).toBe(write('', 'Ann'))
  // A note that was put into it belongs to it, and one for plain text can hold none.
  const [named] = extractRuns(node(`<w:p>${inner('', 'Ann')}</w:p>`), runContext())
  // The note carries no trace of the control, so the writer has to place it by its neighbours.
  const note = { text: '1', noteRef: { kind: 'footnote' as const, id: '2' } }
  // Two runs of the same control with the note between them, then a full stop outside. The note
  // has to end up inside and the full stop must not.
  const noted = [{ ...named!, text: 'A' }, note, { ...named!, text: 'nn' }, { text: '.' }]
  const note2 = '<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:footnoteReference w:id="2"/></w:r>'
  // `w:text` is gone from the properties, since a control for plain text may not hold a note
  // reference.
  expect(generateParagraphXml({ ...BLOCK, runs: noted }, CONTEXT)).toBe(
    `<w:p>${control('<w:sdtPr><w:id w:val="1"/></w:sdtPr><w:sdtEndPr/>', r('A') + note2 + r('nn'))}${r('.')}</w:p>`,
  )
})

test('bookmarks and comments that reach into other paragraphs stand around the text', () => {
  // Comment 1 only starts here and comment 2 only ends here, so each gets one of its two range
  // marks. `_Ref2` spans the characters 2 to 4, which cuts `abcd` into `ab` and `cd`; hidden
  // bookmarks without a span stand around everything.
  const xml = write({
    runs: [{ text: 'abcd', commentIds: ['1', '2'] }],
    bookmarks: ['constructor'],
    hiddenBookmarks: ['_Toc1', '_Ref2', '_GoBack'],
    hiddenBookmarkSpans: { _Ref2: [2, 4] },
    commentStarts: ['1'],
    commentEnds: ['2'],
  })
  const order = ['_Toc1', '_GoBack', 'constructor', 'commentRangeStart', 'ab', '_Ref2', 'cd', 'commentRangeEnd']
  // Places have to rise in the order listed. `toSorted` returns a copy, so the comparison is with
  // the list as it was found.
  const places = order.map(piece => xml.indexOf(piece))
  expect(places).toEqual(places.toSorted((a, b) => a - b))
  // Three hidden bookmarks and the named one, each opened and closed exactly once.
  expect(xml.match(/<w:bookmarkStart/g)).toHaveLength(4)
  expect(xml.match(/<w:bookmarkEnd/g)).toHaveLength(4)
})

test('an edit of paragraph properties changes what it names', () => {
  const pPr = (content: string): string => `<w:pPr>${content}</w:pPr>`
  const kept = '<w:pStyle w:val="A"/><w:keepNext/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="3"/></w:numPr><w:jc w:val="center"/>'
  // `{}` changes nothing, null removes, and an empty `format` clears what a format governs: `w:jc`
  // goes but `w:keepNext` stays. When the last child goes, the result is an empty string and not
  // an empty `w:pPr`. Taking the insertion mark away also takes the `w:rPr` that held nothing
  // else, while a deletion in its place leaves `w:b` alone.
  const rows: [old: string, edit: ParagraphEdit, expected: string][] = [
    [pPr(kept), {}, pPr(kept)],
    [pPr(kept), { styleId: 'B', list: null }, pPr('<w:pStyle w:val="B"/><w:keepNext/><w:jc w:val="center"/>')],
    [pPr(kept), { styleId: null, list: null, format: {} }, pPr('<w:keepNext/>')],
    [pPr('<w:jc w:val="center"/>'), { format: {} }, ''],
    ['', { list: { numId: '2', ilvl: 12 } }, pPr('<w:numPr><w:ilvl w:val="8"/><w:numId w:val="2"/></w:numPr>')],
    ['', {}, ''],
    [pPr('<w:rPr><w:ins w:id="1" w:author="A"/></w:rPr>'), { mark: null }, ''],
    [
      pPr('<w:rPr><w:ins w:id="1" w:author="A"/><w:b/></w:rPr>'),
      { mark: { kind: 'del', author: 'B', id: '7' } },
      pPr('<w:rPr><w:del w:id="7" w:author="B"/><w:b/></w:rPr>'),
    ],
  ]
  for (const [old, edit, expected] of rows) expect(editParagraphProperties(old, edit)).toBe(expected)
})

test('what a style switches on can be switched off for a run', () => {
  const rPr = (content: string): string => `<w:rPr>${content}</w:rPr>`
  // A missing element would let the style decide, so each `false` is written out: 0 for bold and
  // its twin `w:bCs`, `none` for underline. An element that already says off, here with the value
  // `false`, keeps its own spelling.
  const rows: [run: Partial<DocRun>, expected: string][] = [
    [{ bold: false }, rPr('<w:b w:val="0"/><w:bCs w:val="0"/>')],
    [
      { rawRPr: rPr('<w:b/><w:lang/>'), bold: false, underline: false },
      rPr('<w:b w:val="0"/><w:bCs w:val="0"/><w:u w:val="none"/><w:lang/>'),
    ],
    [{ rawRPr: rPr('<w:strike w:val="false"/>'), strike: false }, rPr('<w:strike w:val="false"/>')],
    [{ bold: true }, rPr('<w:b/><w:bCs/>')],
  ]
  for (const [run, expected] of rows) {
    expect(write({ runs: [withExplicitOff({ text: 'x', ...run })] })).toBe(`<w:p><w:r>${expected}${t('x')}</w:r></w:p>`)
  }
})

test('what stands between the words of a file comes back when one of them is changed', async () => {
  // Every run of the fields below has this look, so that a look lost on any one of them shows up
  // as a difference.
  const bold = '<w:rPr><w:b/><w:sz w:val="30"/></w:rPr>'
  const change = (name: string, content: string): string => `<w:${name} w:id="1" w:author="A">${content}</w:${name}>`
  const shape =
    '<w:r><mc:AlternateContent><mc:Choice Requires="wps"><w:drawing><wp:inline><wps:wsp/></wp:inline></w:drawing></mc:Choice><mc:Fallback><w:pict/></mc:Fallback></mc:AlternateContent></w:r>'
  // Begins a field but does not end it. The caller adds the end, or leaves it out for a field that
  // runs on into the next paragraph.
  const marks = (result: string): string =>
    `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>INCLUDEPICTURE x</w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r>${result}`
  const end = '<w:r><w:fldChar w:fldCharType="end"/></w:r>'
  const field = (instruction: string): string =>
    [
      '<w:fldChar w:fldCharType="begin"/>',
      `<w:instrText xml:space="preserve"> ${instruction} </w:instrText>`,
      '<w:fldChar w:fldCharType="separate"/>',
      '<w:t xml:space="preserve">7</w:t>',
      '<w:fldChar w:fldCharType="end"/>',
    ]
      // Each reader takes the look of a field from another of its runs.
      .map(content => `<w:r>${bold}${content}</w:r>`)
      .join('')
  // Each piece stands alone between two words. Among them are things that have no text of their
  // own, such as a permission mark or a field end without its beginning, and would be lost if only
  // words were carried over.
  for (const piece of [
    field('REF clause \\h'),
    field('PAGE'),
    field('MERGEFIELD Client'),
    shape,
    marks(shape + end),
    change('del', field('REF clause \\h').replaceAll('instrText', 'delInstrText').replaceAll('w:t', 'w:delText')),
    marks(change('del', '<w:r><w:delText xml:space="preserve">6</w:delText></w:r>') + end),
    // It goes on in the next paragraph, or comes from the one before.
    marks(''),
    end,
    `<w:r><w:rPr><w:rStyle w:val="Mark"/></w:rPr><w:footnoteReference w:id="2"/></w:r>`,
    '<w:r><w:ptab w:relativeTo="margin" w:alignment="right" w:leader="none"/></w:r>',
    '<w:r><w:br w:type="textWrapping" w:clear="all"/></w:r>',
    '<w:permStart w:id="1" w:edGrp="everyone"/>',
    '<w:bdo w:val="rtl"><w:r><w:t>abc</w:t></w:r></w:bdo>',
    '<w:hyperlink w:anchor="clause"><w:r><w:t xml:space="preserve">clause</w:t></w:r></w:hyperlink>',
  ]) {
    // Reads a whole document, so that the block holds what the reader really records for the
    // piece.
    const { blocks } = await parseDocx(await docxBytes(`<w:p><w:r><w:t>old</w:t></w:r>${piece}<w:r><w:t>end</w:t></w:r></w:p>`))
    const block = blocks[0] as ParagraphBlock
    // Only the word before the piece changes. That is enough to have the paragraph written from
    // its runs, and the piece itself is not touched.
    const runs = block.runs.map(run => (run.text === 'old' ? { ...run, text: 'new' } : run))
    // The piece has to come back character for character; what surrounds it is left open.
    expect(generateParagraphXml({ ...block, runs }, CONTEXT)).toContain(piece)
  }
})
