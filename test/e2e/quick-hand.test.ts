// `quick-hand/rounds.ts` does it as often as one likes, with all cores busy; `quick-hand/tabs.ts` only goes from tab to tab.

import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { startProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'
import { buildXlsx } from '../fakes/xlsx'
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

test('what is typed before the first document is there reaches it whole: half a command would write over a cell', async () => {
  const home = testFolder()
  const path = join(home, 'fees.xlsx')
  writeFileSync(path, await buildXlsx({ sheets: { Fees: '<row r="1"><c r="A1"><v>2</v></c></row>' } }))
  chmodSync(path, 0o666)
  // A new user's home screen begins with an introduction, which listens to keys.
  const program = await startProgram({ userData: home, arguments: [path], settings: { onboardingSeen: false } })
  try {
    await program.press('Control+g')
    await program.type('C21')
    await program.press('Enter')
    await program.type('7')
    await program.press('Enter')
    const page = await program.page('sheets')
    await page.getByLabel('empty, C22').waitFor()
    await program.save()
    const sheet = await ZipArchive.open(readFileSync(path)).text('xl/worksheets/sheet1.xml')
    expect(sheet).toMatch(/<c r="A1"[^>]*><v>2<\/v><\/c>.*<c r="C21"[^>]*><v>7<\/v>/s)
  } finally {
    await program.stop()
  }
})
