// `npm start -- [document]`: installs what is missing, builds what is stale, opens the program.
// With --dev it runs from the working tree, with development settings and a user-data folder of its own; with --fake-service too, the
// legal service is played on this machine, and with --only docs the documents of one editor have windows of their own.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT, buildIfStale, installBrowser, installPackages } from './prepare.mjs'

const given = process.argv.slice(2)
const isDevelopment = given.includes('--dev')
const only = given.includes('--only') ? given[given.indexOf('--only') + 1] : undefined
const documents = given.filter(word => !['--dev', '--fake-service', '--only', only].includes(word))

if (!existsSync(join(ROOT, 'build'))) {
  console.info(
    'This is the first start. The program fetches what it needs and puts itself together, which takes one to three minutes, once.',
  )
}
installPackages()
if (!installBrowser()) process.exit(1)
buildIfStale()

const serviceUrl = isDevelopment && given.includes('--fake-service') ? await playService() : undefined

// npm starts scripts in the project's folder; a relative document path counts from where the user stood.
const program = spawn(
  process.execPath,
  // Source maps cost a tenth of the time before the browser starts.
  [...(isDevelopment ? ['--enable-source-maps'] : []), join(ROOT, 'build/main/start.js'), ...documents],
  {
    cwd: process.env.INIT_CWD ?? process.cwd(),
    stdio: 'inherit',
    env: {
      // Else the C library keeps memory of its own for every thread that there has ever been.
      MALLOC_ARENA_MAX: '2',
      ...process.env,
      ...(isDevelopment && { DOVETRAIL_DEVELOPMENT: '1', ...(only && { DOVETRAIL_ONLY: only }) }),
      ...(serviceUrl && { KESTRO_API_BASE_URL: serviceUrl }),
    },
  },
)
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => program.kill(signal))
program.on('exit', code => process.exit(code ?? 1))

/** Answers its address. */
async function playService() {
  const script = join(ROOT, 'test/fakes/service/by-hand.ts')
  const service = spawn(process.execPath, ['--import', 'tsx', script], { cwd: ROOT, stdio: ['pipe', 'pipe', 'inherit'] })
  const [line] = await once(service.stdout, 'data')
  const url = String(line).trim().split('\n').at(-1)
  console.info(`The legal service is played at ${url}, where its troubles are switched on.`)
  return url
}
