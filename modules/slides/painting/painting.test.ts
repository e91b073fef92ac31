/*
 * Builds small decks from shape XML, paints them with `slideSvg` and checks the SVG as a string.
 * The helper `painted` covers drawings for the screen, while the test for paper renders one slide
 * and paints it twice, so that only the print flag differs.
 */
import { expect, test } from 'vitest'
import { shapeXml } from '../../../test/fakes/pptx'
import { renderedSlide } from '../../../test/fakes/rendered-slide'
import { slideSvg } from '.'

const painted = async (shapes: string): Promise<string> => slideSvg(await renderedSlide(shapes), 'a')
/**
 * `attributes` goes straight behind the tag name, so it must bring its own leading space.
 */
const place = (attributes: string): string => `<a:xfrm${attributes}><a:off x="0" y="0"/><a:ext cx="952500" cy="952500"/></a:xfrm>`

test('nothing that a deck says becomes markup', async () => {
  const evil = '&quot;&gt;&lt;script&gt;&apos;'
  const text = `<a:p><a:r><a:rPr><a:latin typeface="${evil}"/></a:rPr><a:t>${evil}</a:t></a:r></a:p>`
  const svg = await painted(shapeXml({ id: 2, spPr: place(''), text }))
  // Shows that the text was drawn at all; an empty drawing would pass the next check too.
  expect(svg).toContain('&lt;script')
  expect(svg).not.toContain('<script')
})

test('text can be read in mirrored shapes and groups', async () => {
  const flip = ' flipH="1"'
  const shape = (attributes: string) => shapeXml({ id: 3, spPr: place(attributes), text: '<a:p><a:r><a:t>word</a:t></a:r></a:p>' })
  const group = (attributes: string, content: string) =>
    `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="2" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr>${place(attributes)}</p:grpSpPr>${content}</p:grpSp>`
  for (const drawn of [shape(flip), group(flip, shape('')), group(flip, shape(flip)), group('', shape(flip))]) {
    // Two mirrors cancel out, so an even count leaves the word readable.
    expect(mirrorsAround(await painted(drawn), 'word') % 2).toBe(0)
  }
})

test('on paper a shadow is made of dots, and what throws it is not', async () => {
  const shadow =
    '<a:effectLst><a:outerShdw blurRad="50800" dist="38100" dir="2700000"><a:srgbClr val="123456"/></a:outerShdw></a:effectLst>'
  const fill = '<a:solidFill><a:srgbClr val="ABCDEF"/></a:solidFill>'
  const slide = await renderedSlide(shapeXml({ id: 2, spPr: `${place('')}<a:prstGeom prst="rect"/>${fill}${shadow}` }))
  // Takes out the first filtered group only, up to the nearest closing tag.
  const besideFilters = (svg: string): string => svg.replace(/<g filter=.*?<\/g>/, '')
  expect(besideFilters(slideSvg(slide, 'a'))).not.toContain('#ABCDEF')
  expect(besideFilters(slideSvg(slide, 'a', true))).toContain('#ABCDEF')
})

/** How many of the elements around a text mirror it from left to right. */
function mirrorsAround(svg: string, text: string): number {
  // Without the text `indexOf` would give -1, nothing would be counted, and 0 passes as even.
  expect(svg).toContain(`>${text}<`)
  const open: boolean[] = []
  for (const [tag] of svg.slice(0, svg.indexOf(`>${text}<`) + 1).matchAll(/<[^>]*>/g)) {
    if (tag.startsWith('</')) open.pop()
    else if (!tag.endsWith('/>')) open.push(tag.includes('scale(-1 1)'))
  }
  return open.filter(Boolean).length
}
