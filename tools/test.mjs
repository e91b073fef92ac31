// `npm test`: everything that must hold before a change lands. Arguments go to the test runner.

import { buildIfStale, installBrowser, installPackages, run } from './prepare.mjs'

installPackages()
if (!installBrowser()) process.exit(1)
run('npx', ['tsc', '--noEmit'])
run('npx', ['oxlint', '--type-aware'])
run('npx', ['oxfmt', '--check', '.'])
run('npx', ['tsx', 'tools/check-imports.ts'])
// Tests of the whole program share one build.
buildIfStale()
run('npx', ['vitest', 'run', ...process.argv.slice(2)])
