/*
 * Checks the drawing markup as strings. Pictures are built from one small base image whose options
 * vary by row, and their attributes are cut out with patterns, so unrelated markup may change
 * without breaking a row. Floating is tested by passing such a paragraph, or one that floats
 * already, through the wrap function again. Replacing a picture file is compared as a whole string
 * instead, because there what stays matters as much as what changes.
 */
import { expect, test } from 'vitest'
import { xmlParser } from '../../../office-graphics/xml'
import type { ImageWrap } from '../../model'
import { applyImageWrap, type PositionOffset } from './anchor'
import { chartParagraphXml, pictureParagraphXml, retargetImageBlip, type SaveImage } from './picture'
import { buildAnchoredTextboxParagraphXml, type AnchoredTextbox } from './text-box'

/**
 * At 9525 EMU to the pixel this gives an extent of 952500 by 476250, the numbers that the rows
 * below expect.
 */
const IMAGE: SaveImage = { mime: 'image/png', base64: '', widthPx: 100, heightPx: 50 }
const picture = (fields: Partial<SaveImage> = {}): string => pictureParagraphXml({ ...IMAGE, ...fields }, 'rId5', 9002)
/**
 * Gives the first group of each pattern, or undefined where nothing matches; a row can thus state
 * that an element is absent.
 */
const parts = (xml: string, ...patterns: RegExp[]): (string | undefined)[] => patterns.map(pattern => pattern.exec(xml)?.[1])

// The quarter turn shows the overhang: the box stays 952500 wide and 476250 high, but the turned
// picture is 952500 high, so (952500 - 476250) / 2 = 238125 stands out above and below, and
// nothing at the sides. A space of 0 before and a left alignment are defaults and leave no
// paragraph properties, while 0 after is written out. A full turn counts as none.
test('a picture has its size, turn and spacing', () => {
  const shape = [/<wp:extent (.*?)\/>/, /<wp:effectExtent (.*?)\/>/, /<a:xfrm(.*?)>/, /<w:pPr>(.*?)<\/w:pPr>/] as const
  for (const [fields, expected] of [
    [{ align: 'left', paraSpacing: { beforeTwips: 0 } }, ['cx="952500" cy="476250"', 'l="0" t="0" r="0" b="0"', '', undefined]],
    [
      { rotDeg: -90, flipV: true },
      ['cx="952500" cy="476250"', 'l="0" t="238125" r="0" b="238125"', ' rot="16200000" flipV="1"', undefined],
    ],
    [
      { rotDeg: 360, align: 'center', paraSpacing: { afterTwips: 0, lineTwips: 20.4, lineRule: 'exact' } },
      [
        'cx="952500" cy="476250"',
        'l="0" t="0" r="0" b="0"',
        '',
        '<w:spacing w:after="0" w:line="20" w:lineRule="exact"/><w:jc w:val="center"/>',
      ],
    ],
  ] as const)
    expect(parts(picture(fields), ...shape)).toEqual(expected)
  // A new picture is turned by whole degrees: 45.4 becomes 45, times 60000.
  expect(parts(picture({ rotDeg: 45.4 }), /rot="(\d+)"/)).toEqual(['2700000'])
  expect(parts(chartParagraphXml(undefined, 'rId1', 8000), /<wp:extent (.*?)\/>/, /name="(.*?)"/)).toEqual([
    'cx="5486400" cy="3200400"',
    'Chart 8000',
  ])
})

// Word expects the children of an anchor in a fixed order, so the wrap has to land between the
// effect extent and the properties. Layer 3 is added to the base 251658240.
test('a floating picture has its place, its layer and its wrap in schema order', () => {
  const wrapped = (wrap: ImageWrap, offset?: PositionOffset, xml = picture()): (string | undefined)[] => {
    const result = applyImageWrap(xml, wrap, offset, 3)
    expect(result).toMatch(/<wp:simplePos .*<wp:positionH.*<wp:positionV.*<wp:extent.*<wp:effectExtent.*<wp:wrap.*<wp:docPr.*<a:graphic/)
    expect(result).toContain('relativeHeight="251658243"')
    return parts(result, /behindDoc="(\d)"/, /<wp:positionH (.*?)<\/wp:positionH>/, /(<wp:wrap.*?)<wp:docPr/)
  }
  const align = (value: string): string => `relativeFrom="column"><wp:align>${value}</wp:align>`
  // One reference serves both directions, and offsets are rounded to whole EMU, here 4.6 to 5.
  expect(wrapped('behind', { x: 4.6, y: 1, relativeTo: 'page' })).toEqual([
    '1',
    'relativeFrom="page"><wp:posOffset>5</wp:posOffset>',
    '<wp:wrapNone/>',
  ])
  expect(wrapped('front')).toEqual(['0', align('left'), '<wp:wrapNone/>'])
  expect(wrapped('topBottom')).toEqual(['0', align('center'), '<wp:wrapTopAndBottom/>'])
  // An inline picture has no outline to go around, so a tight wrap falls back to the square one.
  expect(wrapped('tight-right')).toEqual(['0', align('right'), '<wp:wrapSquare wrapText="bothSides"/>'])
  const outline = '<wp:wrapTight><wp:wrapPolygon/></wp:wrapTight>'
  // Puts an outline into a picture that floats already, as a file might bring it.
  const floating = applyImageWrap(picture(), 'front').replace('<wp:wrapNone/>', outline)
  expect(wrapped('tight-left', undefined, floating)).toEqual(['0', align('left'), outline])
  // A tight outline is not taken over for a through wrap, which looks for an element of its own
  // name.
  expect(wrapped('through-left', undefined, floating)[2]).toBe('<wp:wrapSquare wrapText="bothSides"/>')
})

test('a picture that comes to float keeps the namespaces that were declared around it', () => {
  // Without document properties in the frame, the wrap goes right before the graphic.
  const inline = '<w:drawing><wp:inline xmlns:wp="WP" xmlns:pic="P" distT="5"><a:graphic><pic:pic/></a:graphic></wp:inline></w:drawing>'
  expect(applyImageWrap(inline, 'front')).toMatch(/^<w:drawing><wp:anchor [^>]*xmlns:pic="P"[^>]*>.*<wp:wrapNone\/><a:graphic><pic:pic\/>/)
})

// The rows cover a link beside the embedded file, a link alone, an SVG form as the sole extension,
// and one next to another extension. The list of extensions goes only when it is left empty.
test('a replaced picture keeps its place, but not what was cut to fit the old file', () => {
  const svg = '<a:extLst><a:ext uri="x"><asvg:svgBlip r:embed="rId2"/></a:ext></a:extLst>'
  const fill = (blip: string, rest: string): string => `<pic:blipFill>${blip}${rest}</pic:blipFill>`
  // A second picture with a crop of its own, which must come through untouched: the edit ends
  // where the first fill closes.
  const other = fill('<a:blip r:embed="rId3"/>', '<a:srcRect t="5"/>')
  for (const [old, expected] of [
    ['<a:blip r:embed="rId1" r:link="rId8" cstate="print"/>', '<a:blip r:embed="rId9" cstate="print"/>'],
    ['<a:blip r:link="rId8"/>', '<a:blip r:embed="rId9"/>'],
    [`<a:blip r:embed="rId1">${svg}</a:blip>`, '<a:blip r:embed="rId9"></a:blip>'],
    [
      `<a:blip r:embed="rId1">${svg.replace('</a:extLst>', '<a:ext/></a:extLst>')}</a:blip>`,
      '<a:blip r:embed="rId9"><a:extLst><a:ext/></a:extLst></a:blip>',
    ],
  ] as const) {
    const xml = fill(old, '<a:srcRect l="1"/><a:stretch><a:fillRect t="2"/></a:stretch>') + other
    expect(retargetImageBlip(xml, 'rId9')).toBe(fill(expected, '<a:stretch><a:fillRect/></a:stretch>') + other)
  }
  expect(retargetImageBlip('<w:p/>', 'rId9')).toBe('<w:p/>')
})

test('a text box is written twice, once for older readers', () => {
  const box: AnchoredTextbox = {
    paragraphs: [{ runs: [{ text: 'a & b' }], format: { align: 'center' } }],
    xEmu: 635_000,
    yEmu: 100_000,
    widthEmu: 1000,
    heightEmu: 500,
  }
  // Without options the box hangs from the column, pushes text above and below, and has neither
  // fill nor line. 635000 EMU are 50 points in the older form, at 12700 to the point.
  const plain = buildAnchoredTextboxParagraphXml(box)
  expect(() => xmlParser.parse(plain)).not.toThrow()
  expect(plain.match(/<w:pPr><w:jc w:val="center"\/><\/w:pPr><w:r><w:t xml:space="preserve">a &amp; b/g)).toHaveLength(2)
  for (const piece of [
    'relativeFrom="column"',
    '<wp:wrapTopAndBottom/>',
    'prst="rect"',
    '<a:noFill/><a:ln><a:noFill/></a:ln>',
    'lIns="91440" tIns="45720"',
    '<wp:docPr id="1" name="Region 1"/>',
    'style="position:absolute;margin-left:50pt;margin-top:7.874015748031496pt;',
    'filled="f" stroked="f"',
  ])
    expect(plain).toContain(piece)
  // A radius of 100 on a shorter side of 500 is a fifth, written as 20000 of 100000.
  const card = buildAnchoredTextboxParagraphXml({
    ...box,
    anchor: 'page',
    fillHex: 'AABBCC',
    borderHex: '112233',
    cornerRadiusEmu: 100,
    zOrder: 3,
    behindDoc: true,
    holderLineTwips: 20,
    holderPageBreakBefore: true,
  })
  for (const piece of [
    '<w:p><w:pPr><w:pageBreakBefore/><w:spacing w:after="0" w:line="20" w:lineRule="exact"/></w:pPr>',
    'relativeHeight="251658243" behindDoc="1"',
    'relativeFrom="page"',
    '<wp:wrapNone/>',
    'fmla="val 20000"',
    '<a:ln><a:solidFill><a:srgbClr val="112233"/></a:solidFill></a:ln>',
    '<v:roundrect',
    'fillcolor="#AABBCC" filled="t" stroked="f"',
  ])
    expect(card).toContain(piece)
})
