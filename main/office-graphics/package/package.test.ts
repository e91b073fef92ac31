/*
 * Checks the helpers that name parts, write and read relationships and content types, and mend
 * these two lists in a whole package. The first tests compare plain functions with exact strings.
 * The last two fill an archive, let `mendLists` work on it and look at the paths it answers, where
 * an empty answer means that nothing had to be written.
 */
import { expect, test } from 'vitest'
import { ZipArchive } from '../../files/zip'
import {
  CONTENT_TYPES_PATH,
  contentTypesXml,
  mendLists,
  newRelationshipsPart,
  parseRelationships,
  partPathForRels,
  relationshipsXml,
  relsPathFor,
  resolveRelTarget,
} from '.'
import { RELATIONSHIPS_NS } from './namespaces'

test('paths lead from a part to its relationships, and from their targets to other parts', () => {
  for (const [part, rels] of [
    ['word/document.xml', 'word/_rels/document.xml.rels'],
    ['', '_rels/.rels'],
  ] as const) {
    // Both directions are checked at once, so the two functions have to stay inverses. The empty
    // path stands for the package itself.
    expect([relsPathFor(part), partPathForRels(rels)]).toEqual([rels, part])
  }
  for (const [target, path] of [
    ['media/a.png', 'word/media/a.png'],
    ['../drawings/a.xml', 'drawings/a.xml'],
    ['/xl/a.xml', 'xl/a.xml'],
    ['./b/../a.xml', 'word/a.xml'],
    ['../../../a.xml', 'a.xml'],
  ] as const) {
    // The owner's folder, word, is the starting point unless the target begins with a slash. Steps
    // up beyond the top are ignored: of the three in the last case only the first has a folder to
    // leave.
    expect(resolveRelTarget('word/document.xml', target)).toBe(path)
  }
})

test('relationships are found whatever prefix their part has', () => {
  const part = `<n:Relationships xmlns:n="${RELATIONSHIPS_NS}"><n:Relationship Id="rId1" Type="x/styles" Target="styles.xml"/></n:Relationships>`
  expect(parseRelationships(part)).toEqual([{ id: 'rId1', type: 'x/styles', target: 'styles.xml', external: false }])
})

test('new packages say what their parts are and where they lead', () => {
  // The entries for rels and xml come without being asked for, ahead of those passed in.
  expect(contentTypesXml({ 'xl/a.xml': 'a/a' }, { png: 'image/png' })).toBe(
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">' +
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      '<Default Extension="xml" ContentType="application/xml"/><Default Extension="png" ContentType="image/png"/>' +
      '<Override PartName="/xl/a.xml" ContentType="a/a"/></Types>',
  )
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  // The first entry has no id and gets rId1, while a given id such as "x" is kept as it is.
  expect(
    relationshipsXml([
      { kind: 'styles', target: 'styles.xml' },
      { id: 'x', kind: 'hyperlink', target: 'https://example.org/?a&b', isExternal: true },
    ]),
  ).toBe(
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="${type}/styles" Target="styles.xml"/>` +
      `<Relationship Id="x" Type="${type}/hyperlink" Target="https://example.org/?a&amp;b" TargetMode="External"/></Relationships>`,
  )
})

test('a package whose lists are missing or damaged gets new ones, and sound ones stay', async () => {
  const office = 'application/vnd.openxmlformats-officedocument'
  // The order of the keys matters: the first two are picked by position for the relationships
  // below. The main document stands last, yet the mended root list has to name it first.
  const types = {
    'word/styles.xml': `${office}.wordprocessingml.styles+xml`,
    'word/charts/chart1.xml': `${office}.drawingml.chart+xml`,
    'docProps/app.xml': `${office}.extended-properties+xml`,
    'word/document.xml': `${office}.wordprocessingml.document.main+xml`,
  }
  const zip = new ZipArchive()
  // All these parts have the same content, so the expected types cannot be told from it.
  for (const path of [...Object.keys(types), 'word/media/image1.png']) zip.set(path, '<a/>')
  // Cutting off the folder gives "styles.xml" and "charts/chart1.xml", targets as seen from
  // word/document.xml.
  const related = ['styles', 'chart'].map((kind, at) => ({ kind, target: Object.keys(types)[at]!.slice('word/'.length) }))
  zip.set('word/_rels/document.xml.rels', newRelationshipsPart(related))
  // The closing tag takes 8 of the 20 characters, so the cut also reaches 12 into the last entry
  // and the list is no longer well-formed.
  zip.set(CONTENT_TYPES_PATH, contentTypesXml(types).slice(0, -20))

  // The root relationships were never set and the content types are cut short. The document's own
  // relationships are sound and must not be among the answers.
  expect(await mendLists(zip)).toEqual(['_rels/.rels', CONTENT_TYPES_PATH])
  expect(parseRelationships((await zip.text('_rels/.rels'))!).map(({ target }) => target)).toEqual([
    'word/document.xml',
    'docProps/app.xml',
  ])
  const mended = (await zip.text(CONTENT_TYPES_PATH))!
  for (const [path, type] of Object.entries(types)) expect(mended).toContain(`<Override PartName="/${path}" ContentType="${type}"/>`)
  expect(mended).toContain('<Default Extension="png" ContentType="image/png"/>')
  // A second run has nothing left to do, so mending has to produce lists that it accepts itself.
  expect(await mendLists(zip)).toEqual([])
})

test('lists that are written in another letter case, or lead to a main part of another name, are sound', async () => {
  // Both names differ from the usual ones in letter case. If they were not recognized, the lists
  // would count as missing and be written a second time.
  const lists = (target: string): [string, string][] => [
    ['[content_types].xml', contentTypesXml({ 'xl/workbook.xml': 'x' })],
    ['_Rels/.rels', newRelationshipsPart([{ kind: 'officeDocument', target }])],
  ]
  // The second target is a main part that the content types do not list by its path, and that must
  // not count as damage either.
  for (const target of ['xl/workbook.xml', 'xl/workbook2.xml']) {
    const zip = new ZipArchive()
    for (const [path, xml] of [...lists(target), ['xl/workbook.xml', '<a/>'], ['xl/workbook2.xml', '<a/>']] as const) zip.set(path, xml)
    expect(await mendLists(zip)).toEqual([])
  }
})
