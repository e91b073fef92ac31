// The installed browser must know every call and event of its protocol that the runtime uses. After an update of the browser this
// tells what has changed; the other tests tell whether it still works.

import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type TestScreen, startScreen } from './harness'

interface Domain {
  domain: string
  commands: { name: string }[]
  events?: { name: string }[]
}

let running: TestScreen

beforeAll(async () => {
  running = await startScreen()
})

afterAll(() => running.end())

test('the browser knows every call and event that the runtime uses', async () => {
  const folder = join(import.meta.dirname, '../../runtime')
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.ts'))
  const used = files.flatMap(name => readFileSync(join(folder, name), 'utf8').match(/(?<=')[A-Z][A-Za-z]+\.[a-z][A-Za-z]+(?=')/g) ?? [])
  const { domains } = (await (await fetch(`http://127.0.0.1:${await running.port}/json/protocol`)).json()) as { domains: Domain[] }
  const known = new Set(
    domains.flatMap(({ domain, commands, events = [] }) => [...commands, ...events].map(({ name }) => `${domain}.${name}`)),
  )
  expect(used.length).toBeGreaterThan(20)
  expect(used.filter(name => !known.has(name))).toEqual([])
})
