import { existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  DiscardedImages,
  copyImageIntoOwnedAssets,
  pendingOwnedAssetsForDocument,
  prepareAssetsForSaveAs,
  putPicturesBeside,
  reconcileOwnedAssets,
  renameOwnedAssetDocument,
  resolvePendingOwnedAssets,
  resolveSafeRelativeImagePath,
  rollbackPreparedSaveAsAssets,
  withPicturesInside,
  writeImageIntoOwnedAssets,
} from '.'
import { sanitizeAssetName } from './names'

let root: string
let discarded: DiscardedImages
/** Of other documents. */
let unsavedTexts: string[]
const around = () => ({ discarded, unsaved: { texts: async () => unsavedTexts } })

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'assets-test-'))
  discarded = new DiscardedImages(join(root, 'bin'))
  unsavedTexts = []
})
afterEach(() => rmSync(root, { recursive: true, force: true }))

const at = (...names: string[]): string => join(root, ...names)

function file(name: string, content: string | Uint8Array): string {
  mkdirSync(dirname(at(name)), { recursive: true })
  writeFileSync(at(name), content)
  return at(name)
}

const insert = (document: string, name: string, bytes = name): Promise<string> =>
  writeImageIntoOwnedAssets(at(document), name, Buffer.from(bytes))

/** As the host does it: the text is on disk before its pictures are settled. */
async function save(document: string, text: string): Promise<string[]> {
  file(document, text)
  const result = await reconcileOwnedAssets(at(document), { text }, around())
  expect(result.errors).toEqual([])
  return result.deleted
}

const assets = (folder = '.'): string[] => readdirSync(at(folder, 'assets')).filter(name => !name.startsWith('.'))
const manifest = (folder = '.') => JSON.parse(readFileSync(at(folder, 'assets/.assets-manifest.json'), 'utf8')) as Record<string, unknown>

test('names of new pictures need no escapes and never replace a file', async () => {
  for (const [preferred, name] of [
    ['My Photo (1).JPG', 'My_Photo_(1).jpg'],
    ['scan.final-copy', 'scan'],
    ['.png', 'png'],
    ['a###b?.gif', 'a_b_.gif'],
    ['...', 'image'],
    [String.raw`C:\pictures\x.png`, 'x.png'],
    [`${'n'.repeat(300)}.png`, `${'n'.repeat(136)}.png`],
  ] as const)
    expect(sanitizeAssetName(preferred), preferred).toBe(name)
  const inserted = [await insert('notes.md', 'image.png', 'a'), await insert('notes.md', 'image.png', 'b')]
  expect(inserted).toEqual(['assets/image.png', 'assets/image-1.png'])
  expect(await pendingOwnedAssetsForDocument(at('notes.md'))).toEqual(['image-1.png', 'image.png'])
})

test('a save deletes the pictures that nothing shows any more', async () => {
  await insert('notes.md', 'kept.png')
  await insert('notes.md', 'dropped.png')
  file('assets/own.png', 'put there by the user')
  expect(await save('notes.md', '![](assets/kept.png)')).toEqual(['dropped.png'])
  expect(assets()).toEqual(['kept.png', 'own.png'])
  expect(manifest()).toMatchObject({ documents: { 'notes.md': ['kept.png'] }, pending: {} })
})

test('no picture is deleted that any Markdown file of the folder still shows, however it does', async () => {
  for (const [name, text] of [
    ['a.png', '- x\n\n    - ![](assets/a.png)'],
    ['b.png', '![text][1]\n\n[1]: assets/b.png'],
    ["it's.png", "![x](assets/it's.png)"],
    ['my_photo.png', String.raw`![x](assets/my\_photo.png)`],
    ['照片.png', '![x](assets/%E7%85%A7%E7%89%87.png)'],
    ['é.png', '![x](assets/&eacute;.png)'],
    ['C.png', '<img src="./ASSETS/c.PNG">'],
    ['d.png', '<img src="x.png'],
  ] as const) {
    await insert('notes.md', name)
    await save('notes.md', `![](<assets/${name}>)`)
    file('minutes.MARKDOWN', text)
    expect(await save('notes.md', 'nothing'), text).toEqual([])
    rmSync(at('minutes.MARKDOWN'))
    expect(await save('notes.md', text), text).toEqual([])
    expect(await save('notes.md', 'nothing')).toEqual([name])
  }
})

test('notes in other folders, and those that no file holds yet, keep their pictures too', async () => {
  for (const [place, text] of [
    ['case/below/minutes.md', '![](../../assets/a.png)'],
    ['around.md', '![](case/assets/a.png)'],
    // Letters of two bytes.
    ['case/older.md', Buffer.from('\uFEFF![](assets/a.png)', 'utf16le')],
    ['case/unsaved', '![](assets/a.png)'],
  ] as const) {
    await insert('case/notes.md', 'a.png')
    await save('case/notes.md', '![](assets/a.png)')
    if (place === 'case/unsaved') unsavedTexts = [String(text)]
    else file(place, text)
    expect(await save('case/notes.md', ''), place).toEqual([])
    unsavedTexts = []
    rmSync(at(place), { force: true })
    expect(await save('case/notes.md', ''), place).toEqual(['a.png'])
  }
})

test('a picture that cannot be copied leaves nothing behind', async () => {
  file('notes.md', '')
  mkdirSync(at('assets'))
  await expect(copyImageIntoOwnedAssets(at('notes.md'), at('gone.png'))).rejects.toThrow('ENOENT')
  expect(readdirSync(at('assets'))).toEqual([])
})

test('what the user has changed belongs to the user', async () => {
  await insert('notes.md', 'drawn.png')
  await insert('notes.md', 'gone.png')
  file('assets/drawn.png', 'drawn over')
  rmSync(at('assets/gone.png'))
  expect(await save('notes.md', 'nothing')).toEqual([])
  expect(assets()).toEqual(['drawn.png'])
  expect(manifest()).toMatchObject({ files: [], pending: {} })
})

test('a picture comes back when the text that showed it does', async () => {
  await insert('notes.md', 'a.png')
  await save('notes.md', '![](assets/a.png)')
  await save('notes.md', '')
  expect(assets()).toEqual([])
  await discarded.restore(at('notes.md'), '![](assets/a.png) ![](assets/never.png)')
  expect(readFileSync(at('assets/a.png'), 'utf8')).toBe('a.png')
  await save('notes.md', '![](assets/a.png)')
  expect(await save('notes.md', '')).toEqual(['a.png'])
})

test('changes that are given up take their new pictures with them', async () => {
  file('notes.md', '![](assets/a.png)')
  await insert('notes.md', 'a.png')
  await insert('notes.md', 'b.png')
  await insert('other.md', 'c.png')
  const result = await resolvePendingOwnedAssets(at('notes.md'), around())
  expect(result).toEqual({ deleted: ['b.png'], preserved: ['a.png'], errors: [] })
  expect(assets()).toEqual(['a.png', 'c.png'])
})

test('a document that moves to another folder takes its pictures along', async () => {
  file('old/pics/b.png', 'b')
  file('c.png', 'outside')
  file('new/assets/a.png', 'somebody else')
  await insert('old/notes.md', 'a.png')
  await insert('old/notes.md', 'free.png')
  const text = '![](assets/free.png) ![](assets/a.png) ![][1] <img src="pics/b.png"> ![](../c.png)\n\n[1]: ./assets/a.png'
  const plan = await prepareAssetsForSaveAs(at('old/notes.md'), at('new/notes.md'), text)
  expect(plan.text).toBe('![](assets/free.png) ![](assets/a-1.png) ![][1] <img src="assets/b.png"> ![](../c.png)\n\n[1]: assets/a-1.png')
  expect(plan.rewrites).toEqual([
    { from: 'assets/a.png', to: 'assets/a-1.png' },
    { from: 'pics/b.png', to: 'assets/b.png' },
    { from: './assets/a.png', to: 'assets/a-1.png' },
  ])
  expect(assets('new')).toEqual(['a-1.png', 'a.png', 'b.png', 'free.png'])
  expect(manifest('new')).toMatchObject({ pending: { 'notes.md': ['a-1.png', 'b.png', 'free.png'] } })

  await rollbackPreparedSaveAsAssets(plan)
  expect(assets('new')).toEqual(['a.png'])
  expect(manifest('new')).toMatchObject({ files: [], pending: {} })
})

test('pictures of which the text speaks in other ways go along under their names, or stay where they are', async () => {
  for (const name of ['a.png', 'b.png', 'c.png', 'd.png']) await insert('old/notes.md', name)
  file('new/assets/b.png', 'somebody else')
  const text = 'x[^1]\n\n[^1]: ![](assets/d.png)\n\n<object data="assets/a.png"></object> <embed src="assets/b.png">'
  const plan = await prepareAssetsForSaveAs(at('old/notes.md'), at('new/notes.md'), text)
  expect([plan.text, plan.left]).toEqual([text, ['b.png']])
  expect(assets('new')).toEqual(['a.png', 'b.png', 'd.png'])
  expect(readFileSync(at('new/assets/b.png'), 'utf8')).toBe('somebody else')
})

test('a new name in the folder keeps the pictures', async () => {
  await insert('notes.md', 'a.png')
  await save('notes.md', '![](assets/a.png)')
  await insert('notes.md', 'b.png')
  await renameOwnedAssetDocument(at('notes.md'), at('brief.md'))
  expect(manifest()).toMatchObject({ documents: { 'brief.md': ['a.png'] }, pending: { 'brief.md': ['b.png'] } })
})

test('a manifest that somebody else has written is read with care', async () => {
  const sha256 = '0'.repeat(64)
  for (const [content, failure] of [
    ['{', 'asset manifest is invalid JSON'],
    ['[]', 'asset manifest has an unsupported format'],
    ['{"version":2,"files":[]}', 'asset manifest has an unsupported format'],
    [`{"version":1,"files":[{"name":"../x","sha256":"${sha256}"}]}`, 'asset manifest has an unsafe file entry'],
    [`{"version":1,"files":[{"name":"x","sha256":"${'A'.repeat(64)}"}]}`, 'asset manifest has an unsafe file entry'],
    ['{"version":1,"files":[],"documents":[]}', 'asset manifest has bad document references'],
    ['{"version":1,"files":[],"pending":{"a.md":["a/b"]}}', 'asset manifest has unsafe pending references'],
  ] as const) {
    file('assets/.assets-manifest.json', content)
    const { errors } = await reconcileOwnedAssets(at('notes.md'), { text: '' }, around())
    expect(errors, content).toEqual([failure])
    await expect(insert('notes.md', 'new.png')).rejects.toThrow(failure)
    expect(assets(), content).toEqual([])
  }
  rmSync(at('assets'), { recursive: true })
  symlinkSync(root, at('assets'))
  await expect(insert('notes.md', 'new.png')).rejects.toThrow('must be a real directory')
})

test('the manifest of an earlier version is taken over; what both own differently belongs to the user', async () => {
  const owned = (...names: string[]) => ({ version: 1, files: names.map(name => ({ name, sha256: name[0]!.repeat(64) })) })
  file('assets/.dovetrail-assets.json', JSON.stringify({ ...owned('a.png', 'b.png'), documents: { 'old.md': ['a.png'] } }))
  file('assets/.assets-manifest.json', JSON.stringify({ ...owned('c.png'), files: [{ name: 'b.png', sha256: 'c'.repeat(64) }] }))
  await insert('notes.md', 'd.png')
  expect((manifest().files as { name: string }[]).map(({ name }) => name)).toEqual(['a.png', 'd.png'])
  expect(manifest().documents).toEqual({ 'old.md': ['a.png'] })
  expect(existsSync(at('assets/.dovetrail-assets.json'))).toBe(false)
})

test('only files inside the folder of the document are its pictures', async () => {
  file('folder/sub/照 片.png', '')
  file('secret.png', '')
  symlinkSync(at('secret.png'), at('folder/link.png'))
  for (const name of ['100%.png', 'a#b.png', 'a.png']) file(`folder/${name}`, '')
  const resolved = (source: string) => resolveSafeRelativeImagePath(at('folder/notes.md'), source)
  for (const source of ['sub/照 片.png', './sub/%E7%85%A7%20%E7%89%87.png', String.raw`sub\照 片.png`]) {
    expect(await resolved(source), source).toMatch(/照 片\.png$/)
  }
  for (const [source, name] of [
    ['100%.png', '100%.png'],
    ['100%25.png', '100%.png'],
    ['a#b.png', 'a#b.png'],
    ['a%23b.png', 'a#b.png'],
    ['a.png#gh-dark-mode-only', 'a.png'],
  ] as const)
    expect(await resolved(source), source).toBe(at('folder', name))
  for (const source of [
    '../secret.png',
    '%2E%2E%2Fsecret.png',
    'link.png',
    'sub',
    at('secret.png'),
    'file:///x',
    'sub/%E7',
    'a.png?x',
    '',
  ]) {
    expect(await resolved(source), source).toBe(undefined)
  }
})

test('a text that goes alone has its pictures inside, wherever it speaks of them', async () => {
  file('assets/a.png', 'A')
  file('b c.jpg', 'B')
  const [a, b] = ['data:image/png;base64,QQ==', 'data:image/jpeg;base64,Qg==']
  const [nameA, nameB] = ['picture-559aead0', 'picture-df7e70e5']
  for (const [text, whole] of [
    ['x ![A](assets/a.png) ![](<b c.jpg>)\n\n', `x ![A][${nameA}] ![][${nameB}]\n\n[${nameA}]: ${a}\n[${nameB}]: ${b}\n`],
    ['![](assets/a.png "Title")', `![](${a} "Title")`],
    ['![x][1]\n\n[1]: assets/a.png', `![x][1]\n\n[1]: ${a}`],
    ['<img src="assets/a.png">', `<img src="${a}">`],
    ['![](assets/a.png)\r\n', `![][${nameA}]\r\n\r\n[${nameA}]: ${a}\r\n`],
    // Nothing behind the code would count.
    ['![](assets/a.png)\n\n```\ncode', `![](${a})\n\n\`\`\`\ncode`],
    ['![](gone.png) ![](../outside.png) ![](https://x.example/a.png)', undefined],
  ] as const) {
    const bytes = Buffer.from(text)
    const sent = await withPicturesInside(at('note.md'), bytes)
    expect(Buffer.from(sent).toString(), text).toBe(whole ?? text)
    file('arrived/note.md', Buffer.from(sent))
    await putPicturesBeside(at('arrived/note.md'))
    const arrived = readFileSync(at('arrived/note.md'))
    expect(arrived.includes('data:'), text).toBe(/data:/.test(whole ?? '') && !whole!.includes(`[${nameA}]: `))
    expect(Buffer.from(await withPicturesInside(at('arrived/note.md'), arrived)).toString(), 'sent back').toBe(whole ?? text)
  }
  expect(assets('arrived')).toEqual([`${nameA}.png`, `${nameB}.jpg`])
  // Nobody has memory for a folder of photographs.
  truncateSync(file('large.png', ''), 60_000_000)
  await expect(withPicturesInside(at('note.md'), Buffer.from('![](large.png)'))).rejects.toMatchObject({ code: 'too-large' })
})
