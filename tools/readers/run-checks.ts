// Runs the checks in tools/verify, all or those that are named, and ends with 1 when one of them finds something.

import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { Office } from './office'

/** What every file in tools/verify exports as `verify`: it answers what is wrong, in one line each. */
export type Check = (office: Office) => Promise<string[]>

const folder = new URL('../verify/', import.meta.url)
const wanted = process.argv.slice(2)
const names = readdirSync(fileURLToPath(folder))
  .map(name => name.replace(/\.ts$/, ''))
  .filter(name => wanted.length === 0 || wanted.includes(name))

async function main(): Promise<void> {
  const office = new Office()
  try {
    for (const name of names) {
      const started = performance.now()
      const { verify } = (await import(new URL(`${name}.ts`, folder).href)) as { verify: Check }
      const problems = await verify(office)
      console.log(
        `${name}: ${problems.length === 0 ? 'all well' : `${problems.length} found`} in ${((performance.now() - started) / 1000).toFixed(1)} s`,
      )
      for (const problem of problems) console.log(`  ${problem}`)
      if (problems.length > 0) process.exitCode = 1
    }
  } finally {
    office.close()
  }
}

await main()
