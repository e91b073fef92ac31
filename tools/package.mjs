// `npm run package`: see package.ts.

import { buildIfStale, installPackages, run } from './prepare.mjs'

installPackages()
buildIfStale()
run('npx', ['tsx', 'tools/package.ts'])
