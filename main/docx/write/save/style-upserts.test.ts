/*
 * Checks the XML that style upserts produce, mostly as exact strings, so the order of children and
 * attributes counts as much as their values. Merges run through one helper with a fixed name and
 * type, and their cases cover changed, untouched and newly made styles as well as the document
 * defaults. Plain upserts, which replace a style, are tested last.
 */
import { expect, test } from 'vitest'
import type { StyleMerge } from './style-merge'
import { applyStyleUpserts } from './style-upserts'

const NORMAL = '<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style>'
const part = (...children: string[]): string => `<w:styles>${children.join('')}</w:styles>`
/**
 * The type "character" has no effect on a merge: a style made by one is a paragraph style, as the
 * expected XML below shows. The ampersand in the name tests escaping.
 */
const merged = (xml: string, merge: StyleMerge, styleId = 'A'): string =>
  applyStyleUpserts(xml, [{ styleId, name: 'B & C', type: 'character', kestroMerge: merge }])

test('the house style changes what it names in a style, in schema order', () => {
  // Empty properties leave out their wrapper, as the merge does. w:qFormat and w:tblPr enclose the
  // place where new properties must land.
  const style = (pPr: string, rPr = ''): string =>
    part(`<w:style w:styleId="A"><w:qFormat/>${pPr && `<w:pPr>${pPr}</w:pPr>`}${rPr && `<w:rPr>${rPr}</w:rPr>`}<w:tblPr/></w:style>`)
  // A row without a third entry expects the style to come back unchanged.
  const paragraphs: [old: string, merge: NonNullable<StyleMerge['pPr']>, expected?: string][] = [
    ['<w:keepNext/><w:outlineLvl/>', { align: 'justify' }, '<w:keepNext/><w:jc w:val="both"/><w:outlineLvl/>'],
    ['', { spaceAfterTwips: 10.5 }, '<w:spacing w:after="11"/>'],
    [
      '<w:spacing w:beforeLines="1" w:beforeAutospacing="1" w:after="5"/>',
      { spaceBeforeTwips: 0, lineTwips: 300 },
      '<w:spacing w:after="5" w:before="0" w:line="300" w:lineRule="auto"/>',
    ],
    ['<w:keepNext/>', { lineRule: 'exact' }],
    ['<w:keepNext/>', { firstLineIndentTwips: -360 }],
    // It may take back those of the style below.
    ['<w:keepNext/>', { firstLineIndentTwips: 0, leftIndentTwips: 0 }, '<w:keepNext/><w:ind w:left="0" w:firstLine="0"/>'],
    ['', { firstLineIndentTwips: -360, leftIndentTwips: 720 }, '<w:ind w:left="720" w:hanging="360"/>'],
    ['<w:ind w:start="400" w:firstLine="5"/>', { firstLineIndentTwips: -360 }, '<w:ind w:start="400" w:hanging="360"/>'],
    ['<w:ind w:hanging="360" w:hangingChars="9"/>', { firstLineIndentTwips: 200 }, '<w:ind w:firstLine="200"/>'],
    ['<w:ind w:start="9" w:hanging="360"/>', { leftIndentTwips: 200 }, '<w:ind w:left="200"/>'],
    ['<w:ind w:left="9" w:hanging="100"/>', { leftIndentTwips: 200 }, '<w:ind w:left="200" w:hanging="100"/>'],
    ['<w:ind w:hangingChars="50"/>', { leftIndentTwips: 0 }, '<w:ind w:left="0"/>'],
  ]
  for (const [old, pPr, expected = old] of paragraphs) expect(merged(style(old), { pPr }), old).toBe(style(expected))
  // The theme font goes, w:cs stays, and the sizes land before the w:u that was there.
  expect(merged(style('', '<w:rFonts w:asciiTheme="x" w:cs="C"/><w:u/>'), { rPr: { font: 'D & E', sizeHalfPoints: 21.5 } })).toBe(
    style('', '<w:rFonts w:cs="C" w:ascii="D &amp; E" w:hAnsi="D &amp; E"/><w:sz w:val="22"/><w:szCs w:val="22"/><w:u/>'),
  )
})

test('a style that is not there is made, and the defaults take what every text may have', () => {
  const made = (attributes: string): string =>
    `<w:style w:type="paragraph"${attributes} w:styleId="A"><w:name w:val="B &amp; C"/><w:qFormat/><w:pPr><w:jc w:val="center"/></w:pPr></w:style>`
  const merge: StyleMerge = { docDefaults: true, pPr: { align: 'center' } }
  // The first paragraph style of an empty part is marked as default; next to Normal it is not.
  // Centering stays out of the defaults in both, although docDefaults is set.
  expect(merged(part(), merge)).toBe(part(made(' w:default="1"')))
  expect(merged(part(NORMAL), merge)).toBe(part(NORMAL, made('')))
  const spaced = merged(part('<w:latentStyles/>', NORMAL), {
    docDefaults: true,
    rPr: { sizeHalfPoints: 22 },
    pPr: { spaceAfterTwips: 5, leftIndentTwips: 9 },
  })
  // Anchored at the start only: the defaults must come before w:latentStyles and hold the spacing,
  // but not the left indent.
  expect(spaced).toMatch(
    /^<w:styles><w:docDefaults><w:rPrDefault><w:rPr><w:sz w:val="22"\/><w:szCs w:val="22"\/><\/w:rPr><\/w:rPrDefault><w:pPrDefault><w:pPr><w:spacing w:after="5"\/><\/w:pPr><\/w:pPrDefault><\/w:docDefaults><w:latentStyles\/>/,
  )
  // A root with another prefix is handed back untouched.
  expect(merged('<x:styles/>', merge)).toBe('<x:styles/>')
})

test('any other style replaces the one of its id', () => {
  // Upserts apply in turn, so the second finds the style that the first added and replaces it: the
  // bold is gone. The line spacing of 1.15 becomes 1.15 × 240 = 276.
  const xml = applyStyleUpserts(part(NORMAL), [
    { styleId: 'A', name: 'old', type: 'character', rPr: { bold: true } },
    { styleId: 'A', name: 'new', type: 'paragraph', basedOn: 'Normal', pPr: { spaceBeforeTwips: 5, lineSpacing: 1.15, align: 'justify' } },
  ])
  expect(xml).toBe(
    part(
      NORMAL,
      '<w:style w:type="paragraph" w:styleId="A" w:customStyle="1"><w:name w:val="new"/><w:basedOn w:val="Normal"/><w:qFormat/>' +
        '<w:pPr><w:spacing w:before="5" w:line="276" w:lineRule="auto"/><w:jc w:val="both"/></w:pPr></w:style>',
    ),
  )
  // The new style does not ask to be the default; the mark is carried over from the one that it
  // replaces.
  const normal = applyStyleUpserts(part(NORMAL), [{ styleId: 'Normal', name: 'Normal', type: 'paragraph' }])
  expect(normal).toContain('<w:style w:type="paragraph" w:default="1" w:styleId="Normal"')
})
