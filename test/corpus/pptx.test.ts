import { expect, test } from 'vitest'
import { errorCode } from '../../common'
import { ZipArchive } from '../../main/files/zip'
import { openPptx, savePptx } from '../../main/pptx'
import { corpusFiles, readCorpusFile } from './files'

/** Everything else opens. */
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
})

async function partsOf(bytes: Uint8Array): Promise<Map<string, Buffer>> {
  const zip = ZipArchive.open(bytes)
  const paths = zip.entries().flatMap(({ path, isFolder }) => (isFolder ? [] : [path]))
  return new Map(await Promise.all(paths.map(async path => [path, Buffer.from((await zip.bytes(path))!)] as const)))
}
