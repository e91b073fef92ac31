import { expect, test } from 'vitest'
import { addPartOverride, removePartOverrides } from './content-types'
import { PackageEditor } from './editor'
import { memorySource } from './memory-source'
import { addRelationship, maxRelationshipId, removeRelationships } from './relationships'

test('every read sees what the save has written, added or removed so far', async () => {
  const editor = new PackageEditor(memorySource({ b: 'b', a: 'a', gone: 'x' }))
  editor.write('a', 'A')
  editor.add('new', '1')
  editor.write('new', '2')
  editor.addBinary('picture', new Uint8Array([1]))
  editor.write('gone', 'y')
  editor.remove('gone')
  editor.add('brief', '')
  editor.remove('brief')
  expect([await editor.readText('a'), await editor.readText('b'), await editor.readText('new')]).toEqual(['A', 'b', '2'])
  expect([await editor.has('gone'), await editor.has('picture'), await editor.has('brief')]).toEqual([false, true, false])
  await expect(editor.readText('gone')).rejects.toThrow('Workbook is missing gone.')
  await expect(editor.readText('picture')).rejects.toThrow('Workbook is missing picture.')
  expect(() => editor.write('gone', '')).toThrow('Cannot write removed entry gone.')
  expect(await editor.paths()).toEqual(['b', 'a', 'new', 'picture'])
  expect(editor.toPlan()).toEqual({
    replaced: new Map([['a', 'A']]),
    added: new Map([['new', '2']]),
    addedBinary: new Map([['picture', new Uint8Array([1])]]),
    removedEntries: ['gone'],
    addedEntries: ['new', 'picture'],
    touchedEntries: ['a', 'new', 'picture'],
  })
})

test('a part that was removed and added again is replaced', () => {
  const editor = new PackageEditor(memorySource({ a: 'a' }))
  editor.remove('a')
  editor.add('a', 'A')
  expect(editor.toPlan()).toMatchObject({ replaced: new Map([['a', 'A']]), added: new Map(), removedEntries: [], addedEntries: [] })
})

test('an entry too large to load is searched where it lies, a written one here', async () => {
  const huge = { ...memorySource({ a: 'Data' }), canPatch: async () => false }
  const editor = new PackageEditor(huge)
  expect([await editor.canPatch('a'), await editor.containsText('a', 'Data')]).toEqual([false, true])
  editor.write('a', 'other')
  expect([await editor.canPatch('a'), await editor.containsText('a', 'Data')]).toEqual([true, false])
})

test('relationships and content types come and go, however they are written', () => {
  const rels = `<Relationships><Relationship Target='a' Id="rId9" Type='x/styles'/> <Relationship Id="rId12" Type="t" Target="b"></Relationship></Relationships>`
  expect(maxRelationshipId(rels)).toBe(12)
  expect(removeRelationships(rels, ({ target }) => target === 'b')).toBe(
    `<Relationships><Relationship Target='a' Id="rId9" Type='x/styles'/> </Relationships>`,
  )
  expect(addRelationship('<Relationships/>', 'rId1', 't', 'a&b')).toBe(
    '<Relationships><Relationship Id="rId1" Type="t" Target="a&amp;b"/></Relationships>',
  )
  const types = '<Types><Default Extension="xml" ContentType="x"/></Types>'
  const added = addPartOverride(types, 'xl/a.xml', 'y')
  expect(added).toBe('<Types><Default Extension="xml" ContentType="x"/><Override PartName="/xl/a.xml" ContentType="y"/></Types>')
  expect(addPartOverride(added, 'xl/a.xml', 'y')).toBe(added)
  expect(removePartOverrides(added, new Set(['xl/a.xml']))).toBe(types)
  expect(() => addPartOverride('<x/>', 'a', 'b')).toThrow('The workbook has no [Content_Types].xml Types element.')
})
