/*
 * Checks transitions, backgrounds and visibility of slides on decks that are built in memory and
 * opened by the real reader. The changes are made to the opened slide, and the tests compare the
 * XML around its shapes with the expected text. Where the whole file matters, the deck is saved
 * again and either searched for problems or reopened to see what a reader finds.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml } from '../../../../test/fakes/pptx'
import type { OpenedDeck, Slide } from '../../model'
import { openPptx } from '../../reader'
import { savePptx } from '../save-pptx'
import { isBackgroundLikeElement, patchSlideBackgroundXml, promoteSlideBackground, removeSlideBackgroundXml } from './backgrounds'
import {
  TRANSITION_KINDS,
  getSlideTransition,
  patchSlideShowMasterSpXml,
  readSlideAdvanceTimeXml,
  setSlideAdvanceTime,
  setSlideHidden,
  setSlideTransition,
} from './slide-settings'

const CLR_MAP = '<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>'
const TIMING = '<p:timing/>'

/**
 * The slide belongs to the opened deck, so a change to it is part of what `savePptx` writes
 * afterwards.
 */
async function slideWith(end: string, { shapes = '', background = '' } = {}): Promise<{ opened: OpenedDeck; slide: Slide }> {
  const opened = await openPptx(await pptxBytes({ slides: [{ shapes, background, end }] }))
  return { opened, slide: opened.deck.slides[0]! }
}

/**
 * Just the children after the shapes, without the closing tags around them, so that a whole ending
 * can be compared at once.
 */
const endOf = ({ bodySuffix }: Slide): string => /(?<=<\/p:cSld>).*(?=<\/p:sld>)/.exec(bodySuffix)![0]

test('a transition changes and keeps the time after which the slide advances', async () => {
  // Each row holds the transition before, the change, and the transition after it.
  for (const [before, change, after] of [
    ['', slide => setSlideTransition(slide, 'fade'), '<p:transition><p:fade/></p:transition>'],
    [
      '<p:transition spd="slow" advClick="0" advTm="5000"><p:cut/></p:transition>',
      slide => setSlideTransition(slide, 'push'),
      '<p:transition advClick="0" advTm="5000"><p:push dir="u"/></p:transition>',
    ],
    ['<p:transition advTm="5000"><p:fade/></p:transition>', slide => setSlideTransition(slide, 'none'), '<p:transition advTm="5000"/>'],
    [
      '<p:transition><p:cut/><p:sndAc><p:endSnd/></p:sndAc></p:transition>',
      slide => setSlideTransition(slide, 'fade'),
      '<p:transition><p:fade/><p:sndAc><p:endSnd/></p:sndAc></p:transition>',
    ],
    ['<p:transition><p:fade/></p:transition>', slide => setSlideTransition(slide, 'none'), ''],
    ['', slide => setSlideAdvanceTime(slide, 1500.4), '<p:transition advTm="1500"/>'],
    ['', slide => setSlideAdvanceTime(slide, null), ''],
    ['<p:transition advTm="5"/>', slide => setSlideAdvanceTime(slide, null), '<p:transition/>'],
  ] satisfies [string, (slide: Slide) => void, string][]) {
    // The neighbours on both sides show that a new transition lands between them, and that they
    // survive when one is removed.
    const { opened, slide } = await slideWith(CLR_MAP + before + TIMING)
    change(slide)
    expect(endOf(slide)).toBe(CLR_MAP + after + TIMING)
    expect(await deckProblems(await savePptx(opened))).toEqual([])
  }
  // One slide goes through all kinds in turn, so each kind also has to replace the one before it,
  // including the wrapped morph by a plain fade.
  const { opened, slide } = await slideWith('')
  for (const kind of TRANSITION_KINDS) {
    setSlideTransition(slide, kind)
    setSlideAdvanceTime(slide, 700)
    expect([getSlideTransition(slide), readSlideAdvanceTimeXml(slide.bodySuffix)]).toEqual([kind, 700])
    // A morph carries the time twice, once in each of its forms.
    expect(slide.bodySuffix.match(/advTm="700"/g)).toHaveLength(kind === 'morph' ? 2 : 1)
    expect(await deckProblems(await savePptx(opened)), kind).toEqual([])
  }
})

test('a slide has one background, whatever it had before', async () => {
  const red = '<p:bg><p:bgPr><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>'
  // No background, a reference to one of the theme, and one with an attribute of its own: the old
  // element has to go whole in each case.
  for (const background of ['', '<p:bg><p:bgRef idx="1"/></p:bg>', '<p:bg bwMode="auto"><p:bgPr><a:noFill/></p:bgPr></p:bg>']) {
    const { slide } = await slideWith('', { background })
    const changed = patchSlideBackgroundXml(slide.bodyPrefix, '#FF0000')
    expect(changed).toContain(`<p:cSld>${red}<p:spTree>`)
    // Removing does not bring the old background back; what remains is the slide as if it had
    // never had one.
    expect(removeSlideBackgroundXml(changed)).toBe(slide.bodyPrefix.replace(background, ''))
    expect(patchSlideBackgroundXml(slide.bodyPrefix, { imageRid: 'rId9', tile: true })).toMatch(
      /<a:blip r:embed="rId9"\/><a:tile [^>]*algn="tl"\/>/,
    )
  }
})

test('a slide is hidden and shown again, and so are the shapes of its master', async () => {
  const { slide } = await slideWith('')
  const before = slide.bodyPrefix
  setSlideHidden(slide, true)
  // Hiding twice must leave nothing behind that showing once does not undo, which the comparison
  // with `before` proves below.
  setSlideHidden(slide, true)
  expect(slide.bodyPrefix.match(/<p:sld [^>]*>/)![0]).toMatch(/^<p:sld [^>]* show="0">$/)
  setSlideHidden(slide, false)
  expect(slide.bodyPrefix).toBe(before)
  expect(patchSlideShowMasterSpXml(patchSlideShowMasterSpXml(before, true), false)).toBe(before)
})

test('rectangles under the whole page become its background', async () => {
  // A rectangle at the top left corner with the height of the page; `size` is its width, and
  // `changes` follow the fill.
  const page = (changes = '', { id = 2, color = '<a:srgbClr val="FF0000"/>', size = 12_192_000, text = '' } = {}): string =>
    shapeXml({
      id,
      spPr:
        `<a:xfrm><a:off x="0" y="0"/><a:ext cx="${size}" cy="6858000"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>` +
        `<a:solidFill>${color}</a:solidFill>${changes}`,
      ...(text && { text }),
    })
  const blue = { id: 3, color: '<a:srgbClr val="0000FF"/>' }
  // Each row holds the shapes, the colour that the background gets, how many elements are left,
  // and whether the lowest one is like a background. In the first, red and blue both go and blue
  // wins, as it covered red; in the second, words keep the blue one. A gap of 9525 is within the
  // tolerance of 19,050, while 28,575 is not. A width of 14,000,000 makes about 1.15 times the
  // page: too much for the limit of 1.05, but not for 1.5. Half transparent red is likewise only
  // like a background.
  for (const [shapes, color, left, isLike] of [
    [page() + page('', blue) + shapeXml({ id: 4 }), '#0000FF', 1, true],
    [page() + page('', { ...blue, text: '<a:p><a:r><a:t>a</a:t></a:r></a:p>' }), '#FF0000', 1, true],
    [page('', { size: 12_192_000 - 9525 }), '#FF0000', 0, true],
    [page('', { size: 12_192_000 - 3 * 9525 }), undefined, 1, false],
    [page('', { size: 14_000_000 }), undefined, 1, true],
    [page('<a:ln w="9525"><a:solidFill><a:srgbClr val="000000"/></a:solidFill></a:ln>'), undefined, 1, false],
    [page('', { color: '<a:srgbClr val="FF0000"><a:alpha val="50000"/></a:srgbClr>' }), undefined, 1, true],
  ] as const) {
    const { opened, slide } = await slideWith('', { shapes })
    // Asked before the promotion, which may take this very element away.
    expect(isBackgroundLikeElement(slide.elements[0]!, opened.deck.size)).toBe(isLike)
    expect(promoteSlideBackground(slide, opened.deck.size)).toBe(color !== undefined)
    expect(slide.elements).toHaveLength(left)
    // Read from the saved file, so the colour has to be in the XML and not just in the model.
    expect((await openPptx(await savePptx(opened))).deck.slides[0]!.background).toEqual(color && { type: 'solid', color })
  }
  // The build list names shape 2, the default id of `page`. Such a rectangle has to stay, or the
  // animation would lose its shape.
  const animated = await slideWith('<p:timing><p:bldLst><p:bldP spid="2" grpId="0"/></p:bldLst></p:timing>', { shapes: page() })
  expect(promoteSlideBackground(animated.slide, animated.opened.deck.size)).toBe(false)
})
