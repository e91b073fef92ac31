/*
 * Checks the stored list of cloud projects against a tool object that answers from an array in
 * memory. The tests change that array, the key or the hook that runs during a listing, then look
 * at the returned list, the number of runs and the file on disk. A new `CloudProjects` over the
 * same folder shows what was really stored.
 */
import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { CloudProjects, cloudProjectExternalUrl } from './past-projects'
import type { CloudTool } from './tool-process'

interface Told {
  project_id: string
  title: string
  type: string
  ctime: string
}

let folder: string
let key: string
/** What the cloud holds, newest last. */
let told: Told[]
let runs: number
/**
 * Called in the middle of each run, so that a test can change the account while a page is being
 * read.
 */
let whileListing: () => void

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dovetrail-cloud-projects-'))
  key = 'key'
  told = [
    { project_id: 'a', title: 'Lease', type: 'docs_agent', ctime: '2026-10-01T10:00:00+0200' },
    { project_id: 'b', title: 'Fees', type: 'sheet', ctime: '2026-10-01T10:00:00' },
  ]
  runs = 0
  whileListing = () => undefined
})
afterEach(() => rmSync(folder, { recursive: true }))

function start(): CloudProjects {
  const tool = {
    hasVrxAuth: async () => key !== '',
    vrxApiKey: async () => key,
    runVrx: async (args: readonly string[]) => {
      runs++
      whileListing()
      // Without the option `indexOf` gives -1, so the first argument is read, which is no number,
      // and the offset becomes 0.
      const offset = Number(args[args.indexOf('--offset') + 1]) || 0
      const projects = told.slice(offset, offset + 100)
      return { data: { projects, total: told.length, has_more: offset + projects.length < told.length } }
    },
  }
  return new CloudProjects(tool as unknown as CloudTool, folder)
}

const store = () => join(folder, 'cloud-projects.json')

test('the list is there at once, and read again only when it has changed', async () => {
  const projects = start()
  expect(await projects.readCloudProjectsStore()).toBeNull()
  // Both calls must share one promise: the very same object comes back after a single run.
  const [list, same] = await Promise.all([projects.syncCloudProjects(), projects.syncCloudProjects()])
  expect([list === same, runs]).toEqual([true, 1])
  // 10:00 at +0200 is 8:00 UTC, while the time without a zone counts as 10:00 UTC, so "b" is newer
  // and comes first. "docs_agent" starts with "docs", but "sheet" does not start with "sheets" and
  // becomes "other".
  expect(list.projects).toEqual([
    { projectId: 'b', title: 'Fees', kind: 'other', ctimeMs: Date.UTC(2026, 9, 1, 10), projectUrl: '/agents?id=b' },
    { projectId: 'a', title: 'Lease', kind: 'docs', ctimeMs: Date.UTC(2026, 9, 1, 8), projectUrl: '/agents?id=a' },
  ])
  expect(await start().readCloudProjectsStore()).toEqual(list)

  const written = statSync(store()).mtimeMs
  expect(await projects.syncCloudProjects()).toEqual(list)
  // An unchanged time of writing shows that an equal list is not written again.
  expect(statSync(store()).mtimeMs).toBe(written)
  told[0]!.title = 'Lease, signed'
  expect((await projects.syncCloudProjects()).projects[1]!.title).toBe('Lease, signed')
})

test('long lists come in pages up to a bound, and no project twice', async () => {
  // Entry 150 repeats the id p0. Ten pages of 100 reach the bound of 1000 entries, which leaves
  // 999 different projects.
  told = Array.from({ length: 1500 }, (_, index) => ({ project_id: `p${index === 150 ? 0 : index}`, title: '', type: 'slides', ctime: '' }))
  expect((await start().syncCloudProjects()).projects).toHaveLength(999)
  expect(runs).toBe(10)
})

test('an account never sees the list of another', async () => {
  const projects = start()
  await projects.syncCloudProjects()
  key = ''
  expect([await projects.readCloudProjectsStore(), await projects.syncCloudProjects()]).toEqual([
    null,
    { available: false, projects: [], syncedAt: 0 },
  ])
  // Being signed out hides the list but keeps the file; only reading it under another key removes
  // it.
  expect(existsSync(store())).toBe(true)
  key = 'another'
  expect([await projects.readCloudProjectsStore(), existsSync(store())]).toEqual([null, false])
  // The key changes during the run, so the check after the page fails before anything is written.
  whileListing = () => void (key = 'key')
  await expect(projects.syncCloudProjects()).rejects.toThrow('account changed')
  expect(existsSync(store())).toBe(false)
})

test('only paths on the site of the cloud are opened', () => {
  expect(cloudProjectExternalUrl('/agents?id=a')).toBe('https://www.ostrivan.example/agents?id=a')
  // Two leading slashes would make a browser take what follows as another host.
  for (const url of ['//evil.example', 'https://evil.example', '']) expect(cloudProjectExternalUrl(url), url).toBeUndefined()
})
