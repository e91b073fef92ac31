import { expect, test } from 'vitest'
import { ZipArchive } from '../../files/zip'
import { assertZipWithinLimits, imagePartMime, loadDocxZip, parseRels, resolveMainDocumentPath } from '.'
import { convertMeasure } from './measures'
import { normalizeOoxmlXml } from './normalize'

const W = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
const STRICT_W = 'http://purl.oclc.org/ooxml/wordprocessingml/main'
const WP = 'http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing'
const A = 'http://schemas.openxmlformats.org/drawingml/2006/main'
const WPS = 'http://schemas.microsoft.com/office/word/2010/wordprocessingShape'
const MC = 'http://schemas.openxmlformats.org/markup-compatibility/2006'

function packageOf(parts: Record<string, string>): ZipArchive {
  const zip = new ZipArchive()
  for (const [path, text] of Object.entries(parts)) zip.set(path, text)
  return zip
}

test('namespaces get their usual prefixes, and everything else stays', () => {
  for (const [before, after] of [
    [
      `<document xmlns="${W}"><p a='1"2'>x &amp; <!-- <p> --></p></document>`,
      `<w:document xmlns="${W}" xmlns:w="${W}"><w:p a="1&quot;2">x &amp; <!-- <p> --></w:p></w:document>`,
    ],
    [`<ns0:p xmlns:ns0="${W}" xmlns:w="${W}" ns0:x="1"><ns0:r/></ns0:p>`, `<w:p xmlns:w="${W}" w:x="1"><w:r/></w:p>`],
    [`<ns0:p xmlns:ns0="${W}" xmlns:w="urn:x"><w:q/></ns0:p>`, `<ns0:p xmlns:ns0="${W}" xmlns:w="urn:x"><w:q/></ns0:p>`],
    [`<a:x xmlns:a="urn:x"><a:y xmlns:a="${W}"/><a:z/></a:x>`, `<a:x xmlns:a="urn:x"><w:y xmlns:w="${W}"/><a:z/></a:x>`],
    [
      `<w:document xmlns:w="${STRICT_W}" xmlns:ve="${MC}" xmlns:s="${WPS}" ve:Ignorable="s  w14" w:conformance="strict"><w:ind w:left="12.5mm"/></w:document>`,
      `<w:document xmlns:w="${W}" xmlns:mc="${MC}" xmlns:wps="${WPS}" mc:Ignorable="wps w14"><w:ind w:left="709"/></w:document>`,
    ],
    [
      `<a:graphicData xmlns:a="${A}" xmlns:wp="${WP}" xmlns:w="${W}" uri="${WPS}"><wp:wsp><w:p><wp:inline/></w:p></wp:wsp></a:graphicData>`,
      `<a:graphicData xmlns:a="${A}" xmlns:wp="${WP}" xmlns:w="${W}" uri="${WPS}"><wps:wsp xmlns:wps="${WPS}"><w:p><wp:inline/></w:p></wps:wsp></a:graphicData>`,
    ],
    ['<a><b', '<a><b'],
    ['</a>text', '</a>text'],
  ] as const) {
    expect(normalizeOoxmlXml(before)).toBe(after)
  }
})

test('measures with a unit become integers, everything else stays', () => {
  expect(convertMeasure('210mm', 'twips')).toBe('11906')
  expect(convertMeasure('12pt', 'halfPoints')).toBe('24')
  expect(convertMeasure('0.5pt', 'eighths')).toBe('4')
  expect(convertMeasure('-0.025pt', 'twips')).toBe('0')
  for (const value of ['12.5MM', '1.5 pt', '+3pt', '.5pt', '720']) expect(convertMeasure(value, 'twips')).toBe(value)
})

test('a Strict package is rewritten in every part, and others where they have prefixes of their own', async () => {
  const strict = packageOf({
    'word/document.xml': `<w:document xmlns:w="${STRICT_W}"/>`,
    'word/_rels/document.xml.rels':
      '<Relationships><Relationship Type="http://purl.oclc.org/ooxml/officeDocument/relationships/styles"/></Relationships>',
    'word/notes.txt': STRICT_W,
  })
  const opened = await loadDocxZip(await strict.write())
  expect(await opened.text('word/document.xml')).toBe(`<w:document xmlns:w="${W}"/>`)
  expect(await opened.text('word/_rels/document.xml.rels')).toContain(
    'http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles',
  )
  expect(await opened.text('word/notes.txt')).toBe(STRICT_W)

  const usual = { 'word/document.xml': `<w:document xmlns:w='${W}'/>`, 'word/other.xml': `<document xmlns="${W}"/>` }
  const kept = await loadDocxZip(await packageOf(usual).write())
  expect(await kept.text('word/document.xml')).toBe(usual['word/document.xml'])
  expect(await kept.text('word/other.xml')).toMatch(/^<w:document /)
})

test('parts of other names get the usual ones, with all that leads to them', async () => {
  const relationship = (id: string, type: string, target: string): string =>
    `<Relationship Id="${id}" Type="x/${type}" Target="${target}"/>`
  const rels = (...items: string[]): string => `<Relationships>${items.join('')}</Relationships>`
  const zip = packageOf({
    '[Content_Types].xml': '<Types><Override PartName="/word/numbering2.xml" ContentType="n"/></Types>',
    '_rels/.rels': rels(relationship('r', 'officeDocument', 'word/document2.xml')),
    'word/document2.xml': '',
    'word/_rels/document2.xml.rels': rels(relationship('a', 'numbering', 'numbering2.xml'), relationship('b', 'styles', 'styles2.xml')),
    'word/numbering2.xml': 'lists',
    'word/_rels/numbering2.xml.rels': 'pictures',
    'word/styles.xml': 'usual',
    'word/styles2.xml': 'other',
  })
  const opened = await loadDocxZip(await zip.write())
  const texts = await Promise.all(opened.entries().map(async ({ path }) => [path, await opened.text(path)]))
  expect(Object.fromEntries(texts)).toEqual({
    '[Content_Types].xml': '<Types><Override PartName="/word/numbering.xml" ContentType="n"/></Types>',
    '_rels/.rels': rels(relationship('r', 'officeDocument', 'word/document2.xml')),
    'word/document2.xml': '',
    'word/_rels/document2.xml.rels': rels(
      relationship('a', 'numbering', '/word/numbering.xml'),
      relationship('b', 'styles', 'styles2.xml'),
    ),
    'word/numbering.xml': 'lists',
    'word/_rels/numbering.xml.rels': 'pictures',
    'word/styles.xml': 'usual',
    'word/styles2.xml': 'other',
  })
})

test('names of parts mean the same in any letter case', async () => {
  const relationships = '<Relationships><Relationship Id="a" Type="x/header" Target="Headers/H1.xml"/></Relationships>'
  const zip = packageOf({
    '_Rels/.RELS': '<Relationships><Relationship Type="x/officeDocument" Target="word/document.xml"/></Relationships>',
    '[content_types].xml': '<Types><Override PartName="/Word/Document.xml" ContentType="d"/></Types>',
    'Word/Document.xml': 'text',
    'Word/_Rels/Document.xml.rels': relationships,
    'word/headers/h1.xml': 'header',
    'WORD/HEADERS/_RELS/H1.XML.RELS': '<Relationships/>',
  })
  const opened = await loadDocxZip(await zip.write())
  const texts = await Promise.all(opened.entries().map(async ({ path }) => [path, await opened.text(path)]))
  expect(Object.fromEntries(texts)).toEqual({
    '_rels/.rels': expect.any(String),
    '[Content_Types].xml': '<Types><Override PartName="/word/document.xml" ContentType="d"/></Types>',
    'word/document.xml': 'text',
    'word/_rels/document.xml.rels': relationships,
    'word/Headers/H1.xml': 'header',
    'word/Headers/_rels/H1.xml.rels': '<Relationships/>',
  })
})

test('a package that declares too much is refused before anything is unpacked', () => {
  const zip = new ZipArchive()
  for (let part = 0; part < 10_000; part++) zip.set(`${part}.xml`, '')
  zip.set('word/', '')
  assertZipWithinLimits(zip)
  zip.set('one-more.xml', '')
  expect(() => assertZipWithinLimits(zip)).toThrow('docx rejected: 10001 parts exceeds the 10000 limit')

  const declaring = (sizes: number[], ratio = 40): ZipArchive =>
    ({
      entries: () => sizes.map((size, at) => ({ path: `${at}.xml`, isFolder: false, size, packed: { length: size / ratio } })),
    }) as unknown as ZipArchive
  const limit = 536_870_912
  assertZipWithinLimits(declaring([limit, limit, limit]))
  expect(() => assertZipWithinLimits(declaring([limit + 1]))).toThrow(
    'docx rejected: part 0.xml declares 536870913 uncompressed bytes (limit 536870912)',
  )
  expect(() => assertZipWithinLimits(declaring([limit, limit, limit, 1]))).toThrow(
    'docx rejected: total uncompressed size 1610612737 exceeds the 1610612736 limit',
  )
  expect(() => assertZipWithinLimits(declaring([99_999_800], 680))).toThrow('docx rejected: part 0.xml packs 99999800 bytes into 147058')
})

test('the type of a picture comes from its extension, else from the content types', async () => {
  const zip = packageOf({
    '[Content_Types].xml':
      '<Types><Default Extension="BIN" ContentType="application/ole"/><Override PartName="/word/media/a.bin" ContentType="image/png"/></Types>',
  })
  for (const [path, type] of [
    ['word/media/x.JPG', 'image/jpeg'],
    ['word/media/a.bin', 'image/png'],
    ['word/media/b.bin', undefined],
    ['word/media/constructor', undefined],
  ] as const) {
    expect(await imagePartMime(zip, path)).toBe(type)
  }
  expect(await imagePartMime(packageOf({}), 'a.bin')).toBeUndefined()
})

test('the main document is found by its relationship', async () => {
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument'
  const rels = `<!DOCTYPE Relationships [<!ENTITY x "y">]><Relationships>
    <Relationship Id="a" Type="${type}" Target="http://example.com/word/main.xml" TargetMode="External"/>
    <Relationship Id="b" Type="${type}" Target="/word/main.xml"/></Relationships>`
  const zip = packageOf({ '_rels/.rels': rels, 'word/main.xml': '' })
  expect(await resolveMainDocumentPath(zip)).toBe('word/main.xml')
  expect((await parseRels(zip, '_rels/.rels')).get('b')).toEqual({ target: '/word/main.xml', type })
  expect(await resolveMainDocumentPath(packageOf({}))).toBeUndefined()
})
