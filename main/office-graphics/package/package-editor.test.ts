/*
 * Exercises the package editor, which lays the writes, additions and removals of one save over a
 * source held in memory. The tests change an editor, then read the result back through the same
 * editor or take the plan that sorts it into replaced, added and removed parts. Several
 * expectations depend on the order of the calls, since free names and relationship ids are worked
 * out from what the editor holds at that moment. Lists are compared as exact text, so untouched
 * entries have to survive letter for letter.
 */
import { expect, test } from 'vitest'
import { CONTENT_TYPES_PATH, PackageEditor } from '.'
import { memorySource } from '../../../test/fakes/memory-source'

const R = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
/**
 * The word ends up in error messages, with a capital where it begins the sentence.
 */
const edit = (entries: Record<string, string>): PackageEditor => new PackageEditor(memorySource(entries), 'workbook')

test('every read sees what the save has written, added or removed so far', async () => {
  const editor = edit({ b: 'b', a: 'a', gone: 'x' })
  editor.write('a', 'A')
  editor.add('new', '1')
  editor.write('new', '2')
  // Bytes make the part exist for `has`, but `readText` refuses them with the same message as a
  // part that is gone.
  editor.add('picture', new Uint8Array([1]))
  // Removing drops the text just written and, because the source has this part, notes it as
  // removed. "brief" below was never in the source, so it leaves no trace in the plan.
  editor.write('gone', 'y')
  editor.remove('gone')
  editor.add('brief', '')
  editor.remove('brief')
  expect([await editor.readText('a'), await editor.readText('b'), await editor.readText('new')]).toEqual(['A', 'b', '2'])
  expect([editor.has('gone'), editor.has('picture'), editor.has('brief')]).toEqual([false, true, false])
  await expect(editor.readText('gone')).rejects.toThrow('Workbook is missing gone.')
  await expect(editor.readText('picture')).rejects.toThrow('Workbook is missing picture.')
  expect(() => editor.write('gone', '')).toThrow('Cannot write removed entry gone.')
  expect(() => editor.add('b', '')).toThrow('Cannot add b: the workbook has it already.')
  // Source order comes first, then new parts in the order of their first writing: the second write
  // of "new" does not move it behind "picture".
  expect(editor.paths()).toEqual(['b', 'a', 'new', 'picture'])
  expect(editor.toPlan()).toEqual({
    replaced: new Map([['a', 'A']]),
    added: new Map<string, unknown>([
      ['new', '2'],
      ['picture', new Uint8Array([1])],
    ]),
    removedEntries: ['gone'],
    addedEntries: ['new', 'picture'],
    touchedEntries: ['a', 'new', 'picture'],
  })
})

test('a part that was removed and added again is replaced, but no new part gets its name', async () => {
  const editor = edit({ 'chart1.xml': 'old', 'chart07.xml': '', 'chart9a.xml': '', [CONTENT_TYPES_PATH]: '<Types/>' })
  await editor.removeParts(['chart1.xml', 'chart07.xml'])
  // "07" counts as 7 although that part is removed, so the next is 8. "9a" is not all digits and
  // does not count, and without any note the highest is 0, which gives 1.
  expect([editor.allocatePartPath('chart', '.xml'), editor.allocatePartPath('note', '.xml')]).toEqual(['chart8.xml', 'note1.xml'])
  // Number 1 fails because the source still lists chart1.xml, removed or not. Number 2 asks for
  // chart2.xml and chart06.xml, and both are free.
  expect(editor.freeNumber(number => [`chart${number}.xml`, `chart0${number + 4}.xml`])).toBe(2)
  // Adding takes the name off the removed ones. Since the source has it, the plan lists it as
  // replaced, and only chart07.xml stays removed.
  editor.add('chart1.xml', 'new')
  expect(editor.toPlan()).toMatchObject({ replaced: new Map([['chart1.xml', 'new']]), removedEntries: ['chart07.xml'], addedEntries: [] })
})

test('an entry too large to load is searched where it lies, a written one here', async () => {
  // With `canPatch` always false the source calls every entry too large, yet the search is handed
  // to it and succeeds. Once written, the text held by the editor answers both questions instead.
  const huge = { ...memorySource({ a: 'Data' }), canPatch: () => false }
  const editor = new PackageEditor(huge, 'workbook')
  expect([editor.canPatch('a'), await editor.containsText('a', 'Data')]).toEqual([false, true])
  editor.write('a', 'other')
  expect([editor.canPatch('a'), await editor.containsText('a', 'Data')]).toEqual([true, false])
})

test('relationships come and go, however they are written', async () => {
  // Single quotes and an unusual attribute order: the expected text repeats this entry unchanged,
  // so a list must be edited in place and not built anew.
  const old = `<Relationship Target='x' Id="rId9" Type='x/styles'/>`
  const editor = edit({
    'xl/_rels/a.xml.rels': `<Relationships>${old} <Relationship Id="rId12" Type="t" Target="b"></Relationship></Relationships>`,
    [CONTENT_TYPES_PATH]: '<Types><Override PartName="/xl/_rels/a.xml.rels" ContentType="r"/></Types>',
  })
  // The highest id is 12, so this one gets 13. The path is turned into a target seen from the
  // folder xl, and its ampersand is escaped.
  expect(await editor.relate('xl/a.xml', 'image', 'media/a&b.png')).toBe('rId13')
  await editor.removeRelationships('xl/a.xml', ({ target }) => target === 'b')
  // A kind with a slash is taken as the whole type. The next id is 14, because rId13 is still
  // there after rId12 went.
  await editor.addRelationships('xl/a.xml', [{ kind: 'x/own', target: 'http://x/', isExternal: true }])
  expect(await editor.readText('xl/_rels/a.xml.rels')).toBe(
    `<Relationships>${old} <Relationship Id="rId13" Type="${R}/image" Target="../media/a&amp;b.png"/>` +
      '<Relationship Id="rId14" Type="x/own" Target="http://x/" TargetMode="External"/></Relationships>',
  )
  // This part has no list yet, so counting starts at 1 and the list is created along with its
  // content type.
  expect(await editor.relate('b.xml', 'chart', 'charts/c.xml')).toBe('rId1')
  expect(await editor.relationshipsOf('b.xml')).toEqual([{ id: 'rId1', type: `${R}/chart`, target: 'charts/c.xml', external: false }])
  expect(await editor.relationshipsOf('c.xml')).toEqual([])
  // The new list needs a type, and the other one takes its own along.
  await editor.removeRelationships('xl/a.xml', () => true)
  expect(await editor.readText(CONTENT_TYPES_PATH)).toBe(
    '<Types><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/></Types>',
  )
})

test('content types are told once, also in lists with prefixes of their own', async () => {
  const root = 'xmlns:n="http://schemas.openxmlformats.org/package/2006/content-types"'
  // The extension is in capitals and the call below says png: they count as the same, so "x" stays
  // and "y" is not added. The prefix is gone from the expected text because reading moves the list
  // to the default namespace.
  const editor = edit({ [CONTENT_TYPES_PATH]: `<n:Types ${root}><n:Default Extension="PNG" ContentType="x"/></n:Types>`, 'a.xml': '' })
  await editor.addContentTypes({ 'a.xml': 'a', 'b.xml': 'b' }, { png: 'y', gif: 'z' })
  const types = await editor.readText(CONTENT_TYPES_PATH)
  expect(types).toContain(
    '><Default Extension="PNG" ContentType="x"/><Default Extension="gif" ContentType="z"/>' +
      '<Override PartName="/a.xml" ContentType="a"/><Override PartName="/b.xml" ContentType="b"/></Types>',
  )
  // Other types for a path and an extension that are told already change nothing, whatever the
  // letter case.
  await editor.addContentTypes({ 'a.xml': 'other' }, { GIF: 'other' })
  expect(await editor.readText(CONTENT_TYPES_PATH)).toBe(types)
  await editor.removeParts(['a.xml'])
  expect(await editor.readText(CONTENT_TYPES_PATH)).toBe(types.replace('<Override PartName="/a.xml" ContentType="a"/>', ''))
  await expect(edit({ [CONTENT_TYPES_PATH]: '<x/>' }).addContentTypes({ a: 'b' })).rejects.toThrow(
    'The workbook has no [Content_Types].xml Types element.',
  )
})
