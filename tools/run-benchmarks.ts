// Runs the benchmarks, all or those that are named. Each file in bench exports `bench`, which prints its rows.

import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const folder = new URL('../bench/', import.meta.url)
const wanted = process.argv.slice(2)
const names = readdirSync(fileURLToPath(folder))
  .map(name => name.replace(/\.ts$/, ''))
  .filter(name => wanted.length === 0 || wanted.includes(name))

async function main(): Promise<void> {
  for (const name of names) {
    console.log(name)
    const { bench } = (await import(new URL(`${name}.ts`, folder).href)) as { bench: () => Promise<void> }
    await bench()
  }
}

await main()
