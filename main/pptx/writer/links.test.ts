/*
 * Checks links of elements and of text runs, and the footers, dates and slide numbers that are put
 * on slides. A test builds a deck, changes it through the writer, and then reads the result back
 * from the records, from the relationships or from the XML itself. Slides are replaced by newly
 * read ones along the way, so the tests fetch elements and ids from the deck again after a change.
 * Those that change slides mostly end by saving the deck and looking for problems in the package.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml, type TestSlide } from '../../../test/fakes/pptx'
import type { OpenedDeck, ShapeElement } from '../model'
import { openPptx, parseSlideFromArchive } from '../reader'
import { applyHeaderFooter, readHeaderFooter } from './header-footer'
import { ensureRunLinkRels, getElementLink, getRunLinks, getSlideLinks, setElementLink, type LinkTarget } from './links'
import { materializeSlide } from './materialize'
import { savePptx } from './save-pptx'

/**
 * Each argument becomes one slide, in this order, and an empty string a slide without shapes.
 */
const deckOf = async (...slides: (string | TestSlide)[]): Promise<OpenedDeck> => openPptx(await pptxBytes({ slides }))

const TEXT = '<a:p><a:r><a:rPr/><a:t>one</a:t></a:r><a:r><a:rPr/><a:t>two</a:t></a:r></a:p>'

test('a link of an element is set, replaced and removed without a trace', async () => {
  const opened = await deckOf(shapeXml({ text: TEXT }), '', '')
  // Kept as text, so that the end of the test can ask for exactly the same relationships, not just
  // for as many.
  const before = opened.archive.readText('ppt/slides/_rels/slide1.xml.rels')
  // Asked anew each time, because setting a link reads the slide again and gives its elements new
  // ids.
  const idOf = (): string => opened.deck.slides[0]!.elements[0]!.id
  // Each target replaces the one before. The first address has an "&", which XML must escape, and
  // "$&", which String.replace would turn into the matched text if it were used as a plain
  // replacement.
  for (const target of [
    { kind: 'url', url: 'https://a.example/?a=1&b=$&' },
    { kind: 'slide', slideIndex: 2 },
    { kind: 'url', url: 'mailto:a@b.example' },
  ] satisfies LinkTarget[]) {
    expect(setElementLink(opened, 0, idOf(), target)).toBe(opened.deck.slides[0])
    expect(getElementLink(opened, 0, idOf())).toEqual(target)
    expect(getSlideLinks(opened, 0)).toEqual([{ elementId: idOf(), target }])
    // One relationship for the layout and one for the link. A third would mean that the replaced
    // link had left its own behind.
    expect(opened.archive.readRels('ppt/slides/slide1.xml').size).toBe(2)
    expect(await deckProblems(await savePptx(opened))).toEqual([])
  }
  // With three slides the last index is 2, so there is nowhere to go and the call is refused.
  expect(setElementLink(opened, 0, idOf(), { kind: 'slide', slideIndex: 3 })).toBeNull()
  expect(setElementLink(opened, 0, idOf(), null)).not.toBeNull()
  expect(getElementLink(opened, 0, idOf())).toBeNull()
  expect(opened.archive.readText('ppt/slides/_rels/slide1.xml.rels')).toBe(before)
})

test('links that an edit puts into text get their relationships', async () => {
  const opened = await deckOf(shapeXml({ text: TEXT }), '')
  const shape = opened.deck.slides[0]!.elements[0] as ShapeElement
  const { paragraphs } = shape.text!
  // This is how an edit leaves a run: with a link as text, but without a relationship id.
  // "slide:1" is the encoded form of the second slide.
  paragraphs[0]!.runs[0]!.hyperlink = 'https://a.example'
  paragraphs[0]!.runs[1]!.hyperlink = 'slide:1'
  shape.dirty = true
  expect(ensureRunLinkRels(opened, opened.deck.slides[0]!, paragraphs)).toBe(true)
  // By now both runs have their relationship id, so there is nothing to add a second time.
  expect(ensureRunLinkRels(opened, opened.deck.slides[0]!, paragraphs)).toBe(false)
  // The relationships had to come first, since the text that is written here refers to them by id.
  const slide = materializeSlide(opened, 0)!
  const elementId = slide.elements[0]!.id
  expect(getRunLinks(opened, 0)).toEqual([
    { elementId, paraIndex: 0, runIndex: 0, target: { kind: 'url', url: 'https://a.example' } },
    { elementId, paraIndex: 0, runIndex: 1, target: { kind: 'slide', slideIndex: 1 } },
  ])
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})

test('a hidden child of a group keeps its link to itself', async () => {
  // The group and two of its children share this one relationship, so only the element ids can
  // tell their links apart.
  const link = '<a:hlinkClick r:id="rId2"/>'
  const child = (id: number, hidden: string, content: string): string =>
    shapeXml({ id }).replace(/<p:cNvPr[^>]*\/>/, `<p:cNvPr id="${id}" name=""${hidden}>${content}</p:cNvPr>`)
  // The group has a link itself. Child 3 is hidden and has one, child 4 is shown without one, and
  // child 5 is shown with one.
  const group =
    `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="2" name="">${link}</p:cNvPr><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>` +
    `${child(3, ' hidden="1"', link)}${child(4, '', '')}${child(5, '', link)}</p:grpSp>`
  const opened = await deckOf({ shapes: group, rels: [{ kind: 'hyperlink', target: 'https://a.example', isExternal: true }] })
  const [shown] = opened.deck.slides[0]!.elements
  const children = shown!.type === 'group' ? shown!.children : []
  // Of the children only 4 and 5 have records, so index 1 is child 5. Pairing texts and records by
  // position would give child 4 the link of the hidden child 3.
  expect(getSlideLinks(opened, 0).map(({ elementId }) => elementId)).toEqual([shown!.id, children[1]!.id])
})

test('footers, dates and slide numbers stand on all slides, and go on looking as they did', async () => {
  // The first slide has a footer already, under the highest id 5; the second has only an ordinary
  // shape with id 2.
  const opened = await deckOf(shapeXml({ id: 5, placeholder: 'type="ftr"', text: '<a:p/>' }), shapeXml({ id: 2 }))
  const state = { footer: 'A & B', slideNum: true, date: '1 May', dateAuto: true }
  expect(applyHeaderFooter(opened, state)).toBe(true)
  expect(opened.deck.slides.map(readHeaderFooter)).toEqual([state, state])
  // New placeholders are numbered on from the highest id of their slide. The first slide keeps its
  // own footer, so it gets 6 and 7, while the second gets 3, 4 and 5.
  expect(opened.deck.slides.map(({ elements }) => elements.map(({ name }) => name))).toEqual([
    ['Shape 5', 'Date Placeholder 6', 'Slide Number Placeholder 7'],
    ['Shape 2', 'Date Placeholder 3', 'Footer Placeholder 4', 'Slide Number Placeholder 5'],
  ])
  const [, , footer, number] = opened.deck.slides[1]!.elements as ShapeElement[]
  // The footer is centred on a slide 12,192,000 wide: 3,657,600 plus half of 4,876,800 is
  // 6,096,000.
  expect(footer!.transform.offset).toEqual({ x: 3_657_600, y: 6_377_940, cx: 4_876_800, cy: 308_610 })
  // The field already holds the number of its slide as text, counted from 1: the slide at index 1
  // shows "2".
  expect(number!.text!.paragraphs[0]).toMatchObject({
    align: 'right',
    runs: [{ text: '2', field: 'slidenum', fontSize: 12, color: '#898989' }],
  })
  expect(await deckProblems(await savePptx(opened))).toEqual([])
  const nothing = { footer: '', slideNum: false, date: null }
  // The first call takes everything away, the second finds nothing left to change and says so.
  expect([applyHeaderFooter(opened, nothing), applyHeaderFooter(opened, nothing)]).toEqual([true, false])
  // The footer that was there from the start is gone as well; the ordinary shape stays.
  expect(opened.deck.slides.map(({ elements }) => elements.length)).toEqual([0, 1])
})

test('on a slide whose layout has no footer it stands where the master has it, and looks alike', async () => {
  const spPr = '<a:xfrm><a:off x="10" y="20"/><a:ext cx="30" cy="40"/></a:xfrm>'
  const master = {
    shapes: shapeXml({
      placeholder: 'type="ftr" idx="3"',
      spPr,
      text: '<a:lstStyle><a:lvl1pPr><a:defRPr sz="900"/></a:lvl1pPr></a:lstStyle><a:p/>',
    }),
  }
  const opened = await openPptx(await pptxBytes({ slides: [''], master }))
  applyHeaderFooter(opened, { footer: 'Draft' })
  const [footer] = opened.deck.slides[0]!.elements as ShapeElement[]
  expect(footer!.transform.offset).toEqual({ x: 10, y: 20, cx: 30, cy: 40 })
  // Sizes in the XML are in hundredths of a point, so the master's 900 reads as 9.
  expect(footer!.text!.paragraphs[0]!.runs).toMatchObject([{ text: 'Draft', fontSize: 9 }])
})

test('a new footer stands where the layout has it, and a changed one leaves its look and all numbers as they are', async () => {
  const place = '<a:xfrm><a:off x="1" y="2"/><a:ext cx="3" cy="4"/></a:xfrm>'
  const layout = { shapes: shapeXml({ placeholder: 'type="ftr" idx="21"', spPr: place, text: '<a:p/>' }) }
  // The field has text before it, which would be lost if the placeholder were written anew.
  const number = shapeXml({
    placeholder: 'type="sldNum" idx="4"',
    spPr: place,
    text: '<a:p><a:r><a:t>Page </a:t></a:r><a:fld id="{1}" type="slidenum"><a:t>1</a:t></a:fld></a:p>',
  })
  const opened = await openPptx(await pptxBytes({ slides: [number, ''], layout }))
  const xmlOf = (index: number): string => opened.archive.readText(`ppt/slides/slide${index + 1}.xml`)!
  // Only the footer is named here, so dates and numbers are to stay as they are on each slide.
  applyHeaderFooter(opened, { footer: 'Draft' })
  expect(xmlOf(0)).toContain(number)
  // The new placeholder takes both the idx and the place from the layout's footer.
  expect(xmlOf(1)).toContain(`<p:ph type="ftr" sz="quarter" idx="21"/></p:nvPr></p:nvSpPr><p:spPr>${place}</p:spPr>`)
  expect(xmlOf(1)).toContain('<a:p><a:r><a:rPr/><a:t>Draft<')
  // Makes the footer bold directly in the package. The record in the deck knows nothing of that,
  // so the slide has to be parsed again before the next change.
  opened.archive.writeText('ppt/slides/slide2.xml', xmlOf(1).replace('<a:rPr/>', '<a:rPr b="1"/>'))
  opened.deck.slides[1] = parseSlideFromArchive(opened.archive, 'ppt/slides/slide2.xml')!
  expect([applyHeaderFooter(opened, { footer: 'Final' }), applyHeaderFooter(opened, { footer: 'Final' })]).toEqual([true, false])
  // Only the words were exchanged; the run kept its properties.
  expect(xmlOf(1)).toContain('<a:rPr b="1"/><a:t>Final<')
  expect(opened.deck.slides.map(readHeaderFooter).map(({ slideNum }) => slideNum)).toEqual([true, false])
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})
