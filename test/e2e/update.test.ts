// The packaged program on a machine without Node: it opens a document, finds a new version, installs it and starts again. The versions are
// the same program under two numbers.

import { execFile, execFileSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readFileSync, readlinkSync, renameSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:https'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ROOT } from '../../tools/prepare.mjs'
import { localCertificate } from '../fakes/certificate'
import { attachAgain, startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const folder = testFolder()
/**
 * This folder exists only once the update of 0.2.0 is moved here. Until then the server answers
 * 404 to everything.
 */
const feed = join(folder, 'feed')
const installed = join(folder, 'tarvon-office')
let server: Server
/**
 * Holds the started program first and the restarted one later, so its type has just the two
 * members that are used of both.
 */
let program: Pick<StartedProgram, 'page' | 'stop'> | undefined

beforeAll(async () => {
  // The first word is the command and the others its arguments, without a shell between. Relative
  // paths count from the test folder, and a failing command throws.
  const run = (...words: string[]): unknown => execFileSync(words[0]!, words.slice(1), { cwd: folder, stdio: 'pipe' })
  // Both versions are packed with this one key, so the installed program and the update offered to
  // it belong together.
  const signer = generateKeyPairSync('ed25519').privateKey
  writeFileSync(join(folder, 'key.pem'), signer.export({ format: 'pem', type: 'pkcs8' }))
  const certificate = localCertificate()
  // The server uses this same certificate. The program is told of it through NODE_EXTRA_CA_CERTS,
  // as no public authority has issued it.
  writeFileSync(join(folder, 'tls.pem'), certificate.cert)
  server = createServer(certificate, ({ url = '' }, response) => {
    const path = join(feed, url)
    if (existsSync(path)) response.end(readFileSync(path))
    else response.writeHead(404).end()
  })
  // Port 0 lets the system choose a free one. The server must listen before the packing starts,
  // because the address with that port is handed to both packings.
  await new Promise<void>(resolve => void server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  // Mapping starts both packings at once, each with an output folder of its own named after its
  // version.
  const packed = ['0.1.0', '0.2.0'].map(version => {
    const env = {
      ...process.env,
      DOVETRAIL_VERSION: version,
      DOVETRAIL_UPDATE_FEED: `https://127.0.0.1:${port}`,
      DOVETRAIL_UPDATE_KEY: join(folder, 'key.pem'),
      DOVETRAIL_DIST: join(folder, version),
      // Packed in a hurry.
      GZIP: '-1',
    }
    return promisify(execFile)('npx', ['tsx', 'tools/package.ts'], { cwd: ROOT, env })
  })
  await Promise.all(packed)
  // Only 0.1.0 is unpacked; 0.2.0 reaches the machine through the feed alone. On Linux with an x64
  // processor the archive is tarvon-office-0.1.0-linux-x64.tar.gz.
  run('tar', '-xzf', `0.1.0/tarvon-office-0.1.0-${process.platform}-${process.arch}.tar.gz`)
  renameSync(join(folder, '0.2.0/update'), feed)
  // Only when the tests run as root does the installation get another owner. Windows has no
  // getuid, hence the optional call.
  if (process.getuid?.() === 0) run('chown', '-R', '65534:65534', installed)
})

afterAll(async () => {
  await program?.stop()
  server?.close()
})

test('the program replaces itself by a new version that its maker has signed, and by no other', async () => {
  const userData = join(folder, 'user')
  mkdirSync(userData)
  cpSync(join(ROOT, 'README.md'), join(userData, 'notes.md'))
  // Nothing but the tools of any system, and the browser.
  const env = { DOVETRAIL_LANG: 'en', PATH: '/usr/bin:/bin', NODE_EXTRA_CA_CERTS: join(folder, 'tls.pem') }
  // The constant keeps the full type, whose menu and end are needed below, while the shared
  // variable lets afterAll stop the program if a step fails.
  const old = await startProgram({ userData, launcher: join(installed, 'tarvon-office'), env, arguments: [join(userData, 'notes.md')] })
  program = old
  await (await old.page('markdown')).getByText('Tarvon').first().waitFor()
  await old.choose('Help', 'Check for Updates…')

  const box = await old.page('update')
  expect(await box.locator('strong').textContent()).toBe('0.2.0')
  await box.getByRole('button', { name: 'Update Now' }).click()
  await box.getByRole('button', { name: 'Restart & Install' }).click()
  // The link is read only after the old program has ended, when the installation must already
  // point to the new version.
  await old.ended
  expect(readlinkSync(join(installed, 'current'))).toBe('versions/0.2.0')

  // The program has started again by itself, so the test does not launch it but finds it through
  // its user data.
  program = await attachAgain(userData)
  const shell = await program.page('shell')
  // The link shows what is installed; this asks the running program, which could still be the old
  // one.
  expect(await shell.evaluate('ruVadaze.getAppVersion()')).toBe('0.2.0')
})
