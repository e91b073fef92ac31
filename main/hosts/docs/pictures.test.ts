import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openDocsDesk, type DocsDesk, type DocsTab } from '../../../test/fakes/docs-desk'

let desk: DocsDesk
let tab: DocsTab
beforeEach(async () => {
  desk = await openDocsDesk()
  tab = await desk.openTab()
})
afterEach(async () => {
  vi.restoreAllMocks()
  await desk.dispose()
})

test('a picture is copied with its size and with what the document knows of it', async () => {
  const write = vi.spyOn(desk.runtime.clipboard, 'write')
  const png = Buffer.from('89504e470d0a1a0a0000000d49484452000000280000001e', 'hex')
  const copy = (url: string, bytes: Uint8Array, meta?: string) => tab.ask('copyImage', url, bytes, meta)
  const meta = '{"imageWidthPx":300.4,"imageHeightPx":0,"alt":"<\\"&"}'
  expect(await copy('data:image/jpeg;base64,AA', png, meta)).toBe(true)
  expect(await copy('data:image/jpeg;base64,"x', png, '{')).toBe(true)
  expect(write.mock.calls.map(([{ html }]) => html)).toEqual([
    '<img src="data:image/jpeg;base64,AA" width="300" height="30" data-image-meta="{&quot;imageWidthPx&quot;:300.4,&quot;imageHeightPx&quot;:0,&quot;alt&quot;:&quot;&lt;\\&quot;&amp;&quot;}">',
    '<img src="data:image/jpeg;base64,&quot;x" width="40" height="30">',
  ])
  expect(await copy('https://example.com/a.png', png)).toBe(false)
  expect(await copy('data:image/png;base64,AA', new Uint8Array(30))).toBe(false)
})
