// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CloudDocumentPage, CloudSaveEvent } from '../../../main/service/records/cloud-documents'
import type { ServiceProjectEntry, ServiceProjectPage } from '../../../main/service/records/projects'
import { drawForTests } from '../../../test/fakes/react-page'
import { LocaleProvider } from '../../strings'
import { AccountProvider } from '../account/account'
import { Toasts } from '../patterns'
import { mockMain, tellSave, tellSent, tellSignIn, unmockMain } from '../mock'
import { DocumentsView } from './DocumentsView'
import { SavePrompts, enqueueSave } from './SavePrompts'
import { ProjectsView } from './ProjectsView'
import { SendFolderDialog, folderOutcomes, visibleProjects } from './SendFolderDialog'

// Many tests assign their own functions to `kestroDocs` or `kestroProjects`, so the mock is set up
// before and taken down after each one.
beforeEach(() => mockMain(0))
afterEach(unmockMain)
drawForTests()

/**
 * Tells the sign-in before rendering, as the views show their content only to a signed-in user.
 * The locale is fixed because the tests look for English texts.
 */
function show(view: React.ReactNode): void {
  tellSignIn({ phase: 'success', user: { id: 7 } })
  render(
    <LocaleProvider initial="en">
      <AccountProvider>{view}</AccountProvider>
    </LocaleProvider>,
  )
}

/**
 * The names steer the rows: one that starts with "Queued" is still pending, one that ends in
 * ".rtf" cannot be edited. Ids count from 1 in the order of the names, which is why a test can
 * expect '1' for the first. The time has no zone and is read as local, so noon falls on March 5
 * everywhere.
 */
function pageOf(...names: string[]): CloudDocumentPage {
  const documents = names.map((name, index) => ({
    id: `${index + 1}`,
    name,
    ext: name.split('.').at(-1)!,
    fileSize: 12_000_000,
    status: name.startsWith('Queued') ? 'PENDING' : 'COMPLETED',
    createdAt: '',
    updatedAt: '2024-03-05T12:00:00',
    editable: !name.endsWith('.rtf'),
  }))
  return { documents, totalCount: documents.length, currentPage: 1, hasNextPage: false, syncedAt: 1 }
}

test('an answer that a newer search has overtaken is dropped', async () => {
  const answers: ((page: CloudDocumentPage) => void)[] = []
  // Keeps the resolver of each request, so that the test decides when and in which order the
  // answers arrive.
  kestroDocs.list = vi.fn(() => new Promise<CloudDocumentPage>(resolve => answers.push(resolve)))
  show(<DocumentsView />)
  const search = await screen.findByRole('searchbox')
  for (const value of ['l', 'le', 'lease']) fireEvent.change(search, { target: { value } })
  // One request for the first list and one for "lease": the three quick changes lead to a single
  // search. So `answers[0]` belongs to the older request.
  await waitFor(() => expect(answers).toHaveLength(2))
  expect(kestroDocs.list).toHaveBeenLastCalledWith({ page: 1, search: 'lease' })
  // The newer request is answered first. In the usual order nothing would be overtaken, and the
  // test would prove nothing.
  act(() => answers[1]!(pageOf('Lease.docx')))
  await screen.findByText('Lease.docx')
  act(() => answers[0]!(pageOf('Old.docx')))
  expect(screen.queryByText('Old.docx')).toBeNull()
})

test('a document opens once however often it is pressed, and a refusal says what to do', async () => {
  kestroDocs.list = async () => pageOf('Lease.docx', 'Queued.docx', 'Notes.rtf')
  let answer = (_result: { status: 'error'; code: 'limit' }): void => undefined
  // The promise stays open until `answer` is called, so the second click comes while the first
  // opening is still under way.
  kestroDocs.open = vi.fn(() => new Promise<{ status: 'error'; code: 'limit' }>(resolve => (answer = resolve)))
  show(<DocumentsView />)
  const [open] = await screen.findAllByRole('button', { name: /^Lease\.docx/ })
  // 12,000,000 bytes divided by 1,048,576 are 11.44, shown as 11.4 MB.
  expect(open!.textContent).toContain('Mar 5, 2024 · 11.4 MB')
  fireEvent.click(open!)
  fireEvent.click(open!)
  act(() => answer({ status: 'error', code: 'limit' }))
  await screen.findByText('The monthly document limit of your plan is used up.')
  expect(kestroDocs.open).toHaveBeenCalledOnce()
  expect(screen.queryByRole('button', { name: /^Queued\.docx/ })).toBeNull()
  // `getByRole` throws when there is more than one match, so exactly one of the three rows offers
  // the download.
  expect(screen.getByRole('button', { name: 'Download' })).toBeTruthy()
})

test('documents that could not be read are not told as none, nor is one that cannot be opened told as a missing list', async () => {
  // Neither a kept list nor a new one: only then is there nothing to show, which is not the same
  // as an empty list.
  kestroDocs.listCached = async () => null
  kestroDocs.list = async () => null
  show(<DocumentsView />)
  await screen.findByText('Could not load the document list.')
  expect(screen.queryByText('No documents in Tarvon yet.')).toBeNull()
  // Replaced while the view is still mounted. Refresh now gets a list, so the failed opening that
  // follows must be told in words of its own.
  kestroDocs.list = async () => pageOf('Lease.docx')
  kestroDocs.open = async () => ({ status: 'error', code: 'failed' })
  fireEvent.click(screen.getByRole('button', { name: 'Refresh' }))
  fireEvent.click((await screen.findAllByRole('button', { name: /^Lease\.docx/ }))[0]!)
  await screen.findByText('Could not open the document. Try again.')
})

test('whoever has unsent changes and opens a document with a newer version gets the one that he chooses', async () => {
  kestroDocs.list = async () => pageOf('Lease.docx')
  // The first call, without `wanted`, brings up the question; the call after the choice carries it
  // and succeeds.
  kestroDocs.open = vi.fn(async (_id, wanted) =>
    wanted
      ? { status: 'opened' as const, localPath: '/copies/Lease.docx' }
      : { status: 'newer-version' as const, serverVersion: 4, localVersion: 3 },
  )
  show(<DocumentsView />)
  // Both rounds use the same mounted view, so the second also proves that the first choice is not
  // remembered: the question comes again.
  for (const [button, wanted] of [
    ['My changes', 'own'],
    ['Newer version', 'current'],
  ] as const) {
    fireEvent.click((await screen.findAllByRole('button', { name: /^Lease\.docx/ }))[0]!)
    const question = await screen.findByRole('dialog')
    expect(question.textContent).toContain('changes to version 3')
    fireEvent.click(within(question).getByRole('button', { name: button }))
    await waitFor(() => expect(kestroDocs.open).toHaveBeenLastCalledWith('1', wanted))
    expect(screen.queryByRole('dialog')).toBeNull()
  }
})

test('a version that somebody else has sent is covered only when the user says so', async () => {
  const save: CloudSaveEvent = { docId: '1', name: 'Lease.docx', localPath: '/copies/Lease.docx' }
  // Answers as the service does when its version is newer: a conflict unless `force` is set. The
  // unknown local version appears as a dash in the text below.
  kestroDocs.uploadVersion = vi.fn(async (_path, options) =>
    options?.force
      ? { status: 'uploaded' as const, versionNumber: 8 }
      : { status: 'conflict' as const, serverVersion: 7, localVersion: null },
  )
  show(<SavePrompts isVisible />)
  act(() => tellSave(save))
  // No key or pointer event came before, so `actedAt` is still -Infinity and only the 300 ms of
  // `SIGN_MS` pass before the question. `findByRole` waits up to a second by default. A click from
  // `fireEvent` brings no pointerdown with it and so does not start a rest.
  fireEvent.click(await screen.findByRole('button', { name: 'Upload' }))
  const conflict = await screen.findByRole('dialog', { name: 'This document changed in Tarvon' })
  expect(conflict.textContent).toContain('version 7; your copy is based on version —')
  kestroDocs.compareWithCurrent = vi.fn(async () => ({ opened: true }))
  // While the comparison runs, `isBusy` turns the label of the last button into "Uploading…". That
  // is why the Overwrite button is awaited afterwards and not fetched at once.
  fireEvent.click(within(conflict).getByRole('button', { name: 'Compare revisions' }))
  expect(kestroDocs.compareWithCurrent).toHaveBeenCalledWith(save.localPath)
  // He may look at both before he decides.
  const overwrite = await within(conflict).findByRole('button', { name: 'Overwrite' })
  // Without a given `detail` the event has 0, which is below the 2 of a second press, so the
  // overwriting goes ahead.
  fireEvent.click(overwrite)
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // The whole list of calls is compared: the first attempt must go without force, and only the
  // pressed Overwrite may set it.
  expect(vi.mocked(kestroDocs.uploadVersion).mock.calls).toEqual([
    [save.localPath, { force: false }],
    [save.localPath, { force: true }],
  ])
})

test('nobody covers a version by pressing twice, and a save that is not to be sent is remembered', async () => {
  const save: CloudSaveEvent = { docId: '1', name: 'Lease.docx', localPath: '/copies/Lease.docx' }
  kestroDocs.uploadVersion = vi.fn(async () => ({ status: 'conflict' as const, serverVersion: 7, localVersion: 6 }))
  kestroDocs.keepHere = vi.fn(async () => undefined)
  show(<SavePrompts isVisible />)
  act(() => tellSave(save))
  fireEvent.click(await screen.findByRole('button', { name: 'Upload' }), { detail: 1 })
  // Browsers count quick presses in `detail`, so 2 stands for the second half of a double click.
  // It hits Overwrite, which took the place of Upload, and `overwrite` ignores it.
  fireEvent.click(await screen.findByRole('button', { name: 'Overwrite' }), { detail: 2 })
  expect(kestroDocs.uploadVersion).toHaveBeenCalledOnce()
  // The conflict dialog has its own key and mounts anew, so `initialFocus` applies again and the
  // harmless button has the focus.
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Cancel'))
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  // Leaving the conflict only takes the question off the queue. `keepHere` belongs to the "Not
  // now" of the first question.
  expect(kestroDocs.keepHere).not.toHaveBeenCalled()

  // The queue is empty again after the cancel, so the same file can be asked about once more.
  act(() => tellSave(save))
  fireEvent.click(await screen.findByRole('button', { name: 'Not now' }))
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(vi.mocked(kestroDocs.keepHere).mock.calls).toEqual([[save.localPath]])
})

test('an upload that takes long need not be waited for', async () => {
  let end = (_answer: { status: 'canceled' }): void => undefined
  kestroDocs.uploadVersion = () => new Promise(resolve => (end = resolve))
  // Cancelling settles the open upload as 'canceled'. The dialog waits for that answer and does
  // not close on the press itself.
  kestroDocs.cancelUpload = vi.fn(async () => end({ status: 'canceled' }))
  show(<SavePrompts isVisible />)
  act(() => tellSave({ docId: '1', name: 'Lease.docx', localPath: '/copies/Lease.docx' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Upload' }))
  // The same button reads "Not now" until the sending has begun, so finding "Cancel" shows that
  // the upload is under way.
  fireEvent.click(await screen.findByRole('button', { name: 'Cancel' }))
  expect(kestroDocs.cancelUpload).toHaveBeenCalledWith('/copies/Lease.docx')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

test('an upload that is under way is not asked about again after a look at a document', async () => {
  // Never settles, so `isBusy` stays true to the end of the test.
  kestroDocs.uploadVersion = () => new Promise(() => undefined)
  let look!: (isAtHome: boolean) => void
  // A wrapper with its own state, so that `isVisible` can change without mounting `SavePrompts`
  // anew, which would lose its queue.
  function Prompts() {
    const [isAtHome, setIsAtHome] = useState(true)
    look = setIsAtHome
    return <SavePrompts isVisible={isAtHome} />
  }
  show(<Prompts />)
  act(() => tellSave({ docId: '1', name: 'Lease.docx', localPath: '/copies/Lease.docx' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Upload' }))
  // Each value gets an `act` of its own, so that the hidden state is really rendered in between.
  // `SavePrompts` keeps the dialog mounted there because it is busy; otherwise the question would
  // start from its beginning.
  for (const isAtHome of [false, true]) act(() => look(isAtHome))
  expect(screen.getByRole('dialog').textContent).toContain('Uploading…')
})

test('what the service has by now is no question any more', async () => {
  show(<SavePrompts isVisible />)
  act(() => tellSave({ docId: '', name: 'Claim.docx', localPath: '/documents/Claim.docx' }))
  await screen.findByRole('dialog', { name: 'Save to Tarvon' })
  // `onSent` takes the save off the queue by its `localPath`, so the path must be the one that was
  // told above.
  act(() => tellSent('/documents/Claim.docx'))
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('what cannot be sent as a version can still become a document of its own', async () => {
  // The code 'failed' for a document the service already has is what adds the copy button without
  // a conflict.
  kestroDocs.uploadVersion = async () => ({ status: 'error', code: 'failed' })
  // The answer carries no name but a version number. Any 'uploaded' answer settles the question,
  // so the dialog goes.
  kestroDocs.uploadNew = vi.fn(async () => ({ status: 'uploaded' as const, versionNumber: 1 }))
  show(<SavePrompts isVisible />)
  act(() => tellSave({ docId: '1', name: 'Lease.docx', localPath: '/copies/Lease.docx' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Upload' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Save as a copy' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(kestroDocs.uploadNew).toHaveBeenCalledWith('/copies/Lease.docx')
})

test('a version that is not sent because the sign-in has ended leaves a way to send it', async () => {
  // Ends the sign-in before it answers, the order that matters here: the queue is emptied and the
  // dialog gone by the time the error arrives.
  kestroDocs.uploadVersion = vi.fn(async () => {
    await kestroAccount.logout()
    return { status: 'error' as const, code: 'signed-out' as const }
  })
  const login = vi.spyOn(kestroAccount, 'login')
  // `Toasts` is rendered too, since after the sign-out the toast is the one place left where the
  // failure and the way to sign in can appear.
  show(
    <>
      <SavePrompts isVisible />
      <Toasts isVisible />
    </>,
  )
  act(() => tellSave({ docId: '1', name: 'Lease.docx', localPath: '/copies/Lease.docx' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Upload' }))
  await screen.findByText('Could not save the file to Tarvon.')
  expect(screen.queryByRole('dialog')).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: 'Sign in to Tarvon' }))
  expect(login).toHaveBeenCalledOnce()
})

test('a list of last time is told as old when the service does not answer, and not before', async () => {
  let answer = (_page: ServiceProjectPage): void => undefined
  // Serves as the kept list and as the later answer. `syncedAt` 0 marks a list that does not come
  // fresh from the service.
  const kept = { projects: [], syncedAt: 0 } as unknown as ServiceProjectPage
  const list = () => new Promise<ServiceProjectPage>(resolve => (answer = resolve))
  Object.assign(kestroProjects, { list, listCached: async () => kept })
  show(<ProjectsView />)
  await screen.findByText('No projects in Tarvon yet.')
  const old = 'Showing the last synced list; Tarvon is unreachable.'
  // The kept list is on show, yet the request is still open: `isLoading` holds the notice back.
  expect(screen.queryByText(old)).toBeNull()
  // The page is the same object as before, so it is the end of the loading alone that brings up
  // the notice.
  act(() => answer(kept))
  await screen.findByText(old)
})

test('projects that nobody can list are not told as none', async () => {
  // With null from both, `useProjectList` has no page once loading ends and reports
  // `isUnreachable`. Two views that use it are tested in turn.
  Object.assign(kestroProjects, { list: vi.fn(async () => null), listCached: async () => null })
  show(<ProjectsView />)
  await screen.findByText('Cannot reach Tarvon. Check your connection and try again.')
  // Takes the first view away, or its text would satisfy the search meant for the dialog.
  cleanup()
  show(<SendFolderDialog folder={{ id: 'p1', name: 'Costa' }} onClose={() => undefined} onOpenProject={() => undefined} />)
  await screen.findByText('Cannot reach Tarvon. Check your connection and try again.')
  expect(screen.queryByText('No projects in Tarvon yet.')).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  // Once for each of the two views as it mounted and once for "Try again". The count runs on, as
  // both share the same mock.
  expect(kestroProjects.list).toHaveBeenCalledTimes(3)
})

test('a double click begins one document in the project', async () => {
  const page = { projects: [{ uuid: 'a', name: 'Lease', filesCount: 0, chatsCount: 0, updatedAt: '' }], syncedAt: 1 }
  const newDocument = vi.fn(async () => undefined)
  Object.assign(kestroProjects, {
    list: async () => page,
    listCached: async () => page,
    // Never answers, so the project page stays as it is before its context has arrived.
    context: () => new Promise(() => undefined),
    newDocument,
  })
  show(<ProjectsView />)
  fireEvent.click(await screen.findByRole('button', { name: /^Lease/ }))
  // Sends the two clicks of a double click with the `detail` a browser would give them.
  for (const detail of [1, 2]) fireEvent.click(screen.getByRole('button', { name: 'New document in this project' }), { detail })
  expect(newDocument).toHaveBeenCalledOnce()
})

test('the keyboard goes into a project and back to its row', async () => {
  // The uuid equals the name. Claim is the second row, so a focus that merely fell on the first
  // one would fail the test.
  const [lease, claim] = ['Lease', 'Claim'].map(name => ({ uuid: name, name, filesCount: 0, chatsCount: 0, updatedAt: '' }))
  const page = { projects: [lease, claim], syncedAt: 1 } as unknown as ServiceProjectPage
  Object.assign(kestroProjects, { list: async () => page, listCached: async () => page, context: () => new Promise(() => undefined) })
  show(<ProjectsView />)
  fireEvent.click(await screen.findByRole('button', { name: /^Claim/ }))
  expect(document.activeElement).toBe(screen.getByRole('heading', { name: 'Claim' }))
  fireEvent.click(screen.getByRole('button', { name: /All projects/ }))
  // The list was unmounted meanwhile, so this is a new button, focused because its uuid is the
  // `leftUuid` of `Projects`.
  expect(document.activeElement).toBe(screen.getByRole('button', { name: /^Claim/ }))
})

test('the question about a saved copy takes no press that was meant for something else', () => {
  vi.useFakeTimers()
  show(<SavePrompts isVisible />)
  // Moves the clock on and names the stage of `AfterRest` that is then on the page. The button is
  // looked for first, as only a backdrop without the question means 'comes'.
  const after = (ms: number): string => {
    void act(() => vi.advanceTimersByTime(ms))
    if (screen.queryByRole('button', { name: 'Not now' })) return 'there'
    return document.querySelector('.ui-backdrop') ? 'comes' : 'waits'
  }
  fireEvent.keyDown(document.body, { key: 's' })
  act(() => tellSave({ docId: '1', name: 'Lease.docx', localPath: '/copies/Lease.docx' }))
  // The key was pressed at 0 ms, and 900 ms are less than the rest of 1,000.
  expect(after(900)).toBe('waits')
  // The movement at 900 ms starts the rest anew, until 1,900. So it still waits at 1,800, and at
  // 2,000 the page is dark.
  fireEvent.pointerMove(document.body)
  expect([after(900), after(200)]).toEqual(['waits', 'comes'])
  // It was on its way before the page became dark.
  fireEvent.pointerDown(document.body)
  // The press at 2,000 ms sends it back to waiting. At 2,900 the rest is not over, at 3,100 the
  // page is dark. The 300 ms of the sign begin when that `act` has finished, so the question is
  // there at 3,400.
  expect([after(900), after(200), after(300)]).toEqual(['waits', 'comes', 'there'])
  // In the question itself presses are its own.
  fireEvent.keyDown(document.body, { key: 'Tab' })
  // In the stage 'there' `AfterRest` no longer listens, so a key cannot take the question away.
  expect(after(0)).toBe('there')
  vi.useRealTimers()
})

test('a file that is saved again is asked about in its old place', () => {
  // `docId` numbers the saves, so the result shows which of the two saves of 'a' is left.
  const saves = ['a', 'b', 'a'].map((localPath, index) => ({ localPath, docId: `${index}`, name: '' }))
  // The third save has the path of the first and replaces it at index 0; 'b' keeps its place.
  // Hence '2' before '1', and no '0'.
  expect(saves.reduce<CloudSaveEvent[]>(enqueueSave, []).map(({ docId }) => docId)).toEqual(['2', '1'])
})

test('the user finds his own matters first, by name or number, and every file has an outcome', () => {
  // Holds only the three fields that `visibleProjects` reads, hence the cast.
  const project = (name: string, isOwn: boolean, cmNumber: string | null = null) =>
    ({ name, isOwn, cmNumber }) as unknown as ServiceProjectEntry
  // The project of somebody else stands first, so the expected order comes about only by sorting.
  const projects = [project('Foreign lease', false), project('Own lease', true), project('Ação', true, 'HV-LEASE-1')]
  expect(visibleProjects(projects, 'acao')).toEqual([projects[2]])
  // The spaces are trimmed and case does not count. The third project matches by its number alone,
  // and the two own ones keep their order.
  expect(visibleProjects(projects, ' LEASE ').map(({ name }) => name)).toEqual(['Own lease', 'Ação', 'Foreign lease'])
  const answered = { path: '/b.docx', name: 'b.docx', status: 'uploaded', documentId: '1', code: null } as const
  // The answered file comes first although it was sent second. The other gets its name from its
  // path.
  expect(folderOutcomes(['/f/a.docx', '/b.docx'], [answered])).toEqual([
    answered,
    { path: '/f/a.docx', name: 'a.docx', status: 'failed', documentId: null, code: 'failed' },
  ])
})
