// Dialogs as a user meets them, with real folders.

import { mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Frame, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AppWindow, Menus } from '../../runtime'
import { createDialogs, type OwnDialogs } from '../../runtime/dialogs'
import { createMenus } from '../../runtime/menus'
import { ENGLISH } from '../../runtime/texts'
import { boxOf } from '../fakes/box-of'
import { type TestScreen, startScreen, testPage } from './harness'

let running: TestScreen
let window: AppWindow
let document: Page
let frame: Frame
let dialogs: OwnDialogs
let menus: Menus
let home: string

const WORD = { name: 'Word documents', extensions: ['docx'] }
const PDF = { name: 'PDF', extensions: ['pdf'] }

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'dialogs-test-'))
  mkdirSync(join(home, 'Documents', 'Cases'), { recursive: true })
  const files: [name: string, size: number][] = [
    ['brief 10.docx', 30],
    ['brief 2.docx', 2_000_000],
    ['Annex.DOCX', 10],
    ['scan.pdf', 5],
    ['.hidden.docx', 1],
    ['Cases/old.docx', 1],
  ]
  for (const [name, size] of files) writeFileSync(join(home, 'Documents', name), Buffer.alloc(size))
  utimesSync(join(home, 'Documents', 'brief 10.docx'), 1, 1)
  symlinkSync(join(home, 'nowhere'), join(home, 'Documents', 'broken.docx'))

  running = await startScreen()
  const folders = { home, documents: join(home, 'Documents'), downloads: join(home, 'Downloads') }
  dialogs = createDialogs(running.screen, {
    texts: () => ENGLISH,
    folders: { ...folders, appData: home, userData: home, temporary: home, resources: home },
  })
  menus = createMenus(running.screen, { texts: () => ENGLISH, resources: () => '', isBlocked: () => false, quit: async () => undefined })
  ;({ window, document, frame } = await running.open())
})

afterAll(async () => {
  await running.end()
  rmSync(home, { recursive: true, force: true })
})

const names = (): Promise<string[]> => document.locator('.file-row .file-name').allTextContents()
const press = (name: string): Promise<void> => document.getByRole('button', { name, exact: true }).click()
const inDocuments = (...found: string[]): string[] => found.map(name => join(home, 'Documents', name))

test('several files are picked from a sorted and filtered folder', async () => {
  const picked = dialogs.open(window, { filters: [WORD, PDF], isMultiple: true })
  await expect.poll(names).toEqual(['Cases', 'Annex.DOCX', 'brief 2.docx', 'brief 10.docx'])
  await press('Size')
  await press('Size')
  await expect.poll(names).toEqual(['Cases', 'brief 2.docx', 'brief 10.docx', 'Annex.DOCX'])
  await expect.poll(() => document.locator('.file-row .file-size').allTextContents()).toEqual(['', '2 MB', '30 bytes', '10 bytes'])
  await document.getByRole('combobox').selectOption('PDF')
  await expect.poll(names).toEqual(['Cases', 'scan.pdf'])
  await document.getByRole('combobox').selectOption('Word documents')
  await document.getByRole('option', { name: 'brief 2' }).click()
  await document.getByRole('option', { name: 'Annex' }).click({ modifiers: ['Shift'] })
  await document.getByRole('option', { name: 'brief 10' }).click({ modifiers: ['Control'] })
  await press('Open')
  expect(await picked).toEqual(inDocuments('brief 2.docx', 'Annex.DOCX'))
})

test('folders open by double click, Enter and a typed path', async () => {
  const picked = dialogs.open(window, { startPath: join(home, 'Documents', 'Cases', 'gone', 'file.docx') })
  await expect.poll(names).toEqual(['old.docx'])
  await document.keyboard.press('Alt+ArrowUp')
  // The folder that was left is selected.
  await document.getByRole('option', { name: 'Cases', selected: true }).waitFor()
  await document.getByRole('option', { name: 'Cases' }).dblclick()
  await expect.poll(names).toEqual(['old.docx'])
  const path = document.getByRole('textbox', { name: 'Folder' })
  await path.fill('~/nothing')
  await path.press('Enter')
  await document.getByText(ENGLISH.noSuchFile).waitFor()
  await path.fill('../scan.pdf')
  await path.press('Enter')
  expect(await picked).toEqual(inDocuments('scan.pdf'))
})

test('Enter opens the file whose name has been typed, or none', async () => {
  const name = document.getByRole('textbox', { name: 'File name' })
  for (const [typed, shown, opened] of [
    ['scan.pdf', 'scan.pdf', 'scan.pdf'],
    ['bri', 'brief 2.docx', 'brief 2.docx'],
    ['brief 10', 'brief 10.docx', 'brief 10.docx'],
    ['annex', 'annex.DOCX', 'Annex.DOCX'],
    ['Cases/old.docx', 'Cases/old.docx', 'Cases/old.docx'],
    ['brief 3.docx', 'brief 3.docx', undefined],
    ['brieg', 'brieg', undefined],
  ] as const) {
    const picked = dialogs.open(window, {})
    await name.waitFor()
    // In the list, where a letter begins a name as well.
    if (typed === 'scan.pdf') await document.getByRole('option', { name: 'Annex' }).click()
    await document.keyboard.type(typed)
    await expect.poll(() => name.inputValue()).toBe(shown)
    await document.keyboard.press('Enter')
    if (!opened) {
      await document.getByText(ENGLISH.noSuchFile).waitFor()
      await document.keyboard.press('Escape')
    }
    expect(await picked, typed).toEqual(opened ? inDocuments(opened) : [])
  }
  const picked = dialogs.open(window, { isMultiple: true })
  await name.waitFor()
  await document.keyboard.type('annex')
  await document.getByRole('option', { name: 'Annex', selected: true }).waitFor()
  await document.keyboard.press('ArrowDown')
  await document.keyboard.press('Shift+ArrowDown')
  await document.keyboard.press('Enter')
  expect(await picked).toEqual(inDocuments('brief 2.docx', 'brief 10.docx'))
})

test('a folder is chosen, and made where it is missing', async () => {
  const picked = dialogs.open(window, { picksFolder: true })
  await press('New Folder')
  const naming = document.getByRole('dialog', { name: 'New Folder' })
  await naming.getByRole('button', { name: 'Cancel' }).click()
  await press('New Folder')
  const name = naming.getByRole('textbox')
  await name.fill('Cases')
  await name.press('Enter')
  await document.getByText(ENGLISH.nameTaken).waitFor()
  await name.fill('Re: Case 1873')
  await name.press('Enter')
  await document.getByText(ENGLISH.signsInName).waitFor()
  await name.fill('2026')
  await press('Create')
  await document.getByText(ENGLISH.emptyFolder).waitFor()
  await press('Choose Folder')
  expect(await picked).toEqual(inDocuments('2026'))
})

test('Enter goes into a folder, and then chooses it', async () => {
  const picked = dialogs.open(window, { picksFolder: true })
  await document.getByRole('option', { name: 'Cases' }).click()
  await document.keyboard.press('Enter')
  await document.getByText(ENGLISH.onlyFiles).waitFor()
  await document.keyboard.press('Enter')
  expect(await picked).toEqual(inDocuments('Cases'))
})

test('saving adds the extension and asks before it replaces a file', async () => {
  for (const [refused, typed, isThere, saved] of [
    ['Case 1873/26', 'brief 2', true, 'brief 2.docx'],
    ['Re: Case', 'Contract 12.03.2026', false, 'Contract 12.03.2026.docx'],
    ['Cases/Re: Case', 'as.pdf', false, 'as.pdf'],
    ['Case 1873/26', 'Cases/new', false, 'Cases/new.docx'],
  ] as const) {
    const picked = dialogs.save(window, { startPath: 'proposed.docx', filters: [WORD, PDF] })
    const name = document.getByRole('textbox', { name: 'File name' })
    await expect.poll(() => name.inputValue()).toBe('proposed.docx')
    await name.fill(refused)
    await name.press('Enter')
    await document.getByText(ENGLISH.signsInName).waitFor()
    await name.fill(typed)
    await name.press('Enter')
    if (isThere) {
      // Enter pressed once too often must replace nothing.
      await document.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).press('Enter')
      await name.press('Enter')
      await press('Replace')
    }
    expect(await picked, typed).toBe(inDocuments(saved)[0])
  }
})

test('a proposed name of which only the extension is left is none', async () => {
  const picked = dialogs.save(window, { startPath: 'proposed.docx', filters: [WORD] })
  const name = document.getByRole('textbox', { name: 'File name' })
  await expect.poll(() => name.inputValue()).toBe('proposed.docx')
  await name.press('Delete')
  expect(await name.inputValue()).toBe('.docx')
  expect(await document.getByRole('button', { name: 'Save' }).isDisabled()).toBe(true)
  await name.press('Enter')
  await name.press('Escape')
  expect(await picked).toBeUndefined()
})

test('what is typed before the first folder is there is meant in that folder', async () => {
  for (const [ask, field, typed, expected] of [
    [() => dialogs.save(window, { startPath: 'proposed.docx', filters: [WORD] }), 'File name', 'quick', 'quick.docx'],
    [() => dialogs.open(window, {}), 'Folder', 'scan.pdf', 'scan.pdf'],
  ] as const) {
    const picked = ask()
    let start = (): void => undefined
    const typing = new Promise<void>(resolve => (start = resolve))
    running.screen.frameOf(window).listen('files.start', async () => {
      await typing
      return { folder: join(home, 'Documents'), name: '' }
    })
    const box = document.getByRole('textbox', { name: field })
    await box.fill(typed)
    await box.press('Enter')
    start()
    expect([await picked].flat(), field).toEqual(inDocuments(expected))
  }
})

test('a message keeps the pages out of reach until it is answered, and gives the keyboard back', async () => {
  const field = frame.locator('textarea')
  await field.fill('')
  await field.press('a')
  const choose = (): Promise<number> =>
    dialogs.message(window, { type: 'question', message: 'Save the changes?', buttons: ['Save', 'Do not save', 'Cancel'] })
  const first = choose()
  const box = document.getByRole('alertdialog', { name: 'Save the changes?' })
  await box.waitFor()
  const { x, y } = await boxOf(document.locator('iframe'))
  await document.mouse.click(x + 60, y + 100)
  // Pages like to take the keyboard when they have loaded something.
  await field.evaluate(element => element.focus())
  await expect.poll(() => document.evaluate(() => globalThis.document.activeElement?.textContent)).toBe('Save')
  await document.keyboard.press('x')
  await document.keyboard.press('ArrowLeft')
  await document.keyboard.press('Enter')
  expect(await first).toBe(1)
  await document.keyboard.press('b')
  await expect.poll(() => field.inputValue()).toBe('ab')

  const second = choose()
  await box.press('Escape')
  expect(await second).toBe(2)
})

test('a message that comes while somebody writes waits for his first rest, and takes no letter', async () => {
  const field = frame.locator('textarea')
  await field.fill('')
  await field.click()
  await document.keyboard.press('T')
  await expect.poll(() => window.page.isWrittenIn).toBe(true)
  const answer = dialogs.message(window, { type: 'information', message: 'The document was converted' })
  await document.keyboard.type('he rent is due on Monday.', { delay: 10 })
  await document.keyboard.press('Enter')
  await document.getByRole('alertdialog').waitFor()
  expect(await field.inputValue()).toBe('The rent is due on Monday.\n')
  await press('OK')
  expect(await answer).toBe(0)
})

test('a message that comes while somebody types a path waits for his first rest as well', async () => {
  const picked = dialogs.open(window, {})
  const path = document.getByRole('textbox', { name: 'Folder' })
  await path.fill('')
  await document.keyboard.type('Cases')
  const answer = dialogs.message(window, { type: 'question', message: 'Restore?', buttons: ['Restore', 'Later'] })
  await document.keyboard.type(' of last year', { delay: 30 })
  await document.getByRole('alertdialog').waitFor()
  expect(await path.inputValue()).toBe('Cases of last year')
  await press('Later')
  expect(await answer).toBe(1)
  await path.press('Escape')
  expect(await picked).toEqual([])
})

test('whoever walks through his text with arrows and presses Enter agrees to nothing that comes up meanwhile', async () => {
  await frame.locator('textarea').click()
  const answer = dialogs.message(window, { type: 'question', message: 'Buy it?', buttons: ['Buy', 'Cancel'], defaultButton: 1 })
  await document.getByRole('alertdialog').waitFor()
  for (const key of ['ArrowRight', 'Enter']) await document.keyboard.press(key)
  // The buttons come when he rests.
  const focused = (): Promise<string | null | undefined> => document.evaluate(() => globalThis.document.activeElement?.textContent)
  await expect.poll(focused).toBe('Cancel')
  for (const key of ['ArrowRight', 'Enter']) await document.keyboard.press(key)
  expect(await answer).toBe(0)
})

test('a message about a page that has stopped goes when that goes on, and whoever writes on has lost no letter', async () => {
  const field = frame.locator('textarea')
  await field.fill('')
  await field.click()
  let end = (): void => undefined
  const ask = (): Promise<number> =>
    dialogs.message(window, {
      type: 'warning',
      message: 'Not responding',
      buttons: ['Load again', 'Wait'],
      until: new Promise<void>(resolve => (end = resolve)),
    })
  const box = document.getByRole('alertdialog', { name: 'Not responding' })
  const first = ask()
  await box.waitFor()
  await document.keyboard.type('The rent is due ')
  end()
  expect(await first).toBe(1)
  await document.keyboard.type('on Monday.')
  await expect.poll(() => field.inputValue()).toBe('The rent is due on Monday.')

  await expect.poll(() => window.page.isWrittenIn).toBe(true)
  const second = ask()
  end()
  expect(await second).toBe(1)
  expect(await box.count()).toBe(0)

  const third = ask()
  await box.waitFor()
  // He has seen it by then.
  await new Promise(resolve => setTimeout(resolve, 1_100))
  await document.keyboard.press('Enter')
  expect(await third).toBe(0)
})

test('dialogs of a window that goes away count as dismissed', async () => {
  const other = await running.open({ kind: 'other' })
  const answers = [
    dialogs.message(other.window, { type: 'error', message: 'Gone', buttons: ['Yes', 'No'] }),
    dialogs.save(other.window, {}),
  ]
  await other.document.getByRole('dialog').waitFor()
  other.window.destroy()
  expect(await Promise.all(answers)).toEqual([1, undefined])
})

test('a page in a box keeps the keyboard from all others until it closes', async () => {
  const view = window.openDialog(testPage({ kind: 'asking' }), { title: 'Password', width: 300, height: 120 })
  const asking = await running.frameOf('asking')
  await document.getByRole('dialog', { name: 'Password' }).waitFor()
  const hasKeyboard = () => asking.evaluate(() => globalThis.document.hasFocus())
  await expect.poll(hasKeyboard).toBe(true)
  await frame.evaluate(() => globalThis.focus())
  await expect.poll(hasKeyboard).toBe(true)
  expect(running.screen.hasDialog(window)).toBe(true)

  view.close()
  await expect.poll(() => document.getByRole('dialog').count()).toBe(0)
  expect(running.screen.hasDialog(window)).toBe(false)
})

test('a page in a box that comes by itself takes no letter from whoever writes below it', async () => {
  const field = frame.locator('textarea')
  await field.fill('')
  await field.click()
  await document.keyboard.type('The rent ')
  const view = window.openDialog(testPage({ kind: 'offer' }), { title: 'New version', width: 300, height: 200, leavesKeys: true })
  await document.getByRole('dialog', { name: 'New version' }).waitFor()
  const offer = await running.frameOf('offer')
  await document.keyboard.type('is due ')
  // When he has come to a rest, its buttons are a Tab away.
  await new Promise(resolve => setTimeout(resolve, 1_100))
  await document.keyboard.press('Tab')
  await expect.poll(() => offer.evaluate(() => globalThis.document.hasFocus())).toBe(true)
  view.close()
  await expect.poll(() => field.inputValue()).toBe('The rent is due ')
  await document.keyboard.type('on Monday.')
  await expect.poll(() => field.inputValue()).toBe('The rent is due on Monday.')
})

test('whoever has clicked into a page in a box writes on where he was before when it has closed', async () => {
  const letter = window.addView(testPage({ kind: 'letter' }))
  letter.setBounds({ x: 0, y: 300, width: 900, height: 300 })
  letter.show()
  letter.focus()
  const field = (await running.frameOf('letter')).locator('textarea')
  await field.fill('')
  const box = window.openDialog(testPage({ kind: 'clicked' }), { title: 'Password', width: 300, height: 200 })
  const clicked = await running.frameOf('clicked')
  const { x, y } = await boxOf(document.getByRole('dialog').locator('iframe'))
  await document.mouse.click(x + 40, y + 40)
  await expect.poll(() => clicked.evaluate(() => globalThis.document.hasFocus())).toBe(true)
  box.close()
  await expect.poll(() => clicked.isDetached()).toBe(true)
  await document.keyboard.type('Dear Sir')
  await expect.poll(() => field.inputValue()).toBe('Dear Sir')
  letter.close()
})

test('how far long work is stands before the title of the window', async () => {
  for (const [done, title] of [
    ['begun', '… Test'],
    [0.425, '42 % Test'],
    [undefined, 'Test'],
  ] as const) {
    window.setProgress(done)
    await expect.poll(() => document.title()).toBe(title)
  }
})

test('a page does not lock the user up behind its questions', async () => {
  running.screen.channels.answer({
    'test:ask': from => dialogs.message(from.window, { type: 'question', message: 'More?', buttons: ['Yes', 'No'] }),
  })
  running.screen.askUser = async page => (await dialogs.message(page.window, { type: 'question', message: 'More?' })) === 0
  const questions = document.getByText('More?', { exact: true })
  const attack = async (): Promise<number> => {
    const answers = frame.evaluate(() => Promise.all(Array.from({ length: 200 }, () => bridge.ask('test:ask'))))
    await questions.first().waitFor()
    const asked = await questions.count()
    for (let left = asked; left > 0; left--) {
      await document.keyboard.press('Escape')
      await expect.poll(() => questions.count()).toBe(left - 1)
    }
    expect(await answers).toEqual(Array(200).fill(1))
    return asked
  }
  expect(await attack()).toBe(10)
  // Nor by those that make it stand still.
  expect(await frame.evaluate(() => confirm('More?'))).toBe(false)
  await frame.getByRole('textbox').click()
  expect(await attack()).toBe(10)
  // What he wants of the menus is wanted.
  menus.setApplicationMenu([{ label: 'File', items: [{ label: 'More' }] }])
  await document.getByRole('menuitem', { name: 'File' }).click()
  await document.getByRole('menuitem', { name: 'More' }).click()
  expect(await attack()).toBe(10)
  menus.setApplicationMenu([])
})

test('nothing is printed after Cancel, the pages are named as people write them, and Enter is for the dialog alone', async () => {
  const field = frame.locator('textarea')
  await field.focus()
  const text = await field.inputValue()
  const print = () => dialogs.print(window, { title: 'Brief', printers: ['Hall', 'Office'], usualPrinter: 'Office', pageCount: 6 })
  const none = print()
  await press('Cancel')
  expect(await none).toBeUndefined()
  const order = print()
  // In the list of printers Enter would not print.
  const copies = document.getByRole('spinbutton', { name: 'Copies' })
  await expect.poll(() => copies.evaluate(field => field.matches(':focus'))).toBe(true)
  const pages = document.getByRole('textbox', { name: 'Pages' })
  await pages.fill('9')
  await pages.press('Enter')
  await document.getByText('Pages of this document: 1-6').waitFor()
  await copies.fill('0')
  await copies.press('Enter')
  await document.getByText('Copies: 1-999').waitFor()
  await copies.fill('1')
  await pages.fill('5, 3–1')
  await pages.press('Enter')
  expect(await order).toEqual({ printer: 'Office', copies: 1, pages: '1-3,5' })
  // Keys reach the page in their order.
  await document.keyboard.press('x')
  await expect.poll(() => field.inputValue()).toContain('x')
  expect((await field.inputValue()).replace('x', '')).toBe(text)
})
