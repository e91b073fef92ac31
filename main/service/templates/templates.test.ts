/*
 * Exercises the template store against real files in the folders of a fake desk, with account 7
 * signed in before each test. The helpers put Word files into the documents folder, add them, and
 * look at the result twice: through the list that the store returns and through the index and
 * files on the disk. Listing also sweeps, so the order of looking matters: files() is read after
 * titles() to see what the sweep has left.
 */
import { appendFileSync, readFileSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fileTemplateInput } from '../../../common/service-input'
import { wordDocument } from '../../../test/fakes/service'
import { openServiceDesk, type ServiceDesk } from '../../../test/fakes/service-desk'
import { ZipArchive } from '../../files/zip'
import { CloudDocuments } from '../documents'
import { FileTemplates } from '.'

const NO_INPUT = fileTemplateInput({})

let desk: ServiceDesk
let documents: CloudDocuments
let templates: FileTemplates

beforeEach(async () => {
  // Refused sources and failed work are logged as warnings, and several tests provoke them on
  // purpose.
  vi.spyOn(console, 'warn').mockReturnValue()
  desk = await openServiceDesk()
  documents = new CloudDocuments(desk.client, desk.runtime.program.folders.userData)
  documents.setCloudAccount(7)
  templates = new FileTemplates(documents)
})
afterEach(() => {
  vi.restoreAllMocks()
  return desk.close()
})

/**
 * A function and not a constant, because the root changes with the account that is set.
 */
const folder = () => join(documents.cloudAccountRoot(), 'templates')
const storedIndex = () => JSON.parse(readFileSync(join(folder(), 'index.json'), 'utf8'))
const writeIndex = (index: object) => writeFileSync(join(folder(), 'index.json'), JSON.stringify(index))
const files = () => readdirSync(folder()).filter(name => name.endsWith('.docx'))

/**
 * The change receives a sound Word document and may damage or replace it, so each case differs
 * from a working file in a known way.
 */
async function source(name: string, change = (bytes: Uint8Array) => bytes): Promise<string> {
  const path = join(desk.runtime.program.folders.documents, name)
  writeFileSync(path, change(await wordDocument('# Contrato')))
  return path
}

/**
 * Throws the code when adding fails, so a broken preparation shows as itself and not as a puzzling
 * comparison later.
 */
async function added(name: string, input: object = {}) {
  const result = await templates.addFileTemplateFromPath(await source(name), fileTemplateInput(input))
  if (!result.ok) throw new Error(result.code)
  return result.value
}

async function titles(): Promise<string[]> {
  const result = await templates.listFileTemplates()
  // The default is marked with a star, and a failure becomes a list with its code, so one
  // comparison covers titles, default and errors.
  return result.ok ? result.value.map(({ title, isDefault }) => title + (isDefault ? '*' : '')) : [result.code]
}

test('a template that was removed is there again when it is saved in its tab', async () => {
  const { id } = await added('Lease.docx', { title: 'Our lease' })
  // Must be asked before the removal; afterwards the id is unknown and the path would be null.
  const path = templates.fileTemplatePath(id)!
  await templates.removeFileTemplate(id)
  expect([await titles(), files()]).toEqual([[], []])
  writeFileSync(path, await wordDocument('# An hour of work'))
  // Deliberately not awaited: the listing on the next line has to queue behind it. If it ran
  // first, its sweep would delete the file that was just saved.
  void templates.takeBack(path)
  expect([await titles(), files()]).toEqual([['Our lease'], [basename(path)]])
})

test('a template is added, changed, made the default and removed, for its account alone', async () => {
  // Two dialogs are prepared: the first returns a file, the second returns nothing, as when the
  // user cancels.
  desk.runtime.answers.open.push([await source('Lease.docx')], [])
  const picked = await templates.pickFileTemplate(desk.runtime.dialogs, undefined, 'pt', fileTemplateInput({ kind: 'contract' }))
  expect(picked).toMatchObject({ ok: true, value: { title: 'Lease', category: 'contract', kind: 'contract', sourceName: 'Lease.docx' } })
  expect(desk.runtime.shown.open[0]).toMatchObject({ title: 'Carregar modelo Word', filters: [{ extensions: ['docx', 'dotx'] }] })
  expect(await templates.pickFileTemplate(desk.runtime.dialogs, undefined, 'en', NO_INPUT)).toEqual({ ok: false, code: 'canceled' })
  expect(await templates.addFileTemplateFromTab(null, NO_INPUT)).toEqual({ ok: false, code: 'no-file' })

  const claim = await added('Claim.docx', { title: 'Petição: final?', category: 'claim' })
  expect(await templates.setDefaultFileTemplate(claim.id)).toEqual({ ok: true, value: claim.id })
  // The input has no title, so the old one stays, but its category is the default one and replaces
  // 'claim'. The default mark survives the change.
  expect(await templates.updateFileTemplate(claim.id, fileTemplateInput({ description: 'new' }))).toMatchObject({
    value: { title: 'Petição: final?', description: 'new', category: 'contract', isDefault: true },
  })
  expect(await titles()).toEqual(['Lease', 'Petição: final?*'])
  const path = templates.fileTemplatePath(claim.id)!
  // The colon and the question mark cannot stay in a file name. A file outside the cloud folder
  // has no stored name at all.
  expect([templates.storedTemplateFileName(path), templates.storedTemplateFileName(await source('a.docx'))]).toEqual([
    'Petição final.docx',
    null,
  ])

  documents.setCloudAccount(8)
  // Account 8 sees neither the template nor its path. The file still lies in a templates folder,
  // so its tab gets the bare file name instead of null.
  expect([await titles(), templates.fileTemplatePath(claim.id), templates.storedTemplateFileName(path)]).toEqual([[], null, basename(path)])
  documents.setCloudAccount(null)
  expect(await titles()).toEqual(['not-signed-in'])

  documents.setCloudAccount(7)
  expect(await templates.removeFileTemplate(claim.id)).toEqual({ ok: true, value: true })
  // Removing the default template also clears the default, and only the file of the other template
  // is left.
  expect([await titles(), files().length, await templates.defaultFileTemplate()]).toEqual([['Lease'], 1, { ok: true, value: null }])
  expect(await templates.removeFileTemplate(claim.id)).toEqual({ ok: false, code: 'not-found' })
})

test('only an open Word document becomes a template, and one that says it is a template becomes a document', async () => {
  // The cases stop at different checks: the extension, the first bytes, the missing document part,
  // the opening of the archive, the compound file signature and the size. The torn file keeps its
  // beginning and loses its last 100 bytes, where a zip has its directory, so only opening it
  // reveals the damage. The large one is a single byte over the limit.
  for (const [name, change, code] of [
    ['a.txt', (bytes: Uint8Array) => bytes, 'not-docx'],
    ['pdf.docx', () => Buffer.from('%PDF-1.7'), 'not-docx'],
    ['zip.docx', () => Buffer.from('PK\u0003\u0004 nothing of Word'), 'not-docx'],
    ['torn.docx', (bytes: Uint8Array) => bytes.subarray(0, -100), 'not-docx'],
    ['locked.docx', () => Buffer.from('d0cf11e0a1b11ae100', 'hex'), 'encrypted'],
    ['large.docx', () => Buffer.alloc(50 * 1024 * 1024 + 1), 'too-large'],
  ] as const) {
    expect(await templates.addFileTemplateFromPath(await source(name, change), NO_INPUT), name).toEqual({ ok: false, code })
  }
  expect(await templates.addFileTemplateFromPath('/nowhere/a.docx', NO_INPUT)).toEqual({ ok: false, code: 'not-found' })

  const zip = ZipArchive.open(await wordDocument('x'))
  const types = (await zip.text('[Content_Types].xml'))!
  // Turns a document into a template by its content type alone. The stored copy must get back
  // exactly the original text of that part.
  zip.set('[Content_Types].xml', types.replace('document.main', 'template.main'))
  const bytes = await zip.write()
  const result = await templates.addFileTemplateFromPath(await source('Contract.dotx', () => bytes), NO_INPUT)
  expect(result).toMatchObject({ ok: true, value: { title: 'Contract' } })
  expect(await ZipArchive.open(readFileSync(join(folder(), files()[0]!))).text('[Content_Types].xml')).toBe(types)
})

test('looking at the list removes nothing that is the user’s, whoever wrote the list', async () => {
  const [lease, claim] = [await added('Lease.docx'), await added('Claim.docx')]
  const stray = '00000000-0000-4000-8000-000000000000.docx'
  // Its name has the form of a template file but no row names it, so the next listing deletes it.
  writeFileSync(join(folder(), stray), '')
  // A newer version knows one category more.
  const index = storedIndex()
  // This row is no longer understood. It must vanish from the list that is shown, yet keep its
  // file, its place in the index and its role as default.
  index.templates[1].category = 'will'
  writeIndex({ ...index, defaultId: claim.id })
  // Lease has no star and Claim is absent, because the default belongs to the row that is not
  // understood.
  expect([await titles(), files().toSorted()]).toEqual([['Lease'], [`${lease.id}.docx`, `${claim.id}.docx`].toSorted()])
  await added('More.docx')
  // Adding a template rewrites the index, and the unknown row and the default come through
  // unchanged.
  expect(storedIndex()).toMatchObject({ templates: [{ id: lease.id }, { id: claim.id, category: 'will' }, {}], defaultId: claim.id })

  // Templates that are no array, broken JSON and a missing index all count as a lost list while
  // template files exist. Listing then sweeps nothing and adding is refused, so the three files
  // stay.
  for (const damage of [
    () => writeIndex({ templates: {} }),
    () => writeFileSync(join(folder(), 'index.json'), '{'),
    () => rmSync(join(folder(), 'index.json')),
  ]) {
    damage()
    expect([await titles(), await templates.addFileTemplateFromPath(await source('a.docx'), NO_INPUT)]).toEqual([
      [],
      { ok: false, code: 'failed' },
    ])
    expect(files().length).toBe(3)
  }
  // Without any template files there is nothing left to forget, so a new list may be started.
  for (const name of files()) rmSync(join(folder(), name))
  await added('New.docx')
  expect(await titles()).toEqual(['New'])
})

test('a template that was saved in its own tab shows its new size and time', async () => {
  const { id, size } = await added('Lease.docx')
  const path = templates.fileTemplatePath(id)!
  appendFileSync(path, 'more')
  // A minute ahead is well beyond the slack of five seconds, so the file's time replaces the
  // recorded one. The size grows by the four bytes of "more".
  const later = new Date(Date.now() + 60_000)
  utimesSync(path, later, later)
  expect(await templates.listFileTemplates()).toMatchObject({ value: [{ size: size + 4, updatedAt: later.toISOString() }] })
  // A record whose file has gone is dropped when the index is read.
  rmSync(path)
  expect(await titles()).toEqual([])
})
