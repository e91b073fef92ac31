// What the browser gives to a page that runs foreign script, for every kind of page in the real program. What such a page can ask of the
// program is tested in `test/attacks`.

import { writeFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { blankXlsxBuffer } from '../../main/xlsx/csv'
import { documentWith } from '../fakes/docs-desk'
import { pdfBytes } from '../fakes/pdf'
import { pptxBytes } from '../fakes/pptx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const folder = testFolder()
let program: StartedProgram
/** A service of this machine. */
let heard = ''
const service = createServer(socket => socket.on('data', data => (heard += data.toString('latin1'))).on('error', () => undefined))

beforeAll(async () => {
  await new Promise<void>(resolve => service.listen(0, '127.0.0.1', resolve))
  program = await startProgram({ userData: folder })
  const shell = await program.page('shell')
  for (const [name, bytes] of [
    ['a.docx', await documentWith('words')],
    ['a.xlsx', await blankXlsxBuffer()],
    ['a.pptx', await pptxBytes({ slides: [{}] })],
    ['a.pdf', pdfBytes([''])],
    ['a.md', 'words'],
  ] as const) {
    writeFileSync(join(folder, name), bytes)
    await shell.evaluate(path => globalThis.ruVadaze.openPath(path), join(folder, name))
  }
})
afterAll(async () => {
  await program?.stop()
  service.close()
})

test.each(['shell', 'docs', 'sheets', 'slides', 'pdf', 'markdown'])(
  'the page "%s" gets nothing from its browser but itself',
  async kind => {
    const page = await program.page(kind)
    const found = await page.evaluate(
      async port => {
        const refusal = async (work: () => unknown): Promise<string> => {
          try {
            await work()
            return 'done'
          } catch (error) {
            return error instanceof Event ? error.type : (error as Error).name
          }
        }
        const { clipboard, serviceWorker, mediaDevices, storage } = navigator
        const otherPage = location.host === 'shell-1.test' ? 'docs-1.test' : 'shell-1.test'
        return {
          service: await refusal(() => fetch(`http://127.0.0.1:${port}/`, { mode: 'no-cors' })),
          socket: await refusal(
            () =>
              new Promise((resolve, reject) =>
                Object.assign(new WebSocket(`ws://127.0.0.1:${port}`), { onopen: resolve, onerror: reject }),
              ),
          ),
          otherPage: await refusal(() => fetch(`https://${otherPage}/index.html`)),
          around: await refusal(() => parent.document),
          // oxlint-disable-next-line no-eval -- it must not work
          newScript: await refusal(() => (0, eval)('1')),
          worker: await refusal(() => serviceWorker.register('/index.html')),
          clipboard: await refusal(() => clipboard.readText()),
          folders: await refusal(() => (globalThis as unknown as { showDirectoryPicker: () => unknown }).showDirectoryPicker()),
          camera: await refusal(() => mediaDevices.getUserMedia({ video: true })),
          disk: await refusal(async () => {
            const file = await (await storage.getDirectory()).getFileHandle('a', { create: true })
            const stream = await file.createWritable()
            await stream.write(new Uint8Array(50_000_000))
            await stream.close()
          }),
          fillsScreen: document.fullscreenEnabled,
          names: ['tellMain', 'pageStart', 'RTCPeerConnection'].filter(name => name in globalThis),
        }
      },
      (service.address() as AddressInfo).port,
    )
    expect(found).toEqual({
      service: 'TypeError',
      socket: 'error',
      otherPage: 'TypeError',
      around: 'SecurityError',
      newScript: 'EvalError',
      worker: 'SecurityError',
      clipboard: 'NotAllowedError',
      folders: 'SecurityError',
      camera: expect.not.stringMatching('done'),
      // A very busy browser gives up the writing, for the same reason or another.
      disk: expect.stringMatching(/^(QuotaExceeded|Abort)Error$/),
      fillsScreen: kind === 'slides',
      names: [],
    })
    expect(heard).toBe('')
  },
)
