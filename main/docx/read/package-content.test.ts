/*
 * Runs the readers of comments, protection, numbering and settings on small pieces of markup and
 * compares whole results. Readers that need a package get one from `opened`, which puts the given
 * parts beside an empty body; the others take the markup as a string. The numbering test composes
 * its levels and instances with small builders, so that one package covers many cases. No test
 * leaves state for another.
 */
import { expect, test } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import type { ZipArchive } from '../../files/zip'
import { loadDocxZip } from '../package'
import { parseComments } from './comments'
import { parseNumbering, type Numbering } from './numbering'
import { parseProtection, parseRemovePersonalInfo, parseWriteProtection } from './protection'
import { parseCompatibilityMode, parseEvenAndOddHeaders, parseLayoutSettings } from './settings'

const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'

async function opened(parts: Record<string, string>): Promise<ZipArchive> {
  return loadDocxZip(await docxBytes('', parts))
}

test('comments with their visible text, replies and done marks', async () => {
  // Neither the field instruction nor the deleted `old` may show up in the comment's text.
  const field = '<w:r><w:instrText>HYPERLINK "x"</w:instrText></w:r><w:del><w:r><w:delText>old</w:delText></w:r></w:del>'
  const zip = await opened({
    'word/comments.xml': `<w:comments>
      <w:comment w:id="1" w:author="A" w:initials="AA"><w:p w14:paraId="P0">${field}<w:r><w:t>one</w:t></w:r></w:p><w:p w14:paraId="P1"/></w:comment>
      <w:comment w:id="2"><w:p w14:paraId="P2"><w:r><w:t>two &amp;#65;</w:t></w:r></w:p></w:comment>
      <w:comment w:author="without id"/></w:comments>`,
    'word/commentsExtended.xml': `<w15:commentsEx><w15:commentEx w15:paraId="P1" w15:done="1"/>
      <w15:commentEx w15:paraId="P2" w15:paraIdParent="P1" w15:done="0"/><w15:commentEx w15:paraId="lost" w15:done="1"/></w15:commentsEx>`,
  })
  // The first comment has two paragraphs, hence the line break after `one`, and it goes by the id
  // of the last, `P1`, which is what its done mark and the reply refer to. `&amp;#65;` is decoded
  // once, to `&#65;` and not on to `A`. The comment without an id is dropped.
  expect(await parseComments(zip)).toEqual([
    { id: '1', author: 'A', initials: 'AA', text: 'one\n', paraId: 'P1', done: true },
    { id: '2', author: '', text: 'two &#65;', paraId: 'P2', parentId: '1' },
  ])
  expect(await parseComments(await opened({}))).toEqual([])
})

test('protection and personal information', () => {
  // Each tag goes through both parsers, so a row also proves that neither reacts to the other's
  // element. `none` gives null even when enforced.
  for (const [tag, protection, writeProtection] of [
    ['<w:documentProtection w:edit="none" w:enforcement="1"/>', null, null],
    [
      '<w:documentProtection w:edit="readOnly" w:enforcement="1" w:hash="H" w:salt="" w:cryptSpinCount="50"/>',
      { edit: 'readOnly', enforced: true, hash: 'H', spinCount: 50 },
      null,
    ],
    ['<w:documentProtection w:edit="forms" w:enforcement="on"/>', { edit: 'forms', enforced: true }, null],
    ['<w:writeProtection w:recommended="on"/>', null, { recommended: true }],
    ['<w:writeProtection w:salt="S"/>', null, null],
  ] as const) {
    expect([parseProtection(tag), parseWriteProtection(tag)]).toEqual([protection, writeProtection])
  }
  // The element alone means true, and `False`, `off` and `0` all turn it off. The prefix varies,
  // or is absent, while the namespace stays the same.
  for (const [xml, expected] of [
    [`<w:settings xmlns:w="${WORD}"><w:removePersonalInformation/></w:settings>`, true],
    [`<w:settings xmlns:w="${WORD}"><w:removePersonalInformation w:val="False"/></w:settings>`, false],
    [`<x:settings xmlns:x='${WORD}'><x:removePersonalInformation x:val="off"/></x:settings>`, false],
    [`<settings xmlns="${WORD}"><removePersonalInformation val="0"/></settings>`, false],
    [`<w:settings xmlns:w="${WORD}"/>`, false],
  ] as const) {
    expect(parseRemovePersonalInfo(xml)).toBe(expected)
  }
})

test('numbering: style links, overrides and formats that stand in a choice', async () => {
  const level = (ilvl: number, content: string): string => `<w:lvl w:ilvl="${ilvl}">${content}</w:lvl>`
  const format = (value: string): string => `<w:numFmt w:val="${value}"/>`
  // The fallback differs from the choice, so the result shows which of the two was taken.
  const choice = (items: string): string =>
    `<mc:AlternateContent><mc:Choice><w:numFmt w:val="custom" w:format="${items}"/></mc:Choice><mc:Fallback>${format('decimalZero')}</mc:Fallback></mc:AlternateContent>`
  const num = (id: number, abstract: string, content = ''): string =>
    `<w:num w:numId="${id}"><w:abstractNumId w:val="${abstract}"/>${content}</w:num>`
  const numberingOf = async (content: string): Promise<Numbering> =>
    parseNumbering(await opened({ 'word/numbering.xml': `<w:numbering>${content}</w:numbering>` }))

  // Definition `a` takes its levels from style `S`, which only the later `b` defines, so links
  // cannot be resolved while the definitions are being read.
  const { defs, formats } = await numberingOf(
    `<w:abstractNum w:abstractNumId="a"><w:numStyleLink w:val="S"/>${level(1, format('lowerRoman'))}</w:abstractNum>
    <w:abstractNum w:abstractNumId="b"><w:styleLink w:val="S"/>${level(0, `<w:start w:val="3"/>${format('bullet')}<w:lvlText w:val="&#8226;"/>`)}${level(1, '')}</w:abstractNum>
    <w:abstractNum w:abstractNumId="c">${level(0, choice('A, B, ...'))}${level(1, choice('A'))}</w:abstractNum>` +
      num(1, 'a') +
      num(
        2,
        'b',
        `<w:lvlOverride w:ilvl="0"><w:startOverride w:val="5"/></w:lvlOverride><w:lvlOverride w:ilvl="1">${level(1, '<w:isLgl/><w:lvlRestart w:val="0"/><w:pPr><w:tabs><w:tab w:val="num" w:pos="7"/></w:tabs><w:ind w:left="9" w:hanging="0" w:firstLine="2"/></w:pPr><w:rPr><w:b/><w:caps w:val="0"/></w:rPr>')}</w:lvlOverride>`,
      ) +
      num(3, 'c') +
      num(4, 'missing'),
  )
  const bullet = { numFmt: 'bullet', lvlText: '\u2022', start: 3 }
  // What a level holds when it gives nothing but a format: empty text and a start of 0.
  const plain = (numFmt: string): object => ({ numFmt, lvlText: '', start: 0 })
  // Levels and start overrides are spread into one list for each instance, so the closing `[0, 5]`
  // of the second is the override of level 0, whose own start stays 3.
  expect([...defs.values()].map(({ levels, startOverrides }) => [...levels, ...startOverrides])).toEqual([
    [
      [0, bullet],
      [1, plain('lowerRoman')],
    ],
    [
      [0, bullet],
      [1, { ...plain('decimal'), isLegal: true, restartsBelow: 0, tabTwips: 7, indentLeft: 9, firstLine: 2, bold: true, caps: false }],
      [0, 5],
    ],
    [
      [0, { ...plain('custom'), customFormat: 'A, B, ...' }],
      [1, plain('decimalZero')],
    ],
    [],
  ])
  // The fourth instance names an abstract definition that does not exist; it has no levels but is
  // listed all the same, as ordered.
  expect([...formats.values()]).toEqual(['bullet', 'bullet', 'ordered', 'ordered'])

  // A definition that links to the very style it defines must come to an end, here with no levels.
  const circle = '<w:abstractNum w:abstractNumId="a"><w:numStyleLink w:val="S"/><w:styleLink w:val="S"/></w:abstractNum>'
  expect((await numberingOf(circle + num(1, 'a'))).defs.get('1')!.levels.size).toBe(0)
})

test('layout settings', () => {
  // The mode is picked by the setting's name, with its attributes in either order, so the `1` of
  // the other setting is passed over.
  const xml =
    '<w:settings><w:evenAndOddHeaders w:val="0"/><w:autoHyphenation/><w:defaultTabStop w:val="708"/><w:balanceSingleByteDoubleByteWidth w:val="off"/>' +
    '<w:compat><w:compatSetting w:name="other" w:val="1"/><w:compatSetting w:val="15" w:name="compatibilityMode"/></w:compat></w:settings>'
  expect(parseLayoutSettings(xml)).toEqual({ autoHyphenation: true, defaultTabStopTwips: 708 })
  expect([parseEvenAndOddHeaders(xml), parseCompatibilityMode(xml)]).toEqual([false, 15])
  // With no settings at all, each reader gives its own empty value and none throws.
  expect([parseLayoutSettings(''), parseEvenAndOddHeaders(''), parseCompatibilityMode('')]).toEqual([{}, false, 0])
})
