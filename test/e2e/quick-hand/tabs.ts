// npx tsx test/e2e/quick-hand/tabs.ts [300] goes to another tab and writes a word there, so often. Each time the keyboard moves six times
// from one process to another while keys are on their way: what is wrong with that shows here much sooner than in `rounds.ts`.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { createFolder, removeFolder, startProgram } from '../../fakes/program'
import { untilThere } from '../../fakes/steered-browser'

const DOCUMENTS = 5
const STEPS_BACK = ['Control+Shift+Tab', 'Control+Shift+Tab', 'Control+Shift+Tab']
const PATIENCE_MS = 5_000

async function typeInTabs(times: number): Promise<number> {
  const userData = createFolder()
  const paths = Array.from({ length: DOCUMENTS }, (_, index) => join(userData, `${index}.md`))
  for (const path of paths) writeFileSync(path, 'Text')
  const program = await startProgram({ userData })
  const pages: Frame[] = []
  for (const path of paths) {
    pages.push(await program.open(path))
    await program.press('Control+End')
  }
  const read = (): Promise<string[]> => Promise.all(pages.map(page => page.locator('.cm-line').evaluate(line => line.textContent)))

  let wrong = 0
  // The home screen is one of the tabs, and takes no text.
  for (let time = 1, at = DOCUMENTS; time <= times; time++) {
    at = (at + DOCUMENTS + 1 - STEPS_BACK.length) % (DOCUMENTS + 1)
    const before = await read()
    const word = at === 0 ? '' : `(${time})`
    const expected = before.map((text, index) => (index === at - 1 ? text + word : text)).join('|')
    await program.press(...STEPS_BACK)
    await program.type(word)
    const isRight = async (): Promise<true | undefined> => (await read()).join('|') === expected || undefined
    await untilThere(isRight, '', PATIENCE_MS).catch(async () => {
      wrong++
      console.log(`time ${time}: ${expected}\n  became ${(await read()).join('|')}`)
    })
  }
  await program.stop()
  await removeFolder(userData)
  return wrong
}

const times = Number(process.argv[2] ?? 300)
void typeInTabs(times).then(wrong => {
  console.log(`${wrong} of ${times} went wrong`)
  process.exitCode = wrong > 0 ? 1 : 0
})
