import { existsSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openServiceDesk, type ServiceDesk } from '../../../test/fakes/service-desk'
import { answerWithoutEnd } from '../../../test/fakes/http-server'
import { registryFailure } from './failures'
import { downloadRegistryPdf, forgetReports, keepReport, registryPdfFileName, type StateInTab } from './reports'

let desk: ServiceDesk
beforeEach(async () => void (desk = await openServiceDesk()))
afterEach(() => desk.close())

test('a report is saved under the name that the service gives it', () => {
  for (const [header, name] of [
    [`attachment; filename="plain.pdf"; filename*=UTF-8''Dossi%C3%AA%20A.pdf`, 'Dossiê A.pdf'],
    [`attachment; filename*=iso-8859-1''x; filename="plain"`, 'plain.pdf'],
    [`attachment; filename*=UTF-8''%E0%A4%A; filename=bare.PDF; size=7`, 'bare.pdf'],
    ['attachment; filename="..\\\\..//a:b?.pdf"', 'a b.pdf'],
    ['attachment; filename=" . "', 'report.pdf'],
    ['', 'report.pdf'],
  ] as const)
    expect(registryPdfFileName(header), header).toBe(name)
  expect(Buffer.byteLength(registryPdfFileName(`filename="${'Ж'.repeat(300)}"`))).toBeLessThan(255)
})

test('a report has an end, in bytes and in time', async () => {
  const download = (bodyMs?: number) =>
    downloadRegistryPdf(desk.client, 'a', new AbortController().signal, bodyMs).then(
      () => 'downloaded',
      error => registryFailure(error).code,
    )
  const route = 'GET /api/counterparty/subjects/a/pdf'
  desk.service.routes.set(route, (_, response) => response.writeHead(200, { 'Content-Length': 104_857_601 }).write('%PDF'))
  expect(await download()).toBe('too-large')
  desk.service.routes.set(route, (_, response) => answerWithoutEnd(response, '%PDF'))
  expect(await download()).toBe('too-large')
  desk.service.routes.set(route, (_, response) => response.writeHead(200).write('%PDF'))
  expect(await download(50)).toBe('offline')
  desk.service.routes.set(route, (_, response) => response.writeHead(200, { 'Content-Length': 9 }).write('%PDF', () => response.destroy()))
  expect(await download()).toBe('offline')
  expect(desk.service.server.busyConnections).toBe(0)
})

test('a copy that the user has written into is never replaced', async () => {
  const folder = join(desk.runtime.program.folders.userData, 'reports')
  let states: Record<string, Awaited<ReturnType<StateInTab>>> = {}
  const keep = async (text: string, fileName = 'A.pdf') => {
    const path = await keepReport(folder, { bytes: Buffer.from(text), fileName }, async path => states[path] ?? 'closed')
    expect(readFileSync(path, 'utf8')).toBe(text)
    return path
  }
  const copies = () => readdirSync(folder).filter(name => name.endsWith('.pdf'))

  const first = await keep('first')
  states = { [first]: 'shown' }
  expect([await keep('second'), copies()]).toEqual([first, ['A.pdf']])
  states = { [first]: 'unsaved' }
  const beside = await keep('third')
  expect([copies(), readFileSync(first, 'utf8')]).toEqual([['A-2.pdf', 'A.pdf'], 'second'])

  // The tab was closed without saving.
  states = {}
  writeFileSync(beside, 'third, with notes')
  await keep('fourth', 'B.pdf')
  await keep('fifth', 'C.pdf')
  expect(copies()).toEqual(['A-2.pdf', 'C.pdf'])
})

test('beside a report with notes one fresh copy is shown, again and again; without the company only what is unchanged and closed goes', async () => {
  const folder = join(desk.runtime.program.folders.userData, 'reports')
  let shown: string[] = []
  const stateInTab: StateInTab = async path => (shown.includes(path) ? 'shown' : 'closed')
  const keep = (text: string) => keepReport(folder, { bytes: Buffer.from(text), fileName: 'A.pdf' }, stateInTab)
  const written = await keep('first')
  writeFileSync(written, 'first, with notes')
  const fresh = await keep('second')
  shown = [fresh]
  expect([await keep('third'), await keep('fourth')]).toEqual([fresh, fresh])

  await forgetReports(folder, stateInTab)
  expect(readdirSync(folder)).toEqual(['A-2.pdf', 'A.pdf'])
  expect(readFileSync(written, 'utf8')).toBe('first, with notes')

  const other = join(folder, 'other')
  await keepReport(other, { bytes: Buffer.from('unchanged'), fileName: 'A.pdf' }, stateInTab)
  await forgetReports(other, stateInTab)
  expect(existsSync(other)).toBe(false)
})
