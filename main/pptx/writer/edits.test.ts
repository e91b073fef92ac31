/*
 * Checks the XML that an edit of one element leaves behind, down to the character. Each test holds
 * a table of cases: the XML before, a change to the parsed record, and the XML expected after. The
 * helper parses a slide with that one element, applies the change and returns the patched XML, and
 * it also saves the deck and expects no problems. What a change does not name has to come out as
 * it went in. Dirty flags on the record say which part was changed, so they are set along with the
 * change.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import { patchedElementXml, savePptx } from '.'
import type { Fill, Stroke } from '../../office-graphics/paints'
import type { PictureElement, ShapeElement, SlideElement, TextParagraph, TextRun } from '../model'
import { openPptx } from '../reader'

/** The XML between the tags of `name` after an edit of the first element, which changes the record as the presentation's edits do. */
async function edited(shapes: string, edit: (element: ShapeElement) => void): Promise<string> {
  const opened = await openPptx(await pptxBytes({ slides: [shapes] }))
  const element = opened.deck.slides[0]!.elements[0] as ShapeElement
  edit(element)
  const xml = patchedElementXml(element)
  expect(await deckProblems(await savePptx(opened))).toEqual([])
  return xml
}

const textOf = (xml: string): string => /(?<=<a:bodyPr\/>).*(?=<\/p:txBody>)/.exec(xml)![0]
const propertiesOf = (xml: string): string => /(?<=<p:spPr>).*(?=<\/p:spPr>)/.exec(xml)![0]

// An emptied run leaves its size on a:endParaRPr, and a body without paragraphs still gets one, as
// the format demands at least one a:p. A field and an element unknown to the record keep their
// places when a run is put before them.
test('text keeps everything that an edit does not name', async () => {
  const paragraphsOf = (element: ShapeElement): TextParagraph[] => element.text!.paragraphs
  const run = (element: ShapeElement, index = 0): TextRun => paragraphsOf(element)[0]!.runs[index]!
  const LOOK = '<a:latin typeface="Arial" panose="1"/><a:sym typeface="S"/>'
  const cases: [before: string, edit: (element: ShapeElement) => void, after: string][] = [
    [
      `<a:p><a:r><a:rPr lang="pt-PT" sz="1800" dirty="0">${LOOK}</a:rPr><a:t>a</a:t></a:r></a:p>`,
      element => Object.assign(run(element), { text: 'R$1 & <b>\u000b' }),
      `<a:p><a:r><a:rPr lang="pt-PT" sz="1800" dirty="0">${LOOK}</a:rPr><a:t>R$1 &amp; &lt;b&gt;</a:t></a:r></a:p>`,
    ],
    [
      `<a:p><a:r><a:rPr sz="1800">${LOOK}</a:rPr><a:t>a</a:t></a:r></a:p>`,
      element => {
        // The name of the font goes to latin, ea and cs, while panose stays and a:sym is left
        // alone. The colour has to stand before the fonts.
        Object.assign(run(element), { bold: true, fontFamily: 'Lato', color: '#ff0000' })
        for (const mark of ['boldImplicit', 'latinFont', 'colorInherited', 'colorFollowsTheme'] as const) delete run(element)[mark]
      },
      '<a:p><a:r><a:rPr sz="1800" b="1"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill><a:latin typeface="Lato" panose="1"/>' +
        '<a:ea typeface="Lato"/><a:cs typeface="Lato"/><a:sym typeface="S"/></a:rPr><a:t>a</a:t></a:r></a:p>',
    ],
    [
      '<a:p><a:r><a:rPr><a:ln><a:solidFill><a:srgbClr val="000000"/></a:solidFill></a:ln><a:gradFill/></a:rPr><a:t/></a:r><a:br/></a:p>',
      element => {
        // The outline has a solidFill of its own, which has to stay black; the new colour replaces
        // the a:gradFill that follows it. The empty a:t gets the text.
        Object.assign(run(element), { text: 'new', color: '#123456' })
        for (const mark of ['colorInherited', 'colorFollowsTheme'] as const) delete run(element)[mark]
      },
      '<a:p><a:r><a:rPr><a:ln><a:solidFill><a:srgbClr val="000000"/></a:solidFill></a:ln>' +
        '<a:solidFill><a:srgbClr val="123456"/></a:solidFill></a:rPr><a:t>new</a:t></a:r><a:br/></a:p>',
    ],
    [
      '<a:p><a:r><a:rPr><a:hlinkClick r:id="" action="ppaction://hlinkshowjump?jump=nextslide"/></a:rPr><a:t>next</a:t></a:r></a:p>',
      element => Object.assign(run(element), { text: 'on' }),
      '<a:p><a:r><a:rPr><a:hlinkClick r:id="" action="ppaction://hlinkshowjump?jump=nextslide"/></a:rPr><a:t>on</a:t></a:r></a:p>',
    ],
    // One paragraph of two runs, and Enter between them.
    [
      '<a:p><a:pPr algn="ctr"><a:tabLst/></a:pPr><a:r><a:rPr lang="pt-PT" b="1"/><a:t>Fee: </a:t></a:r><a:r><a:rPr lang="en-GB"/><a:t>100</a:t></a:r></a:p>',
      element => {
        const [paragraph] = paragraphsOf(element)
        // Both paragraphs spread the old one, so the second carries the same alignment and tab
        // list though it has no XML of its own; each run keeps its language.
        element.text!.paragraphs = paragraph!.runs.map(own => ({ ...paragraph!, runs: [own] }))
      },
      '<a:p><a:pPr algn="ctr"><a:tabLst/></a:pPr><a:r><a:rPr lang="pt-PT" b="1"/><a:t>Fee: </a:t></a:r></a:p>' +
        '<a:p><a:pPr algn="ctr"><a:tabLst/></a:pPr><a:r><a:rPr lang="en-GB"/><a:t>100</a:t></a:r></a:p>',
    ],
    // The first paragraph deleted, another added: as many as before, but none in its old place.
    [
      '<a:p><a:pPr algn="ctr"/><a:r><a:rPr b="1"/><a:t>Title</a:t></a:r></a:p><a:p><a:r><a:rPr lang="pt-PT"/><a:t>Text</a:t></a:r></a:p>',
      element => {
        const [, second] = paragraphsOf(element)
        // The text moves up to the first place and must not take on the centring of the deleted
        // title. The second paragraph is a copy without an old place; its empty line becomes two
        // a:br between runs that look alike.
        element.text!.paragraphs = [second!, { ...second!, runs: [{ ...second!.runs[0]!, text: 'a\n\nb' }] }]
      },
      '<a:p><a:r><a:rPr lang="pt-PT"/><a:t>Text</a:t></a:r></a:p>' +
        '<a:p><a:r><a:rPr lang="pt-PT"/><a:t>a</a:t></a:r><a:br/><a:br/><a:r><a:rPr lang="pt-PT"/><a:t>b</a:t></a:r></a:p>',
    ],
    [
      '<a:p><a:r><a:rPr sz="4000"/><a:t>confidential</a:t></a:r></a:p>',
      element => Object.assign(run(element), { text: '' }),
      '<a:p><a:endParaRPr sz="4000"/></a:p>',
    ],
    ['<a:p><a:r><a:t>confidential</a:t></a:r></a:p><a:p/>', element => (element.text!.paragraphs = []), '<a:p/>'],
    [
      '<a:p><a:fld id="{A}" type="slidenum"><a:rPr/><a:t>1</a:t></a:fld><a14:m xmlns:a14="x"/></a:p>',
      element => paragraphsOf(element)[0]!.runs.unshift({ text: 'No. ', bold: true }),
      '<a:p><a:r><a:rPr b="1"/><a:t>No. </a:t></a:r><a:fld id="{A}" type="slidenum"><a:rPr/><a:t>1</a:t></a:fld><a14:m xmlns:a14="x"/></a:p>',
    ],
    [
      '<a:p><a:pPr lvl="1"><a:lnSpc><a:spcPct val="90000"/></a:lnSpc><a:buClr><a:schemeClr val="accent1"/></a:buClr><a:buFont typeface="W"/>' +
        '<a:buChar char="x"/><a:defRPr/></a:pPr><a:r><a:rPr/><a:t>a</a:t></a:r></a:p>',
      element => {
        const [paragraph] = paragraphsOf(element)
        const { color } = paragraph!.bullet!
        // Level 0 is the default, so lvl goes. 6 points are written as 600 hundredths, between
        // line spacing and bullet, as the order of the format wants. The numbering replaces font
        // and character of the old bullet, but the colour stays, since the new bullet takes it
        // along.
        Object.assign(paragraph!, { level: 0, align: 'center', rtl: true, spaceBefore: 6, bullet: { type: 'number', color } })
      },
      '<a:p><a:pPr algn="ctr" rtl="1"><a:lnSpc><a:spcPct val="90000"/></a:lnSpc><a:spcBef><a:spcPts val="600"/></a:spcBef>' +
        '<a:buClr><a:schemeClr val="accent1"/></a:buClr><a:buAutoNum type="arabicPeriod"/><a:defRPr/></a:pPr><a:r><a:rPr/><a:t>a</a:t></a:r></a:p>',
    ],
  ]
  for (const [before, edit, after] of cases) {
    const xml = await edited(shapeXml({ text: before }), element => {
      edit(element)
      element.dirty = true
    })
    expect(textOf(xml)).toBe(after)
  }
})

test('shape properties change one by one and stand where the format wants them', async () => {
  const PLACE = '<a:xfrm rot="5"><a:off x="1" y="2"/><a:ext cx="3" cy="4"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>'
  const red: Fill = { type: 'solid', color: '#FF0000' }
  // The second stop lies beyond the end and is held at 100000. Its colour ends in 80, which is 128
  // of 255, so the alpha is 50196.
  const stops = [
    { pos: 0, color: '#000000' },
    { pos: 1.2, color: '#FFFFFF80' },
  ]
  const STOPS =
    '<a:gsLst><a:gs pos="0"><a:srgbClr val="000000"/></a:gs><a:gs pos="100000"><a:srgbClr val="FFFFFF"><a:alpha val="50196"/></a:srgbClr></a:gs></a:gsLst>'
  // The width is rounded to 12700, round becomes rnd, and the miter join comes with a limit of
  // 800000.
  const line: Stroke = { fill: red, width: 12_700.4, cap: 'round', join: 'miter', dash: 'dash' }
  const RED = '<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>'
  // A new colour without alpha of its own keeps the old 30000. A gradient keeps flip and scaled,
  // and a path takes the place of a:lin; one made from nothing gets rotWithShape and scaled 1. The
  // line stands after the fill and before the effects. A stroke that names no dash loses the old
  // one, and cmpd too, while alignment, join and arrow stay. No stroke is written as a:noFill, so
  // that the shape does not fall back on the line of its style. The transform rounds 10.4 to 10
  // and leaves out a rot of 0.
  const cases: [before: string, change: Partial<ShapeElement>, after: string][] = [
    [`${PLACE}<a:effectLst/>`, { fill: red, dirtyFill: true }, `${PLACE}${RED}<a:effectLst/>`],
    [
      '<a:solidFill><a:schemeClr val="accent1"><a:lumMod val="50000"/><a:alpha val="30000"/></a:schemeClr></a:solidFill>',
      { fill: red, dirtyFill: true },
      '<a:solidFill><a:srgbClr val="FF0000"><a:alpha val="30000"/></a:srgbClr></a:solidFill>',
    ],
    [
      '<a:gradFill flip="x"><a:gsLst><a:gs pos="0"><a:srgbClr val="123456"/></a:gs></a:gsLst><a:lin ang="1" scaled="0"/></a:gradFill>',
      { fill: { type: 'gradient', stops, angle: 2 }, dirtyFill: true },
      `<a:gradFill flip="x">${STOPS}<a:lin ang="2" scaled="0"/></a:gradFill>`,
    ],
    [
      '<a:gradFill><a:gsLst/><a:lin ang="1" scaled="0"/></a:gradFill>',
      { fill: { type: 'gradient', stops, path: 'circle' }, dirtyFill: true },
      `<a:gradFill>${STOPS}<a:path path="circle"><a:fillToRect l="50000" t="50000" r="50000" b="50000"/></a:path></a:gradFill>`,
    ],
    [
      '<a:noFill/>',
      { fill: { type: 'gradient', stops, angle: 0 }, dirtyFill: true },
      `<a:gradFill rotWithShape="1">${STOPS}<a:lin scaled="1" ang="0"/></a:gradFill>`,
    ],
    [
      `${PLACE}${RED}<a:effectLst/>`,
      { stroke: line, dirtyStroke: true },
      `${PLACE}${RED}<a:ln w="12700" cap="rnd">${RED}<a:prstDash val="dash"/><a:miter lim="800000"/></a:ln><a:effectLst/>`,
    ],
    [
      `<a:ln cmpd="dbl" algn="ctr"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill><a:prstDash val="dot"/><a:round/><a:tailEnd type="arrow"/></a:ln>`,
      { stroke: { fill: red, width: 1 }, dirtyStroke: true },
      `<a:ln algn="ctr" w="1">${RED}<a:round/><a:tailEnd type="arrow"/></a:ln>`,
    ],
    // Dashes of the line's own, which come closest to the preset.
    [
      `<a:ln w="12700"><a:custDash><a:ds d="400000" sp="300000"/></a:custDash></a:ln>`,
      { stroke: { fill: red, width: 9, dash: 'dash' }, dirtyStroke: true },
      `<a:ln w="9">${RED}<a:custDash><a:ds d="400000" sp="300000"/></a:custDash></a:ln>`,
    ],
    [PLACE, { stroke: undefined, dirtyStroke: true }, `${PLACE}<a:ln><a:noFill/></a:ln>`],
    [
      PLACE,
      { transform: { offset: { x: 10.4, y: 20, cx: 30, cy: 40 }, rot: 0, flipH: true, flipV: false }, dirtyTransform: true },
      PLACE.replace(/<a:xfrm.*xfrm>/, '<a:xfrm flipH="1"><a:off x="10" y="20"/><a:ext cx="30" cy="40"/></a:xfrm>'),
    ],
  ]
  for (const [before, change, after] of cases) {
    const xml = await edited(shapeXml({ spPr: before }), element => Object.assign(element, change))
    expect(propertiesOf(xml)).toBe(after)
  }
})

test('a group, a frame and a picture keep what belongs to their content', async () => {
  const offset = { x: 10, y: 20, cx: 30, cy: 40 }
  const moved = { transform: { offset, rot: 0, flipH: false, flipV: false }, dirtyTransform: true }
  const PLACE = '<a:off x="10" y="20"/><a:ext cx="30" cy="40"/>'
  // The space in which the children are placed. It stays when the group moves, so they move and
  // scale with it.
  const CHILDREN = '<a:chOff x="0" y="0"/><a:chExt cx="9" cy="9"/>'
  // The child has an empty a:xfrm of its own, which a patch must not take for the group's, least
  // of all in the case where the group has none.
  const group = (place: string): string =>
    `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="2" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr>${place}</p:grpSpPr>` +
    `${shapeXml({ id: 3, spPr: '<a:xfrm/>' })}</p:grpSp>`
  // A frame has its place in p:xfrm, directly below itself, and not in shape properties.
  const frame = (place: string): string =>
    `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="2" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm>${place}</p:xfrm>` +
    '<a:graphic><a:graphicData uri="x"/></a:graphic></p:graphicFrame>'
  const picture = (crop: string): string =>
    '<p:pic><p:nvPicPr><p:cNvPr id="2" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr>' +
    `<p:blipFill><a:blip/>${crop}<a:stretch/></p:blipFill><p:spPr/></p:pic>`
  const cropped = (srcRect?: PictureElement['srcRect']): Partial<PictureElement> => ({ srcRect, dirtySrcRect: true })
  // The same shape stands here twice, for programs that meet the requirement and for the others,
  // so a move has to change both.
  const shapes = (place: string): string =>
    `<mc:AlternateContent><mc:Choice Requires="x">${shapeXml({ spPr: place })}</mc:Choice>` +
    `<mc:Fallback>${shapeXml({ id: 9, spPr: place })}</mc:Fallback></mc:AlternateContent>`
  // Shares are written in thousandths of a percent: 0.1 is 10000, -0.2 is -20000, and sides of 0
  // are left out.
  const cases: [before: string, change: Partial<SlideElement>, after: string][] = [
    [group(`<a:xfrm><a:off x="1" y="1"/>${CHILDREN}</a:xfrm>`), moved, group(`<a:xfrm>${PLACE}${CHILDREN}</a:xfrm>`)],
    [group(''), moved, group(`<a:xfrm>${PLACE}</a:xfrm>`)],
    [frame('<a:off x="1" y="1"/><a:ext cx="1" cy="1"/>'), moved, frame(PLACE)],
    [shapes(''), moved, shapes(`<a:xfrm>${PLACE}</a:xfrm>`)],
    [picture(''), cropped({ l: 0.1, t: 0, r: -0.2, b: 0 }), picture('<a:srcRect l="10000" r="-20000"/>')],
    [picture('<a:srcRect l="1"/>'), cropped(), picture('')],
  ]
  for (const [before, change, after] of cases) {
    const xml = await edited(before, element => Object.assign(element, change))
    // Patching gives p:cNvPr a creation id, which is new each time. The extension is cut out
    // again, and the tag closed in itself, so that the rest can be compared exactly.
    expect(xml.replace(/><a:extLst><a:ext uri[^]*?<\/a:extLst><\/p:cNvPr>/, '/>')).toBe(after)
  }
})
