// `npm start -- [document]`: installs what is missing, builds what is stale, opens the program.
// With --dev it runs from the working tree, with development settings and a user-data folder of its own.

import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { ROOT, buildIfStale, installBrowser, installPackages } from './prepare.mjs'

const given = process.argv.slice(2)
const isDevelopment = given.includes('--dev')

installPackages()
if (!installBrowser()) process.exit(1)
buildIfStale()

// npm starts scripts in the project's folder; a relative document path counts from where the user stood.
const program = spawn(
  process.execPath,
  // Source maps cost a tenth of the time before the browser starts.
  [...(isDevelopment ? ['--enable-source-maps'] : []), join(ROOT, 'build/main/start.js'), ...given.filter(word => word !== '--dev')],
  {
    cwd: process.env.INIT_CWD ?? process.cwd(),
    stdio: 'inherit',
    env: { ...process.env, ...(isDevelopment && { DOVETRAIL_DEVELOPMENT: '1' }) },
  },
)
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => program.kill(signal))
program.on('exit', code => process.exit(code ?? 1))
