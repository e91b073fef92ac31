/*
 * Runs the clients of the service against a fake desk whose routes answer with partly wrong JSON,
 * and checks what is left of each answer. A test sets an answer for a route, calls the client
 * function that asks for it, and compares the result. Lists drop the wrong record, a dossier drops
 * the wrong part of its profile or is refused, and long lists are cut. The desk is opened anew
 * before each test, so no route outlives its test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { registryListQuery } from '../../common/service-input'
import { answerJson } from '../../test/fakes/http-server'
import { openServiceDesk, type ServiceDesk } from '../../test/fakes/service-desk'
import { CloudDocuments } from './documents'
import { listPlaybooks, listReviewTasks } from './playbooks'
import { getRegistrySections, getRegistrySubject, listRegistrySubjects, registryCapabilities } from './registry/registry-client'

let desk: ServiceDesk
beforeEach(async () => void (desk = await openServiceDesk()))
afterEach(() => desk.close())

/**
 * Setting a route again replaces its earlier answer, which the loop over wrong dossiers below
 * relies on.
 */
const answer = (route: string, body: object) => desk.service.routes.set(route, (_, response) => answerJson(response, body))

test('one wrong field costs its own record and no other', async () => {
  const playbook = { id: 1, title: 'Lease', description: '', contractType: 'lease', rulesCount: 3, scope: 'service' }
  // Five items, of which one is sound: a null contract type, two values that are no records, and a
  // title that is an object all drop out without an error.
  answer('GET /api/office/playbooks', { items: [{ ...playbook, contractType: null }, 7, null, playbook, { ...playbook, title: {} }] })
  expect(await listPlaybooks(desk.client)).toEqual({ ok: true, value: [playbook] })

  const flags = { stop: 0, high: 0, info: 0 }
  const subject = { uuid: 'a', kind: 'organization', name: 'A, Lda', taxId: null, status: 'clean', openFlags: flags, checks: [] }
  // Each copy differs from the sound subject in one field, so its absence from the result can be
  // put down to that field. The sound one has a null taxId, which passes, while the number 509
  // does not.
  const wrong = [{ profile: 'none' }, { openFlags: 3 }, { checks: null }, { taxId: 509 }].map(field => ({ ...subject, ...field }))
  answer('GET /api/counterparty/subjects', { success: true, items: [...wrong, subject], total: 5 })
  // The total stays 5 although one item is left, because it is the count the service gave and not
  // the length of the list.
  expect(await listRegistrySubjects(desk.client, registryListQuery({}))).toEqual({ ok: true, value: { items: [subject], total: 5 } })

  answer('GET /api/counterparty/capabilities', { subjectKinds: ['organization'], limits: 'none' })
  // Limits that cannot be read do not block the user: no limit, nothing used, and available, since
  // only an explicit false counts as unavailable.
  expect(await registryCapabilities(desk.client)).toMatchObject({ value: { limits: { limit: null, used: 0, available: true } } })
})

test('a dossier lacks what is wrong in the profile, and is refused when its findings are', async () => {
  const flags = { stop: 0, high: 0, info: 0 }
  const profile = { name: 'A, Lda', phones: ['1'], founders: 7, heads: [{ name: 'Rui' }] }
  const subject = { uuid: 'a', kind: 'organization', name: 'A, Lda', status: 'clean', openFlags: flags, checks: [], flags: [], profile }
  answer('GET /api/counterparty/subjects/a', { success: true, subject })
  // The number given for founders and the absent finances both come out as empty lists, and the
  // sound fields beside them are kept.
  expect(await getRegistrySubject(desk.client, 'a')).toMatchObject({
    value: { profile: { name: 'A, Lda', phones: ['1'], founders: [], heads: [{ name: 'Rui' }], finances: [] } },
  })
  // A finding that has only its uuid refuses the whole dossier, where a list would have skipped
  // it.
  for (const wrong of [{ flags: null }, { flags: [{ uuid: 'f' }] }, { checks: 7 }, { checkedAt: {} }]) {
    answer('GET /api/counterparty/subjects/a', { success: true, subject: { ...subject, ...wrong } })
    expect(await getRegistrySubject(desk.client, 'a'), JSON.stringify(wrong)).toMatchObject({ ok: false, code: 'failed' })
  }

  const section = { id: 's', title: 'Accounts', columns: [{ key: 'a' }], rows: [{ key: '1', cells: {} }], rowCount: 1 }
  answer('GET /api/counterparty/subjects/a/sections', { sections: [{ ...section, columns: null }, section, { ...section, rows: [null] }] })
  expect(await getRegistrySections(desk.client, 'a')).toEqual({ ok: true, value: [section] })
})

test('no list is longer than what was asked for', async () => {
  const task = { id: 1, status: 'completed', documentName: 'a', playbookTitle: 'b', createdAt: '' }
  // The same task is repeated, so this also shows that equal ids are not merged: 30 of the 20,000
  // remain.
  answer('GET /api/office/playbooks/tasks', { items: Array(20_000).fill(task) })
  expect(await listReviewTasks(desk.client, 30)).toMatchObject({ value: { length: 30 } })

  const documents = new CloudDocuments(desk.client, desk.runtime.program.folders.userData)
  documents.setCloudAccount(7)
  const uuid = '0f8fad5b-d9cb-469f-a165-70867728950e'
  answer('GET /api/user/documents', { documents: Array(20_000).fill({ uuid, name: 'a.docx' }), totalCount: 20_000 })
  expect((await documents.listDocuments({ page: 1, search: '' }))?.documents.length).toBe(50)
})
