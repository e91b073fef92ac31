import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/** The files of a folder, seen from the repository's: all, or those that the command line names. Threads belong to the file beside them. */
export async function* chosenModules<Module>(folder: string): AsyncGenerator<[name: string, module: Module]> {
  const address = new URL(`../${folder}/`, import.meta.url)
  const wanted = process.argv.slice(2)
  for (const file of readdirSync(fileURLToPath(address))) {
    if (file.endsWith('.worker.ts')) continue
    const name = file.replace(/\.ts$/, '')
    if (wanted.length === 0 || wanted.includes(name)) yield [name, (await import(new URL(file, address).href)) as Module]
  }
}
