// `npm run bench [name ...]`: every file in bench is one benchmark.

import { installPackages, run } from './prepare.mjs'

installPackages()
run('npx', ['tsx', 'tools/run-benchmarks.ts', ...process.argv.slice(2)])
