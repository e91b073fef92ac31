import { expect, test } from 'vitest'
import { errorCode } from '../../common'
import { ZipArchive } from '../../main/files/zip'
import { dropOutdatedParts } from '../../main/office-graphics/package'
import { openPptx, savePptx, type SlideElement } from '../../main/pptx'
import { corpusFiles, readCorpusFile } from './files'

const REFUSED = new Map([
  ['encrypted.pptx', 'not-a-zip'],
  ['broken/fuzz-central-directory-1.pptx', 'damaged'],
  ['broken/fuzz-central-directory-2.pptx', 'damaged'],
  ['broken/fuzz-not-an-archive.pptx', 'not-a-zip'],
])

test.each(corpusFiles('pptx', /\.pp[ts][xm]$/))('%s comes back byte for byte, or is refused', async name => {
  const bytes = readCorpusFile('pptx', name)
  if (REFUSED.has(name)) {
    expect(errorCode(await openPptx(bytes).catch((error: unknown) => error))).toBe(REFUSED.get(name))
    return
  }
  const opened = await openPptx(bytes)
  // Every slide is put together anew from its pieces.
  for (const slide of opened.deck.slides) slide.structureDirty = true
  const before = await partsOf(bytes)
  const after = await partsOf(await savePptx(opened))
  expect([...after.keys()]).toEqual([...before.keys()])
  expect([...after].filter(([path, part]) => !part.equals(before.get(path)!)).map(([path]) => path)).toEqual([])
  // Nothing is a box with a question mark.
  const elements = opened.deck.slides.flatMap(slide => slide.elements)
  expect(elements.filter(element => element.type === 'passthrough' && !element.previewShapes && !element.previewPicture)).toEqual([])
})

test.each(corpusFiles('pptx', /^(?!encrypted|broken).*\.pp[ts][xm]$/))('%s reads the same after edits that change nothing', async name => {
  const opened = await openPptx(readCorpusFile('pptx', name))
  const before = opened.deck.slides.map(({ elements }) => elements.map(comparable))
  for (const element of opened.deck.slides.flatMap(({ elements }) => elements)) {
    Object.assign(element, { dirty: true, dirtyTransform: true, dirtySrcRect: true })
  }
  const { deck } = await openPptx(await savePptx(opened))
  expect(deck.slides.map(({ elements }) => elements.map(comparable))).toEqual(before)
})

/** Elements of each kind on all slides, also inside groups. */
const CONTENT: Record<string, { slides: number } & Partial<Record<SlideElement['type'], number>>> = {
  'animations-transitions.pptx': { slides: 28, shape: 117 },
  'charts-31.pptx': { slides: 8, chart: 31 },
  'math-and-morph.pptx': { slides: 23, text: 13, picture: 11, shape: 152, group: 27, table: 3 },
  'no-slides.pptx': { slides: 0 },
  'right-to-left-hebrew.pptx': { slides: 41, shape: 339, text: 80, picture: 3, group: 81, passthrough: 1, table: 10, chart: 6 },
  'shapes-187-presets.pptx': { slides: 187, text: 187, shape: 187 },
  'shapes-groups-nested.pptx': { slides: 2, text: 3, table: 1, group: 5, shape: 8, picture: 1, passthrough: 1 },
  'broken/malformed-pictures.pptx': { slides: 3, shape: 3, picture: 3 },
  'broken/unknown-shape-kind.pptx': { slides: 3, text: 5, shape: 1 },
}

test.each(corpusFiles('pptx', /\.pptx$/).filter(name => name in CONTENT))('%s shows everything that it holds', async name => {
  const { deck } = await openPptx(readCorpusFile('pptx', name))
  const counts: Record<string, number> = { slides: deck.slides.length }
  const count = (element: SlideElement): void => {
    counts[element.type] = (counts[element.type] ?? 0) + 1
    if (element.type === 'group') element.children.forEach(count)
  }
  deck.slides.flatMap(({ elements }) => elements).forEach(count)
  expect(counts).toEqual(CONTENT[name])
})

/** Without what differs from one reading to the next. */
function comparable(element: SlideElement): unknown {
  return JSON.parse(JSON.stringify(element, (key, value) => (['id', 'anchor', 'source'].includes(key) ? undefined : value)))
}

async function partsOf(bytes: Uint8Array): Promise<Map<string, Buffer>> {
  const zip = ZipArchive.open(bytes)
  await dropOutdatedParts(zip)
  const paths = zip.entries().flatMap(({ path, isFolder }) => (isFolder ? [] : [path]))
  return new Map(await Promise.all(paths.map(async path => [path, Buffer.from((await zip.bytes(path))!)] as const)))
}
