// `npm run verify [name ...]`: programs of others read what the engines write. Every file in tools/verify is one check.

import { buildIfStale, installBrowser, installPackages, installReaders, run } from './prepare.mjs'

installPackages()
// Some start the program.
if (!installReaders() || !installBrowser()) process.exit(1)
buildIfStale()
run('npx', ['tsx', 'tools/run-checks.ts', ...process.argv.slice(2)])
