// `quick-hand/rounds.ts` does it as often as one likes, with all cores busy; `quick-hand/tabs.ts` only goes from tab to tab.

import { expect, test } from 'vitest'
import { startProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'
import { typeThroughChanges, writeFiles } from './quick-hand/changes'

const userData = testFolder()

test('whole sentences, typed at full speed behind every command, stand where they were meant', async () => {
  await writeFiles(userData)
  const program = await startProgram({ userData })
  try {
    expect(await typeThroughChanges(program)).toEqual([])
  } finally {
    await program.stop()
  }
})
