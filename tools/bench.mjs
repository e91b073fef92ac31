// `npm run bench [name ...]`: every file in bench is one benchmark.

import { buildIfStale, installBrowser, installPackages, installReaders, run } from './prepare.mjs'

const names = process.argv.slice(2)

installPackages()
// Some start the program.
if (!installBrowser()) process.exit(1)
// This one measures an office program of others beside ours, where there is one.
if (names.length === 0 || names.includes('slides')) installReaders()
buildIfStale()
run('npx', ['tsx', 'tools/run-benchmarks.ts', ...names])
