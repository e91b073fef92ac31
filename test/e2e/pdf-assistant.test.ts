// The assistant changes a PDF: the page shows it, and one step takes the answer back.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { startAssisted, type AssistedProgram } from '../fakes/assisted-program'
import { pdfBytes, text } from '../fakes/pdf'

let assisted: AssistedProgram

beforeAll(async () => {
  const page = text(60, 700, 'The tenant pays 900 euros', 20) + text(60, 600, 'Rent is due in May', 20)
  assisted = await startAssisted('lease.pdf', pdfBytes([page]))
})

// If the start fails, assisted stays undefined, and the question mark keeps this from throwing a
// second error on top of the first.
afterAll(() => assisted?.end())

test('words are changed and marked on the page, and go back with one step', async () => {
  const { program, provider } = assisted
  const page = await program.page('pdf')
  await page.getByRole('button', { name: 'Assistant' }).click()
  // The id is the name of the tool, so two calls of one tool in the same turn would share an id.
  const call = (name: string, input: object) => ({ id: name, name, input })
  // The order counts: mark_words looks for "950 euros", which stands on the page once change_words
  // has put it there, and read_text then shows both. The second answer follows the results of the
  // tools.
  provider.sayInTurn(
    {
      toolCalls: [
        call('change_words', { page: 1, old: '900 euros', new: '950 euros' }),
        call('mark_words', { page: 1, words: '950 euros', comment: 'As agreed' }),
        call('read_text', { name: 'lease.pdf' }),
      ],
    },
    { text: ['The rent is higher.'] },
  )
  await assisted.ask(page, 'The rent is 950')
  await page.getByText('Changed: Page 1').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  const [changed, marked, read] = messages.flatMap(({ role, content }) => (role === 'tool' ? content : []))
  expect(changed).toBe('The paragraph reads: The tenant pays 950 euros')
  expect(marked).toBe('"950 euros" is marked, with the comment beside it')
  expect(read).toMatch(
    /The tenant pays 950 euros\nRent is due in May\nMarks and comments on this page:\n- .*highlight on "950 euros": As agreed$/,
  )
  const undo = page.getByRole('button', { name: 'Undo', exact: true })
  // One step has to take back the change and the mark together, or the button would still have
  // something to undo.
  await undo.click()
  await expect.poll(() => undo.isDisabled()).toBe(true)
  await page.getByText('Saved', { exact: true }).waitFor()
})
