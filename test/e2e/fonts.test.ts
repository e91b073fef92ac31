// Lines of a document stand as high as the installed font wants, which the page learns from the main process.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { inText } from '../fakes/document-text'
import { docxBytes } from '../fakes/docx'
import { fakeFont } from '../fakes/font'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
const path = join(userData, 'lease.docx')
const fonts = join(userData, '.local/share/fonts/tall')
const TEXT = '<w:p><w:r><w:rPr><w:rFonts w:ascii="Tall"/><w:sz w:val="30"/></w:rPr><w:t>The lessee</w:t></w:r></w:p><w:sectPr/>'
const FONT_TABLE = '<w:fonts xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:font w:name="Tall"/></w:fonts>'
let program: StartedProgram

beforeAll(async () => {
  mkdirSync(fonts, { recursive: true })
  // A browser by itself goes by the first three numbers.
  writeFileSync(join(fonts, 'tall.ttf'), fakeFont({ family: 'Tall', heights: { hhea: [800, -200, 0], win: [1200, 300] } }))
  writeFileSync(path, await docxBytes(TEXT, { 'word/fontTable.xml': FONT_TABLE }))
  program = await startProgram({ userData, env: { DOVETRAIL_FONTS: fonts } })
})

afterAll(() => program?.stop())

test('lines stand as high as the installed font wants', async () => {
  const lineHeight = async (): Promise<string> => {
    const page = await program.open(path)
    const height = await inText(page, 'The lessee').evaluate(element => getComputedStyle(element).lineHeight)
    // No document waits long for its fonts: on a busy machine it has the height when it opens again.
    if (height !== '30px') await program.closeTab()
    return height
  }
  await expect.poll(lineHeight).toBe('30px')
})
