/*
 * Runs the projects code against a fake service on a fresh desk for each test, with two projects
 * and one document in place. ServiceProjects is tested for its answers, for the copies it keeps on
 * disk and for keeping accounts apart; TabProjects for which project a tab or an unsent file
 * belongs to. The shared `projects` is replaced in the middle of a test to play a restart, after
 * which only the files on disk carry anything over. Many steps build on the state left by earlier
 * ones in the same test, so their order matters.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { answerJson } from '../../../test/fakes/http-server'
import { openServiceDesk, type ServiceDesk } from '../../../test/fakes/service-desk'
import { addDocument, type ServiceProject } from '../../../test/fakes/service'
import { BegunFiles } from '../documents'
import { ServiceProjects, TabProjects } from '.'

/**
 * Both ids contain letters, so that upper-casing them in the tests really changes them.
 */
const LEASE = '0f8fad5b-d9cb-469f-a165-70867728950e'
const LOAN = '1f8fad5b-d9cb-469f-a165-70867728950e'
/**
 * The desk opens with this user signed in: the first test lists the Lease as the user's own
 * without any sign-in.
 */
const ANA = { id: 7 }
const RUI = { id: 8, firstName: 'Rui', lastName: 'Leal' }

let desk: ServiceDesk
let projects: ServiceProjects

beforeEach(async () => {
  desk = await openServiceDesk()
  const { firm } = desk.service
  firm.users.push(RUI)
  const blank = { cmNumber: null, folders: [], chats: [], updatedAt: '2026-10-01T09:00:00Z' }
  // One project is the user's own and the other is a colleague's with the user as a member, which
  // gives both values of isOwn.
  firm.projects.push(
    { ...blank, uuid: LEASE, name: 'Lease', ownerId: ANA.id, memberIds: [] },
    { ...blank, uuid: LOAN, name: 'Loan', ownerId: RUI.id, memberIds: [ANA.id] },
  )
  // The name starts with an invisible direction mark and ends in capitals. The tests expect it
  // back as 'Draft.DOCX' with the extension 'docx'.
  await addDocument(firm, RUI, { name: '\u202aDraft.DOCX', bytes: Buffer.from('A penalty of ten per cent.'), projectUuid: LOAN })
  projects = start()
})
afterEach(() => desk.close())

/** As a start of the program does, when the first page has asked who is signed in. */
function start(userId: number | null = ANA.id): ServiceProjects {
  const { client, runtime, account } = desk
  const userDataFolder = runtime.program.folders.userData
  const started = new ServiceProjects({ client, userDataFolder, authStatus: () => account.kestroAuthStatus() })
  // Binds the account to the token in use. Without this call the cached list and projectHolding
  // would answer null.
  started.setProjectsAccount(userId)
  return started
}

/**
 * Sorted, because the order of a directory listing is not promised. readdirSync throws for a
 * missing folder, so something must have been kept before.
 */
const kept = () => readdirSync(join(desk.runtime.program.folders.userData, 'kestro')).toSorted()

test('projects are listed with what they hold, also when the service is out of reach', async () => {
  const { faults, firm } = desk.service
  const list = await projects.listProjects()
  expect(list).toMatchObject({
    hasMore: false,
    projects: [
      { uuid: LEASE, isOwn: true },
      { uuid: LOAN, isOwn: false, ownerName: 'Rui Leal' },
    ],
  })
  const context = await projects.projectContext(LOAN.toUpperCase())
  const { uuid } = firm.documents[0]!
  expect(context).toMatchObject({
    value: { project: { uuid: LOAN, name: 'Loan' }, documents: [{ id: uuid, name: 'Draft.DOCX', ext: 'docx', editable: true }] },
  })

  // Answered from the kept contexts, so it depends on the projectContext call above. The second id
  // is a project's, which no context lists as a document.
  expect([projects.projectHolding(uuid), projects.projectHolding(LOAN)]).toEqual([LOAN, null])

  faults.set('GET /api/projects', 'broken')
  faults.set('GET /api/office/projects/:uuid/context', 'broken')
  // A new instance has nothing in memory, so with both routes broken the answers below must come
  // from the files.
  projects = start()
  // The kept copy differs from the fresh list in syncedAt alone, where 0 marks it as not just
  // fetched.
  expect(await projects.listProjects()).toEqual({ ...list, syncedAt: 0 })
  expect(projects.listProjectsCached()).toEqual({ ...list, syncedAt: 0 })
  expect(await projects.projectContext(LOAN)).toMatchObject({ ok: true, value: { syncedAt: 0 } })
  // This project was never opened, so there is no kept context to fall back on.
  expect(await projects.projectContext(LEASE)).toEqual({ ok: false, code: 'offline' })
  expect([projects.projectDocumentName(LOAN, uuid), projects.projectDocumentName(LEASE, uuid)]).toEqual(['Draft.DOCX', null])
})

test('a project that the service no longer shows is not shown from memory', async () => {
  await projects.projectContext(LOAN)
  // Takes away the Loan, which was added last. Its context has been kept by the call above, yet
  // 'not-found' must win over that copy.
  desk.service.firm.projects.pop()
  expect(await projects.projectContext(LOAN)).toEqual({ ok: false, code: 'not-found' })
  // Not a UUID, so it is refused before it can become part of a request's path.
  expect(await projects.projectContext('../users')).toEqual({ ok: false, code: 'not-found' })
})

test('nothing of one account is kept or shown under another', async () => {
  await projects.listProjects()
  await projects.projectContext(LOAN)
  // Signing out unbinds the account but leaves its files for a return; they go when the next line
  // but one binds another user.
  projects.setProjectsAccount(null)
  expect([projects.listProjectsCached(), kept()]).toEqual([null, ['project-contexts.json', 'projects.json']])
  await desk.signIn(RUI)
  projects.setProjectsAccount(RUI.id)
  expect([projects.listProjectsCached(), kept()]).toEqual([null, []])

  // Another user signs in while an answer is on its way, and before anybody has said who it is.
  desk.service.routes.set('GET /api/projects', async (_, response) => {
    // The request went out under Rui's token. An answer arriving after the change of user must be
    // neither returned nor kept.
    await desk.signIn(ANA)
    answerJson(response, { projects: [{ projectUuid: LOAN, name: 'Of Rui' }] })
  })
  expect([await projects.listProjects(), kept()]).toEqual([null, []])
  desk.service.routes.clear()
  // The account bound is still 8, but the token is now Ana's, so the owner is asked of authStatus
  // and the page is kept under 7.
  expect((await projects.listProjects())!.projects).toHaveLength(2)
  // The cached list is read for the bound account 8, and the file belongs to 7.
  expect(projects.listProjectsCached()).toBeNull()
})

test('a project is searched, and its documents are read in pieces', async () => {
  const [{ uuid, text }] = desk.service.firm.documents as [(typeof desk.service.firm.documents)[0]]
  text.status = 'COMPLETED'
  expect(await projects.searchProject(LOAN, 'penalty')).toMatchObject({ ok: true, value: { hits: [{ documentId: uuid }], searched: 1 } })
  expect(await projects.documentText(uuid, -5, 100)).toMatchObject({ ok: true, value: { id: uuid, text: text.text } })
  // The offset -5 is raised to 0, and the limit 100 to the shortest length, 200.
  expect(desk.service.server.requests.at(-1)!.path).toMatch(/offset=0&limit=200$/)
  // A 500 has no entry in the table of failures and ends as 'failed'; a cut connection is no
  // answer at all, hence 'offline'. The 401 must stay last, because it ends the sign-in that the
  // other cases need.
  for (const [fault, code] of [
    [{ status: 403, code: 'insufficient_scope' }, 'reauthorize'],
    [{ status: 500 }, 'failed'],
    [{ status: 409 }, 'not-ready'],
    ['cut', 'offline'],
    [{ status: 401 }, 'signed-out'],
  ] as const) {
    desk.service.faults.set('GET /api/office/documents/:id/text', fault)
    expect(await projects.documentText(uuid), JSON.stringify(fault)).toEqual({ ok: false, code })
  }
  expect([await projects.listProjects(), await projects.projectContext(LOAN)]).toEqual([null, { ok: false, code: 'signed-out' }])
})

test('a tab stays in its project while it keeps the file that it saved', async () => {
  let owner: string | null = '7'
  const begun = new BegunFiles(desk.runtime.program.folders.userData)
  const tabs = new TabProjects(
    () => owner,
    path => (path === '/cloud/a.docx' ? LOAN : null),
    () => begun,
  )
  const tab = await desk.runtime.openPage('docs')
  // Text that is no UUID binds nothing.
  tabs.bindTabToProject(tab, 'no project')
  expect(tabs.projectForTab(tab, null)).toBeNull()
  tabs.bindTabToProject(tab, LEASE.toUpperCase())
  // A file already known to lie in a project counts for more than the tab's own binding.
  expect([tabs.projectForTab(tab, null), tabs.projectForTab(tab, '/cloud/a.docx')]).toEqual([LEASE, LOAN])
  const lease: Pick<ServiceProject, 'uuid' | 'name'> = { uuid: LEASE, name: 'Lease' }
  expect([tabs.aiDocumentProject(tab, null, lease), tabs.aiDocumentProject(tab, null, { ...lease, uuid: LOAN })]).toEqual([
    lease,
    undefined,
  ])

  owner = '8'
  // A binding holds for the account that made it: hidden under 8, it is there again under 7.
  expect(tabs.projectForTab(tab, null)).toBeNull()
  owner = '7'
  // The user is asked once whether it is to go there, whatever becomes of its name and its tab.
  expect([tabs.tabSavedFile(tab, '/a.docx'), tabs.tabSavedFile(tab, '/a.docx')]).toEqual([{}, undefined])
  // Array elements are evaluated in order, so the rename comes before both lookups.
  expect([tabs.fileRenamed('/a.docx', '/new.docx'), tabs.projectOfUnsent('/a.docx'), tabs.projectOfUnsent('/new.docx')]).toEqual([
    true,
    null,
    LEASE,
  ])
  // The tab saved this path itself and keeps its project; opening /b.docx, a different file, ends
  // the tie.
  tabs.tabOpenedFile(tab, '/a.docx')
  expect(tabs.projectForTab(tab, '/a.docx')).toBe(LEASE)
  tabs.tabOpenedFile(tab, '/b.docx')
  expect(tabs.projectForTab(tab, '/b.docx')).toBeNull()

  // A crash before the first save.
  const [lost, restored] = [await desk.runtime.openPage('docs'), await desk.runtime.openPage('docs')]
  // Both tabs report the same begun document, so the project bound through the first is found
  // through the second.
  for (const page of [lost, restored]) tabs.documentBegun(page, 'new-1')
  tabs.bindTabToProject(lost, LEASE)
  expect([tabs.projectForTab(restored, null), tabs.tabSavedFile(restored, '/c.docx'), begun.unanswered()]).toEqual([
    LEASE,
    {},
    ['/new.docx', '/c.docx'],
  ])
  // Now it has a folder of its own.
  expect([tabs.tabSavedFile(restored, '/client/c.docx'), begun.unanswered()]).toEqual([
    { formerPath: '/c.docx' },
    ['/new.docx', '/client/c.docx'],
  ])
  // The question is now answered, so a later save under another name does not raise it again.
  begun.keepHere('/client/c.docx')
  expect(tabs.tabSavedFile(restored, '/client/d.docx')).toBeUndefined()
  tabs.forgetUnsent('/client/d.docx')
  // A forgotten path is not asked about again, but a save to a new path is.
  expect([tabs.tabSavedFile(restored, '/client/d.docx'), tabs.tabSavedFile(restored, '/client/e.docx')]).toEqual([undefined, {}])
  tabs.fileRenamed('/client/e.docx', '/client/f.docx')
  // The rename has carried the record along, so this save is no new file.
  expect(tabs.tabSavedFile(restored, '/client/f.docx')).toBeUndefined()
})
