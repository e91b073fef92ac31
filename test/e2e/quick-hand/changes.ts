// What a quick hand does: it gives a command and writes on, without looking whether the program is ready.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { docxBytes } from '../../fakes/docx'
import { pdfBytes, text } from '../../fakes/pdf'
import { pptxBytes, shapeXml } from '../../fakes/pptx'
import type { StartedProgram } from '../../fakes/program'
import { untilThere } from '../../fakes/steered-browser'
import { buildXlsx } from '../../fakes/xlsx'

const SENTENCE = 'Each party bears its own costs.'

/** Found nowhere, so that nothing is selected. */
const SEARCHED = 'Zwischenurteil'

const COPY = 'Copy of'
const MORE = ' More.'

const PATIENCE_MS = 20_000

interface Editor {
  kind: string
  /** On the home screen. */
  card: string
  extension: string
  file: () => Promise<string | Uint8Array> | string
  /** What is pressed before the sentence in a new document, in one that has a text, and behind the sentence. */
  first?: readonly string[]
  toEnd: readonly string[]
  last?: readonly string[]
  read: (page: Frame) => Promise<string | null | undefined>
  /** Around the sentence. */
  blank?: readonly [string, string]
  written: readonly [string, string]
  /** One writes on at once wherever the cursor was. */
  isText?: boolean
  /** Leads to another part of the document, which is empty: of a new one, or of the file. */
  toOther?: { in: 'new' | 'file'; keys: readonly string[] }
}

const textOf = (page: Frame, selector: string): Promise<string | null> => page.locator(selector).evaluate(element => element.textContent)
const BOX = '<a:xfrm><a:off x="952500" y="952500"/><a:ext cx="9525000" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/>'

const EDITORS: readonly Editor[] = [
  {
    kind: 'docs',
    card: 'Document',
    extension: 'docx',
    file: () => docxBytes('<w:p><w:r><w:t>First.</w:t></w:r></w:p><w:p><w:r><w:t xml:space="preserve">Last. </w:t></w:r></w:p><w:sectPr/>'),
    toEnd: ['Control+End'],
    read: page => textOf(page, '.text'),
    isText: true,
    written: ['First.Last. ', ''],
  },
  {
    kind: 'sheets',
    card: 'Spreadsheet',
    extension: 'xlsx',
    file: () => buildXlsx({ sheets: { One: '<row r="1"><c r="A1"><v>1</v></c></row><row r="3"><c r="B3"><v>2</v></c></row>', Two: '' } }),
    toEnd: ['Control+End', 'ArrowDown'],
    last: ['Enter', 'ArrowUp'],
    read: page =>
      page
        .locator('.grid .cm-content')
        .evaluate(field => document.getElementById(field.getAttribute('aria-activedescendant') ?? '')?.textContent),
    blank: ['', ', A1'],
    toOther: { in: 'file', keys: ['Control+PageDown'] },
    written: ['', ', B4'],
  },
  {
    kind: 'slides',
    card: 'Presentation',
    extension: 'pptx',
    file: () => pptxBytes({ slides: [shapeXml({ id: 2, spPr: BOX, text: '<a:p><a:r><a:t>First. </a:t></a:r></a:p>' })] }),
    toEnd: ['Tab'],
    toOther: { in: 'new', keys: ['Escape', 'Escape', 'Control+m'] },
    read: async page => (await page.locator('.slide-canvas [data-text] text').allTextContents()).join(' ').replace(' Add text', ''),
    written: ['First. ', ''],
  },
  {
    kind: 'markdown',
    card: 'Markdown',
    extension: 'md',
    file: () => 'First.\nLast. ',
    toEnd: ['Control+End'],
    read: page => textOf(page, '.cm-content'),
    isText: true,
    written: ['First.Last. ', ''],
  },
  {
    kind: 'pdf',
    card: 'PDF',
    extension: 'pdf',
    file: () => new Promise(resolve => resolve(pdfBytes([text(72, 700, 'First.')]))),
    first: ['Control+f'],
    toEnd: ['Control+f'],
    read: page => page.getByRole('textbox', { name: 'Find' }).inputValue(),
    written: ['', ''],
  },
]

/** Before the program starts, so that the files belong to its user. */
export async function writeFiles(userData: string): Promise<void> {
  mkdirSync(join(userData, 'Documents'))
  for (const { kind, extension, file } of EDITORS) writeFileSync(join(userData, 'Documents', `${kind}.${extension}`), await file())
}

const editorOfRound = (round: number): Editor => EDITORS[round % EDITORS.length]!

/** With which the program is started, below the user's folder. */
export function fileOfRound(round: number): string {
  const { kind, extension } = editorOfRound(round)
  return join('Documents', `${kind}.${extension}`)
}

/** Writes into it at once. */
export async function typeAtStart(program: StartedProgram, round: number): Promise<string[]> {
  const wrong: string[] = []
  const { kind, toEnd, last = [], read, written } = editorOfRound(round)
  await program.press(...toEnd)
  await program.type(SENTENCE)
  await program.press(...last)
  await checkIn(wrong)(`a start with a document (${kind})`, await program.page(kind), read, written.join(SENTENCE))
  return wrong
}

/** Answers what has not become as it should. */
export async function typeThroughChanges(program: StartedProgram): Promise<string[]> {
  const wrong: string[] = []
  const home = await program.page('shell')
  const check = checkIn(wrong)

  const goOn = async (place: 'new' | 'file', page: Frame, { kind, toOther, last = [], read, blank = ['', ''] }: Editor): Promise<void> => {
    if (toOther?.in !== place) return
    await program.press(...toOther.keys)
    await program.type(SENTENCE)
    await program.press(...last)
    await check(`another part of it (${kind})`, page, read, blank.join(SENTENCE))
  }

  for (const editor of EDITORS) {
    const { kind, card, extension, first = [], last = [], read, blank = ['', ''] } = editor
    await home.getByRole('button', { name: `${card} AI .${extension}`, exact: true }).click()
    await program.press(...first)
    await program.type(SENTENCE)
    await program.press(...last)
    const page = await program.page(kind)
    await check(`a new document (${kind})`, page, read, blank.join(SENTENCE))
    await goOn('new', page, editor)
    await program.press('Control+Shift+h')
  }
  for (const editor of EDITORS) {
    const { kind, extension, toEnd, last = [], read, written, isText } = editor
    await program.press('Control+o')
    await program.type(kind)
    await program.press('Enter', ...toEnd)
    await program.type(SENTENCE)
    await program.press(...last)
    const page = await program.page(kind, 2)
    await check(`a document from a dialog (${kind})`, page, read, written.join(SENTENCE))
    await goOn('file', page, editor)
    await program.press('Control+f')
    await program.type(SEARCHED)
    await check(`the search (${kind})`, page, found => found.getByRole('textbox', { name: 'Find', exact: true }).inputValue(), SEARCHED)
    await program.press('Escape', 'Control+Shift+s')
    await program.type(`${COPY} ${kind}`)
    await program.press('Enter')
    if (isText) {
      await program.type(MORE)
      await check(`what follows the name of a copy (${kind})`, page, read, written.join(SENTENCE) + MORE)
    }
    await check(`the name of a copy (${kind})`, page, found => found.title(), `${COPY} ${kind}.${extension}`)
  }

  // From the last tab back to those before it, without a look at them.
  await program.press('Control+Shift+Tab')
  await program.type(' One.')
  await program.press('Control+Shift+Tab', 'Control+Shift+Tab', 'Control+Shift+Tab')
  await program.type(' Two.')
  await program.press('Control+n')
  await program.type(SENTENCE)
  const [docs, markdown] = [EDITORS[0]!, EDITORS[3]!]
  await check('a document from another', await program.page('docs', 3), docs.read, SENTENCE)
  await home.locator('.tab-title', { hasText: `${COPY} docs` }).click()
  await program.type(' Three.')
  await check('the tab before', await program.page('markdown', 2), markdown.read, `${markdown.written.join(SENTENCE)}${MORE} One.`)
  const further = `${docs.written.join(SENTENCE)}${MORE} Two. Three.`
  await check('a tab further on, and clicked', await program.page('docs', 2), docs.read, further)
  return wrong
}

/** Adds what has not become as it should. */
function checkIn(wrong: string[]) {
  return async (change: string, page: Frame, read: Editor['read'], expected: string): Promise<void> => {
    let found: string | null | undefined
    const isRight = async (): Promise<true | undefined> => ((found = await read(page)) === expected ? true : undefined)
    await untilThere(isRight, '', PATIENCE_MS).catch(() => wrong.push(`${change}: ${found}`))
  }
}
