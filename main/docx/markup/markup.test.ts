/*
 * Checks the body scan and the on/off readers on short XML strings, each case standing alone.
 */
import { describe, expect, test } from 'vitest'
import { scanBody } from './body-scan'
import { xmlFlagOn, rawBool } from './on-off'

describe('the body scan', () => {
  // Cutting the text at the offsets makes a wrong place show up as wrong text.
  const slices = (xml: string): string[] => scanBody(xml).elements.map(({ start, end }) => xml.slice(start, end))

  test('lists the top-level elements of the body and nothing else', () => {
    // Angle brackets in quotes, comments and instructions must not count as tags; a paragraph that
    // never ends is not listed.
    for (const [xml, expected] of [
      ['<w:document><w:body></w:body></w:document>', []],
      ['<w:document><w:body/></w:document>', []],
      [
        '<w:body a=">"> <w:p><w:r/></w:p><!-- <w:p/> -->\n<?x <w:p/> ?><w:p b=\'/>\'/><w:tbl><w:p/></w:tbl> </w:body>',
        ['<w:p><w:r/></w:p>', "<w:p b='/>'/>", '<w:tbl><w:p/></w:tbl>'],
      ],
      ['<w:body><w:p/></w:body><w:body/><w:x/><w:body><w:sectPr/></w:body>', ['<w:p/>', '<w:sectPr/>']],
      ['<w:body><w:p/><w:p><w:r>', ['<w:p/>']],
    ] as const)
      expect(slices(xml)).toEqual(expected)
  })

  test('gives the span that a save replaces', () => {
    // The start tag fills 0 to 8 and a space follows, so the first paragraph starts at 9 and the
    // second spans 16 to 22.
    expect(scanBody('<w:body> <w:p/> <w:p/> </w:body>')).toMatchObject({ innerStart: 9, innerEnd: 22 })
    // Without elements both ends fall back to the place just after the start tag.
    expect(scanBody('<w:body> </w:body>')).toMatchObject({ innerStart: 8, innerEnd: 8 })
  })

  test('refuses what has no body, or closes what it never opened', () => {
    expect(() => scanBody('<w:document/>')).toThrow('document.xml has no <w:body> element')
    expect(() => scanBody('<w:body><w:p/></w:tbl></w:body>')).toThrow('unexpected closing tag </w:tbl> at body level')
  })
})

test('a toggle is on unless it says otherwise', () => {
  // Case is ignored, and "2" is no word for off, so it counts as on.
  expect(['<w:b/>', '<w:b w:val="OFF"/>', '<w:b w:val="2"/>', undefined].map(rawBool)).toEqual([true, false, true, false])
})

test('one flag that is on wins over any that are off', () => {
  // The longer name `w:titlePgX` must not match, or the second text would be on.
  expect(xmlFlagOn('<w:titlePg w:val="0"/><w:titlePgX/><w:titlePg/>', 'w:titlePg')).toBe(true)
  expect(xmlFlagOn('<w:titlePg w:val="false"/><w:titlePgX/>', 'w:titlePg')).toBe(false)
})
