/*
 * Checks how the layouts of a presentation are listed, used for new slides, and supplied where a
 * deck has hardly any. The presentations are built in memory and opened with the reader, and the
 * answers of reader and writer are compared with literal records. Where a test has written slides
 * or layouts, it ends by saving the deck and expecting an empty list of problems, so that a part
 * which reads well but breaks the package is noticed too.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml } from '../../../../test/fakes/pptx'
import { listMasterParts, listSlideLayouts, openPptx, parseSlideFromArchive, reparseDeck } from '../../reader'
import { createBlankPptx } from '../blank-deck'
import { addElement } from '../new-elements/shapes'
import { savePptx } from '../save-pptx'
import { prepareInsertSlideWithLayout } from '../slides/insert-slide'
import { builtinLayoutInfos, ensureBuiltinLayout, shouldOfferBuiltinLayouts } from './builtin-layouts'

/**
 * Both the blank presentation and the ones built for the tests have their first layout and master
 * under these paths.
 */
const LAYOUT = 'ppt/slideLayouts/slideLayout1.xml'
const MASTER = 'ppt/slideMasters/slideMaster1.xml'

/**
 * Only x varies, so a single number in an expectation tells whose place was taken: 5 is a title, 6
 * a placeholder of the layout, 7 the drawn rectangle.
 */
const at = (x: number): string => `<a:xfrm><a:off x="${x}" y="0"/><a:ext cx="9" cy="9"/></a:xfrm>`

test('a new presentation is one empty slide that can be built on', async () => {
  const bytes = await createBlankPptx()
  expect(await deckProblems(bytes)).toEqual([])
  const { deck, archive } = await openPptx(bytes)
  // In EMU, of which an inch has 914,400: 13.33 by 7.5 inches, which is 16 to 9.
  expect(deck).toMatchObject({
    size: { cx: 12_192_000, cy: 6_858_000 },
    slides: [{ elements: [], layoutPath: LAYOUT, masterPath: MASTER }],
  })
  expect(addElement(deck.slides[0]!, { kind: 'rect', offset: { x: 0, y: 0, cx: 1, cy: 1 } }).anchor.originalXml).toContain('id="2"')
  expect(listSlideLayouts(archive)).toEqual([{ path: LAYOUT, name: 'Blank', layoutType: 'blank', placeholders: [] }])
})

test('layouts and masters are listed, and shown like slides', async () => {
  const title = shapeXml({ id: 2, placeholder: 'type="title"', spPr: at(5), text: '<a:p/>' })
  const drawn = shapeXml({ id: 3, spPr: `${at(7)}<a:prstGeom prst="rect"/>` })
  // Of the four placeholders in this layout the listing keeps two, the title and the one with idx
  // 4. The footer and the chart are left out.
  const { archive } = await openPptx(
    await pptxBytes({
      slides: [''],
      master: { shapes: title + drawn, end: '' },
      layout: {
        attributes: 'type="obj"',
        shapes:
          shapeXml({ id: 2, placeholder: 'type="title"', text: '<a:p/>' }) +
          shapeXml({ id: 3, placeholder: 'idx="4"', spPr: at(6), text: '<a:p/>' }) +
          shapeXml({ id: 4, placeholder: 'type="ftr" idx="5"', spPr: at(6), text: '<a:p/>' }) +
          shapeXml({ id: 5, placeholder: 'type="chart" idx="6"', text: '<a:p/>' }),
      },
    }),
  )
  // The master comes before its layout. Neither has a name of its own here, so the file name
  // without its extension is used.
  expect(listMasterParts(archive)).toEqual([
    { partPath: MASTER, kind: 'master', name: 'slideMaster1' },
    { partPath: LAYOUT, kind: 'layout', name: 'slideLayout1' },
  ])
  // The place of its title stands in the master.
  expect(listSlideLayouts(archive)).toEqual([
    {
      path: LAYOUT,
      name: 'slideLayout1',
      layoutType: 'obj',
      placeholders: [
        { type: 'title', idx: '', x: 5, y: 0, cx: 9, cy: 9, hint: 'Click to add title' },
        { type: '', idx: '4', x: 6, y: 0, cx: 9, cy: 9, hint: 'Click to add text' },
      ],
    },
  ])
  const [master, layout] = [MASTER, LAYOUT].map(path => parseSlideFromArchive(archive, path)!)
  // Seen as a slide, the master shows its title placeholder as an element beside the drawn
  // rectangle.
  expect(master!.elements.map(({ transform }) => transform.offset.x)).toEqual([5, 7])
  expect(master!.decorations).toBeUndefined()
  expect(layout!.elements[0]!.transform.offset.x).toBe(5)
  // What the layout takes over from the master as a backdrop is the rectangle at 7 alone. The
  // master's title at 5 only lends its place to the layout's title.
  expect(layout!.decorations!.map(({ transform }) => transform.offset.x)).toEqual([7])
})

test('a slide comes with the placeholders of its layout, behind the one before', async () => {
  const shapes = shapeXml({ placeholder: 'type="title"', spPr: at(5), text: '<a:p/>' })
  const opened = await openPptx(await pptxBytes({ slides: ['', ''], layout: { shapes } }))
  // The number in the file name is the next free one and says nothing of the position: slide3.xml
  // becomes the second slide.
  expect(prepareInsertSlideWithLayout(opened.archive, opened.deck, 0, LAYOUT)).toBe('ppt/slides/slide3.xml')
  const { deck } = reparseDeck(opened)
  expect(deck.slides.map(({ path, elements }) => [path, elements.length])).toEqual([
    ['ppt/slides/slide1.xml', 0],
    ['ppt/slides/slide3.xml', 1],
    ['ppt/slides/slide2.xml', 0],
  ])
  // The x of 5 can only come from the title of the layout.
  expect(deck.slides[1]!.elements[0]).toMatchObject({ name: 'ph0', placeholder: 'title', transform: { offset: { x: 5 } } })
  expect(await deckProblems(await savePptx(opened))).toEqual([])
  // A layout that is not in the package is answered with null, not with an exception.
  expect(prepareInsertSlideWithLayout(opened.archive, opened.deck, 0, 'ppt/none.xml')).toBeNull()
})

test('built-in layouts are offered where there are none, and written when they are used', async () => {
  // Ten by 7.5 inches, narrower than the blank deck itself. The places below therefore show that
  // the size passed in counts, and not that of the open deck.
  const size = { cx: 9_144_000, cy: 6_858_000 }
  const opened = await openPptx(await createBlankPptx())
  const { archive } = opened
  const layouts = listSlideLayouts(archive)
  // A deck whose one layout is the blank one counts as having none.
  expect(shouldOfferBuiltinLayouts(layouts)).toBe(true)
  const offered = builtinLayoutInfos(
    size,
    layouts.map(({ name }) => name),
  )
  expect(offered.map(({ path }) => path)).toEqual(
    ['titleSlide', 'titleContent', 'sectionHeader', 'twoContent', 'titleOnly'].map(key => `builtin:${key}`),
  )
  // The margins are equal on this width: 628,650 + 7,886,700 leaves 9,144,000 - 8,515,350 =
  // 628,650 on the right.
  expect(offered[4]!.placeholders).toEqual([
    { type: 'title', idx: '', x: 628_650, y: 365_125, cx: 7_886_700, cy: 1_325_563, hint: 'Click to add title' },
  ])
  // The offered paths lead to no part yet. The key behind the prefix is what the writer wants, and
  // its answer is a real path.
  const paths = offered.map(({ path }) => ensureBuiltinLayout(archive, size, path.replace('builtin:', '')))
  // Number 1 is taken by the blank layout.
  expect(paths).toEqual([2, 3, 4, 5, 6].map(number => `ppt/slideLayouts/slideLayout${number}.xml`))
  // Asked for again, a layout that is already written is found, and no slideLayout7.xml appears.
  expect(ensureBuiltinLayout(archive, size, 'titleOnly')).toBe(paths[4])
  // Index 5 is the last of the five, behind the blank one at 0. Read from the package, it has the
  // same places and hints as when it was only offered.
  expect(listSlideLayouts(archive)[5]!.placeholders).toEqual(offered[4]!.placeholders)
  // Only lists have bullets.
  expect(paths.map(path => archive.readText(path!)!.includes('<a:buNone/>'))).toEqual([true, false, true, false, false])
  expect(await deckProblems(await savePptx(opened))).toEqual([])
  const [own] = listSlideLayouts(archive).slice(1)
  // Under a name of its own, a single layout that is not blank is enough to end the offer.
  expect(shouldOfferBuiltinLayouts([{ ...own!, name: 'Comparison' }])).toBe(false)
})
