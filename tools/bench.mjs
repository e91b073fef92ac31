// `npm run bench [name ...]`: every file in bench is one benchmark.

import { buildIfStale, installPackages, run } from './prepare.mjs'

installPackages()
// Some start the program.
buildIfStale()
run('npx', ['tsx', 'tools/run-benchmarks.ts', ...process.argv.slice(2)])
