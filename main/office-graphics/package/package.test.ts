import { expect, test } from 'vitest'
import { contentTypesXml, parseRelationships, partPathForRels, relationshipsXml, relsPathFor, resolveRelTarget } from '.'
import { RELATIONSHIPS_NS } from './namespaces'

test('paths lead from a part to its relationships, and from their targets to other parts', () => {
  for (const [part, rels] of [
    ['word/document.xml', 'word/_rels/document.xml.rels'],
    ['', '_rels/.rels'],
  ] as const) {
    expect([relsPathFor(part), partPathForRels(rels)]).toEqual([rels, part])
  }
  for (const [target, path] of [
    ['media/a.png', 'word/media/a.png'],
    ['../drawings/a.xml', 'drawings/a.xml'],
    ['/xl/a.xml', 'xl/a.xml'],
    ['./b/../a.xml', 'word/a.xml'],
    ['../../../a.xml', 'a.xml'],
  ] as const) {
    expect(resolveRelTarget('word/document.xml', target)).toBe(path)
  }
})

test('relationships are found whatever prefix their part has', () => {
  const part = `<n:Relationships xmlns:n="${RELATIONSHIPS_NS}"><n:Relationship Id="rId1" Type="x/styles" Target="styles.xml"/></n:Relationships>`
  expect(parseRelationships(part)).toEqual([{ id: 'rId1', type: 'x/styles', target: 'styles.xml', external: false }])
})

test('new packages say what their parts are and where they lead', () => {
  expect(contentTypesXml({ 'xl/a.xml': 'a/a' }, { png: 'image/png' })).toBe(
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">' +
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      '<Default Extension="xml" ContentType="application/xml"/><Default Extension="png" ContentType="image/png"/>' +
      '<Override PartName="/xl/a.xml" ContentType="a/a"/></Types>',
  )
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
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
