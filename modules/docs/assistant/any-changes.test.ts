// @vitest-environment happy-dom
import type { Node } from 'prosemirror-model'
import { expect, test } from 'vitest'
import { LEVELS, cell, clause, numberedBy, suggestIn, tabbed, textRun } from '../../../test/fakes/assisted-document'
import { docxBytes } from '../../../test/fakes/docx'
import { openFile } from '../../../test/fakes/docs-file'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { settleChanges } from '../editing/tracking/settle-changes'
import { liveWords } from '../model/live-text'
import { agreedText } from './told-text'

/**
 * Called with a count, this must give a whole number from 0 to one less, as pick uses it for an
 * index. The tests below share the one sequence, so a draw more or less in one of them changes
 * what later ones get.
 */
const random = numbersFrom(3)
const PHRASES =
  'the tenant,pays the rent,a deposit,is due,within ten days,no works,without consent,the landlord,may end,this lease,by letter'.split(',')
const pick = <Item>(items: readonly Item[]): Item => items[random(items.length)]!
/**
 * Two to six phrases and a full stop.
 */
const sentence = (): string => `${Array.from({ length: 2 + random(5) }, () => pick(PHRASES)).join(' ')}.`
/**
 * A whole phrase takes the place of the first match, which need not be the word that was drawn:
 * "is" also matches within "this lease".
 */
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
    // Three neighbouring parts of 3, 1 and 4 paragraphs go into one call, so the edges of the
    // changes touch.
    const parts = [old.slice(0, 3), old.slice(3, 4), old.slice(4)].map(part => ({ part, now: anew(part) }))
    const changes = parts.map(({ part, now }) => ({ old: part.join('\n'), new: now.join('\n') }))
    const told = await suggestIn(file, changes)
    const wanted = parts.flatMap(({ now }) => now)
    // A refusal tells what else would do.
    if (told.includes('not done') || wanted.length === 0) continue
    done++
    expect(agreedText(file.editor).split('\n'), JSON.stringify(changes)).toEqual(wanted)
    // With false the changes are rejected, which must bring back the old paragraphs however they
    // were cut up.
    file.run(settleChanges(false, true))
    expect(agreedText(file.editor).split('\n'), JSON.stringify(changes)).toEqual(old)
  }
  // Refused runs are skipped above, so without this bound the test would pass even if nearly
  // nothing were done.
  expect(done).toBeGreaterThan(30)
})

interface Clause {
  level: number
  text: string
}

/** With their numbers, as a model reads and writes them. */
function toldClauses(clauses: readonly Clause[]): string[] {
  // One count for each of the three levels. Levels 0, 1, 2, 2, 1 give "1", "1.1", "1.1(a)",
  // "1.1(b)" and "1.2".
  const counts = [0, 0, 0]
  return clauses.map(({ level, text }) => {
    counts[level]!++
    // A clause starts the counts below it anew; otherwise the first point under 1.2 would go on
    // from the last one under 1.1.
    counts.fill(0, level + 1)
    // 96 plus a count of 1 is the code of "a".
    const letter = level === 2 ? `(${String.fromCodePoint(96 + counts[2]!)})` : ''
    return `${counts.slice(0, Math.min(level + 1, 2)).join('.')}${letter} ${text}`
  })
}

test('clauses that a model writes anew with their numbers have these by themselves, each at its level, once all is accepted', async () => {
  const words = (): string => sentence().replace(/^./, first => first.toUpperCase())
  const some = (level: number, count: number): Clause[] => Array.from({ length: count }, () => ({ level, text: words() }))
  let done = 0
  for (let run = 0; run < 150; run++) {
    const old = [1, 2, 3].flatMap(() => [...some(0, 1), ...some(1, 1 + random(3)), ...some(2, random(3)), ...some(1, random(2))])
    // This is at most three less than the length, so the part has at least two clauses; slice cuts
    // off what would reach beyond the end.
    const from = random(old.length - 2)
    const to = from + 2 + random(3)
    const part = old.slice(from, to)
    const now = part.flatMap(one => [
      ...pick([[], [one], [one], [{ ...one, text: reworded(one.text) }], some(one.level, 1)]),
      ...some(one.level, one.level > 0 && random(5) === 0 ? 1 : 0),
    ])
    // The whole document is needed, not just the part, because the numbers of later clauses move
    // with it.
    const wanted = [...old.slice(0, from), ...now, ...old.slice(to)]
    // Nobody writes a point without its clause.
    if (now.length === 0 || wanted.some(({ level }, at) => level > (wanted[at - 1]?.level ?? -1) + 1)) continue
    const file = await openFile(await docxBytes(old.map(({ level, text }) => clause(level, textRun(text))).join(''), numberedBy(LEVELS)))
    // Both sides are cut out of the numbered whole, so their numbers are those which the clauses
    // have in their place.
    const change = {
      old: toldClauses(old).slice(from, to).join('\n'),
      new: toldClauses(wanted)
        .slice(from, from + now.length)
        .join('\n'),
    }
    const isRefused = (await suggestIn(file, [change])).includes('not done')
    // Two of three runs accept. A refused change counts as not accepted, so the document must then
    // equal the old one without any settling.
    const isAccepted = !isRefused && run % 3 > 0
    if (!isRefused) file.run(settleChanges(isAccepted, true))
    expect(agreedText(file.editor).split('\n'), JSON.stringify(change)).toEqual(toldClauses(isAccepted ? wanted : old))
    if (!isRefused) done++
  }
  expect(done).toBeGreaterThan(60)
})

/** Clauses with typed numbers, from one on, and what stands in each. */
function typedLines(clauses: readonly (readonly string[])[], hasGaps: boolean): string[] {
  // A clause with a single text gets no number before it; with more they count from 1 and have a
  // tab behind the point.
  return clauses.flatMap((texts, at) => [
    ...(hasGaps && at > 0 ? [''] : []),
    `Clause ${at + 1}`,
    ...texts.map((text, index) => (texts.length > 1 ? `${index + 1}.\t${text}` : text)),
  ])
}

test('clauses with typed numbers are written anew: headings stand in the middle, as the others do, and no text does', async () => {
  const capital = (text: string): string => text.replace(/^./, first => first.toUpperCase())
  const texts = (count: number): string[] => lines(count).map(capital)
  const paragraph = (line: string): string =>
    line.startsWith('Clause ') ? `<w:p><w:pPr><w:jc w:val="center"/></w:pPr>${textRun(line)}</w:p>` : tabbed(line)
  // The sign "> " marks a centred paragraph, so one comparison covers both words and look.
  const shownIn = (doc: Node): string[] =>
    doc.children.map(node => (node.attrs.format.align === 'center' ? '> ' : '') + liveWords(node).replace('\t', ' '))
  let done = 0
  for (let run = 0; run < 150; run++) {
    const old = Array.from({ length: 4 }, () => texts(1 + random(3)))
    const now = old.flatMap(clause => {
      const kept = clause.flatMap(text => [
        ...pick([[], [text], [text], [text], [capital(reworded(text))]]),
        ...texts(random(5) === 0 ? 1 : 0),
      ])
      // A clause that has lost its texts goes with its heading, and typedLines then counts the
      // rest anew.
      return [...(kept.length > 0 ? [kept] : []), ...(random(5) === 0 ? [texts(1 + random(2))] : [])]
    })
    if (now.length === 0) continue
    const [before, after] = [old, now].map(clauses => typedLines(clauses, run % 2 > 0)) as [string[], string[]]
    const file = await openFile(await docxBytes(before.map(paragraph).join('')))
    // A model is given blanks for the tabs, so the change must be found in spite of them.
    const change = { old: before.join('\n').replaceAll('\t', ' '), new: after.join('\n').replaceAll('\t', ' ') }
    if ((await suggestIn(file, [change])).includes('not done')) continue
    done++
    const isAccepted = run % 3 > 0
    file.run(settleChanges(isAccepted, true))
    // The lookahead matches the empty place before "Clause ", so the sign is put in and no letter
    // is lost.
    const expected = (isAccepted ? after : before).map(line => line.replace(/^(?=Clause )/, '> ').replace('\t', ' '))
    expect(shownIn(file.state.doc), JSON.stringify(change)).toEqual(expected)
  }
  expect(done).toBeGreaterThan(100)
})

test('rows of a table are filled in, removed and added as a model gives them, and who rejects that has the old table', async () => {
  const cellText = (): string => pick(['', ...PHRASES, '900', '1,250.00'])
  // The first cell is a number, so no row is empty throughout, though the other two cells may be.
  const rows = (count: number): string[][] => Array.from({ length: count }, () => [String(random(1000)), cellText(), cellText()])
  const told = (all: readonly (readonly string[])[]): string => all.map(cells => `| ${cells.join(' | ')} |`).join('\n')
  let done = 0
  for (let run = 0; run < 150; run++) {
    const old = rows(5)
    const from = random(4)
    const part = old.slice(from, from + 1 + random(3))
    // The column is drawn again for each cell, so a row may have none, one or several of them
    // changed.
    const kept = part.flatMap(row => pick([[], [row], [row], [row.map((text, column) => (column === random(3) ? cellText() : text))]]))
    const now = [...kept, ...(random(3) === 0 ? rows(1 + random(2)) : [])]
    const wanted = [...old.slice(0, from), ...now, ...old.slice(from + part.length)]
    const table = old.map(cells => `<w:tr>${cells.map(cell).join('')}</w:tr>`).join('')
    const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid>${'<w:gridCol/>'.repeat(3)}</w:tblGrid>${table}</w:tbl><w:p/>`))
    // Where no row is left, told gives an empty text, which asks for the removal of the part.
    const change = { old: told(part), new: told(now) }
    if ((await suggestIn(file, [change])).includes('not done')) continue
    done++
    const isAccepted = run % 3 > 0
    file.run(settleChanges(isAccepted, true))
    expect(agreedText(file.editor).trim(), JSON.stringify(change)).toBe(told(isAccepted ? wanted : old))
  }
  expect(done).toBeGreaterThan(60)
})
