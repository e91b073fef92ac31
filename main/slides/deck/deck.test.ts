import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import { ROOT } from '../../../tools/prepare.mjs'
import { ZipArchive } from '../../files/zip'
import { xmlFault } from '../../office-graphics/xml'
import { HeuristicMetrics } from '../../fonts/text-metrics'
import { openPptx } from '../../pptx'
import { PackageArchive } from '../../pptx/model'
import { shownSlide, type ShownSlide } from '../../hosts/slides/channels'
import type { RenderSlide, ShapeNode } from '../render/channels'
import { Deck } from './deck'
import { makeFile } from './deck-file'
import { editDeck } from './edit-deck'
import { DeckThread } from '.'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'deck-'))))
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

const PLACE = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="4762500" cy="952500"/></a:xfrm>'
const box = (text: string): string =>
  shapeXml({ id: 2, spPr: `${PLACE}<a:prstGeom prst="rect"/>`, text: `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>` })
const withText = async (file: ZipArchive, path: string, change: (text: string) => string): Promise<void> =>
  file.set(path, change((await file.text(path))!))
const write = (text: string, slide = 's_1') => ({
  ops: [{ op: 'setText', target: { slide, el: 'e_2' }, paragraphs: [{ runs: [{ text }] }] }],
})

/** Its outline measures no text, so nothing gives up by itself. */
function endlessShape(): string {
  const arcs = '<a:arcTo wR="9" hR="7" stAng="100000" swAng="20000000"/>'.repeat(600_000)
  const path = `<a:path w="100" h="100"><a:moveTo><a:pt x="0" y="0"/></a:moveTo>${arcs}</a:path>`
  const outline = `<a:custGeom><a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l="0" t="0" r="r" b="b"/><a:pathLst>${path}</a:pathLst></a:custGeom>`
  return shapeXml({ id: 2, spPr: PLACE + outline, text: '<a:p/>' })
}

function textOf({ nodes }: RenderSlide): string {
  return (nodes as ShapeNode[]).flatMap(({ text }) => text?.lines.flatMap(({ runs }) => runs.map(({ text }) => text)) ?? []).join('')
}

function startThread(patienceMs: number): DeckThread {
  const resources = join(ROOT, 'resources')
  const fonts = { installed: { folders: [] }, folders: { hidden: [], cloudCaches: [] }, temporary: folder, resources, userData: folder }
  return new DeckThread(fonts, patienceMs)
}

const drawnBy =
  (thread: DeckThread) =>
  async (id: string): Promise<string> =>
    textOf(shownSlide((await thread.draw(id, 1280))!).slide)

test('a slide with more text than anybody can lay out or paint says so, and costs its deck nothing', async () => {
  // It gives up by itself, however slow the machine is.
  const thread = startThread(600_000)
  const drawn = drawnBy(thread)
  const long = shapeXml({ id: 2, spPr: PLACE, text: '<a:p><a:r><a:t>a b</a:t></a:r></a:p>'.repeat(200_000) })
  try {
    await thread.open(1, await pptxBytes({ slides: [box('One'), long] }))
    await thread.call('edit', write('Typed'))
    expect(await drawn('s_2')).toBe('This slide is too large to be shown.')
    expect([await thread.call('undo'), await drawn('s_1')]).toEqual([true, 'One'])
  } finally {
    thread.close()
  }
})

test('what sets a deck as it is already makes no step, and leaves it saved', async () => {
  const deck = await openedAsKept(await pptxBytes({ slides: [box('One')] }))
  const edit = (op: object): [number, boolean] => {
    const { applied } = editDeck(deck, { ops: [{ op: 'setHidden', target: { slide: 0 }, ...op }] }, new HeuristicMetrics())
    return [deck.state, applied]
  }
  expect([edit({ hidden: false }), edit({ hidden: true }), edit({ hidden: true })]).toEqual([
    [0, true],
    [1, true],
    [1, true],
  ])
  expect([deck.undo(), deck.describe().canUndo]).toEqual([true, false])
})

test('shapes cost no more in a group than outside of one, however many there are', async () => {
  const mark = '<a:ext uri="x"><a16:creationId id="{00000000-0000-4000-8000-000000000000}"/></a:ext>'
  const shapes = Array.from({ length: 4_000 }, (_, at) =>
    shapeXml({ id: at + 3, spPr: `${PLACE}<a:prstGeom prst="rect"/>`, text: '<a:p/>' }).replace(
      /(<p:cNvPr [^>]*)\/>/,
      `$1><a:extLst>${mark}</a:extLst></p:cNvPr>`,
    ),
  ).join('')
  const group = `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="2" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${shapes}</p:grpSp>`
  const deck = await openedAsKept(await pptxBytes({ slides: [shapes, shapes, group] }))
  const costOf = (id: string): number => {
    const before = process.cpuUsage()
    expect(deck.draw(id, 1280, new HeuristicMetrics())!.drawing.length).toBeGreaterThan(1_000_000)
    const { user, system } = process.cpuUsage(before)
    return user + system
  }
  costOf('s_1')
  const outside = costOf('s_2')
  expect(costOf('s_3') / outside).toBeLessThan(5)
})

test('a slide that holds its thread up costs neither unsaved work nor what waits behind it', async () => {
  const thread = startThread(4_000)
  const drawn = drawnBy(thread)
  try {
    await thread.open(1, await pptxBytes({ slides: [box('One'), endlessShape(), box('Three')] }))
    await thread.call('edit', write('Typed'))
    const [frame, late, last] = await Promise.all([drawn('s_2'), thread.call('edit', write('Behind it', 's_3')), drawn('s_3')])
    expect([frame, late.applied, last]).toEqual(['This slide is too large to be shown.', true, 'Behind it'])
    expect(await drawn('s_1')).toBe('Typed')
    const { deck } = await openPptx((await thread.makeFile()).bytes)
    expect(deck.slides.map(({ originalXml }) => /<a:t>(.*?)<\/a:t>/.exec(originalXml)?.[1])).toEqual(['Typed', undefined, 'Behind it'])
  } finally {
    thread.close()
  }
})

const SECOND_SLIDE = 'ppt/slides/slide2.xml'

const openedAsKept = (source: Uint8Array): Promise<Deck> =>
  Deck.open({ id: 1, source, parts: new Map(), state: 0, lastState: 0, version: 1, tooLarge: [] }, () => undefined)

test('a page that knows an earlier version of a slide gets only what looks otherwise, and shows the same as one that knows none', async () => {
  const metrics = new HeuristicMetrics()
  const shapes = [2, 3, 4].map(id => box('Word').replace('id="2"', `id="${id}"`)).join('')
  const deck = await openedAsKept(await pptxBytes({ slides: [shapes] }))
  const target = { slide: 's_1', el: 'e_2' }
  let known: ShownSlide | undefined
  const next = (): number => {
    const sent = deck.draw('s_1', 1280, metrics, known?.version)!
    known = shownSlide(sent, known)
    expect(known).toEqual(shownSlide(deck.draw('s_1', 1280, metrics)!))
    return sent.drawing.length
  }
  const whole = next()
  for (const change of [
    () => editDeck(deck, write('Other'), metrics),
    () => deck.undo(),
    () => editDeck(deck, { ops: [{ op: 'deleteElement', target }] }, metrics),
    () => deck.undo(),
    // Two changes come as one.
    () => [editDeck(deck, write('One'), metrics), deck.draw('s_1', 1280, metrics), editDeck(deck, write('Two'), metrics)],
  ]) {
    const { version } = known!
    change()
    expect([next() < whole / 2, known!.version > version]).toEqual([true, true])
  }
})

test('a layout shows where the number of a slide will be, whatever number it remembers', async () => {
  const number = shapeXml({ text: '<a:p><a:fld id="{0}" type="slidenum"><a:t>1003</a:t></a:fld></a:p>' })
  const deck = await openedAsKept(await pptxBytes({ slides: [''], layout: { shapes: number } }))
  expect(textOf(shownSlide(deck.draw('ppt/slideLayouts/slideLayout1.xml', 1280, new HeuristicMetrics())!).slide)).toEqual('‹#›')
})

test('a text of a diagram that is too long for its shape gets smaller', async () => {
  const uri = 'http://schemas.openxmlformats.org/drawingml/2006/diagram'
  const xfrm = '<a:off x="0" y="0"/><a:ext cx="900000" cy="600000"/>'
  const frame =
    `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="2" name=""/></p:nvGraphicFramePr><p:xfrm>${xfrm}</p:xfrm><a:graphic>` +
    `<a:graphicData uri="${uri}"><dgm:relIds xmlns:dgm="${uri}" r:dm="rId2"/></a:graphicData></a:graphic></p:graphicFrame>`
  const rels = ['diagramData', 'diagramDrawing'].map((kind, at) => ({ kind, target: `../diagrams/part${at}.xml` }))
  const text = '<dsp:txBody><a:bodyPr/><a:p><a:r><a:rPr sz="1800"/><a:t>One</a:t></a:r></a:p></dsp:txBody>'
  const parts = {
    'ppt/diagrams/part0.xml': '<dgm:dataModel xmlns:dgm="d"><dsp:dataModelExt xmlns:dsp="d" relId="rId3"/></dgm:dataModel>',
    'ppt/diagrams/part1.xml': `<dsp:drawing xmlns:dsp="d" xmlns:a="a"><dsp:spTree><dsp:sp modelId="s"><dsp:spPr><a:xfrm>${xfrm}</a:xfrm></dsp:spPr>${text}</dsp:sp></dsp:spTree></dsp:drawing>`,
  }
  const deck = await openedAsKept(await pptxBytes({ slides: [{ shapes: frame, rels }], parts }))
  const write = (words: string) => ({
    ops: [
      {
        op: 'setText',
        target: { slide: 's_1', el: 'e_2-s' },
        group: 'e_2',
        paragraphs: [{ srcPara: 0, runs: [{ srcRun: 0, text: words }] }],
      },
    ],
  })
  const scaleAfter = (words: string): string | undefined => {
    expect(editDeck(deck, write(words), new HeuristicMetrics()).applied).toBe(true)
    return /fontScale="(\d+)"/.exec(deck.opened.archive.readText('ppt/diagrams/part1.xml')!)?.[1]
  }
  expect([scaleAfter('Two'), Number(scaleAfter('Many more words than there is room for')) < 100_000]).toEqual([undefined, true])
  expect(scaleAfter('One')).toBeUndefined()
})

test('a file that lacks a slide of the deck is not sound', async () => {
  const deck = await openedAsKept(await pptxBytes({ slides: [box('One')] }))
  vi.spyOn(PackageArchive.prototype, 'write').mockResolvedValueOnce(await pptxBytes({ slides: [] }))
  expect(await makeFile(deck)).toMatchObject({ flaw: { code: 'incomplete' } })
})

test.each([
  ['is missing', async (file: ZipArchive) => file.remove(SECOND_SLIDE)],
  [
    'cannot be found',
    async (file: ZipArchive) =>
      withText(file, 'ppt/_rels/presentation.xml.rels', xml => xml.replace(/<Relationship [^>]*slide2[^>]*>/, '')),
  ],
  ['holds nothing', async (file: ZipArchive) => file.set(SECOND_SLIDE, '<p:sld/>')],
  ['is a layout', async (file: ZipArchive) => file.set(SECOND_SLIDE, (await file.text('ppt/slideLayouts/slideLayout1.xml'))!)],
])('a deck of which a slide %s tells that it has lost slides, and is saved as one of the others alone', async (_, damage) => {
  const file = ZipArchive.open(await pptxBytes({ slides: [box('One'), box('Two'), box('Three')] }))
  await damage(file)
  const deck = await openedAsKept(await file.write())
  expect(deck.describe()).toMatchObject({ lacksSlides: true, slides: [{ id: 's_1' }, { id: 's_3' }] })
  const saved = await openedAsKept((await makeFile(deck)).bytes)
  expect(saved.describe().lacksSlides).toBe(undefined)
  expect(saved.opened.archive.readPresentation().slidePaths).toEqual(['ppt/slides/slide1.xml', 'ppt/slides/slide3.xml'])
})

test('a slide that has lost some tags is told, and saved so that other programs read it', async () => {
  const file = ZipArchive.open(await pptxBytes({ slides: [box('One & more'), box('Two')] }))
  await withText(file, SECOND_SLIDE, xml => xml.replace('</a:t>', ''))
  const deck = await openedAsKept(await file.write())
  expect(deck.describe()).toMatchObject({ lacksContent: true, slides: [{ id: 's_1' }, { id: 's_2' }] })
  const saved = ZipArchive.open((await makeFile(deck)).bytes)
  for (const { path } of saved.entries().filter(entry => entry.path.endsWith('.xml')))
    expect(xmlFault((await saved.text(path))!), path).toBe(undefined)
})

test('a damaged picture costs nobody the deck, and is saved as far as it is there', async () => {
  const bytes = await pptxBytes({ slides: [box('One')], parts: { 'ppt/media/image1.png': 'a picture' } })
  const picture = ZipArchive.open(bytes)
    .entries()
    .find(({ path }) => path.endsWith('.png'))!
  ;(picture.packed as Uint8Array).set([0])
  const deck = await openedAsKept(bytes)
  expect(deck.describe()).toMatchObject({ lacksMedia: true, slides: [{ id: 's_1' }] })
  const made = await makeFile(deck)
  expect(made.flaw).toBe(undefined)
  const saved = await openedAsKept(made.bytes)
  expect(saved.describe().lacksMedia).toBe(undefined)
  expect(saved.opened.archive.readText('ppt/media/image1.png')).toBe('\0 picture')
})
