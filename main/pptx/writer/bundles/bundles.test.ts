/*
 * Takes slides and single parts from one package to another and checks what arrives. Most of the
 * tests build small decks in memory, copy a slide into a bundle, and then either paste it or only
 * ask which layout it would get. Pasted decks are also saved and searched for problems, so a
 * broken package fails even where a test looks at something else. The last two tests leave slides
 * aside and move parts as the clipboard for elements does.
 */
import { expect, test } from 'vitest'
import { deckProblems } from '../../../../test/fakes/deck-problems'
import { pptxBytes, shapeXml, type TestDeck } from '../../../../test/fakes/pptx'
import type { OpenedDeck, PackageArchive } from '../../model'
import { openPptx, reparseDeck } from '../../reader'
import { addSlideComment } from '../comments'
import { addPicture } from '../new-elements/pictures'
import { setSlideNotes } from '../notes'
import { nextSlidePath, registerSlide } from '../presentation'
import { commitSaved, savePptx } from '../save-pptx'
import { addChart } from '../charts/charts'
import { collectPart, importClipboardParts, type PartBundle } from './part-bundles'
import { chooseLayout, copySlide, importSourceLayout, materializeSlideBundle, type SlideBundle } from './slide-bundles'

const LAYOUT = 'ppt/slideLayouts/slideLayout1.xml'
const OFFSET = { x: 0, y: 0, cx: 100, cy: 100 }

const deckOf = async (deck: TestDeck): Promise<OpenedDeck> => openPptx(await pptxBytes(deck))

/** As plain data, which is what a clipboard keeps. */
const copyOf = (opened: OpenedDeck): SlideBundle => JSON.parse(JSON.stringify(copySlide(opened, 0)))

/**
 * The new slide is registered behind the first one, so tests find it at index 1, whatever number
 * its file has. The part has to be written before it is registered, and the deck parsed again
 * before its slides show the new one.
 */
async function paste(opened: OpenedDeck, bundle: SlideBundle, layoutPath: string | null): Promise<OpenedDeck> {
  const path = nextSlidePath(opened.archive)
  materializeSlideBundle(opened.archive, bundle, path, layoutPath!)
  registerSlide(opened.archive, path, opened.deck.slides[0]!.path)
  const pasted = reparseDeck(opened)
  expect(await deckProblems(await savePptx(pasted))).toEqual([])
  return pasted
}

test('a slide takes along what it shows, and leaves notes and comments behind', async () => {
  // `rId2` has to be the id that the link to the second slide gets in the test deck.
  const link = '<a:p><a:r><a:rPr><a:hlinkClick r:id="rId2" action="x"/></a:rPr><a:t>on</a:t></a:r></a:p>'
  const source = await deckOf({
    slides: [{ shapes: shapeXml({ text: link }), rels: [{ kind: 'slide', target: 'slide2.xml' }] }, ''],
  })
  addPicture(source, source.deck.slides[0]!, { bytes: new Uint8Array([1]), ext: 'png', offset: OFFSET })
  addChart(source, 0, { kind: 'bar', categories: ['a'], series: [{ name: 's', values: [1] }], offset: OFFSET })
  setSlideNotes(source, 0, 'note')
  addSlideComment(source, 0, { author: 'Ana', text: 'c', at: new Date(0) })
  // The bundle does hold the words of the notes and the comment, but materializeSlideBundle writes
  // neither, which the search for their paths below relies on.
  const bundle = copyOf(source)

  // With three slides there, the pasted one becomes `slide4.xml`. This deck has a `slide2.xml`
  // too, but the link is still dropped, because the bundle carries the id of another package.
  const other = await paste(await deckOf({ slides: ['', '', ''] }), bundle, 'ppt/slideLayouts/slideLayout1.xml')
  const types = other.deck.slides.map(({ elements }) => elements.map(({ type }) => type))
  expect(types).toEqual([[], ['text', 'picture', 'chart'], [], []])
  expect(other.archive.readText('ppt/slides/slide4.xml')).not.toContain('hlinkClick')
  expect([...other.archive.entries.keys()].filter(path => /notes|comment/i.test(path))).toEqual([])

  // At home the link still has its slide, and the picture gets the lowest free number.
  commitSaved(source)
  const home = await paste(source, bundle, 'ppt/slideLayouts/slideLayout1.xml')
  expect(home.archive.readText('ppt/slides/slide3.xml')).toContain('hlinkClick')
  expect(home.deck.slides[1]!.elements[1]).toMatchObject({ mediaRef: 'ppt/media/image2.png' })
})

test('a slide keeps the look that it had, which comes along only once', async () => {
  // The background makes this layout differ from the one in the target, so it cannot be taken for
  // the same and has to be brought along.
  const source = await deckOf({ slides: [''], layout: { background: '<p:bg><p:bgRef idx="1"/></p:bg>' } })
  const ids = '<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst>'
  const master = 'ppt/slideMasters/slideMaster1.xml'
  // Puts a list of layout ids behind the colour map, so that importing the master has ids to
  // renumber.
  const withIds = ({ archive }: OpenedDeck): void =>
    archive.writeText(master, archive.readText(master)!.replace(/(<p:clrMap [^>]*>)/, `$1${ids}`))
  withIds(source)
  const bundle = copyOf(source)
  expect(importSourceLayout(source.archive, bundle)).toBe('ppt/slideLayouts/slideLayout1.xml')

  const target = await deckOf({ slides: [''] })
  withIds(target)
  const layout = importSourceLayout(target.archive, bundle)
  expect(layout).toBe('ppt/slideLayouts/slideLayout2.xml')
  // The first import gave the master's layouts new ids. The second one still recognises it,
  // because ids are set to 0 on both sides before masters are compared.
  expect(importSourceLayout(target.archive, bundle)).toBe(layout)
  const pasted = await paste(target, bundle, layout)
  expect(pasted.deck.slides[1]).toMatchObject({ layoutPath: layout, masterPath: 'ppt/slideMasters/slideMaster2.xml' })
})

test('a slide stays with its master where several have layouts of one name', async () => {
  const named = async (deck: TestDeck): Promise<OpenedDeck> => {
    const result = await deckOf({ slides: [''], ...deck })
    const path = 'ppt/slideLayouts/slideLayout1.xml'
    // Both decks get a layout of this name, so the name alone cannot decide between them.
    result.archive.writeText(path, result.archive.readText(path)!.replace('<p:cSld', '<p:cSld name="Two"'))
    return result
  }
  const opened = await named({})
  const foreign = copyOf(await named({ layout: { background: '<p:bg><p:bgRef idx="1"/></p:bg>' } }))
  const second = importSourceLayout(opened.archive, foreign)!
  const { archive, deck } = await paste(opened, foreign, second)
  const [first, pasted] = deck.slides
  // Index 1 is the pasted slide, whose layout belongs to the second master, while the neighbour
  // passed below follows the first.
  const own = copySlide({ archive, deck }, 1)!
  expect(chooseLayout(archive, own, first!.path)).toBe(second)
  // Also in a copy of the file, and one from elsewhere goes to the master of its neighbour.
  expect(chooseLayout(archive, { ...own, deckId: 'copy' }, first!.path)).toBe(second)
  // Without the chain only the name is left to go by. It fits both layouts, so the master of the
  // neighbour decides: the first slide leads to layout 1, the pasted one to the second.
  const { chain: _, ...other } = foreign
  const chosen = [first, pasted].map(slide => chooseLayout(archive, other, slide!.path))
  expect(chosen).toEqual(['ppt/slideLayouts/slideLayout1.xml', second])
})

test('a slide without its own layout takes that of its name, of its neighbour, or any', async () => {
  const { archive } = await deckOf({
    slides: [''],
    parts: { 'ppt/slideLayouts/slideLayout2.xml': '<p:sldLayout><p:cSld name="B"/></p:sldLayout>' },
  })
  const choose = (layoutName?: string, neighbour?: string): string | null =>
    chooseLayout(archive, { ...(layoutName && { layoutName }) } as SlideBundle, neighbour)
  // "B" is the name of layout 2. "C" is unknown, so the neighbour's layout 1 is taken, and with
  // neither name nor neighbour the first in the package is.
  expect([choose('B'), choose('C', 'ppt/slides/slide1.xml'), choose()]).toEqual(
    [2, 1, 1].map(number => `ppt/slideLayouts/slideLayout${number}.xml`),
  )
  // In another language it has another name.
  const typed = (number: number, type: string): void => {
    const path = `ppt/slideLayouts/slideLayout${number}.xml`
    archive.writeText(path, archive.readText(path)!.replace('<p:sldLayout', `<p:sldLayout type="${type}"`))
  }
  typed(2, 'obj')
  const source = (await deckOf({ slides: [''] })).archive
  const layout = source.readText('ppt/slideLayouts/slideLayout1.xml')!
  const from = (type: string): string | null => {
    // Starts from the untouched text each time, so the type of an earlier call does not stay in
    // it.
    source.writeText('ppt/slideLayouts/slideLayout1.xml', layout.replace('<p:sldLayout', `<p:sldLayout type="${type}"`))
    const chain: PartBundle = { parts: {}, contentTypes: {} }
    collectPart(source, 'ppt/slideLayouts/slideLayout1.xml', chain)
    const paths = { layoutPath: 'ppt/slideLayouts/slideLayout1.xml', masterPath: 'ppt/slideMasters/slideMaster1.xml' }
    return chooseLayout(archive, { layoutName: 'C', chain: { ...chain, ...paths } } as SlideBundle, 'ppt/slides/slide1.xml')
  }
  // "C" names no layout here, so the type has its turn: "obj" finds layout 2, while "cust" counts
  // as no type and ends at layout 1.
  expect([from('obj'), from('cust')]).toEqual([2, 1].map(number => `ppt/slideLayouts/slideLayout${number}.xml`))
})

test('a slide whose layout tells neither a known name nor a kind takes one with the same places', async () => {
  // An empty kind writes a placeholder without a type, which counts as "obj".
  const layoutWith = (name: string, kinds: string[]): string =>
    `<p:sldLayout><p:cSld name="${name}">${kinds.map(kind => `<p:ph${kind && ` type="${kind}"`}/>`).join('')}</p:cSld></p:sldLayout>`
  const second = 'ppt/slideLayouts/slideLayout2.xml'
  const { archive } = await deckOf({ slides: [''], parts: { [second]: layoutWith('B', ['title', '', 'sldNum']) } })
  const from = (...kinds: string[]): string | null => {
    // Parts of a bundle are base64. This bare master equals none in the package, so the search for
    // an identical layout finds nothing and the places get to decide.
    const parts = { layout: btoa(layoutWith('C', kinds)), master: btoa('<p:sldMaster/>') }
    const chain = { parts, contentTypes: {}, layoutPath: 'layout', masterPath: 'master' }
    return chooseLayout(archive, { layoutName: 'C', chain } as unknown as SlideBundle, 'ppt/slides/slide1.xml')
  }
  // Layout 2 comes down to "obj title", as slide numbers do not count. Title and body give the
  // same, since a body counts as "obj". A picture more makes "obj pic title", which fits nothing,
  // and a date alone leaves no places to compare; both fall back to the neighbour's layout.
  expect([from('title', 'body'), from('title', 'body', 'pic'), from('dt')]).toEqual([second, LAYOUT, LAYOUT])
})

test('an embedded object is called what it is where its extension stands for macros', async () => {
  const types = '[Content_Types].xml'
  const packageWith = async (bin: string): Promise<PackageArchive> => {
    const { archive } = await deckOf({ slides: [''] })
    archive.writeText(types, archive.readText(types)!.replace('<Default ', `<Default Extension="bin" ContentType="${bin}"/><Default `))
    return archive
  }
  const source = await packageWith('object')
  source.entries.set('ppt/embeddings/oleObject1.bin', new Uint8Array([1]))
  const bundle: PartBundle = { parts: {}, contentTypes: {} }
  // The part has no type of its own, so the bundle keeps "object" under the extension "bin" and
  // not under the path.
  collectPart(source, 'ppt/embeddings/oleObject1.bin', bundle)
  const target = await packageWith('macros')
  importClipboardParts(target, bundle)
  // The target's own default for "bin" stays as it is, so the part needs an entry by name to
  // remain an object.
  expect(target.readText(types)).toContain('<Override PartName="/ppt/embeddings/oleObject1.bin" ContentType="object"/>')
})

test('the clipboard writes a part again only where another one has its name', async () => {
  const deckWith = async (byte: number): Promise<OpenedDeck> => {
    const opened = await deckOf({ slides: [''] })
    addPicture(opened, opened.deck.slides[0]!, { bytes: new Uint8Array([byte]), ext: 'png', offset: OFFSET })
    return opened
  }
  const bundle: PartBundle = { parts: {}, contentTypes: {} }
  collectPart((await deckWith(1)).archive, 'ppt/media/image1.png', bundle)
  // With the same byte the part is found under its path and used again. With another byte
  // `image1.png` is taken by a different picture, so the copy goes to `image2.png`.
  for (const [byte, path] of [
    [1, 'ppt/media/image1.png'],
    [2, 'ppt/media/image2.png'],
  ] as const) {
    const { archive } = await deckWith(byte)
    expect(importClipboardParts(archive, bundle).get('ppt/media/image1.png')).toBe(path)
    // Reading the bytes back proves that the answered path holds the picture from the bundle, not
    // the one that was there.
    expect(archive.readBytes(path)).toEqual(new Uint8Array([1]))
  }
})
