/*
 * Checks that levels turned into a TOC instruction, and read back from it, come out the same
 * against one small set of styles.
 */
import { expect, test } from 'vitest'
import type { ShownDocument } from '../../records/messages'
import { instructionOf, levelsIn } from './instruction'

const styles = new Map(
  (
    [
      ['H1', 'heading 1', 1],
      ['H2', 'Heading 2', 2],
      ['Clause', 'Clause', 1],
      ['Annex', 'Annex', undefined],
    ] as const
  ).map(([styleId, name, headingLevel]) => [styleId, { styleId, name, type: 'paragraph', headingLevel }]),
) as unknown as ShownDocument['styles']

test('the field of a table of contents names the styles that stand in it, as other programs read them', () => {
  const rows: [levels: Record<string, number>, instruction: string][] = [
    [{ H1: 1, H2: 2 }, 'TOC \\o "1-2" \\h \\z'],
    [{ H1: 1, Clause: 1 }, 'TOC \\o "1-1" \\h \\z \\u'],
    [{ H1: 1, Annex: 1 }, 'TOC \\o "1-1" \\t "Annex,1" \\h \\z'],
    [{ Clause: 2 }, 'TOC \\t "Clause,2" \\h \\z'],
  ]
  for (const [levels, instruction] of rows) {
    expect(instructionOf(new Map(Object.entries(levels)), styles)).toBe(instruction)
    expect(Object.fromEntries(levelsIn(instruction, styles)), instruction).toEqual(levels)
  }
  // Semicolons part the list too, and "clause" finds Clause.
  expect(Object.fromEntries(levelsIn('TOC \\h \\t "Annex;1;clause;2"', styles))).toEqual({ Annex: 1, Clause: 2 })
})
