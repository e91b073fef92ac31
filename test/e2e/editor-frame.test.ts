// What the pages of all editors share, in the real program: who has the keys, what becomes of the toolbar in a narrow
// window, and the language.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { inText } from '../fakes/document-text'
import { docxBytes } from '../fakes/docx'
import { startProgram, type StartedProgram } from '../fakes/program'
import { testFolder } from '../fakes/test-folder'

const userData = testFolder()
let program: StartedProgram
let docs: Frame

beforeAll(async () => {
  const path = join(userData, 'lease.docx')
  writeFileSync(path, await docxBytes('<w:p><w:r><w:t>The rent</w:t></w:r></w:p><w:sectPr/>'))
  program = await startProgram({ userData })
  docs = await program.open(path)
  await inText(docs, 'The rent').click()
})

afterAll(() => program?.stop())

/** The name of what has the keys; "text" for the document. */
const focused = (): Promise<string | null> =>
  docs.evaluate(() => (document.activeElement!.matches('.text') ? 'text' : document.activeElement!.getAttribute('aria-label')))
const button = (name: string) => docs.getByRole('button', { name, exact: true })

test('F6 walks through the regions of the page, and arrow keys through each', async () => {
  const walked: (string | null)[] = []
  for (const key of ['F6', 'F6', 'ArrowRight', 'F6', 'Shift+F6']) {
    await program.press(key)
    walked.push(await focused())
  }
  expect(walked).toEqual(['Zoom out', 'Undo', 'Redo', 'text', 'Redo'])
  await program.press('Escape')
  await expect.poll(focused).toBe('text')
})

test('Escape leads from a menu that a key has opened back to its button, and from there to the document', async () => {
  await program.press('F6', 'F6')
  await button('Alignment').focus()
  await program.press('Enter', 'ArrowDown')
  await expect.poll(focused).toBe(null)
  await program.press('Escape')
  expect(await focused()).toBe('Alignment')
  await program.press('Escape')
  expect(await focused()).toBe('text')
})

test('Tab walks round in an open panel, and leads from the page to the tabs of the window, whence Escape leads back', async () => {
  await program.press('F6', 'F6')
  await button('Text colour').focus()
  await program.press('Enter')
  const first = await docs.evaluate(() => document.activeElement!.textContent)
  await program.press('Tab', 'Tab', 'Tab')
  expect(await docs.evaluate(() => document.activeElement!.textContent)).toBe(first)
  await program.press('Shift+Tab', 'Escape', 'Shift+Tab')
  const shell = await program.page('shell')
  await expect.poll(() => shell.evaluate(() => document.hasFocus())).toBe(true)
  await program.press('Escape')
  await expect.poll(() => docs.evaluate(() => document.hasFocus())).toBe(true)
  await program.press('Escape')
  await expect.poll(focused).toBe('text')
})

test('the document has the keys again after whatever was pressed, opened or closed', async () => {
  for (const [name, act] of [
    ['a button', () => button('Bold').click()],
    ['the status bar', () => button('Zoom in').click()],
    ['a menu', async () => (await button('Insert').click(), program.press('Escape'))],
    ['a list', async () => (await docs.getByRole('combobox', { name: 'Font size' }).click(), program.press('Escape'))],
    ['a dialog', async () => (await program.press('Control+k'), await docs.getByRole('dialog').waitFor(), program.press('Escape'))],
    [
      'a panel that is left',
      async () => (await button('Assistant').click(), await docs.getByRole('textbox', { name: /^Ask/ }).focus(), program.press('Escape')),
    ],
    ['a panel that closes', () => button('Close').click()],
    ['a button pressed by a key', () => program.press('F6', 'F6', 'ArrowRight', 'Enter')],
    ['a box in a bar', async () => (await button('Review').click(), await docs.getByRole('checkbox').dblclick())],
    ['a bar that closes', () => button('Close').click()],
  ] as const) {
    await act()
    await expect.poll(focused, { message: name }).toBe('text')
  }
})

test('what is typed right after a command is for the field that it opens, in the page or in a dialog, and no letter gets into the text', async () => {
  const text = inText(docs, 'The rent')
  const name = program.window.getByRole('dialog').getByRole('textbox').last()
  await text.dblclick({ position: { x: 40, y: 8 } })
  await program.choose('Insert', 'Comment')
  await program.type('Who pays?')
  await expect.poll(() => docs.locator('textarea:focus').inputValue()).toBe('Who pays?')
  await program.press('Escape')
  for (const [command, typed] of [
    [() => program.press('Control+Shift+s'), 'copy.docx'],
    [() => program.choose('File', 'Export as PDF…'), 'paper.pdf'],
  ] as const) {
    await command()
    await program.type(typed.split('.')[0]!)
    await expect.poll(() => name.inputValue()).toBe(typed)
    await program.press('Escape')
    await name.waitFor({ state: 'detached' })
    await expect.poll(focused).toBe('text')
  }
  // Without a printer there is a message.
  await program.press('Control+p')
  await program.type('abc')
  await program.window.getByRole('dialog').or(program.window.getByRole('alertdialog')).waitFor()
  await program.press('Escape')
  await expect.poll(focused).toBe('text')
  expect(await docs.locator('.text').textContent()).toBe('The rent')
  await button('Review').click()
})

test('keys of commands work in the document, and fields around it keep those for their own text', async () => {
  const alignment = (): Promise<string> => inText(docs, 'The rent').evaluate(text => getComputedStyle(text.closest('p')!).textAlign)
  await program.press('Control+e')
  await expect.poll(alignment).toBe('center')
  await program.press('Control+f')
  await program.type('rent')
  await program.press('Control+z')
  expect(await alignment()).toBe('center')
  await program.press('Escape', 'Control+z')
  await expect.poll(alignment).not.toBe('center')
})

test('"Undo" in the menu bar is for the field with the keyboard, as its key is', async () => {
  await inText(docs, 'The rent').click()
  await program.type('x')
  await program.press('Control+f')
  const field = docs.getByRole('textbox', { name: 'Find' })
  await expect.poll(() => field.evaluate(element => element === document.activeElement)).toBe(true)
  await program.type('rent')
  await program.choose('Edit', 'Undo')
  await expect.poll(() => field.inputValue()).not.toBe('rent')
  expect(await docs.getByRole('button', { name: 'Redo', exact: true }).isEnabled()).toBe(false)
  await program.press('Escape')
})

test('in a narrow window everything in the toolbar is still within reach', async () => {
  for (const width of [1000, 700, 400, 1360]) {
    await program.window.setViewportSize({ width, height: 800 })
    const isWhole = (): Promise<boolean> =>
      docs.evaluate(wanted => {
        const row = document.querySelector('[role=toolbar]')!
        return innerWidth === wanted && row.scrollWidth <= row.clientWidth
      }, width)
    await expect.poll(isWhole, { message: String(width) }).toBe(true)
    if (!(await button('Bulleted list').isVisible())) await button('More').click()
    await button('Bulleted list').click()
    await expect.poll(focused, { message: String(width) }).toBe('text')
  }
})

test('open documents speak another language as soon as it is chosen', async () => {
  const shell = await program.page('shell')
  for (const [lang, bold] of [
    ['pt', 'Negrito'],
    ['en', 'Bold'],
  ] as const) {
    await shell.evaluate(picked => globalThis.ruVadaze.setLanguage(picked), lang)
    await button(bold).waitFor()
  }
})

test('what is left of a tab beside Home has no cross, which would look like that of Home', async () => {
  for (const name of ['a', 'b', 'c', 'd']) {
    const path = join(userData, `${name}.md`)
    writeFileSync(path, name)
    await program.open(path)
  }
  await program.window.setViewportSize({ width: 800, height: 600 })
  const shell = await program.page('shell')
  const crossesInSight = (): Promise<boolean[]> =>
    shell
      .getByRole('button', { name: 'Close tab', includeHidden: true })
      .evaluateAll(all => all.map(cross => cross.checkVisibility({ visibilityProperty: true })))
  await shell.getByRole('button', { name: 'a.md' }).evaluate(title => title.parentElement!.parentElement!.scrollTo({ left: 60 }))
  await expect.poll(crossesInSight).toEqual([false, true, true, true, true])
})
