// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { suggestIn } from '../../../test/fakes/assisted-document'
import { docxBytes } from '../../../test/fakes/docx'
import { openFile } from '../../../test/fakes/docs-file'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { settleChanges } from '../editing/tracking/settle-changes'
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
    const parts = [old.slice(0, 3), old.slice(3, 4), old.slice(4)].map(part => ({ part, now: anew(part) }))
    const changes = parts.map(({ part, now }) => ({ old: part.join('\n'), new: now.join('\n') }))
    const told = await suggestIn(file, changes)
    const wanted = parts.flatMap(({ now }) => now)
    // A refusal tells what else would do.
    if (told.includes('not done') || wanted.length === 0) continue
    done++
    expect(agreedText(file.editor).split('\n'), JSON.stringify(changes)).toEqual(wanted)
    file.run(settleChanges(false, true))
    expect(agreedText(file.editor).split('\n'), JSON.stringify(changes)).toEqual(old)
  }
  expect(done).toBeGreaterThan(30)
})
