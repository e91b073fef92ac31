import { expect, test } from 'vitest'
import { deckProblems } from '../../../../test/fakes/deck-problems'
import { editDeck } from '../../../../test/fakes/edited-deck'
import { pptxBytes, shapeXml, type TestSlide } from '../../../../test/fakes/pptx'
import { copyElementData, extractMergeSlideSource, mergeSlideFromPptx, runTxn } from '..'
import type { ChartElement, OpenedDeck } from '../../model'
import { listMasterParts, openPptx, parseSlideFromArchive } from '../../reader'
import {
  TABLE_STYLE_PRESETS,
  commitSaved,
  copySlide,
  createBlankPptx,
  ensureBuiltinLayout,
  getSections,
  getSlideComments,
  getSlideLinks,
  getSlideNotes,
  getSlideTransition,
  isSlideHidden,
  patchSlideXml,
  readHeaderFooter,
  readSlideAdvanceTimeXml,
  savePptx,
} from '../../writer'

const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC'
const LAYOUT = 'ppt/slideLayouts/slideLayout1.xml'
const offset = { x: 0, y: 0, cx: 90, cy: 90 }
const at = (slide: number | string, el?: string) => ({ target: { slide, ...(el && { el }) } })
const text = (words: string): string => shapeXml({ text: `<a:p><a:r><a:t>${words}</a:t></a:r></a:p>` })
const place = (x: number, cx = 100): string => `<a:xfrm><a:off x="${x}" y="0"/><a:ext cx="${cx}" cy="100"/></a:xfrm>`
const pictureXml = (id: number, xfrm: string): string =>
  `<p:pic><p:nvPicPr><p:cNvPr id="${id}" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill/><p:spPr>${xfrm}</p:spPr></p:pic>`

/** The words of all slides, in their order. */
const wordsOf = ({ deck }: OpenedDeck): string[] =>
  deck.slides.map(({ elements }) =>
    elements
      .flatMap(el => ('text' in el ? (el.text?.paragraphs.flatMap(({ runs }) => runs) ?? []) : []))
      .map(run => run.text)
      .join(),
  )

test('slides come, go and move, and are known by their places', async () => {
  const slides = ['a', 'b', 'c'].map(text)
  for (const [op, fields, words, record] of [
    ['deleteSlide', at('s_2'), ['a', 'c'], { before: { index: 1 }, slideId: 's_2' }],
    ['duplicateSlide', at(0), ['a', 'a', 'b', 'c'], { after: { index: 1 } }],
    ['duplicateSlide', { ...at(0), clearText: true }, ['a', '', 'b', 'c'], { after: { index: 1 } }],
    ['addBlankSlide', at(2), ['a', 'b', 'c', ''], { after: { index: 3 } }],
    ['addSlideWithLayout', { ...at(0), layoutPath: LAYOUT }, ['a', '', 'b', 'c'], { after: { index: 1 } }],
    ['moveSlide', { ...at(0), to: 99 }, ['b', 'c', 'a'], { before: { index: 0 }, after: { index: 99 }, slideId: 's_1' }],
  ] as const) {
    const { opened, records, refusal } = await editDeck({ slides }, { op, ...fields })
    expect([refusal, wordsOf(opened)]).toEqual([undefined, words])
    expect(records[0]).toMatchObject(record)
  }
  for (const [op, fields, refusal] of [
    ['moveSlide', { ...at(1), to: 1 }, 'op "moveSlide": cannot move slide 1 to 1.'],
    [
      'addSlideWithLayout',
      { ...at(0), layoutPath: 'ppt/presentation.xml' },
      'op "addSlideWithLayout": layout "ppt/presentation.xml" was not found.',
    ],
  ] as const)
    expect((await editDeck({ slides }, { op, ...fields })).refusal).toBe(refusal)
  expect((await editDeck({ slides: [''] }, { op: 'deleteSlide', ...at(0) })).refusal).toBe(
    'op "deleteSlide": slide 0 could not be removed.',
  )
})

test('new slides show the footer and the number that those beside them have', async () => {
  const { opened } = await editDeck(
    { slides: [text('title'), text('a')] },
    { op: 'applyHeaderFooter', settings: { footer: 'Privileged', slideNum: true } },
    { op: 'addSlideWithLayout', ...at(1), layoutPath: LAYOUT },
    { op: 'duplicateSlide', ...at(1), clearText: true },
    { op: 'addBlankSlide', ...at(0) },
  )
  expect(opened.deck.slides.map(readHeaderFooter)).toEqual(Array(5).fill({ footer: 'Privileged', slideNum: true, date: null }))
  expect(await deckProblems(await savePptx(opened))).toEqual([])
})

test('the footer of a new slide stands where its own master has it', async () => {
  const footer = (x: number): TestSlide => ({ shapes: shapeXml({ placeholder: 'type="ftr" idx="11"', spPr: place(x), text: '<a:p/>' }) })
  const other = copySlide(await openPptx(await pptxBytes({ slides: [text('other')], layout: footer(700) })), 0)
  const { opened } = await editDeck(
    { slides: [text('a')], layout: footer(300) },
    { op: 'pasteSlide', afterIndex: -1, bundle: other, mode: 'source' },
    { op: 'applyHeaderFooter', settings: { footer: 'Privileged' } },
    { op: 'addSlideWithLayout', ...at(0), layoutPath: LAYOUT },
  )
  expect(opened.deck.slides.map(({ elements }) => elements.at(-1)!.transform.offset.x)).toEqual([700, 300, 300])
  expect(opened.deck.slides.map(slide => readHeaderFooter(slide).footer)).toEqual(Array(3).fill('Privileged'))
})

test('a slide of another deck says at its lower edge what this one says, unless it keeps its look', async () => {
  const other = await editDeck(
    { slides: [text('a'), text('b')] },
    { op: 'applyHeaderFooter', settings: { footer: 'Client A', slideNum: true } },
  )
  const [bundle, bare] = [copySlide(other.opened, 0), copySlide(await openPptx(await pptxBytes({ slides: [text('c')] })), 0)]
  const paste = (copied: typeof bundle, mode = 'deck') => ({ op: 'pasteSlide', afterIndex: 0, bundle: copied, mode })
  const footers = async (...ops: Parameters<typeof editDeck>[1][]) => {
    const { opened } = await editDeck({ slides: [text('own')] }, ...ops)
    return opened.deck.slides.slice(1).map(slide => [readHeaderFooter(slide).footer, readHeaderFooter(slide).slideNum])
  }
  const own = { op: 'applyHeaderFooter', settings: { footer: 'Client B' } }
  expect(await footers(own, paste(bundle), paste(bare))).toEqual(Array(2).fill(['Client B', false]))
  expect(await footers(own, paste(bundle, 'source'))).toEqual([['Client A', true]])
  // Where it says nothing, nothing is lost.
  expect(await footers(paste(bundle))).toEqual([['Client A', true]])
})

test('a deck without slides gets its first one, on a layout', async () => {
  const bundle = copySlide(await openPptx(await pptxBytes({ slides: [text('copied')] })), 0)
  for (const op of [
    { op: 'addBlankSlide' },
    { op: 'addBlankSlide', ...at(0) },
    { op: 'addSlideWithLayout', layoutPath: LAYOUT },
    { op: 'pasteSlide', afterIndex: -1, bundle },
  ]) {
    const { opened, records, refusal } = await editDeck({ slides: [] }, op)
    expect([refusal, opened.deck.slides.map(({ layoutPath }) => layoutPath)]).toEqual([undefined, [LAYOUT]])
    expect(records[0]).toMatchObject({ after: { index: 0 } })
  }
})

test('nothing leads to a slide that is gone, and a later one does not take its place', async () => {
  const link = { kind: 'slide', slideIndex: 3 }
  const slides = [text('a'), text('b'), text('c'), text('d')]
  const { opened } = await editDeck(
    { slides, layout: { shapes: text('layout') } },
    { op: 'setText', ...at(0, 'e_2'), paragraphs: [{ runs: [{ text: 'a', link }] }] },
    { op: 'setLink', ...at(1, 'e_2'), link },
    { op: 'setText', target: { part: LAYOUT, el: 'e_2' }, paragraphs: [{ runs: [{ text: 'layout', link }] }] },
    { op: 'addSection', atSlideIndex: 2, name: 'B' },
  )
  await editDeck(opened, { op: 'deleteSlide', ...at(3) }, { op: 'addBlankSlide', ...at(0) })
  expect(opened.deck.slides.map((_, index) => getSlideLinks(opened, index))).toEqual([[], [], [], []])
  expect(getSections(opened).map(({ slideIndices }) => slideIndices)).toEqual([[0, 1, 2], [3]])
})

test('slides that come back bring their comments, their notes and all links to them, but a second copy does not', async () => {
  const to = (slideIndex: number) => ({ kind: 'slide', slideIndex })
  const contents = [1, 2].map(slideIndex => ({ runs: [{ text: 'See ' }, { text: 'here', link: to(slideIndex) }] }))
  const { opened } = await editDeck(
    { slides: ['a', 'b', 'c', 'd'].map(text), layout: { shapes: text('layout') } },
    { op: 'setText', ...at(0, 'e_2'), paragraphs: contents },
    { op: 'setLink', ...at(3, 'e_2'), link: to(2) },
    { op: 'setLink', ...at(1, 'e_2'), link: to(2) },
    { op: 'setLink', ...at(2, 'e_2'), link: to(1) },
    { op: 'setText', target: { part: LAYOUT, el: 'e_2' }, paragraphs: [{ runs: [{ text: 'layout', link: to(1) }] }] },
    { op: 'addComment', ...at(1), text: 'Check', author: 'Ana' },
    { op: 'setNotes', ...at(1), text: 'Slowly' },
  )
  const parts = (): Record<string, string | undefined> => {
    const { archive } = opened
    const paths = [...archive.entries.keys()].filter(path => /(?:slides|comments|notesSlides|slideLayouts)\/[^/]*xml$/.test(path))
    return Object.fromEntries(paths.toSorted().map(path => [path, archive.readText(path)?.replaceAll(/r:id="\w+"/g, 'r:id=""')]))
  }
  const links = (): number[] => opened.deck.slides.map(slide => patchSlideXml(slide).split('<a:hlinkClick').length - 1)
  commitSaved(opened)
  const before = parts()
  const whole = [2, 1, 1, 1]
  expect(links()).toEqual(whole)
  const copies = JSON.parse(JSON.stringify([1, 2].map(index => copySlide(opened, index))))
  const cut = [1, 1].map(index => ({ op: 'deleteSlide', ...at(index) }))
  const paste = [0, 1].map(index => ({ op: 'pasteSlide', afterIndex: index, bundle: copies[index] }))
  await editDeck(opened, ...cut)
  expect(links()).toEqual([0, 0])
  // A new slide does not take their place meanwhile.
  await editDeck(opened, { op: 'addBlankSlide', ...at(1) }, ...paste)
  expect([wordsOf(opened), links()]).toEqual([
    ['See ,here,See ,here', 'b', 'c', 'd', ''],
    [...whole, 0],
  ])
  await editDeck(opened, { op: 'deleteSlide', ...at(4) })
  commitSaved(opened)
  expect(parts()).toEqual(before)

  await editDeck(opened, ...paste)
  expect(links()).toEqual([2, 1, 1, 1, 1, 1])
  const comments = opened.deck.slides.map(({ path }) => getSlideComments(opened.archive, path).length)
  expect(comments).toEqual([0, 0, 0, 1, 0, 0])
})

test('comments go along to another presentation, with their authors and who answers whom', async () => {
  const comment = (author: string, words: string, slide = 0) => ({ op: 'addComment', ...at(slide), text: words, author })
  const { opened: source } = await editDeck({ slides: [text('a')] }, comment('Rui', 'Date?'), comment('Ana', 'In May'))
  const path = 'ppt/comments/comment1.xml'
  const answers = '<p15:parentCm xmlns:p15="http://schemas.microsoft.com/office/powerpoint/2012/main" authorId="0" idx="1"/>'
  const reply = `In May</p:text><p:extLst><p:ext uri="{C}">${answers}</p:ext></p:extLst>`
  source.archive.writeText(path, source.archive.readText(path)!.replace('In May</p:text>', reply))
  const bundle = JSON.parse(JSON.stringify(copySlide(source, 0)))

  const { opened } = await editDeck({ slides: [text('b'), text('c')] }, comment('Ana', 'Mine'), comment('Rui', 'Too', 1), {
    op: 'pasteSlide',
    afterIndex: 0,
    bundle,
  })
  const comments = opened.deck.slides.map(slide =>
    getSlideComments(opened.archive, slide.path).map(({ author, idx, text: words }) => `${author} ${idx}: ${words}`),
  )
  expect(comments).toEqual([['Ana 1: Mine'], ['Rui 2: Date?', 'Ana 2: In May'], ['Rui 1: Too']])
  expect(opened.archive.readText('ppt/comments/comment3.xml')).toContain('authorId="1" idx="2"/></p:ext>')
  // What a clipboard brings may be made by anybody.
  const { refusal } = await editDeck(opened, {
    op: 'pasteSlide',
    afterIndex: 0,
    bundle: { ...bundle, comments: { xml: '<p:cm>', authors: {} } },
  })
  expect(refusal).toBeDefined()
})

test('comments of the newer kind come back with their slide, and name it by its new number', async () => {
  const opened = await openPptx(await pptxBytes({ slides: ['a', 'b'].map(text) }))
  const [rels, kind] = ['ppt/_rels/presentation.xml.rels', 'http://schemas.microsoft.com/office/2018/10/relationships/authors']
  const authors = `<Relationship Id="rId99" Type="${kind}" Target="authors.xml"/></Relationships>`
  opened.archive.writeText(rels, opened.archive.readText(rels)!.replace('</Relationships>', authors))
  opened.archive.writeText('ppt/authors.xml', '<p188:authorLst xmlns:p188="p"/>')
  await editDeck(opened, { op: 'addComment', ...at(0), text: 'Check', author: 'Ana' })
  const bundle = JSON.parse(JSON.stringify(copySlide(opened, 0)))
  await editDeck(opened, { op: 'deleteSlide', ...at(0) }, { op: 'pasteSlide', afterIndex: 0, bundle })
  const [, slide] = opened.deck.slides
  expect(getSlideComments(opened.archive, slide!.path)).toMatchObject([{ author: 'Ana', text: 'Check' }])
  const [number] = /(?<=<p:sldId id=")\d+(?="[^>]*><\/p:sldIdLst>)/.exec(opened.archive.readText('ppt/presentation.xml')!)!
  expect(opened.archive.readText('ppt/comments/modernComment1.xml')).toContain(`sldId="${number}"`)
  // A page in its place is another slide with the same comments.
  const source = await extractMergeSlideSource(await savePptx(opened))
  await editDeck(opened, { op: 'insertSlidePptx', source, at: 1, replace: true })
  expect(getSlideComments(opened.archive, opened.deck.slides[1]!.path)).toMatchObject([{ author: 'Ana', text: 'Check' }])
  expect(opened.archive.readText('ppt/comments/modernComment1.xml')).not.toContain(`sldId="${number}"`)
  // A copied slide has its own.
  await editDeck(opened, { op: 'duplicateSlide', ...at(1) })
  await editDeck(opened, { op: 'addComment', ...at(2), text: 'Copy', author: 'Ana' })
  const comments = opened.deck.slides.map(({ path }) => getSlideComments(opened.archive, path).map(({ text: words }) => words))
  expect(comments).toEqual([[], ['Check'], ['Check', 'Copy']])
})

test('a page in the place of a slide keeps what people have noted on it, and the way to it', async () => {
  const { opened: page } = await editDeck({ slides: [text('page')] })
  const source = await extractMergeSlideSource(await savePptx(page))
  const { opened } = await editDeck(
    { slides: ['a', 'b', 'c'].map(text) },
    { op: 'addSection', atSlideIndex: 1, name: 'Offer' },
    { op: 'setLink', ...at(0, 'e_2'), link: { kind: 'slide', slideIndex: 1 } },
    { op: 'setNotes', ...at(1), text: 'Name the cap' },
    { op: 'addComment', ...at(1), text: 'Too long', author: 'Ana' },
    { op: 'setTransition', ...at(1), kind: 'fade' },
    { op: 'setAdvanceTime', ...at(1), ms: 5000 },
    { op: 'setHidden', ...at(1), hidden: true },
    { op: 'insertSlidePptx', source, at: 1, replace: true },
  )
  const bytes = await savePptx(opened)
  expect(await deckProblems(bytes)).toEqual([])
  for (const deck of [opened, await openPptx(bytes)]) {
    expect(wordsOf(deck)).toEqual(['a', 'page', 'c'])
    const [, slide] = deck.deck.slides
    expect([getSlideNotes(deck.archive, slide!.path), getSlideComments(deck.archive, slide!.path).map(one => one.text)]).toEqual([
      'Name the cap',
      ['Too long'],
    ])
    expect([getSlideTransition(slide!), readSlideAdvanceTimeXml(slide!.bodySuffix), isSlideHidden(slide!)]).toEqual(['fade', 5000, true])
    expect(getSlideLinks(deck, 0)[0]!.target).toEqual({ kind: 'slide', slideIndex: 1 })
    expect(getSections(deck).map(({ slideIndices }) => slideIndices)).toEqual([[0], [1, 2]])
  }
})

test('a page looks like the slides around it or that in its place, and not like a title or the last slide', async () => {
  const { opened: page } = await editDeck({ slides: [text('page')] })
  const source = await extractMergeSlideSource(await savePptx(page))
  for (const [at, replace, expected] of [
    [1, false, 'content'],
    [4, false, 'content'],
    [0, true, 'title'],
    [3, true, 'end'],
  ] as const) {
    const opened = await openPptx(await createBlankPptx())
    const { archive, deck } = opened
    const [title, content, end] = ['titleSlide', 'titleContent', 'sectionHeader'].map(key => ensureBuiltinLayout(archive, deck.size, key))
    for (const layoutPath of [title, content, content, end]) {
      await editDeck(opened, { op: 'addSlideWithLayout', target: { slide: deck.slides.length - 1 }, layoutPath })
    }
    await editDeck(opened, { op: 'deleteSlide', target: { slide: 0 } }, { op: 'insertSlidePptx', source, at, replace })
    const { layoutPath } = archive.resolveSlideChain(deck.slides[at]!.path)
    expect([at, layoutPath]).toEqual([at, { title, content, end }[expected]])
  }
})

test('links and numbers follow slides that move', async () => {
  const number = shapeXml({ id: 5, placeholder: 'type="sldNum"', text: '<a:p><a:fld id="{1}" type="slidenum"><a:t>0</a:t></a:fld></a:p>' })
  const layout: TestSlide = { shapes: number, end: '<p:hf sldNum="1"/>' }
  const { opened } = await editDeck(
    { slides: ['a', 'b', 'c'].map(text), layout },
    { op: 'setLink', ...at(0, 'e_2'), link: { kind: 'slide', slideIndex: 2 } },
  )
  const { opened: moved } = await editDeck(opened, { op: 'moveSlide', ...at(2), to: 0 })
  expect(getSlideLinks(moved, 1)[0]!.target).toEqual({ kind: 'slide', slideIndex: 0 })
})

test('what changes on a copied slide stays as it was on the original', async () => {
  const chart = { kind: 'bar', categories: ['a'], series: [{ name: '2023', values: [1] }], offset }
  const { opened } = await editDeck(
    { slides: [''] },
    { op: 'addChart', ...at(0), ...chart },
    { op: 'addComment', ...at(0), text: 'old', author: 'Ana' },
    { op: 'setNotes', ...at(0), text: 'Slowly' },
    { op: 'duplicateSlide', ...at(0) },
  )
  const notes = (): string[] => opened.deck.slides.map(({ path }) => getSlideNotes(opened.archive, path))
  expect(notes()).toEqual(['Slowly', 'Slowly'])
  const chartOf = (index: number): ChartElement => opened.deck.slides[index]!.elements[0] as ChartElement
  await editDeck(
    opened,
    { op: 'setChart', ...at(1, chartOf(1).id), patch: { series: [{ name: '2024', values: [2] }] } },
    { op: 'addComment', ...at(1), text: 'new', author: 'Ana' },
    { op: 'setNotes', ...at(1), text: 'Fast' },
  )
  expect(notes()).toEqual(['Slowly', 'Fast'])
  expect([0, 1].map(index => chartOf(index).chart.series[0]!.name)).toEqual(['2023', '2024'])
  const comments = opened.deck.slides.map(({ path }) => getSlideComments(opened.archive, path).map(comment => comment.text))
  expect(comments).toEqual([['old'], ['old', 'new']])
})

test('a background takes the place of the old one, whatever that was, and shapes that stand for one follow', async () => {
  const cover = (id: number, share: number, words = ''): string => {
    const box = `<a:xfrm><a:off x="0" y="0"/><a:ext cx="${12_192_000 * share}" cy="6858000"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>`
    return shapeXml({
      id,
      spPr: `${box}<a:solidFill><a:srgbClr val="0000FF"/></a:solidFill>`,
      text: `<a:p><a:r><a:t>${words}</a:t></a:r></a:p>`,
    })
  }
  const background = '<p:bg bwMode="auto"><p:bgPr><a:solidFill><a:srgbClr val="123456"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>'
  const slides = [{ background, shapes: cover(2, 1) + cover(3, 0.9) + cover(4, 1, 'a') }]
  const { opened, shapes } = await editDeck({ slides }, { op: 'setBackground', ...at(0), kind: 'solid', color: '#ff0000' })
  expect(opened.deck.slides[0]!.bodyPrefix.match(/<p:bg[ >]/g)).toHaveLength(1)
  expect(opened.deck.slides[0]!.background).toEqual({ type: 'solid', color: '#FF0000' })
  expect(shapes().match(/val="\w{6}"/g)).toEqual(['val="FF0000"', 'val="0000FF"', 'val="0000FF"'])

  const media = (): string[] => [...opened.archive.entries.keys()].filter(path => path.startsWith('ppt/media/'))
  await editDeck(opened, { op: 'setBackground', ...at(0), kind: 'image', source: { bytes: `data:image/png;base64,${PNG}` } })
  expect([opened.deck.slides[0]!.background?.type, media()]).toEqual(['image', ['ppt/media/image1.png']])
  await editDeck(opened, { op: 'setBackground', ...at(0), kind: 'reset' })
  expect([opened.deck.slides[0]!.background, media()]).toEqual([undefined, []])
  const svg = { op: 'setBackground', ...at(0), kind: 'image', source: { bytes: 'data:image/svg+xml;base64,AAAA' } }
  expect((await editDeck(opened, svg)).refusal).toBe('op "setBackground" image needs "source.ext".')
})

test('a slide on another layout gets the placeholders that it lacks, and may stand where its layout wants it', async () => {
  const ph = (id: number, placeholder: string, x: number): string => shapeXml({ id, placeholder, spPr: place(x), text: '<a:p/>' })
  const layout = {
    shapes: ph(2, 'type="title"', 1) + ph(3, 'sz="half" idx="1"', 2) + ph(4, 'type="body" idx="2"', 3) + ph(5, 'type="ftr" idx="3"', 4),
  }
  // The layout has no place for the last one, and nobody has written in it.
  const slides = [ph(2, 'type="ctrTitle"', 7) + ph(9, 'type="obj" idx="1"', 8) + ph(10, 'type="chart" idx="7"', 9)]
  const { opened, shapes } = await editDeck({ slides, layout }, { op: 'setSlideLayout', ...at(0), layoutPath: LAYOUT })
  expect(shapes().match(/<p:ph [^>]*>/g)).toEqual(['<p:ph type="title"/>', '<p:ph idx="1" sz="half"/>', '<p:ph type="body" idx="2"/>'])
  const ids = opened.deck.slides[0]!.elements.map(({ id }) => id)
  await editDeck(opened, { op: 'setSlideLayout', ...at(0) })
  expect(opened.deck.slides[0]!.elements.map(({ transform }) => transform.offset.x)).toEqual([1, 2, 3])
  expect(opened.deck.slides[0]!.elements.map(({ id }) => id)).toEqual(ids)
})

test('places that a layout does not number are all there, each where it belongs', async () => {
  const opened = await openPptx(await createBlankPptx())
  const [content, two] = ['titleContent', 'twoContent'].map(key => ensureBuiltinLayout(opened.archive, opened.deck.size, key)!)
  opened.archive.writeText(two!, opened.archive.readText(two!)!.replace(/(<p:ph)[^>]* idx="[12]"/g, '$1'))
  const places = (): number[] => opened.deck.slides[1]!.elements.map(({ transform }) => transform.offset.x)
  await editDeck(opened, { op: 'addSlideWithLayout', ...at(0), layoutPath: two })
  const all = places()
  expect(new Set(all.slice(1)).size).toBe(2)
  const last = opened.deck.slides[1]!.elements.at(-1)!.id
  await editDeck(opened, { op: 'setTransform', ...at(1, last), box: offset }, { op: 'setSlideLayout', ...at(1) })
  expect(places()).toEqual(all)
  await editDeck(opened, { op: 'setSlideLayout', ...at(1), layoutPath: content })
  expect(places()).toEqual(all.slice(0, 2))
  await editDeck(opened, { op: 'setSlideLayout', ...at(1), layoutPath: two })
  expect(places()).toEqual(all)
})

test('no text comes to lie on another one, also on words in a box of their own', async () => {
  const layout = { shapes: shapeXml({ id: 2, placeholder: 'type="title"', spPr: place(500) }) }
  for (const [words, stands] of [
    ['Access to finance', 1],
    ['', 500],
  ] as const) {
    const title = shapeXml({ id: 2, placeholder: 'type="title"', spPr: place(1), text: '<a:p><a:r><a:t>Water</a:t></a:r></a:p>' })
    const box = shapeXml({ id: 3, spPr: place(500), text: `<a:p><a:r><a:t>${words}</a:t></a:r></a:p>` })
    const { opened } = await editDeck({ slides: [title + box], layout }, { op: 'setSlideLayout', ...at(0) })
    expect(opened.deck.slides[0]!.elements[0]!.transform.offset.x).toBe(stands)
  }
})

test('text for which a layout has no place stays where it was, on its slide and on pasted ones, until one has', async () => {
  const opened = await openPptx(await createBlankPptx())
  const [content, two, blank] = ['titleContent', 'twoContent', 'blank'].map(key =>
    ensureBuiltinLayout(opened.archive, opened.deck.size, key),
  )
  const put = (slide: number, layoutPath: unknown) => ({ op: 'setSlideLayout', ...at(slide), layoutPath })
  const places = ({ deck }: OpenedDeck, slide: number): number[][] =>
    deck.slides[slide]!.elements.map(({ transform: { offset: box } }) => [box.x, box.y, box.cx])
  const [title, body, half] = [
    [838_200, 365_125, 10_515_600],
    [838_200, 1_825_625, 10_515_600],
    [838_200, 1_825_625, 5_157_787],
  ]
  await editDeck(opened, put(0, content))
  const [titleId, bodyId] = opened.deck.slides[0]!.elements.map(({ id }) => id)
  const write = (el: string | undefined) => ({ op: 'setText', ...at(0, el), paragraphs: [{ runs: [{ text: 'a' }] }] })
  await editDeck(opened, write(titleId), write(bodyId))
  // New places state where they are, and go with their layout all the same.
  await editDeck(opened, put(0, two))
  expect(places(opened, 0).slice(0, 2)).toEqual([title, half])
  await editDeck(opened, put(0, content))
  const bundle = copySlide(opened, 0)
  await editDeck(opened, put(0, blank))
  expect(places(opened, 0)).toEqual([title, body])
  await editDeck(opened, put(0, two))
  expect(places(opened, 0).slice(0, 2)).toEqual([title, half])

  const { opened: other } = await editDeck({ slides: [''] }, { op: 'pasteSlide', afterIndex: 0, bundle, mode: 'deck' })
  expect(places(other, 1)).toEqual([title, body])
})

test('tables look the same in another presentation', async () => {
  const { opened } = await editDeck({ slides: [''] }, { op: 'addTable', ...at(0), rows: 2, cols: 1, offset })
  const look = ({ deck }: OpenedDeck, slide: number): unknown => {
    const [table] = deck.slides[slide]!.elements
    return table?.type === 'table' && table.rows.map(([cell]) => cell!.fill)
  }
  const { tblPrXml, styleId, styleDefXml } = TABLE_STYLE_PRESETS.zebraBlue
  const style = { edit: { tblPrXml }, stylePart: { styleId, styleDefXml } }
  await editDeck(opened, { op: 'setTableStyle', ...at(0, opened.deck.slides[0]!.elements[0]!.id), ...style })
  const first = look(opened, 0)
  expect(first).toMatchObject([{ color: '#4472C4' }, {}])
  const { opened: other } = await editDeck(
    { slides: [''] },
    { op: 'pasteSlide', afterIndex: 0, bundle: copySlide(opened, 0), mode: 'deck' },
  )
  expect(look(other, 1)).toEqual(first)
  const items = [copyElementData(opened, opened.deck.slides[0]!, opened.deck.slides[0]!.elements[0]!)]
  const { opened: third } = await editDeck({ slides: [''] }, { op: 'pasteElements', ...at(0), items, dx: 0, dy: 0 })
  expect(look(third, 0)).toEqual(first)
})

test('pages and copied slides come with all that they show', async () => {
  const chart = { kind: 'bar', categories: ['a'], series: [{ name: 's', values: [1] }], offset }
  const { opened: page } = await editDeck(
    { slides: [text('page')] },
    { op: 'addChart', ...at(0), ...chart },
    { op: 'addPicture', ...at(0), bytes: PNG, ext: 'png', offset },
    { op: 'setNotes', ...at(0), text: 'Say this\nfirst' },
  )
  const bytes = await savePptx(page)
  const source = await extractMergeSlideSource(bytes)
  const slides = ['a', 'b'].map(text)
  for (const [fields, words] of [
    [{}, ['a', 'b', 'page']],
    [{ at: 1 }, ['a', 'page', 'b']],
    [{ at: 0, replace: true }, ['page', 'b']],
  ] as const) {
    const { opened, records } = await editDeck({ slides }, { op: 'insertSlidePptx', source, ...fields })
    expect(wordsOf(opened)).toEqual(words)
    expect(records[0]).toMatchObject({ created: ['s_3'], after: { index: words.indexOf('page') } })
    expect(opened.deck.slides[words.indexOf('page')]!.elements.map(({ type }) => type)).toEqual(['text', 'chart', 'picture'])
  }
  for (const [fields, refusal] of [
    [{ source: {} }, 'op "insertSlidePptx" needs "source": an extracted single-slide pptx (main-process payload).'],
    [{ source, at: 3 }, 'op "insertSlidePptx": "at" is out of range (0-2).'],
    [{ source, at: 2, replace: true }, 'op "insertSlidePptx": "replace" needs "at" pointing at an existing slide.'],
  ] as const)
    expect((await editDeck({ slides }, { op: 'insertSlidePptx', ...fields })).refusal).toBe(refusal)

  const { opened } = await editDeck({ slides }, { op: 'pasteSlide', afterIndex: -1, bundle: copySlide(page, 0), mode: 'source' })
  expect(wordsOf(opened)).toEqual(['page', 'a', 'b'])
  expect(opened.deck.slides.map(({ path }) => getSlideNotes(opened.archive, path))).toEqual(['Say this\nfirst', '', ''])
  const { records } = await editDeck(opened, { op: 'pasteSlide', afterIndex: 99, mode: 'picture', png: PNG })
  expect(records[0]!.after).toEqual({ index: 2 })
  // The picture is a square.
  expect(opened.deck.slides[2]!.elements.at(-1)!.transform.offset).toEqual({ x: 2_667_000, y: 0, cx: 6_858_000, cy: 6_858_000 })
  await mergeSlideFromPptx(opened, bytes)
  expect(wordsOf(opened)).toEqual(['page', 'a', 'b', 'page'])
})

test('a page of another size takes everything along, masters too, and whoever shows one', async () => {
  const layout = { shapes: shapeXml({ spPr: place(100) }) }
  const page = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="12192000" cy="6858000"/></a:xfrm>'
  const object =
    '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="5" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>' +
    `${place(1000, 200).replaceAll('a:xfrm', 'p:xfrm')}<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/presentationml/2006/ole">` +
    `<p:oleObj>${pictureXml(6, '').replace('<p:blipFill/>', '<p:blipFill><a:blip r:embed="rId1"/></p:blipFill>')}</p:oleObj></a:graphicData></a:graphic></p:graphicFrame>`
  const shapes = shapeXml({ spPr: place(200) }) + pictureXml(3, place(1000, 200)) + pictureXml(4, page) + object
  const opened = await openPptx(await pptxBytes({ slides: [shapes], layout }))
  const presentation = (): string => opened.archive.readText('ppt/presentation.xml')!
  opened.archive.writeText('ppt/presentation.xml', presentation().replace('<p:sldSz', '<p:sldSz type="A4"'))
  const part = parseSlideFromArchive(opened.archive, LAYOUT)!
  const ops = [{ op: 'setSlideSize', cx: 6_096_000, cy: 6_858_000 }]
  expect(runTxn(opened, { ops, parts: [[LAYOUT, part]], now: new Date(0) }).records![0]!.before).toEqual({ cx: 12_192_000, cy: 6_858_000 })
  expect([part, opened.deck.slides[0]!].flatMap(({ elements }) => elements.map(({ transform }) => transform.offset))).toEqual([
    { x: 50, y: 0, cx: 50, cy: 100 },
    { x: 100, y: 0, cx: 50, cy: 100 },
    // A picture keeps its proportions, unless it is the background.
    { x: 500, y: 25, cx: 100, cy: 50 },
    { x: 0, y: 0, cx: 6_096_000, cy: 6_858_000 },
    // So does what is shown by a picture, such as a logo from another program.
    { x: 500, y: 25, cx: 100, cy: 50 },
  ])
  expect(presentation()).toContain('<p:sldSz cx="6096000" cy="6858000"/>')
  expect((await editDeck(opened, ...ops)).refusal).toBe('op "setSlideSize": the deck size could not be changed.')
})

test('a page of another size stretches what a layout takes from its master once, and turned shapes as they stand', async () => {
  const ph = (spPr: string): string => shapeXml({ placeholder: 'type="title"', spPr, text: '<a:p/>' })
  const turned = shapeXml({ id: 3, spPr: '<a:xfrm rot="16200000"><a:off x="400" y="400"/><a:ext cx="200" cy="100"/></a:xfrm>' })
  const { opened } = await editDeck(
    { slides: [ph('') + turned], layout: { shapes: ph('') }, master: { shapes: ph(place(400, 400)) } },
    { op: 'setSlideSize', cx: 24_384_000, cy: 6_858_000 },
  )
  expect(opened.deck.slides[0]!.elements.map(({ transform }) => transform.offset)).toEqual([
    { x: 800, y: 0, cx: 800, cy: 100 },
    { x: 900, y: 350, cx: 200, cy: 200 },
  ])
})

test('a slide from a page of another size fits this one, in its own look and in that of the deck', async () => {
  const layout = { shapes: shapeXml({ spPr: place(2000) }) }
  const other = await openPptx(await pptxBytes({ slides: [shapeXml({ spPr: place(200) }) + pictureXml(3, place(1000, 200))], layout }))
  const bundle = copySlide(other, 0)
  const small = { op: 'setSlideSize', cx: 6_096_000, cy: 6_858_000 }
  for (const mode of ['deck', 'source']) {
    const { opened } = await editDeck({ slides: [''] }, small, { op: 'pasteSlide', afterIndex: 0, bundle, mode })
    const [shape, shown] = opened.deck.slides[1]!.elements.map(({ transform }) => transform.offset)
    expect([shape, shown]).toEqual([
      { x: 100, y: 0, cx: 50, cy: 100 },
      // Its proportions stay.
      { x: 500, y: 25, cx: 100, cy: 50 },
    ])
    const inherited = opened.deck.slides[1]!.decorations?.map(({ transform }) => transform.offset.x)
    expect(inherited).toEqual(mode === 'source' ? [1000] : undefined)
  }
})

test('a slide from a page of this size keeps all its places and heights, whatever else its presentation has', async () => {
  const cell = '<a:tc><a:txBody><a:bodyPr/><a:p/></a:txBody><a:tcPr/></a:tc>'
  const table =
    '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="4" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm><a:off x="0" y="0"/>' +
    '<a:ext cx="90" cy="900"/></p:xfrm><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"><a:tbl>' +
    `<a:tblGrid><a:gridCol w="90"/></a:tblGrid><a:tr h="90">${cell}</a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  const source = copySlide(await openPptx(await pptxBytes({ slides: [table] })), 0)!
  const bundle = { ...source, defaultTextStyle: '<p:defaultTextStyle><a:lvl1pPr algn="r"/></p:defaultTextStyle>' }
  expect((await editDeck({ slides: [''] }, { op: 'pasteSlide', afterIndex: 0, bundle })).shapes(1)).toContain('<a:tr h="90">')
})

test('letters shrink with their page, whether a text, its layout or nobody tells their size', async () => {
  const words = (size: string): string => `<a:p><a:r><a:rPr${size}/><a:t>a</a:t></a:r></a:p>`
  const frame = '<a:tblGrid><a:gridCol w="90"/></a:tblGrid><a:tr h="90"><a:tc><a:txBody><a:bodyPr/>'
  const table = `${frame}${words('')}</a:txBody><a:tcPr/></a:tc></a:tr>`
  const shapes = [
    shapeXml({ placeholder: 'type="title"', text: words('') }),
    shapeXml({ id: 3, text: words(' sz="2400"') + words('') }),
    `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="4" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>${'<p:xfrm><a:off x="0" y="0"/><a:ext cx="90" cy="90"/></p:xfrm><a:graphic>'}<a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"><a:tbl>${table}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`,
  ]
  const title = '<a:bodyPr/><a:lstStyle><a:lvl1pPr><a:defRPr sz="4000"/></a:lvl1pPr></a:lstStyle><a:p/>'
  const layout = { shapes: shapeXml({ placeholder: 'type="title"', spPr: place(0), text: title }) }
  const sizesOf = ({ deck }: OpenedDeck, slide: number): (number | undefined)[] =>
    deck.slides[slide]!.elements.flatMap(el => {
      const texts = el.type === 'table' ? el.rows.flat().map(cell => cell.text) : ['text' in el ? el.text : undefined]
      return texts.flatMap(body => body?.paragraphs.flatMap(({ runs }) => runs.map(run => run.fontSize)) ?? [])
    })
  const small = { op: 'setSlideSize', cx: 6_096_000, cy: 6_858_000 }
  const bundle = copySlide(await openPptx(await pptxBytes({ slides: [shapes.join('')], layout })), 0)
  const paste = { op: 'pasteSlide', afterIndex: 0, bundle }
  const { opened } = await editDeck({ slides: [shapes.join('')], layout }, small, { ...paste, mode: 'source' }, { ...paste, mode: 'deck' })
  for (const slide of [0, 1, 2]) expect(sizesOf(opened, slide)).toEqual([20, 12, 9, 9])
  // Slides that keep their look share the masters that they bring.
  const other = await editDeck({ slides: [''] }, small, ...['source', 'source'].map(mode => ({ ...paste, mode })))
  expect([1, 2].map(slide => sizesOf(other.opened, slide))).toEqual(Array(2).fill([20, 12, 9, 9]))
  expect(listMasterParts(other.opened.archive)).toHaveLength(4)
})

test('a slide whose place is no number is not pasted: it would be the first one here, and the last one in the file', async () => {
  const opened = await openPptx(await pptxBytes({ slides: [text('a'), text('b')] }))
  const ops = [{ op: 'pasteSlide', afterIndex: Number.NaN, bundle: copySlide(opened, 0), mode: 'deck' }]
  expect(runTxn(opened, { ops, isolation: 'atomic', now: new Date(0) }).applied).toBe(false)
  expect(opened.deck.slides).toHaveLength(2)
})

test('texts that no layout knows look as the presentation wants it that they come from', async () => {
  const presentation = async (defaults: string, side: string): Promise<OpenedDeck> => {
    const opened = await openPptx(await pptxBytes({ slides: [text('a') + shapeXml({ id: 3, style: FONT, text: WORD })] }))
    const path = 'ppt/presentation.xml'
    const styled = `<p:defaultTextStyle><a:lvl1pPr${side}><a:defRPr ${defaults}</a:defRPr></a:lvl1pPr></p:defaultTextStyle></p:presentation>`
    opened.archive.writeText(path, opened.archive.readText(path)!.replace('</p:presentation>', styled))
    return openPptx(await savePptx(opened))
  }
  const FONT = '<a:fontRef idx="minor"><a:srgbClr val="FF0000"/></a:fontRef>'
  const WORD = '<a:p><a:r><a:t>b</a:t></a:r></a:p>'
  const fill = (colour: string): string => `<a:solidFill><a:srgbClr val="${colour}"/></a:solidFill>`
  const bundle = copySlide(await presentation(`sz="1400" i="1">${fill('00FF00')}`, ''), 0)
  for (const [mode, expected] of [
    [
      'source',
      [
        [14, true, '#00FF00'],
        [14, false, '#FF0000'],
      ],
    ],
    [
      'deck',
      [
        [14, false, '#0000FF'],
        [14, false, '#FF0000'],
      ],
    ],
  ] as const) {
    const { opened } = await editDeck(await presentation(`sz="2000">${fill('0000FF')}`, ' algn="ctr"'), {
      op: 'pasteSlide',
      afterIndex: 0,
      bundle,
      mode,
    })
    const runs = opened.deck.slides[1]!.elements.flatMap(el => ('text' in el ? (el.text?.paragraphs[0]?.runs ?? []) : []))
    expect(runs.map(({ fontSize, italic, color }) => [fontSize, italic, color])).toEqual(expected)
    // In their boxes they stand where they stood.
    const sides = opened.deck.slides.map(({ elements }) => elements.map(el => 'text' in el && el.text?.paragraphs[0]?.align))
    expect(sides).toEqual([Array(2).fill('center'), Array(2).fill('left')])
  }
  const source = await presentation('sz="1400">', ' algn="r"')
  const items = source.deck.slides[0]!.elements.map(el => copyElementData(source, source.deck.slides[0]!, el))
  const { opened } = await editDeck(await presentation('sz="2000">', ''), { op: 'pasteElements', ...at(0), items, dx: 0, dy: 0 })
  const texts = opened.deck.slides[0]!.elements.map(el => 'text' in el && el.text?.paragraphs[0])
  expect(texts.map(one => one && [one.align, one.runs[0]?.fontSize])).toEqual([
    ...Array(2).fill([undefined, 20]),
    ...Array(2).fill(['right', 14]),
  ])
})

test('a theme reaches every slide, also those that had no background', async () => {
  const { opened, records } = await editDeck(
    { slides: ['', ''] },
    { op: 'applyTheme', name: 'New', colors: { lt1: '#ffffff', accent1: '112233' } },
  )
  expect(records[0]!.after).toEqual({ patched: 1, remapped: 0, backgrounds: 2 })
  expect(opened.deck.slides.map(({ background }) => background)).toEqual(Array(2).fill({ type: 'solid', color: '#FFFFFF' }))
  const wrong = { op: 'applyTheme', name: 'New', colors: { lt1: '#ffffff80' } }
  expect((await editDeck(opened, wrong)).refusal).toBe('op "applyTheme": colors.lt1 must be a "#RRGGBB" string.')
})
