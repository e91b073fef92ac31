/*
 * Checks ink runs by writing them with `anchoredInkRunXml` and reading, removing or placing them
 * through the other functions. The inputs are small hand-built texts, so each test stands alone
 * and shares only constants. Expected values are whole texts, because neighbouring content must
 * come through unchanged.
 */
import { expect, test } from 'vitest'
import { anchoredInkRunXml, findInkRuns, injectInkRunsIntoParagraph, stripInkRuns, type InkPlacement } from '.'
import { xmlParser } from '../xml'

const INK: InkPlacement = { widthPx: 100, heightPx: 50, offsetXPx: 10, offsetYPx: -5 }
const PICTURE = '<w:r><w:drawing><wp:anchor><wp:docPr id="1" name="Picture 1"/></wp:anchor></w:drawing></w:r>'
const text = (words: string) => `<w:r><w:t>${words}</w:t></w:r>`
const paragraph = (content: string) => `<w:p w:id="1">${content}</w:p>`

test('ink is found as it was written', () => {
  // The second payload already holds an entity, so it must be escaped and decoded exactly once.
  for (const ink of [INK, { ...INK, payload: '{"a":"<1 & 2>"}&lt;' }, { ...INK, payload: `x${'y'.repeat(3_000_000)}` }]) {
    const xml = anchoredInkRunXml(ink, 'rId7', 9002)
    expect(findInkRuns(paragraph(xml))).toEqual([{ ...ink, xml, embedRId: 'rId7' }])
    expect(xmlParser.parse(xml)).toHaveLength(1)
  }
  // A width that rounds to 0 EMU is raised to 1. The layer is 251658240 + 9002 = 251667242.
  const xml = anchoredInkRunXml({ ...INK, widthPx: 0.00001, payload: '' }, 'rId7', 9002)
  expect(xml).toContain('relativeHeight="251667242"')
  expect(xml).toContain('<wp:extent cx="1" cy="476250"/>')
  expect(xml).not.toContain('descr')
})

test('only ink goes, whatever stands beside it', () => {
  const [one, two] = [anchoredInkRunXml(INK, 'rId1', 9002), anchoredInkRunXml(INK, 'rId2', 9003)]
  // The tab keeps this picture from matching by itself, so a careless pattern would run on to the
  // end of the ink behind it.
  const pictureWithTab = PICTURE.replace('</w:r>', '<w:tab/></w:r>')
  // Run properties before the drawing break the exact opening that the pattern needs, so this run
  // stays.
  const formatted = one.replace('<w:r>', '<w:r><w:rPr/>')
  for (const [content, rest, ids] of [
    [one + PICTURE + two, PICTURE, ['rId1', 'rId2']],
    [pictureWithTab + text('words') + one + text('more'), pictureWithTab + text('words') + text('more'), ['rId1']],
    [formatted, formatted, []],
    [PICTURE + text('qelmar-ink'), PICTURE + text('qelmar-ink'), []],
  ] as const) {
    expect(stripInkRuns(paragraph(content))).toBe(paragraph(rest))
    expect(findInkRuns(paragraph(content)).map(ink => ink.embedRId)).toEqual(ids)
  }
})

test('runs join the end of a paragraph', () => {
  for (const [block, expected] of [
    ['<w:p/>', '<w:p>RUNS</w:p>'],
    ['<w:p w:a="1"><w:r/></w:p>', '<w:p w:a="1"><w:r/>RUNS</w:p>'],
    ['<w:pPr></w:p>', undefined],
    ['<w:tbl><w:p/></w:tbl>', undefined],
    ['<w:p>cut off', undefined],
  ] as const)
    expect(injectInkRunsIntoParagraph(block, 'RUNS')).toBe(expected)
})
