// Searches that begin anew at each sign take hours for some texts of a megabyte, and in the main process every tab would wait for them.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, test } from 'vitest'
import { webSearch } from '../../main/ai/search'
import { kestroSafeFileName, nameUntitled } from '../../main/files'
import { createMarkdownHost } from '../../main/hosts/markdown'
import { IMAGE_SCHEME } from '../../main/hosts/markdown/channels'
import { readJson } from '../../main/web'
import type { FakePage } from '../fakes/runtime'
import { openDesk, type Desk } from '../fakes/desk'
import { startFakeServer, type FakeServer } from '../fakes/http-server'

const SIGNS = 500_000

let desk: Desk<FakePage>
let search: FakeServer
beforeAll(async () => {
  desk = await openDesk({ kind: 'markdown', createHost: createMarkdownHost, createTab: page => page })
  const page = `<a class="result__a" href="https://a.example">${'<'.repeat(SIGNS)}</a>`
  search = await startFakeServer((_, response) => response.end(page))
})
afterAll(async () => {
  await desk.dispose()
  await search.close()
})

const TEXTS: Record<string, () => Promise<unknown>> = {
  'an answer with a text that does not end': () => readJson(new Response('"\\'.repeat(SIGNS))).catch(String),
  'a name full of points': async () => kestroSafeFileName(`a${'.'.repeat(SIGNS)}-`),
  'first words with a long gap': () => nameUntitled(join(desk.runtime.program.folders.documents, 'a.md'), `a${' .'.repeat(SIGNS)} b`),
  'the address of a picture': async () => {
    const page = await desk.openTab(desk.file('notes.md', ''))
    return desk.runtime.schemeAnswer(`${IMAGE_SCHEME}://local/${'%23'.repeat(SIGNS)}/a`, page)
  },
  'a found page with tags that do not end': () =>
    webSearch({ serperKey: '', serperUrl: search.url, duckUrl: search.url, duckHtmlUrl: search.url }, 'a'),
}

// A search that begins anew at each sign does not end within the test's time, however fast the computer is.
test.each(Object.entries(TEXTS))('nobody waits for %s', { timeout: 60_000 }, async (_, read) => {
  writeFileSync(desk.path('a.md'), '')
  await read()
})
