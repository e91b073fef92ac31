/*
 * Checks that the list of a slide's animations and the timing markup in its bodySuffix agree, on
 * whole decks built in memory. deckWith opens a deck of three shapes with a given timing, the
 * functions under test change its slide in place, and timingOf or getSlideAnimations shows what
 * came of it. foreign, clickOn and timing write markup by hand, so that reuse of old text can be
 * compared character by character. Each test also saves its deck and expects deckProblems to find
 * nothing.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml } from '../../../../test/fakes/pptx'
import type { OpenedDeck } from '../../model'
import { openPptx } from '../../reader'
import { savePptx } from '../save-pptx'
import { elementSpid, getSlideAnimations, moveParagraphAnimations, pruneTimingForSpids, setSlideAnimations } from './animations'
import { ANIM_EFFECTS } from './effects'
import type { AnimationItem } from './sequence'

const SHAPES = [4, 5, 6].map(id => shapeXml({ id, text: '<a:p/>' })).join('')

/**
 * The defaults equal what an effect written by foreign reads as: an unknown entrance preset counts
 * as a fade, on a click, for 500 ms without delay.
 */
const item = (spid: number, changes: Partial<AnimationItem> = {}): AnimationItem => ({
  spid,
  effect: 'fade',
  trigger: 'onClick',
  durationMs: 500,
  delayMs: 0,
  ...changes,
})

/**
 * The timing goes behind the colour map, outside of the shapes, so the reader leaves it in
 * bodySuffix, where timingOf looks for it.
 */
async function deckWith(timing = ''): Promise<OpenedDeck> {
  return openPptx(await pptxBytes({ slides: [{ shapes: SHAPES, end: `<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>${timing}` }] }))
}

const timingOf = ({ deck }: OpenedDeck): string => /<p:timing>.*<\/p:timing>/.exec(deck.slides[0]!.bodySuffix)?.[0] ?? ''

test('every effect reads as it was written', async () => {
  const opened = await deckWith()
  const slide = opened.deck.slides[0]!
  const items = ANIM_EFFECTS.flatMap((effect): AnimationItem[] => {
    const own = { effect, ...(effect === 'motionPath' && { motionPath: 'M 0 0 L 1 1' }) }
    // These two only switch visibility, so they read back with no duration; any other number here
    // would not survive the round trip.
    const durationMs = effect === 'appear' || effect === 'disappear' ? 0 : 500
    // One item for each trigger makes one click group per effect. The delays differ, and the last
    // item names paragraph 0, which must not be mistaken for the whole shape.
    return [
      item(4, { ...own, durationMs, delayMs: 30 }),
      item(5, { ...own, durationMs, trigger: 'afterPrev', delayMs: 200 }),
      item(6, { ...own, durationMs, trigger: 'withPrev', delayMs: 10, paragraph: 0 }),
    ]
  })
  setSlideAnimations(slide, items)
  expect(getSlideAnimations(slide)).toEqual(items)
  const bytes = await savePptx(opened)
  expect(await deckProblems(bytes)).toEqual([])
  // Reading again from the saved bytes shows that the list does not live on in the opened slide
  // alone.
  expect(getSlideAnimations((await openPptx(bytes)).deck.slides[0]!)).toEqual(items)
  expect(elementSpid(slide.elements[0]!)).toBe(4)
})

/** A click group as other programs write it, whose effect is not known here. */
const foreign = (id: number, spid: number, presetId: number): string =>
  `<p:par><p:cTn id="${id}" fill="hold"><p:stCondLst><p:cond delay="indefinite"/></p:stCondLst><p:childTnLst>` +
  `<p:par><p:cTn id="${id + 1}" fill="hold"><p:stCondLst><p:cond delay="0"/></p:stCondLst><p:childTnLst>` +
  `<p:par><p:cTn id="${id + 2}" presetID="${presetId}" presetClass="entr" fill="hold" grpId="0" nodeType="clickEffect">` +
  '<p:stCondLst><p:cond delay="0"/></p:stCondLst><p:childTnLst><p:animEffect filter="x"><p:cBhvr>' +
  `<p:cTn id="${id + 3}" dur="500"/><p:tgtEl><p:spTgt spid="${spid}"/></p:tgtEl></p:cBhvr></p:animEffect></p:childTnLst></p:cTn></p:par>` +
  '</p:childTnLst></p:cTn></p:par></p:childTnLst></p:cTn></p:par>'

/**
 * A sequence beside the main one: a click on the shape `spid` starts it, but what it animates is
 * shape 5. It uses the ids from `id` to `id + 4`.
 */
const clickOn = (id: number, spid: number): string =>
  `<p:seq><p:cTn id="${id}" nodeType="interactiveSeq"><p:stCondLst><p:cond evt="onClick"><p:tgtEl><p:spTgt spid="${spid}"/></p:tgtEl></p:cond>` +
  `</p:stCondLst><p:childTnLst>${foreign(id + 1, 5, 99)}</p:childTnLst></p:cTn></p:seq>`

const timing = (groups: string, others = '', builds = '<p:bldP spid="4" grpId="0" animBg="1"/><p:bldP spid="5" grpId="0"/>'): string =>
  '<p:timing><p:tnLst><p:par><p:cTn id="1" nodeType="tmRoot"><p:childTnLst><p:seq><p:cTn id="2" nodeType="mainSeq"><p:childTnLst>' +
  `${groups}</p:childTnLst></p:cTn></p:seq>${others}</p:childTnLst></p:cTn></p:par></p:tnLst><p:bldLst>${builds}</p:bldLst></p:timing>`

test('effects of other programs survive every change of the others', async () => {
  const [first, second] = [foreign(10, 4, 77), foreign(20, 5, 88)]
  const opened = await deckWith(timing(first + second))
  const slide = opened.deck.slides[0]!
  const [one, two] = getSlideAnimations(slide)
  expect([one, two]).toEqual([item(4), item(5)])

  // Both groups are found again by their keys, so even their ids stay as they were and only their
  // order changes.
  setSlideAnimations(slide, [two!, one!])
  expect(timingOf(opened)).toBe(timing(second + first))
  setSlideAnimations(slide, [one!, two!, item(6)])
  expect(timingOf(opened)).toContain(first + second)
  expect(timingOf(opened)).toContain('animBg="1"/><p:bldP spid="5" grpId="0"/><p:bldP spid="6" grpId="0"/>')
  // The second effect now joins the first one's click, so neither old group fits and both effects
  // are moved one by one. Its start counts from the click: 500 ms of the first effect plus 40 ms
  // of delay give 540. Its unknown preset 88 must still be there.
  setSlideAnimations(slide, [one!, { ...two!, trigger: 'afterPrev', delayMs: 40 }])
  expect(timingOf(opened)).toMatch(/presetID="88"[^>]*nodeType="afterEffect"><p:stCondLst><p:cond delay="540"/)
  expect(getSlideAnimations(slide)).toEqual([one, { ...two, trigger: 'afterPrev', delayMs: 40 }])
  expect(await deckProblems(await savePptx(opened))).toEqual([])
  // Without the main sequence nothing is left to play, so the whole timing goes, its builds
  // included.
  setSlideAnimations(slide, [])
  expect(timingOf(opened)).toBe('')
})

test('animations go with their shapes, and nothing else does', async () => {
  const groups = foreign(10, 4, 1) + foreign(20, 5, 1)
  // The extra sequence animates shape 5 but waits for a click on shape 4. When 4 goes, the
  // sequence can no longer start and has to go too, while the group of 5 in the main sequence
  // stays.
  const whole = timing(groups, clickOn(30, 4))
  for (const [gone, rest] of [
    [[4], timing(foreign(20, 5, 1), '', '<p:bldP spid="5" grpId="0"/>')],
    [[6], whole],
    [[4, 5], ''],
  ] as const) {
    const opened = await deckWith(whole)
    // The result must be true exactly when the text has changed, which the case of shape 6, which
    // has no effect, puts to the test.
    expect(pruneTimingForSpids(opened.deck.slides[0]!, new Set(gone))).toBe(rest !== whole)
    expect(timingOf(opened)).toBe(rest)
    expect(await deckProblems(await savePptx(opened))).toEqual([])
  }
})

test('lines that appear one by one still do when their text is edited', async () => {
  const line = (paragraph: number, changes = {}): AnimationItem => item(4, { paragraph, ...changes })
  const other = item(5)
  const three = [line(0), other, line(1), line(2)]
  const together = [line(0), line(1, { trigger: 'withPrev' })]
  // Each row has the list before, the sources and the list after. With sources [0, 0, 1, 2] the
  // new paragraphs 0 and 1 both go on with the old 0, so its effect is doubled and the effects of
  // the old 1 and 2 move to 2 and 3.
  for (const [before, sources, after] of [
    // The second line is gone, one was written behind the first, and the last two have changed their places.
    [three, [0, 2], [line(0), other, line(1)]],
    [three, [0, 0, 1, 2], [line(0), line(1), other, line(2), line(3)]],
    [three, [0, 2, 1], [line(0), other, line(2), line(1)]],
    [three, [undefined], [other]],
    [[line(0)], [], []],
    [together, [0, 1, 1], [...together, line(2, { trigger: 'withPrev' })]],
  ] as const) {
    const opened = await deckWith()
    const slide = opened.deck.slides[0]!
    setSlideAnimations(slide, before)
    moveParagraphAnimations(slide, slide.elements[0]!, sources)
    expect(getSlideAnimations(slide)).toEqual(after)
    expect(await deckProblems(await savePptx(opened))).toEqual([])
    // A doubled effect is a copy of markup with ids in it, so the copy needs new ones.
    const ids = Array.from(timingOf(opened).matchAll(/<p:cTn id="(\d+)"/g), ([, id]) => id)
    expect(new Set(ids).size).toBe(ids.length)
  }
})
