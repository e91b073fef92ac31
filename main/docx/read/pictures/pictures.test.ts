/*
 * Hands small pieces of markup to the readers of pictures and compares the fields that come back.
 * The builders at the top put the markup together, and most tests walk through pairs of input and
 * expected result, with the input as the message of a failure. A field that is expected to be
 * absent is simply left out, since toEqual takes undefined and missing as the same. The tests of
 * pinning look at an object that is changed in place, and the last test fills archives in memory
 * to follow a picture from its relationship to its data URL.
 */
import { expect, test } from 'vitest'
import { ZipArchive } from '../../../files/zip'
import { xmlParser } from '../../../office-graphics/xml'
import type { DocRun, ImageMeta, RelationshipMap, RunImage, SectionSettings } from '../../model'
import { firstPageTest } from '../text/first-page'
import { mediaDataUrl, pictureIdsOf, tableBlipMedia } from './media'
import { imageMeta } from './picture-meta'
import { pinRunImages } from './pin-pictures'
import { runPictureOf } from './run-picture'
import { vmlImageMeta } from './vml-picture'

const position = (axis: 'H' | 'V', from: string, content: string) =>
  `<wp:position${axis} relativeFrom="${from}">${content}</wp:position${axis}>`
const offset = (emu: number) => `<wp:posOffset>${emu}</wp:posOffset>`
const align = (side: string) => `<wp:align>${side}</wp:align>`
const extent = (cx: number, cy: number) => `<wp:extent cx="${cx}" cy="${cy}"/>`
/**
 * Attributes go on the anchor itself, where behindDoc, the distances and the layer are read.
 */
const anchor = (content: string, attributes = '') => `<w:drawing><wp:anchor ${attributes}>${content}</wp:anchor></w:drawing>`
const inline = (content: string) => `<w:drawing><wp:inline>${content}</wp:inline></w:drawing>`
const blip = (id: string) => `<a:blip r:embed="${id}"/>`

test('what a drawing says about its picture', () => {
  const shape = (xfrm: string, line = '') => `<pic:spPr><a:xfrm ${xfrm}/>${line}</pic:spPr>`
  // Far enough to the right that the width of the picture and the side of the text decide between
  // left and right.
  const column = position('H', 'column', offset(3_000_000))
  // A pixel is 9525 EMU, so 952500 gives 100 and 1000000 rounds to 105. An extent of 0 gives no
  // height. The layer 251659264 lies 1024 above the first one, 251658240, and that first one
  // itself gives no order.
  for (const [xml, expected] of [
    [inline(extent(952_500, 0)), { imageWidthPx: 100 }],
    [inline(shape('rot="-5400000" flipH="1" flipV="0"')), { imageRotDeg: 270, imageFlipH: true }],
    [
      inline(shape('', '<a:ln w="25400"><a:solidFill><a:srgbClr val="ff0000"/></a:solidFill></a:ln>')),
      { imageBorder: { color: 'FF0000', widthPt: 2 } },
    ],
    [inline(shape('', '<a:ln><a:solidFill><a:schemeClr val="tx1"/></a:solidFill></a:ln>')), {}],
    [inline(shape('', '<a:ln><a:noFill/></a:ln>')), {}],
    [inline('<a:srcRect l="25000"/><a:stretch><a:fillRect/></a:stretch>'), { imageCrop: { l: 0.25, t: 0, r: 0, b: 0 } }],
    [inline('<a:srcRect l="0"/><a:stretch><a:fillRect b="-10000"/></a:stretch>'), { imageFillRect: { l: 0, t: 0, r: 0, b: -0.1 } }],
    [anchor('<wp:wrapNone/>', 'behindDoc="1" relativeHeight="251659264"'), { imageWrap: 'behind', imageZOrder: 1024 }],
    [
      anchor('<wp:wrapNone/>', 'distL="5" distR="-1" allowOverlap="0" locked="1" relativeHeight="251658240"'),
      { imageWrap: 'front', imageWrapDistLeftEmu: 5, imageNoOverlap: true, imageAnchorLocked: true },
    ],
    // The picture's centre decides the side, unless the text has its side named.
    [
      anchor(`${column}${extent(1_000_000, 0)}<wp:wrapSquare/>`, 'behindDoc="1"'),
      { imageWidthPx: 105, imageWrap: 'square-right', imageOffsetXEmu: 3_000_000 },
    ],
    [anchor(`${column}<wp:wrapTight wrapText="right"/>`), { imageWrap: 'tight-left', imageOffsetXEmu: 3_000_000 }],
    [anchor('<wp:wrapThrough wrapText="left"/>'), { imageWrap: 'through-right' }],
    [anchor(`${position('H', 'column', align('center'))}<wp:wrapSquare/>`), { imageWrap: 'topBottom' }],
    [
      anchor(`${position('H', 'margin', align('right'))}${position('V', 'margin', align('top'))}`),
      { imageWrap: 'front', imagePosH: 'right', imagePosV: 'top' },
    ],
    [
      anchor(`${position('H', 'page', align('center'))}${position('V', 'paragraph', offset(7))}`),
      { imageWrap: 'front', imagePosH: 'center', imageOffsetYEmu: 7 },
    ],
    [anchor(`${position('H', 'page', align('center'))}${position('V', 'page', align('top'))}`), { imageWrap: 'front' }],
  ] as [string, ImageMeta][])
    expect(imageMeta(xml), xml).toEqual(expected)
})

test('what stands before a picture in its paragraph', () => {
  // Every run gets a w:rPr, if need be an empty one, so the run of three spaces has properties but
  // no size.
  const run = (text: string, properties = '') => `<w:r><w:rPr>${properties}</w:rPr><w:t>${text}</w:t></w:r>`
  // The runs before the picture hold text, three spaces without a size and two with one. The run
  // after it must leave no trace in the result.
  const xml =
    `<w:p><w:pPr><w:ind w:left="720" w:hanging="360"/><w:jc w:val="end"/></w:pPr>${run('A &amp; B', '<w:rFonts w:ascii="Arial"/>')}` +
    `${run('   ')}${run('  ', '<w:sz w:val="24"/>')}<w:r>${inline('')}</w:r>${run('after')}</w:p>`
  // The five spaces are both part of the leading text and counted by themselves: three without a
  // size, and 2 × 24 / 3 = 16 for the two that have one.
  expect(imageMeta(xml)).toEqual({
    imageLeadingText: 'A & B     ',
    imageLeadingFont: 'Arial',
    imageLeadingImplicitSpaceCount: 3,
    imageLeadingExplicitSpaceWidthPx: 16,
    imageParagraphIndentLeft: 720,
    imageParagraphIndentFirstLine: -360,
    imageAlign: 'right',
  } satisfies ImageMeta)
})

test('older drawings', () => {
  // The second argument goes on the image element, where the cropping is written, and not on the
  // shape.
  const shape = (style: string, image = '') => `<w:pict><v:shape style="${style}"><v:imagedata r:id="r1" ${image}/></v:shape></w:pict>`
  // 75 pt are 100 pixels and an inch is 96. A width without a unit and a height of 0 give no size.
  // The "f" stands for parts of 65536, so 16384f is a quarter, and -72 pt are -914400 EMU. In the
  // last case margin and page are mixed, which these older drawings may do and still get both
  // sides.
  for (const [xml, expected] of [
    [shape('width:75pt;height: 1in'), { imageWidthPx: 100, imageHeightPx: 96 }],
    [shape('width:5000;height:0pt', 'cropleft="16384f" croptop=".5"'), { imageCrop: { l: 0.25, t: 0.5, r: 0, b: 0 } }],
    [
      shape('position:absolute;margin-left:-72pt;margin-top:0;z-index:-1'),
      { imageWrap: 'behind', imageOffsetXEmu: -914_400, imageOffsetYEmu: 0 },
    ],
    [
      shape(
        'position:absolute;mso-position-horizontal:center;mso-position-horizontal-relative:margin;' +
          'mso-position-vertical:top;mso-position-vertical-relative:page',
      ),
      { imageWrap: 'front', imagePosH: 'center', imagePosV: 'top' },
    ],
  ] as [string, ImageMeta][])
    expect(vmlImageMeta(xml), xml).toEqual(expected)
})

test('the picture of a run', () => {
  // Pictures are looked up here by relationship id; ids such as "r9" and "pdf" are left out on
  // purpose.
  const media = new Map([
    ['r1', 'data:one'],
    ['r2', 'data:two'],
  ])
  const picture = (content: string) => runPictureOf(xmlParser.parse(`<w:r>${content}</w:r>`)[0]!, media)
  // Leaves out the markup, which would only repeat the input, and gives an empty object where the
  // run has no picture.
  const shown = (content: string) => {
    const { xml: _, ...fields } = picture(content) ?? ({} as RunImage)
    return fields
  }
  const vml = (style: string, id = 'r2', extra = '') => `<v:shape style="${style}">${extra}<v:imagedata r:id="${id}"/></v:shape>`
  const chosen = inline(extent(9525, 19_050) + blip('r1'))

  // Both branches hold a picture that is in the media, so the result shows which one is chosen:
  // the first, with its size of 1 by 2 pixels. The markup that is kept is the whole alternative
  // and not the branch alone.
  const choices = `<mc:AlternateContent><mc:Choice>${chosen}</mc:Choice><mc:Fallback>${vml('')}</mc:Fallback></mc:AlternateContent>`
  expect(picture(choices)).toEqual({
    dataUrl: 'data:one',
    xml: choices,
    widthPx: 1,
    heightPx: 2,
  })
  // The choice for the Mac names a picture that the media lack, so the one from the fallback has
  // to appear.
  const onMac = `<mc:AlternateContent><mc:Choice Requires="ma">${blip('pdf')}</mc:Choice><mc:Fallback>${blip('r1')}</mc:Fallback></mc:AlternateContent>`
  // An object without a size in its style takes the original one: 1500 twips are 100 pixels, and 0
  // gives no height. Where the first picture is not in the media, the next one is used. An older
  // shape that text flows around gets no wrap, unlike the one placed freely by its margin.
  for (const [content, expected] of [
    [inline(onMac), { dataUrl: 'data:one' }],
    [inline(blip('r9')), {}],
    [
      anchor(`${position('V', 'line', align('center'))}<wp:wrapSquare/>${blip('r1')}`, 'distT="3"'),
      { dataUrl: 'data:one', wrap: 'square-left', wrapDistTopEmu: 3, lineCenterV: true },
    ],
    [`<w:pict>${vml('width:75pt')}</w:pict>`, { dataUrl: 'data:two', widthPx: 100 }],
    [`<w:object w:dxaOrig="1500" w:dyaOrig="0">${vml('')}</w:object>`, { dataUrl: 'data:two', widthPx: 100 }],
    [`<w:pict>${vml('', 'r9')}</w:pict><w:object>${vml('')}</w:object>`, { dataUrl: 'data:two' }],
    [`<w:pict>${vml('position:absolute;margin-left:1pt')}</w:pict>`, { dataUrl: 'data:two', wrap: 'front', offsetXEmu: 12_700 }],
    [`<w:pict>${vml('position:absolute', 'r2', '<w10:wrap type="square"/>')}</w:pict>`, { dataUrl: 'data:two' }],
  ] as const)
    expect(shown(content), content).toEqual(expected)
})

test('pictures that are anchored to their page get their place on it', () => {
  // Measures are in twips: a margin of 1440 is 914400 EMU, and 9026 twips or 5731510 EMU remain
  // between the side margins.
  const section = {
    pageWidth: 11_906,
    pageHeight: 16_838,
    marginLeft: 1440,
    marginRight: 1440,
    marginTop: 1440,
    marginBottom: 1440,
    columns: 1,
  } as SectionSettings
  // pinRunImages writes the place into the image it is given, so each call makes a new one and
  // reads it afterwards.
  const place = (xml: string, firstPage = true) => {
    const image: RunImage = { dataUrl: '', xml, wrap: 'front' }
    pinRunImages([{ text: '', image } as DocRun], { section, firstPage })
    return [image.pageXEmu, image.pageYEmu]
  }
  // The same reference serves both axes, with 914400 EMU across and 457200 down.
  const vml = (from: string) =>
    `<w:pict><v:shape style="position:absolute;margin-left:72pt;margin-top:36pt;mso-position-horizontal-relative:${from};mso-position-vertical-relative:${from}"/></w:pict>`
  // From the margins, 914400 is added on each axis. A drawing with one axis tied to its paragraph
  // gets no place at all, not even on the other axis. The centred one has (5731510 - 1828800) / 2
  // = 1951355 EMU before it, and the left margin is added to that.
  for (const [xml, expected] of [
    [vml('page'), [914_400, 457_200]],
    [vml('margin'), [1_828_800, 1_371_600]],
    [vml('text'), [undefined, undefined]],
    [anchor(position('H', 'page', offset(5)) + position('V', 'paragraph', offset(6))), [undefined, undefined]],
    [anchor(position('H', 'page', offset(5)) + position('V', 'margin', align('top'))), [5, 914_400]],
    [anchor(position('H', 'margin', align('center')) + position('V', 'page', offset(6)) + extent(1_828_800, 0)), [1_951_355 + 914_400, 6]],
  ] as const)
    expect(place(xml), xml).toEqual(expected)
  // Away from the first page the same picture gets no place on the page.
  expect(place(vml('page'), false)).toEqual([undefined, undefined])

  const fromMargins = (xml: string, wrap: RunImage['wrap'] = 'front') => {
    const image: RunImage = { dataUrl: '', xml, wrap }
    pinRunImages([{ text: '', image } as DocRun], { section, firstPage: false })
    return image.fromMargins
  }
  // The same place as before, now told from the margins: 914400 - 914400 = 0 across and 457200 -
  // 914400 = -457200 down.
  expect(fromMargins(vml('page'))).toEqual({ xEmu: 0, yEmu: -457_200 })
  expect(fromMargins(vml('text'))).toBeUndefined()
  // With a single column, centred in the column means centred between the margins. The vertical
  // reference is the paragraph, so only the horizontal place is given.
  const centred = anchor(position('H', 'column', align('center')) + position('V', 'paragraph', offset(6)) + extent(1_828_800, 0))
  expect(fromMargins(centred, 'topBottom')).toEqual({ xEmu: 1_951_355 })
})

test('the first page ends at a sure break, else after thirty paragraphs or 1800 characters', () => {
  const paragraph = (content = '') => `<w:p>${content}</w:p>`
  const text = (length: number) => paragraph(`<w:r><w:t>${'x'.repeat(length)}</w:t></w:r>`)
  // Counts the paragraphs that the test takes for the first page, asking for each by the offset of
  // its opening tag. The pattern ends with the bracket, so w:pPr is not counted.
  const first = (body: string) => {
    const xml = `<w:document><w:body>${body}</w:body></w:document>`
    const isFirst = firstPageTest(xml)
    return Array.from(xml.matchAll(/<w:p>/g), found => isFirst(found.index)).filter(Boolean).length
  }
  // A paragraph with a page break does not count itself, while one that closes a section does. A
  // pageBreakBefore that is switched off ends nothing. In the last case the third paragraph begins
  // after 1799 characters and still belongs; the fourth begins after 1800 and does not.
  for (const [body, count] of [
    [paragraph().repeat(4) + paragraph('<w:r><w:br w:type="page"/></w:r>') + paragraph(), 4],
    [paragraph() + paragraph('<w:pPr><w:pageBreakBefore w:val="0"/></w:pPr>') + paragraph('<w:r><w:lastRenderedPageBreak/></w:r>'), 2],
    [paragraph() + paragraph('<w:pPr><w:sectPr></w:sectPr></w:pPr>') + paragraph() + '<w:sectPr/>', 2],
    [paragraph('<w:r><w:br/></w:r>').repeat(40), 30],
    [text(900) + text(899) + text(1) + text(1), 3],
  ] as const)
    expect(first(body), body.slice(0, 100)).toBe(count)
})

test('pictures become data URLs, once for each part', async () => {
  const zip = new ZipArchive()
  zip.set('word/media/a.png', 'PNG')
  zip.set('media/b.jpg', 'JPG')
  zip.set('word/media/c.emf', 'EMF')
  zip.set('word/media/d.txt', 'TXT')
  // Targets are relative to the folder of the main document, so "../media/b.jpg" leads out of
  // word/ to the second entry. The web address has no target mode, and its prefix alone marks it
  // as outside.
  const rels: RelationshipMap = new Map(
    Object.entries({
      a: 'media/a.png',
      b: '../media/b.jpg',
      c: 'media/c.emf',
      d: 'media/d.txt',
      e: 'media/none.png',
      w: 'https://x.example/p.png',
    }).map(([id, target]) => [id, { target, type: 'image' }]),
  )
  rels.set('x', { target: 'file.png', type: 'image', targetMode: 'External' })
  // The six without a URL are, in order, a metafile without a converter, a part that is no
  // picture, a part the archive lacks, an outside target, an unknown id and no id.
  const urls = await Promise.all(['a', 'b', 'c', 'd', 'e', 'x', 'missing', undefined].map(id => mediaDataUrl({ zip }, rels, id)))
  expect(urls).toEqual(['data:image/png;base64,UE5H', 'data:image/jpeg;base64,SlBH', ...Array(6).fill(undefined)])

  const table = `<w:tbl><a:blip r:link="w"/><a:blip r:embed="a"/><v:imagedata r:id="x"/><a:blip r:embed="e"/></w:tbl>`
  const media = await tableBlipMedia([{ name: 'w:tbl', start: 0, end: table.length }], table, { zip }, rels)
  // Unlike mediaDataUrl, the media of tables keep the target of an outside picture as it is
  // written. The picture whose part is missing gets no entry.
  expect(Object.fromEntries(media)).toEqual({ a: urls[0], w: 'https://x.example/p.png', x: 'file.png' })
  // The order follows the kinds of reference, not the text: embedded pictures first, then linked
  // ones, then those of older drawings.
  expect([...pictureIdsOf(table)]).toEqual(['a', 'e', 'w', 'x'])

  // A new archive is needed, because the first one has already stored that this metafile gives
  // nothing, and a converter passed later would not be asked.
  const drawing = { zip: new ZipArchive(), metafileToDataUrl: async (bytes: Uint8Array, mime: string) => `${mime} ${bytes.length}` }
  drawing.zip.set('word/media/c.emf', 'EMF')
  expect(await mediaDataUrl(drawing, rels, 'c')).toBe('image/emf 3')
})
