/*
 * Runs CloudDocuments against an imitation of the service that is built anew before each test,
 * with real files in the folders of the desk. A test stores a document in the firm, opens it as a
 * local copy, changes files on both sides, and compares results, versions and request log. The
 * service is disturbed through its maps of faults and routes, which stay in force until they are
 * cleared or used up. A restart of the program is played by a second CloudDocuments on the same
 * folder, so what the two share is on the disk. An account has to be set before documents can be
 * opened or sent.
 */
import { existsSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openServiceDesk, type ServiceDesk } from '../../../test/fakes/service-desk'
import { addDocument, addVersion, type ServiceDocument, type ServiceUser } from '../../../test/fakes/service'
import { CloudDocuments, uploadFolderToProject } from '.'

/**
 * Stands for a project. Where a file must really arrive in it, the test first adds a project with
 * this id to the firm.
 */
const UUID = '0f8fad5b-d9cb-469f-a165-70867728950e'
/**
 * His id differs from 7, the account that startDocuments sets unless told otherwise, so that
 * setting his is a change of account.
 */
const RUI: ServiceUser = { id: 8, firstName: 'Rui' }

let desk: ServiceDesk
let documents: CloudDocuments

// The desk has to be there first, because startDocuments takes its client and folder from it.
// Warnings are silenced since many tests provoke failures.
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  desk = await openServiceDesk()
  documents = startDocuments()
})
// Only the object that the variable holds at the end is stopped here. A test that puts another in
// its place while the first is watching has to stop the first one itself.
afterEach(async () => {
  documents.stopWatchingCloudCache()
  vi.restoreAllMocks()
  await desk.close()
})

/** As a start of the program does. */
function startDocuments(userId: number | null = 7): CloudDocuments {
  // The folder is the same at every call, so a second object finds the registry and the copies of
  // the one before it, and nothing that was only in memory.
  const started = new CloudDocuments(desk.client, desk.runtime.program.folders.userData)
  started.setCloudAccount(userId)
  return started
}

/**
 * The default text has five bytes, which the tests on progress and on file size count on.
 */
function stored(name: string, text = 'first', owner = desk.service.firm.users[0]!): Promise<ServiceDocument> {
  return addDocument(desk.service.firm, owner, { name, bytes: Buffer.from(text) })
}

/**
 * The default is read at each call, so this uses the object that a test has put in place
 * meanwhile. The whole result goes into the error, so that a failing test shows the code.
 */
async function opened(document: ServiceDocument, by = documents): Promise<string> {
  const result = await by.openCloudDocument(document.uuid)
  if (result.status !== 'opened') throw new Error(JSON.stringify(result))
  return result.localPath
}

/**
 * These files lie outside of the folder of copies. The same name gives the same path again and
 * replaces the text.
 */
function localFile(name: string, text: string): string {
  const path = join(desk.runtime.program.folders.documents, name)
  writeFileSync(path, text)
  return path
}

const textOf = (path: string) => readFileSync(path, 'utf8')
const versionsOf = (document: ServiceDocument) => document.versions.map(({ bytes }) => Buffer.from(bytes).toString())
/**
 * Reading empties the log: a second call tells only what was asked since the first. Calling it
 * just to drop earlier requests is therefore useful.
 */
const asked = () => desk.service.server.requests.splice(0).map(({ method, path }) => `${method} ${path}`)
/**
 * Counts by way of the log and so empties it too. Asking where a file can be had ends in /file/url
 * and does not count.
 */
const downloads = () => asked().filter(request => request.endsWith('/file')).length
/**
 * Worked out at each call, because the folder depends on the account that is set.
 */
const registry = () => join(documents.cloudAccountRoot(), 'registry.json')

// The id is given in capitals and comes back in small letters in the progress, so both ways of
// writing it must lead to one copy.
test('a document opens as a local copy, which stays while its version is current, and holds what the user has changed', async () => {
  const lease = await stored('Lease.docx')
  const told: unknown[] = []
  const result = await documents.openCloudDocument(lease.uuid.toUpperCase(), { onProgress: progress => told.push(progress) })
  const path = await opened(lease)
  expect([result, textOf(path), told.at(-1)]).toEqual([
    { status: 'opened', localPath: path },
    'first',
    { docId: lease.uuid, received: 5, total: 5 },
  ])
  writeFileSync(path, 'changed here')
  // Also in the next run, and by the number that the document had before.
  const next = startDocuments()
  // The equal result means the same path: the number finds the copy that was filed under the uuid.
  // The project is given only here and must be remembered for the copy.
  expect(await next.openCloudDocument(lease.id, { projectUuid: UUID })).toEqual(result)
  // Three openings have led to one download. A second one would have written over the words of the
  // user.
  expect([textOf(path), next.projectOfCachedFile(path), downloads()]).toEqual(['changed here', UUID, 1])
  // Its next version belongs to the same project, wherever the user finds it.
  addVersion(desk.service.firm, lease, Buffer.from('second'))
  // The copy is changed and version 2 is there, so without this wish the answer would be a
  // question and no path.
  const newer = await next.openCloudDocument(lease.uuid, { wanted: 'current' })
  expect(next.projectOfCachedFile((newer as { localPath: string }).localPath)).toBe(UUID)
})

// The answer counts for the state that the copy has at that moment. Any later change of it makes
// the question due again.
test('whoever has changed a document without sending it is asked which version he wants, once for each change', async () => {
  const lease = await stored('Lease.docx')
  const open = (wanted?: 'own' | 'current') => documents.openCloudDocument(lease.uuid, { wanted })
  const path = await opened(lease)
  writeFileSync(path, 'changed here')
  // Leaving a save unsent does not answer this question: the next opening asks all the same.
  documents.keepHere(path)
  addVersion(desk.service.firm, lease, Buffer.from('second'))
  const question = { status: 'newer-version', serverVersion: 2, localVersion: 1 }
  expect([await open(), await open('own')]).toEqual([question, { status: 'opened', localPath: path }])
  // The newer version gets a file of its own, and the changed copy stays as it was. From then on a
  // plain opening leads to the newer file without asking.
  const newer = await open('current')
  expect(newer).toEqual({ status: 'opened', localPath: await opened(lease) })
  expect([textOf((newer as { localPath: string }).localPath), textOf(path)]).toEqual(['second', 'changed here'])
  writeFileSync(path, 'changed once more')
  // The older copy is changed after the answer, so the question returns with the same numbers, 2
  // at the service and 1 here.
  expect(await open()).toEqual(question)
})

// Two functions given to the constructor do the work: one makes the bytes to send from a file and
// what lies beside it, the other takes a downloaded file apart. Here a plus sign joins the two, so
// "changed" with "picture" beside it is sent as "changed+picture".
test('what a document needs beside it goes to the service inside of it, and has its place again where it arrives', async () => {
  const beside = (path: string): string => join(dirname(path), 'beside')
  documents = new CloudDocuments(desk.client, desk.runtime.program.folders.userData, {
    takeInside: async (path, bytes) => Buffer.from(`${new TextDecoder().decode(bytes)}+${textOf(beside(path))}`),
    putBeside: async path => {
      // The first download holds no plus sign, so its neighbour gets the word "none".
      const [own, other = 'none'] = textOf(path).split('+')
      writeFileSync(path, own!)
      writeFileSync(beside(path), other)
    },
  })
  documents.setCloudAccount(7)
  const note = await stored('Visit.md')
  const path = await opened(note)
  writeFileSync(path, 'changed')
  writeFileSync(beside(path), 'picture')
  expect(await documents.uploadVersion(path)).toMatchObject({ status: 'uploaded', versionNumber: 2 })
  expect(versionsOf(note)).toEqual(['first', 'changed+picture'])

  addVersion(desk.service.firm, note, Buffer.from('of a colleague+picture'))
  const newer = await opened(note)
  expect([textOf(newer), textOf(beside(newer))]).toEqual(['of a colleague', 'picture'])
  // Nothing has changed: what the program itself has put apart is no work of the user.
  await documents.uploadVersion(newer)
  // The file now holds "of a colleague" while the service has "of a colleague+picture". A
  // comparison of the file with the bytes as downloaded would see a change here and send a fourth
  // version.
  expect(note.versions).toHaveLength(3)
})

// Where there is nothing to look up, the answer is undefined at once and not a promise, which is
// why those calls are compared without waiting.
test('what is picked in a list of files opens in its current version, unless the user has changed it or a newer one stands beside it', async () => {
  const lease = await stored('Lease.docx')
  const first = await opened(lease)
  let isWorkLeft = false
  // The second argument is asked whether work is left in the file. It reads the variable when
  // called, so the test can change the answer between two calls.
  const currentCopy = (path: string) => documents.currentCopy(path, async () => isWorkLeft)
  expect(await currentCopy(first)).toBe(first)
  addVersion(desk.service.firm, lease, Buffer.from('of a colleague'))
  desk.service.faults.set('*', { status: 503 })
  // A service that does not answer must not keep the file from opening, so the old copy is given.
  expect(await currentCopy(first)).toBe(first)
  desk.service.faults.clear()
  isWorkLeft = true
  // Version 2 is there and can be had, but work that is left in the old copy keeps the user with
  // it.
  expect(await currentCopy(first)).toBe(first)
  isWorkLeft = false
  const second = (await currentCopy(first))!
  expect([textOf(second), textOf(first)]).toEqual(['of a colleague', 'first'])
  // The newer copy lies beside this one by now, so picking the older is taken as meant.
  expect(currentCopy(first)).toBeUndefined()

  addVersion(desk.service.firm, lease, Buffer.from('third'))
  writeFileSync(second, 'not sent yet')
  expect(currentCopy(second)).toBeUndefined()
  const own = localFile('Own.docx', 'text')
  await documents.uploadNew(own)
  // The user's own file was sent and is known to the service, yet it is left alone like any file
  // outside of the copies.
  expect(currentCopy(own)).toBeUndefined()
})

// Two copies of the lease lie here, and the newer has to win under each kind of disturbance. A
// document that was not opened before has nothing to fall back on and is told as offline.
test('without the service the newest version on this computer opens', async () => {
  const lease = await stored('Lease.docx')
  await opened(lease)
  addVersion(desk.service.firm, lease, Buffer.from('second'))
  const newer = await opened(lease)
  const other = await stored('Other.docx')
  for (const fault of [{ status: 503 }, 'silent', 'stalled', 'broken'] as const) {
    desk.service.faults.set('*', fault)
    expect(await opened(lease)).toBe(newer)
  }
  expect(await documents.openCloudDocument(other.uuid)).toEqual({ status: 'error', code: 'offline' })
})

test('only what an editor opens is downloaded, under a name that every file system takes', async () => {
  // Leading dots go, and signs that some systems forbid become underscores. The length is cut
  // twice over: 175 letters and the ending make 180 characters, while 117 Cyrillic letters of two
  // bytes each make 239 bytes with the ending, and one more would make 241. CON is a device name
  // on Windows. A bare "docx" is a name without an extension.
  for (const [name, local] of [
    ['..Lease: final?.docx', 'Lease_ final_.docx'],
    [`${'a'.repeat(190)}.docx`, `${'a'.repeat(175)}.docx`],
    [`${'Ж'.repeat(150)}.docx`, `${'Ж'.repeat(117)}.docx`],
    ['CON.docx', 'CON_.docx'],
    ['Call.mp3', undefined],
    ['docx', undefined],
  ] as const) {
    const result = await documents.openCloudDocument((await stored(name)).uuid)
    expect(result, name).toEqual(local ? { status: 'opened', localPath: expect.stringMatching(`/${local}$`) } : { status: 'not-editable' })
  }
  // Four of the six names can be opened. The other two are refused by their name, before any bytes
  // are fetched.
  expect(downloads()).toBe(4)
})

test('a download that breaks off says so and leaves nothing behind, and a copy keeps the file that stood there', async () => {
  const lease = await stored('Lease.docx', 'x'.repeat(100_000))
  const route = 'GET /api/documents/:id/versions/:version/file'
  const target = localFile('Copy.docx', 'old')
  for (const [fault, code] of [
    ['cut', 'offline'],
    ['broken', 'offline'],
    [{ status: 429 }, 'limit'],
    [{ status: 403, code: 'insufficient_scope' }, 'reauthorize'],
    [{ status: 500 }, 'failed'],
  ] as const) {
    // Only the route of the bytes is disturbed. The question where the file can be had still gets
    // its answer, so the failure comes during the download itself.
    desk.service.faults.set(route, fault)
    expect(await documents.openCloudDocument(lease.uuid)).toEqual({ status: 'error', code })
    expect(await documents.downloadCopy(lease.uuid, target)).toBe('error')
    // Folders may stay, files may not: neither a part of the download nor an entry in a registry.
    const left = readdirSync(documents.cloudAccountRoot(), { recursive: true, withFileTypes: true }).filter(entry => entry.isFile())
    // The old text must survive, and no half-written file may lie beside it. This holds only if
    // the bytes go elsewhere until they are complete.
    expect([left, textOf(target), readdirSync(dirname(target))]).toEqual([[], 'old', ['Copy.docx']])
  }
  desk.service.faults.clear()
  expect([await documents.downloadCopy(lease.uuid, target), textOf(target).length]).toEqual(['copied', 100_000])
  // A copy saved elsewhere belongs to the user and is tied to no document, so later saves of it
  // concern nobody.
  expect(documents.cloudMetaFor(target)).toBeNull()
})

test('a download without an end is refused, and the user can end one that takes long', async () => {
  const lease = await stored('Lease.docx')
  const target = localFile('Copy.docx', 'old')
  const route = `GET /api/documents/${lease.uuid}/versions/${lease.versions.at(-1)!.id}/file`
  // The answer begins with one byte and does not end, so a test gets past this only if the
  // download is given up.
  const begin = (headers: Record<string, string>) =>
    desk.service.routes.set(route, (_, response) => response.writeHead(200, headers).write('x'))
  // The size announced is 300 MiB, though one byte arrives. The refusal must therefore come from
  // the header and not from counting.
  begin({ 'Content-Length': String(300 * 1024 * 1024) })
  expect(await documents.openCloudDocument(lease.uuid)).toEqual({ status: 'error', code: 'too-large' })

  begin({})
  const cancel = () => documents.cancelTransfer(lease.uuid)
  // Progress is told at the first byte, and the cancelling comes from inside that call, in the
  // middle of the download.
  expect(await documents.openCloudDocument(lease.uuid, { onProgress: cancel })).toEqual({ status: 'canceled' })
  expect(await documents.downloadCopy(lease.uuid, target, cancel)).toBe('canceled')
  expect([textOf(target), readdirSync(dirname(target))]).toEqual(['old', ['Copy.docx']])

  // Also when the service has not answered at all.
  desk.service.faults.set('*', 'silent')
  const opening = documents.openCloudDocument(lease.uuid)
  // Without this wait the cancelling could come before the request has reached the service, and
  // would show nothing about one that is on its way.
  await expect.poll(() => desk.service.server.busyConnections).toBeGreaterThan(0)
  cancel()
  expect(await opening).toEqual({ status: 'canceled' })
  // The connection has to be given up as well, not just the answer to the caller.
  await expect.poll(() => desk.service.server.busyConnections).toBe(0)
})

test('the user can end an upload that takes long, and sends the file later', async () => {
  const path = localFile('claim.docx', 'claim')
  desk.service.faults.set('*', 'silent')
  // Both ways of sending are ended by the path of the file, while downloads are ended by the id of
  // the document.
  for (const upload of [() => documents.uploadNew(path), () => uploadFolderToProject(documents, UUID, [path], () => undefined)]) {
    const sending = upload()
    await expect.poll(() => desk.service.server.busyConnections).toBeGreaterThan(0)
    documents.cancelTransfer(path)
    // One way gives a single result and the other a list, so both are made into a list first. A
    // single file is told as canceled, one of a folder as failed.
    expect([await sending].flat()[0]!.status).toMatch(/canceled|failed/)
    await expect.poll(() => desk.service.server.busyConnections).toBe(0)
  }
  desk.service.faults.clear()
  // Not reused means that the attempts which were ended have left no document behind.
  expect(await documents.uploadNew(path)).toMatchObject({ status: 'uploaded', reused: false })
})

test('a full disk is told as what it is, and makes no failure of what was sent', async () => {
  const lease = await stored('Lease.docx')
  const part = join(documents.cloudAccountRoot(), 'files', lease.uuid, `${lease.versions[0]!.id}`, 'Lease.docx.part')
  mkdirSync(dirname(part), { recursive: true })
  // On Linux this device can be opened, but writing to it fails as on a full disk. The link lies
  // where the download writes its part, so the name must follow the layout of id, version and file
  // name.
  symlinkSync('/dev/full', part)
  expect(await documents.openCloudDocument(lease.uuid)).toEqual({ status: 'error', code: 'disk-full' })

  const path = await opened(lease)
  writeFileSync(path, 'mine')
  // Nothing can be written there.
  rmSync(registry())
  // A folder that is not empty stands where the registry belongs, so no file can be written or
  // moved there. The version has reached the service by then, and the result must say so.
  mkdirSync(join(registry(), 'full'), { recursive: true })
  expect(await documents.uploadVersion(path)).toEqual({ status: 'uploaded', versionNumber: 2 })
})

// The version that the copy stems from is compared with the one at the service. After the first
// upload the copy stands for version 2, so version 3 of somebody else is a conflict until the user
// insists.
test('a saved copy becomes the next version, and one of somebody else is covered only when the user says so', async () => {
  const lease = await stored('Lease.docx')
  const path = await opened(lease)
  writeFileSync(path, 'mine')
  expect(await documents.uploadVersion(path)).toEqual({ status: 'uploaded', versionNumber: 2 })
  expect(await opened(lease)).toBe(path)

  addVersion(desk.service.firm, lease, Buffer.from('theirs'))
  writeFileSync(path, 'mine again')
  expect(await documents.uploadVersion(path)).toEqual({ status: 'conflict', serverVersion: 3, localVersion: 2 })
  expect(await documents.uploadVersion(path, { force: true })).toEqual({ status: 'uploaded', versionNumber: 4 })
  // Covering takes nothing away: the version of the other stays in the list, below the new one.
  expect(versionsOf(lease)).toEqual(['first', 'mine', 'theirs', 'mine again'])

  // The service makes the first version current again: the newer work here is not taken for it.
  lease.versions.push(lease.versions[0]!)
  const old = await opened(lease)
  // What the service calls current decides, not which copy is newest. The first version comes as a
  // separate file, and the newer work stays untouched.
  expect([textOf(old), textOf(path)]).toEqual(['first', 'mine again'])
})

// The file keeps its name on the disk, so the service would get the same name three times. A free
// number is added instead, and after each upload the copy belongs to the newest document.
test('a copy that becomes a document of its own is told from the other by its name', async () => {
  const path = await opened(await stored('Lease.docx'))
  for (const words of ['on its own', 'and again']) {
    writeFileSync(path, words)
    expect(await documents.uploadNew(path)).toMatchObject({ status: 'uploaded', versionNumber: 1 })
  }
  expect(desk.service.firm.documents.map(({ name }) => name)).toEqual(['Lease.docx', 'Lease (2).docx', 'Lease (3).docx'])
})

// The result null means that there is no document to add a version to: the file was not sent
// before, or its document has been deleted. The caller can then send it as a new one.
test('a copy that the user saves to the service by himself stays the same document, unless that has gone', async () => {
  const lease = await stored('Lease.docx')
  const path = await opened(lease)
  writeFileSync(path, 'mine')
  expect(await documents.uploadCopy(path)).toEqual({ status: 'uploaded', versionNumber: 2 })
  addVersion(desk.service.firm, lease, Buffer.from('theirs'))
  writeFileSync(path, 'mine again')
  expect(await documents.uploadCopy(path)).toMatchObject({ status: 'conflict' })
  const own = localFile('Notes.docx', 'notes')
  expect(await documents.uploadCopy(own)).toBeNull()
  await documents.uploadNew(own)
  writeFileSync(own, 'more notes')
  expect(await documents.uploadCopy(own)).toEqual({ status: 'uploaded', versionNumber: 2 })
  expect(desk.service.firm.documents.map(({ name }) => name)).toEqual(['Lease.docx', 'Notes.docx'])
  await documents.deleteCloudDocument(lease.uuid)
  expect(await documents.uploadCopy(path)).toBeNull()
})

test('nothing is sent twice: not when the user asks twice, and not when only the answer was lost', async () => {
  const lease = await stored('Lease.docx')
  const path = await opened(lease)
  writeFileSync(path, 'mine')
  // The second call comes while the first is on its way and gets the same result, so one version
  // is made and not two.
  expect(await Promise.all([documents.uploadVersion(path), documents.uploadVersion(path)])).toEqual(
    Array(2).fill({ status: 'uploaded', versionNumber: 2 }),
  )
  writeFileSync(path, 'mine again')
  // With this fault the service does the work but its answer does not arrive. The 1 limits it to
  // one request, so the next attempt goes through.
  desk.service.faults.set('POST /api/documents/:id/versions', 'lost', 1)
  expect(await documents.uploadVersion(path)).toEqual({ status: 'error', code: 'offline' })
  // The number is 3 and not 4: the version that had arrived is recognized as the one just sent.
  expect(await documents.uploadVersion(path)).toEqual({ status: 'uploaded', versionNumber: 3 })
  expect(versionsOf(lease)).toEqual(['first', 'mine', 'mine again'])

  // He has gone on writing by then, or opens the document anew.
  for (const [sent, then] of [
    ['third', () => documents.uploadVersion(path)],
    ['fourth', () => documents.openCloudDocument(lease.uuid)],
  ] as const) {
    // The version sent arrives without our knowing, then the file is changed. The service is now
    // one version ahead, which must not be taken for the work of somebody else: no conflict on
    // sending and no question on opening.
    writeFileSync(path, sent)
    desk.service.faults.set('POST /api/documents/:id/versions', 'lost', 1)
    await documents.uploadVersion(path)
    writeFileSync(path, `${sent}, and more`)
    expect(await then()).toMatchObject({ status: expect.stringMatching(/^(uploaded|opened)$/) })
  }
  expect(await documents.uploadVersion(path)).toMatchObject({ status: 'uploaded' })
  // The first three versions were checked above. Each text appears once, also those whose answer
  // was lost.
  expect(versionsOf(lease).slice(3)).toEqual(['third', 'third, and more', 'fourth', 'fourth, and more'])

  const own = localFile('Notes.docx', 'notes')
  desk.service.faults.set('POST /api/office/documents', 'lost', 1)
  expect(await documents.uploadNew(own)).toEqual({ status: 'error', code: 'offline' })
  // The document of the first attempt is found again and not made a second time.
  expect(await documents.uploadNew(own)).toMatchObject({ status: 'uploaded', reused: true })
  expect(desk.service.firm.documents.map(({ name }) => name)).toEqual(['Lease.docx', 'Notes.docx'])

  desk.service.faults.set('DELETE /api/documents/:id', 'lost', 1)
  expect(await documents.deleteCloudDocument(lease.uuid)).toBe(false)
  // The document has already gone by the second attempt, and that counts as success.
  expect(await documents.deleteCloudDocument(lease.uuid)).toBe(true)
})

test('a file that cannot be sent says why, and is sent when the reason has gone', async () => {
  const { firm, faults, devices } = desk.service
  const own = localFile('Notes.docx', 'notes')
  // One byte more than 50 MiB. The empty log below shows that the size is checked before anything
  // is asked of the service.
  writeFileSync(join(dirname(own), 'Large.docx'), Buffer.alloc(50 * 1024 * 1024 + 1))
  expect(await documents.uploadNew(join(dirname(own), 'Large.docx'))).toEqual({ status: 'error', code: 'too-large' })
  expect(asked()).toEqual([])
  firm.documentsLeft = 0
  expect(await documents.uploadNew(own)).toEqual({ status: 'error', code: 'limit' })
  // There is room for one document. The next two attempts fail, and the last can succeed only
  // because they have not used that place.
  firm.documentsLeft = 1
  faults.set('POST /api/office/documents', 'broken', 1)
  expect(await documents.uploadNew(own)).toEqual({ status: 'error', code: 'offline' })
  devices.sessions.clear()
  expect(await documents.uploadNew(own)).toEqual({ status: 'error', code: 'signed-out' })
  await desk.signIn()
  // Signing in at the desk does not tell this object, so the account is set again.
  documents.setCloudAccount(7)
  const result = await documents.uploadNew(own)
  const { uuid } = firm.documents[0]!
  expect(result).toEqual({ status: 'uploaded', versionNumber: 1, documentId: uuid, name: 'Notes.docx', reused: false })
  // The user's own file is the copy now.
  expect(await documents.openCloudDocument(uuid)).toEqual({ status: 'opened', localPath: own })
})

test('another account sees nothing of the first, and nothing is sent in its name', async () => {
  const lease = await stored('Lease.docx')
  await documents.listDocuments({ page: 1, search: '' })
  const path = await opened(lease)
  writeFileSync(path, 'of Ana')
  // The user changes while a file is on its way.
  const sending = documents.uploadVersion(path)
  await desk.signIn(RUI)
  documents.setCloudAccount(RUI.id)
  expect(await sending).toEqual({ status: 'error', code: 'signed-out' })
  expect([documents.cloudMetaFor(path), documents.listCached(), versionsOf(lease)]).toEqual([null, null, ['first']])
  // For the second user this path stands for no document of his, so there is nothing to send it
  // to.
  expect(await documents.uploadVersion(path)).toEqual({ status: 'error', code: 'failed' })
  // The copy is recognized as that of another account, while a file in the documents folder
  // belongs to nobody in particular.
  expect([path, localFile('Own.docx', '')].map(copy => documents.isOfOtherAccount(copy))).toEqual([true, false])

  documents.setCloudAccount(null)
  expect([documents.cloudMetaFor(path), await documents.listDocuments({ page: 1, search: '' })]).toEqual([null, null])
  expect(await documents.openCloudDocument(lease.uuid)).toEqual({ status: 'error', code: 'signed-out' })

  await desk.signIn()
  documents.setCloudAccount(7)
  expect(documents.isOfOtherAccount(path)).toBe(false)
  // The unsent change has outlasted both changes of account and goes out under the first user
  // again.
  expect(await documents.uploadVersion(path)).toEqual({ status: 'uploaded', versionNumber: 2 })
})

test('no sign that turns the writing lets a program read as a document', async () => {
  // The sign turns the direction of what follows, so this name would be shown as "Lease exe.docx".
  // Without it the true ending is seen, and the file is not offered for editing.
  await stored('Lease \u202excod.exe')
  const page = await documents.listDocuments({ page: 1, search: '' })
  expect(page!.documents).toMatchObject([{ name: 'Lease xcod.exe', ext: 'exe', editable: false }])
})

test('the first page of the list is there without the service too', async () => {
  const lease = await stored('Lease.DOCX')
  await stored('Call.mp3')
  const first = { page: 1, search: '' }
  const page = await documents.listDocuments(first)
  expect(page).toMatchObject({ totalCount: 2, currentPage: 1, hasNextPage: false })
  expect(page!.documents.find(({ id }) => id === lease.uuid)).toMatchObject({
    name: 'Lease.DOCX',
    ext: 'docx',
    fileSize: 5,
    editable: true,
  })
  // Blanks around the word and the case of its letters do not matter. This search must not take
  // the place of the first page that is kept.
  expect((await documents.listDocuments({ page: 1, search: ' call ' }))!.documents.map(({ name }) => name)).toEqual(['Call.mp3'])

  desk.service.faults.set('GET /api/user/documents', 'broken')
  // The kept page is the same as before, told with a time of 0.
  expect(await documents.listDocuments(first)).toEqual({ ...page, syncedAt: 0 })
  // Only the first page without a search is kept, so for others null is the answer and not an
  // empty list.
  expect([await documents.listDocuments({ page: 2, search: '' }), await documents.listDocuments({ page: 1, search: 'x' })]).toEqual([
    null,
    null,
  ])
})

test('pruning removes what no document needs, and never unsent work', async () => {
  const lease = await stored('Lease.docx')
  const path = await opened(lease)
  const folder = dirname(dirname(path))
  // Makes a version folder with an unfinished download in it, whose last change lies the given
  // time back.
  const place = (name: string, ageMs: number): string => {
    const file = join(folder, name, 'Lease.docx.part')
    mkdirSync(dirname(file))
    writeFileSync(file, '')
    utimesSync(file, new Date(), new Date(Date.now() - ageMs))
    return name
  }
  place('old', 2 * 60 * 60 * 1000)
  // One minute old: this may be a download still running, so it stays, while the one of two hours
  // goes.
  place('running', 60_000)
  const own = localFile('Notes.docx', 'notes')
  await documents.uploadNew(own)
  rmSync(own)
  await documents.pruneCloudCache()
  expect(new Set(readdirSync(folder))).toEqual(new Set([basename(dirname(path)), 'running']))
  // The user's file is gone from the disk, yet what is known about it stays. It may only be out of
  // reach for a while.
  expect(documents.cloudMetaFor(own)).not.toBeNull()

  // The registry is damaged, or gone, and work was never sent.
  for (const damage of [() => writeFileSync(registry(), '{"files":'), () => renameSync(registry(), `${registry()}.gone`)]) {
    writeFileSync(path, 'not sent yet')
    damage()
    documents = startDocuments()
    await documents.pruneCloudCache()
    expect(textOf(path)).toBe('not sent yet')
    // It still belongs to its document, but nobody knows to which version.
    expect(await documents.uploadVersion(path)).toMatchObject({ status: 'conflict' })
    // The current version comes as a fresh copy, and the unsent text is not touched by that or by
    // the pruning after it.
    expect(textOf(await opened(lease))).toBe('first')
    await documents.pruneCloudCache()
    expect(textOf(path)).toBe('not sent yet')
  }
  // The unreadable registry is put aside under another name instead of being written over.
  expect(existsSync(`${registry()}.damaged`)).toBe(true)
})

test('a copy that the user renames is his document still, and no file that lies beside a copy is removed', async () => {
  const lease = await stored('Lease.docx')
  const path = await opened(lease)
  const [renamed, duplicate] = ['Final.docx', 'Lease copy.docx'].map(name => join(dirname(path), name)) as [string, string]
  writeFileSync(duplicate, 'a draft')
  renameSync(path, renamed)
  // Nobody is signed in just then.
  documents.setCloudAccount(null)
  // The new name has to be noted even without an account, or the copy would be lost to its
  // document at the next sign-in.
  documents.fileRenamed(path, renamed)
  documents.setCloudAccount(7)
  await documents.pruneCloudCache()
  writeFileSync(renamed, 'not sent yet')
  // The renamed file is opened and no new one is downloaded. The draft beside it is known to no
  // registry and stays all the same.
  expect([await opened(lease), textOf(renamed), textOf(duplicate)]).toEqual([renamed, 'not sent yet', 'a draft'])
  expect(await documents.uploadVersion(renamed)).toEqual({ status: 'uploaded', versionNumber: 2 })

  // Its own program has renamed it, and nobody has told.
  const unknown = join(dirname(path), 'Other.docx')
  renameSync(renamed, unknown)
  rmSync(duplicate)
  // The folder now holds a single file under a name that nobody has told. Pruning cannot know
  // whose work it is and leaves it.
  await startDocuments().pruneCloudCache()
  expect(textOf(unknown)).toBe('not sent yet')
})

test('a new file with the name of a deleted one that was sent stands for no document', async () => {
  const path = localFile('Lease.docx', 'of Silva')
  await documents.uploadNew(path)
  rmSync(path)
  // The path is the same as before, so without this word the new text would count as the next
  // version of the old document.
  documents.fileCreated(localFile('Lease.docx', 'of Costa'))
  expect([documents.cloudMetaFor(path), await documents.uploadCopy(path)]).toEqual([null, null])
})

// Three cases: changed and not asked about, changed but meant to stay here, and only read. Just
// the first is told at the start.
test('a save that the program has not asked about before its end is told at the next start, unless it is to stay here', async () => {
  const paths = [
    await opened(await stored('Lease.docx')),
    await opened(await stored('Mandate.docx')),
    await opened(await stored('Read.docx')),
  ]
  for (const path of paths.slice(0, 2)) writeFileSync(path, 'changed')
  documents.keepHere(paths[1]!)
  documents = startDocuments()
  const saves: string[] = []
  documents.watchCloudCache(({ name }) => saves.push(name))
  await expect.poll(() => saves).toEqual(['Lease.docx'])
  writeFileSync(paths[1]!, 'changed again')
  // The wish to keep a change here holds for that state of the file. The next save is told again.
  await expect.poll(() => saves).toEqual(['Lease.docx', 'Mandate.docx'])
})

test('what was begun in a matter or sent there, and saved since, is asked about at the next start, until the user has answered', async () => {
  const names = ['Begun.docx', 'Sent.docx', 'Same.docx', 'Last.docx']
  const [begun, sent, same, last] = names.map(name => localFile(name, 'text')) as [string, string, string, string]
  // This file belongs to the project without having been sent, so it has no document yet.
  documents.begunFiles!.add(begun, UUID)
  const { firm, devices } = desk.service
  const blank = { cmNumber: null, memberIds: [], folders: [], chats: [], updatedAt: '' }
  firm.projects.push({ ...blank, uuid: UUID, name: 'Sousa', ownerId: devices.user.id })
  for (const path of [sent, same, last]) await documents.uploadNew(path, { projectUuid: UUID, folderId: null, role: 'subject' })
  for (const path of [sent, same, last]) writeFileSync(path, 'changed')
  // The other was changed elsewhere: a matter may have hundreds of his files.
  for (const path of [sent, last]) documents.userIsAsked(documents.cloudMetaFor(path)!)
  const start = async (): Promise<string[]> => {
    documents = startDocuments()
    const saves: string[] = []
    // A file without a document has an empty id, and the added word makes that visible in the
    // list.
    documents.watchCloudCache(({ docId, name }) => saves.push(docId ? name : `${name}, new`))
    // This file is told last, so when it has come, the ones before it are in the list too.
    await expect.poll(() => saves).toContain('Last.docx')
    documents.stopWatchingCloudCache()
    return saves
  }
  expect(await start()).toEqual(['Begun.docx, new', 'Sent.docx', 'Last.docx'])
  for (const path of [begun, sent]) documents.keepHere(path)
  // Both answered files are silent now. The file that was begun still belongs to its project, for
  // the answer concerns the question only.
  expect([await start(), documents.begunFiles!.projectOf(begun)]).toEqual([['Last.docx'], UUID])
})

test('every save of a copy is told once, also when the file is replaced', async () => {
  const lease = await stored('Lease.docx')
  const saves: unknown[] = []
  documents.watchCloudCache(event => saves.push(event))
  const path = await opened(lease)
  const event = { docId: lease.uuid, name: 'Lease.docx', localPath: path }
  for (const [index, text] of ['one', 'two'].entries()) {
    // Many programs save like this: they write a new file and move it over the old one. A watch on
    // the old file alone would miss that.
    writeFileSync(`${path}.tmp`, text)
    renameSync(`${path}.tmp`, path)
    // Waiting here keeps the two saves apart. A save told twice would show as one entry too many.
    await expect.poll(() => saves).toEqual(Array(index + 1).fill(event))
  }
})

test('what is saved while an older state is on its way is told when that has arrived, whether or not it was told before', async () => {
  const { service } = desk
  const blank = { cmNumber: null, memberIds: [], folders: [], chats: [], updatedAt: '' }
  service.firm.projects.push({ ...blank, uuid: UUID, name: 'Sousa', ownerId: 7 })
  const lease = await stored('Lease.docx')
  const copy = await opened(lease)
  writeFileSync(copy, 'older')
  const [own, note] = [localFile('Own.docx', 'older'), localFile('Note.docx', 'older')]
  const saves: string[] = []
  documents.watchCloudCache(({ name }) => saves.push(name))
  // Puts a newer text into the file while the request is at the service, waits until the saves
  // told equal the given list, and then lets the service answer as usual. The route removes itself
  // first, so that only one request is held up.
  const savedMeanwhile = (route: string, path: string, told: readonly string[]): void => {
    service.routes.set(route, async (request, response) => {
      service.routes.delete(route)
      writeFileSync(path, 'newer text')
      await expect.poll(() => saves).toEqual(told)
      return service.answer(request, response)
    })
  }
  savedMeanwhile(`POST /api/documents/${lease.uuid}/versions`, copy, ['Lease.docx'])
  await documents.uploadVersion(copy)
  // What arrived was the older text, so the copy is told once more after the upload, although it
  // had been told before.
  await expect.poll(() => saves).toEqual(['Lease.docx', 'Lease.docx'])
  // His files outside of all projects are the user's business.
  savedMeanwhile('POST /api/office/documents', own, saves)
  await documents.uploadNew(own)
  savedMeanwhile('POST /api/office/documents', note, saves)
  await documents.uploadNew(note, { projectUuid: UUID, folderId: null, role: 'subject' })
  // The copy and the file in the project hold text that the service does not have. So does the
  // third file, but it lies in no project.
  expect(await documents.unanswered()).toEqual([copy, note])
  await expect.poll(() => saves.slice(2)).toEqual(['Note.docx'])
})

test('a folder goes into a project file by file, without those that lie there unchanged', async () => {
  const { firm, devices } = desk.service
  firm.projects.push({ uuid: UUID, name: 'Sousa', cmNumber: null, ownerId: 7, memberIds: [], folders: [], chats: [], updatedAt: '' })
  const paths = ['a.docx', 'b.pdf', 'c.md'].map(name => localFile(name, name))
  const told: unknown[] = []
  const upload = async (given = paths) => {
    // Emptied in place, because the callback below adds to this same list.
    told.length = 0
    const items = await uploadFolderToProject(documents, UUID, given, progress => told.push([progress.done, progress.current]))
    return items.map(({ status, code }) => code ?? status)
  }
  // A file that is missing does not stop the others. The code is given where there is one,
  // otherwise the status.
  expect(await upload([...paths, join(dirname(paths[0]!), 'gone.docx')])).toEqual(['uploaded', 'uploaded', 'uploaded', 'not-found'])
  // Progress is told before each file with the number of those done, and once more at the end
  // without a name.
  expect(told).toEqual([
    [0, 'a.docx'],
    [1, 'b.pdf'],
    [2, 'c.md'],
    [3, 'gone.docx'],
    [4, null],
  ])
  asked()
  writeFileSync(paths[1]!, 'changed')
  // Only the changed file is sent: one request for three files.
  expect([await upload(), asked().filter(request => request.startsWith('POST')).length]).toEqual([['already', 'uploaded', 'already'], 1])
  expect(firm.documents.map(({ name, versions }) => `${name} ${versions.length}`)).toEqual(['a.docx 1', 'b.pdf 2', 'c.md 1'])
  // Somebody else was faster.
  addVersion(firm, firm.documents[1]!, Buffer.from('theirs'))
  writeFileSync(paths[1]!, 'changed again')
  // Nobody is asked during the upload of a folder. Where somebody else has added a version, the
  // file becomes a document of its own and neither text covers the other.
  expect([await upload(), firm.documents.map(versionsOf).slice(1)]).toEqual([
    ['already', 'uploaded', 'already'],
    [['b.pdf', 'changed', 'theirs'], ['c.md'], ['changed again']],
  ])

  for (const path of paths) writeFileSync(path, 'newer')
  const stopping = new AbortController()
  // One done is told just before the second file, so the stop comes between two files. The first
  // is sent, and the rest are still listed, as failed without a code.
  const stopAtSecond = ({ done }: { done: number }): void => {
    if (done === 1) stopping.abort()
  }
  const stopped = await uploadFolderToProject(documents, UUID, paths, stopAtSecond, stopping.signal)
  expect(stopped.map(({ status, code }) => [status, code])).toEqual([
    ['uploaded', null],
    ['failed', null],
    ['failed', null],
  ])
  asked()

  for (const path of paths) writeFileSync(path, 'new')
  devices.sessions.clear()
  expect(await upload()).toEqual(['signed-out', 'signed-out', 'signed-out'])
  // After the first refusal the others are not tried, as they would be refused as well: one
  // request for three results. The progress still runs to its end.
  expect([asked().length, told.at(-1)]).toEqual([1, [3, null]])
})

test('what is written in the tab of a file goes to the service with it, and nothing does when the user does not save it', async () => {
  let written: string | undefined = 'as written'
  // The last argument is called with the path before a file is sent. It writes what the tab holds
  // and tells whether that was done; false means that the user did not save.
  documents = new CloudDocuments(desk.client, desk.runtime.program.folders.userData, undefined, async path => {
    if (written !== undefined) writeFileSync(path, written)
    return written !== undefined
  })
  documents.setCloudAccount(7)
  const { firm } = desk.service
  firm.projects.push({ uuid: UUID, name: 'Sousa', cmNumber: null, ownerId: 7, memberIds: [], folders: [], chats: [], updatedAt: '' })
  const sendFolder = async () => (await uploadFolderToProject(documents, UUID, [path], () => undefined))[0]!.status
  const path = localFile('claim.docx', 'older than its tab')
  // The file on the disk is older than its tab. That "as written" arrives shows that the bytes are
  // read after the tab was saved, not before.
  expect(await sendFolder()).toBe('uploaded')
  written = 'written since'
  expect(await sendFolder()).toBe('uploaded')
  written = undefined
  writeFileSync(path, 'older than its tab')
  // A refusal ends a single upload as canceled and one of a folder as failed. The older text on
  // the disk must not be sent in its place.
  expect([await documents.uploadCopy(path), await sendFolder()]).toEqual([{ status: 'canceled' }, 'failed'])
  expect(firm.documents.map(versionsOf)).toEqual([['as written', 'written since']])
})
