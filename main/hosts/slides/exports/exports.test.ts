/*
 * Drives the slides host through a fake desk and checks what comes out: the HTML given to the
 * printer, the image files and the drawings of copied slides. Each test builds a small deck, opens
 * it in a tab and asks openDeck before it sends further requests as a page would. The desk keeps
 * the HTML of each print in order, and the expectations cut or match that text. Where pictures are
 * made, toPdf is replaced by one that returns a small PDF to draw. A new desk for each test keeps
 * prints and answers apart.
 */
import { basename } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pdfBytes } from '../../../../test/fakes/pdf'
import { pptxBytes, shapeXml } from '../../../../test/fakes/pptx'
import { openSlidesDesk, type SlidesDesk } from '../../../../test/fakes/slides-desk'
import { SLIDES } from '../channels'

let desk: SlidesDesk
// void drops the value of the assignment, so the hook returns no desk to vitest.
beforeEach(async () => void (desk = await openSlidesDesk()))
afterEach(() => desk.dispose())

/**
 * In EMU, at 9525 to a pixel, this is a box of 500 by 100 pixels in the corner of the slide.
 */
const PLACE = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="4762500" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/>'
const slide = (text: string) => shapeXml({ id: 2, spPr: PLACE, text: `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>` })

test('slides are printed with their notes, without those that are left out of the show', async () => {
  const slides = [slide('One'), { shapes: slide('Two'), attributes: 'show="0"' }, slide('Three')]
  const tab = await desk.openTab(desk.file('pitch.pptx', await pptxBytes({ slides })))
  await tab.ask('openDeck')
  await tab.edit({ op: 'setNotes', target: { slide: 's_3' }, text: 'a <b>\nslowly' })
  expect(await tab.ask('print', { layout: 'notes' })).toBe(true)
  // The piece before the first section is the head of the document, not a page.
  const pages = desk.runtime.printed[0]!.split('<section').slice(1)
  expect(pages.map(page => /One|Two|Three/.exec(page)![0])).toEqual(['One', 'Three'])
  expect(pages[1]).toContain('a &lt;b&gt;\nslowly</p>')
  await tab.ask('print', { layout: 'handout2' })
  // Two pieces mean a single section: both slides of the show share one sheet.
  expect(desk.runtime.printed[1]!.split('<section')).toHaveLength(2)
})

test('links of words and of whole shapes work in the document, also those from slide to slide', async () => {
  const tab = await desk.openTab(desk.file('pitch.pptx', await pptxBytes({ slides: [slide('One'), slide('Two')] })))
  await tab.ask('openDeck')
  const words = (text: string, link: object) => [{ runs: [{ text, link }] }]
  await tab.edit({
    op: 'setText',
    target: { slide: 's_1', el: 'e_2' },
    paragraphs: words('Judgment', { kind: 'url', url: 'https://a.example/?b&c' }),
  })
  // The index counts from 0, so 1 is the second slide, which the document calls slide-2.
  await tab.edit({ op: 'setLink', target: { slide: 's_1', el: 'e_2' }, link: { kind: 'slide', slideIndex: 1 } })
  // It would tell where the user keeps his files, and leads nobody there.
  await tab.edit({ op: 'setLink', target: { slide: 's_2', el: 'e_2' }, link: { kind: 'url', url: 'file:///home/ana/costs.xlsx' } })
  await tab.ask('print', { layout: 'full' })
  const [html] = desk.runtime.printed
  // Only anchors around a rectangle are matched. The first slide gives two, one for its words and
  // one for the shape; the file link of the second slide must give none.
  expect(Array.from(html!.matchAll(/<a href="([^"]*)"><rect/g), ([, link]) => link)).toEqual(['https://a.example/?b&amp;c', '#slide-2'])
  expect(html).toContain('<figure id="slide-2"')
})

test('no slide takes colours from another, however many there are', async () => {
  const stops = '<a:gs pos="0"><a:srgbClr val="123456"/></a:gs><a:gs pos="100000"><a:srgbClr val="ABCDEF"/></a:gs>'
  const fill = `<a:gradFill><a:gsLst>${stops}</a:gsLst><a:lin ang="0"/></a:gradFill>`
  // Eleven shapes on eleven slides make 121 gradients. The count reaches two digits on both sides,
  // where numbers joined without a separator would clash: 1 with 11 and 11 with 1 both read 111.
  const shapes = Array.from({ length: 11 }, (_, index) => shapeXml({ id: index + 2, spPr: PLACE + fill })).join('')
  const tab = await desk.openTab(desk.file('pitch.pptx', await pptxBytes({ slides: Array<string>(11).fill(shapes) })))
  await tab.ask('openDeck')
  await tab.ask('print', { layout: 'full' })
  const names = Array.from(desk.runtime.printed[0]!.matchAll(/Gradient id="([^"]*)"/g), ([, name]) => name)
  expect(names).toHaveLength(121)
  expect(new Set(names).size).toBe(121)
})

test('every slide becomes a picture, also one that is left out of the show', async () => {
  const slides = [slide('One'), { shapes: slide('Two'), attributes: 'show="0"' }]
  const tab = await desk.openTab(desk.file('pitch.pptx', await pptxBytes({ slides })))
  await tab.ask('openDeck')
  // One PDF page for each section, so the number of pictures follows the number of slides in the
  // HTML.
  vi.spyOn(desk.runtime.printing, 'toPdf').mockImplementation(async html => pdfBytes(html.split('<section').slice(1)))
  // Answers the folder dialog ahead of time.
  desk.runtime.answers.open.push([desk.path('')])
  expect((await tab.ask('exportImages'))!.map(path => basename(path))).toEqual(['pitch-01.png', 'pitch-02.png'])
})

test('a copied slide is drawn in its own look, also when it is left out of its show', async () => {
  const tab = await desk.openTab(
    desk.file('pitch.pptx', await pptxBytes({ slides: [slide('One'), { shapes: slide('Two'), attributes: 'show="0"' }] })),
  )
  await tab.ask('openDeck')
  const [bundle] = await tab.ask('copySlides', ['s_2'])
  const drawn: string[] = []
  // push returns the new length, so this both records the HTML and gives the fake page something
  // to write.
  vi.spyOn(desk.runtime.printing, 'toPdf').mockImplementation(async html => pdfBytes([`BT (${drawn.push(html)}) Tj ET`]))
  const png = await tab.ask('drawCopiedSlide', bundle!)
  // The first byte of a PNG is not a letter; the next three spell its name.
  expect(Buffer.from(png!).toString('latin1', 1, 4)).toBe('PNG')
  expect(drawn.map(html => /One|Two/.exec(html)![0])).toEqual(['Two'])
  expect(await tab.ask('drawCopiedSlide', { ...bundle!, slideXml: '<p:sld/>' })).toBe(null)
})

test('the page draws pictures that no browser shows', async () => {
  const picture =
    '<p:pic><p:nvPicPr><p:cNvPr id="2" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr>' +
    `<p:blipFill><a:blip r:embed="rId2"/><a:stretch/></p:blipFill><p:spPr>${PLACE}</p:spPr></p:pic>`
  // Its name says something else than its bytes.
  const scan = 'MM\0\x2a a scan'
  // The part is called png, but its bytes begin as a big-endian TIFF does.
  const slides = [{ shapes: picture, rels: [{ kind: 'image', target: '../media/scan.png' }] }]
  const tab = await desk.openTab(desk.file('pitch.pptx', await pptxBytes({ slides, parts: { 'ppt/media/scan.png': scan } })))
  await tab.ask('openDeck')
  // The fake drawing contains the address it was asked for, so one look at the print shows both
  // what the page received and that its answer was used.
  tab.page.answers.set(SLIDES.questions.drawMetafiles, urls => (urls as string[]).map(url => Buffer.from(`drawn ${url}`)))
  await tab.ask('print', { layout: 'full' })
  // The type in the address must come from the bytes, hence tiff in spite of the name.
  const drawn = `drawn data:image/tiff;base64,${Buffer.from(scan).toString('base64')}`
  expect(desk.runtime.printed[0]).toContain(`data:image/png;base64,${Buffer.from(drawn).toString('base64')}`)
})
