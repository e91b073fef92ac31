import { expect, test } from 'vitest'
import { ZipArchive, ZipError, type ZipErrorCode } from '.'

const LONG = 'a line that repeats\n'.repeat(1_000)
const DATE = new Date(2026, 1, 3, 4, 5, 6)

async function sample(): Promise<Uint8Array> {
  const archive = new ZipArchive()
  archive.set('10', LONG, DATE)
  archive.set('folder/', '')
  archive.set('2', 'short')
  archive.set('Ärger.xml', '')
  return archive.write()
}

test('an archive keeps order, names, dates and content; replaced entries keep their place', async () => {
  const archive = ZipArchive.open(await sample())
  archive.set('10', `${LONG}!`)
  archive.remove('2')
  archive.set('new', new Uint8Array([1, 2]))
  const again = ZipArchive.open(await archive.write())
  expect(again.entries().map(entry => [entry.path, entry.isFolder, entry.size])).toEqual([
    ['10', false, LONG.length + 1],
    ['folder/', true, 0],
    ['Ärger.xml', false, 0],
    ['new', false, 2],
  ])
  expect(again.entries()[0]!.date).toEqual(DATE)
  expect(await again.text('10')).toBe(`${LONG}!`)
  expect(await again.text('2')).toBeUndefined()
})

test('parts in two-byte letters are read, and say that they are written like all others', async () => {
  const xml = (encoding: string): string => `<?xml version="1.0" encoding="${encoding}"?><a>é</a>`
  const little = Buffer.from(xml('UTF-16'), 'utf16le')
  for (const bytes of [Buffer.concat([Buffer.from([0xff, 0xfe]), little]), little, Buffer.from(little).swap16()]) {
    const archive = new ZipArchive()
    archive.set('a.xml', bytes)
    expect(await archive.text('a.xml')).toBe(xml('UTF-8'))
  }
})

test('large contents, which are packed in pieces, come out whole', async () => {
  const numbers = Array.from({ length: 450_000 }, (_, at) => `${(at * 7919) % 100_003}`).join(' ')
  const archive = new ZipArchive()
  archive.set('sheet', numbers)
  expect((await ZipArchive.open(await archive.write(1)).text('sheet')) === numbers).toBe(true)
})

test('of a damaged entry stays what was left of it', async () => {
  const numbers = Array.from({ length: 20_000 }, (_, at) => `${(at * 7919) % 100_003}`).join(' ')
  const archive = new ZipArchive()
  archive.set('packed', numbers)
  archive.setStored('stored', new TextEncoder().encode(numbers))
  archive.set('sound', numbers)
  const bytes = await archive.write()
  const damaged = ZipArchive.open(bytes)
  const [packed, stored] = damaged.entries().map(entry => entry.packed as Uint8Array)
  packed!.fill(0xff, packed!.length / 2)
  stored!.fill(0, 1_000, 1_010)
  for (const path of ['packed', 'stored', 'sound']) await damaged.mend(path)
  const saved = ZipArchive.open(await damaged.write())
  expect(damaged.mended).toEqual(new Set(['packed', 'stored']))
  const left = (await saved.text('packed'))!
  expect([numbers.startsWith(left.slice(0, numbers.length / 3)), left.length > numbers.length / 3]).toEqual([true, true])
  expect(await saved.text('stored')).toBe(numbers.slice(0, 1_000) + '\0'.repeat(10) + numbers.slice(1_010))
  expect(await saved.text('sound')).toBe(numbers)
})

test('an entry is searched without being unpacked as a whole', async () => {
  const archive = new ZipArchive()
  archive.set('long', `${'a'.repeat(200_000)}needle${'b'.repeat(200_000)}`)
  archive.set('short', 'needle')
  const stored = ZipArchive.open(await archive.write())
  for (const zip of [archive, stored]) {
    expect(await zip.includes('long', 'needle')).toBe(true)
    expect(await zip.includes('long', `${'a'.repeat(70_000)}needle${'b'.repeat(70_000)}`)).toBe(true)
    expect(await zip.includes('long', 'needles')).toBe(false)
    expect(await zip.includes('short', 'needle')).toBe(true)
  }
})

test('written again without a change, an archive is the same to the byte', async () => {
  const bytes = await sample()
  expect(await ZipArchive.open(bytes).write(9)).toEqual(bytes)
})

test('folders in names are parted by slashes, whatever program wrote them', async () => {
  const archive = new ZipArchive()
  archive.set('xl\\workbook.xml', 'text')
  const again = ZipArchive.open(await archive.write())
  expect(await again.text('xl/workbook.xml')).toBe('text')
})

test('damaged and lying archives end in a coded error', async () => {
  const bytes = await sample()
  const directory = new DataView(bytes.buffer).getUint32(bytes.length - 6, true)
  const changed = (at: number, ...values: number[]): Uint8Array => {
    const copy = bytes.slice()
    copy.set(values, at)
    return copy
  }
  const cases: [ZipErrorCode, Uint8Array][] = [
    ['not-a-zip', new Uint8Array(10)],
    ['not-a-zip', bytes.subarray(0, 100)],
    ['damaged', changed(directory + 24, 10, 0, 0, 0)], // declares 10 bytes
    ['damaged', changed(directory + 20, 255, 255, 255, 0)], // reaches past the end
    ['damaged', changed(directory + 46 + 2 + 42, 255)],
    ['damaged', changed(60, 0, 0, 0)],
    ['encrypted', changed(directory + 8, 1)],
    ['unsupported', changed(directory + 10, 12)],
    ['damaged', changed(bytes.length - 12, 99)],
  ]
  for (const [code, damaged] of cases) {
    const read = async () => ZipArchive.open(damaged).bytes('10')
    const error = await read().then(
      () => undefined,
      (thrown: unknown) => thrown,
    )
    expect(error, code).toBeInstanceOf(ZipError)
    expect((error as ZipError).code).toBe(code)
  }
})
