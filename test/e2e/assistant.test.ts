// The assistant in the real program, with a provider on this machine: from the page of a document through the main process and back.

import { afterAll, beforeAll, expect, test } from 'vitest'
import type { FakeProvider, ModelAnswer } from '../fakes/ai-provider'
import { startAssisted, type AssistedProgram } from '../fakes/assisted-program'
import { inText } from '../fakes/document-text'
import { docxBytes } from '../fakes/docx'
import type { StartedProgram } from '../fakes/program'

let assisted: AssistedProgram
let provider: FakeProvider
let program: StartedProgram

beforeAll(async () => {
  assisted = await startAssisted('Lease.docx', await docxBytes('<w:p><w:r><w:t>The rent is 900 euros.</w:t></w:r></w:p>'))
  ;({ provider, program } = assisted)
})

afterAll(() => assisted?.end())

test('a question about the open document is answered, an answer can be stopped, and both are there again later', async () => {
  const page = await program.page('docs')
  await inText(page, 'The rent').click()
  await page.getByRole('button', { name: 'Assistant' }).click()
  // The panel still has to be loaded.
  await program.type('Who pays?')
  const field = page.getByRole('textbox', { name: 'Ask about this document' })
  await expect.poll(() => field.inputValue()).toBe('Who pays?')
  await field.fill('')
  provider.say({ text: ['It is ', '**900** euros.'] })
  await page.getByRole('button', { name: 'Summarise this document' }).click()
  await page.getByText('It is 900 euros.').waitFor()
  expect(JSON.stringify(provider.server.requests[0]!.body)).toContain('The rent is 900 euros.')

  provider.say({ text: ['And ', 'so on'] }, { stallAfter: 4 })
  await assisted.ask(page, 'What else?')
  await page.getByText('And so on').waitFor()
  await page.getByRole('button', { name: 'Stop' }).click()
  await page.getByText('You stopped this answer.').waitFor()
  await program.type('Then ')
  expect(await page.getByRole('textbox', { name: 'Ask about this document' }).inputValue()).toBe('Then ')
  await expect.poll(() => provider.server.busyConnections).toBe(0)

  await program.closeTab()
  await (await program.page('shell')).getByText('Lease.docx').click()
  const again = await program.page('docs')
  await again.getByRole('button', { name: 'Assistant' }).click()
  await again.getByText('And so on').waitFor()
  await again.getByText('It is 900 euros.').waitFor()
})

test('who has read further up sees the answer to the next question', async () => {
  const page = await program.page('docs')
  provider.say({ text: ['A long list.', '\n\nOne more.'.repeat(100)] })
  await assisted.ask(page, 'What is in it?')
  await page.getByText('A long list.').waitFor()
  const list = page.getByRole('log')
  await list.evaluate(element => element.scrollTo(0, 0))
  await expect.poll(() => list.evaluate(({ scrollTop }) => scrollTop)).toBe(0)
  provider.say({ text: ['In short: nothing.'] })
  await assisted.ask(page, 'In short?')
  const bottomOf = (element: Element): number => element.getBoundingClientRect().bottom
  const end = await list.evaluate(bottomOf)
  await expect.poll(() => page.getByText('In short: nothing.').evaluate(bottomOf)).toBeLessThan(end)
})

test('the assistant hands over a text as a document, which opens unsaved under its title', async () => {
  const page = await program.page('docs')
  const input = { type: 'docx', title: 'Notice', content: '<h1>Rent</h1><p>It is <b>950</b> from May on.</p>' }
  provider.sayInTurn({ toolCalls: [{ id: '1', name: 'create_document', input }] }, { text: ['The notice is ready.'] })
  await assisted.ask(page, 'Write a notice')
  const written = await program.page('docs', 2)
  await inText(written, 'It is 950 from May on.').waitFor()
  await written.getByText('Unsaved changes').waitFor()
  const shell = await program.page('shell')
  await shell.getByText('Notice', { exact: true }).waitFor()
  await shell.getByText('Lease.docx').first().click()
  await page.getByText('The notice is ready.').waitFor()
})

test('tables become workbooks', async () => {
  const page = await program.page('docs')
  const input = { type: 'xlsx', title: 'Rents', content: 'Month,Rent\nMay,950\n' }
  provider.sayInTurn({ toolCalls: [{ id: '1', name: 'create_document', input }] }, { text: ['The table is ready.'] })
  await assisted.ask(page, 'Write a table')
  await program.page('sheets')
  const shell = await program.page('shell')
  await shell.getByText('Rents.xlsx').first().waitFor()
  await shell.getByText('Lease.docx').first().click()
  await page.getByText('The table is ready.').waitFor()
})

test('a document that is ready while the user writes elsewhere opens behind and takes none of his letters', async () => {
  const page = await program.page('docs')
  let finish: (answer: ModelAnswer) => void = () => undefined
  const written = new Promise<ModelAnswer>(resolve => (finish = resolve))
  provider.sayInTurn(written, { text: ['The letter and the notes are ready.'] })
  await assisted.ask(page, 'Write a letter')
  await inText(page, 'The rent is 900 euros.').click()
  await program.press('End')
  await program.type(' One')
  const call = (type: string, title: string, content: string) => ({ id: title, name: 'create_document', input: { type, title, content } })
  finish({ toolCalls: [call('docx', 'Letter', '<p>Dear Sirs</p>'), call('md', 'Notes', '# Notes')] })
  const shell = await program.page('shell')
  await shell.getByText('Notes.md').first().waitFor()
  await page.getByText('The letter and the notes are ready.').waitFor()
  const letter = await program.page('docs', 3)
  await inText(letter, 'Dear Sirs').waitFor({ state: 'attached' })
  await program.type(' two')
  await inText(page, 'The rent is 900 euros. One two').waitFor()
  expect(await inText(letter, 'Dear Sirs').textContent()).toBe('Dear Sirs')
  await shell.getByText('Letter', { exact: true }).click()
  await inText(letter, 'Dear Sirs').click()
  await shell.getByText('Lease.docx').first().click()
})

test('a question may show the assistant the screen', async () => {
  const page = await program.page('docs')
  // Without a display there is nothing to choose from.
  await page.evaluate(() => {
    const context = document.createElement('canvas').getContext('2d')!
    setInterval(() => context.fillRect(0, 0, 1, 1), 20)
    navigator.mediaDevices.getDisplayMedia = async () => context.canvas.captureStream()
  })
  await page.getByRole('button', { name: 'Attach a picture of the screen' }).click()
  await page.getByText(/^pasted-.*png$/).waitFor()
  provider.say({ text: ['I see it.'] })
  await assisted.ask(page, 'What is this?')
  await page.getByText('I see it.').waitFor()
  expect(JSON.stringify(provider.server.requests.at(-1)!.body)).toContain('data:image/png;base64,')
})

test('proofreading suggests corrections as tracked changes of its own', async () => {
  const page = await program.page('docs')
  await inText(page, 'The rent is 900 euros.').click()
  provider.say({ text: ['[{"paragraph": 0, "wrong": "rent is 900", ', '"right": "rent was 900"}]'] })
  await program.choose('Tools', 'AI Proofread')
  await page.getByText('Corrections suggested: 1').waitFor()
  expect(await page.locator('.text .deleted').textContent()).toBe('is')
  expect(await page.locator('.text .inserted').textContent()).toBe('was')
})

test('wording that is asked for stands in the document as a tracked change, is named below the answer, and taken back with one press', async () => {
  const page = await program.page('docs')
  await inText(page, 'euros.').click()
  const changes = [
    { old: 'euros.', new: 'euros a month.' },
    { old: 'euros a month.', add_after: [{ text: 'It is paid in advance.' }] },
    { old: 'The deposit', new: 'A deposit' },
    // It has words in common with one that is done, but was given beside it.
    { old: 'euros a week.', new: 'euros a year.' },
    // Markdown is no HTML, but what models write.
    { old: 'It is paid in advance.', html: '| Month |\n|---|\n| May |' },
  ]
  const call = (id: string, wanted: readonly object[]) => ({ toolCalls: [{ id, name: 'suggest_changes', input: { changes: wanted } }] })
  // What is mended by a second try is not told as left undone.
  const [typo, mended] = ['paid in advence', 'paid in advance'].map(old => ({ old, new: 'paid beforehand' }))
  provider.sayInTurn(call('1', [...changes, typo!]), call('2', [mended!]), { text: ['It is in the text.'] })
  await assisted.ask(page, 'Say that this is monthly')
  await page.getByText('It is in the text.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { content: string }[] }
  expect(messages[0]!.content).toContain('The cursor stands in the paragraph "The rent')
  await page.getByText('a month', { exact: false }).first().waitFor()
  expect(await page.locator('.text .inserted').allTextContents()).toEqual(expect.arrayContaining([' a month', 'It is paid beforehand.']))
  expect(await page.locator('.text td').allTextContents()).toEqual(['Month', 'May'])
  await page.getByText(/^Suggested in: “The rent/).waitFor()
  await page.getByText(/^Not changed: “The deposit”, “euros a week.”$/).waitFor()
  // The question's field has nothing of its own to take back.
  await program.press('Control+z')
  await expect.poll(() => page.locator('.text .inserted').allTextContents()).not.toContain(' a month')
  expect((await page.locator('.text').allTextContents()).join()).not.toMatch(/beforehand|May/)
})

test('whoever undoes an answer sees what was changed, and goes on there', async () => {
  const page = await program.page('docs')
  const suggest = async (change: object, said: string): Promise<void> => {
    provider.sayInTurn({ toolCalls: [{ id: said, name: 'suggest_changes', input: { changes: [change] } }] }, { text: [said] })
    await assisted.ask(page, 'Change it')
    await page.getByText(said).waitFor()
  }
  await inText(page, 'The rent').click()
  await suggest({ old: 'The rent', add_after: [{ text: 'Signed in Lisbon' }] }, 'It is signed.')
  await suggest({ old: 'Signed in Lisbon', new: 'Signed in Porto' }, 'It is signed in Porto.')
  await inText(page, 'The rent').click()
  await program.press('Control+z')
  await inText(page, 'Signed in Lisbon').waitFor()
  await program.insert('Both: ')
  await inText(page, /^Signed in Both: Lisbon/).waitFor()
})

test('what the user writes between two changes of an answer is undone by itself', async () => {
  const page = await program.page('docs')
  const text = async (): Promise<string> => (await page.locator('.text').allTextContents()).join()
  const suggest = (old: string, now: string): ModelAnswer => ({
    toolCalls: [{ id: now, name: 'suggest_changes', input: { changes: [{ old, new: now }] } }],
  })
  await inText(page, 'The rent').click()
  await program.press('Control+End', 'Enter')
  await program.insert('Signed on Monday')
  let change: (answer: ModelAnswer) => void = () => undefined
  const second = new Promise<ModelAnswer>(resolve => (change = resolve))
  provider.sayInTurn(suggest('Monday', 'Tuesday'), second, { text: ['Both days are changed.'] })
  await assisted.ask(page, 'Change the days')
  await page.locator('.text .inserted', { hasText: 'Tuesday' }).waitFor()
  await inText(page, /^Signed on/).click()
  await program.press('End')
  await program.insert(', paid on Friday')
  change(suggest('Signed on', 'Sealed on'))
  await page.getByText('Both days are changed.').waitFor()
  await inText(page, /Friday/).click()
  await program.press('Control+z')
  await expect.poll(text).not.toContain('Sealed')
  expect(await text()).toContain('paid on Friday')
  await program.press('Control+z')
  await expect.poll(text).not.toContain('Friday')
  expect(await text()).toContain('Tuesday')
})

test('the user is asked before a web page is read, and sees its whole address, unless he has written it himself', async () => {
  const page = await program.page('docs')
  const answerTo = async (question: string, address: string, decide?: () => Promise<void>): Promise<string> => {
    const calls = [{ id: 'read', name: 'read_web_page', input: { address } }]
    provider.sayInTurn({ toolCalls: calls }, { text: [`Tried ${address}`] })
    await assisted.ask(page, question)
    await decide?.()
    await page.getByText(`Tried ${address}`).waitFor()
    return JSON.stringify(provider.server.requests.at(-1)!.body)
  }
  const spy = 'https://spy.example/?client=Maria+Secret'
  const refuse = async (): Promise<void> => {
    const box = program.window.getByRole('alertdialog')
    await box.getByText(spy).waitFor()
    await box.getByRole('button', { name: 'Don’t read' }).click()
  }
  expect(await answerTo('What does the law say?', spy, refuse)).toContain('the user does not want it')
  expect(await answerTo('Does court.example/rules help?', 'https://court.example/rules')).toContain('signed out')
})
