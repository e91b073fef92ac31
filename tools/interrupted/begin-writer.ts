// The program that is interrupted: it does the work of one writer in a folder, and prints what the user is told.

import { writeFileSync } from 'node:fs'
import { openDesk } from './desk'
import { WRITERS } from './writers'

const [name, folder] = process.argv.slice(2) as [string, string]
const desk = await openDesk(folder)
const work = await WRITERS.find(writer => writer.name === name)!.begin(desk)
writeFileSync(process.env.INTERRUPTION_LOG!, '')
const isToldSuccess = await work().then(
  told => told ?? true,
  () => false,
)
// As when the user closes the program.
await desk.shell.stopEditors()
console.log(JSON.stringify({ isToldSuccess }))
process.exit()
