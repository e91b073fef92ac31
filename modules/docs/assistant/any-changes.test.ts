// @vitest-environment happy-dom
import type { Transaction } from 'prosemirror-state'
import { Fragment } from 'prosemirror-model'
import { expect, test } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import { openFile } from '../../../test/fakes/docs-file'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { runTool } from '../../assistant'
import { settleChanges } from '../editing/tracking/settle-changes'
import { suggested } from '../editing/tracking/tracked-changes'
import { suggestChangesTool } from './suggest-changes'
import { agreedText } from './told-text'

const random = numbersFrom(3)
const PHRASES =
  'the tenant,pays the rent,a deposit,is due,within ten days,no works,without consent,the landlord,may end,this lease,by letter'.split(',')
const pick = <Item>(items: readonly Item[]): Item => items[random(items.length)]!
const sentence = (): string => `${Array.from({ length: 2 + random(5) }, () => pick(PHRASES)).join(' ')}.`
const reworded = (line: string): string => line.replace(pick(line.split(' ')), () => pick(PHRASES))
const lines = (count: number): string[] => Array.from({ length: count }, sentence)
/** What a model may make of some paragraphs: it keeps, rewords, removes, replaces and adds. */
const anew = (old: readonly string[]): string[] =>
  old.flatMap(line => [...pick([[], [line], [line], [reworded(line)], [sentence()]]), ...lines(random(4) === 0 ? 1 : 0)])

test('whatever a model makes of paragraphs stands there as it gave them, and who rejects it has the old ones', async () => {
  let done = 0
  for (let run = 0; run < 60; run++) {
    const old = lines(8)
    const file = await openFile(await docxBytes(old.map(text => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`).join('')))
    const editor = {
      ...file.editor,
      snapshot: { isRecording: false },
      suggest: (tr: Transaction, author: string) => file.run((state, dispatch) => (dispatch?.(suggested(tr, state, { author })), true)),
    }
    const parts = [old.slice(0, 3), old.slice(3, 4), old.slice(4)].map(part => ({ part, now: anew(part) }))
    const tool = suggestChangesTool(editor, {
      author: 'Assistant',
      label: '',
      readHtml: () => Fragment.empty,
      onSuggested: () => undefined,
    })
    const input = { changes: parts.map(({ part, now }) => ({ old: part.join('\n'), new: now.join('\n') })) }
    const running = {
      stopped: new AbortController().signal,
      stop: () => undefined,
      say: () => undefined,
      waitForUser: async () => undefined,
    }
    const { output } = await runTool([tool], { id: '1', name: tool.name, input }, running)
    const wanted = parts.flatMap(({ now }) => now)
    // A refusal tells what else would do.
    if (output.includes('not done') || wanted.length === 0) continue
    done++
    expect(agreedText(file.editor).split('\n'), JSON.stringify(input)).toEqual(wanted)
    file.run(settleChanges(false, true))
    expect(agreedText(file.editor).split('\n'), JSON.stringify(input)).toEqual(old)
  }
  expect(done).toBeGreaterThan(30)
})
