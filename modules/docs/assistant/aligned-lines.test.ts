/*
 * Runs alignedLines over pairs of an old and a new wording and flattens what comes back into one
 * string for each old line, so that a case reads at a glance: "-" stands for an old line that
 * goes, and " + " joins the new lines that follow it.
 */
import { expect, test } from 'vitest'
import { alignedLines } from './aligned-lines'

test.each([
  [
    ['The rent is 900 euros.', 'It is paid monthly.'],
    ['The rent is 950 euros.', 'It rises each year.', 'It is paid monthly.'],
    ['The rent is 950 euros. + It rises each year.', 'It is paid monthly.'],
  ],
  [
    ['One thing stays.', 'This goes.', 'The last stays.'],
    ['One thing stays.', 'The last stays.'],
    ['One thing stays.', '-', 'The last stays.'],
  ],
  [
    ['One thing stays.', 'This goes.', 'The last stays.'],
    ['One thing stays.', 'Other words come', 'with a point.', 'The last stays.'],
    ['One thing stays.', '- + Other words come + with a point.', 'The last stays.'],
  ],
  [
    ['Dear Sirs,', '', '', '', 'Yours'],
    ['Dear Sirs,', '', 'We agree.', '', 'Yours'],
    ['Dear Sirs,', '', 'We agree.', '', 'Yours'],
  ],
  [['Dear Sirs,', 'Yours'], ['Lisbon, today', 'Dear Sirs,', 'Yours'], undefined],
])('%j becomes %j', (old, now, expected) => {
  // The optional chain lets undefined through, which the last case expects because "Lisbon, today"
  // stands before the first old line.
  const told = alignedLines(old, now)?.map(({ now: line, follow }) => [line ?? '-', ...follow.map(({ text }) => text)].join(' + '))
  expect(told).toEqual(expected)
})
