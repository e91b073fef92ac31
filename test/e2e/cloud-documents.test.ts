// A document of the service in the real program: opened, changed, sent back, and not lost when somebody else was faster.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { docxToText } from '../../main/docx'
import { inText } from '../fakes/document-text'
import { startProgram, type StartedProgram } from '../fakes/program'
import { pageInSight } from '../fakes/steered-browser'
import { testFolder } from '../fakes/test-folder'
import { addDocument, addVersion, startFakeLegalService, wordDocument, type FakeLegalService } from '../fakes/service'

const userData = testFolder()
let service: FakeLegalService
let program: StartedProgram | undefined

beforeAll(async () => {
  service = await startFakeLegalService()
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
})

test('a saved copy is offered as the next version, and as a copy of its own after a conflict', async () => {
  const { firm, server } = service
  const lease = await addDocument(firm, firm.users[0]!, { name: 'Lease.docx', bytes: await wordDocument('The rent is due.') })
  const lastText = () => docxToText(lease.versions.at(-1)!.bytes)
  const env = { DOVETRAIL_LANG: 'en', DOVETRAIL_DEVELOPMENT: '1', KESTRO_API_BASE_URL: server.url }
  program = await startProgram({ userData, env })
  const { keyboard } = program.window
  const home = await program.page('shell')
  const press = (name: string) => home.getByRole('button', { name, exact: true }).last().click()

  const signIn = async (name: string): Promise<void> => {
    await press('Sign in to Tarvon')
    await home.getByText(name).first().waitFor()
    await keyboard.press('Escape')
  }

  await home
    .getByRole('button', { name: /Settings$/ })
    .last()
    .click()
  await signIn('ana.sousa')
  await press('Documents')
  await home.getByText('Lease.docx').click()
  const docs = await program.page('docs')
  const write = async (words: string): Promise<void> => {
    await inText(docs, 'The rent is due').click()
    await keyboard.press('End')
    await keyboard.type(words)
    await keyboard.press('Control+s')
    await docs.getByRole('status').getByText('Saved', { exact: true }).waitFor()
    await press('Tarvon Office (beta)')
  }

  await write(' Always.')
  await press('Upload')
  await expect.poll(lastText).toContain('The rent is due. Always.')

  addVersion(firm, lease, await wordDocument('Of a colleague.'))
  await home.getByRole('button', { name: 'Recent' }).click()
  await press('Lease.docx')
  await write(' On Mondays.')
  await press('Upload')
  await home.getByText('This document changed in Tarvon').waitFor()
  await press('Compare revisions')
  const compared = await program.page('docs', 2)
  await compared.locator('[role=deletion]', { hasText: 'Of a colleague' }).first().waitFor()
  await keyboard.press('Control+w')
  await program.window.getByRole('button', { name: "Don't Save" }).click()
  // The question was put off.
  await press('Tarvon Office (beta)')
  await press('Upload')
  await press('Save as a copy')
  await expect.poll(() => firm.documents.length).toBe(2)
  // The list on show leads to it.
  await home.locator('.file-row').getByText('Lease (2).docx').waitFor()
  expect(await lastText()).toContain('Of a colleague.')
  expect(await docxToText(firm.documents[1]!.versions[0]!.bytes)).toContain('Always. On Mondays.')
  // Here too it stands beside the other under a name of its own.
  await press('Documents')
  await home.getByText('Lease.docx', { exact: true }).last().click()
  const titles = async () => (await home.evaluate(() => globalThis.ruVadazeTabs.list())).map(({ title }) => title)
  await expect.poll(titles).toEqual(['Tarvon Office (beta)', 'Lease (2).docx', 'Lease.docx'])
  await press('Tarvon Office (beta)')

  // A colleague at the same computer.
  await home
    .getByRole('button', { name: /Settings$/ })
    .last()
    .click()
  await press('Sign out')
  service.devices.user = { id: 8, email: 'rui.leal@firm.example' }
  await signIn('rui.leal')
  await home.getByRole('button', { name: 'Recent' }).click()
  await home.getByText('No recent files').waitFor()
})

test('a document that was begun in a project is sent there', async () => {
  const { firm } = service
  const project = {
    uuid: crypto.randomUUID(),
    name: 'Leal against Costa',
    cmNumber: null,
    ownerId: 8,
    memberIds: [],
    folders: [],
    chats: [],
  }
  firm.projects.push({ ...project, updatedAt: firm.now() })
  const { keyboard } = program!.window
  const home = await program!.page('shell')
  await home.getByRole('button', { name: 'Projects', exact: true }).click()
  await home.getByText(project.name).click()
  await home.getByRole('button', { name: 'New document in this project' }).click()
  const docs = await pageInSight(program!.window)
  await docs.locator('.text p').first().click()
  await keyboard.type('The claim is denied.')
  await keyboard.press('Control+s')
  await docs.getByRole('status').getByText('Saved', { exact: true }).waitFor()
  // Unsaved, and sent all the same.
  await keyboard.type(' It is late.')
  await home.getByRole('button', { name: 'Tarvon Office (beta)' }).last().click()
  // Nobody has to look for it to find out that it is not there.
  const question = home.getByRole('dialog', { name: 'Save to Tarvon' })
  await question.getByRole('button', { name: 'Upload' }).click()
  const sent = () => firm.documents.filter(({ projectUuid }) => projectUuid === project.uuid)
  await expect.poll(sent).toHaveLength(1)
  expect(await docxToText(sent()[0]!.versions[0]!.bytes)).toContain('It is late.')

  // He goes on in the same file, and it in the matter.
  await home.getByRole('button', { name: 'The claim is denied.docx' }).first().click()
  await inText(docs, 'The claim is denied').click()
  await keyboard.press('End')
  await keyboard.type(' With costs.')
  await keyboard.press('Control+s')
  await docs.getByRole('status').getByText('Saved', { exact: true }).waitFor()
  await home.getByRole('button', { name: 'Tarvon Office (beta)' }).last().click()
  await home.getByRole('dialog', { name: 'Upload a new version?' }).getByRole('button', { name: 'Upload' }).click()
  await expect.poll(() => docxToText(sent()[0]!.versions.at(-1)!.bytes)).toContain('With costs.')
})

test('what a colleague has written since stands in a document that is picked among the recent files', async () => {
  const { firm } = service
  const will = await addDocument(firm, service.devices.user, { name: 'Will.docx', bytes: await wordDocument('To my son.') })
  const home = await program!.page('shell')
  const pick = async (list: string): Promise<void> => {
    await home.getByRole('button', { name: 'Tarvon Office (beta)' }).last().click()
    await home.getByRole('button', { name: list }).first().click()
    await home.getByText(will.name, { exact: true }).last().click()
  }
  await pick('Documents')
  const first = await pageInSight(program!.window)
  await first.getByText('To my son.').waitFor()
  await program!.closeTab()
  addVersion(firm, will, await wordDocument('To my daughter.'))
  await pick('Recent')
  const second = await pageInSight(program!.window)
  await second.getByText('To my daughter.').waitFor()
})

test('what is typed while a document is on its way from the service is for that document, and for nobody when it does not come', async () => {
  const { firm, routes } = service
  const bytes = await wordDocument('The deed.')
  const deed = await addDocument(firm, service.devices.user, { name: 'Deed.docx', bytes })
  const typed = 'Each party bears its own costs. '
  const home = await program!.page('shell')
  const toHome = () => home.getByRole('button', { name: 'Tarvon Office (beta)' }).last().click()
  await toHome()
  await home.getByRole('button', { name: 'Documents', exact: true }).click()
  // Typed in the home screen it would be found there.
  const search = home.getByPlaceholder('Search documents')
  const openDeed = async (status: number): Promise<void> => {
    let answer = (): void => undefined
    const isAsked = new Promise<void>(resolve => {
      routes.set(`GET /api/documents/${deed.uuid}/versions/${deed.versions[0]!.id}/file`, (_, response) => {
        answer = () => void response.writeHead(status).end(bytes)
        resolve()
      })
    })
    await search.focus()
    await home.getByText(deed.name).click()
    await program!.type(typed)
    await isAsked
    answer()
  }

  await openDeed(500)
  await home.getByRole('alert').waitFor()
  await expect.poll(() => home.evaluate(() => document.hasFocus())).toBe(true)
  await openDeed(200)
  const docs = await pageInSight(program!.window)
  await docs.getByText(`${typed}The deed.`).waitFor()
  await toHome()
  expect(await search.inputValue()).toBe('')
})

test('the name of a copy can be typed before the service has told that of its document', async () => {
  const { firm, routes } = service
  const hearing = await addDocument(firm, service.devices.user, { name: 'Hearing.mp3', bytes: new Uint8Array(1) })
  const home = await program!.page('shell')
  await home.getByRole('button', { name: 'Refresh' }).click()
  const isAsked = new Promise<() => void>(resolve => {
    routes.set(`GET /api/documents/${hearing.uuid}`, (_, response) => resolve(() => void response.writeHead(500).end()))
  })
  await home.getByRole('button', { name: 'Download' }).click()
  await program!.type('Witness')
  ;(await isAsked)()
  await expect.poll(() => program!.window.getByRole('dialog').getByRole('textbox').last().inputValue()).toBe('Witness')
})
