// A key in a Markdown text of 5 MB, beside one in a short text: from the press to the painted frame, with the preview shown.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createFolder, removeFolder, startProgram } from '../test/fakes/program'
import { measureKeys, row } from '../tools/measure'

const PARAGRAPH =
  'The **seller** shall deliver to the buyer all *documents* that relate to the [property](https://example.com) within thirty days.'
const LONG_TEXT_BYTES = 5_000_000

export async function bench(): Promise<void> {
  const folder = createFolder()
  const short = await typeIn(folder, 'short', sections(3))
  // A section with a number of one digit has 156 characters, which gives 32,051 sections;
  // Array.from drops the fraction. Longer clause numbers bring the text to about 5.1 million
  // characters, all of one byte.
  const long = await typeIn(folder, 'long', sections(LONG_TEXT_BYTES / sections(1).length))
  await removeFolder(folder)
  row('a key in a text of a page', short)
  row('a key in a text of 5 MB', long, short, 2)
}

function sections(count: number): string {
  return Array.from({ length: count }, (_, number) => `## Clause ${number + 1}\n\n${PARAGRAPH}\n\n- one\n- two\n\n`).join('')
}

/**
 * Each text gets a user folder and a program of its own, and the program is stopped before the
 * function returns, so the two never run side by side.
 */
async function typeIn(folder: string, name: string, text: string): Promise<number> {
  const userData = join(folder, name)
  mkdirSync(userData)
  writeFileSync(join(userData, 'text.md'), text)
  const program = await startProgram({ userData, arguments: ['text.md'] })
  const page = await program.page('markdown')
  // Every section begins with a heading, so the first one in the preview shows that the text has
  // been rendered. Only then does the click put the cursor into the editor.
  await page.locator('.markdown-preview h2').first().waitFor()
  await page.locator('.cm-content').click()
  const key = await measureKeys(program.window, page)
  await program.stop()
  return key
}
