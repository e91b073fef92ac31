// Runs the checks in tools/verify, all or those that are named, and ends with 1 when one of them finds something.

import { chosenModules } from './chosen-modules'
import { Office } from './readers/office'

/** What every file in tools/verify exports as `verify`: it answers what is wrong, in one line each. */
type Check = (office: Office) => Promise<string[]>

const office = new Office()
try {
  for await (const [name, { verify }] of chosenModules<{ verify: Check }>('tools/verify')) {
    const started = performance.now()
    const problems = await verify(office)
    const seconds = ((performance.now() - started) / 1000).toFixed(1)
    console.log(`${name}: ${problems.length === 0 ? 'all well' : `${problems.length} found`} in ${seconds} s`)
    for (const problem of problems) console.log(`  ${problem}`)
    if (problems.length > 0) process.exitCode = 1
  }
} finally {
  office.close()
}
