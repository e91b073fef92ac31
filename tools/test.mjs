// `npm test`: everything that must hold before a change lands. Arguments go to the test runner.

import { buildIfStale, installBrowser, installPackages, run } from './prepare.mjs'

/** Tests see neither the language and the time zone of the machine nor its way to the web; fonts they have of their own. */
const SURROUNDINGS = {
  LANG: 'C.UTF-8',
  LC_ALL: 'C.UTF-8',
  TZ: 'UTC',
  ...Object.fromEntries(
    ['LANGUAGE', 'http_proxy', 'https_proxy', 'no_proxy', 'all_proxy'].flatMap(name => [
      [name, undefined],
      [name.toUpperCase(), undefined],
    ]),
  ),
}

installPackages()
if (!installBrowser()) process.exit(1)
run('npx', ['tsc', '--noEmit'])
run('npx', ['oxlint', '--type-aware'])
run('npx', ['oxfmt', '--check', '.'])
run('npx', ['tsx', 'tools/check-imports.ts'])
// Tests of the whole program share one build.
buildIfStale()
run('npx', ['vitest', 'run', ...process.argv.slice(2)], SURROUNDINGS)
