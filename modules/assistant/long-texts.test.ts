/*
 * Covers what keeps long texts usable for a model. Texts are searched and read in parts by way of
 * runTool, as a call of the model would do it, while withRoom cuts down older results once they
 * exceed its limit. The last test holds arguments against the schema of a tool before it runs.
 */
import { expect, test } from 'vitest'
import type { AgentMessage } from '../../main/ai/channels'
import { readTextTool, runTool, sourceOf } from './document-tools'
import { withRoom } from './history'

/**
 * Nothing aborts the signal and waitForUser resolves at once, so no call is stopped or kept
 * waiting.
 */
const RUNNING = { stopped: new AbortController().signal, stop: () => undefined, say: () => undefined, waitForUser: async () => undefined }

test('words are found in a court file with their pages, and it is read once for an answer', async () => {
  let readings = 0
  // Some 1.7 million characters. The words sought stand at index 700, which is page 701, with a
  // line break between them that the search has to bridge.
  const pages = Array.from({ length: 1000 }, (_, at) => `[Page ${at + 1}]\n${at === 700 ? 'the expert\nreport says' : 'x'.repeat(1700)}`)
  const source = sourceOf(() => (readings++, pages.join('\n\n')))
  const tool = readTextTool('', new Map([['file.pdf', source]]))
  const call = (input: object) => runTool([tool], { id: '1', name: tool.name, input: { name: 'file.pdf', ...input } }, RUNNING)
  const { output } = await call({ find: 'expert report' })
  expect(output).toMatch(/stands there 1 times[^]*page 701: …[^]*the expert report says/)
  // Far into the text, yet within it, so this call needs the text again and would show a second
  // reading.
  await call({ from: 1_000_000 })
  expect(readings).toBe(1)
})

test('words are found without their accents and over divided lines, and told one by one where they stand apart', async () => {
  // The tilde is a character of its own, a word is divided at the end of a line, and the quotation
  // marks are curly. The searches below write these differently and must still find them.
  const text = '[Page 1]\nA testemunha Armando Leita\u0303o viu a repa-\nração.\n[Page 2]\nA “fissura” da parede.'
  const sources = new Map([
    ['Peritagem.pdf', sourceOf(() => text)],
    ['Contrato', sourceOf(() => 'other')],
  ])
  const tool = readTextTool('', sources)
  const read = async (name: string, find?: string) =>
    (await runTool([tool], { id: '1', name: tool.name, input: { name, find } }, RUNNING)).output
  for (const [words, told] of [
    ['armando leitao', 'page 1: …'],
    ['Leitão', 'page 1: …'],
    ['reparacao', 'page 1: …'],
    ['"fissura"', 'page 2: …'],
    ['Leitão fissura', 'does not stand in it, but its words alone do so many times: "Leitão" 1, "fissura" 1.'],
    ['telhado', '"telhado" does not stand in it'],
  ] as const)
    expect(await read('peritagem', words), words).toContain(told)
  // Names are found though the ending is added here, or left out as with "peritagem" above.
  expect(await read('Contrato.docx')).toContain('other')
  expect(await read('Sentença.pdf')).toBe('There is no text "Sentença.pdf". There are: Peritagem.pdf, Contrato')
  // Even a single text is not given in place of one that was asked for by another name.
  expect(
    await runTool(
      [readTextTool('', new Map([['Contrato', sourceOf(() => 'other')]]))],
      { id: '1', name: tool.name, input: { name: 'Sentença.pdf' } },
      RUNNING,
    ),
  ).toHaveProperty('isError')
})

test('what was read longest ago makes room for what is read now', () => {
  // Four pieces of 48,000 make 192,000 and fit into the 200,000 of withRoom; the fifth from the
  // end goes beyond it.
  const piece = (id: string): AgentMessage => ({ role: 'tool', results: [{ id, name: 'read_text', output: id.repeat(48_000) }] })
  const sent = withRoom([{ role: 'user', text: 'Sum up' }, ...Array.from('abcdefgh', piece)])
  const lengths = sent.flatMap(message => (message.role === 'tool' ? message.results.map(({ output }) => output.length) : []))
  expect(lengths.slice(-4)).toEqual([48_000, 48_000, 48_000, 48_000])
  // What is cut keeps 1,500 characters and a short notice, hence a little less than 2,000.
  expect(Math.max(...lengths.slice(0, 4))).toBeLessThan(2000)
})

test('numbers and dates within lists are held against what a tool wants', async () => {
  const tool = {
    name: 'pay',
    label: '',
    description: '',
    inputSchema: {
      type: 'object',
      properties: { payments: { type: 'array', items: { type: 'object', properties: { amount: { type: 'number' } } } } },
    },
    // Gives back its input, so the result shows that the text "1250.5" arrived as a number.
    run: (input: Record<string, unknown>) => JSON.stringify(input),
  }
  for (const [amount, told] of [
    ['1250.5', '{"payments":[{"amount":1250.5}]}'],
    // A thousand for some, and one for others.
    ['1.000', 'Nothing was done by "pay": "payments[0].amount" has to be a plain number, such as 1250.5.'],
    ['12%', 'Nothing was done by "pay": "payments[0].amount" has to be a plain number, such as 1250.5.'],
  ] as const)
    expect((await runTool([tool], { id: '1', name: 'pay', input: { payments: [{ amount }] } }, RUNNING)).output).toBe(told)
})
