/*
 * Checks how a document is divided, by ranges that are typed and by bookmarks, with the parts
 * written as short strings.
 */
import { expect, test } from 'vitest'
import type { PdfPart } from '../../../main/hosts/pdf/channels'
import type { OutlineEntry } from '../engine/messages'
import { partsByOutline, partsByRanges } from './file-parts'

/**
 * Title and places run together, counted from 0: pages 1 to 3 without a title become "012".
 */
const written = (parts: readonly PdfPart[] | undefined): string | undefined =>
  parts?.map(({ title, pages }) => `${title}${pages.join('')}`).join(' ')

test('pages are divided as the user writes it', () => {
  for (const [ranges, wanted] of [
    ['1-3, 5;8-', '012 4 789'],
    ['2 – 2', '1'],
    ['3-2', undefined],
    ['1-11', undefined],
    ['1, two', undefined],
    [' ', undefined],
  ] as const)
    expect(written(partsByRanges(ranges, 10))).toBe(wanted)
})

test('each bookmark begins a file, wherever its page stands now', () => {
  const entry = (title: string, page?: number, children: OutlineEntry[] = []): OutlineEntry => ({
    title,
    ...(page !== undefined && { target: { page } }),
    children,
  })
  // In the order below, Annex (page 3) stands at place 1 and Claim (page 1) at place 3. The second
  // entry for page 1 and the one without a target begin nothing, and place 0 gets a part without a
  // title.
  const bundle = [entry('Claim ', 1), entry('Same page ', 1), entry('Web '), entry('Annex ', 3)]
  for (const outline of [bundle, [entry('Bundle', 0, bundle)]])
    expect(written(partsByOutline(outline, [0, 3, 2, 1, 4]))).toBe('0 Annex 12 Claim 34')
})
