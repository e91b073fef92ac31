import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fakeCollection, fakeFont, type FakeFace } from '../../../test/fakes/font'
import { startFakeServer, type FakeServer } from '../../../test/fakes/http-server'
import { SlideFonts } from '../registry'
import { SystemFonts } from '../system'
import { FontStore, familiesOf, fetchVerified, normalizeFontCdnBaseUrl, type FontCatalogEntry } from '.'

const FONTS = { 'Foo-regular.ttf': fakeFont({ family: 'Foo' }), 'Foo-bold.ttf': fakeFont({ family: 'Foo', subfamily: 'Bold' }) }
const CATALOG: readonly FontCatalogEntry[] = [
  {
    family: 'Foo',
    script: 'latin',
    files: Object.entries(FONTS).map(([file, bytes]) => ({
      style: file.includes('bold') ? 'bold' : 'regular',
      file,
      sha256: createHash('sha256').update(bytes).digest('hex'),
      bytes: bytes.length,
    })),
  },
  { family: 'Bar', script: 'ja', files: [] },
]

let folder: string
let server: FakeServer
/** What the server does for a file; without an entry it sends the file. */
let answers: Record<string, (response: ServerResponse, bytes: Buffer) => unknown>

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'fonts-'))
  answers = {}
  server = await startFakeServer(({ path }, response) => {
    const name = path.replace('/fonts/', '') as keyof typeof FONTS
    const answer = answers[name] ?? ((_, bytes) => response.end(bytes))
    return answer(response, FONTS[name])
  })
})

afterEach(async () => {
  await server.close()
  rmSync(folder, { recursive: true })
})

function openStore(baseUrl: string | undefined = `${server.url}/fonts`): { fonts: SlideFonts; store: FontStore } {
  const fonts = new SlideFonts({
    installed: new SystemFonts({ folders: [join(folder, 'system')] }),
    folders: { hidden: [], cloudCaches: [] },
    temporary: folder,
    resources: folder,
    userData: folder,
  })
  return { fonts, store: new FontStore(fonts, { baseUrl: () => baseUrl, catalog: CATALOG }) }
}

test('a family is fetched once for all who ask, and is there after a reset', async () => {
  const { fonts, store } = openStore()
  const item = async () => (await store.listFontCatalog())[0]
  expect(await item()).toEqual({ family: 'Foo', script: 'latin', installed: false, downloading: false })
  const downloads = [store.downloadFontFamily('Foo'), store.downloadFontFamily('Foo')]
  expect(await item()).toMatchObject({ downloading: true })
  await Promise.all(downloads)
  expect(server.requests.map(({ path }) => path)).toEqual(['/fonts/Foo-regular.ttf', '/fonts/Foo-bold.ttf'])
  fonts.resetFontMetrics()
  expect(await item()).toEqual({ family: 'Foo', script: 'latin', installed: true, downloading: false })
})

test('what is not the catalog\u2019s file is refused; a later download fetches only what is missing', async () => {
  const { store } = openStore()
  for (const [message, answer] of [
    ['download failed: checksum mismatch', (response, bytes) => response.end(bytes.toReversed())],
    ['download failed: checksum mismatch', (response, bytes) => response.end(Buffer.concat([bytes, Buffer.alloc(9_000_000)]))],
    ['download failed: HTTP 404', response => response.writeHead(404).end()],
    [
      'terminated',
      (response, bytes) =>
        response.writeHead(200, { 'Content-Length': bytes.length }).write(bytes.subarray(0, 99), () => response.destroy()),
    ],
  ] satisfies [string, (typeof answers)[string]][]) {
    answers['Foo-bold.ttf'] = answer
    await expect(store.downloadFontFamily('Foo')).rejects.toThrow(message)
    expect(readdirSync(join(folder, 'fonts'))).toEqual(['Foo-regular.ttf'])
  }
  // The rest of an interrupted write of an earlier program.
  writeFileSync(join(folder, 'fonts/Foo-bold.ttf'), FONTS['Foo-bold.ttf'].subarray(0, 50))
  answers = {}
  await store.downloadFontFamily('Foo')
  expect(server.requests.filter(({ path }) => path.includes('regular'))).toHaveLength(1)
  expect(readdirSync(join(folder, 'fonts')).toSorted()).toEqual(['Foo-bold.ttf', 'Foo-regular.ttf'])
})

test('a server that falls silent is given up', async () => {
  answers['Foo-bold.ttf'] = (response, bytes) => response.write(bytes.subarray(0, 99))
  const url = `${server.url}/fonts/Foo-bold.ttf`
  await expect(fetchVerified(url, CATALOG[0]!.files[1]!, 50)).rejects.toThrow('the server does not answer')
})

test('without an address that may be used nothing is offered', async () => {
  const { store } = openStore('')
  const unavailable = new FontStore(openStore().fonts, { baseUrl: () => undefined, catalog: CATALOG })
  await expect(store.downloadFontFamily('foo')).rejects.toThrow('not in catalog: foo')
  await expect(unavailable.downloadFontFamily('Foo')).rejects.toThrow('font downloads are unavailable')
  expect([await unavailable.listFontCatalog(), await unavailable.missingCatalogFonts(async () => ['Foo'])]).toEqual([[], []])
  for (const [address, used] of [
    [' https://fonts.example:443/a//', 'https://fonts.example/a'],
    ['https://fonts.example', 'https://fonts.example'],
    ['http://fonts.example', undefined],
    ['https://me:secret@fonts.example', undefined],
    ['https://fonts.example/?a', undefined],
    ['https://fonts.example/#a', undefined],
    ['fonts.example', undefined],
    [7, undefined],
  ] as const) {
    expect(normalizeFontCdnBaseUrl(address), String(address)).toBe(used)
  }
})

test('font files of the user keep apart by family and by the style that their faces have', async () => {
  const picked = join(folder, 'picked')
  mkdirSync(picked)
  const face = (family: string, subfamily: string): FakeFace => ({ family, subfamily })
  const files: Record<string, Buffer> = {
    'arial.ttf': fakeFont(face('Arial', 'Regular')),
    'arialbd.ttf': fakeFont(face('Arial', 'Bold')),
    'arialbi.dat': fakeFont(face('Arial', 'Bold Italic')),
    'Boldonse.otf': fakeFont(face('Boldonse', 'Regular')),
    'Corporate1.otf': fakeFont(face('Corporate', 'Light Italic')),
    'Corporate2.otf': fakeFont(face('Corporate', 'Demi Italic')),
    'Some-Oblique.TTF': fakeFont(face('../So:me', '')),
    'two.TTC': fakeCollection([face('One', 'Bold'), face('Two', 'Bold')]),
    'web.woff': Buffer.from('wOFF'),
    'text.ttf': Buffer.from('no font'),
  }
  for (const [name, bytes] of Object.entries(files)) writeFileSync(join(picked, name), bytes)
  const paths = [...Object.keys(files), 'missing.ttf', 'arial.ttf'].map(name => join(picked, name))
  const { fonts, store } = openStore()
  expect(await store.installLocalFontFiles(paths)).toEqual(['Arial', 'Boldonse', 'Corporate', '../So:me', 'One', 'Two'])
  expect(store.listAddedFamilies()).toEqual(['../So:me', 'Arial', 'Boldonse', 'Corporate', 'One', 'Two'])
  expect(readdirSync(fonts.store).toSorted()).toEqual([
    'Arial-Bold.ttf',
    'Arial-BoldItalic.ttf',
    'Arial.ttf',
    'Boldonse.otf',
    'Corporate-DemiItalic.otf',
    'Corporate-LightItalic.otf',
    'One-Bold.ttc',
    'Some-Italic.ttf',
  ])
})

test('a presentation tells which families of the catalog it needs, wherever its texts are', async () => {
  const text = (fontFamily?: string) => ({ paragraphs: [{ runs: [{ fontFamily }] }] })
  const elements = [
    null,
    { text: text('Elsewhere') },
    { text: text() },
    { children: [{ children: [{ text: text('Foo') }] }] },
    { rows: [[{}, { text: text('Bar') }]] },
  ]
  const used = [...familiesOf({ deck: { slides: [{}, { elements }] } })]
  expect(await openStore().store.missingCatalogFonts(async () => used)).toEqual(['Bar', 'Foo'])
})
